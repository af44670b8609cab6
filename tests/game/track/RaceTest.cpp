// Races in the whole game, from the first press of a pedal on.

#include <gmock/gmock.h>

#include <array>
#include <map>

#include "foundation/EventCodes.h"
#include "foundation/EventSubscriptions.h"
#include "game/ghosts/RaceRecorder.h"
#include "game/ghosts/ReplayManager.h"
#include "game/track/TrackRace.h"
#include "game/track/props/PropObject.h"
#include "platform/prefs/Prefs.h"
#include "ui/framework/ScreenNames.h"

namespace {

// A short way with a checkpoint.
constexpr const char* k_short = R"({ "sections": [
    { "hill": [[0,0,0],[60,0,0]], "coins": [[20,1.2,1,3]], "fuel": [[40,1]] }, { "type": "Checkpoint" },
    { "hill": [[0,0,0],[50,0,0]] }, { "type": "FinishLine" } ] })";

}  // namespace

// Every obstacle that the first stages leave out. Those have tests of their own.
TEST(Playground, IsFinishedByTwoTrucksAndWhoHesitates) {
    const std::string stage = ReadText(AssetFolder() + "/stages/Playground.json");
    for (const auto& [truck, hesitation] : {std::pair("Micro", 0), {"Buggy", 0}, {"Buggy", 1}, {"Monster", 2}}) {
        TrackRace race(stage, truck);
        race.Hesitate(hesitation);
        // Whoever hesitates gets more time and more deaths: 500 s and 12 instead of 220 s and 4.
        // The seconds are counted as one World::k_step for each call of DriveOn, not taken from a
        // clock.
        const double longest = hesitation ? 500 : 220;
        for (double seconds = 0; seconds < longest && !race.GetLevel().PlayerHasFinished(); seconds += World::k_step)
            race.DriveOn();
        EXPECT_TRUE(race.GetLevel().PlayerHasFinished()) << race.HowItEnded();
        EXPECT_LE(race.Deaths(), hesitation ? 12 : 4) << truck;
    }
}

// Metres that it rolls on in two seconds without a pedal. Only wheels reach into
// the ground, a tenth of the truck: drags of 0.6 are for the eye, 6 is felt.
TEST(Race, SoftGroundSlowsTheTruck) {
    TrackRace race(k_short, "Micro");
    std::map<std::string, float> metres;
    for (const char* surface : {"Tarmac", "Sand", "Ice", "Snow", "Mud"}) {
        race.Play(std::string(R"({ "sections": [ { "hill": [[0,0,0],[200,0,0]], "surfaceType": ")") + surface +
                  R"(", "mudDrag": 6, "snowDrag": 8 }, { "type": "FinishLine" } ] })");
        while (race.X() < 80) race.Step(true, false);
        // From 80 on the truck only rolls, and the 100 steps are the two seconds. Its speed at 80
        // isn't evened out, so metres also shows how fast each surface let it become.
        for (int i = 0; i < 100; ++i) race.Step(false, false);
        metres[surface] = race.X() - 80;
    }
    EXPECT_NEAR(metres["Tarmac"], metres["Ice"], 1);
    // A fifth of the way must be lost: if the truck rolls 30 on Tarmac, it has to roll less than
    // 24 on Snow and on Mud.
    EXPECT_LT(metres["Snow"], 0.8f * metres["Tarmac"]);
    EXPECT_LT(metres["Mud"], 0.8f * metres["Tarmac"]);
}

TEST(Race, WhoeverBacksUpOnALiftKeepsHisMascot) {
    TrackRace race(
        R"({ "sections": [ { "hill": [[0,0,0],[40,0,0]] }, { "type": "SeeSawSmash" }, { "type": "FinishLine" } ] })",
        "Skidoo");
    while (race.X() < 44) race.Step(true, false);
    // The SeeSawSmash begins at 40, so the truck is already 4 into it. It pushes on for 200 steps,
    // then backs up for 150, and must outlive both.
    for (int i = 0; i < 200; ++i) race.Step(true, false);  // against the gate
    for (int i = 0; i < 150; ++i) race.Step(false, true);
    EXPECT_FALSE(race.GetLevel().PlayerIsDead());
}

