#pragma once

#include "engine/scene/Component.h"
#include "game/track/obstacles/Obstacles.h"

// Physics does all of it; this puts the planks back.
class SeeSawSection : public Component {
public:
    void OnWake() override { m_seeSaws.RememberHinges(GetObject()); }
    void OnEnable() override { m_seeSaws.Restore(); }

private:
    PoseCache m_seeSaws;
};
