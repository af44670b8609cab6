/*
 * Waits for the connection and then runs the confirm action. Success comes in two ways, by the
 * backend's event or by a press of Retry when the connection is already there, and both end in
 * ConnectionSuccess. A Retry without connection only locks the buttons under the loading overlay
 * for a while; the event stays subscribed until the popup goes away.
 */
#include "ui/screens/dialogs/UINoNetworkPopup.h"

#include "engine/scene/World.h"
#include "engine/ui/Canvas.h"
#include "platform/backend/VorlaBackend.h"
#include "platform/core/VorlaCore.h"
#include "ui/screens/dialogs/UILoadingOverlay.h"

COMPONENT(UINoNetworkPopup)

void UINoNetworkPopup::RefreshContent(const Value& payload) {
    VorlaPopupBase::RefreshContent(payload);
    // Without a record, the defaults decide what is shown.
    ShowAnswers(m_data ? *m_data : Data());
}

void UINoNetworkPopup::ShowAnswers(const Data& data) {
    if (m_retryText) m_retryText->SetLocalisationKey(data.m_retryButtonText);
    if (m_cancelButton) {
        m_cancelButton->GetObject().SetActive(!data.m_isOneButton);
        m_cancelButton->SetInteractable(true);
    }
    if (m_cancelText && !data.m_isOneButton) m_cancelText->SetLocalisationKey(data.m_cancelButtonText);
    const bool canClose = !data.m_isOneButton && data.m_showCloseButton;
    if (m_closeButton) m_closeButton->SetEnabled(canClose);
    if (m_closeButtonCanvasGroup) m_closeButtonCanvasGroup->SetAlpha(canClose ? 1 : 0);
}

void UINoNetworkPopup::OnWillTransitionIn() {
    if (VorlaBackend::Exists()) {
        SubscribeToEvent(VorlaBackend::Get()->ConnectionStateChanged, [this](bool isConnected) {
            if (isConnected) ConnectionSuccess();
        });
    }
    // A success during the wait closes the popup with its buttons still locked, so this one is
    // unlocked for the next opening, as ShowAnswers does for the cancel button.
    m_retryButton->SetInteractable(true);
    m_spinner->SetActive(false);
}

void UINoNetworkPopup::OnWillTransitionOut() {
    StopAllRoutines();
    ClearEventSubscriptions();
}

void UINoNetworkPopup::Retry() {
    if (VorlaCore::IsInternetAvailable() && VorlaBackend::IsConnected()) return ConnectionSuccess();
    UILoadingOverlay::Show();
    EnableButtons(false);
    StartRoutine(WaitForInternet());
}

// Only brings the buttons back; success comes from the backend, or from the next try.
Routine UINoNetworkPopup::WaitForInternet() {
    // Counts down in real time: a timeout of 10 at half a second a frame ends after 20 frames.
    for (float left = m_data ? m_data->m_timeout : Data::k_defaultTimeout; left > 0;) {
        co_await NextFrame();
        left -= static_cast<float>(GetWorld().Time().realDelta);
    }
    EnableButtons(true);
    UILoadingOverlay::Hide();
}

void UINoNetworkPopup::EnableButtons(bool areEnabled) {
    m_retryButton->SetInteractable(areEnabled);
    if (m_cancelButton) m_cancelButton->SetInteractable(areEnabled);
}

void UINoNetworkPopup::ConnectionSuccess() {
    // The overlay goes first: closing stops WaitForInternet before it gets to its own Hide.
    UILoadingOverlay::Hide();
    const auto data = m_data;
    Close();
    if (data && data->ConfirmAction) data->ConfirmAction();
}

void UINoNetworkPopup::Cancel(Object* source) {
    const auto data = m_data;
    VorlaPopupBase::Cancel(source);
    if (data && data->CancelAction) data->CancelAction();
}

void UINoNetworkPopup::OnBackButton() {
    if (const auto data = m_data) {
        // With one button and a ConfirmAction, Back runs that, otherwise CancelAction. It runs
        // before the base handles Back, unlike in Cancel.
        const auto& action = data->m_isOneButton && data->ConfirmAction ? data->ConfirmAction : data->CancelAction;
        if (action) action();
    }
    VorlaPopupBase::OnBackButton();
}
