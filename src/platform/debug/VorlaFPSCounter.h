// Nothing in the game uses this yet: for measuring on a device without the developers' panel.
#pragma once

#include "engine/scene/Component.h"

// Shows the frames a second in a corner of the screen, wherever an object has it: up to 60, as more are never
// wanted. Unlike Diagnostics it needs neither the developers' panel nor a camera.
class VorlaFPSCounter : public Component {
public:
    MEMBER_ENUM(CornerAnchor, TopLeft, TopRight, BottomLeft, BottomRight)

    CornerAnchor m_anchor = CornerAnchor::TopRight;
    float m_timeWindow = 1;  // s, of which each value is the mean
    float m_startTime = 3;   // s since the game began; the first frames say nothing
    bool m_background = false;
    float m_scale = 1;
    FIELDS_AFTER(Component, m_anchor, m_timeWindow, m_startTime, m_background, m_scale)

    void OnStart() override;

private:
    void Draw();
    void Count(float now);

    std::string m_fps;
    float m_nextUpdate = 0, m_fpsCounter = 0;  // the sum of m_count frames' rates
    int32_t m_count = 0;
};
