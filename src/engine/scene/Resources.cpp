/*
 * Finds asset files by name and keeps what was loaded from them. The folder is walked once into an
 * index, and lookups search that index rather than the disk. A store caches assets by type and
 * name; a load either finishes inside the call or is queued, decoding on a worker thread where the
 * kind allows it. The queue is polled in the Scenes phase, where callers get their assets.
 */
#include "engine/scene/Resources.h"

#include <sys/resource.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <future>
#include <sstream>

#include "engine/base/ContentError.h"

namespace fs = std::filesystem;

namespace {

struct AssetIndex {
    std::string folder;
    std::multimap<std::string, std::string> byStem;  // "MicroTruck" -> full path, without the extension, then with it
    std::vector<std::string> files;
};

// The climb starts at the executable's folder, not the working directory. The parent of "/" is "/"
// again, so the root test is what ends it.
std::string NearestAssetFolder() {
    if (const char* folder = std::getenv("GAME_ASSETS")) return folder;
    std::error_code error;
    for (fs::path at = fs::read_symlink("/proc/self/exe", error).parent_path(); !error; at = at.parent_path()) {
        if (fs::is_directory(at / "assets")) return (at / "assets").string();
        if (at == at.root_path()) break;
    }
    return "assets";
}

AssetIndex MakeIndex(std::string folder) {
    AssetIndex index{std::move(folder), {}, {}};
    std::error_code error;
    for (const auto& entry : fs::recursive_directory_iterator(index.folder, error)) {
        if (entry.is_regular_file()) index.files.push_back(entry.path().string());
    }
    // Directory order is unspecified. Once sorted, files with the same stem enter the multimap in
    // path order, so a lookup's pick doesn't depend on the disk.
    std::ranges::sort(index.files);
    for (const std::string& file : index.files) index.byStem.emplace(fs::path(file).stem().string(), file);
    return index;
}

AssetIndex& Index() {
    // Built on first use; files added later stay unseen until SetAssetFolder builds a new index.
    static AssetIndex index = MakeIndex(NearestAssetFolder());
    return index;
}

template <class F>
void EachExtension(std::string_view extensions, const F& visit) {
    while (!extensions.empty()) {
        const size_t end = extensions.find(' ');
        // With ".png .jpg" the space is at 4: ".png" is visited, five characters go, and ".jpg"
        // ends the list. A space at 0 marks an empty piece, which is skipped.
        if (end != 0) visit(extensions.substr(0, end));
        if (end == extensions.npos) return;
        extensions.remove_prefix(end + 1);
    }
}

}  // namespace

std::string ReadText(const std::string& file) {
    std::ifstream in(file, std::ios::binary);
    if (!in) throw ContentError(file, 0, "can't be read");
    std::ostringstream text;
    text << in.rdbuf();
    return text.str();
}

const std::string& AssetFolder() { return Index().folder; }

void SetAssetFolder(std::string folder) { Index() = MakeIndex(std::move(folder)); }

std::string FindAssetFile(std::string_view name, std::string_view extensions) {
    const size_t slash = name.rfind('/');
    const std::string stem(slash == name.npos ? name : name.substr(slash + 1));
    const auto [first, last] = Index().byStem.equal_range(stem);
    std::string found;
    EachExtension(extensions, [&](std::string_view extension) {
        // The stem only narrows the candidates; the whole name must end the path. The leading
        // slash keeps "Components/LevelBanner" from matching "OldComponents/LevelBanner.png". An
        // earlier extension beats an earlier path.
        const std::string ending = "/" + std::string(name) + std::string(extension);
        for (auto it = first; it != last && found.empty(); ++it) {
            if (it->second.ends_with(ending)) found = it->second;
        }
    });
    return found;
}

