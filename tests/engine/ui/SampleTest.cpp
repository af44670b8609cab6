// A whole screen, used as a player uses it. To try it by hand in a window:
//   build/dev/tests/test_engine_ui --gtest_also_run_disabled_tests --gtest_filter='*InAWindow'
#include <gmock/gmock.h>

#include <algorithm>
#include <chrono>
#include <thread>

#include "engine/animation/Animator.h"
#include "engine/scene/Template.h"
#include "engine/ui/ScreenDriver.h"
#include "engine/ui/UIControls.h"

using testing::Contains;
using testing::ElementsAre;
using testing::Not;

namespace {

// What the widgets of the screen report, in the order in which it happens. It is global because
// list items, pedals and the popup all write to it without knowing the fixture, and the tests
// compare it whole, so one entry too many fails them as well.
std::vector<std::string> g_told;

// A row of keys that a finger pulls along.
class SampleList : public UIComponent, public DragHandler {
public:
    Ref<RectTransform> m_content;
    Ref<UIButton> m_itemTemplate;
    void OnStart() override {
        for (int i = 0; i < 12; ++i) {
            // The copies go under the content that OnDrag moves, 150 units apart, so item4 starts
            // at 600. Names and reports count from 0 while the label counts from 1: "item4" reads
            // "5".
            Object& item = Clone(m_itemTemplate->GetObject(),
                                 {.parent = &m_content->GetObject(), .name = "item" + std::to_string(i)});
            item.SetActive(true);
            RectOf(item).SetAnchoredPosition({static_cast<float>(i) * 150, 0});
            item.FindInChildren<UIText>()->SetText(std::to_string(i + 1));
            // The index is captured by value, since the handler is called long after the loop has
            // ended.
            item.Find<UIButton>()->m_onClick.Add([i] { g_told.push_back("item " + std::to_string(i)); });
        }
    }
    // The offset stays between min(room, 0) and 0. With a content of 1800 in a parent of 1200,
    // room is -600 and x can go from -600 to 0. A content narrower than its parent gives a
    // positive room, which min turns into 0: the list then stands still, and clamp never gets a
    // lower bound above the upper one. The pointer moves in pixels and anchored positions are in
    // canvas units, hence the division by the scale.
    void OnDrag(PointerEvent& event) override {
        const float room = m_content->ParentRect()->Size().x - m_content->Size().x;
        const float x = m_content->AnchoredPosition().x + event.delta.x / FindCanvas()->Scale();
        m_content->SetAnchoredPosition({std::clamp(x, std::min(room, 0.0f), 0.0f), 0});
    }
    FIELDS_AFTER(UIComponent, m_content, m_itemTemplate)
    MARKS({"m_content", FieldMark::Required})
};
COMPONENT(SampleList)

class SamplePedal : public UIComponent, public PointerDownHandler, public PointerUpHandler {
public:
    void OnPointerDown(PointerEvent&) override { g_told.push_back(GetObject().Name() + " down"); }
    void OnPointerUp(PointerEvent&) override { g_told.push_back(GetObject().Name() + " up"); }
    FIELDS_AFTER(UIComponent)
};
COMPONENT(SamplePedal)

class SamplePopup : public UIComponent {
public:
    // Hiding touches nothing but the Canvas. The object itself stays active.
    void OnWake() override { Switch(false); }
    // OnOpened isn't called from here: it is listed in METHODS, to be called by name. As game time
    // is stopped in the same breath, the transition must run on while the time scale is 0, or
    // "opened" would never be told.
    void Open() {
        Switch(true);
        Find<Animator>()->SetTrigger("TransitionIn");
        GetWorld().SetTimeScale(0);
    }
    // Starts the way out and no more. The canvas stays on and game time stays at 0 until OnClosed,
    // so an answer is told before the popup is gone.
    void Close() { Find<Animator>()->SetTrigger("TransitionOut"); }
    void Answer(std::string answer) {
        g_told.push_back("answer " + answer);
        Close();
    }
    void OnOpened() { g_told.push_back("opened"); }
    // Undoes both things that Open did. Without the second one the game would stand still after
    // the popup.
    void OnClosed() {
        Switch(false);
        GetWorld().SetTimeScale(1);
    }
    FIELDS_AFTER(UIComponent)
    METHODS(Close, Answer, OnOpened, OnClosed)

private:
    void Switch(bool isOn) { Find<Canvas>()->SetEnabled(isOn); }
};
COMPONENT(SamplePopup)

class SampleScreen : public UIComponent {
public:
    Ref<UIText> m_coins, m_english;
    Ref<SamplePopup> m_popup;
    void OpenPopup() { m_popup->Open(); }
    FIELDS_AFTER(UIComponent, m_coins, m_english, m_popup)
    METHODS(OpenPopup)
    MARKS({"m_coins", FieldMark::Required})
};
COMPONENT(SampleScreen)

struct Sample : testing::Test {
    World world;
    ScreenDriver player{world};
    std::unique_ptr<Object> screen;
    // The record outlives a test, so it is emptied first. The parsed template is kept in a member
    // and a copy of it lives in the world. The frames let OnStart make the items before a test
    // looks for them.
    Sample() {
        g_told.clear();
        world.Service<UISystem>().SetScreenSize({1280, 720});
        const std::string file = AssetFolder() + "/../tests/engine/ui/Sample.xml";
        screen = ParseTemplate(ReadText(file), file);
        Clone(*screen);
        player.Frames(2);
    }
};

TEST_F(Sample, APopupOverTheListTakesThePressAndTheListDoesNot) {
    player.Press("item4");
    EXPECT_THAT(g_told, ElementsAre("item 4"));
    // Taken while the list is free: the same pixel is tapped again under the popup, and the list
    // must still be there after the drag.
    const Vec2 covered = player.MiddleOf("item4");

    player.Press("openButton");
    player.Wait(0.5);
    EXPECT_EQ(world.TimeScale(), 0) << "game time stands, the popup opened all the same";
    EXPECT_THAT(g_told, ElementsAre("item 4", "opened"));
    player.Tap(covered);
    player.Drag("item4", {-300, 0});
    EXPECT_EQ(g_told.size(), 2u);
    EXPECT_EQ(player.MiddleOf("item4"), covered);

    // The answer is told at once, but the canvas goes off only in OnClosed, so the wait has to
    // last longer than the transition out. 0.3 seconds are 18 frames.
    player.Press("yesButton");
    player.Wait(0.3);
    EXPECT_FALSE(player.IsSeen("popup"));
    player.Press("item4");
    EXPECT_THAT(g_told, ElementsAre("item 4", "opened", "answer yes", "item 4"));
}

TEST_F(Sample, TheListFollowsTheFingerAndTwoPedalsAreHeldMeanwhile) {
    // Each pedal has a finger of its own, and Drag brings a third. They are released in the
    // opposite order to show that the fingers are told apart.
    const int gas = player.Hold("gas"), brake = player.Hold("brake");
    const Vec2 before = player.MiddleOf("item2");
    player.Drag("item2", {-200, 0});
    // The item follows pixel for pixel whatever the canvas scale. This needs at least 200 pixels
    // of room to the left, otherwise the clamp in OnDrag would stop the list earlier.
    EXPECT_EQ(player.MiddleOf("item2").x, before.x - 200);
    EXPECT_THAT(g_told, ElementsAre("gas down", "brake down")) << "dragged, the item isn't clicked";
    player.Release(brake);
    player.Release(gas);
    EXPECT_THAT(g_told, ElementsAre("gas down", "brake down", "brake up", "gas up"));
}

TEST_F(Sample, MouseAndKeysDoWhatFingersDo) {
    player.Click("openButton");
    player.Wait(0.5);
    player.Click("noButton");
    player.Wait(0.5);
    EXPECT_THAT(g_told, ElementsAre("opened", "answer no"));

    g_told.clear();
    player.Strike(Key::Down);  // chooses the largest key
    EXPECT_TRUE(player.Find("openButton/focus").IsActive()) << "the player sees what is chosen";
    player.Strike(Key::Return);
    player.Wait(0.5);
    player.Strike(Key::Down);  // the popup covers what was chosen
    // Down has chosen a button inside the popup and Right moves on to another one. The answer
    // below shows that it is yesButton.
    player.Strike(Key::Right);
    player.Strike(Key::Return);
    EXPECT_THAT(g_told, ElementsAre("opened", "answer yes"));
    player.Wait(0.5);
    player.Strike(Key::Return);
    EXPECT_THAT(g_told, ElementsAre("opened", "answer yes")) << "the popup has closed, and its keys with it";
}

TEST_F(Sample, TextsAreReadAndPicturesDrawn) {
    EXPECT_EQ(player.TextOf("coins"), "1,350");
    EXPECT_THAT(player.Texts(), Contains("Держись, Лимон!"));
    // The popup's object is active, but its Canvas is off, and Texts leaves out what isn't seen.
    EXPECT_THAT(player.Texts(), Not(Contains("Are you sure?")));
    player.PictureIn("sample", {1280, 720});
    player.Press("openButton");
    player.Wait(0.5);
    EXPECT_THAT(player.Texts(), Contains("Are you sure?"));
    player.PictureIn("sample-popup", {1280, 720});
}

TEST_F(Sample, DISABLED_InAWindow) {
    Window::Open({.title = "Sample"});
    // ScreenDriver has switched drawing off in its constructor.
    world.Service<Graphics>().m_isOn = true;
    auto last = std::chrono::steady_clock::now();
    while (!world.IsQuitAsked()) {
        const auto now = std::chrono::steady_clock::now();
        // The world gets the real time that has passed, so a slow frame is made up for in the
        // next. The sleep below holds the loop to about 62 frames a second, and returns at once
        // after a frame longer than 16 ms.
        world.Frame(std::chrono::duration<double>(now - last).count());
        last = now;
        std::this_thread::sleep_until(now + std::chrono::milliseconds(16));
    }
    for (const std::string& heard : g_told) printf("%s\n", heard.c_str());
}

}  // namespace
