/*
 * Unpacks an Ogg Vorbis clip in small pieces and keeps them queued on one OpenAL source. The
 * constructor seeks to the start time and queues the first pieces; each Feed then collects the
 * buffers that have been played, refills them through Read and queues them again. A buffer is
 * either in m_free or in the voice's queue.
 */
#include "engine/audio/AudioStream.h"

#include <AL/al.h>

#include "engine/base/Log.h"

#define STB_VORBIS_HEADER_ONLY  // its bodies stand in AudioClip.cpp
#include <stb/stb_vorbis.h>

AudioStream::AudioStream(std::shared_ptr<AudioClip> clip, unsigned voice, bool isLooping, double from)
    : m_clip(std::move(clip)), m_voice(voice), m_isLooping(isLooping) {
    const std::string& packed = m_clip->Packed();
    // The decoder reads straight from the packed bytes without copying them; m_clip keeps them
    // alive until the destructor has closed it.
    m_file = stb_vorbis_open_memory(reinterpret_cast<const unsigned char*>(packed.data()),
                                    static_cast<int>(packed.size()), nullptr, nullptr);
    if (!m_file) LogError("The sound '" + m_clip->Name() + "' is damaged, and silent");
    if (from > 0 && m_file) stb_vorbis_seek(m_file, static_cast<unsigned>(from * m_clip->Rate()));
    m_samples.resize(static_cast<size_t>(k_pieceFrames) * (m_clip->IsStereo() ? 2 : 1));
    alGenBuffers(static_cast<ALsizei>(k_pieces), m_buffers.data());
    m_free.assign(m_buffers.begin(), m_buffers.end());
    Feed();
}

AudioStream::~AudioStream() {
    alDeleteBuffers(static_cast<ALsizei>(k_pieces), m_buffers.data());
    if (m_file) stb_vorbis_close(m_file);
}

int AudioStream::Read() {
    if (!m_file) return 0;
    const int channels = m_clip->IsStereo() ? 2 : 1;
    int frames = 0;
    // A looping clip fills the piece across the seam: with 5000 frames left, 7000 more come from
    // the start. hasJustBegun ends the loop when even a rewound file yields nothing, which would
    // otherwise go on forever.
    for (bool hasJustBegun = false; frames < k_pieceFrames;) {
        const int more = stb_vorbis_get_samples_short_interleaved(
            m_file, channels, m_samples.data() + frames * channels, (k_pieceFrames - frames) * channels);
        frames += more;
        if (more > 0) {
            hasJustBegun = false;
        } else {
            if (!m_isLooping || hasJustBegun) break;
            stb_vorbis_seek_start(m_file);
            hasJustBegun = true;
        }
    }
    return frames;
}

void AudioStream::Feed() {
    const int rate = m_clip->Rate(), channels = m_clip->IsStereo() ? 2 : 1;
    ALint done = 0;
    alGetSourcei(m_voice, AL_BUFFERS_PROCESSED, &done);
    for (; done > 0; --done) {
        ALuint buffer = 0;
        alSourceUnqueueBuffers(m_voice, 1, &buffer);
        m_free.push_back(buffer);
    }
    // Two at a time: all at once would be felt in the frame that starts the music.
    bool hasMore = false;
    for (int i = 0; i < 2 && !m_free.empty(); ++i) {
        const int frames = Read();
        if (frames == 0) break;
        // OpenAL copies the samples, so m_samples is free for the next piece. The size is in
        // bytes, two for each sample.
        alBufferData(m_free.back(), channels == 2 ? AL_FORMAT_STEREO16 : AL_FORMAT_MONO16, m_samples.data(),
                     frames * channels * 2, rate);
        alSourceQueueBuffers(m_voice, 1, &m_free.back());
        m_free.pop_back();
        hasMore = true;
    }
    ALint state = AL_INITIAL;
    alGetSourcei(m_voice, AL_SOURCE_STATE, &state);
    // A source that ran dry has stopped and doesn't resume by itself when buffers arrive. One that
    // has yet to begin is left to AudioSource::Send, which sets its gain and pan first.
    if (hasMore && state == AL_STOPPED) alSourcePlay(m_voice);  // after a very long frame
}
