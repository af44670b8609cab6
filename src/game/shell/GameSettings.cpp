/*
 * Holds the player's options in memory and passes every change on to the mixer or the preferences.
 * On waking it silences the mixer; when the game reports itself initialised, the stored values are
 * read and sent through the same setters the options screen uses. Loudness is kept as 0 to 1 and
 * turned into decibels by the curves.
 */
#include "game/shell/GameSettings.h"

#include "engine/audio/Audio.h"
#include "foundation/EventCodes.h"
#include "foundation/EventSubscriptions.h"
#include "game/shell/AnalyticsCollector.h"
#include "platform/prefs/EnginePrefs.h"
#include "platform/prefs/VorlaPlayerPrefs.h"

COMPONENT(GameSettings)

namespace {

// Keys of the preferences, the first two also parameters of the mixer.
constexpr const char* k_musicVol = "MusicVolume";
constexpr const char* k_sfxVol = "SfxVolume";
constexpr const char* k_showNotifications = "ShowNotifications";
constexpr const char* k_invertedControls = "InvertControls";
constexpr const char* k_disableRewardPopup = "DisableRewardPopup";

void SetMixer(const char* parameter, float decibels) {
    World::Current().Service<Audio>().Mixer().SetParameter(parameter, decibels);
}

// Zero is full silence whatever the curve says at its lower end.
float Decibels(const Curve& curve, float volume) { return volume == 0 ? AudioMixer::k_silence : curve.At(volume); }

}  // namespace

void GameSettings::OnWake() {
    SubscribeTo(*this, BootCodes::BOOT_GameInitialized, [this] { OnGameInitialized(); });
    SetMixer(k_musicVol, AudioMixer::k_silence);
    SetMixer(k_sfxVol, AudioMixer::k_silence);
}

void GameSettings::OnGameInitialized() {
    const EnginePrefs& prefs = EnginePrefs::Get();
    // The setter writes back what was read, so on a first run the default of 0.7 is stored here.
    SetMusicVolume(prefs.GetFloat(k_musicVol, k_firstVolume));
    SetSfxVolume(prefs.GetFloat(k_sfxVol, k_firstVolume));
    SetEnableNotifications(VorlaPlayerPrefs::GetBool(k_showNotifications, true));
    // Also reports to AnalyticsCollector, which must exist by now.
    SetInvertedControls(prefs.GetInt(k_invertedControls) != 0);
    SetDisableRewardPopup(VorlaPlayerPrefs::GetInt(k_disableRewardPopup) != 0);
}

void GameSettings::SetMusicVolume(float volume) {
    SetMixer(k_musicVol, Decibels(m_musicVolumeCurve, volume));
    m_musicVolume = volume;
    EnginePrefs::Get().SetFloat(k_musicVol, volume);
}

void GameSettings::SetSfxVolume(float volume) {
    SetMixer(k_sfxVol, Decibels(m_sfxVolumeCurve, volume));
    m_sfxVolume = volume;
    EnginePrefs::Get().SetFloat(k_sfxVol, volume);
}

void GameSettings::SwitchMusic(bool isOn) {
    // Switched off at 0.5, it comes back at 0.5. The remembered loudness isn't stored, so after a
    // restart it is the default again.
    if (!isOn) m_musicBefore = m_musicVolume;
    SetMusicVolume(isOn ? m_musicBefore : 0);
}

void GameSettings::SwitchSfx(bool isOn) {
    if (!isOn) m_sfxBefore = m_sfxVolume;
    SetSfxVolume(isOn ? m_sfxBefore : 0);
}

void GameSettings::SetEnableNotifications(bool areEnabled) {
    m_showNotifications = areEnabled;
    VorlaPlayerPrefs::SetBool(k_showNotifications, areEnabled);
}

void GameSettings::SetInvertedControls(bool areInverted) {
    m_invertedControls = areInverted;
    AnalyticsCollector::Get()->ControlsInverted(areInverted);
    EnginePrefs::Get().SetInt(k_invertedControls, areInverted);
}

void GameSettings::SetDisableRewardPopup(bool isDisabled) {
    m_disableAdRewardPopup = isDisabled;
    VorlaPlayerPrefs::SetInt(k_disableRewardPopup, isDisabled);
}

void GameSettings::MuteAllSounds(bool state) {
    // Touches the mixer alone: m_musicVolume and the preferences keep the player's choice, from
    // which the level is worked out afterwards.
    SetMixer(k_musicVol, state ? AudioMixer::k_silence : m_musicVolumeCurve.At(m_musicVolume));
    SetMixer(k_sfxVol, state ? AudioMixer::k_silence : m_sfxVolumeCurve.At(m_sfxVolume));
    m_isSoundMuted = state;
}
