// Stunts of the player's truck, and the bar that they fill.
#include <gmock/gmock.h>

#include "PlayersTruck.h"
#include "engine/audio/Audio.h"
#include "engine/base/Codes.h"
#include "ui/framework/ScreenNames.h"

using testing::ElementsAre;

namespace {

class Stunts : public PlayersTruckScene {
protected:
    Stunts() { Hear(EnumTypeOf(UIEventCode{})); }
    // Held in the air, turning as fast as told; no solver in between.
    void Fly(double seconds, float degrees) {
        const double steps = seconds / World::k_step;
        for (int i = 0; i < steps; ++i) {
            // Placing the truck anew before each frame pins it at x 10, y 60, so that only its
            // angle changes. The angle grows evenly from 0 to just short of degrees, since i stays
            // below steps: Fly(1.2, 690) passes 270 and 630 but never quite shows 690.
            Truck().ResetPosition(false, {10, 60}, degrees * static_cast<float>(i / steps), {0, 0}, 0);
            m_world.Frame(World::k_step);
        }
    }
    void Land() {
        PutTruckAt(10);
        Wait(0.5);
    }
};

// A jump of 1.3 s earns nothing, while one of 2 s earns about 2 and not just the part above the
// threshold. The exact event list also shows that the short jump raised neither event.
TEST_F(Stunts, ALongJumpCountsFromItsStart) {
    Fly(1.3, 0);
    Land();
    EXPECT_EQ(m_tracker->LevelXP(), 0) << "too short";
    Fly(2, 0);
    Land();
    EXPECT_NEAR(m_tracker->LevelXP(), 2, 0.2f);
    EXPECT_THAT(m_events, ElementsAre("StuntAirStart", "StuntAirEnd"));
}

TEST_F(Stunts, TheWorldSoundsDullWhileTheTruckFlies) {
    const AudioMixer& mixer = m_world.Service<Audio>().Mixer();
    m_tracker->m_lowpassFilterEnabled = true;
    for (const bool crashes : {false, true}) {
        // 1.3 s is long enough to bring the AirTime snapshot, though the same flight is too short
        // to earn XP in the test above.
        Fly(1.3, 0);
        EXPECT_EQ(mixer.Snapshot(), AudioSnapshot::AirTime);
        if (crashes)
            Truck().ForceAntennaBreak(0);
        else
            PutTruckAt(10);
        Wait(0.1);
        EXPECT_EQ(mixer.Snapshot(), AudioSnapshot::InGame) << (crashes ? "crashed" : "landed");
    }
}

TEST_F(Stunts, FlipsCountInBothDirections) {
    Fly(1.2, 690);
    Land();
    EXPECT_EQ(m_tracker->FlipCount(), 2) << "at 270 and at 630 degrees";
    EXPECT_EQ(m_tracker->LevelXP(), 6);
    Fly(1.2, -300);
    Land();
    EXPECT_EQ(m_tracker->FlipCount(), 3);
    EXPECT_THAT(m_events, ElementsAre("StuntBackFlip", "StuntBackFlip", "StuntBackFlip", "StuntFlip", "StuntFlip"));
}

TEST_F(Stunts, ALockedBarOpensWhenItsTimeHasPassed) {
    m_tracker->SetXP(12);
    EXPECT_TRUE(m_tracker->IsBarFull());
    m_tracker->IssueReward();
    EXPECT_TRUE(m_tracker->IsLocked());
    Fly(2, 0);
    Land();
    EXPECT_TRUE(m_tracker->IsLocked());
    EXPECT_EQ(m_tracker->LevelXP(), 0) << "stunts fill nothing while it is locked";

    // A lock lasts 24 hours: after 18.5 there are 5.5 left, and the further 5.6 carry the clock
    // 0.1 hours past its end.
    m_clock.Advance(18.5 * 3600);
    EXPECT_NEAR(m_tracker->SecondsUntilNextStuntChest(), 5.5 * 3600, 60);
    EXPECT_EQ(m_tracker->UnlockCost(), 140);
    m_clock.Advance(5.6 * 3600);
    Wait(0.1);
    EXPECT_EQ(m_tracker->XP(), 0);
}

TEST_F(Stunts, DamagedLockTimesStartANewPeriod) {
    for (const std::string& damaged : {std::string("no base64!"), ToBase64("tomorrow")}) {
        // Text that is not base64 and text that decodes to no time must both lead to a fresh lock
        // of 24 hours.
        VorlaPlayerPrefs::SetString(StuntTracker::k_unlockTimeKey, damaged);
        ASSERT_TRUE(m_tracker->UnlockTime());
        EXPECT_NEAR(m_tracker->SecondsUntilNextStuntChest(), 24 * 3600, 2) << damaged;
    }
    m_tracker->UnlockNow();
    m_tracker->UnlockCost();  // starts one, too
    m_clock.Advance(60);
    EXPECT_EQ(m_tracker->UnlockCost(), 500);
}

}  // namespace
