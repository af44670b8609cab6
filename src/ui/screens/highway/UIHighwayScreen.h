#pragma once

#include <vector>

#include "ui/framework/VorlaButton.h"
#include "ui/framework/VorlaScreenBase.h"
#include "ui/framework/VorlaText.h"

class Animator;
class CanvasGroup;
class UIHighwayCard;
class UIHighwayPrizeManager;
class UIMileCounter;

// The card road, over the scene "DizedovOrUzuzar": four cards at each mile, and
// then the question whether to drive on or to take the prizes home.
class UIHighwayScreen : public VorlaScreenBase {
public:
    void OnWake() override;
    void RefreshContent(const Value& payload) override;
    void OnWillTransitionIn() override;
    void OnWillTransitionOut() override;
    void OnBackButton() override;

    void ShowCardBacks();
    void OnCardSelected(int index);
    void OnContinueButton();
    void CheckForClaim();
    void Claim();
    void OnCardTurned();
    void OnPrizeExchanged();

    std::vector<Ref<UIHighwayCard>> m_notSelectedCards;  // the row
    std::vector<Ref<UIHighwayCard>> m_selectedCards;     // the first is the one that turns over in front of it
    std::vector<Ref<UIMileCounter>> m_mileNums;
    Ref<Animator> m_mileAnimator;
    Ref<VorlaText> m_superJackpotLabel;
    Ref<VorlaButton> m_continueButton, m_claimButton;
    Ref<Object> m_tapToContinue, m_noRoadblockNotice, m_exchangeNotice;
    Ref<UIHighwayPrizeManager> m_prizeManager;
    Ref<class CanvasGroup> m_answers;
    Ref<Object> m_curtain;  // while the scene changes
    Ref<Animator> m_cheer;  // for a big prize
    Ref<VorlaText> m_cheerText;
    FIELDS_AFTER(VorlaScreenBase, m_notSelectedCards, m_selectedCards, m_mileNums, m_mileAnimator, m_superJackpotLabel,
                 m_continueButton, m_claimButton, m_tapToContinue, m_noRoadblockNotice, m_exchangeNotice,
                 m_prizeManager, m_answers, m_curtain, m_cheer, m_cheerText)
    METHODS(OnCardSelected, OnContinueButton, CheckForClaim)

private:
    void FirstMileUISetup();
    void NextMileUISetup();
    void ShowContinue(bool isShown);
    // The keys stay out of sight until the card is turned, or they would tell what it is.
    void ShowAnswers(bool areShown);
    void SetClaimable(bool isClaimable);
    void StartNewMile();
    void OpenRewardsPopup();
    void ShowNextCustomisationSetPopup();
    void OnConnectionStateChanged(bool isConnected);
    void OnNetworkRequestRetried();
    void ClosePopupAndExit();
};
