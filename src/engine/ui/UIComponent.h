#pragma once

#include "engine/scene/Component.h"

class Canvas;
class CanvasGroup;
class RectMask;
class RectTransform;
class StencilMask;
class UIGraphic;

// What drawing and hitting want to know of an object, found in one pass.
struct ElementParts {
    Canvas* canvas = nullptr;  // switched on or not; the others only while running
    CanvasGroup* group = nullptr;
    UIGraphic* graphic = nullptr;  // the first
    RectMask* rectMask = nullptr;
    StencilMask* stencilMask = nullptr;

    static ElementParts Of(const Object& object);
};

// Base of whatever stands on a canvas. Both hooks run inside the call that
// makes the change, and disabled components hear them too: lists and sleepers
// switch themselves back on in them.
class UIComponent : public Component {
public:
    // A canvas above it was switched on or off, or moved to another parent.
    virtual void OnCanvasChanged() {}
    // The rectangle of its object has another size or pivot.
    virtual void OnSizeChanged() {}

    RectTransform& GetRectTransform() const;  // of its object; added when missing
    Canvas* FindCanvas() const;               // the nearest one on its object or above, switched on or not

    FIELDS_AFTER(Component)

protected:
    friend struct ElementParts;
    virtual void JoinParts(ElementParts&) {}
};
