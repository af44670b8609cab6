/*
 * Answers questions about the device, keeps its id stable and runs work from other threads on the
 * main one. OnWake sets up logging, starts the queue's coroutine, copies maker, model, GPU and
 * system version into g_state and settles the device id; the app set id follows a frame later.
 * Static queries read g_state, the host info or the phone, and some keep their first result.
 * Actions enter g_queue under its mutex, and MainThreadExecutor runs them at the end of a frame.
 */
#include "platform/core/VorlaCore.h"

#include <algorithm>
#include <mutex>

#include "engine/base/Codes.h"
#include "engine/base/Files.h"
#include "engine/base/Guard.h"
#include "engine/base/Text.h"
#include "engine/base/TextForms.h"
#include "engine/device/Device.h"
#include "phone/Phone.h"
#include "platform/logging/VorlaLog.h"

COMPONENT(VorlaCore)

namespace {

// Not in the component: other threads may not even look for that.
struct {
    // Guards `actions`. It is held while the list is changed or swapped, not while actions run.
    std::mutex mutex;
    std::vector<std::function<void()>> actions;
} g_queue;

Device& ThePhone() { return World::Current().Service<Device>(); }

// The factor is 1 / 2^30, so 3221225472 bytes are shown as 3.00GB.
std::string Storage(const char* what, uint64_t bytes) {
    const float gigabytes = static_cast<float>(bytes) * 0x1p-30f;
    return std::string(what) + FormatText(": {0:0.00}GB ({1:0,0} bytes)", {gigabytes, static_cast<int64_t>(bytes)});
}

}  // namespace

void VorlaCore::OnWake() {
    VorlaLog* log = VorlaLog::Create();
    log->SetGlobalLoggingThreshold(LoggingThreshold::ErrorException);
    log->EnableProvider(std::make_shared<EngineLogsStrategy>(), LoggingThreshold::ErrorException);
    // emplace leaves an existing entry alone: of two channels with the same name the first counts.
    for (const LogChannel& channel : m_logChannels) m_dictLogChannels.emplace(channel.m_sName, channel.m_bActive);

    StartRoutine(MainThreadExecutor());

    const HostInfo& host = TheHost();
    g_state->g_sManufacturer = host.maker;
    g_state->g_sModel = host.model;
    g_state->g_sGPU = host.gpu;
    if (IsDeviceAndroidTV()) Log("Android TV device detected.");
    g_state->g_fOSVersion = ParseOSVersion(host.system);
    FixDeviceId();

    LogSystemSpecs();
    Log(Storage("AVAILABLE STORAGE", GetFreeStorageBytes()));
    Log(Storage("TOTAL STORAGE", GetTotalStorageBytes()));
    StartRoutine(FetchAppSetId());
    GetWorld().Service<Phone>().SetWords([](const std::string& key) { return Localise(key); });
}

void VorlaCore::OnDestroy() {
    // The queue is global and outlives the component. Actions left in it would run under the next
    // one, perhaps on objects that are gone.
    const std::lock_guard lock(g_queue.mutex);
    g_queue.actions.clear();
}

// --- Who this device is

void VorlaCore::FixDeviceId() {
    // A stored id wins over a computed one, so the id stays the same even if the phone's own
    // changes. DeletedAccount spares this file for the same device.
    const std::string file = GetGameStorageDirectory() + "deviceid.dat";
    if (const auto stored = ReadFile(file)) {
        g_state->g_sDeviceId = *stored;
        Log("VorlaCore: retrieved device id from file.", {"System"});
        return;
    }
    g_state->g_sDeviceId = VendorIdentifier();
    WriteFile(file, g_state->g_sDeviceId);
    LogWarning("VorlaCore: stored new device id to file.");
}

std::string VorlaCore::DeviceIdentifier() {
    Get();  // finds it out. What is written while the game ends, when nothing is left of this, still needs it
    return g_state->g_sDeviceId;
}

