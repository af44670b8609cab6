#pragma once

#include <memory>
#include <vector>

#include "engine/audio/AudioClip.h"
#include "engine/audio/AudioMixer.h"
#include "engine/scene/Component.h"

class Audio;
class AudioStream;

// Plays one clip, which can be paused and changed while it plays, and any
// number of one-shots over each other. Disabling it stops them all.
//
//   <AudioSource clip="BoulderRoll" loop="true" volume="0" reach="40"/>
class AudioSource : public Component {
public:
    void Play();                       // resumes after a pause, starts again when it plays already
    void PlayDelayed(double seconds);  // of real time; it counts as playing from now on
    void PlayOneShot(const std::shared_ptr<AudioClip>& clip, float volume = 1);  // with the pitch and volume of now
    void Pause();                                                                // the clip; one-shots ring out
    void Stop();
    bool IsPlaying() const;  // one-shots count, a paused clip doesn't
    float Nearness() const;  // what its distance leaves of its volume: 1 is all

    const std::shared_ptr<AudioClip>& Clip() const { return m_clip; }
    void SetClip(std::shared_ptr<AudioClip> clip);  // another one stops the old, and will start at 0
    float Volume() const { return m_volume; }
    void SetVolume(float volume);  // held to 0..1
    float Pitch() const { return m_pitch; }
    void SetPitch(float pitch) { m_pitch = pitch; }
    bool IsLooping() const { return m_loop; }
    void SetLooping(bool isLooping);
    double Time() const { return m_main.time; }  // s into the clip

    void OnEnable() override;
    void OnDisable() override;

    std::shared_ptr<AudioClip> m_clip;
    float m_volume = 1;
    float m_pitch = 1;
    bool m_loop = false;
    bool m_playOnActivate = false;
    AudioGroup m_group = AudioGroup::World;
    // World units from the listener, in the plane of the track, at which nothing
    // is left of it. 0: heard alike from everywhere.
    float m_reach = 0;
    FIELDS_AFTER(Component, m_clip, m_volume, m_pitch, m_loop, m_playOnActivate, m_group, m_reach)

private:
    friend class Audio;
    // A clip on its way. It keeps its own time, so that it ends on time unheard
    // as well, and only while it can be heard one of OpenAL's sources plays it.
    struct Voice {
        std::shared_ptr<AudioClip> clip;  // none: nothing plays
        double time = 0;                  // s into the clip
        float volume = 1, pitch = 1;
        bool isLooping = false, isPaused = false;

        unsigned id = 0;                      // OpenAL's source; 0 while nobody hears it
        std::shared_ptr<AudioStream> stream;  // of a long clip
        float sentGain = -1, sentTreble = -1, sentPan = -2, sentPitch = -1;
    };

    Vec2 WayFromEars() const;
    Voice Start(const std::shared_ptr<AudioClip>& clip, float volume, bool isLooping);
    void End(Voice& voice);
    void Send(Voice& voice);  // what changed since the last frame
    bool TakeSource(Voice& voice);
    void ReturnSource(Voice& voice);
    void Advance(Voice& voice, double realSeconds);
    void Update(double realSeconds);

    Audio* m_audio = nullptr;
    Voice m_main;
    std::vector<Voice> m_oneShots;
    double m_delay = -1;  // s until it plays; below 0: none
};

// Ears. Without an enabled one the game is silent.
class AudioListener : public Component {
public:
    void OnEnable() override;
    void OnDisable() override;
    void OnPause(bool isPaused) override;
};
