/*
 * Shows the settings and who the player is, stores what he changes, and leads to help, account and
 * privacy. A refresh copies the stored values into the controls while m_isShowing is set; the
 * handlers of sliders and toggles return early during that time, so that filling a control is not
 * taken for a wish of the player. Outside a refresh they write straight to Game::Settings(). The
 * privacy screen asks for the tracking permission and opens the consent dialog, and both answers
 * come back through callbacks.
 */
#include "ui/screens/menu/UIOptions.h"

#include "engine/ui/UIControls.h"
#include "game/progression/adverts/AdsManager.h"
#include "game/progression/purchases/IAPManager.h"
#include "game/shell/Game.h"
#include "game/shell/GameSettings.h"
#include "platform/backend/LoginManager.h"
#include "platform/consent/AppTrackingAuthorization.h"
#include "platform/consent/ConsentManager.h"
#include "platform/core/AppSettings.h"
#include "platform/core/VorlaCore.h"
#include "platform/notifications/VorlaNotifications.h"
#include "platform/social/VorlaSocial.h"
#include "platform/support/VorlaSupport.h"
#include "ui/framework/PopupData.h"
#include "ui/framework/UIUtils.h"
#include "ui/framework/VorlaScreenManager.h"
#include "ui/screens/dialogs/UILoadingOverlay.h"

COMPONENT(UIOptions)
COMPONENT(UIPrivacySettings)

namespace {

// Takes a text that is not there, so ShowPlayer can fill its labels without a test for each.
void SetText(const Ref<VorlaText>& text, const std::string& words) {
    if (text) text->SetText(words);
}
// One of the two images shows at a time: 0.1 gives the "on" image, 0 the "off" image.
void ShowVolume(const Ref<Object>& on, const Ref<Object>& off, float volume) {
    SetShown(on, volume > 0);
    SetShown(off, volume <= 0);
}

// The first match wins, so a player linked with both is shown with Facebook. If the user is not
// known, only the prefix is left, as in " FB: ".
std::string SocialId(const LoginManager& login) {
    const auto idOf = [](ESocialProvider provider) {
        const VorlaUser* user = VorlaSocial::PlayerUser(provider);
        return user ? user->SocialID : std::string();
    };
    if (login.IsAssociated(ESocialProvider::k_eFacebook)) return " FB: " + idOf(ESocialProvider::k_eFacebook);
    if (login.IsAssociated(ESocialProvider::k_eGooglePlayGameServices))
        return " GP: " + idOf(ESocialProvider::k_eGooglePlayGameServices);
    return "N/A";
}

}  // namespace

void UIOptions::RefreshContent(const Value& payload) {
    // Has to be taken back before the end of the refresh, or the handlers would go on ignoring the
    // player.
    m_isShowing = true;
    if (Game::Settings()) ShowSettings();
    m_isShowing = false;
    ShowPlayer();
    SetShown(m_appleSigninButton, false);
    VorlaScreenBase::RefreshContent(payload);
}

// Needs Game::Settings() to exist, which RefreshContent tests before the call.
void UIOptions::ShowSettings() {
    const GameSettings& settings = *Game::Settings();
    m_musicVolumeSlider->SetValue(settings.MusicVolume());
    m_sfxVolumeSlider->SetValue(settings.SfxVolume());
    ShowVolume(m_musicOnImage, m_musicOffImage, settings.MusicVolume());
    ShowVolume(m_sfxOnImage, m_sfxOffImage, settings.SfxVolume());
    m_invertControlsToggle->SetIsOn(settings.InvertedControls());
    // On only if the player wants them and the device allows them. A stored yes on a device that
    // forbids them shows as off.
    m_notificationsToggle->SetIsOn(settings.EnableNotifications() &&
                                   VorlaNotifications::IsDeviceNotificationsEnabled());
    // The setting says "disable" and the toggle says "enable", so the value is turned round here
    // and turned back in OnToggleRewardPopup: a stored false shows as on.
    m_disableAdOffersToggle->SetIsOn(!settings.DisableRewardPopup());
    // Others get the extras anyway.
    SetShown(m_disableAdOffersObject, Game::AdsManager() && Game::AdsManager()->m_rewardPopupEnabled &&
                                          Game::IAPManager() && Game::IAPManager()->IsPayingCustomer());
}

void UIOptions::ShowPlayer() {
    SetText(m_versionText, "v" + VorlaCore::GetBundleVersion());
    SetText(m_userIdText, VorlaBackend::UserId());
    const std::string device = VorlaBackend::DeviceId();
    // The identifier of the platform steps in while the backend has none to give.
    SetText(m_deviceIdText, device.empty() ? VorlaCore::DeviceIdentifier() : device);

    SetShown(m_serverStatus, !AppSettings::Get().m_gameServer.empty());
    const LoginManager* login = Game::LoginManager();
    const std::string host = login ? login->Host() : "";
    const bool isConnected = VorlaBackend::IsLoggedIn();
    const char* const status = isConnected ? "OPTIONS_SERVER_CONNECTED" : "OPTIONS_SERVER_NOTCONNECTED";
    // With a host the status is followed by its name in brackets; without one the brackets are
    // left out as well.
    SetText(m_serverStatusText, VorlaCore::Localise(status) + (host.empty() ? "" : " (" + host + ")"));
    if (m_notConnectedImage) m_notConnectedImage->SetEnabled(!isConnected);
    // Who is linked with Apple alone has no id to show, and keeps what was there.
    if (login && !login->IsAssociated(ESocialProvider::k_eApple)) SetText(m_socialIdText, SocialId(*login));
}

