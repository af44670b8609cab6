/*
 * Fills in the two popups that show a price and, for gems, checks that the player can pay before
 * the action runs. UIConfirmBuyPopup adds its amount to what the template already does, while
 * UIConfirmPurchasePopup builds on VorlaPopupBase and brings its own Confirm and Cancel.
 */
#include "ui/screens/dialogs/UIConfirmPopup.h"

#include "engine/ui/UIImage.h"
#include "game/shell/Game.h"
#include "ui/framework/VorlaScreenManager.h"
#include "ui/screens/dialogs/UINotEnoughPopup.h"

COMPONENT(UIConfirmPopup)
COMPONENT(UIConfirmBuyPopup)
COMPONENT(UIConfirmPurchasePopup)

void UIConfirmBuyPopup::OnDataReceived(Data& data) {
    UIConfirmPopupOf::OnDataReceived(data);
    m_workshopHint->SetActive(data.m_amount.IsWorkshop());
    m_amountText->SetText(data.m_amount.AsString());
    // Other amounts leave the icon's sprite as it is.
    if (data.m_amount.IsWorkshop()) m_amountIcon->SetSprite(m_workshopSprite);
}

void UIConfirmPurchasePopup::OnDataReceived(Data& data) {
    VorlaPopupBase::OnDataReceived(data);
    m_amountText->SetText(std::to_string(data.m_cost));
    m_confirmText->SetLocalisationKey(data.m_confirmButtonText);
}

void UIConfirmPurchasePopup::Confirm(Object* source) {
    const auto data = m_data;
    if (data && !Game::Currency()->CanAfford({Currency::k_premium, data->m_cost})) {
        // At a cost of 100 and a balance of 70, 30 are missing. This popup stays open under the
        // next one, whose last action closes it; self is tested because the popup may be gone by
        // then.
        const int missing = data->m_cost - Game::Currency()->GetBalance(Currency::k_premium);
        const Ref<UIConfirmPurchasePopup> self(this);
        NotEnoughPopupData notEnough(LocalisationKeys::POPUP_YOU_NEED, LocalisationKeys::None, true, missing, {},
                                     [self] {
                                         if (self) self->Close();
                                     });
        notEnough.m_confirmationButtonText = LocalisationKeys::BUTTON_GOTO_STORE;
        notEnough.m_goToStore = true;
        return VorlaScreenManager::OpenPopup(PopupNames::NotEnoughPopup, notEnough);
    }
    VorlaPopupBase::Confirm(source);
    if (data && data->ConfirmAction) data->ConfirmAction();
}

void UIConfirmPurchasePopup::Cancel(Object* source) {
    const auto data = m_data;
    VorlaPopupBase::Cancel(source);
    if (data && data->CancelAction) data->CancelAction();
}
