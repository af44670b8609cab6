#pragma once

#include "engine/scene/Component.h"
#include "game/track/obstacles/Obstacles.h"

class EdgeCollider;

// A leap over a gap as wide as the stage wants, into a row of boulders that
// burst when a truck touches them.
class BoulderBashSection : public Component {
public:
    Ref<Object> m_end;  // the far side
    Ref<EdgeCollider> m_ravineDeathTrigger;
    FIELDS_AFTER(Component, m_end, m_ravineDeathTrigger)

    void SetRavineWidth(float width);

    void OnWake() override { m_parts.RememberBodies(GetObject()); }
    void OnEnable() override;

private:
    PoseCache m_parts;
};
