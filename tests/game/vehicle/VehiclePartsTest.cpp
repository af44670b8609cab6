// Blasts, floating scenery, and what the sensors of a truck notice.
#include <gtest/gtest.h>

#include "engine/physics/Body3D.h"
#include "engine/physics/Effector.h"
#include "game/vehicle/Buoyancy.h"
#include "game/vehicle/CollisionDetector.h"
#include "game/vehicle/Drive.h"
#include "game/vehicle/ExplosionController.h"
#include "game/vehicle/GroundDetector.h"

namespace {

// Without gravity a ball keeps its velocity until something pushes or stops it, so each change a
// test sees comes from the blast or the wall.
Body& MakeBall(Vec2 position, const char* layer) {
    Object& ball = Object::Create("Ball");
    ball.SetLayer(LayerNumber(layer));
    ball.SetPosition(Vec3(position, 0));
    Body& body = ball.Add<Body>([](Body& made) { made.SetGravityScale(0); });
    ball.Add<CircleCollider>();
    return body;
}

TEST(Explosion, PushesTheNamedLayersForItsTime) {
    World world;
    Object& bomb = Object::Create("Bomb");
    bomb.Add<PointEffector>([](PointEffector& blast) { blast.m_force = 10; });
    bomb.Add<CircleCollider>([](CircleCollider& area) {
        area.SetRadius(5);
        area.SetTrigger(true);
    });
    auto& explosion = bomb.Add<ExplosionController>();
    Body &player = MakeBall({1, 0}, "Player Only"), &other = MakeBall({-1, 0}, "Opponent Only");
    // Gives the speed the player's ball gains in ten frames, or 0.2 s. That is longer than the
    // longest blast here, so each one is over before the next begins.
    const auto run = [&](float duration) {
        const float before = player.Velocity().x;
        explosion.TriggerExplosionForce(LayerBit(LayerNumber("Player Only")), duration);
        for (int i = 0; i < 10; ++i) world.Frame(0.02);
        return player.Velocity().x - before;
    };
    EXPECT_EQ(run(0.02f), 0);
    EXPECT_GT(run(0.1f), 0.5f);
    // Comes after a blast that did push, so it also shows that the earlier one has stopped. The
    // other ball is just as near but on a layer that was not named, and stays at rest through all
    // three.
    EXPECT_EQ(run(0), 0);
    EXPECT_EQ(other.Velocity().x, 0);
}

TEST(Buoyancy, SettlesAtTheWater) {
    World world;
    Object& buoy = Object::Create("Buoy");
    buoy.SetPosition({0, 6, 0});
    buoy.Add<Body3D>([](Body3D& body) { body.m_drag = 1; });
    buoy.Add<Buoyancy>([](Buoyancy& floats) { floats.m_fWaterLevelOffset = 2; });
    // 30 s, in which the drag lets the bobbing die down. The expected height is 2 - 0.4 - 1.962 =
    // -0.362.
    for (int i = 0; i < 1500; ++i) world.Frame(0.02);
    EXPECT_NEAR(buoy.Position().y, 2 - 0.4f - 9.81f / 5, 0.3);  // as deep as it takes to carry it
}

TEST(GroundDetector, RemembersWhereItFellIntoTheRavine) {
    // The ground ends at x = 5 and goes on 60 lower. The trigger is 10 high around y = -15, so its
    // upper edge lies at -10, and that is where the truck should die on its way down.
    Drive drive("Micro", {{-50, 0}, {5, 0}, {5.1f, -60}, {300, -60}});
    Object& ravine = Object::Create("Ravine");
    ravine.SetTag("RavineDeathTrigger");
    ravine.SetPosition({20, -15, 0});
    ravine.Add<BoxCollider>([](BoxCollider& area) {
        area.SetSize({60, 10});
        area.SetTrigger(true);
    });
    drive.m_gas = true;
    drive.Until(6, [&] { return drive.Truck().IsDead(); });
    EXPECT_NEAR(drive.Position().y, -10, 1.5);
    drive.Step(1);
    EXPECT_LT(drive.Position().y, -25);
    // The truck itself has fallen below -25 by now, but the position given for its debris stays
    // near where it died.
    EXPECT_GT(drive.Truck().GetDebrisAveragePosition().y, -12) << "the camera would dive after him";
}

TEST(CollisionDetector, HearsOnlyItsTags) {
    World world;
    Object& wall = Object::Create("Wall");
    wall.Add<BoxCollider>();
    auto& detector = wall.Add<CollisionDetector>();
    for (const char* tag : {"TruckCollider", "Ski", "Crate"}) {
        Body& ball = MakeBall({3, 0}, "Default");
        ball.GetObject().SetTag(tag);
        ball.SetVelocity({-5, 0});
        float hardest = 0;
        for (int i = 0; i < 50; ++i) {
            world.Frame(0.02);
            // An impact shows for a short while, so the largest value of the second is kept. It is
            // squared: a ball at speed 5 gives 25.
            hardest = std::max(hardest, detector.ImpactForceSquared());
        }
        EXPECT_NEAR(hardest, std::string(tag) == "Crate" ? 0 : 25, 0.5) << tag;
        // Removes the ball at once, so that the next one meets the wall alone.
        DestroyNow(&ball.GetObject());
    }
}

}  // namespace
