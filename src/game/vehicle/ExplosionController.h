#pragma once

#include "engine/scene/Component.h"
#include "engine/scene/Layers.h"

class Collider;
class PointEffector;

// Lets the PointEffector on its object push for a moment, within the trigger beside it.
class ExplosionController : public Component {
public:
    void TriggerExplosionForce(LayerMask mask, float duration);  // whom it pushes, and for how many seconds

    void OnWake() override;
    void OnStep() override;

private:
    void SetPushing(bool isPushing);

    Ref<PointEffector> m_pointEffector;
    Ref<Collider> m_collider;
    float m_timer = -1;  // s left
};
