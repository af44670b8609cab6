#pragma once

#include "ui/framework/VorlaButton.h"
#include "ui/framework/VorlaScreenBase.h"
#include "ui/framework/VorlaScrollRect.h"
#include "ui/framework/VorlaText.h"
#include "ui/framework/VorlaToggle.h"

class IUnlockable;
class StageInfo;
class UIImage;
class UILevelBanner;

// The stages as a row of pictures, and all about the chosen one. The choice
// lives in the player: SelectedStage is what is shown, StageToLoad what the
// truck selection loads when the player goes on there.
//
// Opened with a StageInfo it shows that one; a refresh with the SetLibrary
// counts the stages anew. A stage that was just earned opens when he arrives.
class UILevelSelectScreen : public VorlaScreenBase {
public:
    // Reads the large picture that it will open with, for screens from where the
    // player is likely to come: it takes longer than all the rest.
    static void Prepare(Component& opener);

    void RefreshContent(const Value& payload) override;
    void OnWillTransitionIn() override;
    void OnWillTransitionOut() override;
    void OnBackButton() override;
    void Next(Object* source) override;
    void Prev(Object* source) override;
    void Select(int index, Object* source) override;

    void OnContinueButton();
    void OnLeaderboardTabClicked(int index);  // 0 friends, 1 the player's own trucks
    void ChangedLanguage(std::string code);   // called by name after every switch

    Ref<VorlaScrollRect> m_scrollRect, m_leaderboardScrollRect;
    Ref<VorlaTab> m_leaderboardTab1, m_leaderboardTab2;
    Ref<VorlaText> m_levelDetailText, m_unlockText, m_costText;
    Ref<VorlaButton> m_continueButton;
    Ref<Object> m_lockedPanel, m_unlockedPanel, m_continueButtonIcon, m_buyButtonText;
    Ref<UIImage> m_levelImage;
    std::vector<Ref<Object>> m_surfaceIcons;  // tarmac, sand, ice, snow, mud, water
    std::vector<Ref<Object>> m_nonBetaUI;
    Ref<Canvas> m_bannerHolder;
    Ref<VorlaText> m_levelDistance, m_levelDistanceCharacter;
    Ref<Object> m_pbObject;
    Ref<VorlaText> m_bestDistance, m_bestDistanceM;
    Ref<UIImage> m_bestDistanceTruck;
    Ref<Object> m_goalPanel, m_goalStage, m_goalTruck;
    Ref<VorlaText> m_goalText, m_goalStageNumber;
    Ref<UIImage> m_goalStageIcon, m_goalTruckIcon;
    FIELDS_AFTER(VorlaScreenBase, m_scrollRect, m_leaderboardScrollRect, m_leaderboardTab1, m_leaderboardTab2,
                 m_levelDetailText, m_unlockText, m_costText, m_continueButton, m_lockedPanel, m_unlockedPanel,
                 m_continueButtonIcon, m_buyButtonText, m_levelImage, m_surfaceIcons, m_nonBetaUI, m_bannerHolder,
                 m_levelDistance, m_levelDistanceCharacter, m_pbObject, m_bestDistance, m_bestDistanceM,
                 m_bestDistanceTruck, m_goalPanel, m_goalStage, m_goalTruck, m_goalText, m_goalStageNumber,
                 m_goalStageIcon, m_goalTruckIcon)
    MARKS({"m_nonBetaUI", FieldMark::Optional})
    METHODS(OnContinueButton, OnLeaderboardTabClicked, ChangedLanguage)

private:
    void OpenEarnedStage();
    void UpdateUI();
    void ShowBanner(const StageInfo& stage);
    void ShowGoal(const IUnlockable* reward);
    void ShowBest(const StageInfo& stage);
    void ShowLock(const StageInfo& stage);
    void TryUnlockSelectedStage();
    void UnlockStage();
    void ScrollToLastLoadedLevel();
    void GoToGarage(const Value& truck);
    void Leave(bool isToRace);

    int m_levelIndex = 0;  // of the shown stage among those available
    Ref<UILevelBanner> m_currentBanner;
};
