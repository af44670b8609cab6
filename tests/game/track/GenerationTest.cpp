// Stages that consist of others, and random ones.

#include <algorithm>
#include <set>

#include "engine/render/Material.h"
#include "engine/render/Model.h"
#include "engine/render/Sprite.h"
#include "game/progression/SetLibrary.h"
#include "game/shell/Game.h"
#include "game/track/TestStage.h"

using SectionType = LevelSection::LevelSectionType;

namespace {

// The stage's own part only: no track is built.
struct Sections {
    // Lays out the sections in a small world of its own and leaves out the track. The stage is
    // cloned before its tasks run, as they change the list of sections. Then up to 20 frames pass
    // until the hills are there; if they never come, the checks in the tests fail.
    explicit Sections(const std::string& json, const SetLibrary::Set& set = {}) {
        Object& game = Object::Create("Game");
        // Disabled, so that the game can be found by others without starting up itself.
        game.AddDisabled<Game>();
        game.Add<SetLibrary>([&](SetLibrary& library) { library.m_sets = {set}; });
        const std::unique_ptr<Object> stage = ParseStage(json, "Test.json");
        level = Clone(*stage).Find<Level>();
        level->CreateInitializeTasks().ExecuteNow();
        for (int i = 0; i < 20 && level->HillCurveCombined().Keys().empty(); ++i) world.Frame(0.02);
    }
    int Count(SectionType type) const {
        return static_cast<int>(std::ranges::count(level->m_levelSections, type, &LevelSection::m_type));
    }
    // Declared before level: objects need a world when they are made, and the reference goes
    // before the world does.
    World world;
    Ref<Level> level;
};

}  // namespace

TEST(Generation, OnlyTheLastFinishOfAppendedStagesStays) {
    // The same stage is appended twice with an unknown one between them, which is passed over.
    // Each finish but the last becomes a fuel can.
    Sections stage(R"({ "levelsToAppend": ["Tropical01", "NoSuchStage", "Tropical01"],
                        "sections": [ { "hill": [[5,1],[40,3]] }, { "type": "FinishLine" } ] })");
    EXPECT_EQ(stage.Count(SectionType::FinishLine), 1);
    EXPECT_EQ(stage.level->m_levelSections.back().m_type, SectionType::FinishLine);
    const LevelSection& second = stage.level->m_levelSections[1];
    ASSERT_EQ(second.m_fuel.size(), 1u) << "a can where a finish was";
    // The hill runs from 5 to 40 and so is 35 long, which puts the old finish, and now the can, at
    // 35.
    EXPECT_FLOAT_EQ(second.ToWorld(second.m_fuel[0].m_position).x, 35);
    EXPECT_GT(stage.level->m_levelSections[2].m_startPos.x, second.m_startPos.x);

    // The files themselves stay as they are.
    EXPECT_TRUE(FindStage("Tropical01")->Find<Level>()->m_levelSections[0].m_fuel.empty());
}

TEST(Generation, SameSeedSameStageAndNothingForbidden) {
    SetLibrary::Set set;
    // Loops and water are switched off, and no seed may bring them back.
    set.m_waterPool = set.m_loopStandard = false;
    std::set<float> lengths;
    for (int seed = 1; seed <= 12; ++seed) {
        const std::string json = R"({ "levelType": "Randomised", "minChunks": 4, "maxChunks": 7,
                                      "difficultyCurve": [[0,0],[1,8]], "randomSeed": )" +
                                 std::to_string(seed) + "}";
        const Sections stage(json, set);
        EXPECT_EQ(stage.Count(SectionType::FinishLine), 1);
        EXPECT_EQ(stage.Count(SectionType::Loop), 0);
        for (const LevelSection& section : stage.level->m_levelSections) EXPECT_FALSE(section.m_waterPool);
        const float length = stage.level->GetLevelDistance();
        lengths.insert(length);

        // The start counts as a can, as the tank is full there. With cans at 500 and 1000 a stage
        // of 1500 passes; without the second one the gap of 1000 fails. The last gap, from can to
        // finish, is checked after the loop.
        float lastCan = 0;
        for (const LevelSection& section : stage.level->m_levelSections) {
            for (const LevelSection::Fuel& can : section.m_fuel) {
                const float x = section.ToWorld(can.m_position).x;
                EXPECT_LT(x - lastCan, 560) << "a tank lasts 50 s; seed " << seed;
                lastCan = x;
            }
        }
        EXPECT_LT(length - lastCan, 560) << "seed " << seed;
    }
    // A set keeps equal lengths once, so at least 7 of the 12 seeds must differ.
    EXPECT_GT(lengths.size(), 6u) << "every seed gives much the same stage";
}

TEST(Track, IsntBuiltWithAHoleWhereNobodyKnowsTheObstacle) {
    TestStage stage(
        R"({ "sections": [ { "hill": [[0,0],[40,0]] }, { "type": "SeeSaw" }, { "type": "FinishLine" } ] })");
    World& world = stage.GetWorld();
    // Shows that there was a track to begin with. Otherwise the last check would pass on a stage
    // that was never built.
    ASSERT_FALSE(world.FindByTag("LevelAsset", Inactive::Include).empty());

    SetLogConsole(false);
    std::string log;
    // Collects lines for as long as it lives, so it has to exist before the frame that builds the
    // track anew.
    const LogListener listener([&](const LogLine& line) { log += line.text; });
    stage.GetLevel().m_levelSections[1].m_type = static_cast<SectionType>(99);  // as one without a row
    stage.GetLevel().m_environmentType = EnvironmentType::Snow;                 // so that it is built anew
    world.Frame(0.02);
    EXPECT_NE(log.find("obstacle 99"), log.npos) << log;
    // One unknown obstacle takes away the whole track, hidden parts included, instead of leaving a
    // gap to fall into.
    EXPECT_TRUE(world.FindByTag("LevelAsset", Inactive::Include).empty());
}
