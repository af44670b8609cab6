/*
 * Places rectangles of the interface, maps points of the world onto a canvas and checks
 * identifiers. The functions keep no state of their own; those for rectangles change the given
 * objects directly.
 */
#include "foundation/UIExtensionMethods.h"

#include <algorithm>

#include "engine/render/Camera.h"
#include "engine/ui/Canvas.h"

void UIExtensionMethods::SetParentAndStretch(RectTransform& child, RectTransform* parent, float padding) {
    if (parent) child.GetObject().SetParent(&parent->GetObject());
    child.SetAnchors({0, 0}, {1, 1});
    // The anchors span the parent, so this is the size beyond it: a padding of 10 makes a child 20
    // wider and higher.
    child.SetSizeDelta(Vec2(2 * padding));
    child.SetAnchoredPosition({0, 0});
}

void UIExtensionMethods::CloneOther(RectTransform& rect, const RectTransform& other) {
    Object& object = rect.GetObject();
    const Object& model = other.GetObject();
    object.SetParent(model.Parent());
    object.SetLocalRotation(model.LocalRotation());
    object.SetLocalScale(model.LocalScale());
    rect.SetPivot(other.Pivot());
    rect.SetAnchors(other.AnchorMin(), other.AnchorMax());
    rect.SetSizeDelta(other.SizeDelta());
    rect.SetAnchoredPosition(other.AnchoredPosition());
    // x and y already follow from the anchored position set above, so only the depth is copied.
    const Vec3 place = object.LocalPosition();
    object.SetLocalPosition({place.x, place.y, model.LocalPosition().z});
}

Vec2 UIExtensionMethods::WorldToCanvas(const Canvas& canvas, Vec3 worldPos, const Camera* cam) {
    if (!cam) cam = Camera::Main();
    if (!cam) return Vec2(0);
    // The viewport runs from 0 to 1, so 0.75 across a canvas 800 wide gives 200 right of the
    // middle.
    return (Vec2(cam->WorldToViewport(worldPos)) - 0.5f) * RectOf(canvas.GetObject()).Size();
}

bool UIExtensionMethods::IsValidIndentifier(std::string_view str) {
    if (str.empty() || str[0] == '\n') return false;
    // Only one line break is taken off, and the check above ensures that a character remains for
    // str[0] below.
    if (str.ends_with('\n')) str.remove_suffix(1);
    const auto isDigit = [](char c) { return c >= '0' && c <= '9'; };
    const auto fits = [&](char c) {
        return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || c == '_' || isDigit(c);
    };
    return !isDigit(str[0]) && std::ranges::all_of(str, fits);
}
