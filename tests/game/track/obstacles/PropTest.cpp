// Props, coins and fuel cans, met by a truck that nobody owns.

#include <gmock/gmock.h>

#include "ObstacleScene.h"
#include "game/track/LevelSection.h"
#include "game/track/pickups/CoinObject.h"
#include "game/track/pickups/FuelObject.h"
#include "game/track/props/PropObject.h"

namespace {

// A prop on level road at x 0, in the player's lane as the level puts it.
struct PropScene : ObstacleScene {
    // Only the obstacle moves with x; the scene itself is built with 0 whatever x is. The base
    // constructor has to run first, because it provides the Obstacle() that is placed here.
    explicit PropScene(const std::string& name, float x = 0) : ObstacleScene(name, 0) {
        Obstacle().SetPosition({x, 0.01f, -3.9f});
    }
    PropObject& Prop() { return *Obstacle().Find<PropObject>(); }
    // Looked up anew on each call, so two calls at different times give the movement between them.
    Vec3 Master() { return Part("Master").Position(); }
};

// One prop met at one speed. A row that neither breaks nor has to be pushed, such as the trailers
// and the kicker, is treated as a ramp that the truck must climb.
struct LooseProp {
    const char* name;
    float speed;
    float pushed;  // metres at least, unless it breaks
    bool breaks;
};
class Props : public testing::TestWithParam<LooseProp> {};

}  // namespace

// Drives past the prop twice in the same scene. The second run repeats the checks of the first, so
// anything that ResetProp leaves behind shows up as a failure marked "second".
TEST_P(Props, GiveWayAndComeBack) {
    const LooseProp& expected = GetParam();
    PropScene scene(std::string("Prop") + expected.name);
    // Gives the prop half a second to settle, so that start is its place at rest and not the one
    // it was created in.
    scene.Wait(0.5);
    const Vec3 start = scene.Master();
    for (const char* run : {"first", "second"}) {
        // EXPECT and not ASSERT: a truck that gets stuck still goes through the other checks and
        // the reset below.
        EXPECT_TRUE(scene.DriveTo(12, expected.speed, 15)) << run << " run: stuck at " << scene.X();
        EXPECT_EQ(scene.Prop().IsBroken(), expected.breaks) << run;
        // Rows that break with pushed 0 pass this trivially, since a length is never negative. The
        // ball has to do both: break and end at least 1 m from its start.
        EXPECT_GE(glm::length(scene.Master() - start), expected.pushed) << run;
        const bool isRamp = !expected.breaks && expected.pushed == 0;
        // Reads as "if it is a ramp, then the truck rose": half a metre above its spawn height at
        // some moment of the run. For the other rows the first half is true and the height doesn't
        // matter.
        EXPECT_TRUE(!isRamp || scene.m_highest > k_spawnHeight + 0.5f) << run;
        scene.Prop().ResetProp();
        scene.Reset();
        scene.Wait(0.5);
        EXPECT_FALSE(scene.Prop().IsBroken()) << run;
        // The same half second of settling as before the first run, so both positions are taken at
        // rest and 5 cm is enough tolerance.
        EXPECT_LT(glm::length(scene.Master() - start), 0.05f) << run;
    }
}
// The crate appears twice on purpose: at 9 m/s it has to break, at 3 m/s it must hold and only be
// pushed by 0.3 m or more.
INSTANTIATE_TEST_SUITE_P(Track, Props,
                         testing::Values(LooseProp{"Crate", 9, 0, true}, LooseProp{"Crate", 3, 0.3f, false},
                                         LooseProp{"Pallet", 14, 0, true}, LooseProp{"PalletB", 9, 0, true},
                                         LooseProp{"Ball", 7, 1, true}, LooseProp{"Tyre", 7, 0.3f, false},
                                         LooseProp{"Log", 7, 0.1f, false}, LooseProp{"LogB", 7, 0.02f, false},
                                         LooseProp{"Boulder", 9, 1, false}, LooseProp{"Trailer", 7, 0, false},
                                         LooseProp{"TrailerB", 9, 0, false}, LooseProp{"Kicker", 9, 0, false}),
                         [](const auto& row) {
                             // Makes names such as CrateBroken9 and CrateAt3. They must be unique
                             // within the suite, so a prop may appear again only with another
                             // outcome or another whole number of speed.
                             return row.param.name + std::string(row.param.breaks ? "Broken" : "At") +
                                    std::to_string(int(row.param.speed));
                         });

