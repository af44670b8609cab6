/*
 * Keeps the bars of buttons and balances in step with the current screen and the player's money. A
 * refresh switches off the button of the screen named in the payload and reads the balances anew;
 * while subscribed, the currency bar also redraws on a change of balance or of truck. ShowBalances
 * asks the virtual TruckOfCoins whose coins to show, which lets the race bar give another answer.
 */
#include "ui/screens/menu/CurrencyOverlays.h"

#include "engine/animation/Animator.h"
#include "engine/render/Sprite.h"
#include "engine/ui/UIImage.h"
#include "game/progression/money/Currency.h"
#include "game/shell/Game.h"
#include "game/shell/Player.h"
#include "game/vehicle/Truck.h"
#include "platform/core/VorlaCore.h"
#include "platform/store/VorlaCurrency.h"

COMPONENT(UIStandardOverlay)
COMPONENT(UICurrencyOverlay)
COMPONENT(UIRaceTopBar)

void UIStandardOverlay::RefreshContent(const Value& payload) {
    const EnumValue* current = payload.Enumeration();
    // The type is compared before the number, since another enum may use the same numbers. With
    // any other payload the buttons stay as they are.
    if (current && current->type == &EnumTypeOf(ScreenNames{})) {
        // First all on, then the current one off. In a single pass, a button mapped to screens A
        // and B would go off for A and straight on again for B.
        for (ScreenSelectableMapping& mapping : m_mappings) {
            if (mapping.m_target) mapping.m_target->SetInteractable(true);
        }
        for (ScreenSelectableMapping& mapping : m_mappings) {  // two may share a target
            const bool isHere = static_cast<int32_t>(mapping.m_screenName.Value()) == current->number;
            if (mapping.m_target && isHere) mapping.m_target->SetInteractable(false);
        }
    }
    VorlaScreenBase::RefreshContent(payload);
}

void UICurrencyOverlay::RefreshContent(const Value& payload) {
    UIStandardOverlay::RefreshContent(payload);
    ShowBalances();
}

const Truck* UICurrencyOverlay::TruckOfCoins() const {
    const Player* player = Game::Player();
    if (!player) return nullptr;
    return player->LastPreviewedTruck() ? player->LastPreviewedTruck() : player->LoadedTruck();
}

void UICurrencyOverlay::ShowBalances() {
    const Currency* currency = Game::Currency();
    if (!currency) return;
    const Truck* truck = TruckOfCoins();
    // Without a truck the coin part keeps what it showed last; gems and nuts do not depend on it.
    if (m_coinText && truck) {
        m_truckCurrencyName = truck->CurrencyName();
        m_truckCurrencyIcon->SetSprite(truck->CurrencyIcon());
        m_coinText->SetText(truck->IsAtMaxUpgrades() ? VorlaCore::Localise("MAX")
                                                     : std::to_string(currency->GetBalance(m_truckCurrencyName)));
    }
    if (m_premiumText) m_premiumText->SetText(std::to_string(currency->GetBalance(Currency::k_premium)));
    if (m_workshopObject) {
        // At 0 the whole object is hidden and its text left alone; the next balance above 0 writes
        // the text anew.
        const int nuts = currency->GetBalance(Currency::k_workshop);
        m_workshopObject->SetActive(nuts > 0);
        if (nuts > 0 && m_workshopText) m_workshopText->SetText(std::to_string(nuts));
    }
}

void UICurrencyOverlay::OnWillTransitionIn() {
    SubscribeToEvent(
        VorlaCurrency::Get()->CurrencyBalanceChanged,
        [this](const std::string& name, int32_t, int32_t change) { OnCurrencyBalanceChanged(name, change); });
    SubscribeToEvent(Events::ChangeTruckCurrency, [this] { ShowBalances(); });
    UIStandardOverlay::OnWillTransitionIn();
}

void UICurrencyOverlay::OnCurrencyBalanceChanged(const std::string& name, int change) {
    // Balances are redrawn even for a change of 0, which then stops short of the animation.
    ShowBalances();
    if (change == 0) return;
    // Stamina moves nothing here. A currency that is none of the three named ones goes to the
    // animator of the truck. A change of 5 sets "Add", one of -5 sets "Remove".
    Animator* animator = name == Currency::k_workshop && m_workshopAnim ? m_workshopAnim.Get()
                         : name == Currency::k_premium && m_premiumAnim ? m_premiumAnim.Get()
                         : name != Currency::k_stamina                  ? m_truckAnim.Get()
                                                                        : nullptr;
    if (animator) animator->SetTrigger(change > 0 ? "Add" : "Remove");
}

const Truck* UIRaceTopBar::TruckOfCoins() const { return Game::Player() ? Game::Player()->LoadedTruck() : nullptr; }

void UIRaceTopBar::OnWillTransitionIn() {
    UICurrencyOverlay::OnWillTransitionIn();
    // Captured by value in both handlers below, which outlive this call.
    const auto show = [this](bool isShown) { m_pauseButton->SetActive(isShown); };
    SubscribeToEvent(GameEventCode::Level_Finished, [show] { show(false); });
    SubscribeToEvent(GameEventCode::Level_Reset, [show] { show(true); });
    // Brings back a button that the end of an earlier race had hidden.
    show(true);
}
