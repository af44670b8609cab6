// Crashed trucks, and trucks made whole again.
#include <gtest/gtest.h>

#include <cmath>
#include <functional>

#include "game/vehicle/AntennaSection.h"
#include "game/vehicle/Drive.h"

namespace {

// Where everything is that moves, after each half second of the same drive.
std::vector<Vec2> DriveAway(Drive& drive) {
    // Puts the truck back at the start, and this must also undo whatever happened to it before.
    // Gas is on for three half seconds and off for the fourth, twice over, which makes 4 s.
    drive.Put({5, drive.Truck().m_spawnHeight});
    std::vector<Vec2> track;
    for (int i = 0; i < 8; ++i) {
        drive.m_gas = i % 4 != 3;
        drive.Step(0.5);
        for (const Body* body : drive.Truck().GetObject().FindAllInChildren<Body>()) {
            // Bodies that physics does not move are left out. The others are added in the order
            // they are found, so two tracks can be compared entry by entry.
            if (!body->IsKinematic()) track.push_back(body->Position());
        }
    }
    EXPECT_FALSE(drive.Truck().IsDead());
    return track;
}

struct EndCase {
    const char* name;
    std::function<void(TruckController&)> end;
};
class TruckReset : public testing::TestWithParam<EndCase> {};

TEST_P(TruckReset, MakesItAsGoodAsNew) {
    std::vector<Vec2> bumps;
    for (float x = -50; x < 300; x += 1) bumps.push_back({x, 0.5f * std::sin(x * 0.3f)});
    // The lambda ends the fresh drive, and its world with it, before the used one is made.
    const std::vector<Vec2> asNew = [&] {
        Drive fresh("Micro", bumps);
        return DriveAway(fresh);
    }();

    Drive used("Micro", bumps);
    used.Gas(3);
    GetParam().end(used.Truck());
    used.Step(2);
    // Compared exactly, without a tolerance: the same steps from the same state give the same
    // numbers, so any speed, joint or timer left over shows up.
    EXPECT_EQ(DriveAway(used), asNew);
}

INSTANTIATE_TEST_SUITE_P(
    After, TruckReset,
    testing::Values(EndCase{"ADrive", [](TruckController&) {}},
                    EndCase{"LosingItsMascot", [](TruckController& truck) { truck.ForceAntennaBreak(0); }},
                    EndCase{"AnEmptyTank", [](TruckController& truck) { truck.TriggerOutOfFuelDeath(); }},
                    EndCase{"ABrokenAxle", [](TruckController& truck) { truck.BreakAxle(0); }},
                    EndCase{"ABoost", [](TruckController& truck) { truck.Boost(); }}),
    [](const auto& row) { return row.param.name; });

}  // namespace
