/*
 * Holds four independent UI components: one shows a moving cut-out of an image, one lets an object
 * follow the pointer, one lays out a rect by the shape of the screen, and one switches another
 * component on and off with its graphic. Three of them react to canvas changes, so that per-frame
 * work rests while nothing is shown. Dragging shares the switch in GestureController, which must
 * be turned back on after each drag.
 */
#include "ui/framework/UIMotion.h"

#include <algorithm>
#include <cmath>
#include <glm/geometric.hpp>

#include "engine/input/Input.h"
#include "engine/scene/World.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/UIImage.h"
#include "engine/ui/UISystem.h"
#include "ui/framework/GestureController.h"

COMPONENT(UICropAndParallax)
COMPONENT(UIDraggable)
COMPONENT(UIMultiRect)
COMPONENT(UISleepUpdate)

namespace {

Vec2 Clamp(Vec2 v, float limit) { return {std::clamp(v.x, -limit, limit), std::clamp(v.y, -limit, limit)}; }

bool IsSeen(const UIGraphic* graphic) {
    const Canvas* canvas = graphic ? graphic->FindCanvas() : nullptr;
    return canvas && canvas->IsShown() && graphic->GetObject().IsActiveInHierarchy();
}

}  // namespace

// --- Crop and parallax

void UICropAndParallax::OnWake() {
    m_image = Find<UIImage>();
    m_rawImage = Find<UIRawImage>();
    m_canvas = FindCanvas();
    if (m_image) {
        // FindWindow deals with the aspect itself, by cutting the sprite's area.
        m_image->m_preserveAspect = false;
        m_sprite = m_image->GetSprite();
        if (!m_sprite) LogError("Image has no sprite! Parallax disabled!", this);
        if (m_mode == CroppingMode::None) m_image->SetOverrideSprite(nullptr);
    } else if (!m_rawImage) {
        LogError("UIParallax requires either an Image, RawImage or derived class!", this);
    }
    // OnCanvasChanged doesn't enable it again without a canvas, which FindPlace uses unchecked.
    if (!m_canvas) SetEnabled(false);
}

void UICropAndParallax::OnCanvasChanged() {
    if (m_canvas) SetEnabled(m_canvas->IsShown());
}

void UICropAndParallax::OnDestroy() {
    if (m_image) m_image->SetOverrideSprite(nullptr);
}

void UICropAndParallax::OnLateFrame() {
    if (m_image && m_image->GetSprite() != m_sprite) {  // shows something else by now
        m_sprite = m_image->GetSprite();
        m_hasChanged = true;
    }
    if (GetObject().HasMoved()) m_hasChanged = true;
    // The gyroscope needs a new window in each frame, as its reading is smoothed over time;
    // otherwise only a move or a new sprite calls for one.
    const bool isNeeded = (m_mode != CroppingMode::None && m_hasChanged) || m_useGyroscope;
    const Vec2 size = GetRectTransform().Size();
    // FindWindow divides by the size. m_hasChanged is cleared after this line, so a change made
    // while the rect is still empty isn't lost.
    if (!isNeeded || (!m_sprite && !m_rawImage) || size.x <= 0 || size.y <= 0) return;
    m_hasChanged = false;
    GetObject().ResetMoved();

    const Vec2 place = FindPlace();
    if (m_sprite) {
        // The window is set on a copy, so m_sprite keeps the whole area from which the next window
        // is cut.
        auto window = std::make_shared<Sprite>(*m_sprite);
        window->m_area = FindWindow(m_sprite->m_area, size, place);
        window->m_border = Vec4(0);
        m_image->SetOverrideSprite(std::move(window));
    } else if (const auto texture = m_rawImage->GetTexture()) {
        const Vec2 whole(static_cast<float>(texture->Width()), static_cast<float>(texture->Height()));
        const Rect window = FindWindow({0, 0, whole.x, whole.y}, size, place);
        m_rawImage->SetUvRect(Rect::Between(window.Min() / whole, window.Max() / whole));
    }
}

Vec2 UICropAndParallax::FindPlace() {
    Vec2 place(m_xOffset, m_yOffset);
    if (m_mode == CroppingMode::Parallax) {
        const Vec2 half = m_canvas->PixelSize() / 2.0f;
        const Vec3 at = GetObject().Position();
        // On a canvas 1000 pixels wide, an object at x = 750 gives (750 - 500) / 500 = 0.5 without
        // boost. A boost of 1 makes that 10, clamped to 1 below; 0.95 keeps the divisor above 0
        // there.
        const Vec2 shift = (Vec2(at.x, at.y) - half) / (half * (1 - 0.95f * m_parallaxBoost));
        if (m_horizontal) place.x += shift.x;
        if (m_vertical) place.y += shift.y;
    }
    place = Clamp(place, 1);
    if (!m_useGyroscope) return place;
    const Vec3 now = GetWorld().Service<Input>().Acceleration();
    const float length = glm::length(now);
    // m_damping works as a time in seconds: with 0.5, a frame of 0.05 s goes a tenth of the way to
    // the new direction.
    const auto part = std::clamp(static_cast<float>(GetWorld().Time().realDelta) / m_damping, 0.0f, 1.0f);
    m_acceleration += ((length > 1e-5f ? now / length : Vec3(0)) - m_acceleration) * part;
    const float way = m_amount >= 0 ? 1.0f : -1.0f;
    return Clamp(place + Vec2(m_xSensitivity * m_acceleration.x, m_ySensitivity * m_acceleration.y) * way, 1);
}

