#pragma once

#include "engine/ui/RectTransform.h"
#include "engine/ui/UIGraphic.h"

// Stands in an animated tree for an element that lies elsewhere: whatever the
// animation does to it, the element does too. Without one, a thing that must be
// drawn above all others couldn't move with its card.
class RectTransformDummy : public UIComponent {
public:
    RectTransform* Target() const { return m_target.Get(); }
    void SetTarget(RectTransform* target);
    void Sync();

    void OnStart() override { SetTarget(m_target.Get()); }
    void OnEnable() override;
    void OnFrame() override;
    void OnDisable() override;
    void OnDestroy() override;

    Ref<RectTransform> m_target;
    Colour m_color;  // of the element's graphic
    bool m_syncColorOnFrame = false;
    FIELDS_AFTER(UIComponent, m_target, m_color, m_syncColorOnFrame)

private:
    Ref<UIGraphic> m_graphic;
    Rect m_syncedRect;
};
