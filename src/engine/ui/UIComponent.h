#pragma once

#include "engine/scene/Component.h"

class Canvas;
class RectTransform;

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
    Canvas* FindCanvas() const;      // the nearest one on its object or above, switched on or not

    FIELDS_AFTER(Component)
};
