/*
 * Runs the game one frame at a time and decides when components come alive, run and die. Frame
 * fixes the order: input, scene swaps, fixed steps, starts, frame callbacks, routines, late
 * callbacks, layout and drawing, and last the freeing of what was destroyed. Refresh compares
 * whether a component should run with whether it does, and sends OnEnable or OnDisable on a
 * change. Since a hook may create, switch or destroy others, loops work on copies, indices or
 * joining lists, and destroyed objects stay in memory until FreeTheDead, so that pointers held
 * across a hook remain valid.
 */
#include "engine/scene/World.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <cassert>
#include <memory_resource>

#include "engine/base/Files.h"
#include "engine/scene/inside/Hook.h"

namespace {

World* g_current = nullptr;

// "WheelFL", "Truck/WheelFL", or with all its parents: "/Truck/WheelFL".
bool StandsAt(const Object* object, std::string_view path) {
    // Compares from the last name upwards. For "Truck/WheelFL" the object must be called WheelFL
    // and its parent Truck; a leading slash leaves an empty path after Truck, which demands that
    // Truck has no parent.
    for (; object; object = object->Parent()) {
        const size_t slash = path.rfind('/');
        if (object->Name() != path.substr(slash + 1)) return false;  // npos + 1 is 0
        if (slash == path.npos) return true;
        path = path.substr(0, slash);
        if (path.empty()) return !object->Parent();
    }
    return false;
}

// The components of a tree. Most trees are small, and then no memory is asked for.
class Components {
public:
    void Add(const std::vector<Component*>& more) { m_all.insert(m_all.end(), more.begin(), more.end()); }
    auto begin() const { return m_all.begin(); }
    auto end() const { return m_all.end(); }

private:
    // The order of these three matters: the vector draws on the resource and the resource on the
    // buffer, so each must be built before its user and destroyed after it. Once the buffer is
    // used up, the resource asks for ordinary memory.
    std::array<std::byte, 2048> m_room;
    std::pmr::monotonic_buffer_resource m_memory{m_room.data(), m_room.size()};
    std::pmr::vector<Component*> m_all{&m_memory};
};

}  // namespace

World::World() {
    assert(!g_current && "one world at a time");
    g_current = this;
}

World::~World() {
    if (!m_hasQuit) Quit();
    // From here on Wake does nothing, so objects that last hooks make get neither OnWake nor
    // OnEnable, and no last hooks of their own.
    m_isEnding = true;
    do {
        while (!m_roots.empty()) DestroyNow(m_roots.back());
        FreeTheDead();
    } while (!m_roots.empty());  // last hooks may make objects
    FinishWriting();
    m_pendingScenes.clear();
    m_routines.clear();
    // Newest first, so a service can still use the ones added before it while it is destroyed. Its
    // slot in the table is emptied before the world lets go of it, and g_current is cleared after
    // the loop, so destructors can still reach the world.
    while (!m_servicesInOrder.empty()) {
        const std::shared_ptr<void> last = std::move(m_servicesInOrder.back());
        m_servicesInOrder.pop_back();
        std::ranges::replace(m_services, last, nullptr);
    }
    g_current = nullptr;
}

World& World::Current() {
    assert(g_current && "no world");
    return *g_current;
}

bool World::Exists() { return g_current != nullptr; }

size_t World::NextServiceNumber() {
    static std::atomic<size_t> next = 0;
    return next++;
}

void* World::AddService(size_t number, std::shared_ptr<void> service) {
    if (m_services.size() <= number) m_services.resize(number + 1);
    m_services[number] = service;
    m_servicesInOrder.push_back(std::move(service));
    return m_services[number].get();
}

// --- The frame

void World::Frame(double realSeconds) {
    m_time.frame++;
    m_time.real += realSeconds;
    m_time.realDelta = realSeconds;
    // The cap limits how many steps one long hitch can bring: with a largest frame of 0.1 and a
    // scale of 0.5, 0.4 real seconds give a delta of 0.05. Real time is not capped.
    m_time.delta = std::min(realSeconds, m_largestFrame) * m_timeScale;
    if (realSeconds > 0) m_time.smoothDelta += (realSeconds - m_time.smoothDelta) * 0.2;
    m_gameClock += m_time.delta;
    const double gameNow = m_gameClock;

    RunSystems(Phase::Input);
    SwapScenes();
    RunSystems(Phase::Scenes);
    RunSteps();
    // Until here m_time.game has held last frame's value outside the steps. RunSteps puts back the
    // whole m_time when it is done, so this has to come after it.
    m_time.game = gameNow;
    RunSystems(Phase::Pointer);
    RunStarts();
    RunCallbacks(m_frame, &Component::OnFrame, "OnFrame");
    RunSystems(Phase::Frame);
    RunRoutines(false);
    RunSystems(Phase::Routines);
    RunSystems(Phase::Machines);
    RunCallbacks(m_late, &Component::OnLateFrame, "OnLateFrame");
    RunSystems(Phase::Late);
    RunSystems(Phase::Layout);
    RunSystems(Phase::Draw);
    RunRoutines(true);
    RunSystems(Phase::End);
    FreeTheDead();
}

