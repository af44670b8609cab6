// A truck meets every obstacle twice, with a reset between. What the obstacle
// does to it stands in assets/obstacles; here is what a player would notice.

#include "ObstacleScene.h"

#include <algorithm>

#include "engine/physics/Collider.h"
#include "engine/render/Material.h"
#include "engine/render/ParticleSystem.h"
#include "engine/render/Sprite.h"
#include "foundation/EventCodes.h"
#include "game/shell/Game.h"
#include "game/track/Level.h"
#include "game/track/obstacles/BoosterSection.h"
#include "game/track/obstacles/CatapultSection.h"
#include "game/track/obstacles/DoorDropSection.h"
#include "game/track/obstacles/DrawBridgeSection.h"
#include "game/track/obstacles/EnableOnTrigger.h"
#include "game/track/obstacles/FinishLineSection.h"
#include "game/track/obstacles/LoopSection.h"
#include "game/track/obstacles/SpringMineController.h"
#include "game/track/obstacles/WaterPoolSection.h"
#include "game/track/props/PropObject.h"

namespace {

// One row of the table below. The road goes on at x = length and y = rise, and a run has passed 5
// m after that. The part is looked up by name or path under the obstacle.
struct Meeting {
    const char* name;
    const char* obstacle;
    float length, rise;
    float speed;       // m/s
    const char* part;  // that gives way, and by how much at least
    float metres, degrees;
};

class Obstacles : public testing::TestWithParam<Meeting> {};

// The smallest angle between the two rotations, whatever the axis, so a row need not say which way
// its part turns.
float Turned(const Object& part, const Quat& from) { return AngleBetween(part.LocalRotation(), from); }

}  // namespace

TEST_P(Obstacles, GiveWayToATruckAndAreWholeAfterAReset) {
    const Meeting& meeting = GetParam();
    ObstacleScene scene(meeting.obstacle, meeting.length, meeting.rise);
    // Gives the parts a second to settle under their own weight before their resting pose is taken
    // as the measure for both runs.
    scene.Wait(1);
    const Object& part = scene.Part(meeting.part);
    const Vec3 place = part.LocalPosition();
    const Quat rotation = part.LocalRotation();
    for (const char* run : {"first", "second"}) {
        float moved = 0, turned = 0;
        const bool hasPassed = scene.Until(30, [&] { return scene.X() > meeting.length + 5; }, [&] {
            scene.Cruise(meeting.speed);
            // The greatest distance in the whole run is kept, since a part may be back in its
            // place by the time the truck has passed.
            moved = std::max(moved, glm::length(part.LocalPosition() - place));
            turned = std::max(turned, Turned(part, rotation));
        });
        EXPECT_TRUE(hasPassed) << "stuck at " << scene.X() << " in the " << run << " run";
        EXPECT_GE(moved, meeting.metres) << run;
        EXPECT_GE(turned, meeting.degrees) << run;
        scene.Reset();
        scene.Wait(1);
        // The pose is compared with the one from before the first run, so small errors cannot add
        // up unseen from reset to reset.
        EXPECT_LT(glm::length(part.LocalPosition() - place), 0.03f) << "after the " << run << " run";
        EXPECT_LT(Turned(part, rotation), 1) << "after the " << run << " run";
    }
}

// A 0 under metres or degrees leaves that measure out, since both start at 0: the SeeSaw has to
// turn its plank by 20 degrees, but nothing is asked of its shift.
INSTANTIATE_TEST_SUITE_P(Track, Obstacles, testing::Values(
    Meeting{"SeeSaw", "TropicalSeeSaw", 25, 0, 5, "PlankPlayer", 0, 20},
    Meeting{"FlipFlaps", "TropicalFlipFlaps", 34, 0, 7, "Flap2Player/Flap", 0, 15},
    Meeting{"Catapult", "TropicalCatapult", 25, 0, 9, "ChargePlayer/Button", 0.15f, 0},
    Meeting{"DoorDrop", "TropicalDoorDrop", 18, 0, 14, "FramePlayer", 0.05f, 0},
    Meeting{"PowerPulley", "TropicalPowerPulley", 25, -20, 11, "LiftPlayer/Platform", 0.5f, 0},
    Meeting{"CarCrushing", "TropicalCarCrushing", 30, 0, 5, "FourCars2Player/Middle", 0.05f, 0},
    Meeting{"Drawbridge", "TropicalDrawbridge", 10.5f, 0, 11, "ShortDeckPlayer", 0, 0.02f}),
    [](const auto& row) { return row.param.name; });

