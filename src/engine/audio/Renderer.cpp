/*
 * Sets up an OpenAL loopback device, which mixes only when asked, and lets an SDL sound card ask
 * for it. Start makes the device and its context once; OpenCard opens the card, calls Start and
 * only then lets the card run, whose callback fetches frames through Render. Closing the card
 * leaves the context alone, so buffers and sources outlive a change of cards.
 */
#include "engine/audio/Renderer.h"

#define AL_ALEXT_PROTOTYPES
#include <AL/al.h>
#include <AL/alc.h>
#include <AL/alext.h>
#include <AL/efx.h>
#include <SDL.h>

#include <string>

#include "engine/base/Log.h"

AudioRenderer& AudioRenderer::Get() {
    static AudioRenderer renderer;
    return renderer;
}

void AudioRenderer::Start() {
    // Any thread may come first; the others wait here until the context is made.
    std::call_once(m_start, [this] {
        m_device = alcLoopbackOpenDeviceSOFT(nullptr);
        // clang-format off
        const ALCint settings[] = {ALC_FORMAT_CHANNELS_SOFT, ALC_STEREO_SOFT,
                                   ALC_FORMAT_TYPE_SOFT, ALC_FLOAT_SOFT,
                                   ALC_FREQUENCY, k_rate,
                                   ALC_HRTF_SOFT, ALC_FALSE,
                                   ALC_MAX_AUXILIARY_SENDS, 0,  // echoes, which we don't use, take memory for each voice
                                   ALC_OUTPUT_LIMITER_SOFT, ALC_FALSE,  // costs as much as ten sounds; the mixer leaves room instead
                                   0};
        // clang-format on
        m_context = alcCreateContext(m_device, settings);
        if (!alcMakeContextCurrent(m_context)) LogError("OpenAL can't mix; the game stays silent");
        m_isStarted = true;
    });
}

AudioRenderer::~AudioRenderer() {
    // The card goes first, because its thread renders from the device that is closed below.
    CloseCard();
    if (!m_isStarted) return;
    alcMakeContextCurrent(nullptr);
    alcDestroyContext(m_context);
    alcCloseDevice(m_device);
}

void AudioRenderer::Render(float* samples, int frames) { alcRenderSamplesSOFT(m_device, samples, frames); }

bool AudioRenderer::OpenCard() {
    CloseCard();
    if (!SDL_WasInit(SDL_INIT_AUDIO) && SDL_InitSubSystem(SDL_INIT_AUDIO) != 0) {
        LogWarning(std::string("No sound card: ") + SDL_GetError());
        return false;
    }
    // With the dummy driver m_card stays 0, so OpenCard returns false without a warning.
    if (std::string_view(SDL_GetCurrentAudioDriver()) != "dummy") {  // it would only burn time
        SDL_AudioSpec wanted{};
        wanted.freq = k_rate;
        wanted.format = AUDIO_F32SYS;
        wanted.channels = 2;
        wanted.samples = 1024;  // 21 ms: any less and a busy phone stutters
        wanted.userdata = this;
        wanted.callback = [](void* renderer, Uint8* bytes, int size) {
            constexpr int k_frameSize = 2 * sizeof(float);
            // SDL counts in bytes: 8192 of them are 1024 frames of two 4-byte floats.
            static_cast<AudioRenderer*>(renderer)->Render(reinterpret_cast<float*>(bytes), size / k_frameSize);
        };
        // The last 0 allows no changes to the format, so SDL converts for the card where it must,
        // and the callback can count on stereo floats at k_rate.
        m_card = SDL_OpenAudioDevice(nullptr, 0, &wanted, nullptr, 0);
        if (!m_card) LogWarning(std::string("No sound card: ") + SDL_GetError());
    }
    if (m_card) {
        // SDL opens a card paused. Start has to come before the card runs, or the callback would
        // render from a device that doesn't exist yet.
        Start();
        SDL_PauseAudioDevice(m_card, 0);
    }
    return m_card != 0;
}

void AudioRenderer::CloseCard() {
    if (m_card) SDL_CloseAudioDevice(m_card);
    m_card = 0;
}

bool AudioRenderer::HasLostCard() const { return m_card && SDL_GetAudioDeviceStatus(m_card) == SDL_AUDIO_STOPPED; }

void AudioRenderer::PauseCard(bool isPaused) {
    if (m_card) SDL_PauseAudioDevice(m_card, isPaused);
}

int AudioRenderer::CountCards() const { return SDL_WasInit(SDL_INIT_AUDIO) ? SDL_GetNumAudioDevices(0) : 0; }
