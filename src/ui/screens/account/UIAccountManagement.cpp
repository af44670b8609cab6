/*
 * Runs the account screen, which links or unlinks Facebook and leads the player through deleting
 * the account. Deletion is a chain of popups, each opened by the confirm action of the one before:
 * warning, code, last question, and only then DeleteCloudAndLocalData. The Apple path joins late:
 * a fresh log-in leads to SendDeleteAccountRequest, whose success opens the last question. The
 * popups' actions capture this screen, so it must still exist when they run.
 */
#include "ui/screens/account/UIAccountManagement.h"

#include "engine/base/Text.h"
#include "engine/input/Input.h"
#include "game/shell/Game.h"
#include "platform/backend/ICloudProfileManager.h"
#include "platform/backend/LoginManager.h"
#include "platform/core/DeletedAccount.h"
#include "platform/core/VorlaCore.h"
#include "platform/social/VorlaSocial.h"
#include "ui/framework/VorlaScreenManager.h"
#include "ui/framework/VorlaText.h"
#include "ui/screens/account/AccountPopups.h"
#include "ui/screens/dialogs/UILoadingOverlay.h"

COMPONENT(UIAccountManagement)

using Keys = LocalisationKeys;

void UIAccountManagement::RefreshContent(const Value& payload) {
    VorlaScreenBase::RefreshContent(payload);
    if (m_unlinkFacebookAccountButton) m_unlinkFacebookAccountButton->SetActive(false);
}

void UIAccountManagement::OnWillTransitionIn() {
    SetFBButtonText();
    VorlaScreenBase::OnWillTransitionIn();
    // Read afresh at each opening, before the early return below, as OnDeleteAccountClicked words
    // its warning by it.
    m_isSignedInWithApple = VorlaBackend::CheckAssociation(ESocialProvider::k_eApple);
    // The handle doubles as the sign that both listeners are in place, so opening the screen again
    // doesn't add them twice. While VorlaSocial is missing it stays 0, and the next opening tries
    // again.
    if (m_onLogout || !VorlaSocial::Exists()) return;
    // From now on, also while it is closed: whoever is logged out elsewhere wants to know, too.
    m_onLogout = VorlaSocial::Get()->NetworkLogOut.Add(this, [this](ESocialProvider provider) {
        if (provider != ESocialProvider::k_eFacebook) return;
        SetFBButtonText();
        UIConfirmPopupData data(Keys::ACCOUNT_DISASSOCIATION_CONFIRMATION_HEADER,
                                Keys::ACCOUNT_DISASSOCIATION_CONFIRMATION_BODY);
        data.m_showCloseButton = false;
        ShowMessage(std::move(data));
    });
    VorlaSocial::Get()->NetworkLogInSuccess.Add(this, [this](ESocialProvider provider) {
        if (provider == ESocialProvider::k_eFacebook) SetFBButtonText();
    });
}

// --- Facebook

void UIAccountManagement::SetFBButtonText() {
    const bool isLinked = VorlaSocial::IsLoggedIn(ESocialProvider::k_eFacebook);
    if (!m_unlinkFacebookAccountText) return;
    m_unlinkFacebookAccountText->SetText(UpperCase(VorlaCore::Localise(
        isLinked ? "ACCOUNT_DISASSOCIATION_UNLINK_FACEBOOK" : "ACCOUNT_DISASSOCIATION_LINK_FACEBOOK")));
}

void UIAccountManagement::OnUnlinkFacebookAccountClicked() {
    // One button does both: without a log-in it starts one at once, and only unlinking asks first.
    // The label follows through the listeners of OnWillTransitionIn.
    if (!VorlaSocial::IsLoggedIn(ESocialProvider::k_eFacebook)) return VorlaSocial::LogIn(ESocialProvider::k_eFacebook);
    UIConfirmPopupData data(Keys::ACCOUNT_WARNING_HEADER, Keys::ACCOUNT_DISASSOCIATION_WARNING_BODY,
                            [] { VorlaSocial::LogOut(ESocialProvider::k_eFacebook); });
    data.m_confirmButtonText = Keys::BUTTON_UNLINK_FACEBOOK_ACCOUNT;
    VorlaScreenManager::OpenPopup(PopupNames::ConfirmPopup, data);
}

// --- Deleting everything

