#pragma once

#include "engine/scene/Component.h"
#include "game/track/obstacles/Obstacles.h"

// A lift that sinks under a truck; this puts it back up.
class PowerPulleySection : public Component {
public:
    void OnWake() override { m_parts.RememberBodies(GetObject()); }
    void OnEnable() override { m_parts.Restore(); }

private:
    PoseCache m_parts;
};
