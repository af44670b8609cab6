#pragma once

#include <deque>
#include <functional>
#include <mutex>
#include <optional>
#include <unordered_map>

#include "engine/base/Value.h"
#include "foundation/VorlaSingleton.h"
#include "platform/localisation/LanguageCode.h"

// The device and the platform: who and what this device is, the one way back
// to the main thread, the platform's log, the choice of language and the
// system's own dialogs. Made first of all services; its template (VorlaCore)
// lists devices, graphics chips, log channels and languages.
class VorlaCore : public VorlaSingleton<VorlaCore> {
public:
    using Channels = std::vector<std::string>;

    // --- The device
    static constexpr bool IsDevelopmentBuild = false;
    static bool IsDeviceTV();

    // --- Main thread. Any thread may queue; the actions run in order at the end
    // of the next frame, and what they queue themselves one frame later.
    static void ExecuteOnMainThread(std::function<void()> action);

    // --- The platform's log. Of these only errors and exceptions come out: the
    // threshold that the core sets drops the rest. Channels are ignored.
    static void Log(const std::string& sOutput, const Channels& channels = {});
    static void LogWarning(const std::string& sOutput, const Channels& channels = {});
    static void LogError(const std::string& sOutput, const Channels& channels = {});
    static void LogException(const std::exception& exception, const Channels& channels = {});
    static void DebugLog(const std::string&, const Channels& = {}) {}
    static void SystemLog(const std::string& sOutput) { Log(sOutput); }

    void OnWake() override;
    void OnDestroy() override;

private:
    Routine MainThreadExecutor();
};