TEST(Race, PropsFarAheadStayWhileThePlayerWaits) {
    TrackRace race(
        R"({ "sections": [ { "hill": [[0,0,0],[100,0,0]] }, { "hill": [[0,0,0],[100,0,0]] }, { "hill": [[0,0,0],[100,0,0]] },
                                      { "hill": [[0,0,0],[100,0,0]], "props": [["Crate",50,0.01]] }, { "type": "FinishLine" } ] })",
        "Micro");
    race.GetLevel().Reset(false);
    for (int i = 0; i < 100; ++i) race.Step(false, false);
    const PropObject& crate = *race.GetLevel().m_levelSections[3].m_props[0].m_propInstancePlayer;
    // The crate belongs at 300 + 50 = 350, while the truck waits near the start. If it were let
    // loose now, it would fall for want of ground, which shows as a height well below 0.
    EXPECT_GT(crate.m_master->Position().y, -0.1f) << "the ground below it isn't laid out yet";
}

TEST(Race, StartsWithAPushFromTheLauncher) {
    TrackRace race(R"({ "useLauncher": true, "launcherForce": 20, "sections": [
                        { "hill": [[0,0,0],[60,0,0]] }, { "type": "FinishLine" } ] })",
                   "Micro");
    // No pedal is pressed in either run, so a speed above 3 has to come from the launcher. The
    // second run shows that it works again after a Reset.
    for (const char* run : {"first", "second"}) {
        EXPECT_NEAR(race.X(), -5, 0.1) << run;
        race.GetLevel().StartRace();
        for (int i = 0; i < 25; ++i) race.Step(false, false);
        EXPECT_GT(race.Truck().RigidBodyNear()->Velocity().x, 3) << run;
        race.GetLevel().Reset(false);
        for (int i = 0; i < 50; ++i) race.Step(false, false);
    }
}

TEST(Race, WaterCarriesABoatAndNoTruck) {
    for (const char* truck : {"Boat", "Micro"}) {
        TrackRace race(R"({ "sections": [ { "hill": [[0,0,0],[30,0,0],[45,-5,0],[75,-5,0],[90,0,0],[110,0,0]],
                                            "waterPool": true, "waterPoolHeight": -1 }, { "type": "FinishLine" } ] })",
                       truck);
        for (const char* run : {"first", "second"}) {
            // The floor of the pool lies at -5 and its water at -1, so -3, halfway between, tells
            // floating from sinking.
            float lowest = 0;
            for (int i = 0; i < 1000 && race.X() < 95; ++i) {
                race.Step(true, false);
                lowest = std::min(lowest, race.Truck().PlayerHeight());
            }
            EXPECT_GE(race.X(), 95) << truck << ", " << run << " run: it must get out again";
            // Compares two truths, so it fails for a Boat that sinks as well as for a Micro that
            // floats.
            EXPECT_EQ(lowest > -3, std::string(truck) == "Boat") << truck << ", " << run << " run: " << lowest;
            race.GetLevel().Reset(false);
        }
    }
}

TEST(Race, BoostersPushEveryTruck) {
    for (const char* truck :
         {"Micro", "Buggy", "Monster", "QuadBike", "Tank", "Amphibian", "Skidoo", "Supercar", "Boat", "OpenClassic"}) {
        TrackRace race(R"({ "sections": [ { "hill": [[0,0,0],[30,0,0]] }, { "type": "Booster", "boostForce": 47 },
                                          { "hill": [[0,0,0],[60,0,0]] }, { "type": "FinishLine" } ] })",
                       truck);
        // Drives on from wherever the truck is, so places must be asked for in rising order. One
        // that is already passed gives the present speed at once.
        const auto speedAt = [&](float x) {
            for (int i = 0; i < 1000 && race.X() < x; ++i) race.Step(true, false);
            return race.Truck().RigidBodyNear()->Velocity().x;
        };
        // Measured in a statement of its own, since C++ might call either first if both calls
        // stood in one subtraction. 28 lies just before the Booster, which begins at 30.
        const float before = speedAt(28);
        EXPECT_NEAR(speedAt(40) - before, 7.7f, 1.3f) << truck;
    }
}

