/*
 * Holds the question popups: a template that sets up a two-button question and handles its
 * answers, and variants for plain questions, prices and gems. OnDataReceived turns the record into
 * labels, buttons and the meaning of the close button; later the answer methods run the record's
 * actions. They take m_data into a local before calling the base, so that the actions don't depend
 * on what closing does to the member.
 */
#pragma once

#include "game/progression/money/Currency.h"
#include "platform/backend/VorlaBackend.h"
#include "ui/framework/PopupData.h"
#include "ui/framework/VorlaButton.h"
#include "ui/framework/VorlaScreenBase.h"
#include "ui/framework/VorlaText.h"

class UIImage;

// A question with two answers. Popups with a richer record derive from this one.
// Actions run once the popup has closed, so that they may open the next.
template <class T>
class UIConfirmPopupOf : public VorlaPopupBase<T> {
public:
    void OnDataReceived(T& data) override {
        VorlaPopupBase<T>::OnDataReceived(data);
        if (m_confirmText) m_confirmText->SetLocalisationKey(data.m_confirmButtonText);
        if (m_confirmButton) m_confirmButton->m_isOnPurpose = data.m_isOnPurpose;
        if (m_cancelButton) m_cancelButton->GetObject().SetActive(!data.m_isOneButton);
        if (m_cancelText && !data.m_isOneButton) m_cancelText->SetLocalisationKey(data.m_cancelButtonText);
        // A notice with one button gets no close button, even if m_showCloseButton is set.
        const bool canClose = !data.m_isOneButton && data.m_showCloseButton;
        if (m_closeButton) {
            m_closeButton->GetObject().SetActive(canClose);
            // Decides whether the close button counts as a refusal or just closes the popup.
            m_closeButton->m_actionType =
                data.m_closeButtonTriggersCancel ? ButtonActionType::Cancel : ButtonActionType::Close;
        }
        if (m_closeButtonCanvasGroup) m_closeButtonCanvasGroup->SetAlpha(canClose ? 1 : 0);
        // Without a value in the record, the type set before stays.
        if (data.m_backActionType) this->m_backActionType = *data.m_backActionType;
    }
    void OnWillTransitionIn() override {
        VorlaPopupBase<T>::OnWillTransitionIn();
        if (!this->m_data || !this->m_data->m_closeIfNoConnection || !VorlaBackend::Exists()) return;
        // A change of the connection closes the popup whichever way it goes, as the new state
        // isn't looked at. The subscription is made only for records that ask for it.
        this->SubscribeToEvent(VorlaBackend::Get()->ConnectionStateChanged, [this](bool) { this->Close(); });
    }
    void Confirm(Object* source) override {
        const auto data = this->m_data;
        VorlaPopupBase<T>::Confirm(source);
        if (data && data->ConfirmAction) data->ConfirmAction();
    }
    void Cancel(Object* source) override {
        const auto data = this->m_data;
        VorlaPopupBase<T>::Cancel(source);
        if (data && data->CancelAction) data->CancelAction();
    }
    void OnBackButton() override {
        const auto data = this->m_data;
        // Back on a notice with one button counts as its confirmation, as there is nothing to
        // refuse. With two buttons, or without a ConfirmAction, it runs CancelAction if there is
        // one.
        const bool isOnlyConfirm = data && data->m_isOneButton && data->ConfirmAction;
        VorlaPopupBase<T>::OnBackButton();
        if (isOnlyConfirm)
            data->ConfirmAction();
        else if (data && data->CancelAction)
            data->CancelAction();
    }

    // Each is marked Optional below and tested before use, so a layout may leave parts out.
    Ref<VorlaText> m_confirmText, m_cancelText;
    Ref<VorlaButton> m_confirmButton, m_cancelButton, m_closeButton;
    Ref<class CanvasGroup> m_closeButtonCanvasGroup;
    FIELDS_AFTER(VorlaPopupBase<T>, m_confirmText, m_cancelText, m_confirmButton, m_cancelButton, m_closeButton,
                 m_closeButtonCanvasGroup)
    MARKS({"m_confirmText", FieldMark::Optional}, {"m_cancelText", FieldMark::Optional},
          {"m_confirmButton", FieldMark::Optional}, {"m_cancelButton", FieldMark::Optional},
          {"m_closeButton", FieldMark::Optional}, {"m_closeButtonCanvasGroup", FieldMark::Optional})
};

class UIConfirmPopup : public UIConfirmPopupOf<UIConfirmPopupData> {
public:
    FIELDS_AFTER(UIConfirmPopupOf<UIConfirmPopupData>)
};

struct UIConfirmBuyPopupData : UIConfirmPopupData {
    UIConfirmBuyPopupData() = default;
    template <class Title, class Body>
    UIConfirmBuyPopupData(Currency::Amount amount, Title title, Body body, Action confirm = {}, Action cancel = {})
        : UIConfirmPopupData(std::move(title), std::move(body), std::move(confirm), std::move(cancel)),
          m_amount(std::move(amount)) {
        // Set once the base is built, and handed to the confirm button by OnDataReceived. A caller
        // can still change it before opening the popup.
        m_isOnPurpose = true;
    }
    Currency::Amount m_amount;
    FIELDS_AFTER(UIConfirmPopupData, m_amount)
};

// The same with a price. Whether it can be paid is the confirmed action's business.
class UIConfirmBuyPopup : public UIConfirmPopupOf<UIConfirmBuyPopupData> {
public:
    using Data = UIConfirmBuyPopupData;
    void OnDataReceived(Data& data) override;

    std::shared_ptr<Sprite> m_workshopSprite;
    // Unlike the template's fields, these have no Optional mark and are used untested, so the
    // layout must provide them.
    Ref<VorlaText> m_amountText;
    Ref<UIImage> m_amountIcon;
    Ref<Object> m_workshopHint;
    FIELDS_AFTER(UIConfirmPopupOf<UIConfirmBuyPopupData>, m_workshopSprite, m_amountText, m_amountIcon, m_workshopHint)
};

// A price in gems. Who has too few is sent to the store, and the action doesn't run.
class UIConfirmPurchasePopup : public VorlaPopupBase<UIConfirmPurchasePopupData> {
public:
    using Data = UIConfirmPurchasePopupData;
    void OnDataReceived(Data& data) override;
    // Tests the balance at the press, not at the opening, so gems gained in between count.
    void Confirm(Object* source) override;
    void Cancel(Object* source) override;

    Ref<VorlaText> m_amountText, m_confirmText;
    FIELDS_AFTER(VorlaPopupBase, m_amountText, m_confirmText)
};
