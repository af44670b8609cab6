// The road between two races, as players walk it.
#include <gmock/gmock.h>

#include "game/progression/StageInfo.h"
#include "game/shell/Player.h"
#include "game/shell/Save.h"
#include "ui/screens/PlayedRace.h"

using testing::IsEmpty;

namespace {

class MenuScreens : public testing::Test, protected PlayedRace {
protected:
    ~MenuScreens() override { EXPECT_THAT(errors, IsEmpty()); }

    void GoHome() {
        SaveManager::Current()->m_onboardingStep = OnBoardingStep::Complete;
        GoToScreen(ScreenNames::MainScreen);
        ASSERT_TRUE(Waits(3, [&] { return player.IsSeen("gasPedalButton"); }));
    }
    void GoToScreen(ScreenNames screen) {
        EventRouter::Global().RouteEvent(VorlaUIEventCode::GoToScreen, screen);
        ASSERT_TRUE(Waits(2, [&] { return IsOn(screen); }));
        player.Wait(0.5);
    }
};

TEST_F(MenuScreens, Pictures) {
    GoHome();
    player.Picture("home");
    GoToScreen(ScreenNames::LevelSelect);
    player.Picture("stages");
}

TEST_F(MenuScreens, ThePressOnTheGasIsTheStartOfTheRace) {
    Drive(1);
    GoHome();
    EXPECT_FALSE(Stage().HasRaceStarted());
    const int finger = player.Hold("gasPedalButton");
    ASSERT_TRUE(Waits(3, [&] { return Truck().CourseDistance() > 10; }));
    EXPECT_TRUE(IsOn(ScreenNames::RaceScreen));
    player.Release(finger);
    player.Wait(0.1);
    EXPECT_FALSE(Truck().RightInput());
}

}  // namespace
