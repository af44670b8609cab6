/*
 * Puts touches and the mouse on a screen of plain areas and checks which elements hear of them,
 * and in what order. The fixture needs a World, a fixed screen size and an EventSystem; input is
 * set first, and a frame then turns it into calls on the handler components. These write the
 * object's name, the event and the pointer's number into the shared g_heard. Other tests ask the
 * raycast, the layout or the canvas directly and need no frame.
 */
#include <gmock/gmock.h>

#include "engine/input/Input.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/EventSystem.h"
#include "engine/ui/Masks.h"
#include "engine/ui/RectTransform.h"
#include "engine/ui/UIGraphic.h"
#include "engine/ui/UISystem.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

std::vector<std::string> g_heard;  // "panel down 0"

struct Ear : UIComponent {
    void Hear(const char* what, const PointerEvent& event) {
        g_heard.push_back(GetObject().Name() + " " + what + " " + std::to_string(event.pointerId));
    }
};

// Draws nothing but is a graphic, so a ray can hit it. The components below have no surface of
// their own and are added to an Area.
struct Area : UIGraphic {
    void BuildMesh(UIMesh&) override {}
    FIELDS_AFTER(UIGraphic)
};
COMPONENT(Area)
struct Pressable : Ear, PointerDownHandler, PointerUpHandler, PointerClickHandler {
    void OnPointerDown(PointerEvent& event) override { Hear("down", event); }
    void OnPointerUp(PointerEvent& event) override { Hear("up", event); }
    void OnPointerClick(PointerEvent& event) override { Hear("click", event); }
    // Names UIComponent although the base is Ear, which adds no fields of its own.
    FIELDS_AFTER(UIComponent)
};
COMPONENT(Pressable)
struct Draggable : Ear, BeginDragHandler, DragHandler, EndDragHandler {
    void OnBeginDrag(PointerEvent& event) override { Hear("begin", event); }
    // Kept silent so that the lists hold the begin and the end of a drag, however many moves lie
    // between.
    void OnDrag(PointerEvent&) override {}
    void OnEndDrag(PointerEvent& event) override { Hear("end", event); }
    FIELDS_AFTER(UIComponent)
};
COMPONENT(Draggable)
struct Target : Ear, DropHandler {
    void OnDrop(PointerEvent& event) override { Hear("drop", event); }
    FIELDS_AFTER(UIComponent)
};
COMPONENT(Target)
struct Hovered : Ear, PointerEnterHandler, PointerExitHandler {
    void OnPointerEnter(PointerEvent& event) override { Hear("enter", event); }
    void OnPointerExit(PointerEvent& event) override { Hear("exit", event); }
    FIELDS_AFTER(UIComponent)
};
COMPONENT(Hovered)
struct CanvasEar : UIComponent {
    // Asks the canvas during the call, so the line tells whether the new state is already in force
    // when the hook runs.
    void OnCanvasChanged() override { g_heard.push_back(FindCanvas()->IsShown() ? "shown" : "hidden"); }
    FIELDS_AFTER(UIComponent)
};
COMPONENT(CanvasEar)

struct PointerTest : testing::Test {
    // Has to stay the first member: the input and the events object below are made with it.
    World world;
    Input& input = world.Service<Input>();
    Object& events = Object::Create("Events");

    PointerTest() {
        g_heard.clear();
        world.Service<UISystem>().SetScreenSize({1280, 720});
        events.Add<EventSystem>();
    }
    static Object& MakeCanvas(const char* name, int order, Object* parent = nullptr) {
        Object& object = Object::Create(name, {.parent = parent});
        // A nested canvas is stretched over its parent: the anchors span it from corner to corner
        // and the size adds nothing to that.
        if (parent) {
            RectTransform& rect = object.Add<RectTransform>();
            rect.SetAnchors({0, 0}, {1, 1});
            rect.SetSizeDelta({0, 0});
        }
        object.Add<Canvas>([&](Canvas& canvas) { canvas.SetSortingOrder(order); });
        return object;
    }
    // An element by its lower left corner and size, in canvas units.
    static Object& MakeArea(const char* name, Object& parent, Rect at) {
        Object& object = Object::Create(name, {.parent = &parent});
        RectTransform& rect = object.Add<RectTransform>();
        // With anchors and pivot in the lower left corner, the anchored position is that corner's
        // distance from the parent's. Tests that set other anchors later shift the element.
        rect.SetAnchors({0, 0}, {0, 0});
        rect.SetPivot({0, 0});
        rect.SetAnchoredPosition(at.Min());
        rect.SetSize(at.Size());
        object.Add<Area>();
        return object;
    }
    static std::vector<std::string> NamesAt(Vec2 pixel) {
        std::vector<std::string> names;
        for (const UIHit& hit : EventSystem::RaycastAll(pixel)) names.push_back(hit.object->Name());
        return names;
    }
    void Frame() { world.Frame(0.02); }
    void Release(int finger) {
        input.ReleaseTouch(finger);
        Frame();
        Frame();  // only then its number is free again
    }
    void Tap(Vec2 at) {
        const int finger = input.HoldTouch(at);
        // The press needs a frame of its own before the finger is lifted.
        Frame();
        Release(finger);
    }
};

