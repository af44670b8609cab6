// A fresh install, up to the first metres: whatever hand holds the gas, it drives.
#include <gtest/gtest.h>

#include "engine/scene/Template.h"
#include "engine/ui/ScreenDriver.h"
#include "game/shell/Game.h"
#include "game/track/Level.h"
#include "game/vehicle/TruckController.h"
#include "platform/TestPhone.h"
#include "ui/framework/VorlaScreenManager.h"

namespace {

// Boots the game and presses the gas once with each of four devices; that one press must start the
// race and drive the truck. Each row holds a name for the test's suffix and two functions that are
// handed the input service and the pedal's place on the screen. The test finds that place once, so
// the finger and the mouse can aim at it while the key and the pad button ignore it.
struct Hand {
    const char* name;
    std::function<void(Input&input, Vec2 gas)> press, letGo;
};

class FirstRace : public testing::TestWithParam<Hand> {
protected:
    // The condition is asked before each frame, so one that already holds costs no time, and once
    // more at the end, so the last frame counts too. A condition that is never true makes this a
    // plain pause.
    bool Wait(double seconds, const std::function<bool()>& isOver) {
        for (double time = 0; time < seconds && !isOver(); time += 1 / 30.0) m_world.Frame(1 / 30.0);
        return isOver();
    }
    TestPhone m_phone;
    World m_world;
};

TEST_P(FirstRace, BeginsWithTheFirstPress) {
    LoadSceneFile("Boot");
    ASSERT_TRUE(Wait(20, [] { return Game::Level() && Game::Level()->IsInRace(); }));
    Wait(2, [] { return false; });  // the splash screen fades away
    ScreenDriver player(m_world);
    player.Press("TermsOfServicePopup/frame/frame/confirmButton");
    player.Wait(1);
    const Vec2 gas = player.MiddleOf("RaceScreen/gas");
    // Without this, the distance below could come from a race that had begun by itself.
    EXPECT_FALSE(Game::Level()->HasRaceStarted());

    GetParam().press(m_world.Service<Input>(), gas);
    EXPECT_TRUE(Wait(4, [] { return Game::Level()->PlayerTruckController()->CourseDistance() > 15; }));
    EXPECT_TRUE(Game::Level()->PlayerTruckController()->RightInput());
    GetParam().letGo(m_world.Service<Input>(), gas);
    Wait(0.2, [] { return false; });
    EXPECT_FALSE(Game::Level()->PlayerTruckController()->RightInput());
}

INSTANTIATE_TEST_SUITE_P(With, FirstRace,
                         testing::Values(Hand{"Keyboard", [](Input& input, Vec2) { input.Press(Key::Right); },
                                              [](Input& input, Vec2) { input.Release(Key::Right); }},
                                         Hand{"Gamepad",
                                              [](Input& input, Vec2) { input.Press(PadButton::RightShoulder); },
                                              [](Input& input, Vec2) { input.Release(PadButton::RightShoulder); }},
                                         Hand{"Finger", [](Input& input, Vec2 gas) { input.HoldTouch(gas); },
                                              [](Input& input, Vec2) { input.ReleaseTouch(0); }},
                                         Hand{"Mouse",
                                              [](Input& input, Vec2 gas) {
                                                  // The pointer has to be on the pedal first, because
                                                  // the press itself carries no place.
                                                  input.MoveMouse(gas);
                                                  input.Press(MouseButton::Left);
                                              },
                                              [](Input& input, Vec2) { input.Release(MouseButton::Left); }}),
                         [](const auto& row) { return std::string(row.param.name); });

}  // namespace