// Whoever watches the road needn't know how long a ball takes.
TEST(Race, WreckingBallsLetEverySteadySpeedPass) {
    for (const char* truck : {"Micro", "Tank", "Supercar"}) {
        TrackRace race(R"({ "sections": [ { "hill": [[0,0,0],[150,0,0]] }, { "type": "WreckingBall" },
                                          { "hill": [[0,0,0],[60,0,0]] }, { "type": "FinishLine" } ] })",
                       truck);
        for (const float speed : {7.0f, 10.0f, 14.0f, 20.0f}) {
            race.GetLevel().Reset(false);
            for (int i = 0; i < 3000 && race.X() < 175 && !race.GetLevel().PlayerIsDead(); ++i) {
                const float now = race.Truck().RigidBodyNear()->Velocity().x;
                // Two arguments, not a template: the gas and the other pedal. For a speed of 10 it
                // presses the gas below 10, the other pedal above 10.5 and neither in between.
                race.Step(now<speed, now> speed + 0.5f);
            }
            EXPECT_GE(race.X(), 175) << truck << " at " << speed << " m/s";
        }
    }
}

TEST(Race, WarningSignsStandOnTheRoadAndHideNoBoard) {
    struct Place {
        const char* way;  // to a catapult, whose sign would stand 26 m before it
        float x, y;
    };
    // The first catapult begins at 42, so its sign would stand at 42 - 26 = 16, but 17.5 is
    // wanted. The second begins at 40 + 10 + 22 = 72, which would put the sign at 46, inside the
    // Checkpoint from 40 to 50. It has to move back to 38, where the hill is level at a height of
    // 4.
    for (const auto& [way, x, y] :
         {Place{R"({ "hill": [[0,0,0],[42,0,0]] })", 17.5f, 0},
          Place{R"({ "hill": [[0,0,0],[20,4],[40,4,0]] }, { "type": "Checkpoint" }, { "hill": [[0,0,0],[22,0,0]] })",
                38, 4}}) {
        TrackRace race(std::string(R"({ "sections": [ )") + way +
                           R"(, { "type": "Catapult" }, { "hill": [[0,0,0],[60,0,0]] }, { "type": "FinishLine" } ] })",
                       "Micro");
        const Object* sign = race.GetWorld().FindObject("BrakeAhead");
        ASSERT_TRUE(sign) << way;
        EXPECT_NEAR(sign->Position().x, x, 0.1f) << way;
        EXPECT_NEAR(sign->Position().y, y, 0.1f) << way;
    }
}

// There are twenty at a time.
TEST(Race, CoinsThatWereMissedDontHideThoseToCome) {
    // The first hill has 22 coins from 10 to 52 at a height of 9, out of reach and more than the
    // twenty. The second has ten from 60 + 25 = 85 to 121 at a height of 1.2. They pay 10 x 5 = 50
    // only if the missed ones make room for them.
    TrackRace race(R"({ "sections": [ { "hill": [[0,0,0],[60,0,0]], "coins": [[10,9,1,22,2]] },
                                      { "hill": [[0,0,0],[80,0,0]], "coins": [[25,1.2,1,10,4]] }, { "type": "FinishLine" } ] })",
                   "Micro");
    while (race.X() < 130) race.Step(true, false);
    EXPECT_EQ(race.GetLevel().NormalCurrencyCollected(), 50);
}

