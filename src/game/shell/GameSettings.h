#pragma once

#include "engine/base/Curve.h"
#include "engine/scene/Component.h"

// What the player chose on the options screen: `Game::Settings()`. Every change
// is stored at once. Silent until the game is initialised.
class GameSettings : public Component {
public:
    Curve m_musicVolumeCurve, m_sfxVolumeCurve;  // volume 0 to 1 -> dB, -80 is silence
    FIELDS_AFTER(Component, m_musicVolumeCurve, m_sfxVolumeCurve)
    METHODS(ToggleNotifications, ForceNotificationsOn)

    float MusicVolume() const { return m_musicVolume; }  // 0 to 1
    void SetMusicVolume(float volume);
    float SfxVolume() const { return m_sfxVolume; }
    void SetSfxVolume(float volume);
    void SwitchMusic(bool isOn);  // on again, it is as loud as before
    void SwitchSfx(bool isOn);
    bool EnableNotifications() const { return m_showNotifications; }
    void SetEnableNotifications(bool areEnabled);
    bool InvertedControls() const { return m_invertedControls; }
    void SetInvertedControls(bool areInverted);
    bool DisableRewardPopup() const { return m_disableAdRewardPopup; }
    void SetDisableRewardPopup(bool isDisabled);

    // While an advert plays; not stored.
    void MuteAllSounds(bool state);
    bool IsSoundMuted() const { return m_isSoundMuted; }

    void ToggleNotifications(bool isOn) { SetEnableNotifications(isOn); }
    void ForceNotificationsOn() { SetEnableNotifications(true); }

    void OnWake() override;

private:
    void OnGameInitialized();

    static constexpr float k_firstVolume = 0.7f;
    float m_musicVolume = 0, m_sfxVolume = 0;
    float m_musicBefore = k_firstVolume, m_sfxBefore = k_firstVolume;  // they were switched off
    bool m_showNotifications = false, m_invertedControls = false, m_disableAdRewardPopup = false;
    bool m_isSoundMuted = false;
};
