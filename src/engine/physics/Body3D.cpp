/*
 * Moves a floating object by its own arithmetic, not through the 2D solver, and takes only the
 * gravity from Physics. AddForceAt gathers a force and a torque during the step; OnStep turns them
 * into velocity and spin, clears them and writes a single new pose to the object.
 */
#include "engine/physics/Body3D.h"

#include <cmath>
#include <glm/geometric.hpp>
#include <glm/gtc/quaternion.hpp>

#include "engine/physics/Physics.h"
#include "engine/scene/World.h"

COMPONENT(Body3D)

namespace {
bool IsFinite(Vec3 v) { return std::isfinite(v.x + v.y + v.z); }
}  // namespace

void Body3D::SetVelocity(Vec3 velocity) {
    if (IsFinite(velocity)) m_velocity = velocity;
}
void Body3D::SetAngularVelocity(Vec3 degreesPerSecond) {
    if (IsFinite(degreesPerSecond)) m_spin = degreesPerSecond;
}

void Body3D::AddForceAt(Vec3 newtons, Vec3 worldPoint) {
    if (!IsFinite(newtons) || !IsFinite(worldPoint)) return;
    m_force += newtons;
    // Lever arm cross force: 10 N upwards, applied 2 m to the right of the centre, add 20 Nm about
    // z.
    m_torque += glm::cross(worldPoint - GetObject().PointToWorld(m_centreOfMass), newtons);
}

void Body3D::OnStep() {
    constexpr float step = static_cast<float>(World::k_step);
    const Vec2 gravity = GetWorld().Service<Physics>().Gravity();
    const float inertia = 0.4f * m_mass * m_radius * m_radius;
    m_velocity += step / m_mass * m_force;
    if (m_hasGravity) m_velocity += step * Vec3(gravity, 0);
    m_velocity /= 1 + m_drag * step;
    m_spin += step * k_degrees / inertia * m_torque;
    m_spin /= 1 + m_angularDrag * step;
    m_force = m_torque = Vec3(0);

    Object& object = GetObject();
    const Quat rotation = object.Rotation();
    const Vec3 centre = object.PointToWorld(m_centreOfMass) + step * m_velocity;
    // From the centre of mass to the object's origin, read before the pose changes; turning it
    // swings the origin round the centre.
    const Vec3 arm = object.Position() - object.PointToWorld(m_centreOfMass);
    Quat turn(1, 0, 0, 0);
    // A zero spin has no axis to normalise.
    if (const float angle = glm::length(m_spin) * k_radians * step; angle > 0)
        turn = glm::angleAxis(angle, glm::normalize(m_spin));
    object.SetPose(centre + Rotate(turn, arm), glm::normalize(turn * rotation));
}

void Body3D::CheckFields() const {
    if (!(m_mass > 0) || !std::isfinite(m_mass)) throw TypeError("needs a mass above 0");
    if (!(m_radius > 0) || !std::isfinite(m_radius)) throw TypeError("needs a radius above 0");
    if (!(m_drag >= 0) || !(m_angularDrag >= 0)) throw TypeError("can't have a drag below 0");
    if (!IsFinite(m_centreOfMass)) throw TypeError("has a centre of mass that is no number");
}
