#pragma once

#include <memory>

#include "engine/audio/AudioClip.h"
#include "foundation/EventSubscriptions.h"
#include "game/presentation/Entries.h"
#include "game/presentation/SoundEvents.h"

class AudioListener;
class AudioSource;

// Small sound components for scenes and templates. They hear AudioEventCode on
// the bus and play sources of their own; VorlaAudioManager plays everything else.

// Gifts, results and the rev of the garage.
class FrontEndAudio : public EventSubscriber {
public:
    Ref<AudioSource> collectGift, collectGiftStart, collectCoins, collectTruck, raceWon, raceLost, engineRev;
    FIELDS_AFTER(Component, collectGift, collectGiftStart, collectCoins, collectTruck, raceWon, raceLost, engineRev)

protected:
    void Subscribe() override;

private:
    void RevEngine();
    float m_nextRevPitch = 1;
    double m_lastRev = 0;  // real time
};

class InGameAudio : public EventSubscriber {
public:
    Ref<AudioSource> m_fuelPickup, m_bombTimer, m_runOutOfFuel, m_successStunt, m_successWheelie, m_successBigAir,
        m_hawkCry;
    FIELDS_AFTER(Component, m_fuelPickup, m_bombTimer, m_runOutOfFuel, m_successStunt, m_successWheelie,
                 m_successBigAir, m_hawkCry)

protected:
    void Subscribe() override;
};

// A loop that swells while its event keeps coming, and ebbs away after. The
// event brings how far off it was, squared: farther ones add less.
class AudioLoop : public EventSubscriber {
public:
    AudioEventCode m_eventCode = AudioEventCode::None;
    float m_fadeRate = 1;  // of the volume, a second
    float m_gain = 100;
    float m_volumeOverflow = 0;  // how far it may swell beyond what is heard, to last longer
    FIELDS_AFTER(Component, m_eventCode, m_fadeRate, m_gain, m_volumeOverflow)

    void OnStart() override;
    void OnFrame() override;

private:
    void Swell(const Value& parameter);
    Ref<AudioSource> m_source;
    float m_maxVolume = 1, m_targetVolume = 0;
};

// On the source of the music: quietens it while something else matters, and
// lets it return softly when the phone comes back.
class StreamedMusicFixer : public EventSubscriber {
public:
    void OnStart() override;
    void OnFrame() override;
    void OnPause(bool isPaused) override;

protected:
    void Subscribe() override;

private:
    static constexpr float k_deadTime = 0.5f, k_fadeTime = 0.5f;  // s
    static constexpr float k_defaultDuckRate = 2;                 // of the volume, a second
    void SetMultiplier(const Value& parameter);

    Ref<AudioSource> m_source;
    float m_volume = 1, m_volumeMultiplier = 1, m_duckRate = k_defaultDuckRate;
    bool m_isFadingIn = false;
    double m_fadeStart = 0;  // real time
};

class AudioFadeIn : public Component {
public:
    float m_fadeTime = 1, m_deadTime = 1;  // s
    FIELDS_AFTER(Component, m_fadeTime, m_deadTime)

    void OnWake() override;
    void OnEnable() override;
    void OnFrame() override;

private:
    Ref<AudioSource> m_source;
    float m_maxVolume = 1;
    double m_startTime = 0;  // real time
    bool m_isFadingIn = false, m_firstFrame = false;
};

// Plays when something enters its trigger.
class AudioTrigger2D : public Component {
public:
    bool m_triggeredOnlyByTrucks = false;
    float m_triggerDeltaTime = 0;  // s before it plays again, for each truck on its own
    FIELDS_AFTER(Component, m_triggeredOnlyByTrucks, m_triggerDeltaTime)
    void OnTrigger(const Trigger& trigger) override;

private:
    Entries m_entries;
    double m_nextTrigger = 0, m_nextPlayerTrigger = 0, m_nextOpponentTrigger = 0;  // game time
};

// One hit at a time, whatever is hit: wheels that shiver on a row of cars would make a roar.
class ImpactAudio : public Component {
public:
    float m_threshold = 0;  // m/s that make no sound yet
    float m_volumeScale = 1;
    std::shared_ptr<AudioClip> m_clip;
    FIELDS_AFTER(Component, m_threshold, m_volumeScale, m_clip)
    void OnContact(const Contact& contact) override;

private:
    Entries m_entries;
};

// Listens where no camera does, or the game would be silent between two cameras.
class EmergencyAudioListener : public Component {
public:
    void OnFrame() override;

private:
    Ref<AudioListener> m_listener;
};

// For animations, which can call a method by name.
class AnimAudioEventRouter : public Component {
public:
    METHODS(RouteAudioEvent)
    void RouteAudioEvent(int eventCode);  // an AudioEventCode's number
};
