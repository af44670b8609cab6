// What the keys of the home bar give, taken as a player takes it.
#include <gmock/gmock.h>

#include "engine/base/Clock.h"
#include "game/progression/gifts/GiftManager.h"
#include "game/progression/quests/QuestManager.h"
#include "game/shell/Save.h"
#include "ui/screens/PlayedRace.h"

using testing::IsEmpty;

namespace {

struct Home : PlayedRace {
    explicit Home(Game::GameState state = Game::GameState::Beta) {
        // Both are set before the main screen is asked for, so that it opens with them; the state
        // decides whether the quest button is there at all.
        Game::Get()->m_gameState = state;
        SaveManager::Current()->m_onboardingStep = OnBoardingStep::Complete;
        EventRouter::Global().RouteEvent(VorlaUIEventCode::GoToScreen, ScreenNames::MainScreen);
        player.Wait(2);
    }
    // Runs while the base still has its list, so each test on this home fails on a logged error
    // without saying so itself.
    ~Home() { EXPECT_THAT(errors, IsEmpty()); }
};

TEST(HomeBar, TheGiftIsTakenOnceAndCountsDownToTheNext) {
    // Stands before the home, so that the clock is there when the game boots and goes after it.
    TestClock noon;
    Home home;
    const int before = home.Gems();
    EXPECT_FALSE(home.phone.Has("phone/Notifications.json"));
    EXPECT_EQ(home.player.TextOf("giftButton/labelObject/group/labelText"), "250");
    home.player.Press("giftButton");
    home.player.Wait(1);
    ASSERT_TRUE(home.IsOpen(PopupNames::GiftPopup));
    EXPECT_EQ(home.player.TextOf("GiftPopup/frame/rewardText"), "250");
    home.player.Press("GiftPopup/frame/group/collectButton");
    home.player.Wait(1.5);
    EXPECT_FALSE(home.IsOpen(PopupNames::GiftPopup));
    EXPECT_EQ(home.Gems(), before + 250);
    // The amount has given way to a countdown, of which only the first part is compared, so the
    // minutes don't matter.
    EXPECT_EQ(home.player.TextOf("giftButton/labelObject/group/labelText").substr(0, 3), "03:");
    EXPECT_TRUE(home.phone.Has("phone/Notifications.json")) << "asked whether it may remind of the next one";
    home.player.Press("giftButton");
    home.player.Wait(1);
    EXPECT_FALSE(home.IsOpen(PopupNames::GiftPopup));
}

TEST(HomeBar, QuestsAreShownFromTheirReleaseOnAndPayWhatTheySay) {
    // This home is a temporary: its game ends with the statement, before the next one boots.
    EXPECT_FALSE(Home().player.IsSeen("questButton"));

    Home home(Game::GameState::PL2);
    ASSERT_TRUE(home.player.IsSeen("questButton"));
    EXPECT_FALSE(home.player.IsSeen("questNotification"));
    home.player.Press("questButton");
    home.player.Wait(1);
    EXPECT_TRUE(home.player.IsSeen("quest2/animator/goButton"));
    home.player.Press("quest2/animator/goButton");
    home.player.Wait(1);
    EXPECT_FALSE(home.IsOpen(PopupNames::DailyQuestsPopup)) << "coins are on the road";

    // Told to the manager directly, without driving. Afterwards quests 1 and 2 can be claimed,
    // while quest 3 still shows its go button.
    Game::QuestManager()->ApplyCoinsCollected(250);
    home.player.Wait(1.1);
    EXPECT_TRUE(home.player.IsSeen("questNotification"));
    home.player.Press("questButton");
    home.player.Wait(1);
    const int before = home.Gems();
    // The second press must pay nothing: the gems rise by 100, not by 200.
    for (int i = 0; i < 2; ++i) {
        home.player.Press("quest2/animator/claimButton");
        home.player.Wait(0.6);
    }
    EXPECT_EQ(home.Gems(), before + 100);
    EXPECT_TRUE(home.player.IsSeen("quest1/animator/claimButton"));
    EXPECT_TRUE(home.player.IsSeen("quest2/animator/claimed"));
    EXPECT_TRUE(home.player.IsSeen("quest3/animator/goButton"));
    home.player.Picture("quests");
    // Quest 1 held the last open reward, so with it the notification must go, too.
    home.player.Press("quest1/animator/claimButton");
    home.player.Wait(0.5);
    home.player.Strike(Key::Escape);
    home.player.Wait(1.5);
    EXPECT_FALSE(home.IsOpen(PopupNames::DailyQuestsPopup));
    EXPECT_FALSE(home.player.IsSeen("questNotification"));
    home.player.Picture("home");
}

TEST(HomeBar, ADayWithoutItsQuestsShowsNoEmptyPanels) {
    Home home(Game::GameState::PL2);
    // Emptied after the home is up, so the button is still there to be pressed.
    Game::QuestManager()->SetListOfCurrentQuests({});
    home.player.Press("questButton");
    home.player.Wait(1);
    EXPECT_FALSE(home.IsOpen(PopupNames::DailyQuestsPopup));
    EXPECT_FALSE(home.player.IsSeen("quest1"));
    home.player.Press("optionsButton");
    EXPECT_TRUE(home.Waits(1, [&] { return home.IsOn(ScreenNames::Options); })) << "and nothing takes the presses";
}

}  // namespace
