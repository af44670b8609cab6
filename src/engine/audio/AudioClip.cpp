#include "engine/audio/AudioClip.h"

#include <AL/al.h>
#include <stb/stb_vorbis.h>

#include <cmath>
#include <memory>
#include <stdexcept>
#include <vector>

#include "engine/audio/Renderer.h"

namespace {

constexpr double k_longest = 10;  // s that are worth their memory: 2 MB in stereo

using VorbisFile = std::unique_ptr<stb_vorbis, decltype(&stb_vorbis_close)>;
VorbisFile Open(const std::string& packed) {
    return {stb_vorbis_open_memory(reinterpret_cast<const unsigned char*>(packed.data()),
                                   static_cast<int>(packed.size()), nullptr, nullptr),
            &stb_vorbis_close};
}

}  // namespace

AudioClip::AudioClip(std::string name, std::span<const int16_t> samples, int channels, int rate)
    : m_name(std::move(name)),
      m_length(static_cast<double>(samples.size()) / channels / rate),
      m_isStereo(channels == 2),
      m_rate(rate) {
    Fill(samples);
}

AudioClip::AudioClip(std::string name, std::string packed) : m_name(std::move(name)), m_packed(std::move(packed)) {
    const VorbisFile file = Open(m_packed);
    const stb_vorbis_info info = file ? stb_vorbis_get_info(file.get()) : stb_vorbis_info();
    const unsigned frames = file ? stb_vorbis_stream_length_in_samples(file.get()) : 0;
    if (frames == 0 || info.channels < 1 || info.channels > 2)
        throw std::runtime_error("it is no Ogg Vorbis file of one or two channels");
    m_isStereo = info.channels == 2;
    m_rate = static_cast<int>(info.sample_rate);
    m_length = static_cast<double>(frames) / m_rate;
    if (!IsStreamed() && AudioRenderer::Get().IsStarted()) Unpack();
}

bool AudioClip::IsStreamed() const { return !m_buffer && m_length > k_longest; }

unsigned AudioClip::Buffer() {
    if (!m_buffer) Unpack();
    return m_buffer;
}

void AudioClip::Unpack() {
    const VorbisFile file = Open(m_packed);
    const int channels = m_isStereo ? 2 : 1;
    std::vector<int16_t> samples(static_cast<size_t>(std::lround(m_length * m_rate) * channels));
    const int read = stb_vorbis_get_samples_short_interleaved(file.get(), channels, samples.data(),
                                                              static_cast<int>(samples.size()));
    samples.resize(static_cast<size_t>(read * channels));
    Fill(samples);
    std::string().swap(m_packed);
}

void AudioClip::Fill(std::span<const int16_t> samples) {
    AudioRenderer::Get().Start();  // it holds the buffers
    alGetError();
    alGenBuffers(1, &m_buffer);
    alBufferData(m_buffer, m_isStereo ? AL_FORMAT_STEREO16 : AL_FORMAT_MONO16, samples.data(),
                 static_cast<ALsizei>(samples.size_bytes()), m_rate);
    if (alGetError() != AL_NO_ERROR) throw std::runtime_error("the sound doesn't fit into memory");
}

AudioClip::~AudioClip() {
    if (m_buffer) alDeleteBuffers(1, &m_buffer);
}

std::shared_ptr<AudioClip> ResourceKind<AudioClip>::Load(const std::string& file) {
    return std::make_shared<AudioClip>(AssetName(file), ReadText(file));
}
