/*
 * Sends sound and music events through the global router and checks what becomes audible. The
 * fixture clones the audio manager from its template into a world whose output is recorded, so
 * tests can look at its sources and at the sound itself. Clips load beside the frames on real
 * time, while fades follow game time, so there is one helper for waiting and another for running
 * frames.
 */
#include <gtest/gtest.h>

#include <chrono>
#include <cmath>
#include <thread>

#include "engine/audio/Audio.h"
#include "engine/audio/AudioSource.h"
#include "engine/scene/Template.h"
#include "foundation/EventCodes.h"
#include "foundation/EventRouter.h"
#include "game/presentation/GameSounds.h"
#include "game/presentation/VorlaAudioManager.h"

namespace {

using Code = VorlaAudioEventCode;

class AudioManagerTest : public testing::Test {
protected:
    AudioManagerTest() {
        m_world.Service<Audio>().ListenIn();
        Object::Create("ears").Add<AudioListener>();
        // The changes are made while the clone is being prepared, so that no music starts by
        // itself. A second tune is added because fading needs two.
        m_manager = Clone(*FindTemplate("AudioManager"), {.prepare = [](Object& object) {
            auto& manager = *object.Find<VorlaAudioManager>();
            manager.m_settings.m_autoPlayMusic = MusicClipNames::None;
            AudioResource& other = manager.m_musicClips.emplace_back();
            other.m_soundID = other.m_resourceName = "AtmosphereBeach";
        }}).Find<VorlaAudioManager>();
        Run(0.1);
    }

    void Run(double seconds) {
        // The small margin keeps rounding from adding a frame: 0.1 s is five frames of 0.02.
        for (double passed = 0; passed < seconds - 1e-6; passed += 0.02) m_world.Frame(0.02);
    }
    static void Ask(Code code, const Value& parameter = {}) { EventRouter::Global().RouteEvent(code, parameter); }
    float Loudness() {
        Run(0.1);
        // The root of the summed squares, not of their mean, so it grows with the number of
        // samples heard as well.
        double sum = 0;
        for (const float sample : m_world.Service<Audio>().Heard()) sum += sample * sample;
        return static_cast<float>(std::sqrt(sum));
    }
    int Voices(size_t channel) const {
        int playing = 0;
        const Object& voices = m_manager->m_settings.m_soundChannels[channel]->GetObject();
        for (const AudioSource* source : voices.FindAllInChildren<AudioSource>()) playing += source->IsPlaying();
        return playing;
    }
    // Loads run beside the frame, on real time.
    template <class F>
    bool Until(const F& isSo) {
        // Thirty real seconds at most. The frames are only 0.0001 s long, so fades and playing
        // sounds hardly move on while a clip loads.
        const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(30);
        while (!isSo() && std::chrono::steady_clock::now() < end) {
            m_world.Frame(0.0001);
            std::this_thread::sleep_for(std::chrono::milliseconds(2));
        }
        return isSo();
    }
    std::string Tune() const {
        const auto& clip = m_manager->m_settings.m_musicSource->Clip();
        return clip ? clip->Name() : "";
    }

