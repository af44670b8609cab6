#pragma once

#include <any>
#include <concepts>
#include <functional>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "engine/scene/Resources.h"
#include "engine/scene/Routine.h"
#include "engine/scene/Template.h"
#include "foundation/PerRun.h"
#include "foundation/VorlaSingleton.h"

// What "a stored T" is: an object template (T = Object), the component on a
// template's root (T = that component), or a resource such as a texture.
template <class T>
struct Stored {
    using Handle = std::shared_ptr<T>;
    static Handle Load(const std::string& path) {
        return FindAssetFile(path, ResourceKind<T>::k_extensions).empty() ? nullptr : ::LoadResource<T>(path);
    }
};
template <class T>
requires(std::same_as<T, Object> || std::derived_from<T, Component>) struct Stored<T> {
    using Handle = T*;
    static Handle Load(const std::string& path) {
        if (FindAssetFile(path, ".xml").empty()) return nullptr;
        if constexpr (std::same_as<T, Object>)
            return FindTemplate(path);
        else
            return FindTemplate<T>(path);
    }
};

// Loads what is stored under a name, if need be under a second or third one.
// A miss is none, and no error: callers have their own defaults.
//
//   Object* truck = ResourceManager::LoadResource<Object>("HaulerTruck", true, "MicroTruck");
class ResourceManager {
public:
    template <class T>
    using Handle = typename Stored<T>::Handle;
    template <class T>
    using OnComplete = std::function<void(Handle<T>)>;

    template <class T>
    static Handle<T> LoadResource(const std::string& path, bool cache = false, const std::string& fallbackFirst = {},
                                  const std::string& fallbackSecond = {});
    template <class T>
    static Handle<T> LoadResourceDLC(const std::string& path, bool cache = false) {
        return LoadResource<T>(path, cache);
    }

    // To be started on the caller's component. Without a path the first never
    // calls back; the second always does.
    template <class T>
    static Routine LoadResourceAsync(std::string path, bool cache, OnComplete<T> onComplete);
    template <class T>
    static Routine LoadResourceDLCAsync(std::string path, bool cache, OnComplete<T> onComplete);

    static void ClearCache(bool unloadUnusedAssets);
    static bool UnloadResourceDLC(const std::string&, bool) { return false; }

    // A new object with a T on it; or a clone of the object that holds `original`.
    template <class T>
    static T& Create(const std::string& name) {
        return Object::Create(name).Add<T>();
    }
    template <class T>
    static T* Create(const T* original, const std::string& name);

private:
    // By the path that worked. What it holds is a Handle of the type that was asked for.
    static constexpr PerRun<std::map<std::string, std::any>, ResourceManager> m_cachedItems{};
    static void LogMissingOriginal();
};

// --- For scenes and screens that place templates

// Clones its templates under itself, once. A scene that holds one and is loaded
// again removes its new copy, because the first has survived.
class TemplateInstantiator : public EnumeratedBehaviour<TemplateInstantiator> {
public:
    bool m_instantiateOnWake = true;
    bool m_destroyIfAlreadyExists = true;        // only this component
    bool m_destroyObjectIfAlreadyExists = true;  // the whole object
    bool m_keepAcrossScenes = true;
    std::vector<std::string> m_templates;
    FIELDS_AFTER(Component, m_instantiateOnWake, m_destroyIfAlreadyExists, m_destroyObjectIfAlreadyExists,
                 m_keepAcrossScenes, m_templates)
    METHODS(Instantiate)

    void OnWake() override;
    void Instantiate();
    bool IsInstantiated() const { return m_instantiated; }

private:
    bool HasTwin() const;  // same name, same parent, already there
    bool m_instantiated = false;
};

// Puts one template in its place when it wakes.
class TemplateInstance : public Component {
public:
    std::string m_template;
    Vec3 m_localRotation{0};  // degrees
    bool m_spawnOnWake = true;
    FIELDS_AFTER(Component, m_template, m_localRotation, m_spawnOnWake)

    void OnWake() override;
    void Bake();
};

struct TemplateUtils {
    static Object* InstantiateTemplate(const std::string& templateName, Object* parent);
};

struct PoolUtils {
    // Inactive clones, called X0, X1 and so on. Empty, and an error, when that can't be done.
    static std::vector<Object*> CreatePool(const std::string& templateName, int poolSize, Object* parent);
};

// --- Bodies of the templates

template <class T>
ResourceManager::Handle<T> ResourceManager::LoadResource(const std::string& path, bool cache,
                                                         const std::string& fallbackFirst,
                                                         const std::string& fallbackSecond) {
    for (const std::string& candidate : {path, fallbackFirst, fallbackSecond}) {
        if (candidate.empty()) continue;
        if (const auto found = m_cachedItems->find(candidate); found != m_cachedItems->end()) {
            const auto* cached = std::any_cast<Handle<T>>(&found->second);
            return cached ? *cached : nullptr;
        }
        if (Handle<T> loaded = Stored<T>::Load(candidate)) {
            if (cache) m_cachedItems->emplace(candidate, loaded);
            return loaded;
        }
    }
    return nullptr;
}

template <class T>
Routine ResourceManager::LoadResourceAsync(std::string path, bool cache, OnComplete<T> onComplete) {
    if (m_cachedItems->contains(path)) {
        if (onComplete) onComplete(LoadResource<T>(path));
    } else if (!path.empty()) {
        Handle<T> loaded = nullptr;
        if constexpr (Resource<T>) {
            if (!FindAssetFile(path, ResourceKind<T>::k_extensions).empty()) {
                const auto load = ::LoadResourceAsync<T>(path);
                co_await Until([&] { return load->isDone; });
                loaded = load->asset;
            }
        } else {
            co_await NextFrame();
            loaded = Stored<T>::Load(path);
        }
        if (onComplete) {
            if (cache && loaded) m_cachedItems->emplace(path, loaded);
            onComplete(loaded);
        }
    }
    co_await NextFrame();
}

template <class T>
Routine ResourceManager::LoadResourceDLCAsync(std::string path, bool cache, OnComplete<T> onComplete) {
    Handle<T> result = nullptr;
    const OnComplete<T> keep = [&result](Handle<T> loaded) { result = loaded; };
    co_await LoadResourceAsync<T>(path, cache, keep);
    if (onComplete) onComplete(result);
}

template <class T>
T* ResourceManager::Create(const T* original, const std::string& name) {
    if (!original) {
        LogMissingOriginal();
        return nullptr;
    }
    return Clone(original->GetObject(), {.name = name}).template Find<T>();
}
