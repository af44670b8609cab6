#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/Types.h"
#include "engine/scene/Routine.h"

class Component;
class Object;
class World;
struct Contact;  // engine/physics/Physics.h
struct Trigger;

// What the frame needs to know of a component class. Callbacks run only for
// classes that override them, ordered by these numbers, then by creation.
struct ComponentType {
    std::string name;  // "TruckController"
    const RecordType* record = nullptr;
    size_t size = 0;                                   // bytes of one, without what it owns
    std::unique_ptr<Component> (*create)() = nullptr;  // null for abstract classes
    bool hasStep = false, hasFrame = false, hasLateFrame = false, hasMoved = false;
    bool hasContact = false, hasTrigger = false;
    int stepOrder = 0, frameOrder = 0, lateOrder = 0;

    static const ComponentType* Find(std::string_view name);  // null when no such class registered
    static std::vector<const ComponentType*> All();           // by name
};

template <class T>
const ComponentType& ComponentTypeOf();

// A component gives an object one ability. All hooks are called on the main
// thread; what they throw is logged, and the frame goes on.
//
// A class that wants to run before or after others declares, publicly,
// `static constexpr int k_stepOrder = -10;` (or k_frameOrder, k_lateOrder).
class Component : public Tracked {
public:
    Object& GetObject() const { return *m_object; }
    World& GetWorld() const;  // not for templates
    const ComponentType& GetType() const { return *m_type; }

    bool IsEnabled() const { return m_isEnabled; }  // its own switch
    bool IsRunning() const { return m_isRunning; }  // enabled, and its object is active in the hierarchy
    bool HasWoken() const { return m_hasWoken; }
    bool HasStarted() const { return m_hasStarted; }
    void SetEnabled(bool enabled);  // runs OnEnable or OnDisable inside the call

    // --- Hooks
    // Once, in the call that makes the object live: every component of the
    // tree can be found already, but others may not have woken yet.
    virtual void OnWake() {}
    virtual void OnEnable() {}
    virtual void OnStart() {}  // once, before the first of the three below
    virtual void OnStep() {}   // each physics step, before the world moves
    virtual void OnFrame() {}
    virtual void OnLateFrame() {}  // after every OnFrame, before drawing
    virtual void OnDisable() {}
    virtual void OnDestroy() {}
    virtual void OnParentChanged() {}  // its object's parent or any above; disabled components hear it too
    virtual void OnMoved() {}          // inside every call that changes the object's world pose
    virtual void OnLayerChanged() {}   // its object's own layer
    virtual void OnPause(bool /*isPaused*/) {}
    virtual void OnFocus(bool /*hasFocus*/) {}
    virtual void OnQuit() {}
    // After every physics step in which a collider of this object, or of the
    // body on it, touches another. Beginning and staying are alike.
    virtual void OnContact(const Contact&) {}
    virtual void OnTrigger(const Trigger&) {}

    // Throws TypeError when the fields can't work together. The template
    // loader calls it and adds file and line.
    virtual void CheckFields() const {}

    // --- Routines run to their first wait at once, and end when the object is
    // deactivated or destroyed (not when only the component is disabled).
    RoutineId StartRoutine(Routine routine, std::string name = {});
    void StopRoutine(RoutineId id);
    void StopRoutines(std::string_view name);
    void StopAllRoutines();
    bool IsRoutineRunning(RoutineId id) const;

    template <class T>
    T* Find() const;  // on the same object

    FIELDS()

protected:
    Component() = default;

private:
    friend class Object;
    friend class World;
    friend Object& Clone(const Object& source, const struct CloneOptions& options);

    Object* m_object = nullptr;
    const ComponentType* m_type = nullptr;
    bool m_isEnabled = true;
    bool m_isRunning = false;
    bool m_hasWoken = false;
    bool m_hasStarted = false;
};

// In the class's .cpp: makes it known, and by name to templates. Its table is made here alone.
#define COMPONENT(T) [[maybe_unused]] static const bool g_registered##T = RegisterComponent<T>();

template <class T>
inline const ComponentType* g_componentType = nullptr;

void RegisterComponent(const ComponentType& type);
// Ends the program if there is no type, and says what to write.
const ComponentType& RegisteredComponent(const ComponentType* type, std::string_view className);

template <class T>
const ComponentType& ComponentTypeOf() {
    return RegisteredComponent(g_componentType<T>, TypeName<T>());
}

template <class T>
bool RegisterComponent() {
    static const ComponentType type = [] {
        ComponentType made;
        made.name = TypeName<T>();
        if (const size_t scope = made.name.rfind("::"); scope != made.name.npos) made.name.erase(0, scope + 2);
        made.record = &RecordTypeOf<T>();
        made.size = sizeof(T);
        if constexpr (!std::is_abstract_v<T> && std::is_default_constructible_v<T>) {
            // make_unique would have a build compile a pointer class for each component.
            made.create = []() -> std::unique_ptr<Component> { return std::unique_ptr<Component>(new T()); };
        }
        made.hasStep = !std::is_same_v<decltype(&T::OnStep), decltype(&Component::OnStep)>;
        made.hasFrame = !std::is_same_v<decltype(&T::OnFrame), decltype(&Component::OnFrame)>;
        made.hasLateFrame = !std::is_same_v<decltype(&T::OnLateFrame), decltype(&Component::OnLateFrame)>;
        made.hasMoved = !std::is_same_v<decltype(&T::OnMoved), decltype(&Component::OnMoved)>;
        made.hasContact = !std::is_same_v<decltype(&T::OnContact), decltype(&Component::OnContact)>;
        made.hasTrigger = !std::is_same_v<decltype(&T::OnTrigger), decltype(&Component::OnTrigger)>;
        if constexpr (requires { T::k_stepOrder; }) made.stepOrder = T::k_stepOrder;
        if constexpr (requires { T::k_frameOrder; }) made.frameOrder = T::k_frameOrder;
        if constexpr (requires { T::k_lateOrder; }) made.lateOrder = T::k_lateOrder;
        return made;
    }();
    g_componentType<T> = &type;
    RegisterComponent(type);
    return true;
}
