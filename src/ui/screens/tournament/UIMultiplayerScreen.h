/*
 * Declares a screen that is painted in one go when a service request succeeds, and afterwards
 * changes only its clock and its rival. The public overrides drive the opening and closing, the On
 * handlers answer the player, and the private Show methods each paint one section from the
 * manager's data. m_synced ties them together: it is false from opening until a good answer, and
 * again once the player leaves or the season ends.
 */
#pragma once

#include "ui/framework/VorlaButton.h"
#include "ui/framework/VorlaScreenBase.h"
#include "ui/framework/VorlaText.h"

class Animator;
class StageInfo;
class UIImage;
class UILevelBanner;
class UIMultiplayerLeaderboard;
class UIRawImage;

// The hub of a tournament: today's stage and rival, the streak, the league. It
// says nothing until the service has answered, and its clock runs from then on.
class UIMultiplayerScreen : public VorlaScreenBase {
public:
    void RefreshContent(const Value& payload) override;
    void OnWillTransitionIn() override;
    void OnWillTransitionOut() override;
    void OnOverlaysRefreshed() override;
    void OnBackButton() override;
    void OnFrame() override;

    void OnShowHelp();
    void OnClaimFreeStamina();
    void OnRefreshOpponent();
    void OnRaceSelected();

    Ref<VorlaText> m_timeLeftText, m_seasonText, m_leagueText, m_goldText, m_silverText, m_bronzeText;
    Ref<VorlaText> m_playerNameText, m_playerBestText;
    Ref<VorlaText> m_opponentNameText, m_opponentTruckName, m_opponentPrestigeText, m_opponentUpgradeTitle,
        m_opponentUpgradePercentage;
    Ref<VorlaText> m_refreshCostText;
    Ref<UIImage> m_stagePicture, m_playerTruckIcon, m_leagueImage;
    Ref<UIRawImage> m_playerAvatar, m_opponentAvatar, m_opponentTruckPreview;
    Ref<Object> m_bannerHolder, m_opponentPrestigeObject;
    // Indexed by the surface enum's order with its first member skipped.
    std::vector<Ref<Object>> m_surfaceIcons;  // tarmac, sand, ice, snow, mud, water
    // Switched on from the front, one for each win in the streak.
    std::vector<Ref<Animator>> m_winStreakTabs;
    std::vector<Ref<UIImage>> m_previewStageIcons;
    // Parallel to m_previewStageIcons: the same index describes the same coming stage.
    std::vector<Ref<VorlaText>> m_previewLevelNumber, m_previewLevelName;
    Ref<class CanvasGroup> m_content;
    Ref<UIMultiplayerLeaderboard> m_leaderboard;
    Ref<Animator> m_leaderboardAnimator;
    FIELDS_AFTER(VorlaScreenBase, m_timeLeftText, m_seasonText, m_leagueText, m_goldText, m_silverText, m_bronzeText,
                 m_playerNameText, m_playerBestText, m_opponentNameText, m_opponentTruckName, m_opponentPrestigeText,
                 m_opponentUpgradeTitle, m_opponentUpgradePercentage, m_refreshCostText, m_stagePicture,
                 m_playerTruckIcon, m_leagueImage, m_playerAvatar, m_opponentAvatar, m_opponentTruckPreview,
                 m_bannerHolder, m_opponentPrestigeObject, m_surfaceIcons, m_winStreakTabs, m_previewStageIcons,
                 m_previewLevelNumber, m_previewLevelName, m_content, m_leaderboard, m_leaderboardAnimator)
    METHODS(OnShowHelp, OnClaimFreeStamina, OnRefreshOpponent, OnRaceSelected)

private:
    // Clears m_synced and sends the request; OnSynced continues when the answer comes.
    void Sync();
    void OnSynced(bool success);
    void ShowSeason();
    void ShowStage(const StageInfo& stage);
    void ShowBanner(const StageInfo& stage);
    void ShowNextStages();
    void ShowPlayer(const StageInfo& stage);
    void ShowOpponent();
    void Greet();  // with the first lesson, and with presents
    // Not a plain query: it may leave the tournament, and it stops the clock when the season is
    // over.
    bool HasEnded();
    void StopWaitingForOpponent();

    bool m_synced = false;  // the last answer was good, and the clock runs
    // Kept between paintings and replaced only when the stage's environment calls for a different
    // banner.
    Ref<UILevelBanner> m_currentBanner;
    // Subscription ids for a pending change of rival; 0 means none is held.
    int m_onRefreshed = 0, m_onCancelled = 0;
};
