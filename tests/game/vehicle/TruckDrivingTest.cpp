/*
 * Measures how the real trucks drive and compares the numbers with a table, one row for each
 * truck. Every measurement builds a Drive with ground made for it: a plain, a climb, a deep drop
 * or rolling hills. The tests after the table use single trucks for special cases, namely both
 * pedals at once, reversing, and wheels that end up below the ground.
 */
#include "game/vehicle/Drive.h"

#include <gtest/gtest.h>

#include <cmath>

#include "foundation/EventCodes.h"
#include "foundation/EventSubscriptions.h"
#include "game/vehicle/GroundDetector.h"

// How each truck drives as built. Whoever tunes one moves its row; a row that
// moves by itself means that something in the physics did.
struct DriveCase {
    const char* truck;
    float topSpeed;       // m/s
    float secondsToTen;   // from standing to 10 m/s
    float brakingMetres;  // from top speed to standing
    float climbSeconds;   // 90 m, most of them up 20 degrees
    float flipSeconds;    // a full turn in the air with gas held
    float hillSeconds;    // 300 m of rolling hills with jumps, all wheels down in the end
};

class TruckDrive : public testing::TestWithParam<DriveCase> {};

INSTANTIATE_TEST_SUITE_P(Trucks, TruckDrive, testing::Values(
    DriveCase{"Micro",       14.4f, 1.6f, 14, 8.0f, 2.2f, 25},
    DriveCase{"Tank",        11.3f, 1.4f,  8, 9.4f, 5.0f, 29},
    DriveCase{"Supercar",    20.0f, 1.0f, 16, 6.1f, 2.9f, 22},
    DriveCase{"Monster",     13.3f, 1.3f, 10, 8.7f, 2.8f, 26},
    DriveCase{"Buggy",       15.6f, 1.3f, 15, 7.5f, 2.0f, 24},
    DriveCase{"QuadBike",    13.5f, 1.2f,  9, 7.9f, 1.5f, 25},
    DriveCase{"Amphibian",   12.3f, 1.6f, 11, 8.8f, 3.1f, 27},
    DriveCase{"Boat",        12.2f, 1.7f, 11, 9.0f, 3.2f, 27},
    DriveCase{"Skidoo",      14.9f, 1.2f, 16, 7.4f, 2.4f, 24},
    DriveCase{"OpenClassic", 17.0f, 1.8f, 21, 8.0f, 3.3f, 26}),
    [](const auto& row) { return std::string(row.param.truck); });

// Within a tenth, and what rounding adds.
#define EXPECT_ABOUT(value, wanted) EXPECT_NEAR(value, wanted, 0.1 * (wanted) + 0.05)

TEST_P(TruckDrive, StartsSpeedsAndBrakes) {
    const DriveCase& c = GetParam();
    Drive drive(c.truck);
    // Lets the truck settle with no pedal pressed; it must neither roll nor sink, which also gives
    // the timing below a clean start.
    drive.Step(1);
    EXPECT_NEAR(drive.Position().x, 0, 0.05) << "rolls away by itself";
    EXPECT_NEAR(drive.Position().y, drive.Truck().m_spawnHeight, 0.04) << "drops at the start";

    drive.m_gas = true;
    // The time itself is the result, so a truck that never gets to 10 m/s returns about 9 and
    // fails. For 1.6 seconds the tolerance is 0.16 + 0.05, which accepts 1.39 to 1.81.
    EXPECT_ABOUT(drive.Until(9, [&] { return drive.Velocity().x >= 10; }), c.secondsToTen);
    // Gas is still held from above, so these 6 seconds bring the truck to its top speed.
    drive.Step(6);
    EXPECT_ABOUT(drive.Velocity().x, c.topSpeed);

    const float from = drive.Position().x;
    drive.m_gas = false;
    drive.m_brake = true;
    // Stops at the first moment without forward speed. Holding the brake any longer would drive
    // the truck backwards and shorten the distance.
    drive.Until(9, [&] { return drive.Velocity().x <= 0; });
    EXPECT_ABOUT(drive.Position().x - from, c.brakingMetres);
    EXPECT_FALSE(drive.Truck().IsDead());
}

TEST_P(TruckDrive, Climbs) {
    // The long part rises 100.47 m over 276 m, a slope of 0.364 or 20 degrees. The short piece
    // before it rises at about half that angle and softens the bend at the foot.
    Drive drive(GetParam().truck, {{-50, 0}, {20, 0}, {24, 0.73f}, {300, 101.2f}});
    drive.Step(1);
    drive.m_gas = true;
    EXPECT_ABOUT(drive.Until(20, [&] { return drive.Position().x > 90; }), GetParam().climbSeconds);
}

TEST_P(TruckDrive, FlipsWithGasHeld) {
    // The ground lies so far down that the truck doesn't land during the turn: under a gravity of
    // 9.81, even the full 9 seconds would take it down about 397 m of the 500.
    Drive drive(GetParam().truck, {{-50, -500}, {500, -500}});
    drive.m_gas = true;
    // Relies on the angle counting on past a half turn instead of jumping back to negative values.
    EXPECT_ABOUT(drive.Until(9, [&] { return drive.Tilt() >= 360; }), GetParam().flipSeconds);
}

