#pragma once

#include "engine/base/Maths.h"
#include "engine/scene/Component.h"

// Puts its object on the ground of the stage wherever it is moved: a sign well before
// its obstacle, whose template can't know how high the road lies there. In a gap it
// ends up below, out of sight. It steps aside for the gate and the boards of start and checkpoints.
class StandsOnGround : public Component {
public:
    void OnWake() override;
    void OnEnable() override { Stand(); }
    void OnMoved() override { Stand(); }

private:
    void Stand();

    Vec3 m_place{0};  // in its obstacle
};
