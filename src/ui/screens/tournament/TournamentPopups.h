#pragma once

#include "game/multiplayer/TournamentReward.h"
#include "ui/screens/dialogs/UIConfirmPopup.h"

std::string LeagueName(League league);  // in the player's language

// PopupNames::PopupFreeStamina
struct UIMultiplayerFreeStaminaPopupData : UIConfirmPopupData {
    using UIConfirmPopupData::UIConfirmPopupData;
    int32_t m_staminaCount = 0;
    FIELDS_AFTER(UIConfirmPopupData, m_staminaCount)
};

// The service gives fuel away.
class UIMultiplayerFreeStaminaPopup : public UIConfirmPopupOf<UIMultiplayerFreeStaminaPopupData> {
public:
    using Data = UIMultiplayerFreeStaminaPopupData;
    void OnDataReceived(Data& data) override;

    Ref<VorlaText> m_staminaCountText;
    FIELDS_AFTER(UIConfirmPopupOf<UIMultiplayerFreeStaminaPopupData>, m_staminaCountText)
};

// How tournaments work, in three pages.
class UIMultiplayerHelpPopup : public VorlaPopupBase<> {
public:
    static constexpr int k_maxPages = 3;
    void RefreshContent(const Value& payload) override;
    void ChangePage(int pageModifier);

    Ref<class CanvasGroup> m_prevButtonCanvasGroup, m_nextButtonCanvasGroup;
    std::vector<Ref<Object>> m_pageObjects;
    Ref<VorlaText> m_infoText;
    FIELDS_AFTER(VorlaPopupBase, m_prevButtonCanvasGroup, m_nextButtonCanvasGroup, m_pageObjects, m_infoText)
    METHODS(ChangePage)

private:
    int m_pageIndex = 0;
};

// The season is over: the player's place, his prizes, and his league from now
// on. There is no way around claiming them.
class UIMultiplayerTournamentEndPopup : public VorlaPopupBase<TournamentEndPopupData> {
public:
    using Data = TournamentEndPopupData;
    void OnDataReceived(Data& data) override;
    void Confirm(Object* source) override;
    void OnBackButton() override;

    Ref<VorlaText> m_placeText, m_noRewardsText, m_leagueText, m_confirmText;
    Ref<UIImage> m_medalImage, m_leagueImage;
    Ref<Object> m_comfort;               // in the medal's place, when there is none
    std::vector<Ref<Object>> m_rewards;  // slots, each with an image and a text
    FIELDS_AFTER(VorlaPopupBase, m_placeText, m_noRewardsText, m_leagueText, m_confirmText, m_medalImage, m_leagueImage,
                 m_comfort, m_rewards)

private:
    void AddReward(int amount, const std::shared_ptr<Sprite>& picture);
    void ShowLeague(const TournamentReward& reward);
    size_t m_numRewards = 0;
};

// Tournaments are still closed: which stage opens them, and the way there.
class UIMultiplayerUnlockCriteriaPopup : public VorlaPopupBase<> {
public:
    void RefreshContent(const Value& payload) override;
    void Confirm(Object* source) override;

    Ref<VorlaText> m_criteriaText;
    FIELDS_AFTER(VorlaPopupBase, m_criteriaText)
};

// Tournaments are open now.
class UIMultiplayerUnlockedPopup : public UIConfirmPopup {
public:
    void OnWillTransitionIn() override;
    void Confirm(Object* source) override;
    FIELDS_AFTER(UIConfirmPopup)
};
