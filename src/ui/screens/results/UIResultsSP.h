/*
 * Declares the screen that follows a single-player run with its stage, score, best result, next
 * goal, coins and leaderboard. The outside reaches it in three ways: the base class's transition
 * calls, the button handlers, and the OnShow methods, which take no arguments and so depend on
 * what the screen already holds. The private Show helpers each take the stage, level or truck they
 * present as a const reference.
 */
#pragma once

#include "ui/framework/VorlaButton.h"
#include "ui/framework/VorlaScreenBase.h"
#include "ui/framework/VorlaScrollRect.h"
#include "ui/framework/VorlaText.h"
#include "ui/framework/VorlaToggle.h"

// Forward declarations are enough because these types appear only as references or inside Ref
// here.
class Level;
class StageInfo;
class TruckController;
class UIImage;

// What a run alone has brought, a moment after it ended.
class UIResultsSP : public VorlaScreenBase {
public:
    void RefreshContent(const Value& payload) override;
    void OnWillTransitionIn() override;
    void OnWillTransitionOut() override;
    void OnHasTransitionedOut() override;
    void OnPause(bool isPaused) override;

    void OnContinueButton();
    void OnLeaderboardTabClicked(int index);
    // The empty body has to stay as long as METHODS names it.
    void OnLeaderboardButton() {}  // no social network is there to show its own
    void OnInviteButton();

    // Called by the animation as each part appears.
    void OnShowLevelTitle();
    void OnShowLevelStatus();
    void OnShowLevelScore();
    void OnShowLevelPersonalBest();
    void OnShowLevelLeaderboard();
    void OnShowExtraActions();

    Ref<VorlaScrollRect> m_leaderboardScrollRect;
    Ref<VorlaTab> m_leaderboardTab1, m_leaderboardTab2;
    Ref<VorlaText> m_levelNameText, m_successText, m_failText, m_scoreText, m_metresText, m_maxDistanceText;
    Ref<VorlaText> m_pbText, m_pbText2, m_prestigeText, m_goalText, m_coinsText;
    Ref<UIImage> m_levelLogo, m_logoSubtitle, m_logoSubtitleSunset, m_vehicleImage, m_goalIcon;
    Ref<Object> m_newRecordObject, m_prestigeObject, m_goalPanel, m_coinsPanel;
    Ref<VorlaButton> m_previewRecordingButton;
    // Shared ownership: a logo lives at least as long as the screen holds it.
    std::shared_ptr<Sprite> m_arcticLogo, m_canyonLogo, m_tropicalLogo;
    // Repeats every public field above; the private state below stays out of it. MARKS names its
    // fields as strings, so renaming one of those three means changing the string too.
    FIELDS_AFTER(VorlaScreenBase, m_leaderboardScrollRect, m_leaderboardTab1, m_leaderboardTab2, m_levelNameText,
                 m_successText, m_failText, m_scoreText, m_metresText, m_maxDistanceText, m_pbText, m_pbText2,
                 m_prestigeText, m_levelLogo, m_logoSubtitle, m_logoSubtitleSunset, m_vehicleImage, m_newRecordObject,
                 m_prestigeObject, m_goalPanel, m_goalText, m_goalIcon, m_coinsPanel, m_coinsText,
                 m_previewRecordingButton, m_arcticLogo, m_canyonLogo, m_tropicalLogo)
    MARKS({"m_logoSubtitle", FieldMark::Optional}, {"m_logoSubtitleSunset", FieldMark::Optional},
          {"m_previewRecordingButton", FieldMark::Optional})
    METHODS(OnContinueButton, OnLeaderboardTabClicked, OnLeaderboardButton, OnInviteButton, OnShowLevelTitle,
            OnShowLevelStatus, OnShowLevelScore, OnShowLevelPersonalBest, OnShowLevelLeaderboard, OnShowExtraActions)

private:
    void ShowStage(const StageInfo& stage);
    void ShowRun(const Level& level, const TruckController& truck);
    void ShowFailure(const TruckController& truck);
    void ShowBest(const StageInfo& stage, const TruckController& truck);
    void ShowGoal(const StageInfo& stage);
    void OnAdClosed();
    void LeaveAdvert();
    void GoOn();

    Ref<StageInfo> m_raced;
    // Both start at 0, the value UITimedOfferPopup uses for "no handler".
    int m_onClosed = 0, m_onError = 0;  // handlers of the adverts
};
