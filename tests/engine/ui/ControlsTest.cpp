/*
 * Builds small screens from markup and works their controls as a player would, with presses, drags
 * and keys. Show() clones the parsed screen into the world and lets two frames pass; after that a
 * test fetches a control with Get(), attaches Listen() to one of its event lists and acts through
 * the driver. What the control tells is gathered as text in heard, so silence can be checked as
 * well as values.
 */
#include <gmock/gmock.h>

#include "engine/scene/Template.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/ScreenDriver.h"
#include "engine/ui/UIControls.h"
#include "engine/ui/UILayout.h"

using testing::ElementsAre;

namespace {

struct Controls : testing::Test {
    World world;
    ScreenDriver player{world};
    std::vector<std::string> heard;
    // The pixel positions worked out in the tests rest on this size, at which one canvas unit is
    // one pixel.
    Controls() { world.Service<UISystem>().SetScreenSize({1280, 720}); }
    void Show(const std::string& inside) {
        Clone(*ParseTemplate("<screen>" + inside + "</screen>", "test.xml"));
        player.Frames(2);
    }
    template <class T>
    T& Get(const char* name) {
        // Nothing is checked here: the name has to be on the screen and its object has to carry a
        // T.
        return *player.Find(name).Find<T>();
    }
    void Listen(EventList& list) {
        list.Add([this](const Value& value) { heard.push_back(value.AsText()); });
    }
};

TEST_F(Controls, ADisabledButtonHearsItsClickAndDoesNothing) {
    Show("<use part='lime' name='go' at='300 90'/>");
    auto& button = Get<UIButton>("go");
    Listen(button.m_onClick);
    player.Press("go");
    EXPECT_EQ(heard.size(), 1u);
    button.SetInteractable(false);
    player.Press("go");
    EXPECT_EQ(heard.size(), 1u);
    EXPECT_EQ(button.State(), SelectableState::Disabled);
    button.m_onClick.RemoveListeners();
    EXPECT_TRUE(button.m_onClick.IsEmpty());
}

TEST_F(Controls, WhatAClickHasChosenIsSeenWithTheFirstArrow) {
    Show("<use part='lime' name='go' at='300 90'/>");
    player.Press("go");
    EXPECT_FALSE(player.IsSeen("go/focus"));
    // The selection stays on the button because there is nowhere to go, but the key makes its
    // focus mark appear.
    player.Strike(Key::Right);  // where nothing lies
    EXPECT_TRUE(player.IsSeen("go/focus"));
}

TEST_F(Controls, OneToggleOfAGroupIsOnAndCodeIsHeardToo) {
    Show(
        "<group name='tabs' class='UIToggleGroup'/><use part='toggle' name='a' at='c -200 0' isOn='true' "
        "group='#tabs'/>"
        "<use part='toggle' name='b' at='c 200 0' group='#tabs'/>");
    auto &a = Get<UIToggle>("a"), &b = Get<UIToggle>("b");
    Listen(b.m_onValueChanged);
    player.Press("b");
    EXPECT_FALSE(a.IsOn());
    player.Press("b");
    EXPECT_TRUE(b.IsOn()) << "the last one stays on";
    a.SetIsOn(true);
    // The second press on b changed nothing and told nothing. "False" comes from switching a on by
    // code, which turns b off.
    EXPECT_THAT(heard, ElementsAre("True", "False"));
}

TEST_F(Controls, ASliderFollowsTheFingerAndTheKeys) {
    Show("<use part='slider' name='volume' at='300 56' value='0.5'/>");
    auto& slider = Get<UISlider>("volume");
    Listen(slider.m_onValueChanged);
    // The slider is 300 wide, so 75 pixels are a quarter of its range: 0.5 becomes 0.75. The Left
    // key then takes 0.1 away.
    player.Drag("volume", {75, 0});
    EXPECT_NEAR(slider.GetValue(), 0.75f, 0.01f);
    EXPECT_NEAR(player.MiddleOf("handleRect").x, 640 + 75, 2);
    player.Strike(Key::Left);
    EXPECT_NEAR(slider.GetValue(), 0.65f, 0.01f);
    const size_t count = heard.size();
    slider.SetValue(slider.GetValue());
    EXPECT_EQ(heard.size(), count) << "only changes are told";
    slider.SetValue(7);
    EXPECT_EQ(slider.GetValue(), 1);
}

TEST_F(Controls, AFieldTakesWhatItMayAndTellsWhenItIsDone) {
    Show("<use part='field' name='code' at='300 64' digitsOnly='true' characterLimit='4'/>");
    auto& field = Get<UIInputField>("code");
    Listen(field.m_onEndEdit);
    player.Press("code");
    player.Hands().Type("1a2");
    player.Frames(2);
    // The letter was refused, so the field holds "12" and the caret now stands between the two
    // digits. Of "345" the 3 and 4 fit in, and the 5 is over the limit of four: "1342".
    player.Strike(Key::Left);
    player.Hands().Type("345");
    player.Frames(2);
    EXPECT_EQ(field.GetText(), "1342");
    // Takes the 4 in front of the caret and leaves "132". Return ends the editing, so the 9 typed
    // later goes nowhere.
    player.Strike(Key::Backspace);
    player.Strike(Key::Return);
    EXPECT_THAT(heard, ElementsAre("132"));
    player.Hands().Type("9");
    player.Frames(2);
    EXPECT_EQ(player.TextOf("code"), "132");
}

TEST_F(Controls, ADropdownOpensItsWordsOverEverythingElse) {
    Show(
        "<dropdown name='pick' at='t 0 -40 300 60' sprite='box18' options='red, green, blue'>"
        "<text id='captionText' at='fill'/><use part='navy' id='itemTemplate' at='t 0 -64 300 60'/></dropdown>"
        "<canvas order='9'><image name='other' at='t 0 -100 300 300'/></canvas>");
    auto& dropdown = Get<UIDropdown>("pick");
    Listen(dropdown.m_onValueChanged);
    player.Press("pick");
    EXPECT_TRUE(dropdown.IsOpen());
    // Counted down from the top: 40 to the dropdown, 64 to its list, 60 for the first word and
    // half of the second. The image of the canvas with order 9 covers this point too, so the list
    // has to lie above it.
    player.Tap({640, 720 - 40 - 64 - 60 - 30});  // the second word
    EXPECT_THAT(heard, ElementsAre("1"));
    EXPECT_EQ(player.TextOf("captionText"), "green");
    EXPECT_FALSE(dropdown.IsOpen());
}

TEST_F(Controls, RowsAndGridsPlaceWhatIsThere) {
    Show(
        "<layout name='row' at='tl 0 0 400 100' padding='10 0 10 0' spacing='5 0' childAlignment='MiddleCenter'>"
        "<image name='a' size='50 20'/><image name='gone' size='50 20' active='false'/><image name='b' size='50 "
        "40'/></layout>"
        "<layout name='grid' at='bl 0 0 100 400' kind='Grid' cellSize='40 30' spacing='10 10'>"
        "<image name='c'/><image name='d'/><image name='e'/></layout>");
    const auto rect = [&](const char* name) { return RectOf(player.Find(name)).ScreenRect(); };
    // The inactive image takes no room: 50 + 5 + 50 = 105 centred in the 380 between the paddings
    // starts at 10 + 137.5. The row's middle is at y 670, so a height of 20 begins at 660.
    EXPECT_EQ(rect("a"), (Rect{147.5f, 660, 50, 20}));
    EXPECT_EQ(rect("b"), (Rect{202.5f, 650, 50, 40}));
    // Two cells with their gap need 90 of the 100 units, so e begins a second row. Rows fill from
    // the top: 400 - 30 = 370, then 40 lower.
    EXPECT_EQ(rect("d"), (Rect{50, 370, 40, 30}));
    EXPECT_EQ(rect("e"), (Rect{0, 330, 40, 30}));
}

TEST_F(Controls, ARowMakesRoomForLongerWordsInTheSameFrame) {
    Show(
        "<layout at='tl 0 0 600 100'><layout name='price' sizesChildren='true' fitsContent='true'>"
        "<text name='amount' style='ink30' text='5'/></layout><image name='icon' size='30 30'/></layout>");
    Get<UIText>("amount").SetText("1,350,000");
    player.Frames(1);
    // The inner row has to take its new width before the outer one places the icon, both within
    // the single frame above.
    EXPECT_FLOAT_EQ(RectOf(player.Find("icon")).ScreenRect().x, Get<UIText>("amount").PreferredSize().x);
}

TEST_F(Controls, RowsWaitWhileNobodySeesThem) {
    Show(
        "<group name='page' at='fill' class='Canvas'><layout name='row' at='tl 0 0 400 100'>"
        "<image name='a' size='50 20'/><image name='b' size='50 20'/></layout></group>");
    // Without padding or spacing, b begins where a ends, so the result equals the new width if the
    // row was laid out and the former one if not.
    const auto grow = [&](float width) {
        RectOf(player.Find("a")).SetSize({width, 20});
        player.Frames(1);
        return RectOf(player.Find("b")).ScreenRect().x;
    };
    auto& page = Get<Canvas>("page");
    page.SetEnabled(false);
    EXPECT_EQ(grow(70), 50);
    page.SetEnabled(true);
    EXPECT_EQ(grow(80), 80);
    page.SetEnabled(false);
    player.Find("row").SetParent(page.GetObject().Parent());
    EXPECT_EQ(grow(90), 90) << "it left the hidden page";
}

}  // namespace
