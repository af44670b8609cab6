#include <gmock/gmock.h>

#include <cmath>

#include "TestTruck.h"

namespace {

std::vector<Vec2> Line(float from, float to, const std::function<float(float)>& height = [](float) { return 0.0f; }) {
    std::vector<Vec2> points;
    for (float x = from; x <= to; x += 0.5f) points.push_back({x, height(x)});
    return points;
}

class TruckTest : public testing::Test {
protected:
    void Run(double seconds) {
        for (int i = 0; i < std::lround(seconds / World::k_step); ++i) m_world.Frame(World::k_step);
    }
    World m_world;
};

TEST_F(TruckTest, DrivesOnTheFlat) {
    MakeGround(Line(-30, 400));
    TestDriver& driver = *MakeTestTruck().Find<TestDriver>();
    Run(2);
    EXPECT_NEAR(driver.m_near->Position().y, k_spawnHeight, 0.03f);
    driver.m_gas = true;
    Run(10);
    EXPECT_NEAR(driver.m_near->Velocity().x, 13.9f, 0.3f);
    EXPECT_FALSE(driver.m_hasBellyTouched);
}

}  // namespace
