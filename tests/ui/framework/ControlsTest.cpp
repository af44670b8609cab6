/*
 * Tries the controls of the interface on small screens written as XML in each test: the gate for
 * presses, buttons, pedals, texts, toggles, tutorial spotlight and tooltips. Open builds the
 * screens, starts the manager and goes to the race screen; fingers, keys and frames then drive it.
 * What the screens receive, and the sounds and taps sent through the event router, go into one
 * shared list, which Heard empties and returns. So a test compares exactly what has happened since
 * its last call, in order.
 */
#include <gmock/gmock.h>

#include "platform/localisation/Language.h"
#include "ui/framework/FTUEInputBlocker.h"
#include "ui/framework/GestureController.h"
#include "ui/framework/LocalisationKeys.h"
#include "ui/framework/TestScreens.h"
#include "ui/framework/UIMotion.h"
#include "ui/framework/UITag.h"
#include "ui/framework/UITooltip.h"
#include "ui/framework/VorlaButton.h"
#include "ui/framework/VorlaRapidActionButton.h"
#include "ui/framework/VorlaToggle.h"
#include "ui/framework/VorlaUIDefaults.h"

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

// Stands for a game setting in which one finger can't hold gas and brake together, so that it may
// slide from one to the other.
class OnePedalHost : public IGameHost {
public:
    bool MultitouchGasAndBrake() const override { return false; }
};

class ControlsTest : public testing::Test, protected TestScreens {
protected:
    // Screens have to be added before Start, so a test that needs another popup adds it before it
    // calls this. The text passed in becomes the content of the race screen. The events of its
    // opening are thrown away by Heard, and sounds and taps are recorded from then on.
    void Open(const std::string& inside) {
        Add("RaceScreen",
            R"xml(<screen class="HeardScreen" back="None"><image at="fill" color="sky"/>)xml" + inside + "</screen>");
        Add("PausePopup", R"xml(<screen class="HeardScreen" order="300"><image at="fill" color="ink/0.62"/>
            <use part="frame" at="560 444" text="Paused"/></screen>)xml");
        Add("TooltipOverlay", R"xml(<screen class="UITooltipOverlay" order="800"><group id="tipAnchor" at="0 0">
            <image id="frame" at="t 0 -10 300 120" color="white"><text id="title" at="top 0 50" style="ink30"/>
            <text id="body" at="bottom 0 70" style="ink26"/></image></group></screen>)xml");
        Start();
        Route(VorlaUIEventCode::GoToScreen, ScreenNames::RaceScreen);
        player.Wait(0.6);
        Heard();
        m_events = Subscribe(EventRouter::Global(), [](const EnumValue& event, const Value& parameter) {
            // Sounds are recognised by the type of the event, so each audio event counts whatever
            // its number; a tap is one particular event. Both are written as words, such as "sound
            // StoreOpen" or "tap ImpactLight".
            if (event.type == &EnumTypeOf(VorlaAudioEventCode{})) g_heard.push_back("sound " + NameOf(parameter));
            if (event == EnumValue(VorlaUIEventCode::HapticFeedback)) g_heard.push_back("tap " + NameOf(parameter));
        });
    }
    // The value must hold an enumeration; its type turns the number back into the name.
    static std::string NameOf(const Value& value) {
        return value.Enumeration()->type->TextOf(value.Enumeration()->number);
    }
    // The element must exist and carry a T, since the result is used without a check.
    template <class T>
    T& Get(const char* name) {
        return *player.Find(name).Find<T>();
    }
    RouterSubscription m_events;
};

// --- The gate