TEST(Race, ABoulderIsLetGoEarlierForAFastTruck) {
    TrackRace race(R"({ "sections": [ { "hill": [[0,0,0],[200,0,0]], "props":
        [["Boulder",110,9,0,{"waitForTrigger":true,"triggerDistance":-10,"triggerTime":2}]] }, { "type": "FinishLine" } ] })",
                   "Supercar");
    // Taken once and read again after each Reset, so a Reset has to keep this Body. It must also
    // make it kinematic again, or the loop for the second speed would end at once.
    const Body& boulder = *race.GetLevel().m_levelSections[0].m_props[0].m_propInstancePlayer->m_master->Find<Body>();
    for (const float speed : {4.0f, 15.0f}) {
        race.GetLevel().Reset(false);
        for (int i = 0; i < 2000 && boulder.IsKinematic(); ++i) {
            const float now = race.Truck().RigidBodyNear()->Velocity().x;
            race.Step(now<speed, now> speed + 0.5f);
        }
        // The trigger lies at 110 - 10 = 100, and the way of two seconds comes off that: the
        // boulder goes when the truck is at 92 for a speed of 4, and at 70 for 15.
        EXPECT_NEAR(race.X(), 100 - 2 * speed, 2) << speed << " m/s";
    }
}

TEST(Race, ABoulderGoesOnRollingBehindTheTruck) {
    TrackRace race(
        R"({ "sections": [ { "hill": [[0,0,0],[200,0,0]], "props": [["Boulder",8,0.01]] }, { "type": "FinishLine" } ] })",
        "Micro");
    Body& boulder = *race.GetLevel().m_levelSections[0].m_props[0].m_propInstancePlayer->m_master->Find<Body>();
    race.Truck().ResetPosition(false, {25, race.Truck().m_spawnHeight}, 0, {10, 0}, 0);
    for (int i = 0; i < 50; ++i) race.Step(true, false);
    boulder.SetVelocity({12, 0});
    const float from = boulder.Position().x;
    for (int i = 0; i < 50; ++i) race.Step(true, false);
    // Without any loss it would go 12 in these 50 steps of 0.02 s. Asking for 5 leaves room for
    // friction, but not for a boulder that was put to rest behind the truck.
    EXPECT_GT(boulder.Position().x, from + 5);
}

// The scales in trucks.json grow with the masses.
TEST(Race, AWhirlwindLiftsEveryTruckAFewMetres) {
    for (const char* truck : {"Micro", "QuadBike", "Tank", "Skidoo", "Monster"}) {
        TrackRace race(
            R"({ "sections": [ { "hill": [[0,0,0],[200,0,0]], "props": [["Tornado",60,0,0,{"windForce":8}]] }, { "type": "FinishLine" } ] })",
            truck);
        float highest = 0;
        for (int i = 0; i < 600; ++i) {
            // The gas is let go at a speed of 10, so that no truck rushes through the Tornado at
            // 60.
            race.Step(race.Truck().RigidBodyNear()->Velocity().x < 10, false);
            highest = std::max(highest, race.Truck().PlayerHeight());
        }
        EXPECT_NEAR(highest, 6, 3) << truck;
    }
}

TEST(Race, OnlyAFasterFinishBeatsAGhost) {
    TrackRace race(
        R"({ "sections": [ { "hill": [[0,0,0],[33.3,0,0]] }, { "hill": [[0,0,0],[26.7,0,0]] }, { "type": "FinishLine" } ] })",
        "Micro");
    Level& level = race.GetLevel();
    EXPECT_EQ(level.GetLevelDistance(), 60);
    // A copy, since its distance and time are changed below and the loaded resource should stay as
    // it is.
    const auto ghost = std::make_shared<ReplayDescription>(*LoadResource<ReplayDescription>("GhostTropical01_1"));
    ghost->m_distanceCovered = 60;
    Game::ReplayManager()->GetTrackReplaysForTrack(level.StageInfo()->m_id).m_VorlaReplayDesc[0] = ghost;
    // The truck has 65 to go from -5 and at most 1000 steps, which are 20 s. To beat 5 s it would
    // need 13 m/s on average, so it is expected to lose; 50 s is beaten by any run that finishes.
    for (const float time : {5.0f, 50.0f}) {
        ghost->m_timeTaken = time;
        level.Reset(false);
        for (int i = 0; i < 1000 && !level.PlayerHasFinished(); ++i) race.Step(true, false);
        race.Step(false, false);
        EXPECT_EQ(ghost->wasBeaten, time > 10) << time;
        level.StageInfo()->ClearPlayerLeaderboardEntry();
    }
}