// Gives the 32 hex digits of the MD5 hash, not the phone's id itself.
std::string VorlaCore::VendorIdentifier() { return ToHex(Md5(TheHost().androidId)); }

std::string VorlaCore::AdvertisingIdentifier() { return ThePhone().AdvertisingId(); }

std::string VorlaCore::AdvertisingIdentifierWithFallback() {
    const std::string id = AdvertisingIdentifier();
    return id.empty() ? VendorIdentifier() : id;
}

Routine VorlaCore::FetchAppSetId() {
    co_await NextFrame();
    m_appSetId = ThePhone().AppSetId();
    if (m_appSetId.empty()) m_appSetId = "00000000-0000-0000-0000-000000000000";
    // Set last, when the id has its final value.
    m_isAppSetIdAvailable = true;
}

std::string VorlaCore::GetBundleVersion() { return TheHost().appVersion; }
std::string VorlaCore::GetBundleIdentifier() { return TheHost().appId; }
std::string VorlaCore::GetProductName() { return TheHost().appName; }
std::vector<std::string> VorlaCore::GetCommandLineArgs() { return TheHost().arguments; }

// --- What kind of device it is

bool VorlaCore::IsDeviceTablet() {
    const HostInfo& host = TheHost();
    // Without a pixel density no size in inches can be had, and the device counts as no tablet.
    if (host.dpi == 0) return false;
    const float width = static_cast<float>(host.screenWidth) / host.dpi;
    const float height = static_cast<float>(host.screenHeight) / host.dpi;
    constexpr float k_fTabletMinScreenDiagonalInches = 6;
    // Compares squares, which saves the root. 2560x1600 at 320 dpi is 8 by 5 inches: 64 + 25 = 89
    // is above 36, a tablet. 1920x1080 at 480 dpi is 4 by 2.25 inches: about 21, none.
    return width * width + height * height > k_fTabletMinScreenDiagonalInches * k_fTabletMinScreenDiagonalInches;
}

bool VorlaCore::IsDeviceAndroidTV() {
    // A reference into g_state, so the assignment below is kept for later calls.
    std::optional<bool>& isTV = g_state->g_bIsDeviceAndroidTV;
    if (!isTV) isTV = TheHost().isTv;
    return *isTV;
}

bool VorlaCore::IsDeviceAmazon() {
    std::optional<bool>& isAmazon = g_state->g_bIsModelAmazon;
    if (!isAmazon) {
        // Read here again, so the answer doesn't depend on OnWake having run.
        g_state->g_sManufacturer = TheHost().maker;
        g_state->g_sModel = TheHost().model;
        const std::string model = LowerCase(g_state->g_sModel);
        isAmazon = model.starts_with("aft") || model.find("amazon") != model.npos;
    }
    return *isAmazon;
}

bool VorlaCore::IsSimulator() { return TheHost().name.find("Simulator") != std::string::npos; }
// The limit lies a little under 6 to leave room for rounding: 6.0 passes, 5.1 doesn't. The version
// is the one OnWake has stored.
bool VorlaCore::IsAndroidMOrHigher() { return static_cast<double>(g_state->g_fOSVersion) >= 5.99; }

// Picks the first number out of a text such as "Android OS 8.1". Only the first point is kept, but
// digits after later ones still count: "7.1.2" becomes 7.12. Text without a number gives 0.
float VorlaCore::ParseOSVersion(std::string_view operatingSystem) {
    std::string number;
    bool isPointAllowed = true, hasDigit = false;
    for (const char c : operatingSystem) {
        if (c >= '0' && c <= '9') {
            number += c;
            hasDigit = true;
        } else if (c == '.') {
            if (isPointAllowed) number += c;
            isPointAllowed = false;
        } else {
            // Once a point has been seen, any other character ends the number. Before that a space
            // does so after a digit: "13 / API-33" gives 13.
            if (!isPointAllowed || (c == ' ' && hasDigit)) break;
            isPointAllowed = true;
        }
    }
    return static_cast<float>(ParseDouble(number).value_or(0));
}

