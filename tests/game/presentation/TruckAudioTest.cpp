/*
 * Checks the truck's sound on three levels: the mixing of engine layers by revs, the curves that
 * shape a volume over time, and the samples that come out during a drive. The engine tests build
 * layers of voices by hand and read the volumes after one frame. The drives use a RaceView and the
 * world's Audio service, from which Listen works out loudness and the sharpest step between
 * samples, so that clicks are found as well as wrong volumes.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "RaceView.h"
#include "engine/audio/Audio.h"
#include "engine/audio/AudioSource.h"
#include "game/presentation/EngineAudio.h"
#include "game/presentation/TruckAudio.h"

namespace {

// --- EngineAudio

class EngineTest : public testing::Test {
protected:
    // Builds a root with one child for each band. The order of the children is the order of the
    // bands, and VolumesAt returns the volumes in that same order.
    Object& AddLayer(const char* name, int bands) {
        Object& root = Object::Create(name, {.parent = &m_object});
        for (int i = 0; i < bands; ++i) {
            Object& voice = Object::Create("Band", {.parent = &root});
            voice.Add<AudioSource>();
            voice.Add<DampedAudioSource>();
        }
        return root;
    }
    std::vector<float> VolumesAt(float rpm, Object& layer) {
        m_engine->SetRpm(rpm);
        // The new revs reach the voices in the frame, so reading without it would give the volumes
        // of the call before. m_engine must be set by then.
        m_world.Frame(0.02);
        std::vector<float> volumes;
        for (const Object* voice : layer.Children()) volumes.push_back(voice->Find<DampedAudioSource>()->Volume());
        return volumes;
    }

    World m_world;
    Object& m_object = Object::Create("Engine");
    EngineAudio* m_engine = nullptr;
};

TEST_F(EngineTest, NeighbouringBandsShareTheirBorder) {
    Object& on = AddLayer("On", 4);
    m_engine = &m_object.Add<EngineAudio>([&](EngineAudio& engine) { engine.m_onRoot = &on; });
    // Four bands divide 0 to 1 into quarters. In a band's middle, such as 0.375, it plays alone;
    // on a border, such as 0.25, two share half each. Below the first middle and above the last,
    // even at 2, the outer band stays full.
    const std::pair<float, std::vector<float>> k_cases[] = {{0, {1, 0, 0, 0}},           {0.125f, {1, 0, 0, 0}},
                                                            {0.25f, {0.5f, 0.5f, 0, 0}}, {0.375f, {0, 1, 0, 0}},
                                                            {0.75f, {0, 0, 0.5f, 0.5f}}, {2, {0, 0, 0, 1}}};
    for (const auto& [rpm, volumes] : k_cases) {
        const std::vector<float> heard = VolumesAt(rpm, on);
        for (size_t band = 0; band < 4; ++band) EXPECT_NEAR(heard[band], volumes[band], 0.001f) << rpm << " " << band;
    }
}

TEST_F(EngineTest, ARisingEnginePullsAndAFallingOneCoasts) {
    Object &on = AddLayer("On", 1), &off = AddLayer("Off", 1);
    m_engine = &m_object.Add<EngineAudio>([&](EngineAudio& engine) {
        engine.m_onRoot = &on;
        engine.m_offRoot = &off;
    });
    EXPECT_GT(VolumesAt(1, on)[0], 0.65f);
    // Holds the revs for 30 s. The pull fades when nothing rises any more, so both layers should
    // come to rest at the halfway mark of 0.5.
    for (int i = 0; i < 1500; ++i) m_world.Frame(0.02);
    EXPECT_NEAR(VolumesAt(1, on)[0], 0.5f, 0.01f);
    EXPECT_LT(VolumesAt(0, on)[0], 0.35f);
    EXPECT_GT(VolumesAt(0, off)[0], 0.65f);
}

// --- Curves

TEST(TruckAudioCurvePlayer, FadesBetweenCurvesAndJoinsThemWhereTheyAreAlike) {
    TruckAudioCurve falling, loud;
    falling.m_volume = Curve::Straight(0, 1, 1, 0);
    loud.m_volume = Curve::Constant(1);
    TruckAudioCurvePlayer player;
    player.Play(&falling);
    player.Advance(0.5f);
    EXPECT_NEAR(player.Volume(), 0.5f, 0.001f);
    player.CrossFade(loud, 0.4f);
    player.Advance(0.2f);
    // The falling curve runs on during the fade and is at 0.7 by now, with a volume of 0.3. Half
    // of the 0.4 s fade is over, so the result is the mean of 1 and 0.3.
    EXPECT_NEAR(player.Volume(), (1 + 0.3f) / 2, 0.001f);
    player.Advance(0.3f);
    EXPECT_EQ(player.Volume(), 1);
    player.Play(&falling);
    player.Advance(0.5f);
    player.PlayFromClosestVolume(falling);
    EXPECT_NEAR(player.CurveTime(), 0.55f, 0.001f);
    // 0.55 + 0.46 = 1.01, just past the curve's end at 1.
    player.Advance(0.46f);
    EXPECT_TRUE(player.IsFinished());
}

// --- A drive, as it is heard

struct Heard {
    float loudness = 0, sharpest = 0;  // of one sample to the next
};

Heard Listen(RaceView& race, double seconds) {
    Audio& audio = race.GetWorld().Service<Audio>();
    audio.ListenIn();
    Heard heard;
    double sum = 0, samples = 0;
    float before = 0;
    // The added half rounds to the nearest frame, so that a product slightly below 90 isn't cut to
    // 89.
    for (int frame = 0; frame < static_cast<int>(seconds * 60 + 0.5); ++frame) {
        race.Drive(1.0 / 60);
        for (size_t i = 0; i < audio.Heard().size(); i += 2) {
            const float sample = audio.Heard()[i];
            // The first sample has nothing before it and would otherwise count as a step from 0.
            // After that the value is carried from frame to frame, so a click on the border
            // between two frames is found too.
            if (samples > 0) heard.sharpest = std::max(heard.sharpest, std::abs(sample - before));
            before = sample;
            sum += sample * sample;
            ++samples;
        }
    }
    // Root mean square: samples swinging between 0.3 and -0.3 give 0.3, where a plain mean would
    // give 0.
    heard.loudness = static_cast<float>(std::sqrt(sum / samples));
    return heard;
}

TEST(TruckAudio, TheEngineFollowsThePedalsWithoutClicks) {
    RaceView race;
    const EngineAudio& engine = *race.Truck().m_truckAudio->m_engineAudioModule;
    race.m_gas = false;
    const Heard idle = Listen(race, 1);
    EXPECT_GT(idle.loudness, 0.002f);
    EXPECT_LT(engine.Rpm(), 0.125f);

    race.m_gas = true;
    // The result is dropped on purpose: the engine gets 1.5 s to rev up before the steady sound is
    // measured.
    Listen(race, 1.5);
    const Heard gas = Listen(race, 1.5);
    EXPECT_GT(gas.loudness, 1.3f * idle.loudness);
    EXPECT_GT(engine.Rpm(), 0.6f);  // a truck that isn't the player's sounds a quarter lower

    race.m_gas = false;
    // Listens from the moment the pedal is let go, so the change from pull to coasting is part of
    // the check for clicks.
    const Heard release = Listen(race, 2);
    EXPECT_LT(engine.Rpm(), 0.125f);
    for (const Heard& heard : {idle, gas, release}) EXPECT_LT(heard.sharpest, 0.15f);
}

TEST(TruckAudio, TheEngineMakesRoomForTheFanfare) {
    RaceView race;
    race.Drive(2);
    const AudioSource& engine = *race.Truck().m_truckAudio->m_engineLoop;
    const float before = engine.Volume();
    race.Truck().SetHasFinished(true);
    race.Drive(0.3);
    EXPECT_LT(engine.Volume(), 0.45f * before);
    // The engine steps back for the fanfare but has to stay audible.
    EXPECT_GT(engine.Volume(), 0);
}

TEST(TruckAudio, AWreckIsSilentUntilItIsPutBack) {
    RaceView race;
    Listen(race, 1);
    TruckAudio& audio = *race.Truck().m_truckAudio;
    audio.Explode();
    EXPECT_FALSE(audio.m_engineLoop->IsPlaying());
    Listen(race, 4);  // the bang and the debris
    // Only now is the world expected to be silent; measured earlier, the bang would hide an engine
    // that was still running.
    EXPECT_LT(Listen(race, 0.5).loudness, 0.001f);
    audio.OnStart();
    EXPECT_GT(Listen(race, 1).loudness, 0.005f);
}

}  // namespace