void World::RunSteps() {
    if (m_timeScale == 0) return;
    const FrameTime frameTime = m_time;
    // Counted, not summed, so that the thousandth step is as exact as the first.
    constexpr double k_rounding = 1e-9;
    // If k_step were 0.02, a clock 0.05 past m_stepsSince would run steps 1 and 2 and leave 0.01
    // for later frames. The tolerance admits a step whose time the clock misses by a rounding
    // error; the min below then keeps the step's time from passing the clock.
    while (m_stepsSince + static_cast<double>(m_steps + 1) * k_step <= m_gameClock + k_rounding) {
        ++m_steps;
        m_time.game = std::min(m_stepsSince + static_cast<double>(m_steps) * k_step, m_gameClock);
        m_time.delta = k_step;
        m_time.isInStep = true;
        RunStarts();
        RunCallbacks(m_step, &Component::OnStep, "OnStep");
        RunSystems(Phase::Step);
    }
    m_time = frameTime;
}

void World::RestartSteps() {
    m_stepsSince = m_gameClock;
    m_steps = 0;
}

void World::OnPhase(Phase phase, int order, std::function<void()> run) {
    m_systems[static_cast<size_t>(phase)].joining.push_back({order, std::move(run)});
}

void World::RunSystems(Phase phase) {
    auto& [systems, joining] = m_systems[static_cast<size_t>(phase)];
    for (System& newcomer : joining) {
        // upper_bound puts a newcomer behind the systems of equal order, so those run in the order
        // in which they were registered.
        const auto after = std::ranges::upper_bound(systems, newcomer.order, {}, &System::order);
        systems.insert(after, std::move(newcomer));
    }
    joining.clear();
    for (const System& system : systems) Guarded("a system of the frame", nullptr, system.run);
}

void World::CallbackList::Add(int order, Component& component) {
    joining.push_back({order, component.InstanceId(), &component});
}

void World::CallbackList::Remove(int order, Component& component) {
    const Callback wanted{order, component.InstanceId(), nullptr};
    const auto entry = std::ranges::lower_bound(sorted, wanted, std::less<>());
    // An entry is blanked and not erased, since RunCallbacks may be walking this list by index. If
    // the entry is blank already, the component may have joined again since, and is then taken out
    // of joining.
    if (entry != sorted.end() && entry->component == &component)
        entry->component = nullptr;
    else
        std::erase_if(joining, [&](const Callback& waiting) { return waiting.component == &component; });
}

void World::CallbackList::Settle() {
    if (joining.empty()) return;
    std::erase_if(sorted, [](const Callback& entry) { return !entry.component; });
    std::ranges::sort(joining, std::less<>());
    // Merged from the back, where there is room; std::inplace_merge would ask for memory.
    size_t old = sorted.size(), added = joining.size();
    sorted.resize(old + added);
    while (added > 0) {
        const size_t last = old + added - 1;
        // With 1, 4 sorted and 2, 3 joining, 4 moves to the last slot, then 3 and 2 go in before
        // it, and 1 is already in place. The slot written is never one that still holds an unread
        // entry.
        sorted[last] = old > 0 && joining[added - 1] < sorted[old - 1] ? sorted[--old] : joining[--added];
    }
    joining.clear();
}

void World::RunCallbacks(CallbackList& list, void (Component::*hook)(), const char* name) {
    list.Settle();
    for (size_t i = 0; i < list.sorted.size(); ++i) {
        Component* component = list.sorted[i].component;
        if (component) RunHook(*component, name, [&] { (component->*hook)(); });
    }
}