TEST_F(ControlsTest, TheGateKeepsPressesApart) {
    Start();
    // Lets the given time pass and then asks the gate. In running time: 1.0 passes, 1.1 is
    // refused, 1.3 passes, another finger passes at 1.4, 1.6 is refused and 1.7 passes. So a plain
    // press needs more than 0.2 seconds since the last accepted one, and a refused press doesn't
    // start the wait again.
    const auto press = [&](double after, bool isMultitouch = false) {
        world.Frame(after);
        return GestureController::CanPressButton(0, isMultitouch);
    };
    EXPECT_TRUE(press(1));
    EXPECT_FALSE(press(0.1));
    EXPECT_TRUE(press(0.2));
    EXPECT_TRUE(press(0.1, true));  // another finger
    EXPECT_FALSE(press(0.2));       // which has pushed the next plain press back
    EXPECT_TRUE(press(0.1));

    GestureController::SetWaitingForScreens(true);
    EXPECT_FALSE(press(1));
    GestureController::SetWaitingForScreens(false);
    // After the screens are done there is a short pause that holds even for another finger: 0.05
    // seconds are too few, 0.07 are enough.
    EXPECT_FALSE(press(0.05, true));
    EXPECT_TRUE(press(0.02));
    GestureController::EnableInput(false);
    EXPECT_FALSE(press(1));
}

// --- Buttons

TEST_F(ControlsTest, ButtonsActSoundAndTap) {
    Open(R"xml(<use part="lime" id="go" do="Confirm" off="OpenPopup(PausePopup)" sound="StoreOpen"/>)xml");
    player.Press("go");
    // The order is part of what is checked: the tap, then the sound, then the action.
    EXPECT_THAT(Heard(), ElementsAre("tap ImpactLight", "sound StoreOpen", "RaceScreen Confirm"));
    player.Press("go");  // too soon: felt, but refused
    EXPECT_THAT(Heard(), ElementsAre("tap ImpactLight"));

    Get<VorlaButton>("go").Disable(0.5f);
    player.Wait(0.5);
    player.Press("go");
    // A disabled button runs its "off" action and plays the sound for locked buttons in place of
    // its own.
    EXPECT_THAT(Heard(), ElementsAre("tap ImpactLight", "sound LockedButton", "PausePopup Refresh",
                                     "sound PopupOpening1", "PausePopup WillIn", "PausePopup HasIn"));
    EXPECT_TRUE(manager->IsPopupOpen(PopupNames::PausePopup));
}

TEST_F(ControlsTest, AFingerThatScrollsAListFeelsNoKey) {
    Open(R"xml(<use part="lime" id="letter" do="Confirm" sound="DefaultTabPress"/>)xml");
    player.Press("letter");
    // The button differs from the one above in its sound, and with this one there must be no tap
    // in the list.
    EXPECT_THAT(Heard(), ElementsAre("sound DefaultTabPress", "RaceScreen Confirm"));
}

TEST_F(ControlsTest, ADelayedActionRunsOnceAndAsTheButtonIsThen) {
    Open(R"xml(<use part="lime" id="go" do="Confirm" off="Cancel" delayActionBy="0.5" allowMultitouch="true"
               sound="None"/>)xml");
    // Several touches are allowed here, so the gate doesn't explain why the second press adds
    // nothing: the action that is already waiting must not be doubled. At 0.3 seconds nothing has
    // run, and by 0.8 it has run once.
    player.Press("go");
    player.Press("go");
    EXPECT_THAT(Heard(0.3), IsEmpty());
    EXPECT_THAT(Heard(0.5), ElementsAre("RaceScreen Confirm"));
    player.Press("go");
    // Disabled while the action waits. When the delay is over the button's state is looked at
    // again, so "Cancel" is chosen and Confirm must not be heard.
    Get<VorlaButton>("go").Disable(1);
    EXPECT_THAT(Heard(1), IsEmpty());  // a full screen doesn't care for Cancel
}

// --- Pedals

constexpr const char* k_pedals = R"xml(
    <use part="pedal" id="gas" at="br -31 25 142 206" text="GAS" rapid="Gas" keys="Right, D"/>
    <use part="pedal" id="brake" at="bl 31 25 142 206" text="BRAKE" rapid="Brake" keys="Left, A"/>
    <use part="boost" id="jump" at="b 0 25" rapid="Jump" cooldownTime="0.5"/>)xml";