TEST(Catapult, ThrowsAsFarAsItWasCharged) {
    ObstacleScene scene("TropicalCatapult", 25);
    scene.Wait(0.5);
    float before = 0;
    // The charges must rise, because each throw is compared with the one before it.
    for (const double charge : {1.5, 4.0}) {
        ASSERT_TRUE(scene.Until(15, [&] { return scene.Obstacle().Find<CatapultSection>()->ChargeOf(true) > 0.01f; }, [&] { scene.Toward(4, 5); }));
        // The condition is never true, so this holds the truck at x 4 for the full charge time,
        // counted from the moment the catapult began to charge.
        scene.Until(charge, [] { return false; }, [&] { scene.Toward(4, 5); });
        // Stops when the truck is past 27 and below a height of 2, that is, when it comes down
        // again. A truck that merely rolled off the end would stop near 27 and fail the check for
        // 35.
        EXPECT_TRUE(scene.Until(15, [&] { return scene.X() > 27 && scene.Driver().m_near->Position().y < 2; }, [&] { scene.Cruise(3.5f); }));
        EXPECT_GT(scene.X(), 35) << "charged for " << charge << " s";
        EXPECT_GT(scene.X(), before) << "a longer charge throws farther";
        before = scene.X();
        scene.Reset();
        scene.Wait(0.5);
    }
}

TEST(BoulderBash, BurstsItsBouldersAndLetsTheTruckGoOn) {
    ObstacleScene scene("TropicalBoulderBash", 45);
    // Takes the obstacle's own x, so the same check serves after it has been moved: the boulders
    // must lie more than 33 m behind its start, at 0 as at 100.
    const auto expectWhole = [&](float x) {
        scene.Wait(0.5);
        for (const char* boulder : {"Boulder1Player", "Boulder3Player", "Boulder2Opponent"}) {
            EXPECT_FALSE(scene.Part(boulder).Find<PropObject>()->IsBroken()) << boulder;
            EXPECT_GT(scene.Part(boulder + std::string("/Master")).Position().x, x + 33) << boulder;
        }
    };
    for (const char* run : {"first", "second"}) {
        expectWhole(0);
        // Starts 10 m farther back than usual, for a longer run-up to 14 m/s.
        scene.PutTruckAt(-25);
        EXPECT_TRUE(scene.DriveTo(60, 14)) << run;
        EXPECT_GT(scene.Driver().m_near->Velocity().x, 9) << run;
        for (const char* boulder : {"Boulder1Player", "Boulder2Player", "Boulder3Player"}) {
            EXPECT_TRUE(scene.Part(boulder).Find<PropObject>()->IsBroken()) << boulder << ", " << run;
        }
        // The truck drives in the player's lane alone, so the opponent's boulder has to stay
        // whole.
        EXPECT_FALSE(scene.Part("Boulder1Opponent").Find<PropObject>()->IsBroken()) << run;
        scene.Reset();
    }
    scene.Obstacle().SetActive(false);  // the stage moves it while it is off
    scene.Obstacle().SetPosition({100, 0, 0});
    scene.Obstacle().SetActive(true);
    // The boulders must have come along with the obstacle: beyond x 133 and unbroken, not left
    // where they first lay.
    expectWhole(100);
}

TEST(DoorDrop, OpensForWhoStandsOnItsButton) {
    ObstacleScene scene("TropicalDoorDrop", 18);
    const DoorDropSection& section = *scene.Obstacle().Find<DoorDropSection>();
    for (const char* run : {"first", "second"}) {
        // Again a condition that is never true: the truck stays at x 4 for 14 s, which gives the
        // door the time to rise by more than 3.5 m.
        scene.Until(14, [] { return false; }, [&] { scene.Toward(4, 6); });
        EXPECT_GT(scene.Part("DoorPlayer").LocalPosition().y, 3.5f) << run;
        EXPECT_LT(scene.Part("DoorOpponent").LocalPosition().y, 0.1f) << "the other lane has a button of its own";
        EXPECT_TRUE(scene.DriveTo(20, 14)) << run;
        // Passing at 14 m/s must leave the door whole here, as it is open. The next test takes the
        // same speed without the stop, and there it breaks.
        EXPECT_FALSE(section.IsBroken(true)) << run;
        EXPECT_FALSE(scene.Driver().m_hasMascotTouched) << run;
        scene.Reset();
    }
}