void World::RunStarts() {
    while (!m_starting.empty()) {
        const std::vector<Component*> batch = std::move(m_starting);
        m_starting.clear();
        for (Component* component : batch) {
            // A component switched on, off and on again before its start is queued twice, and one
            // that was switched off is still queued; these flags sort out both.
            if (component->IsGone() || !component->m_isRunning || component->m_hasStarted) continue;
            component->m_hasStarted = true;
            JoinCallbacks(*component);  // before the hook, which may switch it off and on
            RunHook(*component, "OnStart", [&] { component->OnStart(); });
        }
    }
}

void World::JoinCallbacks(Component& component) {
    const ComponentType& type = *component.m_type;
    if (type.hasStep) m_step.Add(type.stepOrder, component);
    if (type.hasFrame) m_frame.Add(type.frameOrder, component);
    if (type.hasLateFrame) m_late.Add(type.lateOrder, component);
}

void World::LeaveCallbacks(Component& component) {
    const ComponentType& type = *component.m_type;
    if (type.hasStep) m_step.Remove(type.stepOrder, component);
    if (type.hasFrame) m_frame.Remove(type.frameOrder, component);
    if (type.hasLateFrame) m_late.Remove(type.lateOrder, component);
}

// --- Becoming live, and not

void World::Wake(Component& component) {
    if (component.m_hasWoken || m_isEnding) return;
    component.m_hasWoken = true;
    RunHook(component, "OnWake", [&] { component.OnWake(); });
}

void World::Refresh(Component& component) {
    const bool shouldRun = component.m_isEnabled && component.m_hasWoken && component.m_object->m_isActiveInHierarchy &&
                           !component.IsGone();
    if (shouldRun == component.m_isRunning) return;
    // Set before the hook, so that a hook which switches the component again sees the new state,
    // and the nested call makes its own change.
    component.m_isRunning = shouldRun;
    if (shouldRun) {
        // A first-timer gets OnEnable now and OnStart at the next RunStarts, where it also joins
        // the callbacks. One that has started before joins them again at once.
        if (component.m_hasStarted)
            JoinCallbacks(component);
        else
            m_starting.push_back(&component);
        RunHook(component, "OnEnable", [&] { component.OnEnable(); });
    } else {
        if (component.m_hasStarted) LeaveCallbacks(component);
        RunHook(component, "OnDisable", [&] { component.OnDisable(); });
    }
}

void World::Activate(Object& root) {
    if (root.IsGone()) return;  // by a hook of the same call
    Components components;
    root.EachInTree(Inactive::Skip, [&](Object& object) {
        object.m_isActiveInHierarchy = true;
        components.Add(object.m_components);
        return true;
    });
    // A hook may switch off or destroy what stands further down the list.
    for (Component* component : components) {
        if (!component->IsGone() && component->m_object->m_isActiveInHierarchy) Wake(*component);
    }
    // A separate loop, so that the components collected here have had their OnWake before this
    // loop sends the first OnEnable.
    for (Component* component : components) {
        if (!component->IsGone()) Refresh(*component);
    }
}

void World::Deactivate(Object& root) {
    Components components;
    root.EachInTree(Inactive::Include, [&](Object& object) {
        if (!object.m_isActiveInHierarchy) return true;
        object.m_isActiveInHierarchy = false;
        components.Add(object.m_components);
        return true;
    });
    // Routines end when their object is switched off, and before this call sends an OnDisable.
    // Refresh by itself stops none.
    StopRoutines([&](const RunningRoutine& running) { return !running.owner->m_object->m_isActiveInHierarchy; });
    for (Component* component : components) {
        if (!component->IsGone()) Refresh(*component);
    }
}

// --- Destroying

// Routines end last: their locals clean up, and may do anything to the rest.
void World::Bury(Component& component) {
    component.Forget();
    LeaveCallbacks(component);
    StopRoutines([](const RunningRoutine& running) { return running.owner->IsGone(); });
}

void World::Bury(Object& root) {
    // The destructor of World relies on this taking a root out of m_roots, or its loop would not
    // end. Below the root the tree stays joined, so that RunLastHooks can still walk it.
    root.Detach();
    root.EachInTree(Inactive::Include, [&](Object& object) {
        object.Forget();
        object.m_isActiveInHierarchy = false;  // nothing wakes here any more
        for (Component* component : object.m_components) {
            component->Forget();
            LeaveCallbacks(*component);
        }
        return true;
    });
    StopRoutines([](const RunningRoutine& running) { return running.owner->IsGone(); });
}

