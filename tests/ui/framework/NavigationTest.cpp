// Arrow keys find their way over buttons that don't know each other.
#include "engine/ui/UIControls.h"
#include "ui/framework/TestScreens.h"

namespace {

// Each test describes its buttons in markup, opens them as one screen and asks which one is chosen
// after some keys. Buttons made by Button are linked by events; the plain ones further down have
// no links, so there the places and sizes decide.
class NavigationTest : public testing::Test, protected TestScreens {
protected:
    // Add must come before Start, and Start before Route, as the screen has to be known before it
    // is asked for. The wait lets it load and open before keys are struck.
    void Open(const std::string& buttons) {
        Add("RaceScreen", R"(<screen class="HeardScreen" back="None">)" + buttons + "</screen>");
        Start();
        Route(VorlaUIEventCode::GoToScreen, ScreenNames::RaceScreen);
        player.Wait(0.6);
    }
    // A button that sends and receives links on its left and right.
    static std::string Button(const std::string& name, int x, const std::string& handlers) {
        // The tests place these 100 wide buttons 200 apart, at 10, 210, 410 and 610, so they never
        // overlap. Explicit mode leaves the neighbours to the handlers.
        return "<use part='lime' name='" + name + "' at='l " + std::to_string(x) +
               " 0 100 90' navigation.mode='Explicit'><UINavigationController allowNavigationMemory='true'>" +
               handlers + "</UINavigationController></use>";
    }
    // A sender and a hearer are joined when their event strings are equal, and the sides they name
    // are the directions in which the keys lead.
    static std::string Sends(const std::string& side, const std::string& event, int priority = 0) {
        return "<" + side + "Handlers eventString='" + event +
               "' transmissionType='SendOnce' connectionType='Both' priority='" + std::to_string(priority) + "'/>";
    }
    static std::string Hears(const std::string& side, const std::string& event) {
        return "<" + side + "Handlers eventString='" + event + "' transmissionType='Recieve'/>";
    }
    // Each call chooses its own start, so the calls of a test don't depend on where the last one
    // ended. The result is read through Selected() unchecked, so something must be chosen at the
    // end.
    std::string After(const std::string& from, std::initializer_list<Key> keys) {
        EventSystem::Current()->Select(&player.Find(from));
        for (const Key key : keys) player.Strike(key);
        return EventSystem::Current()->Selected()->Name();
    }
    void SwitchOff(const char* name) { player.Find(name).Find<UIButton>()->SetInteractable(false); }
};

// Three buttons send "Go" and one hears it. The wanted one has priority 1, but it is neither the
// first nor the last in the file, nor the nearest to "go" (that is "later" at 410), so only the
// priority can explain the answer.
TEST_F(NavigationTest, TheLowestPriorityBecomesTheNeighbour) {
    Open(Button("late", 10, Sends("right", "Go", 2)) + Button("wanted", 210, Sends("right", "Go", 1)) +
         Button("later", 410, Sends("right", "Go", 3)) + Button("go", 610, Hears("left", "Go")));
    EXPECT_EQ(After("go", {Key::Left}), "wanted");
    EXPECT_EQ(After("wanted", {Key::Right}), "go");
}

// The links form a ring: a, b, c, d and back to a. With b off, Right passes over it to c. With b,
// c and d all off, the search comes round to its start and has to stop there, leaving a chosen,
// instead of running on for ever.
TEST_F(NavigationTest, WhatCantBeUsedIsSkippedAndACircleOfItEnds) {
    Open(Button("a", 10, Sends("right", "AB") + Hears("left", "DA")) +
         Button("b", 210, Hears("left", "AB") + Sends("right", "BC")) +
         Button("c", 410, Hears("left", "BC") + Sends("right", "CD")) +
         Button("d", 610, Hears("left", "CD") + Sends("right", "DA")));
    EXPECT_EQ(After("a", {Key::Right}), "b");
    SwitchOff("b");
    EXPECT_EQ(After("a", {Key::Right}), "c");
    SwitchOff("c");
    SwitchOff("d");
    EXPECT_EQ(After("a", {Key::Right}), "a");
}

TEST_F(NavigationTest, TheWayBackLeadsToWhereOneCameFrom) {
    // Both lead right to "go", whose own left neighbour is the lower one.
    Open(Button("upper", 10, Hears("right", "Go")) + Button("go", 410, Sends("left", "Go")) +
         Button("lower", 210, Hears("right", "Go")));
    // This is asked first, before anything has led to "go", so it shows the neighbour from the
    // links and not a remembered one.
    EXPECT_EQ(After("go", {Key::Left}), "lower");
    EXPECT_EQ(After("upper", {Key::Right}), "go");
    // Right arrives at "go" from "upper", and Left must then return there although "lower" is the
    // linked neighbour.
    EXPECT_EQ(After("upper", {Key::Right, Key::Left}), "upper");
}

TEST_F(NavigationTest, AKeyShowsThatItIsChosenAsItsPlatformWants) {
    const std::string phone = "<animationHandlers platforms='iOS' transition='None'/>";
    const std::string ours = "<animationHandlers platforms='AndroidTV,Android' transition='Animation'/>";
    // "both" lists the iOS handler first, so taking simply the first entry would give the wrong
    // transition. "plain" has no handlers and shows that the ColorTint of "other" isn't what every
    // button gets.
    Open(Button("plain", 10, "") + Button("other", 210, phone) + Button("both", 410, phone + ours));
    const auto transition = [&](const char* name) { return player.Find(name).Find<UIButton>()->m_transition; };
    EXPECT_EQ(transition("other"), SelectableTransition::ColorTint);
    EXPECT_EQ(transition("both"), SelectableTransition::Animation);
    EXPECT_NE(transition("plain"), SelectableTransition::ColorTint);
}

// "go" is 440 wide around 180 and so reaches from -40 to 400. "friends" (10 to 170), "trucks" (190
// to 350) and "prize" (250 to 330) all lie within that width, so they are above it and never to
// its left or right. Only "home", which ends at -255, is beside it.
TEST_F(NavigationTest, WhatLiesAboveAWideKeyIsntBesideIt) {
    Open(
        "<use part='navy' name='friends' at='c 90 200 160 60'/><use part='navy' name='trucks' at='c 270 200 160 60'/>"
        "<use part='navy' name='prize' at='c 290 100 80 60'/><use part='lime' name='go' at='c 180 0 440 90'/>"
        "<use part='navy' name='home' at='c -300 0 90 90'/>");
    EXPECT_EQ(After("go", {Key::Left}), "home");
    EXPECT_EQ(After("home", {Key::Right}), "go");
    EXPECT_EQ(After("go", {Key::Right}), "go");
    // The middle of "prize" is 20 further right than that of "trucks", but the two overlap in
    // width, so Right finds nothing and the choice stays.
    EXPECT_EQ(After("trucks", {Key::Right}), "trucks");
    EXPECT_EQ(After("trucks", {Key::Left}), "friends");
    // "prize" at height 100 is nearer than the two at 200.
    EXPECT_EQ(After("go", {Key::Up}), "prize");
    EXPECT_EQ(After("friends", {Key::Down}), "go");
}

// "quit" starts at 6, closer to the right edge of "music" at -52 than "sounds", which starts at
// 120. But it covers the heights 54 to 142, while the toggles cover -28 to 28, so it isn't in
// their row and must not be taken.
TEST_F(NavigationTest, TheWaySidewaysKeepsToItsRow) {
    Open(
        "<use part='navy' name='quit' at='c 128 98 244 88'/><use part='toggle' name='music' at='c -110 0 116 56'/>"
        "<use part='toggle' name='sounds' at='c 178 0 116 56'/>");
    EXPECT_EQ(After("music", {Key::Right}), "sounds");
    EXPECT_EQ(After("sounds", {Key::Left}), "music");
}

// --- What Return presses while nothing is chosen

struct MainKeyCase {
    const char* name;
    const char* keys;
    // The name of the button expected to be chosen after Return, or an empty text if none may be.
    const char* pressed;
};
class MainKey : public NavigationTest, public testing::WithParamInterface<MainKeyCase> {};

TEST_P(MainKey, IsWhatMostPeopleWant) {
    Open(GetParam().keys);
    player.Strike(Key::Return);
    // Nothing may be chosen at all, as in NothingElse, so the pointer is checked before its name
    // is read.
    const Object* chosen = EventSystem::Current()->Selected();
    EXPECT_EQ(chosen ? chosen->Name() : "", std::string(GetParam().pressed));
}

// Each row sets one rule against another. Width decides between equal colours (300 against 100),
// and lime wins over navy at equal size. A button marked isOnPurpose loses although it is twice as
// wide, and isn't chosen even when it stands alone. A check box loses to a button a third of its
// width.
INSTANTIATE_TEST_SUITE_P(
    Keys, MainKey,
    testing::Values(
        MainKeyCase{
            "TheLargest",
            "<use part='navy' name='small' at='c 0 200 100 90'/><use part='navy' name='large' at='c 0 0 300 90'/>",
            "large"},
        MainKeyCase{
            "YesNotNo",
            "<use part='navy' name='no' at='c -200 0 200 90'/><use part='lime' name='yes' at='c 200 0 200 90'/>",
            "yes"},
        MainKeyCase{"NoPrice",
                    "<use part='navy' name='no' at='c -200 0 200 90'/><use part='teal' name='buy' at='c 200 0 400 90' "
                    "isOnPurpose='true'/>",
                    "no"},
        MainKeyCase{"NothingElse", "<use part='teal' name='buy' at='c 200 0 400 90' isOnPurpose='true'/>", ""},
        MainKeyCase{"NoSwitch",
                    "<use part='check' name='never' at='c 0 200 600 90' text='Never'/><use part='navy' name='ok' at='c "
                    "0 0 200 90'/>",
                    "ok"}),
    [](const auto& row) { return row.param.name; });

// A choice made by the screen gives way when a better key appears; a choice made by the player
// doesn't. "card" is larger and lime but starts inactive, so "home" is chosen until "card" is
// switched on.
TEST_F(NavigationTest, TheMainKeyIsChosenAnewWheneverKeysChange) {
    Open(
        "<use part='navy' name='home' at='c -400 0 200 90'/><use part='lime' name='card' at='c 200 0 300 300' "
        "active='false'/>");
    const auto chosen = [] { return EventSystem::Current()->Selected()->Name(); };
    player.Strike(Key::Up);
    EXPECT_EQ(chosen(), "home");
    player.Find("card").SetActive(true);
    player.Wait(0.2);
    EXPECT_EQ(chosen(), "card");
    player.Strike(Key::Left);
    player.Wait(0.2);
    EXPECT_EQ(chosen(), "home") << "chosen by the player, it stays";
}

TEST_F(NavigationTest, WhatAClickHasLeftChosenIsntBought) {
    Open("<use part='teal' name='buy' at='c 200 0 400 90' isOnPurpose='true' do='Confirm'/>");
    player.Click("buy");
    player.Wait(0.5);
    // Takes away what the click itself caused, so that the next check sees only what Return does.
    Heard();
    player.Strike(Key::Return);
    EXPECT_TRUE(Heard(0.5).empty());
    player.Strike(Key::Up);  // now he sees it chosen
    player.Strike(Key::Return);
    EXPECT_EQ(Heard(0.5), std::vector<std::string>{"RaceScreen Confirm"});
}

TEST_F(NavigationTest, AHeldKeyMovesNothingOnAScreenThatOpensUnderIt) {
    Add("ResultsPvP2",
        R"(<screen class="HeardScreen" back="None"><use part='lime' name='on' at='c 200 0 300 90'/><use part='navy' name='other' at='c 500 0 100 90'/></screen>)");
    Open("");
    // The key goes down before the new screen is asked for and stays down for two seconds after,
    // long enough for a repeated step to reach "other" if holding were allowed to move the choice
    // there.
    player.Hands().Press(Key::Right);
    player.Wait(0.5);
    Route(VorlaUIEventCode::GoToScreen, ScreenNames::ResultsPvP2);
    player.Wait(2);
    EXPECT_EQ(EventSystem::Current()->Selected()->Name(), "on");
    player.Hands().Release(Key::Right);
    // The release needs frames to be noticed; only then is the next strike a new press.
    player.Frames(2);
    player.Strike(Key::Right);
    EXPECT_EQ(EventSystem::Current()->Selected()->Name(), "other");
}

TEST_F(NavigationTest, TheKeyOfABarThatLedToAScreenIsntChosenThere) {
    Add("ResultsPvP2",
        R"(<screen class="HeardScreen" back="None"><use part='lime' name='on' at='c 200 0 300 90'/></screen>)");
    Add("TopBar",
        R"(<screen class="HeardScreen" order="200" back="None"><use part='navy' name='tab' at='tl 100 -20 140 70'/><use part='navy' name='other' at='tl 260 -20 90 70'/></screen>)");
    Open("");
    Route(VorlaUIEventCode::OpenOverlay, OverlayNames::TopBar);
    player.Wait(0.6);
    player.Strike(Key::Up);
    player.Strike(Key::Right);
    // Without this the last check could pass even if no key of the bar had ever been chosen.
    ASSERT_EQ(EventSystem::Current()->Selected()->Name(), "other");
    Route(VorlaUIEventCode::GoToScreen, ScreenNames::ResultsPvP2);
    player.Wait(1);
    EXPECT_EQ(EventSystem::Current()->Selected()->Name(), "on");
}

}  // namespace
