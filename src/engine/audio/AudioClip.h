#pragma once

#include <cstdint>
#include <span>
#include <string>

#include "engine/scene/Resources.h"

// A sound in memory, ready to play. Its name is the resource's name.
class AudioClip {
public:
    AudioClip(std::string name, std::span<const int16_t> samples, int channels, int rate);  // channels interleaved
    ~AudioClip();
    AudioClip(const AudioClip&) = delete;
    AudioClip& operator=(const AudioClip&) = delete;

    const std::string& Name() const { return m_name; }
    double Length() const { return m_length; }  // s
    bool IsStereo() const { return m_isStereo; }
    unsigned Buffer() const { return m_buffer; }  // OpenAL's

private:
    std::string m_name;
    double m_length = 0;
    bool m_isStereo = false;
    unsigned m_buffer = 0;
};

template <>
struct ResourceKind<AudioClip> {
    static constexpr std::string_view k_extensions = ".ogg";
    static constexpr bool k_loadsOnWorker = true;
    static std::shared_ptr<AudioClip> Load(const std::string& file);
};
