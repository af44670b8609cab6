/*
 * Checks how the text of a stage becomes a Level and is written out again. ParseStage turns JSON
 * into an object that holds the Level. One test follows the short forms to the places they stand
 * for, one sends a stage through ToJson and back, and a table of broken stages looks for the place
 * of the mistake in the error's text. Each test makes its World before it parses.
 */
#include <gtest/gtest.h>

#include "engine/base/Json.h"
#include "engine/scene/World.h"
#include "game/track/LevelChunk.h"
#include "game/track/StageFile.h"

TEST(StageFile, ReadsShortAndExactForms) {
    World world;
    const std::unique_ptr<Object> stage = ParseStage(R"({
        "environmentType": "Canyon", "useLauncher": true,  // a push at the start
        "sections": [
            { "hill": [[10,2],[45,8],[80,2,0]], "surfaceType": "Mud", "mudThickness": 0.3,
              "coins": [[20,1.5,3,2,4], {"position": [30,9,0], "value": 2}], "fuel": [[80,1]],
              "props": [["Crate",45,0.6,90,{"waitForTrigger": true}]] },
            { "type": "Ravine", "ravineWidth": 12, "bridgeType": "Slack" } ] })",
                                                     "Muddy.json");
    const Level& level = *stage->Find<Level>();
    // The stage is named after its file, without the ending.
    EXPECT_EQ(stage->Name(), "Muddy");
    EXPECT_EQ(level.m_environmentType, Level::EnvironmentType::Canyon);
    ASSERT_EQ(level.m_levelSections.size(), 2u);

    const LevelSection& hill = level.m_levelSections[0];
    EXPECT_EQ(hill.m_surfaceType, LevelSection::SurfaceType::Mud);
    EXPECT_FLOAT_EQ(hill.m_mudThickness, 0.3f);
    ASSERT_EQ(hill.m_coins.size(), 3u);
    // [20,1.5,3,2,4] stands for two coins of tier 3, 1.5 above the road, at 20 and 20 + 4 = 24.
    // The long form after it is therefore the third coin, and its height of 9 is kept as it is,
    // without adding the road's.
    EXPECT_FLOAT_EQ(hill.m_coins[1].m_position.x, 24);
    EXPECT_FLOAT_EQ(hill.m_coins[1].m_position.y, hill.HillCurve().At(24) + 1.5f);
    EXPECT_EQ(hill.m_coins[1].m_value, 3);
    EXPECT_FLOAT_EQ(hill.m_coins[2].m_position.y, 9);
    // Fuel and props are measured from the road too: 2 + 1 = 3 at the end of the hill, and 8 + 0.6
    // = 8.6 for the crate on its top.
    EXPECT_FLOAT_EQ(hill.m_fuel.at(0).m_position.y, 3);
    EXPECT_TRUE(hill.m_props.at(0).m_waitForTrigger);
    EXPECT_FLOAT_EQ(hill.m_props.at(0).m_position.y, 8.6f);
    EXPECT_FLOAT_EQ(level.m_levelSections[1].Span(), 12);
}

TEST(StageFile, ReadsWhatWasWritten) {
    World world;
    const std::unique_ptr<Object> stage = ParseStage(R"({ "noiseAmplitude": 0.5, "sections": [
        { "hill": [[0,0],[30,4],[60,0]], "coins": [[9,1,2]] }, { "type": "Loop", "loopType": "Double" } ] })",
                                                     "A.json");
    // Comparing the texts also covers fields that the test doesn't name. The second parse gets
    // another file name, which mustn't show in what is written.
    const std::string written = ToJson(ToValue(*stage->Find<Level>()));
    const std::unique_ptr<Object> again = ParseStage(written, "B.json");
    EXPECT_EQ(ToJson(ToValue(*again->Find<Level>())), written);
    // Needed besides the texts, which would also match if the loopType were left out both times.
    EXPECT_EQ(again->Find<Level>()->m_levelSections.at(1).m_loopType, LevelSection::LoopType::Double);
}

struct BrokenStage {
    // Becomes the end of the test's name, so googletest needs it to be unique and without blanks.
    const char* name;
    const char* json;
    const char* message;  // file, line and key
};
class BrokenStages : public testing::TestWithParam<BrokenStage> {};

TEST_P(BrokenStages, AreRefusedWithFileLineAndKey) {
    World world;
    try {
        ParseStage(GetParam().json, "Broken.json");
        FAIL() << "it was read";
    } catch (const ContentError& error) {
        // A part of the message is enough, so a row may give just the key, such as props[1].
        EXPECT_NE(std::string(error.what()).find(GetParam().message), std::string::npos) << error.what();
    }
}

INSTANTIATE_TEST_SUITE_P(
    Files, BrokenStages,
    testing::Values(
        BrokenStage{"UnknownStageKey", R"({"sectons": []})", "Broken.json:1: sectons"},
        BrokenStage{"UnknownSectionKey",
                    "{\"sections\": [{\"hill\": [[0,0],[9,0]]},\n {\"type\": \"Ravine\", \"width\": 3}]}",
                    "Broken.json:2: sections[1].width"},
        BrokenStage{"UnknownName", R"({"sections": [{"type": "Trench"}]})", "sections[0].type"},
        BrokenStage{"EmptyHill", R"({"sections": [{"hill": []}]})", "sections[0].hill"},
        BrokenStage{"HillThatTurnsBack", R"({"sections": [{"hill": [[0,0],[9,0],[8,1]]}]})", "hill: key 3"},
        BrokenStage{"HoleBehindCars", R"({"sections": [{"type": "CarCrushing", "carCrushingLength": 40}]})",
                    "sections[0].carCrushingLength: must be 30"},
        BrokenStage{"CoinTier", R"({"sections": [{"coins": [[1,1,4]]}]})", "coins: tier 4"},
        BrokenStage{"CoinsWithoutEnd", R"({"sections": [{"coins": [[1,1], [60,1.1,2,1e9,4]]}]})", "coins[1]"},
        BrokenStage{"UnknownProp", R"({"sections": [{"props": [["Crate",1,1],["Crayt",1,1]]}]})", "props[1]"},
        BrokenStage{"SamplingStep", R"({"sections": [{"lengthSampleOffset": 0}]})", "lengthSampleOffset"},
        BrokenStage{
            "PropThatNeverWakes",
            "{\"sections\": [{\"hill\": [[0,0],[60,0]]}, {\"hill\": [[0,0],[9,0]], \"props\": [[\"Crate\",3,0],\n"
            "[\"Crate\",5,0]]}, {\"type\": \"FinishLine\"}]}",
            "Broken.json:2: sections[1].props[1]"},
        BrokenStage{"CarsThatNeverWake",
                    R"({"sections": [{"hill": [[0,0],[60,0]]}, {"type": "CarCrushing"}, {"type": "FinishLine"}]})",
                    "sections[1].type"},
        BrokenStage{
            "RoadBehindTheFinish",
            "{\"sections\": [{\"hill\": [[0,0],[60,0]]},\n {\"type\": \"FinishLine\"}, {\"hill\": [[0,0],[60,0]]}]}",
            "Broken.json:2: sections[1].type"},
        BrokenStage{"NoHill", R"({"sections": [{"type": "FinishLine"}]})", "sections: a stage needs a hill"}),
    [](const auto& row) { return row.param.name; });
