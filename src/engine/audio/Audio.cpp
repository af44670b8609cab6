/*
 * Runs the sound of one world once a frame: first the mixer, then the enabled sources, then the
 * check on the sound card, and last the samples for a listener without a card. Sources borrow
 * OpenAL voices from a pool that grows on demand up to a fixed number and is only freed with the
 * world's Audio. The card is opened and closed through the renderer that all worlds share.
 */
#include "engine/audio/Audio.h"

#define AL_ALEXT_PROTOTYPES
#include <AL/al.h>
#include <AL/alext.h>
#include <AL/efx.h>

#include <algorithm>

#include "engine/audio/AudioSource.h"
#include "engine/audio/Renderer.h"
#include "engine/base/Log.h"
#include "engine/scene/World.h"

namespace {

// More than one ever hears at once; the rest of OpenAL's 256 are for other worlds' leftovers.
constexpr size_t k_mostVoices = 192;

}  // namespace

Audio::Audio(World& world) : m_world(world) {
    AudioRenderer::Get().OpenCard();
    // After everything has moved and before anything is drawn.
    world.OnPhase(Phase::Late, 1000, [this] { Update(); });
}

Audio::~Audio() {
    AudioRenderer::Get().CloseCard();
    if (m_allVoices.empty()) return;
    alDeleteSources(static_cast<ALsizei>(m_allVoices.size()), m_allVoices.data());
    alDeleteFilters(1, &m_filter);
}

void Audio::ListenIn() {
    m_isListenedTo = true;
    AudioRenderer::Get().Start();
}

bool Audio::IsHeard() const { return m_isListenedTo || AudioRenderer::Get().HasCard(); }

// Returned voices go first, and new ones are made only when none is free. They share one low-pass
// filter, made before the first voice.
unsigned Audio::TakeVoice() {
    if (!m_freeVoices.empty()) {
        const unsigned voice = m_freeVoices.back();
        m_freeVoices.pop_back();
        return voice;
    }
    if (m_allVoices.size() == k_mostVoices) return 0;
    if (!m_filter) {
        alGenFilters(1, &m_filter);
        alFilteri(m_filter, AL_FILTER_TYPE, AL_FILTER_LOWPASS);
    }
    unsigned voice = 0;
    alGenSources(1, &voice);
    if (!voice) return 0;
    alSourcei(voice, AL_SOURCE_RELATIVE, AL_TRUE);
    alSourcef(voice, AL_ROLLOFF_FACTOR, 0);  // distance is ours: the camera's own must not count
    m_allVoices.push_back(voice);
    return voice;
}

void Audio::ReturnVoice(unsigned voice) {
    // OpenAL refuses to change the buffer of a playing source, so it stops first. Letting go of
    // the buffer matters too, for one still attached can't be deleted.
    alSourceStop(voice);
    alSourcei(voice, AL_BUFFER, 0);
    m_freeVoices.push_back(voice);
}

void Audio::Update() {
    const double seconds = m_world.Time().realDelta;
    m_mixer.Update(seconds);
    for (size_t i = 0; i < m_sources.size(); ++i) m_sources[i]->Update(seconds);
    WatchCard();
    Listen(seconds);
}

void Audio::WatchCard() {
    AudioRenderer& renderer = AudioRenderer::Get();
    if (renderer.HasLostCard()) {
        LogError("The sound card is gone; the game goes on without");
        renderer.CloseCard();
        m_cardsWhenLost = renderer.CountCards();
    } else if (m_cardsWhenLost >= 0) {
        const int cards = renderer.CountCards();
        const bool isNewOne = cards > m_cardsWhenLost;
        // Say one card is left after the loss: when the count rises to 2, opening is tried. If
        // that fails, 2 is the new mark, so it isn't tried again each frame.
        m_cardsWhenLost = isNewOne && renderer.OpenCard() ? -1 : cards;
    }
}

void Audio::Listen(double seconds) {
    m_heard.clear();
    if (!m_isListenedTo || AudioRenderer::Get().HasCard() || m_isAsleep) return;
    m_owedSeconds += seconds;
    // Only whole samples can be rendered. At 48,000 a second, 0.0101 s are 484.8, so 484 are made
    // and the rest is carried into the next frame.
    const int frames = static_cast<int>(m_owedSeconds * AudioRenderer::k_rate);
    m_owedSeconds -= static_cast<double>(frames) / AudioRenderer::k_rate;
    m_heard.resize(static_cast<size_t>(frames) * 2);
    if (frames > 0) AudioRenderer::Get().Render(m_heard.data(), frames);
}

void Audio::SetAsleep(bool isAsleep) {
    // The flag stops Listen, where no time is owed meanwhile, so waking brings no burst of late
    // sound.
    m_isAsleep = isAsleep;
    AudioRenderer::Get().PauseCard(isAsleep);
}
