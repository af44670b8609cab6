#pragma once

#include <atomic>
#include <cstdint>

struct ALCdevice_struct;
struct ALCcontext_struct;

// OpenAL mixes into memory, never to a sound card itself. A sound card, where
// there is one, fetches from here on a thread of its own; when it is unplugged,
// another can take over, and nothing has to be loaded anew.
//
// One for the whole program, because clips are loaded by any thread at any time.
class AudioRenderer {
public:
    static constexpr int k_rate = 48000;  // stereo, floats

    static AudioRenderer& Get();
    void Render(float* samples, int frames);

    // The default sound card. False, with the reason in the log, when there is none.
    bool OpenCard();
    void CloseCard();
    void PauseCard(bool isPaused);
    bool HasCard() const { return m_card != 0; }
    bool HasLostCard() const;  // it was unplugged
    int CountCards() const;

private:
    AudioRenderer();
    ~AudioRenderer();

    ALCdevice_struct* m_device = nullptr;
    ALCcontext_struct* m_context = nullptr;
    uint32_t m_card = 0;  // SDL's id
};
