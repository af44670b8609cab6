/*
 * Tries the UI helpers on small object trees built in a World: stretching and copying rectangles,
 * finding sibling components, and projecting world points onto a canvas. Sizes and positions are
 * compared with values worked out from the parent's size or the camera's view. The identifier
 * check at the end needs no scene.
 */
#include <gtest/gtest.h>

#include "engine/render/Camera.h"
#include "engine/scene/World.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/UIControls.h"
#include "foundation/UIExtensionMethods.h"

namespace {

// The smallest graphic that can be added to an object: it draws nothing and just provides a
// component to pass around.
struct Picture : UIGraphic {
    void BuildMesh(UIMesh&) override {}
};
COMPONENT(Picture)

TEST(UIExtensionMethodsTest, AChildCoversItsParentAndControlsDoSoExactly) {
    World world;
    RectTransform& card = Object::Create("card").Add<RectTransform>();
    card.SetSize({200, 100});
    Picture& frame = card.GetObject().Add<Picture>();
    Picture& glow = Object::Create("glow").Add<Picture>();
    UIButton& button = Object::Create("button").Add<UIButton>();

    // The margin of 5 applies on every side, so 200 by 100 grows to 210 by 110. A button given the
    // same margin takes the parent's exact size instead.
    UIExtensionMethods::SetParentAndStretch(glow, &frame, 5);
    EXPECT_EQ(glow.GetObject().Parent(), &card.GetObject());
    EXPECT_EQ(glow.GetRectTransform().Size(), Vec2(210, 110));
    UIExtensionMethods::SetParentAndStretch(button, &frame, 5);
    EXPECT_EQ(button.GetRectTransform().Size(), Vec2(200, 100));

    RectTransform& copy = Object::Create("copy").Add<RectTransform>();
    // The scale makes the world corners differ from the plain size, so matching corners mean that
    // the copy took over more than the size.
    glow.GetObject().SetLocalScale({2, 2, 1});
    UIExtensionMethods::CloneOther(copy, glow.GetRectTransform());
    EXPECT_EQ(copy.WorldCorners(), glow.GetRectTransform().WorldCorners());
    // A null parent leaves the existing one in place, here the card that CloneOther put it under.
    UIExtensionMethods::SetParentAndStretch(copy, static_cast<RectTransform*>(nullptr));
    EXPECT_EQ(copy.GetObject().Parent(), &card.GetObject());
}

TEST(UIExtensionMethodsTest, FindsTheOtherComponent) {
    World world;
    Object& object = Object::Create("object");
    Picture& first = object.Add<Picture>();
    EXPECT_EQ(UIExtensionMethods::GetAnotherComponent<Picture>(first), nullptr);
    Picture& second = object.Add<Picture>();
    EXPECT_EQ(UIExtensionMethods::GetAnotherComponent<Picture>(first), &second);
    // The search also accepts a base type, and it skips the component it starts from, whichever
    // was added first.
    EXPECT_EQ(UIExtensionMethods::GetAnotherComponent<UIGraphic>(second), &first);
}

TEST(UIExtensionMethodsTest, FindsAPointOfTheWorldOnACanvas) {
    World world;
    const Canvas& canvas = Object::Create("canvas").Add<Canvas>();
    EXPECT_EQ(UIExtensionMethods::WorldToCanvas(canvas, {1, 2, 10}), Vec2(0)) << "nobody looks";
    Camera& camera = Object::Create("camera").Add<Camera>();
    // The tag is how the camera is found when none is passed.
    camera.GetObject().SetTag("MainCamera");
    camera.m_isOrthographic = true;  // ten metres are as high as the screen
    // Five metres reach from the middle of the canvas to its top at 360, so a metre is 72 units:
    // -5 gives -360 and 2.5 gives 180.
    const Vec2 place = UIExtensionMethods::WorldToCanvas(canvas, {-5, 2.5f, 10});
    EXPECT_NEAR(place.x, -360, 0.01);
    EXPECT_NEAR(place.y, 180, 0.01);
    EXPECT_NEAR(UIExtensionMethods::WorldToCanvas(canvas, {0, 5, 10}, &camera).y, 360, 0.01);
}

TEST(UIExtensionMethodsTest, KnowsAnIdentifier) {
    // A single line break at the end is tolerated, but not one at the start or on its own. Letters
    // outside ASCII are refused.
    for (const char* good : {"a_1", "_x", "A", "a\n"})
        EXPECT_TRUE(UIExtensionMethods::IsValidIndentifier(good)) << good;
    for (const char* bad : {"", "1a", "a-b", "a b", "\n", "\na", "ü"}) {
        EXPECT_FALSE(UIExtensionMethods::IsValidIndentifier(bad)) << bad;
    }
}

}  // namespace
