#pragma once

#include "engine/base/Rect.h"
#include "engine/ui/UIComponent.h"

class Camera;

// Draws and hits the elements below it, as one sheet. Sheets lie on each other
// by their orders, which are absolute, for nested ones too; equal orders by
// hierarchy. A canvas below one that is switched off is off as well.
//
// The outermost canvas on an overlay covers the window: one world unit is one
// pixel, one canvas unit is one pixel of a 1280 x 720 screen.
class Canvas final : public UIComponent {
public:
    MEMBER_ENUM(Mode, Overlay, Camera, World)

    bool IsRoot() const { return FindParent() == nullptr; }
    Canvas& Root() const;
    Canvas* FindParent() const;  // the next canvas above
    bool IsShown() const;        // it and every canvas above are switched on

    Mode GetMode() const { return Root().m_mode; }
    ::Camera* GetCamera() const;  // through which it is seen; null when its world corners are pixels
    int SortingOrder() const { return m_sortingOrder; }
    void SetSortingOrder(int order) { m_sortingOrder = order; }

    float Scale() const;     // pixels of a canvas unit on overlays, else 1
    Vec2 Size() const;       // of the root, in canvas units
    Vec2 PixelSize() const;  // Size x Scale

    void OnWake() override;
    void OnEnable() override;
    void OnDisable() override;
    void OnParentChanged() override;
    void FitToScreen();  // done for all when the window's size has settled

    FIELDS_AFTER(UIComponent, m_mode, m_sortingOrder)

protected:
    void JoinParts(ElementParts& parts) override { parts.canvas = this; }

private:
    void TellTree();

    Mode m_mode = Mode::Overlay;
    int m_sortingOrder = 0;
};

// Fades and switches a tree of elements. Seen, pressed and allowed are three
// things: a transparent button can be pressed, a visible one can let presses through.
class CanvasGroup final : public UIComponent {
public:
    float Alpha() const { return m_alpha; }  // multiplies down the tree
    void SetAlpha(float alpha) { m_alpha = alpha; }
    bool BlocksRays() const { return m_blocksRays; }  // off: presses go to what lies under the tree
    void SetBlocksRays(bool blocks) { m_blocksRays = blocks; }
    bool IsInteractable() const { return m_interactable; }  // off: all controls below look and act disabled
    void SetInteractable(bool interactable);

    FIELDS_AFTER(UIComponent, m_alpha, m_blocksRays, m_interactable, m_ignoreParentGroups)

    bool m_ignoreParentGroups = false;

protected:
    void JoinParts(ElementParts& parts) override {
        if (IsRunning()) parts.group = this;
    }

private:
    float m_alpha = 1;
    bool m_blocksRays = true;
    bool m_interactable = true;
};
