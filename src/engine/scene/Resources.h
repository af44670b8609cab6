#pragma once

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <typeindex>
#include <utility>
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

    // What ResourceKind says of a class.
    struct Kind {
        std::type_index type;
        std::string_view name, extensions;
        std::shared_ptr<void> (*load)(const std::string& file);
        bool loadsOnWorker;
    };
    std::shared_ptr<void> Load(const Kind& kind, std::string_view name);
    void LoadAsync(const Kind& kind, std::string_view name, std::function<void(std::shared_ptr<void> asset)> arrive);
    std::string NameOf(const void* asset) const;
    void UnloadUnused();

    using Visit =
        std::function<void(std::type_index type, const std::string& name, const std::shared_ptr<void>& asset)>;
    void EachLoaded(const Visit& visit) const;

private:
    using Key = std::pair<std::type_index, std::string>;
    struct Loading {
        int64_t askedIn;  // the frame
        std::function<bool()> hasArrived;
    };
    std::map<Key, std::shared_ptr<void>> m_loaded;
    std::vector<Loading> m_loading;
};

template <Resource T>
ResourceStore::Kind KindOf() {
    return {typeid(T), TypeName<T>(), ResourceKind<T>::k_extensions,
            [](const std::string& file) -> std::shared_ptr<void> { return ResourceKind<T>::Load(file); },
            requires {requires ResourceKind<T>::k_loadsOnWorker;
}
}
;
}

template <Resource T>
std::shared_ptr<T> LoadResource(std::string_view name) {  // none, and a warning, when it can't be had
    return std::static_pointer_cast<T>(World::Current().Service<ResourceStore>().Load(KindOf<T>(), name));
}
template <Resource T>
std::shared_ptr<ResourceLoad<T>> LoadResourceAsync(std::string_view name) {
    auto load = std::make_shared<ResourceLoad<T>>();
    World::Current().Service<ResourceStore>().LoadAsync(KindOf<T>(), name, [load](std::shared_ptr<void> asset) {
        load->asset = std::static_pointer_cast<T>(std::move(asset));
        load->isDone = true;
    });
    return load;
}

// A field `std::shared_ptr<Texture>` is written in templates by the resource's name.
template <Resource T>
struct TextForm<std::shared_ptr<T>> {
    static std::string Format(const std::shared_ptr<T>& asset) {
        return asset ? World::Current().Service<ResourceStore>().NameOf(asset.get()) : std::string();
    }
    static std::shared_ptr<T> Parse(std::string_view name) {
        if (name.empty()) return nullptr;
        auto asset = LoadResource<T>(name);
        if (!asset) throw TypeError("no " + std::string(TypeName<T>()) + " '" + std::string(name) + "'");
        return asset;
    }
};
