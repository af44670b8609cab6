/*
 * Keeps the time, pitch and volume of each sound itself and borrows one of OpenAL's sources only
 * while the sound can be heard. Update runs the main voice and the one-shots through Advance,
 * which wraps or ends them; Send then works out gain and pan from the first listener and the
 * mixer, and takes or returns a source as needed. Each voice remembers what it sent last, so only
 * changes reach OpenAL. m_audio is set between OnEnable and OnDisable, and nothing can start
 * outside of that.
 */
#include "engine/audio/AudioSource.h"

#define AL_ALEXT_PROTOTYPES
#include <AL/al.h>
#include <AL/alext.h>
#include <AL/efx.h>

#include <algorithm>
#include <cmath>

#include "engine/audio/Audio.h"
#include "engine/audio/AudioStream.h"
#include "engine/scene/World.h"

COMPONENT(AudioSource)
COMPONENT(AudioListener)

namespace {

// No source counts as stopped, so an unheard voice ends as soon as its own time is up.
int StateOf(unsigned voice) {
    ALint state = AL_STOPPED;
    if (voice) alGetSourcei(voice, AL_SOURCE_STATE, &state);
    return state;
}

// Within this share of its reach a source is at full volume.
constexpr float k_nearShare = 0.25f;
constexpr float k_lowestPitch = 0.01f;         // OpenAL can't stand still or play backwards
constexpr float k_widestPan = 30 * k_radians;  // at 60 the other ear hears nothing, which is odd with headphones
// OpenAL shares a mono sound out between the sides and loses this on the way;
// stereo ones pass as they are.
constexpr float k_monoGain = 1.187f;

}  // namespace

void AudioSource::OnEnable() {
    // This comes first, because Play does nothing without m_audio.
    m_audio = &GetWorld().Service<Audio>();
    m_audio->m_sources.push_back(this);
    SetVolume(m_volume);
    if (m_playOnActivate) Play();
}

void AudioSource::OnDisable() {
    // Stop needs m_audio to give sources back, so it runs before the pointer is cleared.
    Stop();
    std::erase(m_audio->m_sources, this);
    m_audio = nullptr;
}

void AudioSource::Play() {
    if (!m_audio || !m_clip) return;
    m_delay = -1;
    // A paused voice kept its clip and time, so Send alone picks it up where it stopped. Stop and
    // SetClip to another clip reset the voice, so after them Play starts from 0.
    if (m_main.isPaused) {
        m_main.isPaused = false;
        return Send(m_main);
    }
    End(m_main);
    m_main = Start(m_clip, m_volume, m_loop);
}

void AudioSource::PlayDelayed(double seconds) {
    if (!m_audio) return;
    End(m_main);
    m_delay = std::max(0.0, seconds);
}

void AudioSource::PlayOneShot(const std::shared_ptr<AudioClip>& clip, float volume) {
    if (!m_audio || !clip) return;
    // The product is fixed here: a one-shot at 0.5 from a source at 0.5 stays at 0.25, whatever
    // SetVolume does later.
    m_oneShots.push_back(Start(clip, m_volume * std::clamp(volume, 0.0f, 1.0f), false));
}

void AudioSource::Pause() {
    m_delay = -1;
    if (!m_main.clip) return;
    m_main.isPaused = true;
    ReturnSource(m_main);
}

void AudioSource::Stop() {
    m_delay = -1;
    End(m_main);
    for (Voice& voice : m_oneShots) End(voice);
    m_oneShots.clear();
}

bool AudioSource::IsPlaying() const { return m_delay >= 0 || (m_main.clip && !m_main.isPaused) || !m_oneShots.empty(); }

void AudioSource::SetClip(std::shared_ptr<AudioClip> clip) {
    if (clip == m_clip) return;
    End(m_main);
    m_clip = std::move(clip);
}

void AudioSource::SetVolume(float volume) { m_volume = std::clamp(volume, 0.0f, 1.0f); }

void AudioSource::SetLooping(bool isLooping) {
    m_loop = m_main.isLooping = isLooping;
    if (m_main.stream)
        m_main.stream->SetLooping(isLooping);
    else if (m_main.id)
        alSourcei(m_main.id, AL_LOOPING, isLooping);
}

AudioSource::Voice AudioSource::Start(const std::shared_ptr<AudioClip>& clip, float volume, bool isLooping) {
    Voice voice;
    voice.clip = clip;
    voice.volume = volume;
    voice.pitch = std::max(k_lowestPitch, m_pitch);
    voice.isLooping = isLooping;
    Send(voice);
    return voice;
}

void AudioSource::End(Voice& voice) {
    ReturnSource(voice);
    voice = Voice();
}

Vec2 AudioSource::WayFromEars() const {
    if (!m_audio || m_audio->m_listeners.empty()) return Vec2(0);
    return Vec2(GetObject().Position() - m_audio->m_listeners.front()->GetObject().Position());
}

float AudioSource::Nearness() const {
    if (!m_audio || m_audio->m_listeners.empty()) return 0;
    if (m_reach <= 0) return 1;
    const Vec2 way = WayFromEars();
    // With a reach of 40, a distance of 10 gives 0.75 / 0.75 = 1, 25 gives 0.375 / 0.75 = 0.5, and
    // 40 or more gives 0.
    return std::clamp((1 - std::hypot(way.x, way.y) / m_reach) / (1 - k_nearShare), 0.0f, 1.0f);
}

