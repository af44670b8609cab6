// Nothing in the game uses this yet: what floats, see game/vehicle/Buoyancy.h, stands on it.
#pragma once

#include "engine/base/Maths.h"
#include "engine/scene/Component.h"

// Scenery that floats and sways in all three dimensions. It obeys forces and
// gravity but touches nothing, and its pose is simply that of its object.
class Body3D final : public Component {
public:
    static constexpr int k_stepOrder = 1000;  // moves after everybody has pushed

    float m_mass = 1;
    float m_radius = 1;  // metres; it turns as hard as a ball of that size
    float m_drag = 0, m_angularDrag = 0.05f;
    bool m_hasGravity = true;
    Vec3 m_centreOfMass{0};  // in its own frame
    FIELDS_AFTER(Component, m_mass, m_radius, m_drag, m_angularDrag, m_hasGravity, m_centreOfMass)

    Vec3 Velocity() const { return m_velocity; }  // of the centre of mass
    void SetVelocity(Vec3 velocity);
    Vec3 AngularVelocity() const { return m_spin; }  // degrees per second about each world axis
    void SetAngularVelocity(Vec3 degreesPerSecond);
    void AddForceAt(Vec3 newtons, Vec3 worldPoint);  // for one step

    void OnStep() override;
    void CheckFields() const override;

private:
    Vec3 m_velocity{0}, m_spin{0};
    Vec3 m_force{0}, m_torque{0};
};
