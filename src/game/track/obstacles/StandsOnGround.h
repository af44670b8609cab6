#pragma once

#include "engine/scene/Component.h"

// Puts its object on the ground of the stage wherever it is moved: a sign well before
// its obstacle, whose template can't know how high the road lies there. In a gap it
// ends up below, out of sight.
class StandsOnGround : public Component {
public:
    void OnEnable() override { Stand(); }
    void OnMoved() override { Stand(); }

private:
    void Stand();
};
