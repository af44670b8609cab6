/*
 * Answers for the phone around the game: memory and storage come from Linux, ids from files in the
 * phone folder. Actions given to Later and OnceOnline wait in lists until Update, which the world
 * runs in the Scenes phase.
 */
#include "engine/device/Device.h"

#include <SDL.h>
#include <sys/statvfs.h>
#include <unistd.h>

#include <fstream>

#include "engine/base/Guard.h"
#include "engine/device/Ids.h"
#include "engine/scene/World.h"

namespace {

struct statvfs Storage() {
    struct statvfs storage {};
    const std::string& folder = TheHost().dataFolder;
    // The data folder may not exist yet; then the root's file system answers.
    if (statvfs(folder.c_str(), &storage) != 0) statvfs("/", &storage);
    return storage;
}

}  // namespace

Device::Device(World& world) {
    world.OnPhase(Phase::Scenes, 0, [this] { Update(); });
}

bool Device::HasDisplay() const {
    // Null until SDL has started its video.
    const char* driver = SDL_GetCurrentVideoDriver();
    return driver && std::string_view(driver) != "offscreen" && std::string_view(driver) != "dummy";
}

// Chosen at the first call and then kept. Asked before SDL's video has started, it settles on the
// headless bridge until SetBridge replaces it.
DeviceBridge& Device::Bridge() {
    if (!m_bridge && HasDisplay()) m_bridge = std::make_unique<DesktopBridge>();
    if (!m_bridge) m_bridge = std::make_unique<HeadlessBridge>();
    return *m_bridge;
}

void Device::Update() {
    // The list is emptied first, so an action that calls Later again adds to a new list and runs
    // in the next Update.
    for (const auto& action : std::exchange(m_later, {})) Guarded("an answer of the device", nullptr, action);
    if (IsOnline()) {
        for (const auto& action : std::exchange(m_onceOnline, {})) Guarded("a second try", nullptr, action);
    }
}

uint64_t Device::FreeMemory() const {
    std::ifstream file("/proc/meminfo");
    for (std::string name, unit; file >> name;) {
        uint64_t kilobytes = 0;
        file >> kilobytes;
        // Swallows the rest of the line, with or without a unit, so that the next read starts at a
        // name.
        std::getline(file, unit);
        if (name == "MemAvailable:") return kilobytes * 1024;
    }
    return 0;
}

uint64_t Device::ProcessMemory() const {
    uint64_t pages = 0, resident = 0;
    std::ifstream("/proc/self/statm") >> pages >> resident;
    // The second figure counts pages: 1000 pages of 4096 bytes are 4096000 bytes.
    return resident * static_cast<uint64_t>(sysconf(_SC_PAGESIZE));
}

uint64_t Device::FreeStorage() const {
    const struct statvfs storage = Storage();
    // Blocks open to ordinary users, without those reserved for root.
    return storage.f_bavail * storage.f_frsize;
}

uint64_t Device::TotalStorage() const {
    const struct statvfs storage = Storage();
    return storage.f_blocks * storage.f_frsize;
}

std::string Device::AdvertisingId() const {
    if (m_isTrackingLimited) return "00000000-0000-0000-0000-000000000000";
    return KeptId(TheHost().phoneFolder + "/advertising-id");
}

std::string Device::AppSetId() const { return KeptId(TheHost().phoneFolder + "/app-set-id"); }
