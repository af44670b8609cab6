/*
 * Drives the test truck over generated ground and checks its speed, its climbing and its landing.
 * Line samples a height function into points for MakeGround, and PutTruck sets the truck on it.
 * Each test runs twice, with a fresh truck and with one that has been through a rough time first,
 * and must meet the same numbers both times.
 */
#include <gmock/gmock.h>

#include <cmath>

#include "TestTruck.h"

namespace {

std::vector<Vec2> Line(
    float from, float to, const std::function<float(float)>& height = [](float) { return 0.0f; }) {
    std::vector<Vec2> points;
    // Steps of 0.5 add up exactly in a float, so the end point is included: -30 to 400 gives 861
    // points.
    for (float x = from; x <= to; x += 0.5f) points.push_back({x, height(x)});
    return points;
}

// 25 m of slope that begin and end in a curve of 12 m radius.
float Hill(float x, float degrees) {
    const float a = degrees * k_radians, radius = 12, length = 25;
    // At 45 degrees the curve is 8.5 m long and lifts by 3.5 m, and the straight runs for 17.7 m.
    // The top is then 24.7 m high and begins at x = 34.6.
    const float curve = radius * std::sin(a), lift = radius * (1 - std::cos(a)), run = length * std::cos(a);
    if (x <= 0) return 0;
    if (x <= curve) return radius - std::sqrt(radius * radius - x * x);
    if (x <= curve + run) return lift + (x - curve) * std::tan(a);
    const float top = 2 * lift + length * std::sin(a), rest = 2 * curve + run - x;
    return rest <= 0 ? top : top - (radius - std::sqrt(radius * radius - rest * rest));
}

// Every truck is driven fresh, and again after it was flipped, frozen,
// released, taken off the track, put back and reset: what the solver forgets on
// the way (masses, anchors, full turns) would show.
class TruckTest : public testing::TestWithParam<bool> {
protected:
    void Run(double seconds) {
        for (int i = 0; i < std::lround(seconds / World::k_step); ++i) m_world.Frame(World::k_step);
    }

    TestDriver& PutTruck(Vec2 position) {
        TestDriver& driver = *MakeTestTruck(position).Find<TestDriver>();
        if (!GetParam()) return driver;
        // High enough to spin and fall for the steps below without meeting the ground.
        driver.PutAt(position + Vec2(0, 300));
        driver.m_gas = true;
        Run(4);
        // Angles have to count on past a full turn, or this could not exceed 360.
        EXPECT_GT(driver.m_near->Angle(), 360);
        driver.m_gas = false;
        const std::vector<Body*> bodies = driver.GetObject().FindAllInChildren<Body>();
        for (Body* body : bodies) {
            body->SetKinematic(true);
            body->SetVelocity({0, 0});
            body->SetAngularVelocity(0);
        }
        const float frozenAt = driver.m_near->Position().y;
        Run(0.5);
        // Compared exactly: a kinematic body without velocity must not creep at all.
        EXPECT_EQ(driver.m_near->Position().y, frozenAt);
        for (Body* body : bodies) body->SetKinematic(false);
        Run(0.5);
        EXPECT_LT(driver.m_near->Position().y, frozenAt - 1);
        driver.GetObject().SetActive(false);
        Run(0.5);
        driver.GetObject().SetActive(true);
        // Also sets the angle back to 0 and clears what the driver noted during the flight.
        driver.PutAt(position);
        return driver;
    }

    World m_world;
};

TEST_P(TruckTest, DrivesOnTheFlat) {
    MakeGround(Line(-30, 400));
    TestDriver& driver = PutTruck({0, k_spawnHeight});
    Run(2);
    EXPECT_NEAR(driver.m_near->Position().y, k_spawnHeight, 0.03f);
    driver.m_gas = true;
    Run(10);
    // The rim moves at half the diameter times 1600 / diameter, so 800 degrees' worth a second
    // whatever the wheel size: 13.96 m/s, a little less as the torque fades near it.
    EXPECT_NEAR(driver.m_near->Velocity().x, 13.9f, 0.3f);
    EXPECT_FALSE(driver.m_hasBellyTouched);
}

TEST_P(TruckTest, ClimbsASteepHillWithARunUp) {
    MakeGround(Line(-150, 80, [](float x) { return Hill(x, 45); }));
    TestDriver& driver = PutTruck({-120, k_spawnHeight});
    driver.m_gas = true;
    Run(16);
    // Past the 34.6 m where the top begins, so the truck is over the crest.
    EXPECT_GT(driver.m_near->Position().x, 38);
    EXPECT_FALSE(driver.m_hasMascotTouched);
}

TEST_P(TruckTest, LandsFromEightMetresWithItsBellyClear) {
    MakeGround(Line(-30, 30));
    TestDriver& driver = PutTruck({0, k_spawnHeight + 8});
    Run(5);
    EXPECT_FALSE(driver.m_hasBellyTouched);
    // The deepest value of the whole run, not the one at rest.
    EXPECT_NEAR(driver.m_deepestCompression, 0.70f, 0.05f);
    EXPECT_TRUE(driver.AreWheelsGrounded());
}

INSTANTIATE_TEST_SUITE_P(Truck, TruckTest, testing::Bool(),
                         [](const auto& row) { return row.param ? "Used" : "Fresh"; });

}  // namespace
