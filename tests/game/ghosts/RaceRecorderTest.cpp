/*
 * Records a truck on a small stage and lets a second truck race the recording, to see that it
 * keeps to place and time. A test calls StartRecording, drives the player's truck, then calls
 * StartGhost, which stops the recorder and hands its data to a second one in replay mode. Drive
 * notes the position before each physics step, so the same index in two drives means the same
 * moment. Respawns are made by hand: moving the truck, pausing the recorder and adding a restart
 * event.
 */
#include <gtest/gtest.h>

#include <glm/geometric.hpp>

#include "engine/physics/Body.h"
#include "engine/physics/Joint.h"
#include "game/ghosts/RaceRecorder.h"
#include "game/track/TestStage.h"
#include "game/vehicle/Truck.h"
#include "game/vehicle/TruckController.h"

namespace {

constexpr const char* k_hills = R"({"environmentType": "Tropical", "sections": [
    {"hill": [[0, 0], [40, 0], [60, 2], [80, 0], [100, 3], [130, 0], [200, 0]]}, {"type": "FinishLine"}]})";

// A truck that is recorded on the player's lane, and another that races the recording.
class Recording : public testing::Test {
protected:
    // The order of loading matters: the player's truck is the first in the list and is recorded,
    // the one loaded last is the ghost.
    TruckController& LoadTruck(bool isPlayer) {
        Truck& truck = *Clone(*FindTemplate("Micro")).Find<Truck>();
        truck.LoadController("Micro", isPlayer);
        m_trucks.push_back(&truck);
        return *truck.TruckController();
    }
    void StartRecording() {
        m_recorder.SetTarget(m_trucks.front());
        m_recorder.Restart();
        m_recorder.SetEnabled(true);
    }
    // Gas held; where the truck was before each step.
    std::vector<Vec2> Drive(const TruckController& truck, double seconds) {
        std::vector<Vec2> places;
        for (int i = 0; i < seconds / World::k_step; ++i) {
            places.push_back(truck.RigidBodyNear()->Position());
            m_stage.GetWorld().Frame(World::k_step);
        }
        return places;
    }
    // The recorder is stopped before the ghost is loaded, so its data ends with the player's
    // drive.
    TruckController& StartGhost() {
        m_recorder.SetEnabled(false);
        TruckController& ghost = LoadTruck(false);
        m_playback.SetReplay(true);
        EXPECT_TRUE(m_playback.SetData(m_recorder.Data()));
        m_playback.SetTarget(m_trucks.back());
        m_playback.SetEnabled(true);
        m_playback.SetSelfApply(true);
        return ghost;
    }

    TestStage m_stage{k_hills};
    // Has to stand above m_player, whose initialiser already adds a truck to it.
    std::vector<Truck*> m_trucks;
    TruckController& m_player = LoadTruck(true);
    RaceRecorder& m_recorder = m_stage.GetLevel().GetObject().AddDisabled<RaceRecorder>();
    RaceRecorder& m_playback = m_stage.GetLevel().GetObject().AddDisabled<RaceRecorder>();
};

TEST_F(Recording, IsAsEvenAnHourAfterTheStart) {
    World& world = m_stage.GetWorld();
    m_player.GetObject().SetActive(false);
    // Without a higher limit the hour would not pass in one frame. The truck is switched off
    // meanwhile, and the odd 13 ms keep the start off a round tenth of a second.
    world.SetLargestFrame(3600);
    world.Frame(3600.013);
    m_player.GetObject().SetActive(true);
    StartRecording();
    Drive(m_player, 5);
    const auto race = RaceData::Read(m_recorder.Data(), true);
    ASSERT_TRUE(race);
    // Five seconds give 50 samples a tenth of a second apart, from 0 to 490 hundredths, and one
    // more that reading puts in front.
    ASSERT_EQ(race->m_numSamples, 51);
    for (int i = 1; i < 51; ++i) EXPECT_EQ(race->m_samples[static_cast<size_t>(i)].m_quantizedTime, (i - 1) * 10);
}

TEST_F(Recording, IsRacedAgainOnRollingWheels) {
    StartRecording();
    m_player.SetRightInput(true);
    const std::vector<Vec2> driven = Drive(m_player, 10);

    TruckController& ghost = StartGhost();
    // One second less than was recorded, so the recording does not run out during the comparison.
    const std::vector<Vec2> raced = Drive(ghost, 9);
    for (size_t i = 0; i < raced.size(); ++i) EXPECT_LT(glm::distance(raced[i], driven[i]), 0.1f) << "step " << i;
    const auto& axle = ghost.m_axles.front();
    // The angular velocity is in degrees. Rolling forward turns the wheel clockwise, which counts
    // as negative, hence the minus.
    const float rolled = -glm::radians(axle.m_wheelJointLeft->Connected()->AngularVelocity()) * axle.m_wheelRadius;
    EXPECT_NEAR(rolled, ghost.RigidBodyNear()->Velocity().x, 3);

    // Where the recording ends, physics takes over, at speed.
    const std::vector<Vec2> last = Drive(ghost, 1);
    EXPECT_TRUE(m_playback.IsFinished());
    EXPECT_NEAR(last.back().x, driven.back().x, 1);
}

TEST_F(Recording, ARespawnedGhostIsAtTheCheckpointAtOnceAndKeepsItsGas) {
    StartRecording();
    m_player.SetRightInput(true);
    const float death = Drive(m_player, 5.5).back().x;
    // The order matters: the truck is moved first, then the recorder is off for a second, and the
    // restart is entered with a time just after the 5.5 s driven.
    m_player.ResetPosition(false, {0, 1}, 0, {0, 0}, 0);  // the race's clock stands still for a second
    m_recorder.SetEnabled(false);
    Drive(m_player, 1);
    m_recorder.SetEnabled(true);
    m_player.SetRightInput(true);
    m_recorder.AddRestartEvent(5.507f);
    Drive(m_player, 3);

    TruckController& ghost = StartGhost();
    EXPECT_NEAR(Drive(ghost, 5.5).back().x, death, 1.5);  // it waits there for the respawn
    int betweenSteps = 0;
    // Counts the places between the checkpoint and the death. One second after the respawn the
    // truck is still expected within 3 m of the start, so a place in between would mean that it
    // slid.
    for (const Vec2 place : Drive(ghost, 1)) betweenSteps += place.x > 3 && place.x < death - 1.5f;
    EXPECT_EQ(betweenSteps, 0) << "slid back instead of being there";
    EXPECT_TRUE(ghost.RightInput());
}

// There is room for ten respawns.
TEST_F(Recording, StaysInTimeHoweverOftenThePlayerRespawns) {
    StartRecording();
    for (int i = 0; i < 12; ++i) {
        Drive(m_player, 1);  // waiting, while the race's clock stands
        // Sets the race's clock back to 2 s each time, twelve times in all, two more than there is
        // room for.
        m_recorder.AddRestartEvent(2);
    }
    Drive(m_player, 1);
    m_recorder.SetEnabled(false);
    const auto run = RaceRecorder::ExtractData(m_recorder.Data(), true);
    ASSERT_TRUE(run);
    // 2 s from the last respawn plus the final second make 3, although 13 s were driven. The
    // margin allows for samples a tenth of a second apart.
    EXPECT_NEAR(run->m_samples[static_cast<size_t>(run->m_numSamples - 1)].Time(), 3, 0.15);
}

}  // namespace
