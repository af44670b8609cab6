#pragma once

#include <cstdint>
#include <span>
#include <string>

#include "engine/scene/Resources.h"

// A sound in memory. Its name is the resource's name. Short ones are ready to
// play, unless nobody could hear them when they were loaded; long ones stay
// packed, and AudioStream unpacks them while they play.
class AudioClip {
public:
    AudioClip(std::string name, std::span<const int16_t> samples, int channels, int rate);  // channels interleaved
    AudioClip(std::string name, std::string packed);  // an Ogg Vorbis file; throws what is wrong with it
    ~AudioClip();
    AudioClip(const AudioClip&) = delete;
    AudioClip& operator=(const AudioClip&) = delete;

    const std::string& Name() const { return m_name; }
    double Length() const { return m_length; }  // s
    bool IsStereo() const { return m_isStereo; }
    int Rate() const { return m_rate; }                     // samples a second
    bool IsStreamed() const;                                // long, and packed
    unsigned Buffer();                                      // OpenAL's, of a short one
    const std::string& Packed() const { return m_packed; }  // the file of a long one

private:
    void Unpack();
    void Fill(std::span<const int16_t> samples);

    std::string m_name, m_packed;
    double m_length = 0;
    bool m_isStereo = false;
    int m_rate = 0;
    unsigned m_buffer = 0;
};

template <>
struct ResourceKind<AudioClip> {
    static constexpr std::string_view k_extensions = ".ogg";
    static constexpr bool k_loadsOnWorker = true;
    static std::shared_ptr<AudioClip> Load(const std::string& file);
};
