#include "engine/audio/AudioClip.h"

#include <AL/al.h>
#include <stb/stb_vorbis.h>

#include <cstdlib>

#include "engine/audio/Renderer.h"

AudioClip::AudioClip(std::string name, std::span<const int16_t> samples, int channels, int rate)
    : m_name(std::move(name)),
      m_length(static_cast<double>(samples.size()) / channels / rate),
      m_isStereo(channels == 2) {
    AudioRenderer::Get();  // makes the context that holds buffers
    alGetError();
    alGenBuffers(1, &m_buffer);
    alBufferData(m_buffer, m_isStereo ? AL_FORMAT_STEREO16 : AL_FORMAT_MONO16, samples.data(),
                 static_cast<ALsizei>(samples.size_bytes()), rate);
    if (alGetError() != AL_NO_ERROR) throw std::runtime_error("the sound doesn't fit into memory");
}

AudioClip::~AudioClip() {
    alDeleteBuffers(1, &m_buffer);
}

std::shared_ptr<AudioClip> ResourceKind<AudioClip>::Load(const std::string& file) {
    int channels = 0, rate = 0;
    short* samples = nullptr;
    const int count = stb_vorbis_decode_filename(file.c_str(), &channels, &rate, &samples);
    const std::unique_ptr<short, decltype(&std::free)> owner(samples, &std::free);
    if (count <= 0 || channels < 1 || channels > 2)
        throw std::runtime_error("it is no Ogg Vorbis file of one or two channels");
    return std::make_shared<AudioClip>(AssetName(file),
                                       std::span(samples, static_cast<size_t>(count) * static_cast<size_t>(channels)),
                                       channels, rate);
}
