#include <gtest/gtest.h>

#include "game/vehicle/Drive.h"

TEST(Truck, StandsStillAndReachesItsTopSpeed) {
    Drive drive("Micro");
    drive.Step(1);
    EXPECT_NEAR(drive.Position().x, 0, 0.01);
    EXPECT_NEAR(drive.Position().y, drive.Truck().m_spawnHeight, 0.02);
    drive.Gas(4);
    EXPECT_NEAR(drive.Velocity().x, 13.9, 0.3);
    EXPECT_FALSE(drive.Truck().IsDead());
}