TEST_F(PointerTest, HitsComeFrontMostFirstAndHonourWhateverHidesOrLetsThrough) {
    Object& low = MakeCanvas("low", 1);
    Object& high = MakeCanvas("high", 5);
    Object& back = MakeArea("back", low, {0, 0, 400, 400});
    MakeArea("front", low, {100, 100, 100, 100});
    Object& popup = MakeArea("popup", high, {0, 0, 400, 400});
    Object& nested = MakeCanvas("nested", 3, &low);
    MakeArea("inNested", nested, {0, 0, 1000, 700});
    const Vec2 point(150, 150);
    // The nested canvas sorts by its own order of 3 against the 5 and 1 of the others, not with
    // the canvas it lies in. Within a canvas, what was made later is in front.
    EXPECT_THAT(NamesAt(point), ElementsAre("popup", "inNested", "front", "back"));
    EXPECT_THAT(NamesAt({450, 150}), ElementsAre("inNested"));

    // 2 is below the nested canvas's 3, so the popup falls behind it but stays before the canvas
    // with order 1.
    high.Find<Canvas>()->SetSortingOrder(2);
    EXPECT_THAT(NamesAt(point), ElementsAre("inNested", "popup", "front", "back"));
    nested.Find<Canvas>()->SetEnabled(false);
    EXPECT_THAT(NamesAt(point), ElementsAre("popup", "front", "back"));

    CanvasGroup& group = high.Add<CanvasGroup>();
    group.SetAlpha(0);
    EXPECT_THAT(NamesAt(point), ElementsAre("popup", "front", "back")) << "unseen things can be pressed";
    // Being seen and being hit are separate: an alpha of 0 changed nothing, while this lets rays
    // pass through to what lies behind.
    group.SetBlocksRays(false);
    EXPECT_THAT(NamesAt(point), ElementsAre("front", "back"));
    popup.SetActive(false);
    back.Find<Area>()->m_raycastTarget = false;
    EXPECT_THAT(NamesAt(point), ElementsAre("front"));

    Object& window = MakeArea("window", low, {600, 100, 50, 50});
    window.Add<RectMask>();
    // Reaches from x 600 to 800, but the mask shows it up to 650 only. The point at 700 therefore
    // hits nothing until the mask is disabled.
    MakeArea("content", window, {0, 0, 200, 50});
    EXPECT_THAT(NamesAt({625, 125}), ElementsAre("content", "window"));
    EXPECT_THAT(NamesAt({700, 125}), IsEmpty());
    window.Find<RectMask>()->SetEnabled(false);
    EXPECT_THAT(NamesAt({700, 125}), ElementsAre("content"));
}

