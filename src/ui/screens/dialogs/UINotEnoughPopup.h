#pragma once

#include <functional>

#include "ui/framework/LocalisationKeys.h"
#include "ui/framework/VorlaButton.h"
#include "ui/framework/VorlaScreenBase.h"
#include "ui/framework/VorlaText.h"

class UIImage;

struct NotEnoughPopupData : VorlaPopupData {
    NotEnoughPopupData() = default;
    NotEnoughPopupData(LocalisationKeys title, LocalisationKeys body, bool isPremiumCurrency, int currency,
                       std::function<void()> confirmAction, std::function<void()> cancelAction);

    std::function<void()> ConfirmAction, CancelAction;
    bool m_isPremiumCurrency = false;  // else the coins of the truck in preview
    int m_currency = 0;                // still missing
    LocalisationKeys m_confirmationButtonText = LocalisationKeys::BUTTON_USE;
    bool m_goToStore = false;  // the confirm button opens the store instead of its action
    FIELDS_AFTER(VorlaPopupData, m_isPremiumCurrency, m_currency, m_confirmationButtonText, m_goToStore)
};

// Tells how much is missing for a purchase, and closes itself once that came in.
class UINotEnoughPopup : public VorlaPopupBase<NotEnoughPopupData> {
public:
    using Data = NotEnoughPopupData;

    void OnDataReceived(Data& data) override;
    void OnWillTransitionIn() override;
    void Confirm(Object* source) override;
    void Cancel(Object* source) override;

    Ref<VorlaText> m_amount, m_buttonAmount, m_confirmText;
    Ref<UIImage> m_coinIcon;
    Ref<VorlaButton> m_confirmButton;
    FIELDS_AFTER(VorlaPopupBase, m_amount, m_buttonAmount, m_confirmText, m_coinIcon, m_confirmButton)
    MARKS({"m_buttonAmount", FieldMark::Optional})

private:
    void OnCurrencyBalanceChanged(const std::string& currencyName, int change);
};