TEST(Race, RunsFromTheFirstPressToTheResults) {
    TrackRace race(k_short, "Micro");
    std::vector<std::string> heard;
    const auto hear = [&](const EnumValue& event, const Value& parameter) {
        // An event without a text leaves a blank at the end, hence the one after
        // Checkpoint_Reached below.
        heard.push_back(event.type->TextOf(event.number) + " " + parameter.AsText());
    };
    const RouterSubscription onGame(EventRouter::Global(), hear,
                                    {GameEventCode::Checkpoint_Reached, GameEventCode::Level_Finished});
    const RouterSubscription onScreen(EventRouter::Global(), hear, {VorlaUIEventCode::GoToScreen});
    Level& level = race.GetLevel();
    EXPECT_FALSE(level.HasRaceStarted());
    EXPECT_EQ(level.RaceTime(), 0);
    // The hills give 60 + 50 and the Checkpoint 10; the FinishLine adds nothing.
    EXPECT_FLOAT_EQ(level.GetLevelDistance(), 120);
    for (int i = 0; i < 50; ++i) race.Step(false, false);
    EXPECT_NEAR(race.X(), -5, 0.1) << "it waits for the player";

    while (race.X() < 65) race.Step(true, false);
    EXPECT_THAT(heard, testing::Contains("Checkpoint_Reached "));
    EXPECT_TRUE(level.CanRespawn());
    EXPECT_GT(level.NormalCurrencyCollected(), 0);

    // Back to the checkpoint: the clock stands until the next press. Fuel is there again, coins aren't.
    const float time = level.RaceTime();
    level.Reset(true);
    for (int i = 0; i < 50; ++i) race.Step(false, false);
    // The middle of the Checkpoint, which reaches from 60 to 70.
    EXPECT_NEAR(race.X(), 65, 0.3);
    EXPECT_EQ(level.RaceTime(), time);
    EXPECT_EQ(level.NumRespawns(), 1);
    const LevelSection& way = level.m_levelSections[0];
    EXPECT_TRUE(way.m_coins[0].m_collected) << "or crashing would pay";
    EXPECT_FALSE(way.m_fuel[0].m_collected);

    // Emptied so that the exact list below holds only what the finish brings: one end of the race
    // and then one screen, in spite of rolling back and dying afterwards.
    heard.clear();
    for (int i = 0; i < 500 && !level.PlayerHasFinished(); ++i) race.Step(true, false);
    const float finish = level.RaceTime();
    for (int i = 0; i < 75; ++i) race.Step(false, true);  // rolls back over the line
    race.Truck().TriggerOutOfFuelDeath();
    for (int i = 0; i < 80; ++i) race.Step(false, false);
    EXPECT_TRUE(race.Truck().IsDead());
    EXPECT_TRUE(level.PlayerHasFinished()) << "whatever happens to the truck now";
    EXPECT_EQ(level.RaceTime(), finish);
    EXPECT_THAT(heard, testing::ElementsAre("Level_Finished ", "GoToScreen ResultsSP2"));

    // Unlike Reset(true) this goes back to the start line and forgets the run: the coins can be
    // taken again, and there is no checkpoint to respawn at.
    level.Reset(false);
    EXPECT_FALSE(level.HasRaceStarted());
    EXPECT_FALSE(level.CanRespawn());
    EXPECT_EQ(level.NormalCurrencyCollected(), 0);
    EXPECT_FALSE(way.m_coins[0].m_collected);
    EXPECT_NEAR(race.X(), -5, 0.1);
}

