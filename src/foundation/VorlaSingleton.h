#pragma once

#include <memory>
#include <vector>

#include "engine/scene/Object.h"
#include "engine/scene/World.h"

namespace singleton {
// The template that a service is made from: its name with "AndroidTV" (on a
// television), "Android" or bare, the first that exists. Null without one.
const Object* FindServiceTemplate(const std::string& typeName);
}  // namespace singleton

// Base of managers and services that exist once per run and survive scene
// loads. `Get` finds the one in the scene, or makes it, once, from its template.
//
//   class GiftManager : public VorlaSingleton<GiftManager> { … };
//   GiftManager::Get()->Refresh();
template <class T>
class VorlaSingleton : public Component {
public:
    // None after its end. While the program ends, none is made any more.
    static T* Get();
    static T* Existing() { return State().instance.Get(); }  // never makes one
    static bool Exists() { return Existing() != nullptr; }
    // Like Get, but also makes a new one after the old one's end.
    static T* Create() {
        if (!Exists()) State().lazyCreate = true;
        return T::Get();
    }
    static void Destroy() {
        if (T* instance = State().instance.Get()) ::Destroy(&instance->GetObject());
        State().instance = nullptr;
        State().lazyCreate = false;
    }
    // For the subclasses, in which the one above hides the usual ones.
    static void Destroy(Object* object) { ::Destroy(object); }
    static void Destroy(Component* component) { ::Destroy(component); }

    // Makes this the instance unless there is one.
    void SetInstance() {
        if (!Exists()) Adopt(static_cast<T*>(this));
    }
    static bool LazyCreate() { return State().lazyCreate; }
    static void SetLazyCreate(bool lazyCreate) { State().lazyCreate = lazyCreate; }

private:
    struct Instance {
        explicit Instance(World&) {}
        Ref<T> instance;
        bool lazyCreate = true;
    };
    static Instance& State() { return World::Current().Service<Instance>(); }

    static void Adopt(T* instance) {
        State().instance = instance;
        instance->GetObject().SetName(ComponentTypeOf<T>().name);
        // One that sits below another object lives as long as that.
        if (!instance->GetObject().Parent()) instance->GetWorld().KeepAcrossScenes(instance->GetObject());
    }
};

template <class T>
T* VorlaSingleton<T>::Get() {
    Instance& state = State();
    if (T* instance = state.instance.Get()) return instance;

    if (T* found = World::Current().Find<T>()) {
        state.lazyCreate = false;
        Adopt(found);
        return found;
    }
    if (!state.lazyCreate || World::Current().IsEnding()) return nullptr;
    state.lazyCreate = false;  // before its hooks run: they may ask for it

    const std::string name = ComponentTypeOf<T>().name;
    T* made = nullptr;
    if (const Object* found = singleton::FindServiceTemplate(name)) {
        made = Clone(*found, {.position = Vec3(0)}).template Find<T>();
    }
    if (!made) made = &Object::Create(name).Add<T>();
    Adopt(made);
    return made;
}

// Base of plain objects that exist once per run. The constructor of T is
// private, and T befriends VorlaSimpleSingleton<T>.
template <class T>
class VorlaSimpleSingleton {
public:
    static T& Get() {
        static_assert(!std::is_default_constructible_v<T>,
                      "T must have a parameterless constructor and all constructors have to be NonPublic.");
        if (!m_instance) {
            m_instance.reset(new T());
            if (World::Exists()) World::Current().Service<EndWithWorld>();
        }
        return *m_instance;
    }
    static void Destroy() { m_instance.reset(); }  // the next Get makes a new one

private:
    struct EndWithWorld {
        explicit EndWithWorld(World&) {}
        ~EndWithWorld() { Destroy(); }
    };
    static inline std::unique_ptr<T> m_instance;
};

// Base of plain objects made when they are first used, with a public constructor.
template <class T>
class StaticSingleton {
public:
    static T& Instance() {
        static T s_instance;
        return s_instance;
    }
};

// Base of components whose live instances can be listed, in the order in which they woke.
template <class T>
class EnumeratedBehaviour : public Component {
public:
    static const std::vector<T*>& AllInstances() { return Components(); }
    static T& First() { return *AllInstances().at(0); }  // throws when there is none

    void OnWake() override { Components().push_back(static_cast<T*>(this)); }
    void OnDestroy() override { std::erase(Components(), static_cast<T*>(this)); }

private:
    struct Registry {
        explicit Registry(World&) {}
        std::vector<T*> components;
    };
    static std::vector<T*>& Components() { return World::Current().Service<Registry>().components; }
};

// Lets the object it sits on survive scene loads.
class DontDestroy : public Component {
public:
    void OnWake() override { GetWorld().KeepAcrossScenes(GetObject()); }
};
