// Every stage of this build, driven to its finish.
#include "engine/audio/AudioSource.h"
#include "game/TestRace.h"
#include "game/shell/Save.h"
#include "game/track/obstacles/FinishLineSection.h"

namespace {

// Drives whole races on real stages and checks what they leave behind. Each row pairs a stage with
// a truck, and the driven test respawns at the checkpoints on its way to the finish. The tests
// below it drive one stage only and then look at the cheering, the stored record and the coins
// waiting for the server. They step one more frame after the race before they look.
struct StageCase {
    const char *stage, *truck;
};
class StageDrive : public testing::TestWithParam<StageCase> {};

// With a stop at each checkpoint: who falls must be able to go on from there.
TEST_P(StageDrive, ReachesTheFinish) {
    TestRace race(GetParam().stage, GetParam().truck);
    // The checkpoint used last, kept as an address. This needs the sections to lie in one block in
    // track order and to stay there through Reset; null lets the first checkpoint pass the test.
    const LevelSection* last = nullptr;
    race.m_eachStep = [&] {
        for (const LevelSection& section : race.GetLevel().m_levelSections) {
            // Without the comparison with last, a truck set back at a checkpoint would respawn
            // there again and again.
            if (section.m_type != LevelSection::LevelSectionType::Checkpoint || &section <= last) continue;
            // Sections come in track order, so the first checkpoint not yet passed by 2 ends the
            // search.
            if (race.Position().x < section.m_endPos.x + 2) break;
            last = &section;
            race.GetLevel().Reset(true);
            race.GetLevel().RespawnStart();
        }
    };
    EXPECT_TRUE(race.Drive(90)) << race.HowItEnded();
}

// The trucks that a player has by then.
INSTANTIATE_TEST_SUITE_P(Stages, StageDrive,
                         testing::Values(StageCase{"Tropical01", "Micro"}, StageCase{"Tropical01", "Buggy"},    //
                                         StageCase{"Tropical02", "Micro"}, StageCase{"Tropical02", "Monster"},  //
                                         StageCase{"Tropical02", "Boat"},  // slow, and its bow slides under crates
                                         StageCase{"Tropical03", "Micro"}, StageCase{"Tropical03", "Buggy"},    //
                                         StageCase{"Tropical04", "Micro"}, StageCase{"Tropical04", "Buggy"},    //
                                         StageCase{"Tropical05", "Buggy"}, StageCase{"Tropical05", "Tank"},     //
                                         StageCase{"Tropical06", "Buggy"}, StageCase{"Tropical06", "Monster"},  //
                                         StageCase{"Tropical07", "Buggy"}, StageCase{"Tropical07", "Monster"}),
                         [](const auto& row) { return std::string(row.param.stage) + row.param.truck; });

TEST(FinishLine, IsCheeredWhenTheTruckComesThrough) {
    TestRace race("Tropical01", "Micro");
    const auto isHeard = [&] {
        return race.GetWorld()
            .Find<FinishLineSection>()
            ->GetObject()
            .FindChild("Cheers")
            ->Find<AudioSource>()
            ->IsPlaying();
    };
    // Asked before the drive as well, or a sound that plays from the start would pass.
    EXPECT_FALSE(isHeard());
    ASSERT_TRUE(race.Drive(60));
    race.GetWorld().Frame(0.02);
    EXPECT_TRUE(isHeard());
}

TEST(RunRecord, KeepsTheBest) {
    TestRace race("Tropical01", "Micro");
    const StageInfo& stage = *race.GetLevel().StageInfo();
    EXPECT_EQ(stage.PbAsString(), "0m");
    ASSERT_TRUE(race.Drive(60));
    race.GetWorld().Frame(0.02);
    const float time = race.GetLevel().RaceTime();
    // Compared exactly: the record holds the race time itself, not a rounded one.
    EXPECT_EQ(stage.BestTime(), time);
    EXPECT_EQ(stage.BestVehicle(), VehicleType::Micro);
    EXPECT_EQ(stage.BestDistance(), 240);
    EXPECT_TRUE(race.Truck().HasSetNewRecord());

    // Giving up on the way takes nothing back.
    race.GetLevel().Reset(false);
    // The result is ignored, since this run is meant to stop short of the finish.
    race.Drive(5);
    race.GetLevel().FinishRace();
    EXPECT_EQ(stage.BestTime(), time);
    EXPECT_EQ(stage.BestDistance(), 240);
    EXPECT_FALSE(race.Truck().HasSetNewRecord());
    EXPECT_EQ(stage.Runs(), 2);
    // The first run's 240 can't reach 280 alone, so the abandoned run must count too.
    EXPECT_GT(SaveManager::Current()->m_metresTravelled, 280);
}

TEST(RunRecord, TellsTheServerOfCoinsUntilItKnows) {
    TestRace race("Tropical01", "Micro");
    ASSERT_TRUE(race.Drive(60));
    race.GetWorld().Frame(0.02);
    EXPECT_GT(SaveManager::Current()->m_coinsCollectedThisRun, 0);
    // Calls the completion handler by hand, as a successful cloud save would; only then does the
    // count go back to 0.
    VorlaSaveManager::CloudSaveComplete()(true, ValueMap{});
    EXPECT_EQ(SaveManager::Current()->m_coinsCollectedThisRun, 0);
}

}  // namespace
