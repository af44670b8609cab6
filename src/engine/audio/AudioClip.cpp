/*
 * Holds a sound either as packed Ogg Vorbis bytes or as an OpenAL buffer. A packed clip learns its
 * length from the file's head and last page. Short ones are unpacked at once if the renderer has
 * started, otherwise when Buffer is first called; long ones stay packed for streaming. Unpacking
 * fills the buffer and then lets the packed bytes go.
 */
#include "engine/audio/AudioClip.h"

#include <AL/al.h>
#include <stb/stb_vorbis.h>

#include <algorithm>
#include <cmath>
#include <memory>
#include <stdexcept>
#include <vector>

#include "engine/audio/Renderer.h"
#include "engine/base/Bytes.h"
#include "engine/base/Log.h"

namespace {

constexpr double k_longest = 10;  // s that are worth their memory: 2 MB in stereo

using VorbisFile = std::unique_ptr<stb_vorbis, decltype(&stb_vorbis_close)>;
// The decoder reads from these bytes without copying them, so they have to stay while it is in
// use. Null when they can't be opened.
VorbisFile Open(const std::string& packed) {
    return {stb_vorbis_open_memory(reinterpret_cast<const unsigned char*>(packed.data()),
                                   static_cast<int>(packed.size()), nullptr, nullptr),
            &stb_vorbis_close};
}

struct VorbisLength {
    int channels, rate;
    double seconds;
};

// Without opening the file, which costs a fifth of the game's start. The first page
// tells channels and rate, and the last one where it ends. Damage in between shows
// when the sound is first played.
VorbisLength ReadLength(std::string_view packed) try {
    constexpr size_t k_head = 28, k_endPosition = 6;  // bytes into the first and the last page
    // Kept within the file, because substr throws out_of_range for a start beyond the end, which
    // the catch below doesn't take.
    const auto at = [&](size_t place) { return ByteReader(packed.substr(std::min(place, packed.size()))); };
    ByteReader head = at(k_head);
    if (head.Raw(7) != "\x01vorbis" || head.U32() != 0) throw BytesError("no head");
    const int channels = head.U8(), rate = head.I32();
    const size_t last = packed.rfind("OggS");
    // The last page's position counts samples per channel up to the end: 96,000 at a rate of
    // 48,000 make 2 s.
    const int64_t frames = last == packed.npos ? 0 : at(last + k_endPosition).I64();
    if (channels < 1 || channels > 2 || rate <= 0 || frames <= 0) throw BytesError("no sound");
    return {channels, rate, static_cast<double>(frames) / rate};
} catch (const BytesError&) {
    throw std::runtime_error("it is no Ogg Vorbis file of one or two channels");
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
    const VorbisLength length = ReadLength(m_packed);
    m_isStereo = length.channels == 2;
    m_rate = length.rate;
    m_length = length.seconds;
    if (!IsStreamed() && AudioRenderer::Get().IsStarted()) Unpack();
}

// A clip that has its buffer is not streamed, however long. Calling Buffer on a long one therefore
// unpacks it whole and ends its streaming.
bool AudioClip::IsStreamed() const { return !m_buffer && m_length > k_longest; }

unsigned AudioClip::Buffer() {
    if (!m_buffer) Unpack();
    return m_buffer;
}

void AudioClip::Unpack() {
    const VorbisFile file = Open(m_packed);
    const int channels = m_isStereo ? 2 : 1;
    // Starts as silence of the full length, which is what a file that can't be opened is left
    // with.
    std::vector<int16_t> samples(static_cast<size_t>(std::lround(m_length * m_rate) * channels));
    if (file) {
        const int read = stb_vorbis_get_samples_short_interleaved(file.get(), channels, samples.data(),
                                                                  static_cast<int>(samples.size()));
        // The decoder returns samples per channel, so the count is multiplied before cutting off
        // what it didn't fill.
        samples.resize(static_cast<size_t>(read * channels));
    } else {
        LogError("The sound '" + m_name + "' is damaged, and silent");
    }
    Fill(samples);
    // Swapping with an empty string frees the memory, which clear() need not do.
    std::string().swap(m_packed);
}

void AudioClip::Fill(std::span<const int16_t> samples) {
    AudioRenderer::Get().Start();  // it holds the buffers
    // Clears an older error, so that the check below tells only of this buffer.
    alGetError();
    alGenBuffers(1, &m_buffer);
    // OpenAL copies the samples, so the caller's may go afterwards.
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