Rect UICropAndParallax::FindWindow(Rect area, Vec2 size, Vec2 at) const {
    const float w = area.width, h = area.height;
    float margin = m_mode == CroppingMode::Crop && m_amount < 0 ? 0 : std::abs(m_amount);
    if (w < margin)
        margin = std::copysign(w, m_amount);
    else if (h < margin)
        margin = std::copysign(h, m_amount);

    Vec2 aspect(1);
    // Shrinks one side to the shape of the rect instead of stretching the picture: a square rect
    // on a 400 by 200 area gets aspect.x = 0.5.
    if (m_mode == CroppingMode::Crop || m_preserveAspect) {
        const float wanted = size.y / size.x, given = h / w;
        if (wanted < given)
            aspect.y = wanted / given;
        else if (1 / wanted < w / h)
            aspect.x = (1 / wanted) / (w / h);
    }
    // Cuts the height in the same proportion: a margin of 40 on a 400 by 200 area takes 20 off the
    // height, which leaves 360 by 180.
    const float high = h * margin / w;
    // A place from -1 to 1 slides the window from one edge to the other. With length 400, cut 40
    // and factor 0.5 the window is 180 long: place 0 starts it at 90 + 20 = 110, in the middle,
    // and place 1 at 90 + 40 + 90 = 220, so it ends exactly at 400.
    const auto axis = [](float start, float length, float cut, float factor, float place) {
        const float whole = std::max(1.0f, length - cut);
        const float from = start + cut / 2 + place * cut / 2;
        const float shift = factor < 1 ? place * (length - cut) * (1 - factor) / 2 : 0;
        return std::pair(whole * (1 - factor) / 2 + from + shift, whole * factor);
    };
    const auto [x, width] = axis(area.x, w, margin, aspect.x, at.x);
    const auto [y, height] = axis(area.y, h, high, aspect.y, at.y);
    return {x, y, width, height};
}

// --- Dragging

bool UIDraggable::IsWanted(Vec2 way) const {
    // Compares directions only: a way of (30, 40) becomes (0.6, 0.8), so with a tolerance of 0.3
    // it passes as Vertical but not as Horizontal.
    const float length = glm::length(way);
    const Vec2 d = length > 1e-5f ? way / length : Vec2(0);
    float alignment = 1;
    switch (m_dragStartDirection) {
        case DragStartDirection::Any: break;
        case DragStartDirection::Vertical: alignment = std::abs(d.y); break;
        case DragStartDirection::Horizontal: alignment = std::abs(d.x); break;
        case DragStartDirection::Up: alignment = d.y; break;
        case DragStartDirection::Down: alignment = -d.y; break;
        case DragStartDirection::Left: alignment = -d.x; break;
        case DragStartDirection::Right: alignment = d.x; break;
    }
    return alignment >= 1 - m_tolerance;
}

void UIDraggable::OnBeginDrag(PointerEvent& event) {
    if (!m_interactable || !GestureController::CanDrag() || !IsWanted(event.position - event.pressPosition)) return;
    GestureController::EnableDrag(false);  // nothing else is dragged meanwhile
    if (m_dragCanvas) {
        // Noted once, so later drags return to this same parent.
        if (!m_defaultCanvas) m_defaultCanvas = GetObject().Parent();
        GetObject().SetParent(m_dragCanvas.Get());
    }
    m_isDragging = true;
    m_targetPosition = Vec3(event.position, 0);
    m_lastPosition = GetObject().Position();
    // An earlier Follow may still be waiting for its next frame; it would find m_isDragging set
    // again and run beside the new one.
    StopRoutine(m_followRoutine);
    m_followRoutine = StartRoutine(Follow());
}

void UIDraggable::OnDrag(PointerEvent& event) {
    if (m_isDragging) m_targetPosition = Vec3(event.position, 0);
}