// Ranks the device by rules of which later ones override earlier ones: cores and memory, then the
// GPU lists, then the model lists. In both kinds of list the category's position is the index. The
// result is kept, and a negative g_nPower means that there is none yet.
int VorlaCore::GetDevicePowerIndex() {
    int& power = g_state->g_nPower;
    if (power >= 0) return power;
    // Comes before the state is read, since OnWake fills that. Without a core the lists are
    // skipped.
    const VorlaCore* core = Get();
    const State& state = *g_state;

    int index = 0;
    if (state.g_sManufacturer == "Amazon") {
        index = 1;
    } else {
        const int cores = TheHost().cores;
        const bool isAndroid8 = static_cast<int>(state.g_fOSVersion) == 8;  // whose system figure can't be trusted
        const int memory = isAndroid8 ? static_cast<int>(GetTotalMemAvailable() >> 20) : TheHost().memory;
        // In MB: 8 cores with 4096 give 2, 4 cores with 2048 give 1, and 8 cores with 1024 give 0.
        if (cores >= 4 && memory >= 3072)
            index = 2;
        else if (cores < 2 || memory < 2048)
            index = 0;
        else
            index = 1;

        const std::string gpu = LowerCase(state.g_sGPU);
        for (int i = 0; core && i < static_cast<int>(core->m_gpuQualityCategories.size()); ++i) {
            const auto& gpus = core->m_gpuQualityCategories[static_cast<size_t>(i)].m_gpus;
            // Compares beginnings, in any case. The loop doesn't stop at a match, so the last
            // matching category wins.
            if (std::ranges::any_of(gpus, [&](const std::string& start) { return gpu.starts_with(LowerCase(start)); }))
                index = i;
        }
    }
    for (int i = 0; core && i < static_cast<int>(core->m_deviceQualityCategories.size()); ++i) {
        const auto& devices = core->m_deviceQualityCategories[static_cast<size_t>(i)].m_devices;
        // Models must match exactly, upper and lower case included. This also applies to the maker
        // whose devices skipped the rules above.
        if (std::ranges::find(devices, state.g_sModel) != devices.end()) index = i;
    }
    Log("VorlaCore: Device Power Index " + std::to_string(index), {"System"});
    return power = index;
}

// --- Bytes

uint64_t VorlaCore::GetTotalMemAvailable() { return static_cast<uint64_t>(TheHost().memory) << 20; }
uint64_t VorlaCore::GetTotalMemFree() { return ThePhone().FreeMemory(); }
uint64_t VorlaCore::GetProcessMemUsed() { return ThePhone().ProcessMemory(); }
uint64_t VorlaCore::GetFreeStorageBytes() { return ThePhone().FreeStorage(); }
uint64_t VorlaCore::GetTotalStorageBytes() { return ThePhone().TotalStorage(); }

// Ends with a slash, whereas the picture folder below comes without one and its users add it.
std::string VorlaCore::GetGameStorageDirectory() { return TheHost().dataFolder + "/"; }
std::string VorlaCore::GetPictureStorageDirectory() { return TheHost().dataFolder; }

// --- Main thread

void VorlaCore::ExecuteOnMainThread(std::function<void()> action) {
    const std::lock_guard lock(g_queue.mutex);
    g_queue.actions.push_back(std::move(action));
}

Routine VorlaCore::MainThreadExecutor() {
    while (true) {
        co_await FrameEnd();
        std::vector<std::function<void()>> batch;
        {
            const std::lock_guard lock(g_queue.mutex);
            // Swapping frees the lock before the actions run. One of them may thus call
            // ExecuteOnMainThread itself without a deadlock; what it adds waits for a later round.
            batch.swap(g_queue.actions);
        }
        for (const auto& action : batch) Guarded("VorlaCore.ExecuteOnMainThread", this, action);
    }
}
