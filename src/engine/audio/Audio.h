#pragma once

#include <memory>
#include <vector>

#include "engine/audio/AudioMixer.h"
#include "engine/base/Ref.h"

class AudioListener;
class AudioSource;
class World;

// Everything that can be heard: `world.Service<Audio>()`. Sources and listeners
// find it themselves; others come here for the mixer.
//
// Sounds run on real time: they go on while the game stands at time scale 0.
class Audio {
public:
    explicit Audio(World& world);
    ~Audio();
    Audio(const Audio&) = delete;
    Audio& operator=(const Audio&) = delete;

    AudioMixer& Mixer() { return m_mixer; }

    // Without a sound card nothing is mixed, for nobody would hear it: sounds
    // only keep their time. Who wants to know what a frame sounds like says so
    // before, and finds left, right, left …, 48,000 pairs a second.
    void ListenIn();
    const std::vector<float>& Heard() const { return m_heard; }  // empty while a sound card plays

    // A phone in a pocket is silent, whatever plays.
    void SetAsleep(bool isAsleep);

private:
    friend class AudioListener;
    friend class AudioSource;

    bool IsHeard() const;
    unsigned TakeVoice();  // an OpenAL source; 0 when all are in use
    void ReturnVoice(unsigned voice);
    void Update();
    void Listen(double seconds);
    void WatchCard();

    World& m_world;
    AudioMixer m_mixer;
    std::vector<AudioSource*> m_sources;      // the enabled ones
    std::vector<AudioListener*> m_listeners;  // likewise; the first is the one that hears
    std::vector<unsigned> m_freeVoices, m_allVoices;
    unsigned m_filter = 0;
    std::vector<float> m_heard;
    double m_owedSeconds = 0;  // of sound still owed to the clock, less than a sample
    int m_cardsWhenLost = -1;  // -1: none was lost
    bool m_isAsleep = false, m_isListenedTo = false;
};
