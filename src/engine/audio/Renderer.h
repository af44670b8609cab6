#pragma once

#include <atomic>
#include <cstdint>
#include <mutex>

struct ALCdevice_struct;
struct ALCcontext_struct;

// OpenAL mixes into memory, never to a sound card itself. A sound card, where
// there is one, fetches from here on a thread of its own; when it is unplugged,
// another can take over, and nothing has to be loaded anew.
//
// It starts, and takes its 8 MB, once somebody can hear. One for the whole
// program, because clips are loaded by any thread at any time.
class AudioRenderer {
public:
    static constexpr int k_rate = 48000;  // stereo, floats

    static AudioRenderer& Get();
    void Start();
    bool IsStarted() const { return m_isStarted; }
    void Render(float* samples, int frames);

    // The default sound card. False, with the reason in the log, when there is none.
    bool OpenCard();
    void CloseCard();
    void PauseCard(bool isPaused);
    bool HasCard() const { return m_card != 0; }
    bool HasLostCard() const;  // it was unplugged
    int CountCards() const;

private:
    AudioRenderer() = default;
    ~AudioRenderer();

    std::once_flag m_start;
    std::atomic<bool> m_isStarted = false;
    ALCdevice_struct* m_device = nullptr;
    ALCcontext_struct* m_context = nullptr;
    uint32_t m_card = 0;  // SDL's id
};
