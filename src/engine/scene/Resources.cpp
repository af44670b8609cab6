#include "engine/scene/Resources.h"

#include <sys/resource.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <sstream>

#include "engine/base/ContentError.h"

namespace fs = std::filesystem;

namespace {

struct AssetIndex {
    std::string folder;
    std::multimap<std::string, std::string> byStem;  // "MicroTruck" -> full path, without the extension, then with it
    std::vector<std::string> files;
};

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
    std::ranges::sort(index.files);
    for (const std::string& file : index.files) index.byStem.emplace(fs::path(file).stem().string(), file);
    return index;
}

AssetIndex& Index() {
    static AssetIndex index = MakeIndex(NearestAssetFolder());
    return index;
}

template <class F>
void EachExtension(std::string_view extensions, const F& visit) {
    while (!extensions.empty()) {
        const size_t end = extensions.find(' ');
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

const std::string& AssetFolder() {
    return Index().folder;
}

void SetAssetFolder(std::string folder) {
    Index() = MakeIndex(std::move(folder));
}

std::string FindAssetFile(std::string_view name, std::string_view extensions) {
    const size_t slash = name.rfind('/');
    const std::string stem(slash == name.npos ? name : name.substr(slash + 1));
    const auto [first, last] = Index().byStem.equal_range(stem);
    std::string found;
    EachExtension(extensions, [&](std::string_view extension) {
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

std::string AssetName(std::string_view file) {
    return fs::path(file).stem().string();
}

void ResourceStore::StepBack() { setpriority(PRIO_PROCESS, static_cast<id_t>(gettid()), 10); }

ResourceStore::ResourceStore(World& world) {
    world.OnPhase(Phase::Scenes, 0, [this] {
        // What a load asks for in turn begins with this frame and arrives in the next.
        auto loading = std::move(m_loading);
        m_loading.clear();
        std::erase_if(loading, [](const std::function<bool()>& hasArrived) { return hasArrived(); });
        m_loading.insert(m_loading.begin(), loading.begin(), loading.end());
    });
}

void ResourceStore::UnloadUnused() {
    std::erase_if(m_loaded, [](const auto& entry) { return entry.second.use_count() == 1; });
}

void ResourceStore::EachLoaded(const Visit& visit) const {
    for (const auto& [key, asset] : m_loaded) visit(key.type, key.name, asset);
}
