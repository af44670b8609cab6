/*
 * Turns anchors, pivot, size and offset into the object's local position and a cached rectangle,
 * and passes a changed rectangle down the tree. Setters first take in direct position writes
 * through Absorb, because Place, which they call last, would overwrite them. Place goes through
 * the children before it calls OnSizeChanged on the object's own UI components, so a listener
 * finds the elements below already laid out.
 */
#include "engine/ui/RectTransform.h"

#include <glm/common.hpp>

#include "engine/base/Guard.h"
#include "engine/render/Camera.h"
#include "engine/ui/UIComponent.h"

COMPONENT(RectTransform)

RectTransform& RectOf(const Object& object) {
    RectTransform* rect = object.Find<RectTransform>();
    return rect ? *rect : const_cast<Object&>(object).Add<RectTransform>();
}

// Looks only at the direct parent: under an object without a RectTransform the anchors have no
// effect.
RectTransform* RectTransform::ParentRect() const {
    const Object* parent = GetObject().Parent();
    return parent ? parent->Find<RectTransform>() : nullptr;
}

Rect RectTransform::FindRect() const {
    const RectTransform* parent = ParentRect();
    // With a parent 200 wide, anchors 0 and 1 and a size delta of -20 the width is 180; a pivot of
    // 0.5 then puts the left edge at -90.
    const Vec2 size = parent ? parent->Size() * (m_anchorMax - m_anchorMin) + m_sizeDelta : m_sizeDelta;
    return {-m_pivot.x * size.x, -m_pivot.y * size.y, size.x, size.y};
}

Vec2 RectTransform::AnchorPoint() const {
    const RectTransform* parent = ParentRect();
    if (!parent) return Vec2(0);
    const Rect around = parent->GetRect();
    return around.Min() + around.Size() * (m_anchorMin + (m_anchorMax - m_anchorMin) * m_pivot);
}

void RectTransform::Absorb() const {
    // Before the first Place there is nothing to compare with: a position written until then is
    // not taken in, and Place replaces it.
    if (!m_isPlaced) return;
    const Vec2 at(GetObject().LocalPosition());
    if (at == m_placedAt) return;
    m_anchoredPosition += at - m_placedAt;
    m_placedAt = at;
}

Vec2 RectTransform::AnchoredPosition() const {
    Absorb();
    return m_anchoredPosition;
}

Vec2 RectTransform::OffsetMin() const { return AnchoredPosition() - m_sizeDelta * m_pivot; }
Vec2 RectTransform::OffsetMax() const { return AnchoredPosition() + m_sizeDelta * (Vec2(1) - m_pivot); }

void RectTransform::SetAnchors(Vec2 min, Vec2 max) {
    Absorb();
    m_anchorMin = min;
    m_anchorMax = max;
    Place();
}

void RectTransform::SetPivot(Vec2 pivot) {
    Absorb();
    m_pivot = pivot;
    Place();
}

void RectTransform::SetAnchoredPosition(Vec2 position) {
    Absorb();
    m_anchoredPosition = position;
    Place();
}

void RectTransform::SetSizeDelta(Vec2 size) {
    Absorb();
    m_sizeDelta = size;
    Place();
}

void RectTransform::SetOffsetMin(Vec2 offset) {
    const Vec2 change = offset - OffsetMin();
    // The opposite corner stays: with pivot 0.5, size delta 100 and position 0, moving this offset
    // from -50 to -30 gives 80 and 10, so the upper offset is still 50.
    m_sizeDelta -= change;
    m_anchoredPosition += change * (Vec2(1) - m_pivot);
    Place();
}

void RectTransform::SetOffsetMax(Vec2 offset) {
    const Vec2 change = offset - OffsetMax();
    m_sizeDelta += change;
    m_anchoredPosition += change * m_pivot;
    Place();
}

void RectTransform::SetShift(Vec2 shift) {
    Absorb();
    m_shift = shift;
    Place();
}

void RectTransform::SetSize(Vec2 size) { SetSizeDelta(m_sizeDelta + size - Size()); }

void RectTransform::Place() {
    const Vec2 at = AnchorPoint() + m_anchoredPosition + m_shift;
    Object& object = GetObject();
    const bool isFirst = !m_isPlaced;
    m_isPlaced = true;
    m_placedIn = object.Parent();
    // Set before the object moves, so that an Absorb reached from that move finds no difference
    // and does not count it twice.
    m_placedAt = at;
    const Rect rect = FindRect();
    const bool isNewRect = rect != m_placedRect || isFirst;
    m_placedRect = rect;
    // A new size counts as a move: who follows the element has to look again.
    if (isNewRect || Vec2(object.LocalPosition()) != at) object.SetLocalPosition(Vec3(at, object.LocalPosition().z));
    // Children lie relative to this rectangle, so a mere move carries them along without a new
    // layout.
    if (!isNewRect) return;
    for (const Object* child : std::vector<Object*>(object.Children())) {
        RectTransform* below = child->Find<RectTransform>();
        if (!below) continue;
        below->Absorb();
        below->Place();
    }
    if (object.IsTemplate()) return;
    for (Component* component : std::vector<Component*>(object.Components())) {
        auto* listener = dynamic_cast<UIComponent*>(component);
        if (!listener || listener->IsGone() || !listener->HasWoken()) continue;
        Guarded("OnSizeChanged", listener, [&] { listener->OnSizeChanged(); });
    }
}

void RectTransform::OnWake() {
    if (!IsPlaced()) Place();
}

void RectTransform::OnParentChanged() {
    if (GetObject().Parent() == m_placedIn) return;  // somebody further up has moved
    // Taken along with its place in the world, or with its place in the parent?
    if (GetObject().KeptWorldPose()) {
        // The local position stands as it is; the anchored position is worked back from it, so
        // that Place arrives at the same spot.
        m_placedAt = Vec2(GetObject().LocalPosition());
        m_anchoredPosition = m_placedAt - AnchorPoint() - m_shift;
    }
    Place();
}

std::array<Vec3, 4> RectTransform::WorldCorners() const {
    const Rect rect = GetRect();
    const Vec2 min = rect.Min(), max = rect.Max();
    const Object& object = GetObject();
    return {object.PointToWorld({min, 0}), object.PointToWorld({min.x, max.y, 0}), object.PointToWorld({max, 0}),
            object.PointToWorld({max.x, min.y, 0})};
}

Rect RectTransform::ScreenRect(const Camera* seenBy) const {
    Vec2 min(1e30f), max(-1e30f);
    for (const Vec3 corner : WorldCorners()) {
        const Vec2 pixel(seenBy ? seenBy->WorldToScreen(corner) : corner);
        min = glm::min(min, pixel);
        max = glm::max(max, pixel);
    }
    return Rect::Between(min, max);
}

bool RectTransform::Contains(Vec3 worldPoint) const {
    // Depth in the element's own space is dropped, so a point in front of or behind its plane can
    // count too.
    return GetRect().Contains(Vec2(GetObject().PointToLocal(worldPoint)));
}