TEST(DoorDrop, BreaksUnderAFastTruck) {
    ObstacleScene scene("TropicalDoorDrop", 18);
    const DoorDropSection& section = *scene.Obstacle().Find<DoorDropSection>();
    for (const char* run : {"first", "second"}) {
        // The reset stands at the head of the loop, so the first run also gets the run-up of 35 m,
        // and the second one checks that the broken door is whole again.
        scene.Reset(-35);
        EXPECT_FALSE(section.IsBroken(true)) << run;
        EXPECT_TRUE(scene.DriveTo(20, 14)) << run;
        EXPECT_TRUE(section.IsBroken(true)) << run;
        EXPECT_FALSE(section.IsBroken(false)) << run;
    }
}

TEST(SeeSawSmash, LetsThroughWhoStopsTwice) {
    ObstacleScene scene("TropicalSeeSawSmash", 80, -11.6f);
    const Object &gate = scene.Part("GatePlayer"), &arm = scene.Part("ArmPlayer");
    const auto angle = [](const Object& part) { return part.Find<Body>()->Angle(); };
    for (const char* run : {"first", "second"}) {
        const bool hasPassed = scene.Until(60, [&] { return scene.X() > 85; }, [&] {
            // The obstacle stands at the origin, so its thresholds can be compared with world
            // positions directly. The truck waits at 6.5 until it is low enough and the gate is
            // open, and then at 49 until the arm has come over to 28 degrees.
            const bool isOnLift = scene.X() < 14 && (scene.Driver().m_near->Position().y > -23.7f || angle(gate) < 80);
            if (isOnLift) scene.Toward(6.5f, 9);
            else if (scene.X() < 54 && angle(arm) < 28) scene.Toward(49, 9);
            else scene.Cruise(14);
        });
        EXPECT_TRUE(hasPassed) << run << " run: stuck at " << scene.X();
        scene.Reset();
        scene.Wait(0.5);
        // The arm has to swing back to where it began, or the second run would find its way
        // already open.
        EXPECT_NEAR(angle(arm), -29.5f, 1) << run;
    }
}

TEST(Switchback, IsDrivenForwardsBackwardsForwards) {
    ObstacleScene scene("TropicalSwitchback", 25, -20);
    for (const char* run : {"first", "second"}) {
        // The phase only ever goes up: forwards until the truck is past 19.2 and has dropped below
        // -2.5, backwards until it is left of 4.9, then forwards to the end. It is needed because
        // the same x is passed in both directions.
        int phase = 0;
        const bool hasPassed = scene.Until(40, [&] { return scene.X() > 30; }, [&] {
            const Vec2 at = scene.Driver().m_near->Position();
            const float now = scene.Driver().m_near->Velocity().x;
            if (phase == 0 && at.x > 19.2f && at.y < -2.5f) phase = 1;
            if (phase == 1 && at.x < 4.9f) phase = 2;
            if (phase == 0) scene.Cruise(at.x < -8 ? 9 : 5, -15);
            else if (phase == 1) scene.Press(now < -5, now > -4.5f);
            else scene.Cruise(9, -20);
        });
        EXPECT_TRUE(hasPassed) << run << " run: stuck at " << scene.X() << " in phase " << phase;
        scene.Reset();
    }
}

TEST(Booster, MakesAnyTruckFast) {
    ObstacleScene scene("TropicalBooster", 10);
    BoosterSection& booster = *scene.Obstacle().Find<BoosterSection>();
    for (const float force : {50.0f, 25.0f}) {
        booster.SetBoostForce(force);
        ASSERT_TRUE(scene.DriveTo(2, 5));
        // The truck comes in at 5 m/s either way, so the speed at its end is the booster's doing:
        // about 18 m/s with a force of 50 and 13 with 25.
        ASSERT_TRUE(scene.DriveTo(9, 5));
        EXPECT_NEAR(scene.Driver().m_near->Velocity().x, force == 50 ? 18 : 13, 3);
        scene.Reset();
    }
}

// The height is one that the truck must rise above, which shows that it went over the top and did
// not get past in some other way.
struct LoopCase {
    const char* name;
    const char* obstacle;
    float height;
};
class Loops : public testing::TestWithParam<LoopCase> {};