// The platform hangs 5 m up and the truck is set down on it. A second later it must still be
// there; the second run proves the same after a reset.
TEST(Platforms, CarryATruck) {
    for (const char* name : {"PropPlatform", "PropPlatformB", "PropPlatformC"}) {
        PropScene scene(name);
        // Replaces the height of 0.01 that the scene's constructor gave the obstacle.
        scene.Obstacle().SetPosition({0, 5, -3.9f});
        for (const char* run : {"first", "second"}) {
            scene.Wait(0.1);
            scene.Driver().PutAt({0, 5 + k_spawnHeight});
            scene.Wait(1);
            // The tolerance of 0.1 m allows for the suspension settling; a truck that fell through
            // to the road would be about 5 m too low.
            EXPECT_NEAR(scene.Driver().m_near->Position().y, 5 + k_spawnHeight, 0.1f) << name << ", " << run << " run";
            scene.Prop().ResetProp();
            scene.Reset();
        }
    }
}

struct Bomb {
    const char* name;
    float fuse;  // seconds
};
class Explosives : public testing::TestWithParam<Bomb> {};

// Creeps up to the bomb, stands beside it while the fuse burns and is thrown by the blast. The
// checks come in the order of time: not yet exploded, exploded, truck moving, body gone, whole
// again after the reset.
TEST_P(Explosives, GoOffAfterTheirFuseAndThrowTheTruck) {
    PropScene scene(std::string("Prop") + GetParam().name);
    for (const char* run : {"first", "second"}) {
        // ASSERT, because without a truck near the bomb the remaining checks would say nothing.
        ASSERT_TRUE(scene.Until(
            10, [&] { return scene.X() > -1.9f; }, [&] { scene.Cruise(2); }))
            << run << scene.X();
        // The condition never holds, so this simply lets 0.3 seconds pass with both pedals
        // released; its result of false is of no interest.
        scene.Until(
            0.3, [] { return false; }, [&] { scene.Press(false, false); });
        EXPECT_FALSE(scene.Prop().HasExploded()) << run;
        // Puts the truck at a known spot 2 m before the bomb, so the blast meets it at the same
        // place in both runs however far it rolled.
        scene.Driver().PutAt({-2, k_spawnHeight});
        // Allows one second more than the fuse: 3 seconds for a fuse of 2. The empty function
        // leaves the pedals as they were, released.
        EXPECT_TRUE(scene.Until(
            GetParam().fuse + 1, [&] { return scene.Prop().HasExploded(); }, [] {}))
            << run;
        scene.Wait(0.3);
        // The length of the velocity counts, not its direction, so it doesn't matter which way the
        // truck is thrown.
        EXPECT_GT(glm::length(scene.Driver().m_near->Velocity()), 2) << run;
        EXPECT_FALSE(scene.Part("Master").Find<Body>()->IsEnabled()) << run;
        scene.Prop().ResetProp();
        scene.Reset();
        scene.Wait(0.5);
        EXPECT_FALSE(scene.Prop().HasExploded()) << run;
    }
}
INSTANTIATE_TEST_SUITE_P(Track, Explosives,
                         testing::Values(Bomb{"ExplosiveIncendiary", 2}, Bomb{"ExplosiveShockwave", 2},
                                         Bomb{"CrateIncendiary", 2}, Bomb{"CrateShockwave", 2},
                                         Bomb{"ExplosiveStartline", 2}),
                         [](const auto& row) { return row.param.name; });