TEST(Race, AWreckThatSlidesOnReachesNoCheckpoint) {
    TrackRace race(k_short, "Micro");
    bool isGateOpen = false;
    const RouterSubscription onGate(EventRouter::Global(), [&](const EnumValue&, const Value&) { isGateOpen = true; },
                                    {GameEventCode::Checkpoint_Reached});
    while (race.X() < 58) race.Step(true, false);
    // The truck dies about 2 before the Checkpoint at 60, and the wreck is pushed on: 20 steps of
    // 0.02 s at 20 m/s are up to 8 m.
    race.Truck().TriggerOutOfFuelDeath();
    race.Truck().RigidBodyNear()->SetVelocity({20, 0});
    for (int i = 0; i < 20; ++i) race.Step(false, false);
    // Without these two the silence of the gate would prove nothing: the truck has to be dead and
    // to have got past 60.
    ASSERT_TRUE(race.Truck().IsDead());
    ASSERT_GT(race.X(), 60);
    EXPECT_FALSE(isGateOpen);
    EXPECT_FALSE(race.GetLevel().CanRespawn());
}

TEST(Race, IsShownAgainOnThePlayersOwnTruck) {
    TrackRace race(k_short, "Buggy");
    Level& level = race.GetLevel();
    level.SetupRace();
    for (int i = 0; i < 150; ++i) race.Step(true, false);
    const float reached = race.X();
    level.PlayerRaceRecorder()->ForceFinish(true);
    const std::string run = level.PlayerRaceRecorder()->Data();
    // Another truck than the recorded one, so that the replay has to bring the Buggy back by
    // itself.
    Game::Player()->LoadTruck("Micro", false);
    level.Reset(false);

    level.ApplyReplayToPlayer("no run at all");
    EXPECT_EQ(Game::Player()->TruckName(), "Micro");
    level.ApplyReplayToPlayer(run);
    EXPECT_EQ(Game::Player()->TruckName(), "Buggy");
    // Frames without Step, so no pedal is pressed and the recording moves the truck. These are 140
    // of the 150 recorded steps, hence the wide tolerance of 5.
    for (int i = 0; i < 140; ++i) race.GetWorld().Frame(World::k_step);
    EXPECT_NEAR(race.X(), reached, 5);
    level.RemovePlayerReplay();
    EXPECT_FALSE(level.PlayerRaceRecorder()->Replay());
    EXPECT_FALSE(race.Truck().RigidBodyNear()->IsKinematic());
}

TEST(Race, SomeStagesHaveALightOfTheirOwn) {
    for (const auto& [stage, light] :
         {std::pair("TropicalNight22", "TropicalNight22Lighting"), std::pair("Tropical03", "TropicalSunsetLighting")}) {
        TestRace race(stage, "Micro");
        EXPECT_TRUE(race.GetWorld().FindObject(light)) << stage;
    }
}