TEST_F(PointerTest, AnElementsWorldCornersAreItsPixelsInEveryShapeOfScreen) {
    Object& canvas = MakeCanvas("canvas", 0);
    Object& corner = MakeArea("corner", canvas, {0, 0, 100, 50});
    // Moves the area to the upper right corner: its offset of 0 now counts from there, so it
    // begins at 1280 - 100 and 720 - 50.
    corner.Find<RectTransform>()->SetAnchors({1, 1}, {1, 1});
    corner.Find<RectTransform>()->SetPivot({1, 1});

    EXPECT_EQ(corner.Find<RectTransform>()->ScreenRect(), (Rect{1180, 670, 100, 50}));
    world.Service<UISystem>().SetScreenSize({3200, 1440});  // 20:9, twice as dense
    // The screen is 2.5 times as wide and twice as high as 1280 by 720, and the smaller ratio
    // counts: 100 units become 200 pixels, and 3200 pixels make 1600 units.
    EXPECT_EQ(corner.Find<RectTransform>()->ScreenRect(), (Rect{3000, 1340, 200, 100}));
    EXPECT_EQ(canvas.Find<Canvas>()->Size(), Vec2(1600, 720));
    world.Service<UISystem>().SetScreenSize({1280, 960});
    // Here the width gives the smaller ratio, 1, so the canvas grows in height instead.
    EXPECT_EQ(canvas.Find<Canvas>()->Size(), Vec2(1280, 960));
}

TEST_F(PointerTest, AClickNeedsTheReleaseOnWhatTookThePress) {
    Object& canvas = MakeCanvas("canvas", 0);
    Object& button = MakeArea("button", canvas, {0, 0, 300, 100});
    MakeArea("label", button, {50, 0, 100, 100});
    button.Add<Pressable>();

    // Hits the label, which has no handler, so the press goes up to the button.
    Tap({60, 50});
    EXPECT_THAT(g_heard, ElementsAre("button down 0", "button up 0", "button click 0"));

    g_heard.clear();  // a thumb that slides on the button still clicks, one that leaves it doesn't
    int finger = input.HoldTouch({60, 50});
    Frame();
    // Leaves the label but not the button. The click depends on who took the press, not on the
    // area that was hit.
    input.MoveTouch(finger, {250, 50});
    Frame();
    Release(finger);
    EXPECT_THAT(g_heard, ElementsAre("button down 0", "button up 0", "button click 0"));

    g_heard.clear();
    finger = input.HoldTouch({60, 50});
    Frame();
    // Beyond the button's 300 units: it still hears the release, so it can't stay held, but no
    // click follows.
    input.MoveTouch(finger, {500, 50});
    Frame();
    Release(finger);
    EXPECT_THAT(g_heard, ElementsAre("button down 0", "button up 0"));
}

TEST_F(PointerTest, ADragTakenByTheListAboveEndsTheButtonsClick) {
    Object& canvas = MakeCanvas("canvas", 0);
    Object& list = MakeArea("list", canvas, {0, 0, 600, 100});
    list.Add<Draggable>();
    MakeArea("item", list, {0, 0, 100, 100}).Add<Pressable>();
    MakeArea("basket", canvas, {700, 0, 100, 100}).Add<Target>();

    const int finger = input.HoldTouch({50, 50});
    Frame();
    // Eight pixels are too few for a drag, so the item keeps its press.
    input.MoveTouch(finger, {58, 50});  // a trembling thumb
    Frame();
    EXPECT_THAT(g_heard, ElementsAre("item down 0"));
    input.MoveTouch(finger, {750, 50});
    Frame();
    Release(finger);
    // The item takes no drags, so the list above it gets this one. The item is let go without a
    // click as the drag begins, and the basket hears the drop before the list hears the end.
    EXPECT_THAT(g_heard, ElementsAre("item down 0", "list begin 0", "item up 0", "basket drop 0", "list end 0"));
}

TEST_F(PointerTest, TwoFingersAndTheMouseHoldThreeButtons) {
    Object& canvas = MakeCanvas("canvas", 0);
    MakeArea("gas", canvas, {0, 0, 100, 100}).Add<Pressable>();
    MakeArea("brake", canvas, {200, 0, 100, 100}).Add<Pressable>();
    MakeArea("turbo", canvas, {400, 0, 100, 100}).Add<Pressable>();

    const int gas = input.HoldTouch({50, 50});
    const int brake = input.HoldTouch({250, 50});
    input.MoveMouse({450, 50});
    input.Press(MouseButton::Left);
    Frame();
    // Fingers are numbered from 0, and the left mouse button counts as -1.
    EXPECT_THAT(g_heard, ElementsAre("gas down 0", "brake down 1", "turbo down -1"));
    g_heard.clear();
    // Lifting one finger ends its own press alone; the brake and the turbo stay held.
    Release(gas);
    EXPECT_THAT(g_heard, ElementsAre("gas up 0", "gas click 0"));
    Release(brake);
    EXPECT_THAT(g_heard, ElementsAre("gas up 0", "gas click 0", "brake up 1", "brake click 1"));
}