// --- What is set

void UIOptions::SlideMusic(float volume) {
    if (m_isShowing) return;
    Game::Settings()->SetMusicVolume(volume);
    // The images follow the slider directly, without a refresh of the whole screen.
    ShowVolume(m_musicOnImage, m_musicOffImage, volume);
}
void UIOptions::SlideSfx(float volume) {
    if (m_isShowing) return;
    Game::Settings()->SetSfxVolume(volume);
    ShowVolume(m_sfxOnImage, m_sfxOffImage, volume);
}
void UIOptions::OnToggleNotifications(bool isOn) {
    if (m_isShowing) return;
    Game::Settings()->ToggleNotifications(isOn);
    // Switched on in the game but forbidden by the device: the player is sent to the settings of
    // the device. The refresh afterwards asks the device again, so the toggle goes back to off if
    // he changed nothing there. The screen may be closed by then, hence the test.
    if (!isOn || VorlaNotifications::IsDeviceNotificationsEnabled()) return;
    VorlaNotifications::OpenDeviceSettings([self = Ref<UIOptions>(this)](bool) {
        if (self) self->RefreshContent({});
    });
}
void UIOptions::OnToggleInvertControls(bool isInverted) {
    if (!m_isShowing) Game::Settings()->SetInvertedControls(isInverted);
}
void UIOptions::OnToggleRewardPopup(bool isEnabled) {
    if (!m_isShowing) Game::Settings()->SetDisableRewardPopup(!isEnabled);
}

// --- Where it leads

void UIOptions::OnRestorePurchasesClicked() { Game::IAPManager()->RestorePurchases(); }
void UIOptions::OnHelpClicked() { VorlaSupport::ShowFAQ(); }
void UIOptions::OnAccountClicked() { GoToScreen(ScreenNames::AccountScreen, nullptr); }
void UIOptions::OnForumClicked() { VorlaCore::ShowWebPage(AppSettings::Get().m_forumPage); }

void UIOptions::OnPrivacyClicked() {
    // Who may not consent to any tracking gets a message in place of the screen with the choices.
    if (ConsentManager::Get()->AgeRestrictions().canConsentToAnyTracking)
        GoToScreen(ScreenNames::PrivacySettings, nullptr);
    else
        ShowMessage({LocalisationKeys::POPUP_SORRY, LocalisationKeys::PRIVACY_U16});
}

void UIOptions::OnAppleSigninClicked() {
    if (Game::CheckConnection(true, 10, {}, {})) Game::AppleLoginAndAssociate();
}

// --- Privacy

void UIPrivacySettings::ShowAppTracking(bool isShown) { SetShown(m_appTrackingButton, isShown); }

void UIPrivacySettings::OnStart() {
    VorlaScreenBase::OnStart();
    // The button is offered only where the platform demands the permission and the player has not
    // decided yet.
    ShowAppTracking(AppTrackingAuthorization::IsAppTrackingPermissionRequired() &&
                    !AppTrackingAuthorization::HasAppTrackingDecisionBeenMade());
}

void UIPrivacySettings::OnAppTrackingClicked() {
    // The decision may have been made since OnStart showed the button.
    if (AppTrackingAuthorization::HasAppTrackingDecisionBeenMade()) return;
    AppTrackingAuthorization::RequestAppTrackingAuthorization(
        [self = Ref<UIPrivacySettings>(this)](AppTrackingAuthorization::Status status) {
            // Either decision takes the button away; it stays only if the question was left open,
            // so that it can be asked again.
            if (self) self->ShowAppTracking(status == AppTrackingAuthorization::Status::NotDetermined);
        });
}

void UIPrivacySettings::OnCMPClicked() {
    UILoadingOverlay::Show();  // the question may come late
    // The callback holds nothing of this screen, so it can still answer after the screen has
    // closed.
    ConsentManager::Get()->DisplayCMPDialog(
        [](bool hasChanged) {
            // Taken down first, whatever the outcome, so that no message has to share the screen
            // with it. A failed start is looked at before hasChanged, so it is not answered with a
            // confirmation; with neither, the dialog ends without a message.
            UILoadingOverlay::Hide();
            if (ConsentManager::Get()->UsercentricsFailedToInitialise)
                ShowMessage({LocalisationKeys::CONNECTION_ERROR_TITLE, LocalisationKeys::CONNECTION_TO_SERVER_FAILED});
            else if (hasChanged)
                ShowMessage({LocalisationKeys::PRIVACY_MENU, LocalisationKeys::CMP_CHANGE_SETTINGS_CONFIRMATION});
        },
        true);
}