TEST_P(TruckDrive, JumpsAndLandsOverHills) {
    std::vector<Vec2> hills;
    // Flat up to x 10, then waves 3.6 m high and about 30 m long. The cosine starts with height 0
    // and no slope, so the hills join the plain without an edge.
    for (float x = -50; x < 400; x += 0.5f) hills.push_back({x, x < 10 ? 0 : 1.8f * (1 - std::cos((x - 10) * 0.21f))});
    Drive drive(GetParam().truck, hills);
    double seconds = 0, inAir = 0;
    // The condition is asked once a step, so it can also keep the time, which Carefully doesn't
    // return.
    drive.Carefully(60, [&] {
        seconds += World::k_step;
        if (!drive.Truck().AreWheelsGrounded()) inAir += World::k_step;
        return drive.Position().x > 300;
    });
    EXPECT_FALSE(drive.Truck().IsDead()) << "at " << drive.Position().x << " m";
    EXPECT_ABOUT(seconds, GetParam().hillSeconds);
    // Makes sure the hills really throw the truck into the air; otherwise the row would test
    // nothing but driving.
    EXPECT_GT(inAir, 1);
}

// --- Pedals

TEST(Truck, BothPedalsRollAndKeepNoTorque) {
    Drive drive("Micro");
    drive.Gas(2);
    const float speed = drive.Velocity().x;
    // Both pedals together must cancel the engine without acting as a brake: no load, and more
    // than 80 percent of the speed left after half a second. The brake still counts as used.
    drive.m_gas = drive.m_brake = true;
    drive.Step(0.5);
    EXPECT_EQ(drive.Truck().NormalizedEngineLoad(), 0);
    EXPECT_GT(drive.Velocity().x, 0.8f * speed);
    EXPECT_TRUE(drive.Truck().UsedBrake());
}

TEST(Truck, BrakeHeldDrivesBackwards) {
    Drive drive("Micro");
    drive.Brake(4);
    // Expects about 11.8 m/s backwards, within half a metre per second. Driving that way must not
    // add to the distance covered.
    EXPECT_NEAR(drive.Velocity().x, -0.85 * 13.9, 0.5);
    EXPECT_EQ(drive.Truck().CourseDistance(), 0);
}

// --- Wheels that get lost

TEST(Truck, AWheelPushedThroughTheGroundComesBack) {
    // Moves one wheel a metre down, below the ground, and leaves it free to move. It has to return
    // within 2 seconds without breaking the axle.
    Drive drive("Micro");
    drive.Step(0.5);
    TruckController::Axle& axle = drive.Truck().m_axles[0];
    Body& wheel = *axle.m_wheelColliderRight->Find<Body>();
    wheel.SetPosition(wheel.Position() - Vec2(0, 1));
    drive.Step(2);
    EXPECT_FALSE(axle.m_broken);
    // The ground is at height 0, so a wheel standing on it has its centre one radius up.
    EXPECT_NEAR(wheel.Position().y, axle.m_wheelRadius, 0.05);
}

TEST(Truck, AWheelHeldDownByABeamTakesItsAxleAlong) {
    for (const bool isTank : {false, true}) {
        Drive drive(isTank ? "Tank" : "Micro");
        std::string heard;
        // The result has to be kept in a variable for the subscription to last through this round.
        // heard is declared before it and so outlives it.
        const auto listening = Subscribe(
            EventRouter::Global(), [&](const EnumValue&, const Value& sound) { heard += sound.AsText(); },
            std::vector<EnumValue>{VorlaAudioEventCode::PlayOneShotSound});
        drive.Step(0.5);
        TruckController::Axle& axle = drive.Truck().m_axles[0];
        Body& wheel = *axle.m_wheelColliderRight->Find<Body>();
        // A kinematic body isn't moved by forces, so the wheel stays a metre down instead of
        // coming back as in the test before.
        wheel.SetKinematic(true);
        wheel.SetPosition(wheel.Position() - Vec2(0, 1));
        axle.m_groundDetectorRight->Forget();
        Object& beam = Object::Create("Beam");
        // The beam is 0.1 m thick, so its underside is 0.05 below its centre. With the centre 0.04
        // above the top of the wheel, the two overlap by 1 cm.
        beam.SetPosition(Vec3(wheel.Position() + Vec2(0, axle.m_wheelRadius + 0.04f), 0));
        beam.Add<BoxCollider>([](BoxCollider& box) { box.SetSize({0.4f, 0.1f}); });
        drive.Step(0.06);
        EXPECT_EQ(axle.m_broken, !isTank);  // a tank has no axles to break
        EXPECT_EQ(heard, isTank ? "" : "AxleBreak");

        // Putting the truck elsewhere has to mend the axle at once, with the wheel's collider at
        // its full radius, before any further step.
        drive.Put({20, drive.Truck().m_spawnHeight});
        EXPECT_FALSE(axle.m_broken);
        EXPECT_FLOAT_EQ(wheel.Find<CircleCollider>()->Radius(), axle.m_wheelRadius);
    }
}
