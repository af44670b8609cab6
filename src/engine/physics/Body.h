#pragma once

#include <optional>
#include <vector>

#include "engine/base/Maths.h"
#include "engine/scene/Component.h"

class b2Body;
class Collider;
class PhysicsWorld;

// Makes its object move as one solid piece, with all colliders on it and below
// it (up to the next Body). Forces act for one step.
//
// Four switches: the object's active flag, the component's own (SetEnabled:
// whether it is simulated at all), its kind, and each collider's.
// A body that isn't simulated follows its parent, touches nothing and keeps its
// velocity; deactivating its object also stops it.
class Body final : public Component {
public:
    // Dynamic ones obey forces, kinematic ones only their velocity, static ones stay.
    MEMBER_ENUM(Kind, Dynamic, Kinematic, Static)

    // --- Pose. The simulated one, which the drawn object may trail by up to a step.
    // Written poses, here or on the object, reach both at once.
    Vec2 Position() const;
    float Angle() const;  // degrees, never wrapped: flips add up
    void SetPosition(Vec2 position) { SetPose(position, Angle()); }
    void SetAngle(float degrees) { SetPose(Position(), degrees); }
    void SetPose(Vec2 position, float degrees);
    Vec2 PointToWorld(Vec2 point) const;
    Vec2 PointToLocal(Vec2 point) const;
    Vec2 DirectionToWorld(Vec2 direction) const;

    // --- Motion
    Vec2 Velocity() const;  // of the centre of mass
    void SetVelocity(Vec2 velocity);
    float AngularVelocity() const;  // degrees per second
    void SetAngularVelocity(float degreesPerSecond);
    void Stop();  // both at once
    Vec2 VelocityAt(Vec2 worldPoint) const;
    void AddForce(Vec2 newtons);  // through the centre of mass
    void AddForceAt(Vec2 newtons, Vec2 worldPoint);
    void AddTorque(float newtonMetres);  // counter-clockwise
    void AddImpulse(Vec2 newtonSeconds);

    // --- What it is
    Kind GetKind() const { return m_kind; }
    void SetKind(Kind kind);
    bool IsKinematic() const { return m_kind == Kind::Kinematic; }
    void SetKinematic(bool isKinematic) { SetKind(isKinematic ? Kind::Kinematic : Kind::Dynamic); }
    float Mass() const { return m_mass; }  // whatever its kind
    void SetMass(float kilograms);
    Vec2 CentreOfMass() const;  // in its own frame
    Vec2 WorldCentreOfMass() const { return PointToWorld(CentreOfMass()); }
    void SetCentreOfMass(std::optional<Vec2> centre);  // none: the middle of its colliders
    void SetGravityScale(float scale);
    float Drag() const { return m_drag; }
    void SetDrag(float drag);
    void SetAngularDrag(float drag);
    void SetContinuous(bool isContinuous);  // never passes through other moving bodies either
    void SetInterpolated(bool isInterpolated) { m_isInterpolated = isInterpolated; }
    void SetCanSleep(bool canSleep);
    void WakeUp();

    void OnWake() override;
    void OnEnable() override;
    void OnDisable() override;
    void OnDestroy() override;
    void OnMoved() override;
    void OnParentChanged() override;
    void CheckFields() const override;

private:
    friend class PhysicsWorld;
    friend class Collider;
    friend class Effector;
    friend class Joint;

    struct Pose {
        Vec2 position{0};
        float angle = 0;  // degrees
        bool operator==(const Pose&) const = default;
    };
    Pose Simulated() const;
    Pose ReadObject() const;
    void MoveTo(const Pose& pose);  // the simulated one only
    void Show(const Pose& pose);    // the object only
    void Remember();                // where the object is now
    void Weigh();                   // after anything that made the solver forget our masses
    void TakeColliders();

    Kind m_kind = Kind::Dynamic;
    float m_mass = 1;
    std::optional<Vec2> m_centreOfMass;
    std::optional<float> m_inertia;  // kg m² about the centre of mass; none: that of its colliders
    float m_drag = 0, m_angularDrag = 0;
    float m_gravityScale = 1;
    bool m_keepsAngle = false;  // never turns
    bool m_canSleep = true;     // a truck must not: a sleeper reports no new contacts
    bool m_isContinuous = false;
    bool m_isInterpolated = false;

    PhysicsWorld* m_physics = nullptr;  // from OnWake on
    b2Body* m_body = nullptr;
    std::vector<Collider*> m_colliders;
    Vec2 m_velocityBefore{0};  // the last step
    Pose m_poseBefore;
    Pose m_shown;            // the object's, as last written or seen
    Vec3 m_shownLocally{0};  // its own part of that, to tell its moves from its parent's
    Quat m_turnedLocally{1, 0, 0, 0};
    float m_depth = 0;            // z
    Quat m_tilt{1, 0, 0, 0};      // what its rotation has beside the angle
    bool m_isShownStale = false;  // a parent's new pose dragged the object along

public:
    FIELDS_AFTER(Component, m_kind, m_mass, m_centreOfMass, m_inertia, m_drag, m_angularDrag, m_gravityScale,
                 m_keepsAngle, m_canSleep, m_isContinuous, m_isInterpolated)
};
