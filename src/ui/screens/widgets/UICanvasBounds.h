#pragma once

#include <array>

#include "engine/base/Rect.h"
#include "engine/ui/UIComponent.h"

class UILayout;

// Keeps an element at the side of a very long screen out of its notch and round
// corners; on other screens it does nothing. A row gets more room at its ends,
// anything else is anchored further in.
//
//   <use part="pedal" at="br -31 25 142 206" class="UICanvasBounds"/>
class UICanvasBounds : public UIComponent {
public:
    void OnWake() override;
    void OnFrame() override;

    // Whether its own distance from the edges comes on top.
    bool m_useOriginalOffsetMin = false, m_useOriginalOffsetMax = false;
    FIELDS_AFTER(UIComponent, m_useOriginalOffsetMin, m_useOriginalOffsetMax)

private:
    void Apply();
    Vec2 FindInsets() const;  // left and right, as parts of the screen

    Ref<UILayout> m_row;
    std::array<int, 4> m_padding{};  // of the row, as the file says; so are the next three
    Vec2 m_anchorMin{0}, m_anchorMax{1};
    float m_offsetMin = 0, m_offsetMax = 0;
    Vec2 m_insets{0};
};
