/*
 * Loads the scene in which the game starts and, apart from that, finds out whether the app
 * platform has what it needs. Callers of the check wait in a list kept for the run. The phone's
 * answer or the timeout leads to Answer, which stores the status and serves the list; later
 * callers are served from the stored status.
 */
#include "platform/core/BootLoader.h"

#include "engine/base/Log.h"
#include "engine/device/HostInfo.h"
#include "engine/scene/Template.h"
#include "phone/AppPlatform.h"
#include "phone/Phone.h"
#include "platform/core/VorlaCore.h"

COMPONENT(VorlaOBBDownloader)

void VorlaOBBDownloader::StartGame() {
    LogInfo("StartGame");
    VorlaCore::Log("Bootloader: sys memory size=" + std::to_string(TheHost().memory));
    if (m_startSceneName.empty()) return;
    LoadSceneFile(m_startSceneName);
    StartGameEvent.Get()();
}

namespace {

// Seconds after which a silent phone counts as one without. The start waits for the answer.
constexpr double k_patience = 5;

struct Check {
    bool isStarted = false;
    std::optional<DependencyStatus> status;
    std::vector<SdkDependencyCheck::OnComplete> waiting;
};
constexpr PerRun<Check, SdkDependencyCheck> g_check{};

void Note(const std::string& step) {
    if (SdkDependencyCheck::m_enableDebugLogs) LogInfo("Dependencies of the app platform: " + step);
}

void Answer(const DependencyStatus& status) {
    // Stored before the callbacks run, so that one which calls StartDependencyCheck again is
    // answered at once instead of queued.
    g_check->status = status;
    Note(EnumName(status) + ", told to " + std::to_string(g_check->waiting.size()));
    if (status != DependencyStatus::Available) {
        VorlaCore::LogError("Not all dependencies of the app platform could be resolved: " + EnumName(status));
    }
    for (const auto& onComplete : std::exchange(g_check->waiting, {}))
        onComplete(status == DependencyStatus::Available);
}

}  // namespace

void SdkDependencyCheck::StartDependencyCheck(OnComplete onComplete) {
    Check& check = *g_check;
    if (check.status) {
        if (onComplete) onComplete(*check.status == DependencyStatus::Available);
        return;
    }
    if (onComplete) check.waiting.push_back(std::move(onComplete));
    // The first caller alone gets past here. One without a callback still starts the check.
    if (std::exchange(check.isStarted, true)) return;
    Note("checked");

    Phone& phone = World::Current().Service<Phone>();
    phone.Get<AppPlatform>().CheckDependencies(
        WithTimeout<DependencyStatus>(phone, k_patience, DependencyStatus::Unknown, &Answer));
}
