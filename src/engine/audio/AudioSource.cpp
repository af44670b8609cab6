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
    m_audio = &GetWorld().Service<Audio>();
    m_audio->m_sources.push_back(this);
    SetVolume(m_volume);
    if (m_playOnActivate) Play();
}

void AudioSource::OnDisable() {
    Stop();
    std::erase(m_audio->m_sources, this);
    m_audio = nullptr;
}

void AudioSource::Play() {
    if (!m_audio || !m_clip) return;
    m_delay = -1;
    if (m_main.stream && StateOf(m_main.id) != AL_PAUSED) End(m_main);  // its start is no longer in memory
    if (!m_main.id)
        m_main = Start(m_clip, m_volume, m_loop);
    else
        alSourcePlay(m_main.id);  // OpenAL resumes a paused source and restarts a playing one
}

void AudioSource::PlayDelayed(double seconds) {
    if (!m_audio) return;
    End(m_main);
    m_delay = std::max(0.0, seconds);
}

void AudioSource::PlayOneShot(const std::shared_ptr<AudioClip>& clip, float volume) {
    if (!m_audio || !clip) return;
    Voice voice = Start(clip, m_volume * std::clamp(volume, 0.0f, 1.0f), false);
    if (voice.id) m_oneShots.push_back(std::move(voice));
}

void AudioSource::Pause() {
    m_delay = -1;
    if (m_main.id) alSourcePause(m_main.id);
}

void AudioSource::Stop() {
    m_delay = -1;
    End(m_main);
    for (Voice& voice : m_oneShots) End(voice);
    m_oneShots.clear();
}

bool AudioSource::IsPlaying() const {
    return m_delay >= 0 || StateOf(m_main.id) == AL_PLAYING ||
           std::ranges::any_of(m_oneShots, [](const Voice& voice) { return StateOf(voice.id) == AL_PLAYING; });
}

void AudioSource::SetClip(std::shared_ptr<AudioClip> clip) {
    if (clip == m_clip) return;
    End(m_main);
    m_clip = std::move(clip);
}

void AudioSource::SetVolume(float volume) {
    m_volume = std::clamp(volume, 0.0f, 1.0f);
}

void AudioSource::SetLooping(bool isLooping) {
    m_loop = isLooping;
    if (m_main.stream)
        m_main.stream->SetLooping(isLooping);
    else if (m_main.id)
        alSourcei(m_main.id, AL_LOOPING, isLooping);
}

double AudioSource::Time() const {
    if (m_main.stream) return m_main.stream->Time();
    ALfloat seconds = 0;
    if (m_main.id) alGetSourcef(m_main.id, AL_SEC_OFFSET, &seconds);
    return seconds;
}

AudioSource::Voice AudioSource::Start(const std::shared_ptr<AudioClip>& clip, float volume, bool isLooping) {
    Voice voice{.id = m_audio->TakeVoice(),
                .clip = clip,
                .stream = nullptr,
                .volume = volume,
                .pitch = std::max(k_lowestPitch, m_pitch)};
    if (!voice.id) return voice;
    alSourcei(voice.id, AL_LOOPING, isLooping && clip->Buffer());
    if (clip->Buffer())
        alSourcei(voice.id, AL_BUFFER, static_cast<ALint>(clip->Buffer()));
    else
        voice.stream = std::make_shared<AudioStream>(clip, voice.id, isLooping);
    alSourcei(voice.id, AL_DIRECT_CHANNELS_SOFT, clip->IsStereo());
    Send(voice);
    alSourcePlay(voice.id);
    return voice;
}

void AudioSource::End(Voice& voice) {
    if (voice.id) m_audio->ReturnVoice(voice.id);
    voice = Voice();
}

void AudioSource::Send(Voice& voice) {
    float nearness = 1, pan = 0;
    if (m_reach > 0 && !m_audio->m_listeners.empty()) {
        const Vec3 way = GetObject().Position() - m_audio->m_listeners.front()->GetObject().Position();
        const float distance = std::hypot(way.x, way.y) / m_reach;
        nearness = std::clamp((1 - distance) / (1 - k_nearShare), 0.0f, 1.0f);
        pan = std::clamp(way.x / m_reach, -1.0f, 1.0f) * k_widestPan;
    }
    const AudioMixer::Tone& tone = m_audio->m_mixer.ToneOf(m_group);
    const float gain = voice.volume * nearness * tone.gain * (voice.clip->IsStereo() ? 1 : k_monoGain);
    if (voice.sentGain != gain) alSourcef(voice.id, AL_GAIN, voice.sentGain = gain);
    if (voice.sentPitch != voice.pitch) alSourcef(voice.id, AL_PITCH, voice.sentPitch = voice.pitch);
    if (voice.sentPan != pan) {
        voice.sentPan = pan;
        alSource3f(voice.id, AL_POSITION, std::sin(pan), 0, -std::cos(pan));
    }
    if (voice.sentTreble != tone.trebleGain) {
        voice.sentTreble = tone.trebleGain;
        alFilterf(m_audio->m_filter, AL_LOWPASS_GAINHF, tone.trebleGain);
        alSourcei(voice.id, AL_DIRECT_FILTER, static_cast<ALint>(m_audio->m_filter));
    }
}

void AudioSource::Update(double realSeconds) {
    if (m_delay >= 0 && (m_delay -= realSeconds) < 0) Play();
    if (m_main.stream) m_main.stream->Feed();
    if (StateOf(m_main.id) == AL_STOPPED) {
        End(m_main);
    } else if (m_main.id) {
        m_main.volume = m_volume;
        m_main.pitch = std::max(k_lowestPitch, m_pitch);
        Send(m_main);
    }
    for (Voice& voice : m_oneShots) {
        if (voice.stream) voice.stream->Feed();
        if (StateOf(voice.id) == AL_STOPPED)
            End(voice);
        else
            Send(voice);
    }
    std::erase_if(m_oneShots, [](const Voice& voice) { return !voice.id; });
}

void AudioListener::OnEnable() {
    GetWorld().Service<Audio>().m_listeners.push_back(this);
}

void AudioListener::OnDisable() {
    std::erase(GetWorld().Service<Audio>().m_listeners, this);
}

void AudioListener::OnPause(bool isPaused) {
    GetWorld().Service<Audio>().SetAsleep(isPaused);
}