TEST_F(ControlsTest, TwoFingersHoldTwoPedals) {
    Open(k_pedals);
    const int right = player.Hold("gas"), left = player.Hold("brake");
    EXPECT_THAT(Heard(0.3),
                ElementsAre("RaceScreen Gas start", "RaceScreen Gas", "RaceScreen Brake start", "RaceScreen Brake"));
    // The finger leaves the pedal's area without lifting. With two pedals allowed at once, that
    // must not end the gas.
    player.Hands().MoveTouch(right, {640, 600});  // it stays that finger's pedal
    EXPECT_THAT(Heard(0.3), IsEmpty());
    player.Release(left);
    EXPECT_THAT(Heard(), ElementsAre("RaceScreen Brake end"));
    player.Release(right);
    EXPECT_THAT(Heard(), Contains("RaceScreen Gas end"));
    EXPECT_FALSE(Get<VorlaRapidActionButton>("gas").IsPressed());
}

TEST_F(ControlsTest, AFingerSlidesFromPedalToPedalWhereOneIsAllowed) {
    Open(k_pedals);
    // The same movement as in the test above, but under a host that allows one pedal at a time.
    // Now the gas must let go and the brake take over, without the finger being lifted.
    SetGameHost(std::make_shared<OnePedalHost>());
    const int finger = player.Hold("gas");
    Heard();
    player.Hands().MoveTouch(finger, player.MiddleOf("brake"));
    player.Frames(2);
    EXPECT_FALSE(Get<VorlaRapidActionButton>("gas").IsPressed());
    EXPECT_TRUE(Get<VorlaRapidActionButton>("brake").IsPressed());
    player.Release(finger);
    EXPECT_FALSE(Get<VorlaRapidActionButton>("brake").IsPressed());
}

TEST_F(ControlsTest, KeysHoldPedalsUnlessTheyAreCovered) {
    Open(k_pedals);
    player.Hands().Press(Key::D);
    player.Frames(2);
    EXPECT_TRUE(Get<VorlaRapidActionButton>("gas").IsPressed());
    player.Hands().Release(Key::D);
    player.Frames(2);
    EXPECT_FALSE(Get<VorlaRapidActionButton>("gas").IsPressed());

    // The popup's picture fills the screen and lies above the pedals, so the same key must no
    // longer reach them.
    VorlaScreenManager::OpenPopup(PopupNames::PausePopup);
    player.Wait(1);
    player.Hands().Press(Key::D);
    player.Frames(2);
    EXPECT_FALSE(Get<VorlaRapidActionButton>("gas").IsPressed());
}

// Key and finger hold the same pedal at once. It must stay down until the last of them lets go.
TEST_F(ControlsTest, AFingerKeepsThePedalWhenItsKeyIsLetGo) {
    Open(k_pedals);
    player.Hands().Press(Key::D);
    player.Frames(2);
    const int finger = player.Hold("gas");
    player.Hands().Release(Key::D);
    player.Frames(2);
    EXPECT_TRUE(Get<VorlaRapidActionButton>("gas").IsPressed());
    player.Release(finger);
    EXPECT_FALSE(Get<VorlaRapidActionButton>("gas").IsPressed());
}

// The first Escape takes the focus from the field and leaves the popup open; the second closes it.
// The waits keep the two strikes apart.
TEST_F(ControlsTest, EscapeEndsTheWritingBeforeItClosesThePopup) {
    Add("ConfirmPopup", R"xml(<screen class="HeardScreen" order="300"><image at="fill" color="ink"/>
        <use part="field" id="name" at="c 0 0 300 64"/></screen>)xml");
    Open("");
    VorlaScreenManager::OpenPopup(PopupNames::ConfirmPopup);
    player.Wait(1);
    player.Press("name");
    player.Wait(0.5);
    ASSERT_TRUE(Get<UIInputField>("name").IsFocused());
    player.Strike(Key::Escape);
    player.Wait(0.5);
    EXPECT_FALSE(Get<UIInputField>("name").IsFocused());
    EXPECT_TRUE(manager->IsPopupOpen(PopupNames::ConfirmPopup));
    player.Strike(Key::Escape);
    player.Wait(0.5);
    EXPECT_FALSE(manager->IsPopupOpen(PopupNames::ConfirmPopup));
}