void AudioSource::Send(Voice& voice) {
    // Half the reach to the right gives 15 degrees. Without a reach there is nothing to divide by,
    // and the sound stays in the middle.
    const float pan = m_reach > 0 ? std::clamp(WayFromEars().x / m_reach, -1.0f, 1.0f) * k_widestPan : 0;
    const AudioMixer::Tone& tone = m_audio->m_mixer.ToneOf(m_group);
    const float gain = voice.volume * Nearness() * tone.gain * (voice.clip->IsStereo() ? 1 : k_monoGain);

    // One frame fades to silence before the source stops, or that would click.
    const bool canBeHeard = m_audio->IsHeard() && (gain > 0 || voice.sentGain > 0);
    // Clip and time stay in the voice, so a later Send can take a source again and go on from the
    // right place.
    if (!canBeHeard) return ReturnSource(voice);
    const bool isNew = !voice.id;
    if (isNew && !TakeSource(voice)) return;
    if (voice.sentGain != gain) alSourcef(voice.id, AL_GAIN, voice.sentGain = gain);
    if (voice.sentPitch != voice.pitch) alSourcef(voice.id, AL_PITCH, voice.sentPitch = voice.pitch);
    if (voice.sentPan != pan) {
        voice.sentPan = pan;
        // The point lies on a circle of radius 1, so panning changes the direction but not the
        // distance.
        alSource3f(voice.id, AL_POSITION, std::sin(pan), 0, -std::cos(pan));
    }
    if (voice.sentTreble != tone.trebleGain) {
        voice.sentTreble = tone.trebleGain;
        alFilterf(m_audio->m_filter, AL_LOWPASS_GAINHF, tone.trebleGain);
        // OpenAL copies the filter's settings when it is attached, so one filter serves all
        // voices, but has to be attached anew after each change.
        alSourcei(voice.id, AL_DIRECT_FILTER, static_cast<ALint>(m_audio->m_filter));
    }
    // Playing comes last, so that the first samples already have their gain, pitch, pan and
    // filter.
    if (isNew) alSourcePlay(voice.id);
}

// False when all are in use; the sound then joins in as soon as one is free.
bool AudioSource::TakeSource(Voice& voice) {
    voice.id = m_audio->TakeVoice();
    if (!voice.id) return false;
    AudioClip& clip = *voice.clip;
    // A streamed clip loops by rewinding its file. If OpenAL looped the queue, its buffers would
    // never count as processed and Feed would get none back.
    alSourcei(voice.id, AL_LOOPING, voice.isLooping && !clip.IsStreamed());
    alSourcei(voice.id, AL_DIRECT_CHANNELS_SOFT, clip.IsStereo());
    if (clip.IsStreamed()) {
        voice.stream = std::make_shared<AudioStream>(voice.clip, voice.id, voice.isLooping, voice.time);
    } else {
        alSourcei(voice.id, AL_BUFFER, static_cast<ALint>(clip.Buffer()));
        // The voice's own time sets the start: 1.5 s at 44100 samples a second is sample 66150.
        alSourcei(voice.id, AL_SAMPLE_OFFSET, static_cast<ALint>(voice.time * clip.Rate()));
    }
    return true;
}

void AudioSource::ReturnSource(Voice& voice) {
    if (!voice.id) return;
    // The voice goes back before the stream is dropped, because the stream's destructor deletes
    // buffers that the voice must have let go of.
    m_audio->ReturnVoice(voice.id);
    voice.id = 0;
    voice.stream = nullptr;
    // No real gain, treble, pitch or pan has these values, so the next source is sent all four.
    voice.sentGain = voice.sentTreble = voice.sentPitch = -1;
    voice.sentPan = -2;
}

void AudioSource::Advance(Voice& voice, double realSeconds) {
    if (!voice.clip || voice.isPaused) return;
    const double length = voice.clip->Length();
    if (voice.time >= length) {
        if (voice.isLooping)
            voice.time = std::fmod(voice.time, length);
        else if (StateOf(voice.id) != AL_PLAYING)  // a sound card is late by what it holds in store
            return End(voice);
    }
    if (voice.stream) voice.stream->Feed();
    Send(voice);
    // Time moves on after Send, so a source taken in this call starts where the voice stood. At
    // pitch 2 a clip is through in half its length.
    voice.time += realSeconds * voice.pitch;
}

void AudioSource::Update(double realSeconds) {
    // A delay of 0 also waits for an Update. The countdown leaves m_delay below 0, which means
    // none, so it fires once.
    if (m_delay >= 0 && (m_delay -= realSeconds) < 0) Play();
    m_main.volume = m_volume;
    m_main.pitch = std::max(k_lowestPitch, m_pitch);
    Advance(m_main, realSeconds);
    for (Voice& voice : m_oneShots) Advance(voice, realSeconds);
    // Advance only empties a finished voice; removing it inside the loop would upset the
    // iteration.
    std::erase_if(m_oneShots, [](const Voice& voice) { return !voice.clip; });
}

void AudioListener::OnEnable() { GetWorld().Service<Audio>().m_listeners.push_back(this); }

void AudioListener::OnDisable() { std::erase(GetWorld().Service<Audio>().m_listeners, this); }

void AudioListener::OnPause(bool isPaused) { GetWorld().Service<Audio>().SetAsleep(isPaused); }
