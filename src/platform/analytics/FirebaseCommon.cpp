/*
 * Runs one platform check for all callers: callbacks queue until the answer comes, and later
 * callers get the stored answer at once.
 */
#include "platform/analytics/FirebaseCommon.h"

#include <optional>
#include <utility>
#include <vector>

#include "engine/base/Guard.h"
#include "phone/Phone.h"
#include "platform/core/BootLoader.h"
#include "platform/core/VorlaCore.h"

namespace {

struct Check {
    bool m_hasBeenInitialized = false;
    std::optional<bool> m_dependencyCheckSucceeded;  // none: no answer yet
    std::vector<FirebaseCommon::Callback> m_complete;
};
constexpr PerRun<Check, FirebaseCommon> g_check{};

}  // namespace

void FirebaseCommon::Initialize(Callback callback) {
    Check& check = *g_check;
    if (check.m_dependencyCheckSucceeded) return callback(*check.m_dependencyCheckSucceeded);
    check.m_complete.push_back(std::move(callback));
    // Only the first caller finds false and starts the check. Its callback is queued already, in
    // case the answer comes immediately.
    if (!std::exchange(check.m_hasBeenInitialized, true))
        SdkDependencyCheck::StartDependencyCheck(&DependencyCheckComplete);
}

void FirebaseCommon::DependencyCheckComplete(bool success) {
    if (!success) VorlaCore::LogError("Firebase: Could not resolve all Firebase dependencies.");
    // Stored before the callbacks run, so one that calls Initialize again is answered directly and
    // not queued in a list nobody empties.
    g_check->m_dependencyCheckSucceeded = success;
    // Taking the list out first means each callback runs once.
    for (const Callback& callback : std::exchange(g_check->m_complete, {}))
        Guarded("a service on the app platform", nullptr, [&] { callback(success); });
}

void FirebaseCommon::SetLogLevel(AppLogLevel level) {
    World::Current().Service<Phone>().Get<AppPlatform>().SetLogLevel(level);
}