TEST_F(ControlsTest, AGamepadFindsOutOfAFieldForWords) {
    Add("ConfirmPopup", R"xml(<screen class="HeardScreen" order="300"><image at="fill" color="ink"/>
        <use part="field" id="name" at="c 0 100 300 64"/> <use part="lime" id="ok" at="c 0 -100 300 64"/></screen>)xml");
    Open("");
    // Holds the button for two frames, so that the press is noticed, and then leaves time for its
    // effect.
    const auto strike = [&](PadButton button) {
        player.Hands().Press(button);
        player.Frames(2);
        player.Hands().Release(button);
        player.Wait(0.5);
    };
    VorlaScreenManager::OpenPopup(PopupNames::ConfirmPopup);
    player.Wait(1);
    player.Press("name");
    strike(PadButton::Down);
    // The button lies 200 below the field, so Down must leave the field for it even while he
    // writes.
    EXPECT_EQ(EventSystem::Current()->Selected(), &player.Find("ok"));
    player.Press("name");
    player.Wait(0.5);
    // Unlike Escape on the keyboard, B closes the popup at once from within the field.
    strike(PadButton::B);
    EXPECT_FALSE(manager->IsPopupOpen(PopupNames::ConfirmPopup));
}

TEST_F(ControlsTest, AHeldJumpRepeatsInGameTime) {
    Open(k_pedals);
    const int finger = player.Hold("jump");
    player.Wait(1.2);
    // With a cooldown of 0.5 seconds, 1.2 seconds hold three jumps: at 0, 0.5 and 1.0. At a time
    // scale of 0 the cooldown stands still, so no more come, but letting go is still heard.
    EXPECT_THAT(Heard(), ElementsAre("RaceScreen Jump start", "RaceScreen Jump", "RaceScreen Jump", "RaceScreen Jump"));
    world.SetTimeScale(0);
    EXPECT_THAT(Heard(2), IsEmpty());
    player.Release(finger);
    EXPECT_THAT(Heard(), Contains("RaceScreen Jump end"));
}

// --- Words

TEST_F(ControlsTest, TextsComeFromTheirKeys) {
    // The first function gives the text for a key, the second tells whether the key exists. Here
    // one key is said to be missing.
    VorlaText::SetLocalisationSystem(
        [](const std::string& key) { return key == "LEVEL_NUMBER" ? "Stage {0}" : "Fine"; },
        [](const std::string& key) { return key != "AD_UNAVAILABLE"; });
    Open(R"xml(<text id="stage" text="@LEVEL_NUMBER" localistatonParameter="3" casingRule="Upper" color="lemon"/>
               <text id="missing" text="@AD_UNAVAILABLE"/> <use part="lime" id="ok" text="@BUTTON_OK"/>
               <text id="error" color="coral" active="false"/>)xml");
    EXPECT_EQ(player.TextOf("stage"), "STAGE 3");
    EXPECT_EQ(player.TextOf("ok"), "Fine");
    // A missing key shows itself in magenta, so that it is noticed. With a key that exists, the
    // text must get its own colour back.
    EXPECT_EQ(player.TextOf("missing"), "AD_UNAVAILABLE");
    EXPECT_EQ(Get<VorlaText>("missing").GetColour(), (Colour{1, 0, 1, 1}));
    Get<VorlaText>("missing").SetLocalisationKey(LocalisationKeys::BUTTON_OK);
    EXPECT_EQ(Get<VorlaText>("missing").GetColour(), Colour());
    // This text is inactive from the start. Setting a key must not replace its coral with the
    // default colour before it was shown.
    const Colour red = Get<VorlaText>("error").GetColour();
    Get<VorlaText>("error").SetLocalisationKey(LocalisationKeys::BUTTON_OK);
    EXPECT_EQ(Get<VorlaText>("error").GetColour(), red) << "before it was ever seen";
    EXPECT_EQ(VorlaText::Localise(LocalisationKeys::LEVEL_NUMBER, "7"), "Stage 7");
}

TEST_F(ControlsTest, WhatWasHiddenDuringASwitchSpeaksTheNewLanguage) {
    std::string word = "Fine";
    VorlaText::SetLocalisationSystem([&](const std::string&) { return word; }, [](const std::string&) { return true; });
    Open(R"xml(<group name="panel"><text id="seen" text="@BUTTON_OK"/></group>)xml");
    player.Find("panel").SetActive(false);
    // The word changes and the message goes out while the panel is hidden. The text must therefore
    // look up its key again when it is shown, or it would still say "Fine".
    word = "Gut";
    world.Send("ChangedLanguage", "DE");
    player.Find("panel").SetActive(true);
    EXPECT_EQ(player.TextOf("seen"), "Gut");
}

