#pragma once

#include <array>
#include <memory>
#include <vector>

#include "engine/audio/AudioClip.h"

struct stb_vorbis;

// Plays a long clip piece by piece on one of OpenAL's sources: unpacked as a
// whole, a minute of music takes 11 MB.
class AudioStream {
public:
    AudioStream(std::shared_ptr<AudioClip> clip, unsigned voice, bool isLooping, double from);  // s into the clip
    ~AudioStream();  // the voice must have let go of it
    AudioStream(const AudioStream&) = delete;
    AudioStream& operator=(const AudioStream&) = delete;

    void Feed();  // each frame
    void SetLooping(bool isLooping) { m_isLooping = isLooping; }

private:
    static constexpr int k_pieceFrames = 12000;
    static constexpr size_t k_pieces = 8;  // 2 s: the longest frame that nobody hears

    int Read();  // frames unpacked; less than a piece at the end

    std::shared_ptr<AudioClip> m_clip;
    unsigned m_voice;
    bool m_isLooping;
    stb_vorbis* m_file;
    std::vector<int16_t> m_samples;
    std::array<unsigned, k_pieces> m_buffers{};
    std::vector<unsigned> m_free;
};
