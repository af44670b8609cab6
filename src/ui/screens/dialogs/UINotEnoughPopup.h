#pragma once

#include "ui/framework/PopupData.h"
#include "ui/framework/VorlaButton.h"
#include "ui/framework/VorlaScreenBase.h"
#include "ui/framework/VorlaText.h"

class UIImage;

// Tells how much is missing for a purchase, and closes itself once that came in.
// Without an action to lead to, that is all, and no child is led to the store.
class UINotEnoughPopup : public VorlaPopupBase<NotEnoughPopupData> {
public:
    using Data = NotEnoughPopupData;

    static void OpenForGems(int missing);  // leads to the store

    void OnDataReceived(Data& data) override;
    void OnWillTransitionIn() override;
    void Confirm(Object* source) override;
    void Cancel(Object* source) override;
    void OnBackButton() override { Cancel(nullptr); }  // or whoever asked would wait for ever

    Ref<VorlaText> m_amount, m_buttonAmount, m_confirmText;
    Ref<UIImage> m_coinIcon;
    Ref<VorlaButton> m_confirmButton;
    FIELDS_AFTER(VorlaPopupBase, m_amount, m_buttonAmount, m_confirmText, m_coinIcon, m_confirmButton)
    MARKS({"m_buttonAmount", FieldMark::Optional})

private:
    void OnCurrencyBalanceChanged(const std::string& currencyName, int change);
};