TEST(Texts, EveryKeyHasOne) {
    World world;
    for (const auto& [name, number] : EnumTypeOf(LocalisationKeys{}).Members()) {
        // These two members don't stand for a text, so they are left out.
        if (name == "None" || name == "Custom") continue;
        EXPECT_TRUE(Language::KeyExists(name)) << name;
    }
    // Pins the last number: a key put in before Custom would move it and fail here.
    EXPECT_EQ(static_cast<int>(LocalisationKeys::Custom), 867) << "a new key goes to the end";
}

// --- Toggles

TEST_F(ControlsTest, TabsShowTheirPanels) {
    Open(R"xml(<group id="tabs" class="UIToggleGroup">
        <use part="tab" id="friends" at="tl 10 -10 196 62" text="Friends" group="#tabs" panel="#friendsPanel" isOn="true"/>
        <use part="tab" id="mine" at="tl 220 -10 196 62" text="Mine" group="#tabs" panel="#minePanel"/></group>
        <group id="friendsPanel"/><group id="minePanel"/> <use part="toggle" id="music" at="r"/>)xml");
    const auto panels = [&] {
        return std::pair(player.Find("friendsPanel").IsActive(), player.Find("minePanel").IsActive());
    };
    EXPECT_EQ(panels(), std::pair(true, false));
    player.Press("mine");
    EXPECT_EQ(panels(), std::pair(false, true));
    // In a group, a press on the tab that is already on must not turn it off. The toggle without a
    // group below goes on and off.
    player.Press("mine");  // one is always on
    EXPECT_EQ(panels(), std::pair(false, true));
    player.Press("music");
    EXPECT_TRUE(Get<VorlaToggle>("music").IsOn());
    player.Press("music");
    EXPECT_FALSE(Get<VorlaToggle>("music").IsOn());
}

// --- Tips

TEST_F(ControlsTest, TheSpotlightFindsWhatATutorialMeans) {
    // The tag is written "Work shop" on the button and "workshop" on the spotlight: capitals and
    // spaces must not matter.
    Open(R"xml(<use part="lime" id="shop" at="tr -20 -20 200 80"><UITag tagName="Custom" customTag="Work shop"/></use>
        <group id="light" class="FTUEInputBlocker" targetTagName="Custom" customTag="workshop"><image id="images"/></group>)xml");
    auto& light = Get<FTUEInputBlocker>("light");
    ASSERT_TRUE(light.Target());
    const Rect around = RectOf(light.GetObject()).ScreenRect(), shop = RectOf(player.Find("shop")).ScreenRect();
    // The light reaches 20 beyond the button on the left and at the top.
    EXPECT_NEAR(around.x, shop.x - 20, 0.5f);
    EXPECT_NEAR(around.Max().y, shop.Max().y + 20, 0.5f);
    EXPECT_NEAR(Get<UIImage>("images").Alpha(), 0.5f, 0.01f);

    // No element carries this tag. The light then has no target and fades out within a second, and
    // the log tells of it.
    light.ChangeTarget(UITagNames::Button1, "");
    EXPECT_FALSE(light.Target());
    player.Wait(1);
    EXPECT_EQ(Get<UIImage>("images").Alpha(), 0);
    EXPECT_THAT(Phone().Logged(), Contains(HasSubstr("Unable to find target with UITag")));
}

