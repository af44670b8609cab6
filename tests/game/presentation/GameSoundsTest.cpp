/*
 * Drives the game's small sound components in a bare world, without a race, and checks the pitch,
 * volume or playing state of the audio sources they act on. The fixture puts sources and the
 * component under test on one shared object, so a component is added after the source it works
 * with. Tests then route global events, pause the world or turn a body, let time pass through Run,
 * and read the source again.
 */
#include <gtest/gtest.h>

#include "engine/audio/AudioSource.h"
#include "engine/physics/Body.h"
#include "engine/scene/Resources.h"
#include "engine/scene/World.h"
#include "foundation/EventRouter.h"
#include "game/presentation/GameSounds.h"
#include "game/presentation/ObstacleSounds.h"

namespace {

class GameSoundsTest : public testing::Test {
protected:
    void Run(double seconds) {
        // The 1e-6 absorbs the rounding that builds up in the sum, so that Run(1) gives 50 frames
        // and not an extra one.
        for (double passed = 0; passed < seconds - 1e-6; passed += 0.02) m_world.Frame(0.02);
    }
    static AudioSource& AddSource(Object& object, const char* clip) {
        return object.Add<AudioSource>([&](AudioSource& source) { source.m_clip = LoadResource<AudioClip>(clip); });
    }

    World m_world;
    Object& m_object = Object::Create("Sounds");
};

TEST_F(GameSoundsTest, QuickRevsClimb) {
    AudioSource& rev = AddSource(m_object, "UIEngineRev");
    m_object.Add<FrontEndAudio>([&](FrontEndAudio& sounds) { sounds.engineRev = &rev; });
    Run(1);
    // Reads the pitch straight after the event, before a frame has run, then waits 0.2 s. Calls in
    // a row are therefore quick revs, while the Run(5) further down is a pause long enough for the
    // climb to start over.
    const auto pitch = [&] {
        EventRouter::Global().RouteEvent(AudioEventCode::UIEngineRev);
        const float now = rev.Pitch();
        Run(0.2);
        return now;
    };
    EXPECT_NEAR(pitch(), 0.75f, 0.01f);
    EXPECT_NEAR(pitch(), 1.15f, 0.01f);
    EXPECT_NEAR(pitch(), 1.15f, 0.01f);
    Run(5);
    EXPECT_NEAR(pitch(), 0.75f, 0.01f);
}

TEST_F(GameSoundsTest, MusicMakesRoomAndReturnsSoftlyAfterAPause) {
    AudioSource& music = AddSource(m_object, "UIEngineRev");
    music.SetVolume(0.6f);
    m_object.Add<StreamedMusicFixer>();
    Run(0.1);
    EventRouter::Global().RouteEvent(AudioEventCode::SetMusicVolumeMultiplier, 0.5f);
    Run(0.5);
    // 0.6 times the multiplier 0.5. The source's own 0.6 has to be remembered, since the event
    // without a value must bring it back.
    EXPECT_NEAR(music.Volume(), 0.3f, 0.001f);
    EventRouter::Global().RouteEvent(AudioEventCode::SetMusicVolumeMultiplier);
    Run(0.5);
    EXPECT_NEAR(music.Volume(), 0.6f, 0.001f);
    m_world.Pause(true);
    m_world.Pause(false);
    Run(0.4);
    // The way back after a pause is checked at three points: still silent at 0.4 s, about half of
    // 0.6 at 0.75 s, and full at 1.15 s.
    EXPECT_EQ(music.Volume(), 0);
    Run(0.35);
    EXPECT_NEAR(music.Volume(), 0.3f, 0.05f);
    Run(0.4);
    EXPECT_NEAR(music.Volume(), 0.6f, 0.001f);
}

TEST_F(GameSoundsTest, AFadeInKeepsItsFullVolumeHoweverOftenItIsSwitchedOn) {
    AudioSource& source = AddSource(m_object, "UIEngineRev");
    auto& fade = m_object.Add<AudioFadeIn>([](AudioFadeIn& made) { made.m_deadTime = 0; });
    Run(0.3);
    // Switched off and on in the middle of the fade, when the volume is still partial. Taking that
    // partial volume as the new goal would leave the source below 1 at the end.
    fade.SetEnabled(false);
    fade.SetEnabled(true);
    Run(1.2);
    EXPECT_NEAR(source.Volume(), 1, 0.001f);
}

TEST_F(GameSoundsTest, AWreckingBallSwishesOnceEachWay) {
    auto& ball = m_object.Add<Body>([](Body& body) { body.SetKind(Body::Kind::Kinematic); });
    AudioSource& swish = AddSource(m_object, "WreckingBallSwing");
    swish.SetVolume(0.3f);
    m_object.Add<WreckingballAudio>();
    Run(0.1);
    EXPECT_FALSE(swish.IsPlaying());
    for (const float speed : {120.0f, -120.0f}) {
        ball.SetAngularVelocity(speed);
        Run(0.5);
        EXPECT_TRUE(swish.IsPlaying()) << speed;
        EXPECT_EQ(swish.Pitch() < 1, speed > 0);
        // Stopping the sound by hand shows that turning on in the same direction doesn't start it
        // again; the change of sign in the next round must.
        swish.Stop();
        Run(0.1);
        EXPECT_FALSE(swish.IsPlaying()) << speed;  // still the same way
    }
}

}  // namespace
