#pragma once

#include "engine/base/Maths.h"
#include "engine/scene/Component.h"

// Turns its object about its own axes, also while the game is paused.
class SimpleRotate : public Component {
public:
    Vec3 m_speed{0, 100, 0};  // degrees a second of real time
    FIELDS_AFTER(Component, m_speed)
    void OnFrame() override;
};
