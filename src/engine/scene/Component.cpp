/*
 * Keeps the table of component classes by name, and does what a component can't do without its
 * world: switching on and off, and routines. The table holds pointers, so each registered type has
 * to outlive it. Routines lie in the world's list with a pointer to their owner; a component
 * stores none, and stopping or asking means searching that list.
 */
#include "engine/scene/Component.h"

#include <algorithm>
#include <cassert>
#include <cstdio>
#include <cstdlib>
#include <map>

#include "engine/base/Log.h"
#include "engine/scene/World.h"

namespace {

// Made on first use, because classes register while statics are still being initialised, in no
// fixed order between .cpp files.
std::map<std::string, const ComponentType*, std::less<>>& Registry() {
    static std::map<std::string, const ComponentType*, std::less<>> registry;
    return registry;
}

}  // namespace

// The name with fewer colons wins, whichever comes first: "Door" has none and "game::Door" two, so
// templates get "Door".
void RegisterComponent(const ComponentType& type) {
    const auto [entry, isNew] = Registry().emplace(type.name, &type);
    if (isNew) return;
    // A class in a namespace may have a namesake outside, which is then the one that templates mean.
    const auto depth = [](const ComponentType& of) { return std::ranges::count(of.record->name, ':'); };
    assert(depth(type) != depth(*entry->second) && "two component classes of one name");
    if (depth(type) < depth(*entry->second)) entry->second = &type;
}

const ComponentType& RegisteredComponent(const ComponentType* type, std::string_view className) {
    if (!type) {
        // Without a colon rfind gives npos, and npos + 1 wraps round to 0, which keeps the whole
        // name.
        const std::string name(className.substr(className.rfind(':') + 1));
        std::fprintf(stderr, "Nobody knows the component %s yet: write COMPONENT(%s) in its .cpp\n", name.c_str(),
                     name.c_str());
        std::abort();
    }
    return *type;
}

const ComponentType* ComponentType::Find(std::string_view name) {
    const auto found = Registry().find(name);
    return found == Registry().end() ? nullptr : found->second;
}

std::vector<const ComponentType*> ComponentType::All() {
    std::vector<const ComponentType*> all;
    for (const auto& [name, type] : Registry()) all.push_back(type);
    return all;
}

World& Component::GetWorld() const { return m_object->GetWorld(); }

void Component::SetEnabled(bool enabled) {
    if (m_isEnabled == enabled) return;
    m_isEnabled = enabled;
    // In a template only the switch changes, as there is no world to run hooks.
    if (m_object && !m_object->IsTemplate()) GetWorld().Refresh(*this);
}

RoutineId Component::StartRoutine(Routine routine, std::string name) {
    World& world = GetWorld();
    if (IsGone() || !m_object->IsActiveInHierarchy()) {
        LogWarning("A routine can't run on '" + m_object->Path() + "', which is not active", this);
        return 0;
    }
    auto running = std::make_shared<World::RunningRoutine>();
    running->id = world.m_nextRoutine++;
    running->name = std::move(name);
    running->owner = this;
    running->routine = std::move(routine);
    world.m_routines.push_back(running);
    // Listed before it first runs, so that IsRoutineRunning already finds it from inside the
    // routine.
    world.Advance(running, false);
    return running->id;
}

void Component::StopRoutine(RoutineId id) {
    GetWorld().StopRoutines([&](const World::RunningRoutine& running) { return running.id == id; });
}

void Component::StopRoutines(std::string_view name) {
    GetWorld().StopRoutines(
        [&](const World::RunningRoutine& running) { return running.owner == this && running.name == name; });
}

void Component::StopAllRoutines() {
    GetWorld().StopRoutines([&](const World::RunningRoutine& running) { return running.owner == this; });
}

// An entry can still be listed after its owner was cleared; it counts as ended.
bool Component::IsRoutineRunning(RoutineId id) const {
    return std::ranges::any_of(GetWorld().m_routines,
                               [&](const auto& running) { return running->id == id && running->owner; });
}
