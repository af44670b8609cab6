#pragma once

#include <functional>
#include <future>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/Log.h"
#include "engine/base/Types.h"
#include "engine/scene/World.h"

// A resource's name is its file's name without extension, whatever folder under
// the asset folder holds it. A name with a folder ("Components/LevelBanner")
// must match the end of the path.

// Where assets lie: $GAME_ASSETS, else the nearest `assets` folder above the program.
const std::string& AssetFolder();
void SetAssetFolder(std::string folder);

// The file's full path, empty when there is none. `extensions` are tried in order: ".png .jpg".
std::string FindAssetFile(std::string_view name, std::string_view extensions);
std::vector<std::string> AllAssetFiles(std::string_view extensions, std::string_view folder = {});  // sorted
std::string ReadText(const std::string& file);  // whole; throws ContentError
std::string AssetName(std::string_view file);   // "…/trucks/MicroTruck.xml" -> "MicroTruck"

// Specialise for each class that is loaded from files:
//   template <> struct ResourceKind<Texture> {
//       static constexpr std::string_view k_extensions = ".png .jpg";
//       static std::shared_ptr<Texture> Load(const std::string& file);  // throws what is wrong
//       static constexpr bool k_loadsOnWorker = true;                   // optional: Load may run beside the frame
//   };
template <class T>
struct ResourceKind;

template <class T>
concept Resource = requires(const std::string& file) {
    { ResourceKind<T>::k_extensions } -> std::convertible_to<std::string_view>;
    { ResourceKind<T>::Load(file) } -> std::convertible_to<std::shared_ptr<T>>;
};

// What an asynchronous load has come to. The asset arrives in a later frame.
template <class T>
struct ResourceLoad {
    bool isDone = false;
    std::shared_ptr<T> asset;  // none while loading, and when it is missing or broken
    float Progress() const { return isDone ? 1.0f : 0.0f; }
};

// How loads in the background share the processor with the frames drawn meanwhile.
ENUM(LoadingPriority, Normal, High)

// The resources of one world. Loaded ones stay until UnloadUnused.
class ResourceStore {
public:
    explicit ResourceStore(World& world);

    LoadingPriority m_priority = LoadingPriority::Normal;

    template <Resource T>
    std::shared_ptr<T> Load(std::string_view name);
    template <Resource T>
    std::shared_ptr<ResourceLoad<T>> LoadAsync(std::string_view name);
    template <Resource T>
    std::string NameOf(const T* asset) const;
    void UnloadUnused();

    using Visit =
        std::function<void(std::type_index type, const std::string& name, const std::shared_ptr<void>& asset)>;
    void EachLoaded(const Visit& visit) const;

private:
    struct Key {
        std::type_index type;
        std::string name;
        auto operator<=>(const Key&) const = default;
    };
    static void StepBack();  // makes the calling thread wait for others

    std::map<Key, std::shared_ptr<void>> m_loaded;
    std::vector<std::function<bool()>> m_loading;  // true when it has arrived
};

template <Resource T>
std::shared_ptr<T> LoadResource(std::string_view name) {  // none, and a warning, when it can't be had
    return World::Current().Service<ResourceStore>().Load<T>(name);
}
template <Resource T>
std::shared_ptr<ResourceLoad<T>> LoadResourceAsync(std::string_view name) {
    return World::Current().Service<ResourceStore>().LoadAsync<T>(name);
}

// A field `std::shared_ptr<Texture>` is written in templates by the resource's name.
template <Resource T>
struct TextForm<std::shared_ptr<T>> {
    static std::string Format(const std::shared_ptr<T>& asset) {
        return asset ? World::Current().Service<ResourceStore>().NameOf<T>(asset.get()) : std::string();
    }
    static std::shared_ptr<T> Parse(std::string_view name) {
        if (name.empty()) return nullptr;
        auto asset = LoadResource<T>(name);
        if (!asset) throw TypeError("no " + std::string(TypeName<T>()) + " '" + std::string(name) + "'");
        return asset;
    }
};

// --- Bodies of the templates

template <Resource T>
std::shared_ptr<T> ResourceStore::Load(std::string_view name) {
    const Key key{typeid(T), std::string(name)};
    if (const auto found = m_loaded.find(key); found != m_loaded.end())
        return std::static_pointer_cast<T>(found->second);
    const std::string file = FindAssetFile(name, ResourceKind<T>::k_extensions);
    if (file.empty()) {
        LogWarning("There is no " + std::string(TypeName<T>()) + " '" + key.name + "'");
        return nullptr;
    }
    try {
        std::shared_ptr<T> asset = ResourceKind<T>::Load(file);
        m_loaded[key] = asset;
        return asset;
    } catch (const std::exception& error) {
        LogError("'" + file + "' can't be loaded: " + error.what());
        return nullptr;
    }
}

template <Resource T>
std::shared_ptr<ResourceLoad<T>> ResourceStore::LoadAsync(std::string_view name) {
    auto load = std::make_shared<ResourceLoad<T>>();
    const Key key{typeid(T), std::string(name)};
    if constexpr (requires { requires ResourceKind<T>::k_loadsOnWorker; }) {
        const std::string file = FindAssetFile(name, ResourceKind<T>::k_extensions);
        if (!m_loaded.contains(key) && !file.empty()) {
            auto decoded = std::make_shared<std::future<std::shared_ptr<T>>>(
                std::async(std::launch::async, [file, isHurried = m_priority == LoadingPriority::High] {
                    if (!isHurried) StepBack();
                    return ResourceKind<T>::Load(file);
                }));
            m_loading.push_back([this, key, load, file, decoded] {
                if (decoded->wait_for(std::chrono::seconds(0)) != std::future_status::ready) return false;
                try {
                    load->asset = decoded->get();
                    m_loaded[key] = load->asset;
                } catch (const std::exception& error) {
                    LogError("'" + file + "' can't be loaded: " + error.what());
                }
                return load->isDone = true;
            });
            return load;
        }
    }
    m_loading.push_back([this, key, load] {
        load->asset = Load<T>(key.name);
        return load->isDone = true;
    });
    return load;
}

template <Resource T>
std::string ResourceStore::NameOf(const T* asset) const {
    for (const auto& [key, loaded] : m_loaded) {
        if (loaded.get() == asset) return key.name;
    }
    return {};
}
