// The ghosts that come with the game, raced on their stages. When one is late,
// its stage or truck drives differently now: ./play --bake-ghosts records them anew.
#include "engine/physics/Joint.h"
#include "game/TestRace.h"
#include "game/ghosts/RaceRecorder.h"
#include "game/ghosts/ReplayManager.h"

namespace {

class BakedGhosts : public testing::TestWithParam<const char*> {};

TEST_P(BakedGhosts, ComeInAsTheirRecordsSay) {
    TestRace race(GetParam(), "Micro");
    Level& level = race.GetLevel();
    const StageInfo& stage = *level.StageInfo();
    ReplayManager& manager = *Game::ReplayManager();
    manager.LoadReplays(stage.m_id);
    auto& slots = manager.GetTrackReplaysForTrack(stage.m_id).m_VorlaReplayDesc;
    const auto ghosts = slots;
    for (size_t i = 0; i < ghosts.size(); ++i) {
        const StageInfo::Ghost& record = stage.m_ghosts.at(i);
        ASSERT_TRUE(ghosts[i]) << record.m_resourceName;
        EXPECT_EQ(ghosts[i]->m_trackVersion, stage.m_version);
        EXPECT_EQ(ghosts[i]->m_distanceCovered, record.m_distance);
        EXPECT_EQ(ghosts[i]->m_timeTaken, record.m_time);

        slots = {ghosts[i]};  // nobody else to choose
        level.Reset(false);
        level.StartRace();
        ASSERT_TRUE(level.OpponentTruckController()) << record.m_resourceName;
        EXPECT_EQ(level.OpponentTruck()->Name(), record.m_truckType);
        const TruckController& ghost = *level.OpponentTruckController();
        float time = 0;
        const auto end = static_cast<float>(record.m_distance);
        for (; time < 100 && ghost.PlayerPosition() < end; time += 0.02f) race.GetWorld().Frame(0.02);
        const RaceData run = *RaceRecorder::ExtractData(ghosts[i]->m_ghostData, false);
        EXPECT_NEAR(time, run.m_time, 0.1f) << record.m_resourceName;
        if (record.m_completedStage) {
            EXPECT_FLOAT_EQ(run.m_time, record.m_time);
        }
    }
}

INSTANTIATE_TEST_SUITE_P(Ghosts, BakedGhosts,
                         testing::Values("Tropical01", "Tropical02", "Tropical03", "Tropical04", "Tropical05",
                                         "Tropical06", "Tropical07", "Canyon11", "Snow16", "CanyonNight24",
                                         "SnowNight28", "TropicalSunset33"),
                         [](const auto& row) { return std::string(row.param); });

}  // namespace