void World::RunLastHooks(Component& component) {
    // Bury leaves m_isRunning as it was, so it still tells whether an OnDisable is due. OnDestroy
    // goes to those that have had their OnWake.
    if (component.m_isRunning) {
        component.m_isRunning = false;
        RunHook(component, "OnDisable", [&] { component.OnDisable(); });
    }
    if (component.m_hasWoken) RunHook(component, "OnDestroy", [&] { component.OnDestroy(); });
}

void World::RunLastHooks(Object& root) {
    Components components;
    root.EachInTree(Inactive::Include, [&](Object& object) {
        components.Add(object.m_components);
        return true;
    });
    for (Component* component : components) {
        if (!component->m_isRunning) continue;
        component->m_isRunning = false;
        RunHook(*component, "OnDisable", [&] { component->OnDisable(); });
    }
    for (Component* component : components) {
        if (component->m_hasWoken) RunHook(*component, "OnDestroy", [&] { component->OnDestroy(); });
    }
}

// The last hooks wait until FreeTheDead, whereas DestroyNow runs them at once. In both cases the
// memory lasts until FreeTheDead, and a second call returns early because the object is gone
// already.
void Destroy(Object* object) {
    if (!object || object->IsGone()) return;
    World& world = object->GetWorld();
    world.Bury(*object);
    world.m_dyingObjects.push_back(object);
}

void Destroy(Component* component) {
    if (!component || component->IsGone()) return;
    World& world = component->GetWorld();
    // Taken off the object's list, so that destroying the object later does not run the last hooks
    // or free the component a second time.
    std::erase(component->GetObject().m_components, component);
    world.Bury(*component);
    world.m_dyingComponents.push_back(component);
}

void DestroyNow(Object* object) {
    if (!object || object->IsGone()) return;
    World& world = object->GetWorld();
    world.Bury(*object);
    world.RunLastHooks(*object);
    world.m_deadObjects.push_back(object);
}

void DestroyNow(Component* component) {
    if (!component || component->IsGone()) return;
    World& world = component->GetWorld();
    std::erase(component->GetObject().m_components, component);
    world.Bury(*component);
    world.RunLastHooks(*component);
    world.m_deadComponents.push_back(component);
}

void World::FreeTheDead() {
    // Last hooks may destroy more.
    while (!m_dyingObjects.empty() || !m_dyingComponents.empty()) {
        const auto components = std::move(m_dyingComponents);
        m_dyingComponents.clear();
        for (Component* component : components) {
            RunLastHooks(*component);
            m_deadComponents.push_back(component);
        }
        const auto objects = std::move(m_dyingObjects);
        m_dyingObjects.clear();
        for (Object* object : objects) {
            RunLastHooks(*object);
            m_deadObjects.push_back(object);
        }
    }
    if (m_deadObjects.empty() && m_deadComponents.empty()) return;
    // This list holds bare pointers, so the dead must leave it before they are deleted.
    std::erase_if(m_starting, [](const Component* component) { return component->IsGone(); });
    for (CallbackList* list : {&m_step, &m_frame, &m_late}) {
        std::erase_if(list->sorted, [](const Callback& entry) { return !entry.component; });
    }
    for (const Component* component : m_deadComponents) delete component;
    for (const Object* object : m_deadObjects) delete object;
    m_deadComponents.clear();
    m_deadObjects.clear();
}

// --- Routines

void World::Advance(const std::shared_ptr<RunningRoutine>& running, bool isFrameEnd) {
    if (!running->owner || running->isAdvancing) return;
    Component& owner = *running->owner;
    running->isAdvancing = true;
    bool hasEnded = true;  // also when it threw
    RunHook(owner, running->name.empty() ? "routine" : running->name.c_str(),
            [&] { hasEnded = running->routine.Advance(m_time, isFrameEnd); });
    running->isAdvancing = false;
    if (hasEnded) running->owner = nullptr;
    // A coroutine must not be destroyed while it runs, so StopRoutines merely clears the owner of
    // one that is advancing, and its frame is released here.
    if (!running->owner) running->routine = Routine();  // ended, or stopped by its own step
}

void World::RunRoutines(bool isFrameEnd) {
    for (size_t i = 0, count = m_routines.size(); i < count; ++i) {
        const auto running = m_routines[i];  // the list may grow
        Advance(running, isFrameEnd);
    }
    std::erase_if(m_routines, [](const auto& running) { return !running->owner; });
}