    World m_world;
    VorlaAudioManager* m_manager;
};

TEST_F(AudioManagerTest, OneShotsAreHeardOnceTheirClipIsThere) {
    EXPECT_EQ(Loudness(), 0);
    Ask(Code::PlayOneShotSound, SoundClipNames::Purchase);
    ASSERT_TRUE(Until([&] { return Voices(0) == 1; }));
    EXPECT_GT(Loudness(), 0.1f);
    // The clip is loaded by now, so this one starts at once, without a frame in between.
    Ask(Code::PlayOneShotSound, ValueList{SoundClipNames::Purchase, 0.5f, 1.5f});
    EXPECT_EQ(Voices(0), 2);
    Ask(Code::PlayOneShotSound, SoundClipNames::StoreOpen);
    m_manager->m_settings.m_soundChannels[0]->StopAllSounds();
    Run(0.1);
    // Real time passes here so that the load of StoreOpen can end; the frames after it would let
    // the clip start if the stop had not reached it.
    std::this_thread::sleep_for(std::chrono::milliseconds(100));
    Run(0.1);
    EXPECT_EQ(Voices(0), 0);  // what was still on its way stays silent, too
}

TEST_F(AudioManagerTest, AFullChannelGivesItsOldestVoiceAway) {
    for (int i = 0; i < 8; ++i) Ask(Code::PlayOneShotSound, SoundClipNames::Purchase);
    ASSERT_TRUE(Until([&] { return Voices(0) == 8; }));
    const Object& ui = m_manager->m_settings.m_soundChannels[0]->GetObject();
    // Voice1 was the first to be given a sound, so it is the one to be taken over.
    auto* oldest = ui.FindChild("Voice1")->Find<AudioSource>();
    // The voices need a head start longer than the one frame run after the ninth sound, or a
    // restarted voice couldn't be told from one playing on.
    Run(0.1);
    const double before = oldest->Time();
    Ask(Code::PlayOneShotSound, SoundClipNames::Purchase);
    Run(0.02);
    EXPECT_LT(oldest->Time(), before);
    m_manager->m_settings.m_soundChannels[0]->m_overflowHandling = AudioChannel::ChannelOverflowHandling::None;
    EXPECT_EQ(m_manager->m_settings.m_soundChannels[0]->FindFreeSlot(), -1);
}

TEST_F(AudioManagerTest, TunesFadeIntoEachOther) {
    AudioSource& music = *m_manager->m_settings.m_musicSource;
    Ask(Code::PlayMusic, "AtmosphereBeach");
    ASSERT_TRUE(Until([&] { return Tune() == "AtmosphereBeach"; }));
    // With no clip in the source there is nothing to fade out.
    m_manager->m_settings.m_musicSource->SetClip(nullptr);
    Ask(Code::PlayMusic, MusicClipNames::FrontendMusic);
    ASSERT_TRUE(Until([&] { return Tune() == "FrontendMusic"; }));
    Run(0.5);
    Ask(Code::PlayMusic, "AtmosphereBeach");  // loaded by now
    // The old tune is still there after 0.8 s, but quiet; the change comes before 1.2 s. Two
    // seconds later the new one has settled at its volume of 0.6.
    Run(0.8);
    EXPECT_EQ(Tune(), "FrontendMusic");
    EXPECT_LT(music.Volume(), 0.3f);
    Run(0.4);
    EXPECT_EQ(Tune(), "AtmosphereBeach");
    Run(2);
    EXPECT_TRUE(music.IsPlaying());
    EXPECT_NEAR(music.Volume(), 0.6f, 0.01f);
    Ask(Code::StopMusic, "AtmosphereBeach");
    Run(1.2);
    EXPECT_EQ(Tune(), "");
    EXPECT_FALSE(music.IsPlaying());
}

TEST_F(AudioManagerTest, APlaceIsHeardUntilItIsLeft) {
    AudioSource& place = *m_manager->m_settings.m_ambientSource;
    Ask(Code::PlayAmbient, AmbientClipNames::AtmosphereBeach);
    ASSERT_TRUE(Until([&] { return place.IsPlaying(); }));
    // Unlike music, the place stops without a fade, so no frame is run before the check.
    Ask(Code::StopAmbient);
    EXPECT_FALSE(place.IsPlaying());
    EXPECT_FALSE(place.Clip());
}

TEST(AudioLoop, SwellsWhileItsEventComesAndEbbsAway) {
    World world;
    auto& source = Clone(*FindTemplate("GameSounds")).FindChild("BigAirLoop")->Find<AudioSource>()[0];
    const auto run = [&](double seconds, bool isFlying) {
        for (double passed = 0; passed < seconds - 1e-6; passed += 0.02) {
            // The loop hears the event anew in each frame, and swells only as long as it keeps
            // coming. After 0.5 s it is audible, after 2 s clearly louder, and 3 s without the
            // event stop it.
            if (isFlying) EventRouter::Global().RouteEvent(AudioEventCode::BigAirLoop, 10.0f);
            world.Frame(0.02);
        }
    };
    run(0.1, false);
    EXPECT_FALSE(source.IsPlaying());
    run(0.5, true);
    const float soft = source.Volume();
    run(1.5, true);
    EXPECT_GT(soft, 0.1f);
    EXPECT_GT(source.Volume(), soft + 0.1f);
    run(3, false);
    EXPECT_FALSE(source.IsPlaying());
}

}  // namespace