// Not the pools that stages have today: water whose surface is given by points.
TEST(Race, AHullIsLiftedWhereItReachesIntoTheWater) {
    TrackRace race(k_short, "Micro");
    LevelSection& section = race.GetLevel().m_levelSections[0];
    // Water set by hand: a level surface at a height of 1 over the first 30, with normals straight
    // up.
    section.m_waterSurfacePositions = {{0, 1}, {30, 1}};
    section.m_waterSurfaceNormals = {{0, 1}, {0, 1}};
    while (race.X() < 20) race.Step(true, false);
    TruckController& truck = race.Truck();
    Body& hull = *truck.RigidBodyNear();
    // A single point 4 below the hull's origin, so that it is under water while the truck stands
    // on the road.
    const std::array<Vec2, 1> keel{Vec2(0, -4)}, down{Vec2(0, -1)};
    std::array<Vec2, 1> before{hull.PointToWorld(keel[0])};
    const auto rise = [&] {
        const float height = hull.Position().y;
        for (int i = 0; i < 20; ++i) {
            truck.UpdateBuoyancy(hull, keel, down, before, 10 * truck.m_buoyancy * hull.Mass(), false);
            race.Step(false, false);
        }
        return hull.Position().y - height;
    };
    // The points alone aren't enough: until the section is listed in HillWaterLevelSections, the
    // lookup gives -1 and the hull isn't lifted.
    EXPECT_EQ(truck.GetCurrentWaterSection(hull.Position()), -1);
    EXPECT_LT(rise(), 0.1f);
    race.GetLevel().HillWaterLevelSections() = {0};
    EXPECT_EQ(truck.GetCurrentWaterSection(hull.Position()), 0);
    EXPECT_GT(rise(), 0.3f);
}

// There are three of each at most, which move ahead of the truck.
TEST(Race, TheFifthObstacleOfAKindIsAsGoodAsTheFirst) {
    std::string sections;
    // Five rounds of 40 + 10 + 12.2 metres. With three of a kind at most, the fourth and fifth
    // have to be earlier ones set up again. The comma that ends each round is followed by the last
    // hill, so the JSON stays valid.
    for (int i = 0; i < 5; ++i) {
        sections +=
            R"({ "hill": [[0,0,0],[40,0,0]] }, { "type": "Checkpoint" }, { "type": "Ravine", "ravineWidth": 12.2, "bridgeType": "Taut" },)";
    }
    TrackRace race(R"({ "sections": [)" + sections + R"({ "hill": [[0,0,0],[30,0,0]] }, { "type": "FinishLine" } ] })",
                   "Micro");
    int checkpoints = 0;
    const RouterSubscription onCheckpoint(EventRouter::Global(), [&](const EnumValue&, const Value&) { ++checkpoints; },
                                          {GameEventCode::Checkpoint_Reached});
    for (int i = 0; i < 3000 && !race.GetLevel().PlayerHasFinished(); ++i) race.DriveOn();
    EXPECT_TRUE(race.GetLevel().PlayerHasFinished()) << race.HowItEnded();
    EXPECT_EQ(checkpoints, 5);
    EXPECT_EQ(race.Deaths(), 0);
}

TEST(Race, SavesAgainWhenItBeginsAnewOrItsStageIsLeftInTheMiddle) {
    TrackRace race(k_short, "Micro");
    race.GetLevel().StartRace();
    // The flag is static and outlives a race, so each way out of a running one has to clear it:
    // Reset here, and Play further down, which changes the stage in the middle.
    EXPECT_TRUE(Prefs::m_blockAutoSave);
    race.GetLevel().Reset(false);
    EXPECT_FALSE(Prefs::m_blockAutoSave) << "from the start line one gets to all menus";
    race.GetLevel().StartRace();
    race.Play(k_short);
    EXPECT_FALSE(Prefs::m_blockAutoSave);
}

TEST(RandomStages, AreFinished) {
    // Each seed has to give a stage of 6 to 8 chunks that the Buggy gets through in 200 s of steps
    // with two deaths at most.
    for (const int seed : {1, 4, 6}) {
        TrackRace race(
            R"({ "levelType": "Randomised", "minChunks": 6, "maxChunks": 8, "difficultyCurve": [[0,0],[1,8]], "randomSeed": )" +
                std::to_string(seed) + "}",
            "Buggy");
        for (double seconds = 0; seconds < 200 && !race.GetLevel().PlayerHasFinished(); seconds += World::k_step)
            race.DriveOn();
        EXPECT_TRUE(race.GetLevel().PlayerHasFinished()) << "seed " << seed << ", " << race.HowItEnded();
        EXPECT_LE(race.Deaths(), 2) << "seed " << seed;
    }
}
