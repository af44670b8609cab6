/*
 * Declares two menu screens, one for the settings and the player's identity texts, one for the
 * tracking and advert choices. Both derive from VorlaScreenBase and list their Ref fields and
 * their click, slide and toggle handlers by name in macros. The settings screen is filled through
 * RefreshContent, with one private helper for the settings and one for the player, and it keeps a
 * flag that tells changes made by the code from those made by the player.
 */
#pragma once

#include "ui/framework/VorlaScreenBase.h"
#include "ui/framework/VorlaText.h"

// These are used here only as the type of a Ref, so naming them is enough and the full headers
// stay out of this one.
class UIImage;
class UISlider;
class UIToggle;

// The settings, and who the player is when he writes to us. What he changes is
// stored at once by GameSettings.
class UIOptions : public VorlaScreenBase {
public:
    void RefreshContent(const Value& payload) override;

    void SlideMusic(float volume);
    void SlideSfx(float volume);
    void OnToggleNotifications(bool isOn);
    void OnToggleInvertControls(bool isInverted);
    void OnToggleRewardPopup(bool isEnabled);
    void OnRestorePurchasesClicked();
    void OnHelpClicked();
    void OnAccountClicked();
    void OnPrivacyClicked();
    void OnForumClicked();
    void OnAppleSigninClicked();

    Ref<UISlider> m_musicVolumeSlider, m_sfxVolumeSlider;
    Ref<Object> m_musicOnImage, m_musicOffImage, m_sfxOnImage, m_sfxOffImage;
    Ref<VorlaText> m_versionText, m_userIdText, m_socialIdText, m_deviceIdText, m_serverStatusText;
    Ref<Object> m_serverStatus;
    Ref<UIImage> m_notConnectedImage;
    Ref<UIToggle> m_invertControlsToggle, m_notificationsToggle, m_disableAdOffersToggle;
    Ref<Object> m_disableAdOffersObject, m_appleSigninButton;
    // Fields are listed by name, and MARKS below repeats one of them as a string: whoever renames
    // m_appleSigninButton has to change the declaration, this list and that string.
    FIELDS_AFTER(VorlaScreenBase, m_musicVolumeSlider, m_sfxVolumeSlider, m_musicOnImage, m_musicOffImage, m_sfxOnImage,
                 m_sfxOffImage, m_versionText, m_userIdText, m_socialIdText, m_deviceIdText, m_serverStatusText,
                 m_serverStatus, m_notConnectedImage, m_invertControlsToggle, m_notificationsToggle,
                 m_disableAdOffersToggle, m_disableAdOffersObject, m_appleSigninButton)
    MARKS({"m_appleSigninButton", FieldMark::Optional})
    METHODS(SlideMusic, SlideSfx, OnToggleNotifications, OnToggleInvertControls, OnToggleRewardPopup,
            OnRestorePurchasesClicked, OnHelpClicked, OnAccountClicked, OnPrivacyClicked, OnForumClicked,
            OnAppleSigninClicked)

private:
    void ShowSettings();
    void ShowPlayer();
    bool m_isShowing = false;  // what the controls are set to by us isn't stored
};

// What adverts may know: the phone's own question, and the choices made before.
class UIPrivacySettings : public VorlaScreenBase {
public:
    void OnStart() override;
    void OnAppTrackingClicked();
    void OnCMPClicked();

    Ref<Object> m_appTrackingButton, m_cmpButton;
    FIELDS_AFTER(VorlaScreenBase, m_appTrackingButton, m_cmpButton)
    METHODS(OnAppTrackingClicked, OnCMPClicked)

private:
    void ShowAppTracking(bool isShown);
};
