#pragma once

#include "engine/base/Maths.h"
#include "engine/scene/Component.h"

// A sun: shines along its object's forward axis, everywhere alike. Up to four
// count; the strongest is shaded at each pixel and casts the projected shadow.
class Light : public Component {
public:
    Colour m_colour;
    float m_intensity = 1;

    void OnEnable() override;
    void OnDisable() override;

    FIELDS_AFTER(Component, m_colour, m_intensity)
};

// The air of a stage: light from above and below, the sky's two colours, and
// haze towards the horizon's. The last one enabled counts.
class Air : public Component {
public:
    Colour m_above{0.738f, 0.784f, 0.918f, 1};  // on faces that look up
    Colour m_below{0.627f, 0.494f, 0.533f, 1};
    Colour m_sky{0.075f, 0.565f, 0.941f, 1};  // overhead
    Colour m_horizon{0.769f, 0.941f, 1, 1};
    Vec2 m_haze{60, 700};  // metres: begins here, and hides all there

    void OnEnable() override;
    void OnDisable() override;

    FIELDS_AFTER(Component, m_above, m_below, m_sky, m_horizon, m_haze)
};
