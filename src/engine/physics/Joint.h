#pragma once

#include <optional>

#include "engine/physics/Body.h"

class b2Joint;
struct b2JointDef;

// Ties the Body on its object to a second one. SetEnabled(false) lets go;
// enabling ties again at the same anchors, wherever the bodies are by then.
// Without a connected body it does nothing until it gets one; what hangs on
// the scenery connects to a static Body.
class Joint : public Component {
public:
    Body* Connected() const { return m_connected.Get(); }
    void SetConnected(Body* body);
    Vec2 Anchor() const { return m_anchor; }  // in the own body's frame
    void SetAnchor(Vec2 anchor);
    Vec2 ConnectedAnchor() const;          // in the connected body's frame
    void SetConnectedAnchor(Vec2 anchor);  // both may move every step

    // Newtons over the last step; 0 for a joint that was just enabled.
    Vec2 ReactionForce() const;

    void OnEnable() override;
    void OnDisable() override;
    void CheckFields() const override;

protected:
    virtual b2Joint* Make(Body& own, Body& connected) = 0;
    virtual void Update(Body& own, Body& connected) = 0;  // before each step: fields into the solver's joint
    virtual Vec2 DefaultConnectedAnchor(Body& own, Body& connected) const;
    b2Joint* AddToSolver(b2JointDef& def);
    b2Body& Inside(Body& body) const { return *body.m_body; }
    b2Joint* m_joint = nullptr;

private:
    friend class PhysicsWorld;
    void Prepare();  // makes, updates or drops the solver's joint
    void Drop();
    void Changed();

    PhysicsWorld* m_physics = nullptr;
    Ref<Body> m_connected;
    Vec2 m_anchor{0};
    std::optional<Vec2> m_connectedAnchor;  // none: where the anchor is when the joint is first enabled
    bool m_letsCollide = false;             // the two bodies still push each other

public:
    FIELDS_AFTER(Component, m_connected, m_anchor, m_connectedAnchor, m_letsCollide)
};

struct JointMotor {
    float m_speed = 0;  // degrees per second
    float m_maxTorque = 0;
    FIELDS(m_speed, m_maxTorque)
};

// Sits on the shell; the connected body is the wheel, held at its centre
// unless the connected anchor says otherwise.
class WheelJoint final : public Joint {
public:
    struct Suspension {
        float m_frequency = 2;  // Hz of the shell's whole mass on this one wheel
        float m_dampingRatio = 0.7f;
        float m_angle = 90;  // the way it springs, in the shell's frame: 90 is up
        FIELDS(m_frequency, m_dampingRatio, m_angle)
    };
    const Suspension& GetSuspension() const { return m_suspension; }
    void SetSuspension(const Suspension& suspension);

    // A negative speed drives to +x. Torque has the game's own unit: pi / 180 N m.
    void SetMotor(const JointMotor& motor);
    void SetMotorOn(bool isOn) { m_isMotorOn = isOn; }

    float Translation() const;  // metres; positive: the wheel is pushed up into the shell
    void CheckFields() const override;

private:
    b2Joint* Make(Body& own, Body& connected) override;
    void Update(Body& own, Body& connected) override;
    Vec2 DefaultConnectedAnchor(Body&, Body&) const override { return {0, 0}; }

    Suspension m_suspension;
    JointMotor m_motor;
    bool m_isMotorOn = false;

public:
    FIELDS_AFTER(Joint, m_suspension, m_motor, m_isMotorOn)
};

// Angles are own - connected, in degrees.
class HingeJoint final : public Joint {
public:
    float Angle() const;
    float LowerAngle() const { return m_lowerAngle; }
    float UpperAngle() const { return m_upperAngle; }
    void SetLimits(float lower, float upper);  // and turns them on
    void SetMotor(const JointMotor& motor);    // N m
    void SetMotorOn(bool isOn) { m_isMotorOn = isOn; }
    void CheckFields() const override;

private:
    b2Joint* Make(Body& own, Body& connected) override;
    void Update(Body& own, Body& connected) override;

    bool m_hasLimits = false;
    float m_lowerAngle = 0, m_upperAngle = 0;
    JointMotor m_motor;
    bool m_isMotorOn = false;

public:
    FIELDS_AFTER(Joint, m_hasLimits, m_lowerAngle, m_upperAngle, m_motor, m_isMotorOn)
};

// Pulls the two anchors to a distance from each other.
class SpringJoint final : public Joint {
public:
    void SetFrequency(float hertz);
    void SetDampingRatio(float ratio);
    void CheckFields() const override;

private:
    b2Joint* Make(Body& own, Body& connected) override;
    void Update(Body& own, Body& connected) override;

    float m_frequency = 1;
    float m_dampingRatio = 0;
    float m_distance = 0;

public:
    FIELDS_AFTER(Joint, m_frequency, m_dampingRatio, m_distance)
};

// The own body slides along a line of the connected one and can't turn against it.
class SliderJoint final : public Joint {
public:
    float Translation() const;
    void CheckFields() const override;

private:
    b2Joint* Make(Body& own, Body& connected) override;
    void Update(Body& own, Body& connected) override;

    float m_angle = 0;  // of the line, in the connected body's frame: 90 is up
    bool m_hasLimits = false;
    float m_lowerTranslation = 0, m_upperTranslation = 0;

public:
    FIELDS_AFTER(Joint, m_angle, m_hasLimits, m_lowerTranslation, m_upperTranslation)
};
