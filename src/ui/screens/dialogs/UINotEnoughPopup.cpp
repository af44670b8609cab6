/*
 * Tells the player how much is missing, offers the store or another action, and closes by itself
 * once enough gems have come in. The m_currency of the record is the shortage, not a balance, and
 * OnCurrencyBalanceChanged counts it down while the popup is open.
 */
#include "ui/screens/dialogs/UINotEnoughPopup.h"

#include "engine/render/Sprite.h"
#include "engine/ui/UIImage.h"
#include "engine/ui/UILayout.h"
#include "game/progression/money/Currency.h"
#include "game/shell/Game.h"
#include "game/shell/Player.h"
#include "game/vehicle/Truck.h"
#include "platform/consent/ConsentManager.h"
#include "platform/store/VorlaCurrency.h"
#include "platform/store/VorlaStore.h"
#include "ui/framework/VorlaScreenManager.h"

COMPONENT(UINotEnoughPopup)

void UINotEnoughPopup::OnDataReceived(Data& data) {
    VorlaPopupBase::OnDataReceived(data);
    const std::string amount = std::to_string(data.m_currency);
    m_amount->SetText(amount);
    if (m_buttonAmount) m_buttonAmount->SetText(amount);
    if (m_coinIcon) {
        // A shortage of something other than gems shows the icon of the truck last looked at;
        // without a player or such a truck, the gem icon steps in.
        const Truck* truck = Game::Player() ? Game::Player()->LastPreviewedTruck() : nullptr;
        m_coinIcon->SetSprite(data.m_isPremiumCurrency || !truck ? Currency::GetCurrencyIcon(Currency::k_premium)
                                                                 : truck->CurrencyIcon());
    }
    m_confirmText->SetLocalisationKey(data.m_confirmationButtonText);
    if (!m_confirmButton) return;
    const bool isChild = ConsentManager::Get()->AgeRestrictions().isAgeRestricted;
    // With m_goToStore the button is hidden from age-restricted players; without it, it shows only
    // if there is a ConfirmAction to run.
    m_confirmButton->GetObject().SetActive(data.m_goToStore ? !isChild : data.ConfirmAction != nullptr);
    if (data.m_goToStore) m_confirmButton->SetEnable(VorlaStore::IsStoreSetup(), 1);
    // The way to the store costs nothing.
    if (const UIKey* key = m_confirmButton->Find<UIKey>(); key && key->m_icon)
        key->m_icon->GetObject().SetActive(!data.m_goToStore);
    if (m_buttonAmount) m_buttonAmount->GetObject().SetActive(!data.m_goToStore);
}

void UINotEnoughPopup::OpenForGems(int missing) {
    NotEnoughPopupData data(LocalisationKeys::POPUP_YOU_NEED, LocalisationKeys::None, true, missing, {}, {});
    data.m_goToStore = true;
    data.m_confirmationButtonText = LocalisationKeys::BUTTON_GOTO_STORE;
    VorlaScreenManager::OpenPopup(PopupNames::NotEnoughPopup, std::move(data));
}

void UINotEnoughPopup::OnWillTransitionIn() {
    VorlaPopupBase::OnWillTransitionIn();
    SubscribeToEvent(
        VorlaCurrency::Get()->CurrencyBalanceChanged,
        [this](const std::string& name, int32_t, int32_t change) { OnCurrencyBalanceChanged(name, change); });
}

void UINotEnoughPopup::Confirm(Object*) {
    if (!m_data) {
        Close();
    } else if (m_data->m_goToStore) {
        // The popup isn't closed here, so it can go on counting the gems that are bought.
        VorlaScreenManager::OpenPopup(PopupNames::Store);
    } else if (m_data->ConfirmAction) {
        m_data->ConfirmAction();
    }
}

void UINotEnoughPopup::Cancel(Object* source) {
    const auto data = m_data;
    VorlaPopupBase::Cancel(source);
    if (data && data->CancelAction) data->CancelAction();
}

// Gems count against the shortage whatever is missing.
void UINotEnoughPopup::OnCurrencyBalanceChanged(const std::string& currencyName, int change) {
    if (currencyName != Currency::k_premium || !m_data) return;
    // With 50 missing, a change of 30 leaves 20, and another 30 gives -10, which ends the popup.
    // Spending 5 at 20 raises the shortage to 25.
    m_data->m_currency -= change;
    m_amount->SetText(std::to_string(m_data->m_currency));
    // A covered shortage also ends in Cancel, so CancelAction runs then, too, and mustn't be taken
    // for a refusal.
    if (m_data->m_currency <= 0) Cancel(nullptr);
}
