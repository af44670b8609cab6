#pragma once

#include "engine/scene/Component.h"

class AudioSource;
class Body;
class Collider;
class HingeJoint;
class Renderer;

// One plank of a rope bridge, tied to the next by its hinge. The level lays them out.
class RopeBridgeSection : public Component {
public:
    static constexpr float k_impactThreshold = 5;  // squared m/s from which a truck is heard

    // Newtons at which the hinge tears. 2, the usual default, snaps under its own weight.
    float m_breakForce = 2;
    FIELDS_AFTER(Component, m_breakForce)

    // Its own parts.
    Ref<Body> m_rigidbody;
    Ref<Collider> m_collider;
    Ref<HingeJoint> m_hingeJoint;
    Ref<Renderer> m_renderer;
    Ref<AudioSource> m_audioSource;
    bool IsBroken() const { return m_broken; }

    void OnWake() override;
    void OnEnable() override;
    void OnStep() override;
    void OnContact(const Contact& contact) override;

private:
    bool m_broken = false, m_firstFrame = true;
    bool m_isTouched = false, m_wasTouched = false;  // by a truck, in this step and the one before
};
