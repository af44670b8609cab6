#pragma once

#include "engine/ui/PointerEvents.h"
#include "engine/ui/RectTransform.h"
#include "engine/ui/UIGraphic.h"

class Canvas;
class UIImage;
class UIRawImage;
struct Sprite;

// Small helpers that move elements, or let them rest.

// Cuts a picture to its element's shape, and shifts what is seen of it with the
// element's place on the screen or with the phone's tilt.
class UICropAndParallax : public UIComponent {
public:
    MEMBER_ENUM(CroppingMode, None = -1, Crop, Parallax)

    void OnWake() override;
    void OnLateFrame() override;
    void OnSizeChanged() override { m_hasChanged = true; }
    void OnCanvasChanged() override;
    void OnDestroy() override;

    // The part of a texture's area that is seen, from where in it (-1 to 1 on each axis).
    Rect FindWindow(Rect area, Vec2 size, Vec2 at) const;

    CroppingMode m_mode = CroppingMode::Crop;
    float m_amount = 10;  // pixels of the texture kept back for moving; its sign is the way of the tilt
    bool m_horizontal = true, m_vertical = true;
    bool m_preserveAspect = true;
    float m_xOffset = 0, m_yOffset = 0;
    float m_parallaxBoost = 0;
    bool m_useGyroscope = false;
    float m_xSensitivity = 1, m_ySensitivity = 1;
    float m_damping = 0.2f;  // s
    FIELDS_AFTER(UIComponent, m_mode, m_amount, m_horizontal, m_vertical, m_preserveAspect, m_xOffset, m_yOffset,
                 m_parallaxBoost, m_useGyroscope, m_xSensitivity, m_ySensitivity, m_damping)

private:
    Vec2 FindPlace();
    Ref<Canvas> m_canvas;
    Ref<UIImage> m_image;
    Ref<UIRawImage> m_rawImage;
    std::shared_ptr<Sprite> m_sprite;
    bool m_hasChanged = true;
    Vec3 m_acceleration{0};
};

// An element that a finger can take along. It follows softly and leans into the way.
class UIDraggable : public UIComponent, public BeginDragHandler, public DragHandler, public EndDragHandler {
public:
    MEMBER_ENUM(DragStartDirection, Any, Vertical, Horizontal, Up, Down, Left, Right)

    void OnBeginDrag(PointerEvent& event) override;
    void OnDrag(PointerEvent& event) override;
    void OnEndDrag(PointerEvent& event) override;
    void OnDisable() override;
    bool IsDragging() const { return m_isDragging; }

    bool m_interactable = true;
    bool m_lerpPosition = true;
    float m_lerpRate = 20;  // 1/s
    bool m_tilt = true;
    float m_tiltAmount = 0.02f, m_tiltLimit = 45;  // degrees
    float m_tiltLerpRate = 20;
    Ref<Object> m_dragCanvas;  // its parent meanwhile, to lie above all others
    DragStartDirection m_dragStartDirection = DragStartDirection::Any;
    float m_tolerance = 0.5f;  // 0: only exactly that way
    FIELDS_AFTER(UIComponent, m_interactable, m_lerpPosition, m_lerpRate, m_tilt, m_tiltAmount, m_tiltLimit,
                 m_tiltLerpRate, m_dragCanvas, m_dragStartDirection, m_tolerance)

private:
    bool IsWanted(Vec2 way) const;
    void EndDrag();
    Routine Follow();
    RoutineId m_followRoutine = 0;
    Vec3 m_targetPosition{0}, m_lastPosition{0};
    bool m_isDragging = false;
    Ref<Object> m_defaultCanvas;
};

// Another place for each shape of screen.
class UIMultiRect : public UIComponent {
public:
    MEMBER_ENUM(ScreenLayoutType, None, Portrait, Landscape, Portrait_iPad, Landscape_iPad)
    struct RectTransformOverride {
        ScreenLayoutType m_layoutType = ScreenLayoutType::None;
        Vec3 m_anchoredPosition3D{0};
        Vec2 m_sizeDelta{100}, m_anchorMin{0}, m_anchorMax{0}, m_pivot{0};
        Vec3 m_localRotation{0};  // degrees
        Vec3 m_localScale{1};
        FIELDS(m_layoutType, m_anchoredPosition3D, m_sizeDelta, m_anchorMin, m_anchorMax, m_pivot, m_localRotation,
               m_localScale)
        void Apply(RectTransform& target) const;
    };

    static ScreenLayoutType LayoutOf(Vec2 screen);
    void OnFrame() override;
    void OnCanvasChanged() override;

    std::vector<RectTransformOverride> m_overrides;
    FIELDS_AFTER(UIComponent, m_overrides)

private:
    ScreenLayoutType m_currentLayout = ScreenLayoutType::None;
};

// Gives a component its frames only while its canvas is shown.
class UISleepUpdate : public UIComponent {
public:
    void OnWake() override;
    void OnCanvasChanged() override;

    Ref<Component> m_target;
    Ref<UIGraphic> m_graphic;  // whose canvas counts; the first one below when none is given
    FIELDS_AFTER(UIComponent, m_target, m_graphic)
};
