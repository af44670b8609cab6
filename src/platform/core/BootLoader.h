#pragma once

#include <functional>

#include "engine/scene/Component.h"
#include "foundation/Multicast.h"
#include "foundation/PerRun.h"

// The one thing in the first scene: loads the scene in which the game starts.
class VorlaOBBDownloader : public Component {
public:
    std::string m_startSceneName;  // empty: stays here
    FIELDS_AFTER(Component, m_startSceneName)

    // While the first scene is still there.
    static constexpr PerRun<Multicast<>, VorlaOBBDownloader> StartGameEvent{};

    void OnWake() override { StartGame(); }
    void StartGame();
};

// Whether this phone has what analytics, crash reports and push messages need.
// The phone is asked once a run; everybody gets that one answer, those who come
// late at once.
class SdkDependencyCheck {
public:
    using OnComplete = std::function<void(bool areAvailable)>;
    static void StartDependencyCheck(OnComplete onComplete);
    // Its steps then stand on the console.
    static constexpr PerRun<bool, SdkDependencyCheck> m_enableDebugLogs{};
};