Routine UIDraggable::Follow() {
    while (m_isDragging) {
        const auto seconds = static_cast<float>(GetWorld().Time().realDelta);
        Object& object = GetObject();
        // With a rate of 10, a frame of 0.02 s covers 0.2 of the distance; the clamp stops a long
        // frame from overshooting.
        const float part = m_lerpPosition ? std::clamp(seconds * m_lerpRate, 0.0f, 1.0f) : 1;
        object.SetPosition(object.Position() + (m_targetPosition - object.Position()) * part);
        if (m_tilt && seconds > 0) {
            const Vec3 speed = (object.Position() - m_lastPosition) / seconds;
            // Movement along y leans the object about x, and movement along x leans it about y.
            const Vec2 lean = Clamp(Vec2(-speed.y, speed.x) * m_tiltAmount, m_tiltLimit);
            const Quat wanted = FromEuler({lean.x, lean.y, 0});
            const float angle = AngleBetween(object.LocalRotation(), wanted);
            object.SetLocalRotation(
                TurnTowards(object.LocalRotation(), wanted, angle * std::clamp(seconds * m_tiltLerpRate, 0.0f, 1.0f)));
        }
        m_lastPosition = object.Position();
        if (!m_interactable) EndDrag();
        co_await NextFrame();
    }
}

void UIDraggable::OnEndDrag(PointerEvent&) { EndDrag(); }
void UIDraggable::OnDisable() { EndDrag(); }

void UIDraggable::EndDrag() {
    // Several paths lead here. Without this test, disabling an idle object would allow dragging
    // again while another one is being dragged.
    if (!m_isDragging) return;
    m_isDragging = false;
    GestureController::EnableDrag(true);
    if (m_dragCanvas && m_defaultCanvas) GetObject().SetParent(m_defaultCanvas.Get());
    if (m_tilt) GetObject().SetLocalRotation({1, 0, 0, 0});
}

// --- Shapes of screens

void UIMultiRect::RectTransformOverride::Apply(RectTransform& target) const {
    target.SetAnchors(m_anchorMin, m_anchorMax);
    target.SetPivot(m_pivot);
    target.SetSizeDelta(m_sizeDelta);
    target.SetAnchoredPosition(m_anchoredPosition3D);
    Object& object = target.GetObject();
    // Read after the anchored position is set, so that x and y from the anchors stay and z alone
    // is replaced.
    const Vec3 at = object.LocalPosition();
    object.SetLocalPosition({at.x, at.y, m_anchoredPosition3D.z});
    object.SetLocalAngles(m_localRotation);
    object.SetLocalScale(m_localScale);
}

UIMultiRect::ScreenLayoutType UIMultiRect::LayoutOf(Vec2 screen) {
    // 1536 by 2048 gives 0.75 and counts as a tablet, 1080 by 1920 gives 0.56 and doesn't. A
    // square screen is a portrait tablet.
    const bool isTablet = std::min(screen.x, screen.y) / std::max(screen.x, screen.y) > 0.665f;
    if (screen.x <= screen.y) return isTablet ? ScreenLayoutType::Portrait_iPad : ScreenLayoutType::Portrait;
    return isTablet ? ScreenLayoutType::Landscape_iPad : ScreenLayoutType::Landscape;
}

void UIMultiRect::OnFrame() {
    const ScreenLayoutType layout = LayoutOf(GetWorld().Service<UISystem>().ScreenSize());
    if (layout == m_currentLayout) return;
    auto found = std::ranges::find(m_overrides, layout, &RectTransformOverride::m_layoutType);
    // A tablet without an override of its own takes the one for the same orientation.
    if (found == m_overrides.end() && layout == ScreenLayoutType::Portrait_iPad)
        found = std::ranges::find(m_overrides, ScreenLayoutType::Portrait, &RectTransformOverride::m_layoutType);
    if (found == m_overrides.end() && layout == ScreenLayoutType::Landscape_iPad)
        found = std::ranges::find(m_overrides, ScreenLayoutType::Landscape, &RectTransformOverride::m_layoutType);
    // Stored even if nothing was found, so the search isn't repeated in each frame; the rect then
    // keeps its last layout.
    m_currentLayout = layout;
    if (found != m_overrides.end()) found->Apply(GetRectTransform());
}

void UIMultiRect::OnCanvasChanged() {
    // Disabled, it gets no frames, so a new screen shape is noticed after the canvas is shown
    // again.
    if (const auto* graphic = GetObject().FindInChildren<UIGraphic>(Inactive::Include)) SetEnabled(IsSeen(graphic));
}

// --- Sleep

void UISleepUpdate::OnWake() {
    // A graphic that is already set is kept; otherwise one is taken from the children, inactive
    // ones included.
    if (!m_graphic) m_graphic = GetObject().FindInChildren<UIGraphic>(Inactive::Include);
}

void UISleepUpdate::OnCanvasChanged() {
    // Without a graphic or a target nothing is switched, and the target stays as it is.
    if (m_graphic && m_target) m_target->SetEnabled(IsSeen(m_graphic.Get()));
}