std::vector<std::string> AllAssetFiles(std::string_view extensions, std::string_view folder) {
    const std::string start = AssetFolder() + "/" + std::string(folder);
    std::vector<std::string> found;
    for (const std::string& file : Index().files) {
        if (!file.starts_with(start)) continue;
        EachExtension(extensions, [&](std::string_view extension) {
            if (file.ends_with(extension)) found.push_back(file);
        });
    }
    return found;
}

std::string AssetName(std::string_view file) { return fs::path(file).stem().string(); }

// --- The store

ResourceStore::ResourceStore(World& world) {
    world.OnPhase(Phase::Scenes, 0, [this, &world] {
        auto loading = std::move(m_loading);
        m_loading.clear();  // takes what the arriving ask for
        // hasArrived also delivers the asset, so it must not run again after returning true. The
        // frame test comes first, so even a finished load waits for a later frame.
        std::erase_if(loading,
                      [&](const Loading& load) { return load.askedIn < world.Time().frame && load.hasArrived(); });
        // Unfinished loads go back in front of those asked for during delivery, which keeps the
        // order of asking.
        m_loading.insert(m_loading.begin(), loading.begin(), loading.end());
    });
}

std::shared_ptr<void> ResourceStore::Load(const Kind& kind, std::string_view name) {
    const Key key(kind.type, name);
    if (const auto found = m_loaded.find(key); found != m_loaded.end()) return found->second;
    const std::string file = FindAssetFile(name, kind.extensions);
    if (file.empty()) {
        LogWarning("There is no " + std::string(kind.name) + " '" + key.second + "'");
        return nullptr;
    }
    try {
        // The right side runs first, so a load that throws leaves no empty entry and the next call
        // tries again.
        return m_loaded[key] = kind.load(file);
    } catch (const std::exception& error) {
        LogError("'" + file + "' can't be loaded: " + error.what());
        return nullptr;
    }
}

void ResourceStore::LoadAsync(const Kind& kind, std::string_view name,
                              std::function<void(std::shared_ptr<void>)> arrive) {
    const int64_t now = World::Current().Time().frame;
    const Key key(kind.type, name);
    const std::string file = FindAssetFile(name, kind.extensions);
    // These cases go through Load in a later frame, which finds the cached asset, or warns and
    // hands over null for a missing file.
    if (!kind.loadsOnWorker || m_loaded.contains(key) || file.empty()) {
        m_loading.push_back({now, [this, kind, key, arrive] {
                                 arrive(Load(kind, key.second));
                                 return true;
                             }});
        return;
    }
    const bool stepsBack = m_priority == LoadingPriority::Normal;
    // Shared because std::function needs a copyable callable and a future can only be moved.
    auto decoding = std::make_shared<std::future<std::shared_ptr<void>>>(
        std::async(std::launch::async, [load = kind.load, file, stepsBack] {
            if (stepsBack) setpriority(PRIO_PROCESS, static_cast<id_t>(gettid()), 10);
            return load(file);
        }));
    m_loading.push_back({now, [this, key, file, decoding, arrive] {
                             if (decoding->wait_for(std::chrono::seconds(0)) != std::future_status::ready) return false;
                             std::shared_ptr<void> asset;
                             try {
                                 // If the same key was loaded meanwhile, emplace keeps that asset,
                                 // so both askers share one object.
                                 asset = m_loaded.emplace(key, decoding->get()).first->second;
                             } catch (const std::exception& error) {
                                 LogError("'" + file + "' can't be loaded: " + error.what());
                             }
                             arrive(asset);
                             return true;
                         }});
}

std::string ResourceStore::NameOf(const void* asset) const {
    for (const auto& [key, loaded] : m_loaded) {
        if (loaded.get() == asset) return key.second;
    }
    return {};
}

void ResourceStore::UnloadUnused() {
    // A count of one means that only the store still holds the asset.
    std::erase_if(m_loaded, [](const auto& entry) { return entry.second.use_count() == 1; });
}

void ResourceStore::EachLoaded(const Visit& visit) const {
    for (const auto& [key, asset] : m_loaded) visit(key.first, key.second, asset);
}