TEST_P(Loops, LeadOverTheTopAndOut) {
    ObstacleScene scene(GetParam().obstacle, 40);
    LoopSection& loop = *scene.Obstacle().Find<LoopSection>();
    for (const char* run : {"first", "second"}) {
        // Set again before each run, since there is no level in this scene to do it.
        loop.SetState(loop.m_startState);  // as the level does while a truck is before it
        scene.Reset(-25);
        // Full gas and no set speed: the truck needs all its momentum to get over the top.
        EXPECT_TRUE(scene.Until(25, [&] { return scene.X() > 45; }, [&] { scene.Press(true, false); })) << run << " run: stuck at " << scene.X();
        EXPECT_GT(scene.m_highest, GetParam().height) << run;
    }
}
INSTANTIATE_TEST_SUITE_P(Track, Loops, testing::Values(LoopCase{"Single", "TropicalLoop", 13}, LoopCase{"Double", "TropicalLoopDouble", 11}),
                         [](const auto& row) { return row.param.name; });

TEST(SplitLoop, LandsATruckOnTheLowerRoadOnItsWheels) {
    ObstacleScene scene("TropicalLoopSplit", 15, -8);
    for (const char* run : {"first", "second"}) {
        EXPECT_TRUE(scene.DriveTo(25, 9)) << run << " run: stuck at " << scene.X();
        // The road behind lies at -8, so a height below -6 shows that the truck came down onto it.
        EXPECT_LT(scene.Driver().m_near->Position().y, -6) << run;
        EXPECT_FALSE(scene.Driver().m_hasMascotTouched) << run;
        scene.Reset();
    }
}

TEST(SpringMine, ThrowsUpWhoIsSlowAndArmsItselfAgain) {
    ObstacleScene scene("SpringMine", 1);
    for (const char* run : {"first", "second"}) {
        // Ends as soon as the mine goes off, so the second that follows catches the throw from its
        // beginning.
        scene.Until(10, [&] { return scene.Obstacle().Find<SpringMineController>()->IsDeployed(); }, [&] { scene.Toward(0.5f, 3); });
        scene.Wait(1);
        EXPECT_GT(scene.m_highest, k_spawnHeight + 0.4f) << run;
        scene.Wait(4);
        // After 4 s more the plate must be down again by itself, before the reset could have
        // helped it.
        EXPECT_LT(scene.Part("Plate").LocalPosition().y, 0.05f) << run;
        scene.Reset();
    }
}

TEST(FinishLine, HasASignThatBreaksOnceARace) {
    ObstacleScene scene("TropicalFinishLine", 80);
    const FinishLineSection& finish = *scene.Obstacle().Find<FinishLineSection>();
    // A sign that falls under its own weight would do so in this second, before the truck has
    // touched it.
    scene.Wait(1);
    EXPECT_FALSE(finish.IsBroken()) << "it must stand by itself";
    for (const char* run : {"first", "second"}) {
        EXPECT_TRUE(scene.DriveTo(10, 6)) << run;
        EXPECT_TRUE(finish.IsBroken()) << run;
        scene.Reset();
        // Asked right after the reset with no step between, so the sign must be whole at once.
        EXPECT_FALSE(finish.IsBroken()) << run;
        EXPECT_TRUE(scene.Part("Sign").IsActive()) << run;
    }
}

TEST(WreckingBall, IsLetGoWhenItsOwnTruckComesNear) {
    ObstacleScene scene("TropicalWreckingBall", 20);
    // The scene has no running game, so a level made by hand is registered, and the test writes
    // the positions of both trucks into it.
    Object& game = Object::Create("Game");
    game.AddDisabled<Game>();
    Level& level = game.AddDisabled<Level>();
    Game::SetLevel(&level);
    for (const char* run : {"first", "second"}) {
        level.m_playerPosition = level.m_opponentPosition = -30;
        scene.Wait(0.5);
        EXPECT_NEAR(scene.Part("BallPlayer").Find<Body>()->Angle(), 85, 1) << run;
        level.m_playerPosition = -19;
        // The truck is put under the ball at x 11, while the level is told -19. What lets the ball
        // go is thus the reported position and not the truck that it hits.
        scene.Driver().PutAt({11, k_spawnHeight});
        scene.Wait(3);
        EXPECT_GT(std::abs(scene.X() - 11), 2) << run << ": it hits who stands below";
        // The opponent is still reported at -30, so the other ball must hang on at 85 degrees.
        EXPECT_NEAR(scene.Part("BallOpponent").Find<Body>()->Angle(), 85, 1) << run;
        scene.Reset();
    }
}

