/*
 * Draws the debug panel for ads and lets a tester change the live state of AdsManager. The values
 * shown are read from the manager's fields and from the race and session counters, and toggles and
 * buttons write straight back. On a TV device one line of text is drawn and nothing else.
 */
#include <algorithm>

#include "engine/base/Clock.h"
#include "engine/base/TextForms.h"
#include "game/progression/adverts/AdsManager.h"
#include "game/shell/AnalyticsCollector.h"
#include "game/shell/Game.h"
#include "platform/ads/VorlaAds.h"
#include "platform/core/VorlaCore.h"
#include "platform/debug/DebugPanel.h"

DEBUG_SECTION(AdsManager, "Ads", 100, &AdsManager::RenderDebug)

void AdsManager::RenderDebug() {
    auto& gui = GetWorld().Service<DebugGui>();
    if (VorlaCore::IsDeviceTV()) return gui.Label("Ads disabled on TV devices.");

    gui.Label("Total W2E ads shown: " + std::to_string(m_totalAdsWatched));
    gui.Label("Current W2E ad state: " + std::to_string(m_adState));
    // Taken once, before the buttons, so a press that moves the time shows in the label only at
    // the next drawing.
    const TimeSpan wait = TimeToNextAd();
    gui.BeginRow();
    gui.Label("Watch to earn: " + (wait > TimeSpan() ? DebugPanel::Countdown(wait) : "READY"));
    // The cooldown is held in hours: 2 becomes 7200 seconds from now.
    if (gui.Button("Start Cooldown"))
        SetW2ENextAdAvailableTime(UtcNow() + TimeSpan::FromSeconds(m_w2eCooldownTime * 3600));
    if (gui.Button("Fake Watch Ad")) CountW2EView();
    if (gui.Button("Unlock now")) SetW2ENextAdAvailableTime(UtcNow());
    gui.EndRow();
    if (gui.Button("Mediation Debugger")) VorlaAds::ShowMediationDebugger();

    m_bForceShowAds = gui.Toggle("Force show ads", m_bForceShowAds);
    const int launches = m_numSessionsBeforeFirstInterstitial - AnalyticsCollector::NumSessions();
    // Races left until the session's count reaches the sum: 3 between ads, 5 at the last one and 6
    // driven leave 2.
    const int races = m_numRacesBetweenInterstitial + m_racesSinceLastInterstitial - Game::NumRacesThisSession();
    // Launches come first; races are shown only when no launches are left, and a negative rest
    // shows as 0.
    gui.Label(launches > 0 ? FormatText("Next ad in: {0} launches", {launches})
                           : FormatText("Next ad in: {0} races", {std::max(races, 0)}));

    m_rewardPopupEnabled = gui.Toggle("Timed Reward Popup Enabled", m_rewardPopupEnabled);
    m_rewardPopupEnabledSpenders = gui.Toggle("Timed Reward Popup Enabled for Spenders", m_rewardPopupEnabledSpenders);
    if (gui.Button("Reset Reward Popup Data")) RewardPopupReset();
    gui.Label(FormatText("Rewards Watched: {0} of a maximum of {1}", {m_numRewardPopupsShown, m_rewardPopupsPerTime}));
    gui.Label("Time remaining till reset: " +
              DebugPanel::Countdown(TimeSpan::FromSeconds(SecondsUntilNextRewardPopup())));
    gui.Label(FormatText("Number of races this session: {0} ", {Game::NumRacesThisSession()}));
    constexpr int k_most = 100;
    DebugPanel::DebugIntControls("Races between popups: ", m_numRacesBetweenRewardPopups, 0, k_most, 1);
    DebugPanel::DebugIntControls("Minimum Level before Reward Popup: ", m_minLevelForRewardedPopups, 0, k_most, 1);

    // Leaves early, so what follows runs only on a press. The flag is turned first and then picks
    // the call.
    if (!gui.Button("Show/Hide Banner")) return;
    m_isBannerShowing = !m_isBannerShowing;
    if (m_isBannerShowing)
        VorlaAds::ShowBanner("");
    else
        VorlaAds::HideBanner();
}