void UIAccountManagement::OnDeleteAccountClicked() {
    std::string warning = VorlaCore::Localise("ACCOUNT_DEL_IOS_WARNING_BODY");
    if (m_isSignedInWithApple) warning += " " + VorlaCore::Localise("ACCOUNT_DEL_IOS_REAUTHENTICATE_REQUIRED");
    UIConfirmPopupData data(Keys::ACCOUNT_WARNING_HEADER, warning, [this] { AskForCode(); });
    data.m_confirmButtonText = Keys::BUTTON_CONFIRM;
    VorlaScreenManager::OpenPopup(PopupNames::ConfirmPopup, data);
}

void UIAccountManagement::AskForCode() {
    VorlaScreenManager::OpenPopup(
        PopupNames::AccountDeletionCodePopup,
        UIAccountDeletionCodePopupData(Keys::ACCOUNT_DEL_IOS_ENTER_CODE_HEADER, Keys::ACCOUNT_DEL_IOS_ENTER_CODE_BODY,
                                       [this] { DeleteAccount(true); }));
}

void UIAccountManagement::DeleteAccount(bool isAllowed) {
    // False stands for an attempt that failed. Trying again calls with true, which puts the last
    // question once more instead of deleting at once.
    if (!isAllowed) {
        return VorlaScreenManager::OpenPopup(
            PopupNames::Popup_NoNetwork,
            UINoNetworkPopupData(Keys::None, Keys::None, [this] { DeleteAccount(true); }, {}));
    }
    UIAccountDeletionConfirmPopupData data(Keys::ACCOUNT_DEL_IOS_DELETION_CONFIRMATION_HEADER,
                                           Keys::ACCOUNT_DEL_IOS_DELETION_CONFIRMATION_BODY, [this] {
                                               UILoadingOverlay::Show();
                                               ICloudProfileManager::Get()->DeleteCloudAndLocalData([this] {
                                                   // The overlay has to go before the next popup opens,
                                                   // or it would take the presses meant for that one.
                                                   UILoadingOverlay::Hide();
                                                   DeleteAccount(false);
                                               });
                                           });
    data.m_confirmButtonText = Keys::BUTTON_CONFIRM;
    data.m_isOnPurpose = true;
    VorlaScreenManager::OpenPopup(PopupNames::AccountDeletionConfirmPopup, data);
}

// --- With Apple

void UIAccountManagement::SubscribeToSocialLoginUpdates() {
    // Only while this screen is open, and for one answer: any later log-in is about something else.
    const auto answer = [this, isAnswered = std::make_shared<bool>(false)](ESocialProvider provider, bool isLoggedIn) {
        // The provider is tested first, so that another network's event doesn't use up the one
        // answer. A Facebook log-in returns at once; the first Apple event finds false, leaves
        // true and goes on; the next finds true and returns. The flag is shared, since both
        // subscriptions hold their own copy of this lambda.
        if (provider != ESocialProvider::k_eApple || std::exchange(*isAnswered, true)) return;
        if (isLoggedIn)
            SendDeleteAccountRequest();
        else
            DeleteAccount(false);
    };
    SubscribeToEvent(VorlaSocial::Get()->NetworkLogInSuccess, [answer](ESocialProvider one) { answer(one, true); });
    SubscribeToEvent(VorlaSocial::Get()->NetworkLogInFail, [answer](ESocialProvider one) { answer(one, false); });
}

void UIAccountManagement::SendDeleteAccountRequest() {
    // Needs a backend session and a finished log-in of the game; lacking either, it returns
    // without a request or a popup.
    if (!VorlaBackend::IsLoggedIn() || !Game::LoginManager() || !Game::LoginManager()->m_loginSucceeded) return;
    const std::string userId = VorlaBackend::UserId();
    GetWorld().Service<Input>().SetClipboard(userId);  // for the form
    // Both answers end in DeleteAccount: success goes on to the last question, failure to the
    // popup that offers another try.
    VorlaBackend::Execute(
        "api/game/deleteuser", ValueMap{{"userId", userId}}, [this](const Value&) { DeleteAccount(true); },
        [this](int, const std::string&) { DeleteAccount(false); }, VorlaBackend::k_maxRetries);
}

void UIAccountManagement::DeleteLocalData() { DeletedAccount::Mark(); }

void UIAccountManagement::RebootApp() { GetWorld().AskToQuit(); }
