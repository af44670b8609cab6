/*
 * Helpers without state of their own that screens share: pointer tests against the input service
 * and the UI raycast, a conversion between two rects, and shortcuts for switching objects and
 * routing events.
 */
#include "ui/framework/UIUtils.h"

#include "engine/input/Input.h"
#include "engine/scene/World.h"
#include "engine/ui/EventSystem.h"
#include "engine/ui/RectTransform.h"
#include "foundation/EventCodes.h"
#include "foundation/EventRouter.h"
#include "ui/framework/ScreenNames.h"

std::string UIUtils::GetComponentPath(const Component& component) { return "/" + component.GetObject().Path(); }

bool UIUtils::IsPointerDoubleClick(const PointerEvent& event) {
    const Touch* touch = event.pointerId < 0 ? nullptr : World::Current().Service<Input>().FindTouch(event.pointerId);
    // The count must be exactly 2, so a third quick tap no longer counts.
    return touch && touch->tapCount == 2;
}

bool UIUtils::IsPointerOverUIObject(float x, float y, const Object* object) {
    const UIHit hit = EventSystem::Raycast({x, y});
    // The hit is compared by identity: one on a child of the object gives false.
    return hit.object && (!object || hit.object.Get() == object);
}

Vec2 UIUtils::SwitchToRectTransform(const RectTransform& from, const RectTransform& to) {
    const auto cornerToPivot = [](const RectTransform& rect) {
        // A Min of (10, 20), a size of (100, 50) and a pivot of (0.5, 0.5) give (60, 45).
        return Vec2(rect.GetRect().Min() + rect.GetRect().Size() * rect.Pivot());
    };
    const Vec3 there = from.GetObject().Position() + Vec3(cornerToPivot(from), 0);
    const Vec3 local = to.GetObject().PointToLocal(there);
    // The local point is an offset from where `to` is now, hence its present anchored position is
    // added; nothing moves here.
    return to.AnchoredPosition() + Vec2(local.x, local.y) - cornerToPivot(to);
}

void SetShown(Object* object, bool isShown) {
    if (object) object->SetActive(isShown);
}

void SetShown(const Component* part, bool isShown) {
    if (part) SetShown(&part->GetObject(), isShown);
}

void Route(EnumValue event, const Value& parameter) { EventRouter::Global().RouteEvent(event, parameter); }

void ShowLoadingOverlay(bool isShown) {
    Route(isShown ? VorlaUIEventCode::OpenOverlay : VorlaUIEventCode::CloseOverlay, OverlayNames::LoadingOverlay);
}
