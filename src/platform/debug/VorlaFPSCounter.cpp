/*
 * Draws a frame-rate label in a corner of the screen. OnStart hands Draw to the DebugGui service,
 * and each Draw after m_startTime first calls Count, which gathers frame rates and renews the text
 * once a window has passed. Nothing is counted or shown before that time.
 */
#include "platform/debug/VorlaFPSCounter.h"

#include <algorithm>
#include <cmath>

#include "engine/scene/World.h"
#include "engine/ui/DebugGui.h"

COMPONENT(VorlaFPSCounter)

void VorlaFPSCounter::OnStart() {
    GetWorld().Service<DebugGui>().OnDraw(*this, [this] { Draw(); });
}

void VorlaFPSCounter::Count(float now) {
    const auto frame = static_cast<float>(GetWorld().Time().realDelta);
    // The frame that closes a window is itself left out. The value is the mean of the rates, not
    // frames over time: rates of 60 and 20 give about 40.
    if (now > m_nextUpdate && m_count > 0) {
        const float mean = m_fpsCounter / static_cast<float>(m_count);
        m_fps = std::to_string(static_cast<int>(std::ceil(std::clamp(mean, 0.0f, 60.0f))));
        m_nextUpdate = now + m_timeWindow;
        m_fpsCounter = 0;
        m_count = 0;
    } else if (frame > 0) {
        m_fpsCounter += 1 / frame;
        ++m_count;
    }
}

void VorlaFPSCounter::Draw() {
    constexpr float k_fadeIn = 0.5f;  // s
    const auto now = static_cast<float>(GetWorld().Time().real);
    if (now <= m_startTime) return;
    Count(now);

    auto& gui = GetWorld().Service<DebugGui>();
    const Vec2 screen = gui.Size();
    // Sizes follow the shorter side: at 1920 by 1080 and scale 1 the box is about 230 by 81 and
    // the font 51.
    const float unit = m_scale * std::min(screen.x, screen.y), margin = unit * 0.013f;
    Rect box{margin, margin, unit * 0.213f, unit * 0.075f};
    const bool isLeft = m_anchor == CornerAnchor::TopLeft || m_anchor == CornerAnchor::BottomLeft;
    const bool isTop = m_anchor == CornerAnchor::TopLeft || m_anchor == CornerAnchor::TopRight;
    if (!isLeft) box.x = screen.x - box.width - margin;
    if (!isTop) box.y = screen.y - box.height - margin;

    const float opacity = std::clamp((now - m_startTime) / k_fadeIn, 0.0f, 1.0f);
    const Colour dark{0, 0, 0, 0.75f * opacity}, light{1, 1, 1, opacity}, none{0, 0, 0, 0};
    gui.LabelAt(box, "FPS: " + m_fps, std::nearbyint(unit * 0.046875f),
                m_background ? DebugStyle{light, dark} : DebugStyle{dark, none});
}