TEST_F(ControlsTest, ATooltipOpensWhereThereIsRoomAndGoesAgain) {
    Open(R"xml(<group id="low" at="b 0 10 100 50" class="UITooltipComponent" tooltipOverlay="TooltipOverlay"
               titleString="Grip" bodyString="Holds the truck on the road however steep it is"/>)xml");
    const int finger = player.Hold("low");
    player.Wait(0.5);
    ASSERT_TRUE(manager->IsOverlayOpen(OverlayNames::TooltipOverlay));
    // The element reaches from 10 to 60 above the lower edge, so a tip that starts higher than 60
    // lies above it and covers nothing of it.
    EXPECT_GT(RectOf(player.Find("frame")).ScreenRect().y, 60);  // above it
    EXPECT_THAT(player.TextOf("body"), HasSubstr("\n"));
    // The tip stays for as long as the finger does, and goes after it is lifted.
    player.Wait(2);
    EXPECT_TRUE(manager->IsOverlayOpen(OverlayNames::TooltipOverlay));
    player.Release(finger);
    player.Wait(0.6);
    EXPECT_FALSE(manager->IsOverlayOpen(OverlayNames::TooltipOverlay));
}

TEST_F(ControlsTest, ATooltipLiesOnNoPopup) {
    Open(R"xml(<group id="area" at="c 0 0 50 50" class="UITooltipComponent" tooltipOverlay="TooltipOverlay"/>)xml");
    player.Press("area");
    ASSERT_TRUE(manager->IsOverlayOpen(OverlayNames::TooltipOverlay));
    VorlaScreenManager::OpenPopup(PopupNames::ConfirmPopup);
    // Checked without a frame in between: opening the popup must close the tip at once.
    EXPECT_FALSE(manager->IsOverlayOpen(OverlayNames::TooltipOverlay));
}

TEST_F(ControlsTest, ATooltipAlsoAnswersKeys) {
    Open(R"xml(<group at="c 0 0 50 50" class="UITooltipComponent UISelectable" tooltipOverlay="TooltipOverlay"/>)xml");
    // Up selects the element, as it is the one that can be selected, and Return then acts on it
    // like a press.
    player.Strike(Key::Up);
    player.Strike(Key::Return);
    player.Wait(0.2);
    EXPECT_TRUE(manager->IsOverlayOpen(OverlayNames::TooltipOverlay));
}

// --- Helpers

TEST_F(ControlsTest, CropsToTheShapeOfTheElement) {
    const Rect window =
        Object::Create("picture").Add<UICropAndParallax>().FindWindow({0, 0, 200, 100}, {50, 50}, {0, 0});
    // A square element sees the largest square of the picture, 100 by 100, less 5 percent: 95.
    // Centred, that starts at (200 - 95) / 2 = 52.5 and (100 - 95) / 2 = 2.5.
    EXPECT_EQ(window, (Rect{52.5f, 2.5f, 95, 95}));
}

TEST_F(ControlsTest, SwitchesOfToolsAreRemembered) {
    using Flag = VorlaUIDefaults::Flag;
    EXPECT_TRUE(VorlaUIDefaults::Get(Flag::Paragraph));
    EXPECT_FALSE(VorlaUIDefaults::Get(Flag::Feedback));
    VorlaUIDefaults::Set(Flag::Feedback, true);
    EXPECT_TRUE(VorlaUIDefaults::Get(Flag::Feedback));
    // The switch must also reach the file, under its own name, or it would be lost with the
    // process.
    EXPECT_THAT(Phone().Read("engine.json"), HasSubstr("UIDEF_FEEDBACK"));
}

struct ShapeCase {
    const char* name;
    Vec2 screen;
    UIMultiRect::ScreenLayoutType layout;
};
class Shapes : public testing::TestWithParam<ShapeCase> {};
TEST_P(Shapes, HaveALayout) { EXPECT_EQ(UIMultiRect::LayoutOf(GetParam().screen), GetParam().layout); }
using Layout = UIMultiRect::ScreenLayoutType;
// Tall screens are told apart by their shape: 1080 by 1920 is 0.56 wide for its height, 1536 by
// 2048 is 0.75 and counts as a tablet. A screen wider than high is a landscape. The names become
// part of the test names, so they may hold only letters, digits and underscores.
INSTANTIATE_TEST_SUITE_P(Screens, Shapes,
                         testing::Values(ShapeCase{"Phone", {1080, 1920}, Layout::Portrait},
                                         ShapeCase{"Tablet", {1536, 2048}, Layout::Portrait_iPad},
                                         ShapeCase{"PhoneOnItsSide", {1280, 720}, Layout::Landscape}),
                         [](const auto& row) { return row.param.name; });

}  // namespace
