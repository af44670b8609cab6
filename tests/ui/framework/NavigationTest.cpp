// Arrow keys find their way over buttons that don't know each other.
#include "engine/ui/UIControls.h"
#include "ui/framework/TestScreens.h"

namespace {

class NavigationTest : public testing::Test, protected TestScreens {
protected:
    void Open(const std::string& buttons) {
        Add("RaceScreen", R"(<screen class="HeardScreen" back="None">)" + buttons + "</screen>");
        Start();
        Route(VorlaUIEventCode::GoToScreen, ScreenNames::RaceScreen);
        player.Wait(0.6);
    }
    // A button that sends and receives links on its left and right.
    static std::string Button(const std::string& name, int x, const std::string& handlers) {
        return "<use part='lime' name='" + name + "' at='l " + std::to_string(x) +
               " 0 100 90' navigation.mode='Explicit'><UINavigationController allowNavigationMemory='true'>" + handlers +
               "</UINavigationController></use>";
    }
    static std::string Sends(const std::string& side, const std::string& event, int priority = 0) {
        return "<" + side + "Handlers eventString='" + event + "' transmissionType='SendOnce' connectionType='Both' priority='" +
               std::to_string(priority) + "'/>";
    }
    static std::string Hears(const std::string& side, const std::string& event) {
        return "<" + side + "Handlers eventString='" + event + "' transmissionType='Recieve'/>";
    }
    std::string After(const std::string& from, std::initializer_list<Key> keys) {
        EventSystem::Current()->Select(&player.Find(from));
        for (const Key key : keys) player.Strike(key);
        return EventSystem::Current()->Selected()->Name();
    }
    void SwitchOff(const char* name) { player.Find(name).Find<UIButton>()->SetInteractable(false); }
};

TEST_F(NavigationTest, TheLowestPriorityBecomesTheNeighbour) {
    Open(Button("late", 10, Sends("right", "Go", 2)) + Button("wanted", 210, Sends("right", "Go", 1)) +
         Button("later", 410, Sends("right", "Go", 3)) + Button("go", 610, Hears("left", "Go")));
    EXPECT_EQ(After("go", {Key::Left}), "wanted");
    EXPECT_EQ(After("wanted", {Key::Right}), "go");
}

TEST_F(NavigationTest, WhatCantBeUsedIsSkippedAndACircleOfItEnds) {
    Open(Button("a", 10, Sends("right", "AB") + Hears("left", "DA")) + Button("b", 210, Hears("left", "AB") + Sends("right", "BC")) +
         Button("c", 410, Hears("left", "BC") + Sends("right", "CD")) + Button("d", 610, Hears("left", "CD") + Sends("right", "DA")));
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
    EXPECT_EQ(After("go", {Key::Left}), "lower");
    EXPECT_EQ(After("upper", {Key::Right}), "go");
    EXPECT_EQ(After("upper", {Key::Right, Key::Left}), "upper");
}

}  // namespace
