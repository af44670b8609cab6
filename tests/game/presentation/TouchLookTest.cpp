/*
 * Judges the race camera by what a player would see: the truck, the ground and the road ahead are
 * projected onto the picture and compared with limits in pixels. Most of the tests advance a
 * RaceView one frame at a time and sample after that frame, while the loop test uses a TrackRace
 * instead. Smoothness is measured as the distance from where the last two samples were heading.
 * The later tests look at the camera's own rules, such as its limits, its choice of truck and its
 * field of view.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <vector>

#include "RaceView.h"
#include "game/track/TrackRace.h"

namespace {

// The truck's place on the picture, in pixels of 1280 x 720.
Vec2 OnPicture(RaceView& race) { return Vec2(race.Eye().WorldToScreen(race.Truck().m_artShell->Position())); }

// Frames and physics steps seldom fall together. Whoever samples the one in the
// other sees the truck twitch by several pixels, 50 times a second.
TEST(TouchLook, TheTruckDoesNotJudderOnThePicture) {
    for (const int framesASecond : {30, 60, 144}) {
        RaceView race;
        // The first two seconds aren't measured, so that the start and the settling of the truck
        // don't count as judder.
        race.Drive(2, framesASecond);
        std::vector<Vec2> places;
        for (int i = 0; i < 6 * framesASecond; ++i) {
            race.Drive(1.0 / framesASecond, framesASecond);
            places.push_back(OnPicture(race));
        }
        double twitch = 0;  // how far it is from where it was heading
        for (size_t i = 2; i < places.size(); ++i) {
            // The last two places foretell the next one as 2b - a. After 100 and 110, a truck at
            // 120 gives 0 and one at 123 gives 3, so steady motion costs nothing however fast it
            // is.
            const Vec2 change = places[i] - 2.0f * places[i - 1] + places[i - 2];
            twitch += std::hypot(change.x, change.y) / static_cast<double>(places.size());
        }
        // The limit is looser at 30 frames because real acceleration counts too, and its share
        // grows with the square of the frame time: four times as much as at 60.
        EXPECT_LT(twitch, framesASecond == 30 ? 0.7 : 0.2) << framesASecond << " frames a second";
    }
}

TEST(TouchLook, AWreckDoesNotJerkTheCamera) {
    RaceView race;
    race.Drive(4);
    race.Truck().ForceAntennaBreak(1);
    std::vector<float> eye;
    for (int frame = 0; frame < 60; ++frame) {
        race.Drive(1.0 / 60);
        eye.push_back(race.Eye().GetObject().Position().x);
    }
    // The break has to have killed the truck, or the check below would merely judge an ordinary
    // drive.
    ASSERT_TRUE(race.Truck().IsDead());
    // Metres from where it was heading. It changes over to the driver, who flies ahead.
    for (size_t i = 2; i < eye.size(); ++i) EXPECT_NEAR(eye[i], 2 * eye[i - 1] - eye[i - 2], 0.1) << i;
}

// Who sees only the one doesn't learn what happened to the other.
TEST(TouchLook, AWreckAndItsDriverAreBothInThePicture) {
    RaceView race;
    race.Drive(4);
    race.Truck().ForceAntennaBreak(1);
    const Object* driver = race.Truck().GetObject().FindInTree("Torso");
    ASSERT_TRUE(driver);
    for (int frame = 0; frame < 50; ++frame) {  // then comes the question whether to go on
        race.Drive(1.0 / 60);
        EXPECT_TRUE(race.Eye().Sees(race.Truck().m_artShell->Position())) << frame;
        EXPECT_TRUE(race.Eye().Sees(driver->Position())) << frame;
    }
}

TEST(TouchLook, AJumpLiftsTheTruckOnThePictureAndKeepsTheGroundInView) {
    RaceView race;
    // Starting at the opposite ends of the picture lets the first frame set both values. Heights
    // on the picture count upwards from its lower edge.
    float lowest = 720, highest = 0, mostGap = 0;
    for (int frame = 0; frame < 600; ++frame) {
        race.Drive(1.0 / 60);
        const Vec2 place = OnPicture(race);
        lowest = std::min(lowest, place.y);
        highest = std::max(highest, place.y);
        const float x = race.Truck().PlayerPosition(), ground = race.GroundAt(x);
        // Height above the ground right below the truck, so climbing a hill isn't mistaken for a
        // jump.
        mostGap = std::max(mostGap, race.Truck().PlayerHeight() - ground);
        EXPECT_GT(race.Eye().WorldToScreen({x, ground, -3.9f}).y, 60);
        // Keeps the truck between about a fifth and two fifths of the width, which leaves the
        // larger part of the picture for the road ahead.
        ASSERT_GT(place.x, 240);
        ASSERT_LT(place.x, 512);
    }
    EXPECT_GT(mostGap, 1.7);  // it did fly
    EXPECT_GT(highest - lowest, 60);
    EXPECT_GT(lowest, 150);
}

TEST(TouchLook, AHighJumpShowsItsLandingInTime) {
    RaceView race;
    // Puts the truck 16 m up at 20 m/s to the right. The spring is reset as well, so the camera
    // begins at the new place and doesn't have to travel there.
    race.Truck().ResetPosition(false, {120, 16}, 0, {20, 0}, 0);
    race.Look().m_resetSpring = true;
    int seen = 0;  // frames
    for (int frame = 0; frame < 180 && !race.Truck().AreWheelsGrounded(); ++frame) {
        race.Drive(1.0 / 60);
        // The landing is taken to be 1.75 s away: 20 * 1.75 = 35 m, so x = 155.
        const Vec3 landing = race.Eye().WorldToScreen({120 + 20 * 1.75f, 0, 0});
        seen += landing.x < 1280 && landing.y > 0;
        EXPECT_GT(OnPicture(race).y, 240) << "falls out of the picture";
    }
    // More than 30 frames, so the landing is in view for over half a second of the flight.
    EXPECT_GT(seen, 30);
}

TEST(TouchLook, ShowsTheRoadInTimeAtEverySpeed) {
    RaceView race;
    for (int frame = 0; frame < 600; ++frame) {
        race.Drive(1.0 / 60);
        // Where the truck will be in 1.4 s at its present speed: at 15 m/s that is 21 m ahead.
        // This point must still lie left of the picture's right edge.
        const float ahead = race.Truck().PlayerPosition() + 1.4f * race.Truck().RigidBodyNear()->Velocity().x;
        ASSERT_LT(race.Eye().WorldToScreen({ahead, race.GroundAt(ahead), -3.9f}).x, 1280) << "frame " << frame;
    }
}

// Two physics steps of one place and then a leap are seen 10 times a second.
TEST(TouchLook, ALoopIsSeenWholeAndNeverLeaps) {
    TrackRace race(R"({ "sections": [ { "hill": [[0,0],[80,0]] }, { "type": "Loop" }, { "hill": [[0,0],[150,0]] },
                                      { "type": "FinishLine" } ] })", "Monster");
    race.Step(true, false);
    race.Truck().ResetPosition(false, {45, 1.5f}, 0, {14, 0}, 0);
    // Lets the truck and the camera settle after the move before places are recorded.
    for (int i = 0; i < 40; ++i) race.Step(true, false);
    const Camera& eye = *Camera::Main();
    std::vector<Vec2> truck, track;
    float highest = 0;
    for (int frame = 0; frame < 700 && race.X() < 160; ++frame) {
        race.Truck().SetRightInput(true);
        race.GetWorld().Frame(1.0 / 60);
        truck.emplace_back(eye.WorldToScreen(race.Truck().m_artShell->Position()));
        // A fixed point of the track is followed along with the truck. A camera that jumps
        // together with the truck would keep the truck steady and be noticed only here.
        track.emplace_back(eye.WorldToScreen({100, 0, -3.9f}));
        highest = std::max(highest, race.Truck().PlayerHeight());
        // The sides, foot and top of the loop must be in view once the truck has been above 10 m,
        // and until it passes x = 109. The highest value doesn't fall again, so the way down is
        // checked too.
        if (highest < 10 || race.X() > 109) continue;
        for (const Vec2 rail : {Vec2(92, 7.5f), Vec2(108, 7.5f), Vec2(100, 0), Vec2(100, 15)}) {
            EXPECT_TRUE(eye.Sees(Vec3(rail, -3.9f))) << rail.x << ", " << rail.y << " in frame " << frame;
        }
    }
    EXPECT_GT(highest, 12);
    // The recording stops at 160, so this tells a finished loop from a truck that got stuck until
    // the 700 frames ran out.
    EXPECT_GT(race.X(), 159);
    for (size_t i = 2; i < truck.size(); ++i) {
        for (const auto& places : {truck, track}) {
            const Vec2 leap = places[i] - 2.0f * places[i - 1] + places[i - 2];
            ASSERT_LT(std::hypot(leap.x, leap.y), 4) << "pixels in frame " << i;
        }
    }
}

TEST(TouchLook, ALongClimbIsSeenInTimeAndCalmly) {
    RaceView race(R"({ "environmentType": "Snow", "sections": [
        { "surfaceType": "Tarmac", "hill": [[0,0,0,0], [40,0,0,0], [50,3,0.55,0.55], [90,25,0.55,0.55], [105,29,0,0], [200,29,0,0]] } ] })");
    std::vector<float> heights;
    for (int frame = 0; frame < 900 && race.Truck().PlayerPosition() < 120; ++frame) {
        race.Drive(1.0 / 60);
        // On the climb the road ahead rises, so here it is the upper edge of the picture, 720,
        // that the place 1.5 s ahead must not cross.
        const float ahead = race.Truck().PlayerPosition() + 1.5f * race.Truck().RigidBodyNear()->Velocity().x;
        EXPECT_LT(race.Eye().WorldToScreen({ahead, race.GroundAt(ahead), -3.9f}).y, 720) << race.Truck().PlayerPosition();
        EXPECT_GT(OnPicture(race).y, 230) << "behind the pedals at " << race.Truck().PlayerPosition();
        heights.push_back(race.Eye().GetObject().Position().y);
    }
    EXPECT_GT(race.Truck().PlayerPosition(), 119);
    // The same measure of smoothness, applied to the camera's height in metres: at most 0.05 away
    // from a steady rise.
    for (size_t i = 2; i < heights.size(); ++i) EXPECT_NEAR(heights[i], 2 * heights[i - 1] - heights[i - 2], 0.05) << i;
}

TEST(TouchLook, StopsBeforeTheGroundEnds) {
    RaceView race;
    race.Drive(0.1);
    TouchLook& look = race.Look();
    const float first = look.GetCameraOffset().x + TouchLook::k_minPositionX;
    // The new ground ends at 200 and the camera stops as if the truck were 8 m before that, at
    // 192. Towards the start the limit is k_minPositionX.
    const float last = look.GetCameraOffset().x + 200 - 8;
    look.SetCombinedHillCurve(Curve::Straight(0, 0, 200, 0));
    const auto eyeAt = [&](float x) {
        race.m_gas = false;
        race.Truck().ResetPosition(false, {x, 1.5f}, 0, {0, 0}, 0);
        // Without the reset the spring would still be on its way after these few frames, and the
        // checks would measure the swing instead of the limit.
        look.m_resetSpring = true;
        race.Drive(0.04);
        return look.GetObject().Position().x;
    };
    EXPECT_NEAR(eyeAt(50), 50 + look.GetCameraOffset().x, 0.1);  // at once, without swinging there
    EXPECT_NEAR(eyeAt(-20), first, 0.1);
    EXPECT_NEAR(eyeAt(300), last, 0.1);
}

TEST(TouchLook, FollowsWhomItIsTold) {
    RaceView race;
    // The other truck stands at x = 40 and the player at 5, which makes the ghost the leader in
    // the cases below.
    Object& other = Clone(*FindTemplate("MicroTruck"), {.position = Vec3(40, 3, 3.9f)});
    TouchLook& look = race.Look();
    TruckController* player = &race.Truck();
    auto* ghost = other.Find<TruckController>();
    look.m_truckControllerOpponent = ghost;
    using Mode = TouchLook::TrackingMode;
    const std::pair<Mode, TruckController*> k_cases[] = {
        {Mode::TrackPlayer, player},         {Mode::TrackOpponent, ghost},
        {Mode::TrackLeader, ghost},          {Mode::TrackLeaderUnlessDead, ghost},
        {Mode::TrackPlayerUnlessDead, player}};
    for (const auto& [mode, followed] : k_cases) {
        look.m_trackingMode = mode;
        look.UpdateTrackingTarget();
        EXPECT_EQ(look.FollowedTruck(), followed) << EnumName(mode);
    }
    DestroyNow(&other);
    // The followed truck must be chosen anew after one is destroyed; a camera that held on to it
    // would point at a dead object.
    look.UpdateTrackingTarget();
    EXPECT_EQ(look.FollowedTruck(), player);
}

TEST(TouchLook, ABoostWidensTheViewAndGivesItBack) {
    RaceView race;
    TouchLook& look = race.Look();
    look.m_positionBlendMode = TouchLook::PositionBlendMode::Static;
    race.Drive(0.5);
    const float usual = look.HorizontalFov();
    look.TriggerBoostCamera(2);
    race.Drive(1.5);
    EXPECT_NEAR(look.HorizontalFov(), look.m_horizontalFovBoost, 0.1);
    race.Drive(1);
    // 2.5 s after a boost of 2 s, so half a second into the way back. The view must still be wider
    // than usual, which proves that it fades and doesn't snap.
    const float fading = look.HorizontalFov();
    EXPECT_GT(fading, usual + 0.5);
    look.TriggerBoostCamera(1);  // goes on from where it is
    // Read before another frame runs, so a jump at the moment of the new boost would show up here.
    EXPECT_NEAR(look.GetHorizontalFov(), fading, 0.1);
    race.Drive(2.5);
    EXPECT_NEAR(look.HorizontalFov(), usual, 0.01);
    look.TriggerBoostCamera(5);
    // The boost would have gone on for 4 s beyond the check, so the usual view can only come from
    // the reset.
    look.Reset();
    race.Drive(1);
    EXPECT_NEAR(look.HorizontalFov(), usual, 0.01);
}

// The picture's height goes with its width, but for two shapes that show a little more.
TEST(TouchLook, ShowsAsMuchFromSideToSideOnEveryScreen) {
    RaceView race;
    // The screen size is global and is put back at the end. The angle is set again after each
    // change, since it is turned into the camera's height angle for the shape of that moment.
    const int width = Gfx::ScreenWidth(), height = Gfx::ScreenHeight();
    race.Look().SetHorizontalFov(70);
    // Plain proportion: 70 * 720 / 1280 = 39.375. For the next two shapes it would give 46.667 and
    // 52.5, so the expected values show that they are treated apart.
    EXPECT_NEAR(race.Eye().m_fieldOfView, 39.375, 0.001);
    Gfx::SetScreenSize(960, 640);
    race.Look().SetHorizontalFov(70);
    EXPECT_NEAR(race.Eye().m_fieldOfView, 46.249, 0.001);
    Gfx::SetScreenSize(1024, 768);
    race.Look().SetHorizontalFov(70);
    EXPECT_NEAR(race.Eye().m_fieldOfView, 51.002, 0.001);
    Gfx::SetScreenSize(width, height);
}

}  // namespace