TEST(Drawbridge, ShutsForWhoWaitsInFrontOfIt) {
    ObstacleScene scene("TropicalDrawbridge", 10.5f);
    DrawBridgeSection& bridge = *scene.Part("BridgePlayer").Find<DrawBridgeSection>();
    // Set before the first reset, which switches the obstacle off and on again, so that every run
    // begins with these values.
    bridge.m_startOpen = bridge.m_waitForTrigger = true;
    bridge.m_openTime = bridge.m_closingTime = bridge.m_closedTime = bridge.m_openingTime = 3;
    for (const char* run : {"first", "second"}) {
        scene.Reset(-25);
        scene.Wait(3);
        const Body& deck = *scene.Part("ShortDeckPlayer").Find<Body>();
        // An open deck stands at about 90 degrees and a shut one at 0. After 3 s with the truck 25
        // m away it must not have begun to close.
        EXPECT_NEAR(deck.Angle(), 90, 5) << run << ": nobody is near yet";
        // The truck waits at -4 until the deck is down and only then drives across.
        EXPECT_TRUE(scene.Until(15, [&] { return deck.Angle() < 1; }, [&] { scene.Toward(-4, 9); })) << run;
        EXPECT_TRUE(scene.DriveTo(15, 9)) << run;
        EXPECT_FALSE(scene.Driver().m_hasMascotTouched) << run;
    }
}

TEST(EnableOnTrigger, ShowsThingsFromTheFirstTouchToTheNextRace) {
    ObstacleScene scene("PropCrate", 0);
    // The crate serves as the thing to be shown. It is also the scene's obstacle, so scene.Reset()
    // would switch it on by itself; that is why the loop moves the truck and sends the event
    // instead.
    Object& crate = scene.Obstacle();
    Object& line = Object::Create("Line");
    line.Add<BoxCollider>([](BoxCollider& box) { box.SetTrigger(true); });
    line.SetPosition({-5, 1, 0});
    line.Add<EnableOnTrigger>([&](EnableOnTrigger& enabler) { enabler.m_objectsToEnable = {&crate}; });
    for (const char* run : {"first", "second"}) {
        scene.Wait(0.1);
        EXPECT_FALSE(crate.IsActive()) << run;
        // The trigger lies at x -5, so at -4 the truck has crossed it.
        EXPECT_TRUE(scene.DriveTo(-4, 9)) << run;
        EXPECT_TRUE(crate.IsActive()) << run;
        // The truck leaves the trigger before the event is sent, as it would otherwise still stand
        // in it when the crate is to be hidden.
        scene.PutTruckAt(-15);
        scene.Wait(0.1);
        EventRouter::Global().RouteEvent(GameEventCode::Level_Reset);
    }
}

TEST(WaterPool, SplashesWhereTheTruckCrossesItsSurface) {
    ObstacleScene scene("WaterPoolSplash", 0);
    Object& pool = Object::Create("Pool");
    pool.SetPosition({-20, 2, 0});
    // The box reaches from x -20 to 20 and from y -8 to 2, which puts the surface at 2, above the
    // road at 0. The waiting truck is under it from the start.
    pool.Add<BoxCollider>([](BoxCollider& box) {
        box.SetSize({40, 10});
        box.SetOffset({20, -5});
        box.SetTrigger(true);
    });
    pool.Add<WaterPoolSection>();
    const auto splashes = [&] {
        return std::ranges::count_if(pool.FindAllInChildren<ParticleSystem>(), [](const ParticleSystem* effect) { return effect->IsPlaying(); });
    };
    scene.Wait(0.5);
    EXPECT_EQ(splashes(), 0) << "it lies below the surface";
    for (const char* run : {"first", "second"}) {
        // Drops the truck from 6, above the surface, so that it has to fall through it.
        scene.Driver().PutAt({-5, 6});
        int most = 0;
        for (int i = 0; i < 50; ++i) {
            scene.Step();
            // The effects are short, so the highest number at any step is kept: at least 4 must
            // have played together, and after the 50 steps none may be left.
            most = std::max(most, static_cast<int>(splashes()));
        }
        EXPECT_GE(most, 4) << run;
        EXPECT_EQ(splashes(), 0) << run;
    }
}
