/*
 * Tests sound by stepping a world and measuring the samples that the mixer gives out, so no one
 * has to listen. The fixture sets up a listener and turns on the capture; tests make sources with
 * generated tones, step frames through Loudness() and compare levels, play states and positions.
 * The last two tests step frames themselves, one to start without capture or listener, the other
 * to get through long music in larger steps.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <thread>

#include "engine/audio/Audio.h"
#include "engine/audio/AudioSource.h"
#include "engine/scene/World.h"

namespace {

// A sine of that pitch and length at half of full scale.
std::shared_ptr<AudioClip> Tone(float hertz, double seconds, const char* name = "tone") {
    // Mono at 48000 samples a second: half a second makes 24000.
    std::vector<int16_t> samples(static_cast<size_t>(seconds * 48000));
    for (size_t i = 0; i < samples.size(); ++i) {
        samples[i] = static_cast<int16_t>(16384 * std::sin(2 * k_pi * hertz * static_cast<float>(i) / 48000));
    }
    return std::make_shared<AudioClip>(name, samples, 1, 48000);
}

class AudioTest : public testing::Test {
protected:
    AudioTest() {
        m_ears->Add<AudioListener>();
        // Heard() stays empty until this is called, as UnheardSound shows.
        m_audio.ListenIn();
    }

    AudioSource& Make(std::shared_ptr<AudioClip> clip) {
        return Object::Create("source").Add<AudioSource>([&](AudioSource& source) { source.m_clip = std::move(clip); });
    }

    // Steps frames and gives the loudness (RMS, both sides) of the last one.
    float Loudness(double seconds = 0.1) {
        // The small margin keeps rounding from adding a frame: 0.1 s must be five steps of 0.02 s,
        // not six.
        for (double passed = 0; passed < seconds - 1e-6; passed += k_frame) m_world.Frame(k_frame);
        double sum = 0;
        for (const float sample : m_audio.Heard()) sum += sample * sample;
        // With nothing captured the sum is 0 and the divisor 1, so the result is 0 and not a
        // division by zero.
        return static_cast<float>(std::sqrt(sum / static_cast<double>(std::max<size_t>(1, m_audio.Heard().size()))));
    }
    // The tiny addend keeps silence finite, at -180 dB, where the logarithm of 0 would be minus
    // infinity.
    float Decibels(double seconds = 0.1) { return 20 * std::log10(Loudness(seconds) + 1e-9f); }

    static constexpr double k_frame = 0.02;
    // Has to stand before m_audio, which is fetched from it: members are built in the order of
    // their declaration.
    World m_world;
    Audio& m_audio = m_world.Service<Audio>();
    Object* m_ears = &Object::Create("ears");
};

TEST_F(AudioTest, AClipIsHeardAndEndsOnTime) {
    AudioSource& source = Make(Tone(1000, 0.5));
    EXPECT_EQ(Loudness(), 0);
    source.Play();
    EXPECT_GT(Loudness(0.4), 0.05f);
    EXPECT_TRUE(source.IsPlaying());
    m_world.SetTimeScale(0);  // sounds run on real time
    // 0.4 s and 0.14 s pass the end of the 0.5 s clip, although game time stands still.
    Loudness(0.14);
    EXPECT_FALSE(source.IsPlaying());
    EXPECT_EQ(Loudness(), 0);
}

TEST_F(AudioTest, PauseKeepsThePlaceAndPlayingAgainStartsOver) {
    AudioSource& source = Make(Tone(1000, 1));
    source.Play();
    Loudness(0.2);
    source.Pause();
    EXPECT_FALSE(source.IsPlaying());
    EXPECT_EQ(Loudness(0.2), 0);
    // After a pause Play() goes on from 0.2 s; called again while the clip plays, it starts over.
    source.Play();
    EXPECT_NEAR(source.Time(), 0.2, 0.02);
    source.Play();
    EXPECT_NEAR(source.Time(), 0, 0.02);
    Loudness(0.3);
    // A new clip stops the source and puts it back to 0.
    source.SetClip(Tone(500, 1));
    EXPECT_FALSE(source.IsPlaying());
    source.Play();
    EXPECT_EQ(source.Time(), 0);
    source.SetEnabled(false);
    EXPECT_EQ(Loudness(), 0);
    // Disabling has stopped the sound for good; enabling doesn't resume it.
    source.SetEnabled(true);
    EXPECT_FALSE(source.IsPlaying());
}

TEST_F(AudioTest, OneShotsOverlapKeepTheirVolumeAndCountAsPlaying) {
    const auto clip = Tone(1000, 0.5);
    // It has no clip of its own, so IsPlaying() can be true for the one-shots alone.
    AudioSource& source = Make(nullptr);
    source.PlayOneShot(clip);
    const float one = Loudness();
    source.PlayOneShot(clip, 0.5f);
    source.SetVolume(0);  // too late for both
    // If the new volume reached sounds already started, this would be 0.
    EXPECT_GT(Loudness(), one * 0.3f);
    EXPECT_TRUE(source.IsPlaying());
    // The second one-shot began 0.1 s after the first and ends at 0.6 s; this runs to 0.7 s.
    Loudness(0.5);
    EXPECT_FALSE(source.IsPlaying());
}

TEST_F(AudioTest, ADelayedSoundCountsAsPlayingAtOnce) {
    AudioSource& source = Make(Tone(1000, 0.2));
    source.PlayDelayed(0.3);
    EXPECT_TRUE(source.IsPlaying());
    // Still within the delay of 0.3 s. The next measurement ends at 0.38 s, inside the clip.
    EXPECT_EQ(Loudness(0.28), 0);
    EXPECT_GT(Loudness(0.1), 0.05f);
}

TEST_F(AudioTest, WithoutEarsTheGameIsSilent) {
    AudioSource& source = Make(Tone(1000, 10));
    source.Play();
    EXPECT_GT(Loudness(), 0.05f);
    m_ears->SetActive(false);
    EXPECT_EQ(Loudness(0.2), 0);
    m_ears->SetActive(true);
    EXPECT_GT(Loudness(), 0.05f);
}

TEST_F(AudioTest, ADistantSourceFadesAndComesFromItsSide) {
    AudioSource& source = Make(Tone(1000, 10));
    source.m_reach = 40;
    source.Play();
    // 20 is half the reach, so if depth counted, the first measurement would already be weakened.
    m_ears->SetPosition({0, 0, -20});  // the camera's distance must not count
    const float near = Loudness();
    source.GetObject().SetPosition({20, 0, 0});
    const float half = Loudness();
    EXPECT_LT(half, near);
    const std::vector<float>& heard = m_audio.Heard();
    float left = 0, right = 0;
    // Samples alternate between left and right, hence the steps of two.
    for (size_t i = 0; i < heard.size(); i += 2) left += std::abs(heard[i]), right += std::abs(heard[i + 1]);
    EXPECT_GT(right, left * 1.3f);
    // One unit beyond the reach of 40 there must be silence, not just a faint sound.
    source.GetObject().SetPosition({41, 0, 0});
    EXPECT_EQ(Loudness(0.2), 0);
}

// The recipes under art/sound balance mono against stereo files by the power of
// all their channels together. So must we.
TEST_F(AudioTest, MonoAndStereoAreAsLoudAsTheirFiles) {
    // A constant half of full scale has a power of 0.25 in each channel, whichever frame is
    // measured.
    const std::vector<int16_t> samples(96000, 16384);
    for (const int channels : {1, 2}) {
        AudioSource& source = Make(std::make_shared<AudioClip>("flat", samples, channels, 48000));
        source.Play();
        // Loudness() averages over both sides, so twice its square is their power together. Each
        // call steps on by 0.1 s, which doesn't matter for a constant signal.
        const float power = Loudness() * Loudness() * 2;  // both sides
        // Expects 6 dB below the file: about -12 dB for mono and -9 dB for stereo, which has twice
        // the power.
        EXPECT_NEAR(10 * std::log10(power), 10 * std::log10(0.25f * static_cast<float>(channels)) - 6, 0.2f)
            << channels;
        source.Stop();
        // Lets the stopped source fall silent before the next one is measured.
        Loudness();
    }
}

TEST_F(AudioTest, PausingTheGameLeavesThePlayersVolumeAlone) {
    AudioSource& source = Make(Tone(1000, 100));
    source.m_group = AudioGroup::Music;
    source.Play();
    const float full = Decibels();
    m_audio.Mixer().SetParameter("MusicVolume", -20);
    EXPECT_NEAR(Decibels(), full - 20, 0.5f);
    m_audio.Mixer().TransitionTo(AudioSnapshot::Menu, 0);
    // Coming back from the menu must not reset the -20 dB set above. The measurement takes 0.2 s,
    // so the change of 0.1 s is over by then.
    m_audio.Mixer().TransitionTo(AudioSnapshot::InGame, 0.1);
    EXPECT_NEAR(Decibels(0.2), full - 20, 0.5f);
    m_audio.Mixer().SetParameter("MusicVolume", AudioMixer::k_silence);
    EXPECT_EQ(Loudness(0.2), 0);
}

TEST_F(AudioTest, TheMenuDullsTheWorldButNotTheInterface) {
    // A high tone, because dulling takes away the high frequencies.
    AudioSource& source = Make(Tone(8000, 100));
    for (const AudioGroup group : {AudioGroup::World, AudioGroup::Ui}) {
        source.Stop();
        source.m_group = group;
        source.Play();
        // The round before ended in the menu, so the starting point is set again.
        m_audio.Mixer().TransitionTo(AudioSnapshot::InGame, 0);
        const float before = Decibels();
        m_audio.Mixer().TransitionTo(AudioSnapshot::Menu, 0.2);
        // Measured after 0.4 s, when the transition of 0.2 s is complete.
        const float loss = before - Decibels(0.4);
        if (group == AudioGroup::World)
            EXPECT_GT(loss, 30);
        else
            EXPECT_NEAR(loss, 0, 0.5f);
    }
}

TEST_F(AudioTest, AClipIsLoadedByItsNameAlsoBesideTheFrames) {
    const auto clip = LoadResource<AudioClip>("CoinBronze");
    EXPECT_EQ(clip->Name(), "CoinBronze");
    EXPECT_NEAR(clip->Length(), 0.44, 0.02);
    const auto load = LoadResourceAsync<AudioClip>("FrontendMusic");
    EXPECT_FALSE(load->isDone);
    for (int i = 0; i < 5000 && !load->isDone; ++i) {
        // A frame of no length lets the load be completed without moving time. The limit of 5000
        // tries ends the wait if it never is.
        m_world.Frame(0);
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    ASSERT_TRUE(load->asset);
    EXPECT_TRUE(load->asset->IsStereo());
}

// Without a sound card, and when it is too far away or turned down.
TEST(UnheardSound, KeepsItsTime) {
    World world;
    Audio& audio = world.Service<Audio>();
    std::vector<int16_t> samples(48000);
    // Sample 24000 is at 0.5 s: what is heard tells which half is playing.
    std::fill(samples.begin() + 24000, samples.end(), 16384);  // its second half is loud
    const auto clip = std::make_shared<AudioClip>("late", samples, 1, 48000);
    AudioSource& source = Object::Create("source").Add<AudioSource>();
    const auto run = [&](double seconds) {
        for (double passed = 0; passed < seconds - 1e-6; passed += 0.02) world.Frame(0.02);
    };
    // The same clip runs twice from here: this one-shot goes on to its end at 1 s, while the
    // source's own playback is paused at 0.6 s.
    source.PlayOneShot(clip);
    source.m_clip = clip;
    source.Play();
    run(0.6);
    source.Pause();
    EXPECT_TRUE(audio.Heard().empty());
    EXPECT_TRUE(source.IsPlaying());  // the one-shot
    // Brings the one-shot to 1.02 s, past its end. The paused clip must still stand at 0.6 s.
    run(0.42);
    EXPECT_FALSE(source.IsPlaying());
    EXPECT_NEAR(source.Time(), 0.6, 0.001);

    audio.ListenIn();
    source.Play();
    run(0.04);
    // Capture is on, but there is no listener yet: silence, though the clip is in its loud half.
    EXPECT_EQ(audio.Heard().front(), 0);
    Object::Create("ears").Add<AudioListener>();
    run(0.04);
    // Loud at once, so the clip has kept its place near 0.68 s and not begun again with its silent
    // half.
    EXPECT_GT(audio.Heard().front(), 0.1f);
    // 0.44 s after resuming at 0.6 s the clip is past its end at 1 s.
    run(0.36);
    EXPECT_FALSE(source.IsPlaying());
}

TEST_F(AudioTest, LongMusicPlaysInPiecesAndGoesRound) {
    const auto music = LoadResource<AudioClip>("FrontendMusic");
    AudioSource& source = Make(music);
    source.SetLooping(true);
    source.Play();
    const auto run = [this](double seconds) {
        // Steps of 0.2 s can overshoot by almost one step, which the tolerance of 0.3 s allows
        // for.
        for (double passed = 0; passed < seconds; passed += 0.2) m_world.Frame(0.2);
    };
    run(music->Length() - 1);
    EXPECT_NEAR(source.Time(), music->Length() - 1, 0.3);
    // From one second before the end, two seconds lead round to one second after the start.
    run(2);
    EXPECT_NEAR(source.Time(), 1, 0.3);
    source.Pause();
    const double place = source.Time();
    // Time that passes during the pause must not move the place.
    run(1);
    source.Play();
    EXPECT_NEAR(source.Time(), place, 0.01);
    source.Play();
    EXPECT_NEAR(source.Time(), 0, 0.01);
    source.SetLooping(false);
    // With looping off, a full length and one second more has to end it.
    run(music->Length() + 1);
    EXPECT_FALSE(source.IsPlaying());
}

}  // namespace