TEST_F(PointerTest, EnterAndExitGoToTheWholeChainForTouchesToo) {
    Object& canvas = MakeCanvas("canvas", 0);
    Object& panel = MakeArea("panel", canvas, {0, 0, 300, 100});
    panel.Add<Hovered>();
    MakeArea("left", panel, {0, 0, 100, 100}).Add<Hovered>();
    MakeArea("right", panel, {100, 0, 100, 100}).Add<Hovered>();

    const int finger = input.HoldTouch({50, 50});
    Frame();
    // Enter goes from the innermost element outwards.
    EXPECT_THAT(g_heard, ElementsAre("left enter 0", "panel enter 0"));
    input.MoveTouch(finger, {150, 50});
    Frame();
    Release(finger);
    // Crossing from left to right tells the panel nothing, because the finger is still inside it.
    // Lifting a finger counts as leaving, so the whole chain gets its exit.
    EXPECT_THAT(g_heard, ElementsAre("left enter 0", "panel enter 0", "left exit 0", "right enter 0", "right exit 0",
                                     "panel exit 0"));
}

TEST_F(PointerTest, NothingIsPressedWithoutADispatcher) {
    Object& canvas = MakeCanvas("canvas", 0);
    MakeArea("button", canvas, {0, 0, 100, 100}).Add<Pressable>();
    const int finger = input.HoldTouch({50, 50});
    Frame();
    events.Find<EventSystem>()->SetEnabled(false);
    // There was no frame since the switch: the release is sent inside SetEnabled itself.
    EXPECT_THAT(g_heard, ElementsAre("button down 0", "button up 0")) << "held things are let go, without a click";
    Release(finger);
    Tap({50, 50});
    EXPECT_EQ(g_heard.size(), 2u);
    EXPECT_EQ(EventSystem::Current(), nullptr);
}

TEST_F(PointerTest, SwitchingACanvasIsHeardBelowItAtOnceByDisabledComponentsToo) {
    Object& canvas = MakeCanvas("canvas", 0);
    // Added disabled, and no frame runs in this test, so both lines have to come straight from the
    // canvas's SetEnabled.
    MakeArea("list", canvas, {0, 0, 100, 100}).AddDisabled<CanvasEar>();
    canvas.Find<Canvas>()->SetEnabled(false);
    EXPECT_THAT(g_heard, ElementsAre("hidden"));
    canvas.Find<Canvas>()->SetEnabled(true);
    EXPECT_THAT(g_heard, ElementsAre("hidden", "shown"));
}

TEST_F(PointerTest, MovedToAnotherParentAnElementStaysOnItsPixelsOrKeepsItsOffset) {
    Object& canvas = MakeCanvas("canvas", 0);
    Object& left = MakeArea("left", canvas, {0, 0, 100, 100});
    Object& right = MakeArea("right", canvas, {0, 0, 300, 100});
    Object& element = MakeArea("element", left, {0, 0, 20, 20});
    RectTransform& rect = *element.Find<RectTransform>();
    // Ties the element to the lower right corner of its parent, so its place now depends on the
    // parent's width: 100 in left, 300 in right.
    rect.SetAnchors({1, 0}, {1, 0});
    EXPECT_EQ(rect.ScreenRect().x, 100);
    // Stays on pixel 100 by changing its offset to 100 - 300 = -200. The call with false below
    // keeps this offset and lets the pixels change.
    element.SetParent(&right);
    EXPECT_EQ(rect.ScreenRect().x, 100);
    EXPECT_EQ(rect.AnchoredPosition().x, -200);
    element.SetParent(&left, false);
    EXPECT_EQ(rect.AnchoredPosition().x, -200);

    element.SetPosition({30, 40, 0});  // written directly, as a dragged thing is
    // The offset is worked out from the position: 30 - 100 = -70. Widening the parent to 200 then
    // moves the element to 200 - 70 = 130.
    EXPECT_EQ(rect.AnchoredPosition(), Vec2(-70, 40));
    left.Find<RectTransform>()->SetSize({200, 100});
    EXPECT_EQ(rect.ScreenRect().x, 130) << "it follows its anchor at once";
}

}  // namespace
