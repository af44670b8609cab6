#pragma once

#include <functional>

#include "ui/framework/LocalisationKeys.h"
#include "ui/framework/VorlaButton.h"
#include "ui/framework/VorlaScreenBase.h"
#include "ui/framework/VorlaText.h"

struct NoNetworkPopupData : VorlaPopupData {
    static constexpr float k_defaultTimeout = 10;  // s

    NoNetworkPopupData() = default;
    template <class Title, class Body>  // each a text key or the text itself
    NoNetworkPopupData(Title title, Body body, std::function<void()> retryAction, std::function<void()> cancelAction)
        : VorlaPopupData(title, body), ConfirmAction(std::move(retryAction)), CancelAction(std::move(cancelAction)) {}

    std::function<void()> ConfirmAction, CancelAction;
    LocalisationKeys m_retryButtonText = LocalisationKeys::BUTTON_RETRY;
    LocalisationKeys m_cancelButtonText = LocalisationKeys::BUTTON_CANCEL;
    bool m_isOneButton = false;
    bool m_showCloseButton = true;
    float m_timeout = k_defaultTimeout;  // s of one try
    FIELDS_AFTER(VorlaPopupData, m_retryButtonText, m_cancelButtonText, m_isOneButton, m_showCloseButton, m_timeout)
};

// Offers to try again, and closes itself as soon as the game is connected.
class UINoNetworkPopup : public VorlaPopupBase<NoNetworkPopupData> {
public:
    using Data = NoNetworkPopupData;

    void OnDataReceived(Data& data) override;
    void OnWillTransitionIn() override;   // silent, and without the usual steps
    void OnWillTransitionOut() override;  // likewise
    void Cancel(Object* source) override;
    void OnBackButton() override;
    void Retry();

    Ref<VorlaText> m_retryText, m_cancelText;
    Ref<VorlaButton> m_retryButton, m_cancelButton, m_closeButton;
    Ref<class CanvasGroup> m_closeButtonCanvasGroup;
    Ref<Object> m_spinner;
    FIELDS_AFTER(VorlaPopupBase, m_retryText, m_cancelText, m_retryButton, m_cancelButton, m_closeButton,
                 m_closeButtonCanvasGroup, m_spinner)
    METHODS(Retry)

private:
    Routine WaitForInternet();
    void ConnectionSuccess();
    void EnableButtons(bool areEnabled);
    int m_onConnection = 0;
};
