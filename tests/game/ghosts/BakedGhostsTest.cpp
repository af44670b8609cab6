// The ghosts that come with the game, raced on their stages. When one is late,
// its stage or truck drives differently now: ./play --bake-ghosts records them anew.
#include <filesystem>

#include "engine/physics/Joint.h"
#include "game/TestRace.h"
#include "game/ghosts/RaceRecorder.h"
#include "game/ghosts/ReplayManager.h"

namespace {

// One test for each stage; the parameter is the name of the stage's file without its extension.
class BakedGhosts : public testing::TestWithParam<std::string> {};

TEST_P(BakedGhosts, ComeInAsTheirRecordsSay) {
    TestRace race(GetParam(), "Micro");
    Level& level = race.GetLevel();
    const StageInfo& stage = *level.StageInfo();
    ASSERT_EQ(stage.m_name, GetParam());
    race.Truck().GetObject().SetActive(false);  // only the ghosts drive
    ReplayManager& manager = *Game::ReplayManager();
    manager.LoadReplays(stage.m_id);
    auto& slots = manager.GetTrackReplaysForTrack(stage.m_id).m_VorlaReplayDesc;
    // A copy, because `slots` is a reference to the manager's own list, which the loop overwrites.
    const auto ghosts = slots;
    for (size_t i = 0; i < ghosts.size(); ++i) {
        // at() throws when the stage lists fewer ghosts than there are slots, so a missing record
        // cannot pass unnoticed.
        const StageInfo::Ghost& record = stage.m_ghosts.at(i);
        ASSERT_TRUE(ghosts[i]) << record.m_resourceName;
        EXPECT_EQ(ghosts[i]->m_trackVersion, stage.m_version);
        EXPECT_EQ(ghosts[i]->m_distanceCovered, record.m_distance);
        EXPECT_EQ(ghosts[i]->m_timeTaken, record.m_time);

        // Has to happen before the reset and the start, after which the opponent is expected to be
        // there.
        slots = {ghosts[i]};  // nobody else to choose
        level.Reset(false);
        level.StartRace();
        ASSERT_TRUE(level.OpponentTruckController()) << record.m_resourceName;
        EXPECT_EQ(level.OpponentTruck()->Name(), record.m_truckType);
        const TruckController& ghost = *level.OpponentTruckController();
        // The record's distance serves as the finish line, also for a ghost that never reached the
        // real one. The limit of 120 s ends the loop for a ghost that got stuck; the time check
        // then reports it.
        const auto end = static_cast<float>(record.m_distance);
        while (ghost.PlayerPosition() < end && level.RaceTime() < 120) race.GetWorld().Frame(World::k_step);
        const RaceData run = *RaceRecorder::ExtractData(ghosts[i]->m_ghostData, false);
        EXPECT_NEAR(level.RaceTime(), run.m_time, 0.05f) << record.m_resourceName;
        // The time inside the recording is compared with the stage's record for completed runs
        // alone.
        if (record.m_completedStage) {
            EXPECT_FLOAT_EQ(run.m_time, record.m_time);
        }
    }
}

std::vector<std::string> AllStages() {
    std::vector<std::string> stages;
    for (const auto& entry : std::filesystem::directory_iterator(AssetFolder() + "/stages")) {
        const std::string name = entry.path().stem();
        if (entry.is_regular_file() && name != "Playground") stages.push_back(name);
    }
    // A directory is listed in no particular order; sorting gives the tests the same order on
    // every machine.
    std::ranges::sort(stages);
    return stages;
}
// The stage's name becomes part of the test's name, so it has to consist of letters, digits and
// underscores.
INSTANTIATE_TEST_SUITE_P(Ghosts, BakedGhosts, testing::ValuesIn(AllStages()),
                         [](const auto& row) { return row.param; });

}  // namespace
