#pragma once

#include <string>
#include <vector>

#include "engine/scene/Component.h"
#include "game/track/LevelSection.h"

class Body;
class Collider;
class CollisionDetector;
class HingeJoint;
class SpringJoint;

// The drawbridge of one lane: a deck on a hinge, pulled by a spring to a point
// that travels up and down. Enough weight tears the spring, and the deck hangs.
class DrawBridgeSection : public Component {
public:
    using Length = DrawBridgeLength;
    static constexpr int k_stepOrder = -50;  // reads the preventer's contacts before they clear
    static constexpr float m_shortLength = 10, m_mediumLength = 17.5f, m_longLength = 25;  // metres of deck
    MEMBER_ENUM(BridgeState, Closed, Opening, Open, Closing)

    struct TruckModifier {
        std::string m_truckName;
        float m_breakForceScale = 1;
        FIELDS(m_truckName, m_breakForceScale)
    };

    // --- Set by the stage
    Length m_length = Length::Short;
    float m_openingTime = 1, m_openTime = 1, m_closingTime = 1, m_closedTime = 1;  // seconds
    float m_openAngle = 90;
    float m_triggerDistance = -10;
    bool m_hingeFromRight = false, m_startOpen = false;
    bool m_waitForTrigger = false;  // its clock starts when a truck comes near
    bool m_instantRotate = false;   // starts moving at once instead of resting first
    float m_breakForce = 100;

    Ref<Collider> m_penetrationPreventer;  // keeps trucks out of a steep deck until it was touched
    std::vector<TruckModifier> m_truckModifiers;
    Ref<Object> m_shortGroup, m_mediumGroup, m_longGroup;
    Ref<Object> m_shortMesh, m_mediumMesh, m_longMesh;
    std::vector<Ref<Object>> m_grounds;  // what lies below a deck of each length; both lanes may name the same
    FIELDS_AFTER(Component, m_length, m_openingTime, m_openTime, m_closingTime, m_closedTime, m_openAngle,
                 m_triggerDistance, m_hingeFromRight, m_startOpen, m_waitForTrigger, m_instantRotate, m_breakForce,
                 m_penetrationPreventer, m_truckModifiers, m_shortGroup, m_mediumGroup, m_longGroup, m_shortMesh,
                 m_mediumMesh, m_longMesh, m_grounds)

    void InitialiseBridge();
    void UpdateTruckType(const std::string& truckName);
    BridgeState State() const { return m_state; }

    void OnWake() override;
    void OnEnable() override { InitialiseBridge(); }
    void OnStep() override;
    void OnTrigger(const Trigger& trigger) override;

private:
    void SetSpringJointAnchor(float desiredAngle, float length);
    void ActivateAndGetComponents(Object* group);
    bool IsPreventerNeeded() const { return !m_hingeFromRight && m_startOpen && m_openAngle > 85; }
    void GoTo(BridgeState state);
    void Aim(float angle);

    Ref<Body> m_rigidbody;
    Ref<HingeJoint> m_hingeJoint;
    Ref<SpringJoint> m_springJoint;
    Ref<CollisionDetector> m_penetrationPreventerDetector;
    float m_currentLength = 0;
    BridgeState m_state = BridgeState::Closed;
    float m_timer = 0, m_desiredAngle = 0;
    bool m_triggered = false;
    float m_breakForceScale = 1;
};
