#pragma once

#include <array>

#include "engine/base/Rect.h"
#include "engine/scene/Object.h"

class Camera;

// Where an element lies in its parent: between anchors, which are parts of the
// parent's rectangle (0 0 is its lower left), with a size and an offset in
// canvas units. A change reaches everything below inside the call, so a list
// can be built and measured in the frame that makes it.
//
// The object's own position is that of the pivot and follows every change at
// once; written directly, it moves the element.
class RectTransform final : public Component {
public:
    Vec2 AnchorMin() const { return m_anchorMin; }
    Vec2 AnchorMax() const { return m_anchorMax; }
    Vec2 Pivot() const { return m_pivot; }
    Vec2 AnchoredPosition() const;                  // of the pivot, from the same point between the anchors
    Vec2 SizeDelta() const { return m_sizeDelta; }  // the size, less what lies between the anchors
    Vec2 OffsetMin() const;                         // from the lower left anchor to the lower left corner
    Vec2 OffsetMax() const;

    // Anchors and pivot leave position and size delta as they are, so they may move the element.
    void SetAnchors(Vec2 min, Vec2 max);
    void SetPivot(Vec2 pivot);
    void SetAnchoredPosition(Vec2 position);
    void SetSizeDelta(Vec2 size);
    void SetOffsetMin(Vec2 offset);
    void SetOffsetMax(Vec2 offset);
    void SetSize(Vec2 size);  // whatever the anchors
    // Shows it so far from its place, which stays as it is: for animations.
    Vec2 Shift() const { return m_shift; }
    void SetShift(Vec2 shift);

    Vec2 Size() const { return GetRect().Size(); }
    Rect GetRect() const { return IsPlaced() ? m_placedRect : FindRect(); }  // in its own space, where the pivot is 0 0
    std::array<Vec3, 4> WorldCorners() const;  // lower left, upper left, upper right, lower right
    // The pixels it covers, turned elements by their bounds. A canvas in the world needs its camera.
    Rect ScreenRect(const Camera* seenBy = nullptr) const;
    bool Contains(Vec3 worldPoint) const;

    RectTransform* ParentRect() const;  // of the parent object; null when it has none

    void OnWake() override;
    void OnParentChanged() override;

    FIELDS_AFTER(Component, m_anchorMin, m_anchorMax, m_pivot, m_anchoredPosition, m_sizeDelta)

private:
    friend class Canvas;
    bool IsPlaced() const { return m_isPlaced && m_placedIn == GetObject().Parent(); }
    Rect FindRect() const;     // from the parent's
    Vec2 AnchorPoint() const;  // where position 0 0 is, in the parent's space
    void Absorb() const;       // what was written to the object's position directly
    void Place();              // moves the object, and whatever depends on its rectangle

    Vec2 m_anchorMin{0.5f}, m_anchorMax{0.5f};
    Vec2 m_pivot{0.5f};
    mutable Vec2 m_anchoredPosition{0};
    Vec2 m_sizeDelta{100};

    Vec2 m_shift{0};
    mutable Vec2 m_placedAt{0};  // the local position that Place gave to the object
    Rect m_placedRect;
    bool m_isPlaced = false;
    Object* m_placedIn = nullptr;  // the parent then; only compared
};

// Adds one where it is missing: every object of a canvas has one.
RectTransform& RectOf(const Object& object);