// The same fan with two strengths: against 5 the truck gets through but slower, against 8 it must
// not arrive at all.
TEST(Wind, SlowsATruckOrStopsIt) {
    for (const float force : {5.0f, 8.0f}) {
        PropScene fan("PropFan");
        fan.Prop().m_windForce = force;
        for (const char* run : {"first", "second"}) {
            fan.Prop().ResetProp();
            fan.Reset(-35);
            // One check for both outcomes. With 5 the right side is true and the truck has to
            // reach x 0 within 8 seconds; with 8 it is false and the truck has to run out of time.
            EXPECT_EQ(fan.DriveTo(0, 14, 8), force < 6) << run << " run, wind " << force;
            // The truck is asked for 14 m/s, so staying under 13 shows that the wind holds it back
            // even where it gets through.
            EXPECT_LT(fan.Driver().m_near->Velocity().x, 13) << run << " run, wind " << force;
        }
    }
}

TEST(Wind, OfATornadoLiftsATruck) {
    PropScene tornado("PropTornado");
    tornado.Prop().m_windForce = 8;
    for (const char* run : {"first", "second"}) {
        // The result is ignored on purpose: whether the truck reaches x 8 doesn't matter, only how
        // high it came on the way.
        tornado.DriveTo(8, 5, 12);
        EXPECT_GT(tornado.m_highest, 4) << run;
        tornado.Prop().ResetProp();
        tornado.Reset();
    }
}

// The boulder hangs 4 m up with nothing under it. It must stay there for a second and drop only
// once the truck has come near, and it must wait again after a reset.
TEST(Props, WaitFrozenUntilATruckCrossesTheirLine) {
    PropScene scene("PropBoulder", 10);
    scene.Obstacle().SetPosition({10, 4, -3.9f});
    scene.Prop().m_waitForTrigger = true;
    for (const char* run : {"first", "second"}) {
        scene.Wait(1);
        EXPECT_NEAR(scene.Master().y, 4, 0.01f) << run;
        // If the truck doesn't get here, the fall below can't be expected, hence ASSERT.
        ASSERT_TRUE(scene.DriveTo(2, 5)) << run;
        scene.Wait(0.3);
        EXPECT_LT(scene.Master().y, 3.9f) << run;
        scene.Prop().ResetProp();
        scene.Reset();
    }
}

TEST(Coins, AreTakenOnceByTheTruck) {
    PropScene scene("Coin");
    scene.Obstacle().SetPosition({0, 1, -3.9f});
    CoinObject& coin = *scene.Obstacle().Find<CoinObject>();
    LevelSection::Coin record;
    coin.SetCoin(&record);
    // Tier 1 shows the bronze model and 3 the gold one; 9 has no model of its own and has to show
    // gold too.
    for (const int tier : {1, 3, 9}) {  // a damaged stage may ask for one that isn't there
        coin.SetValue(tier);
        coin.ResetCoin();
        const Object& model = scene.Part(tier == 1 ? "Bronze" : "Gold");
        EXPECT_TRUE(model.IsActive());
        EXPECT_FALSE(scene.Part("Silver").IsActive());
        EXPECT_TRUE(scene.DriveTo(5, 7));
        // The coin reports through the record it was given, while the model that was visible goes
        // out of sight.
        EXPECT_TRUE(record.m_collected);
        EXPECT_FALSE(model.IsActive());
        // Cleared by hand, so that a true in the next round can only come from that round.
        record.m_collected = false;
        scene.Reset();
    }
}

// Here the whole obstacle is switched off when the can is taken. The second run passes only if
// clearing the record and resetting the scene make the can available again.
TEST(Fuel, DisappearsWhenTaken) {
    PropScene scene("Fuel");
    scene.Obstacle().SetPosition({0, 1, -3.9f});
    LevelSection::Fuel record;
    scene.Obstacle().Find<FuelObject>()->SetFuel(&record);
    for (const char* run : {"first", "second"}) {
        record.m_collected = false;
        scene.Reset();
        EXPECT_TRUE(scene.DriveTo(5, 7)) << run;
        EXPECT_TRUE(record.m_collected) << run;
        EXPECT_FALSE(scene.Obstacle().IsActive()) << run;
    }
}
