#pragma once

#include "engine/ui/UIComponent.h"

// Cuts off what stands out of its rectangle, for eyes and fingers. Switched by
// enabling and disabling it.
class RectMask : public UIComponent {
public:
    FIELDS_AFTER(UIComponent)

protected:
    void JoinParts(ElementParts& parts) override {
        if (IsRunning()) parts.rectMask = this;
    }
};

// Cuts to the shape that the graphic on its object draws; fingers go by the rectangle.
class StencilMask : public UIComponent {
public:
    FIELDS_AFTER(UIComponent, m_showGraphic)
    bool m_showGraphic = true;  // false: the shape itself is not seen

protected:
    void JoinParts(ElementParts& parts) override {
        if (IsRunning()) parts.stencilMask = this;
    }
};
