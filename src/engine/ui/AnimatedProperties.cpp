// What animations can change of an element, besides what every object has:
// alpha and color, the fill of an image, size, and shift, the way from its place.

#include "engine/animation/AnimationController.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/RectTransform.h"
#include "engine/ui/UIImage.h"

namespace {

// The member pointers are captured by value, so one pair of lambdas serves both size and shift.
// Values are x, then y; the setter ignores its count and reads both.
AnimatedProperty PropertyOfRect(Vec2 (RectTransform::*get)() const, void (RectTransform::*set)(Vec2)) {
    return {[get](const Object& object, float* values) {
                const Vec2 now = (RectOf(object).*get)();
                values[0] = now.x, values[1] = now.y;
            },
            [set](const Object& object, const float* values, int) {
                (RectOf(object).*set)({values[0], values[1]});
            }};
}

// A group fades all that is in it.
void ReadAlpha(const Object& object, float* values) {
    // With neither a group nor a graphic, values[0] stays as the caller left it.
    if (const auto* group = object.Find<CanvasGroup>())
        values[0] = group->Alpha();
    else if (const auto* graphic = object.Find<UIGraphic>())
        values[0] = graphic->Alpha();
}
// Prefers the group as ReadAlpha does, so a value read goes back to the component it came from,
// and the alpha of a graphic beside a group stays untouched.
void WriteAlpha(const Object& object, const float* values, int) {
    if (auto* group = object.Find<CanvasGroup>())
        group->SetAlpha(values[0]);
    else if (auto* graphic = object.Find<UIGraphic>())
        graphic->SetAlpha(values[0]);
}

void ReadColour(const Object& object, float* values) {
    const auto* graphic = object.Find<UIGraphic>();
    // Without a graphic this gives the default colour, unlike ReadAlpha and ReadFill, which then
    // write nothing.
    const Colour now = graphic ? graphic->GetColour() : Colour();
    values[0] = now.r, values[1] = now.g, values[2] = now.b, values[3] = now.a;
}
void WriteColour(const Object& object, const float* values, int count) {
    auto* graphic = object.Find<UIGraphic>();
    // An animation of three values keeps the present alpha: {1, 0, 0} on a graphic at alpha 0.5
    // gives red at 0.5.
    if (graphic) graphic->SetColour({values[0], values[1], values[2], count > 3 ? values[3] : graphic->Alpha()});
}

void ReadFill(const Object& object, float* values) {
    if (const auto* image = object.Find<UIImage>()) values[0] = image->FillAmount();
}
void WriteFill(const Object& object, const float* values, int) {
    if (auto* image = object.Find<UIImage>()) image->SetFillAmount(values[0]);
}

// The bool is there for its initialiser, which registers the names as the program's statics are
// set up.
[[maybe_unused]] const bool g_hasProperties = [] {
    RegisterAnimatedProperty("alpha", {ReadAlpha, WriteAlpha});
    RegisterAnimatedProperty("color", {ReadColour, WriteColour});
    RegisterAnimatedProperty("fill", {ReadFill, WriteFill});
    RegisterAnimatedProperty("size", PropertyOfRect(&RectTransform::SizeDelta, &RectTransform::SetSizeDelta));
    RegisterAnimatedProperty("shift", PropertyOfRect(&RectTransform::Shift, &RectTransform::SetShift));
    return true;
}();

}  // namespace
