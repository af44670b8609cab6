#pragma once

#include "engine/ui/UIComponent.h"

class RectTransform;
class UIImage;

// The way to the flag, and where the player and his ghost are on it.
class UIRaceTrack : public UIComponent {
public:
    Ref<UIImage> m_way;
    Ref<RectTransform> m_playerMark, m_ghostMark;
    FIELDS_AFTER(UIComponent, m_way, m_playerMark, m_ghostMark)
    MARKS({"m_way", FieldMark::Required})

    void OnFrame() override;
};
