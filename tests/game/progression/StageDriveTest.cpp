// Every stage of this build, driven to its finish.
#include "game/TestRace.h"

namespace {

struct DriveCase {
    const char *stage, *truck;
};
class StageDrive : public testing::TestWithParam<DriveCase> {};

TEST_P(StageDrive, Finishes) {
    TestRace race(GetParam().stage, GetParam().truck);
    const bool hasFinished = race.Drive(90);
    if (std::getenv("TIMES")) std::printf("%s %s\n", GetParam().stage, race.HowItEnded().c_str());
    EXPECT_TRUE(hasFinished) << race.HowItEnded();
}

INSTANTIATE_TEST_SUITE_P(
    Trucks, StageDrive,
    testing::Values(DriveCase{"Tropical01", "Micro"}, DriveCase{"Tropical01", "Buggy"}, DriveCase{"Tropical01", "Monster"}),
    [](const auto& row) { return std::string(row.param.stage) + row.param.truck; });

TEST(RunRecord, KeepsTheBest) {
    TestRace race("Tropical01", "Micro");
    const StageInfo& stage = *race.GetLevel().StageInfo();
    EXPECT_EQ(stage.PbAsString(), "0m");
    ASSERT_TRUE(race.Drive(60));
    race.GetWorld().Frame(0.02);
    const float time = race.GetLevel().RaceTime();
    EXPECT_EQ(stage.BestTime(), time);
    EXPECT_EQ(stage.BestVehicle(), VehicleType::Micro);
    EXPECT_EQ(stage.BestDistance(), 240);
    EXPECT_TRUE(race.Truck().HasSetNewRecord());

    // Giving up on the way takes nothing back.
    race.GetLevel().Reset(false);
    race.Drive(5);
    race.GetLevel().FinishRace();
    EXPECT_EQ(stage.BestTime(), time);
    EXPECT_EQ(stage.BestDistance(), 240);
    EXPECT_FALSE(race.Truck().HasSetNewRecord());
    EXPECT_EQ(stage.Runs(), 2);
    EXPECT_GT(SaveManager::Current()->m_metresTravelled, 280);
}

}  // namespace
