#pragma once

#include <functional>

#include "game/multiplayer/RaceResultCalculator.h"
#include "ui/framework/VorlaButton.h"
#include "ui/framework/VorlaScreenBase.h"
#include "ui/framework/VorlaText.h"

class Animator;
class UIImage;
class UIRawImage;

// After a tournament race: both trucks drive along their lanes once more, then
// the score is counted. The player posts it, or pays for another try.
//
// The animation ResultsPvP calls RunAnimationSequence when the lanes are there,
// and the methods behind it as each part of the score appears.
class UIMultiplayerResultsScreen2 : public VorlaScreenBase {
public:
    void RefreshContent(const Value& payload) override;
    void OnWillTransitionIn() override;
    void OnWillTransitionOut() override;
    void OnFrame() override;

    void CompleteRace();
    void RestartRace();
    void OnWatchToEarnRestart();
    void RunAnimationSequence();
    void InitWinStreakTabs();
    void ShowNewWinStreak();
    void SetNotAnimating();
    void OnScoreShown();
    void OnScoreLanded();

    Ref<VorlaText> m_statusText;
    Ref<VorlaText> m_playerNameText, m_playerTimeText, m_playerDistanceUnit, m_playerIntroScoreHeader,
        m_playerIntroScoreText;
    Ref<VorlaText> m_opponentNameText, m_opponentTimeText, m_opponentDistanceUnit;
    Ref<UIImage> m_playerTruckIcon, m_opponentTruckIcon;
    Ref<UIRawImage> m_playerAvatar, m_opponentAvatar;
    Ref<Object> m_playerRaceBar, m_playerBaseline, m_opponentRaceBar, m_opponentBaseline;
    Ref<Animator> m_playerTruckAnim, m_opponentTruckAnim;
    Ref<VorlaText> m_baseScoreText, m_coinBonusText, m_customisationBonusText, m_winStreakBonusText, m_totalText;
    Ref<VorlaText> m_mascotMultiplierText, m_hubMultiplierText, m_paintJobMultiplierText, m_setMultiplierText,
        m_totalMultiplierText;
    Ref<VorlaButton> m_continueButton, m_retryButton, m_adRetryButton;
    Ref<VorlaText> m_retryCostText, m_premiumText, m_overtakenGemsText;
    Ref<Object> m_overtaken;  // the stage's own ghosts, and the gems for them
    Ref<Object> m_winStreakSaving;
    std::vector<Ref<Animator>> m_winStreakTabs;
    FIELDS_AFTER(VorlaScreenBase, m_statusText, m_playerNameText, m_playerTimeText, m_playerDistanceUnit,
                 m_playerIntroScoreHeader, m_playerIntroScoreText, m_opponentNameText, m_opponentTimeText,
                 m_opponentDistanceUnit, m_playerTruckIcon, m_opponentTruckIcon, m_playerAvatar, m_opponentAvatar,
                 m_playerRaceBar, m_playerBaseline, m_opponentRaceBar, m_opponentBaseline, m_playerTruckAnim,
                 m_opponentTruckAnim, m_baseScoreText, m_coinBonusText, m_customisationBonusText, m_winStreakBonusText,
                 m_totalText, m_mascotMultiplierText, m_hubMultiplierText, m_paintJobMultiplierText,
                 m_setMultiplierText, m_totalMultiplierText, m_continueButton, m_retryButton, m_adRetryButton,
                 m_retryCostText, m_premiumText, m_overtakenGemsText, m_overtaken, m_winStreakSaving, m_winStreakTabs)
    METHODS(CompleteRace, RestartRace, OnWatchToEarnRestart, RunAnimationSequence, InitWinStreakTabs, ShowNewWinStreak,
            SetNotAnimating, OnScoreShown, OnScoreLanded)

private:
    struct Lane {  // one side of the race
        Ref<Object> bar, baseline;
        Ref<Animator> truck;
        float target;     // part of the way
        std::string end;  // how the truck's animation shows that it didn't arrive
        float reached = -1;
    };
    void ShowRivals();
    void ShowScore();
    void ShowIntroScore(bool isShown);
    void ShowMultipliers();
    void ShowPremium();
    void ShowOvertaken();
    static void PayForOvertaken();
    Routine DriveLanes();
    static void SetBar(const Lane& lane, float part);
    Lane MakeLane(bool isPlayers) const;

    void EnableButtons(bool areEnabled);
    void ShowAdvert();
    Routine LookForAdverts();
    void OnPosted(bool success);
    void CompareWithServer() const;
    void LeaveFor(ScreenNames screen);
    void Restart(const std::function<void()>& ask);
    void StopWaiting();

    bool m_allowScreenProgression = false;  // the finger that ended the race has been lifted
    bool m_isStillAnimating = true;
    bool m_areButtonsEnabled = false;
    bool m_won = false;
    RaceResult m_clientResult;
    int m_onRestart = 0;
};
