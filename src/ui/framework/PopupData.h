#pragma once

#include <functional>
#include <optional>

#include "platform/save/VorlaSave.h"
#include "ui/framework/LocalisationKeys.h"
#include "ui/framework/ScreenNames.h"

// What comes along when the game itself, below the screens, opens one.

// PopupNames::ConfirmPopup: a question with two answers.
struct UIConfirmPopupData : VorlaPopupData {
    using Action = std::function<void()>;  // may be none; runs once the popup has closed

    UIConfirmPopupData() = default;
    template <class Title, class Body>
    UIConfirmPopupData(Title title, Body body, Action confirm = {}, Action cancel = {})
        : VorlaPopupData(std::move(title), std::move(body)),
          ConfirmAction(std::move(confirm)),
          CancelAction(std::move(cancel)) {}

    Action ConfirmAction, CancelAction;
    LocalisationKeys m_confirmButtonText = LocalisationKeys::BUTTON_OK;
    LocalisationKeys m_cancelButtonText = LocalisationKeys::BUTTON_CANCEL;
    bool m_isOneButton = false;
    bool m_isOnPurpose = false;  // yes spends or ends something, so Return doesn't say it by itself
    bool m_showCloseButton = true;
    bool m_closeButtonTriggersCancel = true;
    bool m_closeIfNoConnection = false;
    std::optional<BackActionType> m_backActionType;
    FIELDS_AFTER(VorlaPopupData, m_confirmButtonText, m_cancelButtonText, m_isOneButton, m_isOnPurpose,
                 m_showCloseButton, m_closeButtonTriggersCancel, m_closeIfNoConnection, m_backActionType)
};

// The same with one button, for what the player can only take note of:
//   ShowMessage({LocalisationKeys::POPUP_SORRY, LocalisationKeys::AD_UNAVAILABLE});
void ShowMessage(UIConfirmPopupData data);

// PopupNames::ConfirmPurchasePopup: whether to pay that many gems. It sends on to the
// store who has too few, so the confirmed action may expect them to be there.
struct UIConfirmPurchasePopupData : VorlaPopupData {
    using Action = std::function<void()>;

    UIConfirmPurchasePopupData() = default;
    template <class Title, class Body>
    UIConfirmPurchasePopupData(Title title, Body body, int cost, Action confirm = {}, Action cancel = {})
        : VorlaPopupData(std::move(title), std::move(body)),
          ConfirmAction(std::move(confirm)),
          CancelAction(std::move(cancel)),
          m_cost(cost) {}

    Action ConfirmAction, CancelAction;
    int m_cost = 0;
    LocalisationKeys m_confirmButtonText = LocalisationKeys::BUTTON_BUY;
    FIELDS_AFTER(VorlaPopupData, m_cost, m_confirmButtonText)
};

// PopupNames::NotEnoughPopup: how much is missing for a purchase.
struct NotEnoughPopupData : VorlaPopupData {
    using Action = std::function<void()>;

    NotEnoughPopupData() = default;
    NotEnoughPopupData(LocalisationKeys title, LocalisationKeys body, bool isPremiumCurrency, int currency,
                       Action confirm, Action cancel)
        : VorlaPopupData(title, body),
          ConfirmAction(std::move(confirm)),
          CancelAction(std::move(cancel)),
          m_isPremiumCurrency(isPremiumCurrency),
          m_currency(currency) {}

    Action ConfirmAction, CancelAction;
    bool m_isPremiumCurrency = false;  // else the coins of the truck in preview
    int m_currency = 0;                // still missing
    LocalisationKeys m_confirmationButtonText = LocalisationKeys::BUTTON_USE;
    bool m_goToStore = false;  // the confirm button opens the store instead of its action
    FIELDS_AFTER(VorlaPopupData, m_isPremiumCurrency, m_currency, m_confirmationButtonText, m_goToStore)
};

// PopupNames::Popup_NoNetwork: offers to try again.
struct UINoNetworkPopupData : VorlaPopupData {
    using Action = std::function<void()>;
    static constexpr float k_defaultTimeout = 10;

    UINoNetworkPopupData() = default;
    template <class Title, class Body>
    UINoNetworkPopupData(Title title, Body body, Action retry, Action cancel)
        : VorlaPopupData(std::move(title), std::move(body)),
          ConfirmAction(std::move(retry)),
          CancelAction(std::move(cancel)) {}

    Action ConfirmAction, CancelAction;  // back online; given up
    LocalisationKeys m_retryButtonText = LocalisationKeys::BUTTON_RETRY;
    LocalisationKeys m_cancelButtonText = LocalisationKeys::BUTTON_CANCEL;
    bool m_isOneButton = false;
    bool m_showCloseButton = true;
    float m_timeout = k_defaultTimeout;  // s that one try may take
    FIELDS_AFTER(VorlaPopupData, m_retryButtonText, m_cancelButtonText, m_isOneButton, m_showCloseButton, m_timeout)
};

// PopupNames::Cloud_Save_Popup: which of two saves to keep.
struct UIConflictPopupData : VorlaPopupData {
    std::shared_ptr<VorlaSaveRoot> LocalSave, CloudSave;  // the game's Save
    DateTime LocalTime, CloudTime;                        // when each was last played; unset: unknown
    FIELDS_AFTER(VorlaPopupData)
};

// ScreenNames::MainScreen, on the first time in a run and on the way to a race.
struct UIMainMenuData : VorlaScreenData {
    bool m_isFacebookPopupShowing = false;
    bool m_isStartLine = false;  // the player has pressed RACE or PLAY: nothing comes in between
    FIELDS_AFTER(VorlaScreenData, m_isFacebookPopupShowing, m_isStartLine)
};
ENUM(UIMainMenuEvents, FacebookPopupClosed)
