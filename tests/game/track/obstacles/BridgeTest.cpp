// Ravines as a stage lays them out, with each kind of bridge.

#include "TruckScene.h"
#include "game/track/TestStage.h"

namespace {

// One row of the table below. The ravine text is pasted as it stands into the JSON of the Ravine
// section, so it must be a list of members without braces.
struct Bridge {
    const char* name;
    const char* ravine;
    float speed;  // m/s
    bool carries;
};
class Bridges : public testing::TestWithParam<Bridge> {};

}  // namespace

TEST_P(Bridges, CarryWhoDrivesAsTheyWant) {
    const Bridge& bridge = GetParam();
    const PictureWindow window;
    TestStage stage(
        R"({ "startlineSurfaceType": "Tarmac", "sections": [ { "hill": [[0,0],[40,0]] }, { "type": "Ravine", )" +
        std::string(bridge.ravine) + R"( }, { "hill": [[0,0],[60,0]] }, { "type": "FinishLine" } ] })");
    Level& level = stage.GetLevel();
    TruckScene scene(stage.GetWorld(), std::string("Bridge") + bridge.name, -5);
    // The ravine is the second section of the JSON, hence index 1. A run counts as crossed 15 m
    // beyond its end.
    const float end = level.m_levelSections[1].m_endPos.x + 15;
    for (const char* run : {"first", "second"}) {
        scene.Until(
            30, [&] { return scene.X() > end || scene.Driver().m_near->Position().y < -15; },
            [&] {
                // The truck belongs to the scene and not to the game, so the test tells the level
                // where it is before each step.
                level.m_playerPosition = scene.X();
                scene.Cruise(bridge.speed);
            });
        EXPECT_EQ(scene.X() > end, bridge.carries) << run << " run: at " << scene.X();
        // Puts the level back before the second run, which must end like the first: a bridge that
        // has crumbled has to stand again.
        level.Reset(false);
        scene.PutTruckAt(-5);
        scene.Wait(1);
    }
}

// The two Crumble rows differ only in speed: 15 m take about 1.4 s at 11 m/s but 5 s at 3 m/s. The
// row without a bridge shows that the truck cannot simply leap such a gap.
INSTANTIATE_TEST_SUITE_P(
    Track, Bridges,
    testing::Values(
        Bridge{"Taut", R"("ravineWidth": 12.2, "bridgeType": "Taut")", 9, true},
        Bridge{"Slack", R"("ravineWidth": 20.2, "bridgeType": "Slack")", 9, true},
        Bridge{"Droopy", R"("ravineWidth": 12.2, "bridgeType": "Droopy")", 9, true},
        Bridge{"CrumbleFast", R"("ravineWidth": 15, "bridgeType": "Crumble", "crumbleDelay": 0.4)", 11, true},
        Bridge{"CrumbleSlow", R"("ravineWidth": 15, "bridgeType": "Crumble", "crumbleDelay": 0.4)", 3, false},
        Bridge{"Platform", R"("ravineWidth": 14, "bridgeType": "Platform", "platformOffset": -0.5)", 7, true},
        Bridge{"None", R"("ravineWidth": 12)", 9, false}),
    [](const auto& row) { return row.param.name; });
