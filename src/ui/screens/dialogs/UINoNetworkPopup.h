/*
 * Declares the popup for a lost connection, driven by a record with the labels, the timeout and
 * the actions. Retry starts WaitForInternet as a routine, which ends at the latest when the popup
 * goes out; until then the backend's event can call ConnectionSuccess.
 */
#pragma once

#include "ui/framework/PopupData.h"
#include "ui/framework/VorlaButton.h"
#include "ui/framework/VorlaScreenBase.h"
#include "ui/framework/VorlaText.h"

// Offers to try again, and closes itself as soon as the game is connected.
class UINoNetworkPopup : public VorlaPopupBase<UINoNetworkPopupData> {
public:
    using Data = UINoNetworkPopupData;

    void RefreshContent(const Value& payload) override;
    void OnWillTransitionIn() override;   // silent, and without the usual steps
    void OnWillTransitionOut() override;  // likewise
    void Cancel(Object* source) override;
    void OnBackButton() override;
    void Retry();

    Ref<VorlaText> m_retryText, m_cancelText;
    Ref<VorlaButton> m_retryButton, m_cancelButton, m_closeButton;
    Ref<class CanvasGroup> m_closeButtonCanvasGroup;
    // Like m_retryButton, this one isn't marked Optional and is used untested, so both must be
    // set.
    Ref<Object> m_spinner;
    FIELDS_AFTER(VorlaPopupBase, m_retryText, m_cancelText, m_retryButton, m_cancelButton, m_closeButton,
                 m_closeButtonCanvasGroup, m_spinner)
    MARKS({"m_retryText", FieldMark::Optional}, {"m_cancelText", FieldMark::Optional},
          {"m_cancelButton", FieldMark::Optional}, {"m_closeButton", FieldMark::Optional},
          {"m_closeButtonCanvasGroup", FieldMark::Optional})
    METHODS(Retry)

private:
    void ShowAnswers(const Data& data);
    Routine WaitForInternet();
    void ConnectionSuccess();
    // Locks retry and cancel only; the close button keeps its state.
    void EnableButtons(bool areEnabled);
};
