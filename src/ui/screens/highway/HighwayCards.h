#pragma once

#include <map>
#include <string>
#include <vector>

#include "game/progression/highway/HighwayManager.h"
#include "ui/framework/VorlaButton.h"
#include "ui/framework/VorlaScrollRect.h"
#include "ui/framework/VorlaText.h"

class Animator;
class UIImage;
class UILayout;

// The cards of the card road and what else shows its prizes. Their animations
// keep the time: they call back here when a card has been laid, turned or has left.

// One card, face down until an animation takes its back away.
class UIHighwayCard : public UIComponent {
public:
    using Prize = HighwayManager::HighwayPrize;

    void AddCardToHand();
    void RemoveCardFromHand();
    void MakeInteractable(bool interactable);
    void FlipPrize(const Prize& prize);     // the card that the player picked
    void FlipNotPrize(const Prize& prize);  // another
    void IconAndAmount(const Prize& prize);
    void RoadblockIcon();
    void DuplicateToWorkshop();  // what was owned already becomes nuts

    Ref<UIImage> m_icon, m_truckIcon, m_background;
    Ref<VorlaText> m_prizeType, m_multiplier, m_amount, m_duplicateReplacementAmount;
    Ref<Object> m_multiplierObject, m_animPanel;
    Ref<VorlaButton> m_button;
    FIELDS_AFTER(UIComponent, m_icon, m_truckIcon, m_prizeType, m_multiplierObject, m_multiplier, m_amount, m_button,
                 m_background, m_animPanel, m_duplicateReplacementAmount)

private:
    void Show(const std::shared_ptr<Sprite>& icon, const std::string& amount, const std::string& type);
};

// The four cards in a row.
class HighwayCardAnimHandler : public UIComponent {
public:
    void OnWake() override;

    void OnCardSelected(int index) { m_index = index; }
    void ResetAnim();
    void CardsAppear();
    void SetRoadblock();
    void CardsMove();
    void CardsDisappear();
    void CardsDisappearFail();

    // Called by its animation
    void FanCardsAudioEffect();
    void MakeCardsInteractable();
    void MakeCardsNotInteractable();
    void OnCardsFinishMove();
    void EndOutro();

    std::vector<Ref<UIHighwayCard>> m_cardObjects;
    int m_index = 0;  // of the card that the player picked
    FIELDS_AFTER(UIComponent, m_cardObjects)
    METHODS(OnCardSelected, FanCardsAudioEffect, MakeCardsInteractable, MakeCardsNotInteractable, OnCardsFinishMove,
            EndOutro)

private:
    Ref<Animator> m_animator;
};

// The picked card, which turns over in front of the others.
class HighwaySelectedCardAnimHandler : public UIComponent {
public:
    void OnWake() override;

    void OnCardSelected(int index);
    void ResetAnim();
    void MoveCard();
    void CardDisappear();

    // Called by its animation
    void CardFlipAudioEffect();
    void CardResultAudioEffect();
    void DuplicateUIChange();

    Ref<UIHighwayCard> m_selectedCard;
    float m_winFail = -1;  // 0 a prize, 0.5 one that becomes nuts, 1 a roadblock
    FIELDS_AFTER(UIComponent, m_selectedCard)
    METHODS(OnCardSelected, CardFlipAudioEffect, CardResultAudioEffect, DuplicateUIChange)

private:
    Ref<Animator> m_animator;
};

// One item of a look: won just now, owned, or missing.
class UIHighwayCardAward : public UIComponent {
public:
    void Setup(const CustomisationItem& item, bool isBeingAwarded);
    void ResetAnimation();

    Ref<Animator> m_animator;
    Ref<UIImage> m_icon, m_carIcon;
    Ref<VorlaText> m_setName, m_carName, m_multiplier;
    Ref<Object> m_checkmark;
    FIELDS_AFTER(UIComponent, m_animator, m_icon, m_setName, m_carName, m_carIcon, m_multiplier, m_checkmark)
};

// What is on board: money by its name, looks by their item's id, in the order in which they came.
class UIHighwayPrizeManager : public VorlaScrollRect {
public:
    void Reset();
    void UpdatePrizeUIs(bool hasWonMile);  // the bank, and the prize of a mile that is being left
    const std::vector<std::string>& Keys() const { return m_prizeUIList; }
    int AmountOf(const std::string& key) const;

    FIELDS_AFTER(VorlaScrollRect)

private:
    void AddPrizeToUI(const HighwayManager::HighwayPrize& prize);
    std::vector<std::string> m_prizeUIList;
    std::map<std::string, int, std::less<>> m_prizeUIDict;
};

class UIHighwayPrizeScrollerItem : public VorlaScrollerItem {
public:
    void OnWake() override;
    void OnIndexChanged(int index) override;

    Ref<UIImage> m_prizeImage, m_prizeImage2;
    Ref<VorlaText> m_prizeAmount;
    Ref<Animator> m_animator;
    FIELDS_AFTER(VorlaScrollerItem, m_prizeImage, m_prizeImage2, m_prizeAmount, m_animator)

private:
    void UpdatePrize(int index);
    void UpdateAmount();
    std::string m_prizeString;  // its key
};

// A line of what the bank paid.
class UIHighwayRewardIcon : public UIComponent {
public:
    Ref<UIImage> m_icon;
    Ref<VorlaText> m_amount;
    FIELDS_AFTER(UIComponent, m_icon, m_amount)
};

// A number on the sign over the road.
class UIMileCounter : public UIComponent {
public:
    void SetUI(int mile);

    Ref<VorlaText> m_number, m_currentNumber, m_jackpotText;
    Ref<Animator> m_anim;
    FIELDS_AFTER(UIComponent, m_number, m_currentNumber, m_jackpotText, m_anim)
};
