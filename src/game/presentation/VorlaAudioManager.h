#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "engine/audio/AudioClip.h"
#include "foundation/EventSubscriptions.h"
#include "game/presentation/SoundEvents.h"

class AudioSource;
class VorlaAudioManager;

// One sound of the game by its id. Its clip is loaded when it is first wanted.
class AudioResource {
public:
    std::string m_soundID;       // a member of SoundClipNames, MusicClipNames or AmbientClipNames
    std::string m_resourceName;  // the clip's
    bool m_prewarm = false;      // load it at the start
    int m_channel = 0;           // of one-shots
    float m_volume = 1, m_pitch = 1;
    FIELDS(m_soundID, m_resourceName, m_prewarm, m_channel, m_volume, m_pitch)

    using OnReady = std::function<void(const std::shared_ptr<AudioClip>& clip, int index)>;

    void Init(VorlaAudioManager& manager);
    void Load();                               // once; a clip that can't be had stays silent until Unload
    const std::shared_ptr<AudioClip>& Clip();  // none while it loads
    void NotifyWhenReady(OnReady callback, int index = 0);
    void Unload();

private:
    void OnResourceLoaded(std::shared_ptr<AudioClip> clip);

    std::shared_ptr<AudioClip> m_audioClip;
    bool m_isLoaded = false;  // or on the way
    std::vector<std::pair<OnReady, int>> m_waiting;
    VorlaAudioManager* m_audioManager = nullptr;
};

// A fixed number of voices for one-shots: the audio sources on its object and below.
class AudioChannel : public Component {
public:
    // What a sound does when every voice is busy: stay silent, or take one.
    MEMBER_ENUM(ChannelOverflowHandling, None, KillOldest, KillYoungest)
    ChannelOverflowHandling m_overflowHandling = ChannelOverflowHandling::KillOldest;
    FIELDS_AFTER(Component, m_overflowHandling)

    void PlayOneShotSound(AudioResource& resource, float volume, float pitch);
    int FindFreeSlot() const;  // -1: none
    void StopAllSounds();

    void OnStart() override;

private:
    struct Slot {
        Ref<AudioSource> source;
        double startTime = 0;   // real
        bool isLocked = false;  // its clip is still being loaded
    };
    void PlayAt(AudioResource& resource, int index, float volume, float pitch);
    void DelayedPlayCallback(const std::shared_ptr<AudioClip>& clip, int index);

    std::vector<Slot> m_slots;
};

// Plays music, one place's ambience and one-shots for everybody who asks on the bus:
//
//   EventRouter::Global().RouteEvent(VorlaAudioEventCode::PlayOneShotSound, SoundClipNames::CoinPickup);
//   … PlayOneShotSound, ValueList{SoundClipNames::CoinPickup, 0.5f, 1.2f}    volume, pitch
//   … PlayAmbient, AmbientClipNames::AtmosphereBeach
//
// The template "AudioManager" holds the tables. Trucks and obstacles have sources of their own.
class VorlaAudioManager : public EventSubscriber {
public:
    struct AudioManagerSettings {
        Ref<AudioSource> m_musicSource, m_ambientSource;
        std::vector<Ref<AudioChannel>> m_soundChannels;
        float m_musicCrossfadeTime = 1;  // s for each half
        MusicClipNames m_autoPlayMusic = MusicClipNames::None;
        FIELDS(m_musicSource, m_ambientSource, m_soundChannels, m_musicCrossfadeTime, m_autoPlayMusic)
    };
    std::vector<AudioResource> m_musicClips, m_ambientClips, m_soundClips;
    AudioManagerSettings m_settings;
    FIELDS_AFTER(Component, m_musicClips, m_ambientClips, m_soundClips, m_settings)

    struct AudioEventParams {
        std::string m_id;
        float m_volume = 1, m_pitch = 1;
    };
    static AudioEventParams GetAudioEventParams(const Value& parameter);

    void OnStart() override;
    void OnFrame() override;

protected:
    void Subscribe() override;

private:
    using Table = std::unordered_map<std::string, AudioResource*>;
    Routine StartMusic();
    void PlayOneShotSound(const Value& parameter);
    void PlayMusic(const Value& parameter);
    void StopMusic(const Value& parameter);
    void SetSFXVolume(const Value& parameter);
    void SetMusicVolume(const Value& parameter);
    void PlayAmbient(const Value& parameter);
    void StopAmbient();
    void FadeMusicOut(std::shared_ptr<AudioClip> next);
    void SetMixerVolume(const char* name, float decibels);  // and remembers both volumes
    static AudioResource* FindResource(const Table& table, const std::string& id, const std::string& warning);

    Table m_musicDict, m_ambientDict, m_soundDict;
    float m_sfxVolume = 1, m_musicVolume = 1;

    std::shared_ptr<AudioClip> m_nextMusicClip;
    float m_nextMusicClipVolume = 1, m_nextMusicClipPitch = 1;
    double m_musicFadeStart = 0;  // game time, so that a pause holds the fade
    float m_musicFadeStartVolume = 1;
    bool m_musicFadingOut = false, m_musicFadingIn = false;
};
