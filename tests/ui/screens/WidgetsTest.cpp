// What templates hang on their elements.
#include <gmock/gmock.h>

#include <algorithm>

#include "engine/animation/Animator.h"
#include "engine/scene/World.h"
#include "engine/ui/RectTransform.h"
#include "foundation/EventSubscriptions.h"
#include "ui/framework/ScreenNames.h"
#include "ui/screens/widgets/Pictures.h"

using testing::ElementsAre;

namespace {

// Members are built in the order they are declared, so the world exists before the object is
// created.
struct Widgets : testing::Test {
    World world;
    Object& object = Object::Create("Thing");
};

TEST_F(Widgets, StatesTellTheGameWhatHappens) {
    // Both subscriptions write into this one list, so it also shows the order in which the two
    // kinds of event arrive.
    std::vector<std::string> heard;
    const auto picked = Subscribe(
        EventRouter::Global(), [&](const std::string& event) { heard.push_back(event); },
        std::vector<std::string>{"Picked"});
    const auto sold = Subscribe(
        EventRouter::Global(),
        [&](const EnumValue&, const Value& thing) { heard.push_back("sold " + thing.AsObject<Object>()->Name()); },
        std::vector<EnumValue>{UIEventCode::ItemPurchased});
    auto& machine = object.Add<Animator>();
    machine.SetController(AnimationController::Parse(ParseXml(R"(<anim>
        <state name="Card" t="0.2" loop="true">
          <SelectionBehaviour selectionEvent="Picked"/> <ToggleBoolOnEndBehaviour boolToToggle="IsOpen"/>
          <SwitchToAnimationOnEndBehaviour stateToChangeTo="Sold"/> <SendUIEventOnEnd eventCode="ItemPurchased"/>
        </state>
        <state name="Sold" t="0.2"><THCoinRevealBehaviour/> <DisableObjectOnEndBehaviour/></state></anim>)",
                                                              "test"),
                                                     "test"));
    // Four frames of 0.05 make up the 0.2 of the first state. Up to here only its selection event
    // may have been heard, and what hangs on its end follows within the next four.
    for (int i = 0; i < 4; ++i) world.Frame(0.05);
    EXPECT_THAT(heard, ElementsAre("Picked"));
    for (int i = 0; i < 4; ++i) world.Frame(0.05);
    EXPECT_THAT(heard, ElementsAre("Picked", "sold Thing"));
    // A second toggle would have turned it back to false.
    EXPECT_TRUE(machine.GetBool("IsOpen"));  // once, though the state is a loop
    EXPECT_EQ(machine.GetFloat("Blend"), 1);
    // Six frames are 0.3, enough for the 0.2 of the second state to run out and switch the object
    // off.
    for (int i = 0; i < 6; ++i) world.Frame(0.05);
    EXPECT_FALSE(object.IsActive());
}

struct Shape {
    const char* name;
    bool forceSquare;
    Vec2 size;
    float left, right, top;  // of the second coordinates
};
// Takes the world and the object from Widgets and adds one Shape for each run.
class SecondCoordinates : public Widgets, public testing::WithParamInterface<Shape> {};

TEST_P(SecondCoordinates, SpanTheElement) {
    const Shape& shape = GetParam();
    auto& widget = object.Add<UIElementUV2>();
    widget.m_forceSquare = shape.forceSquare;
    UIMesh mesh;
    // The quad starts away from the origin, so the second coordinates come out right only if they
    // are measured from its own corner. Vertices 0 and 2 are opposite corners and together give
    // the whole span.
    mesh.AddQuad({-30, 7, shape.size.x, shape.size.y}, {0, 0, 1, 1}, {});
    widget.ModifyMesh(mesh);
    EXPECT_EQ(mesh.vertices[0].uv2, Vec2(shape.left, 0));
    EXPECT_EQ(mesh.vertices[2].uv2, Vec2(shape.right, shape.top));
}

// HighSquare is 100 wide and 200 high: in a square of 200 the width leaves 50 free on either side,
// so it runs from 50/200 = 0.25 to 150/200 = 0.75. WideSquare keeps the full span both ways.
INSTANTIATE_TEST_SUITE_P(Of, SecondCoordinates,
                         testing::Values(Shape{"Any", false, {100, 200}, 0, 1, 1},
                                         Shape{"HighSquare", true, {100, 200}, 0.25f, 0.75f, 1},
                                         Shape{"WideSquare", true, {200, 100}, 0, 1, 1}),
                         [](const auto& row) { return row.param.name; });

}  // namespace
