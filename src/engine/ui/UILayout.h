#pragma once

#include <array>

#include "engine/ui/UIComponent.h"
#include "engine/ui/UIText.h"

class UIImage;
class UISelectable;

// Places its children. All of them run once a frame, after whatever the frame
// has changed and before it is drawn; who can't wait calls Arrange.
class UIArranger : public UIComponent {
public:
    virtual void Arrange() = 0;
    bool IsOnShownCanvas() const { return m_isShown; }
    void OnEnable() override;
    void OnDisable() override;
    void OnCanvasChanged() override;
    void OnParentChanged() override { OnCanvasChanged(); }
    FIELDS_AFTER(UIComponent)

private:
    bool m_isShown = false;  // most stand on screens that wait
};

ENUM(LayoutKind, Row, Column, Grid)

// Children in a row, in a column, or in cells line by line. Inactive ones take no room.
class UILayout : public UIArranger {
public:
    LayoutKind m_kind = LayoutKind::Row;
    std::array<int, 4> m_padding{};  // left, bottom, right, top
    Vec2 m_spacing{0};
    TextAlignment m_childAlignment = TextAlignment::UpperLeft;
    Vec2 m_cellSize{100};          // grids only
    bool m_sizesChildren = false;  // gives them the size they prefer; else they keep their own
    bool m_fitsContent = false;    // makes itself as large as they need

    void Arrange() override;
    Vec2 PreferredSize() const;  // of its children with spacing and padding

    FIELDS_AFTER(UIArranger, m_kind, m_padding, m_spacing, m_childAlignment, m_cellSize, m_sizesChildren, m_fitsContent)

private:
    std::vector<RectTransform*> Children() const;
    Vec2 SizeOf(const RectTransform& child) const;
    int Columns() const;
};

// The face of a key: its sprite by colour, height and state, and on it an icon
// and words, centred as one and shrunk to fit. A square key wears its word
// below the icon.
class UIKey : public UIArranger {
public:
    std::string m_look = "lime";  // sprites "limeBig", "limeBigDown", "limeMiddle" …
    Ref<UIText> m_verb, m_label;  // "Upgrade", icon, "120"; with no verb the icon comes first
    Ref<UIImage> m_icon;
    Ref<RectTransform> m_face;  // whatever else is on it and sinks with it
    bool m_isOutlined = true;   // the words, on keys that are high enough
    bool m_isHeld = false;      // by a key of the keyboard; fingers are seen anyway

    void Arrange() override;

    FIELDS_AFTER(UIArranger, m_look, m_verb, m_label, m_icon, m_face, m_isOutlined, m_isHeld)

private:
    bool IsHeld() const;

    Ref<UISelectable> m_control;  // on the same object, once there
    Ref<UIImage> m_image;
};