void World::StopRoutines(const std::function<bool(const RunningRoutine&)>& isMeant) {
    std::vector<std::shared_ptr<RunningRoutine>> stopped;  // their locals may stop others as they go
    for (const auto& running : m_routines) {
        if (running->owner && isMeant(*running)) stopped.push_back(running);
    }
    for (const auto& running : stopped) {
        running->owner = nullptr;
        if (!running->isAdvancing) running->routine = Routine();
    }
}

// --- Scenes

std::shared_ptr<World::SceneLoad> World::LoadScene(std::string name, bool isAdditive, SceneReader read) {
    auto load = std::make_shared<SceneLoad>();
    m_pendingScenes.push_back({std::move(name), isAdditive, std::move(read), load, m_time.frame});
    return load;
}

void World::SwapScenes() {
    // A scene asked for in frame 7 is swapped in during frame 8 at the earliest. A request made
    // while swapping carries the current frame, so it waits and this loop ends.
    while (!m_pendingScenes.empty() && m_pendingScenes.front().askedIn < m_time.frame) {
        const PendingScene scene = std::move(m_pendingScenes.front());
        m_pendingScenes.erase(m_pendingScenes.begin());
        Guarded("scene '" + scene.name + "'", nullptr, [&] {
            // Read before anything is destroyed: when this throws, the old scene stays in place.
            const std::unique_ptr<Object> objects = scene.read();
            if (!scene.isAdditive) {
                // Walks a copy, since DestroyNow changes m_roots. A hook may already have
                // destroyed a root further on, which IsGone can still tell because its memory has
                // not been freed yet.
                for (Object* root : std::vector<Object*>(m_roots)) {
                    if (!root->IsGone() && !root->m_isKept) DestroyNow(root);
                }
            }
            // The root of the file is a mere container: copies of its children enter the world,
            // and the container itself is freed at the end of this scope.
            for (const Object* object : objects->Children()) Clone(*object);
        });
        scene.load->isDone = true;
    }
}

void World::KeepAcrossScenes(Object& topLevel) {
    if (topLevel.Parent()) {
        LogWarning("Only a top-level object can be kept across scenes, '" + topLevel.Path() + "' is none", &topLevel);
        return;
    }
    topLevel.m_isKept = true;
}

// --- Everybody

template <class F>
void World::TellAll(const char* name, const F& call) {
    // Held as Ref and tested again before each call, so that a component destroyed by an earlier
    // hook is passed over.
    std::vector<Ref<Component>> components;
    for (Component* component : FindAll<Component>()) {
        if (component->m_hasWoken) components.push_back(component);
    }
    for (const Ref<Component>& component : components) {
        if (component) RunHook(*component, name, [&] { call(*component); });
    }
}

void World::Pause(bool isPaused) {
    m_isPaused = isPaused;
    TellAll("OnPause", [&](Component& component) { component.OnPause(isPaused); });
    if (isPaused) FinishWriting();  // phones end paused programs without a word
}

void World::Focus(bool hasFocus) {
    TellAll("OnFocus", [&](Component& component) { component.OnFocus(hasFocus); });
}

void World::Quit() {
    if (m_hasQuit) return;
    m_hasQuit = true;
    // Quitting goes through a pause first, so that what a component does in OnPause happens here
    // too, unless the world is paused already. m_hasQuit is set before that, so a Quit called from
    // a hook returns at once.
    if (!m_isPaused) Pause(true);
    TellAll("OnQuit", [](Component& component) { component.OnQuit(); });
    FinishWriting();
}

void World::Send(std::string_view method, const Value& argument) {
    for (Object* root : std::vector<Object*>(m_roots)) {
        if (!root->IsGone() && root->IsActive()) root->SendToTree(method, argument);
    }
}

Object* World::FindObject(std::string_view nameOrPath) const {
    Object* found = nullptr;
    for (const Object* root : m_roots) {
        root->EachInTree(Inactive::Skip, [&](Object& object) {
            if (StandsAt(&object, nameOrPath)) found = &object;
            // False ends the walk, so the first match counts: roots in their order, and within a
            // root the order of the walk.
            return !found;
        });
        if (found) return found;
    }
    return nullptr;
}

std::vector<Object*> World::FindByTag(std::string_view tag, Inactive inactive) const {
    std::vector<Object*> found;
    for (const Object* root : m_roots) {
        root->EachInTree(inactive, [&](Object& object) {
            if (object.Tag() == tag) found.push_back(&object);
            return true;
        });
    }
    return found;
}
