#pragma once

#include <array>
#include <optional>

#include "engine/scene/Component.h"
#include "game/track/obstacles/Obstacles.h"

class HingeJoint;

// A lift with a gate that opens at the bottom, then a button that tips a heavy
// arm into a ramp.
class SeeSawSmashSection : public Component {
public:
    static constexpr float m_rotateForce = 1500;  // N m on the arm
    static constexpr float m_rotateDelay = 2;     // seconds that it goes on after the button

    Ref<HingeJoint> m_flapPlayer;
    Ref<Object> m_buttonPlayer;
    Ref<Body> m_armPlayer;
    Ref<HingeJoint> m_flapOpponent;
    Ref<Object> m_buttonOpponent;
    Ref<Body> m_armOpponent;
    FIELDS_AFTER(Component, m_flapPlayer, m_buttonPlayer, m_armPlayer, m_flapOpponent, m_buttonOpponent, m_armOpponent)

    // Of the trucks in each lane.
    float m_rotateForceScalePlayer = 1, m_rotateForceScaleOpponent = 1;

    // Where a truck in the player's lane should stop now, on the lift and then on the button; none while the
    // way is free. Both in metres from the section's start.
    std::optional<float> PlaceToWait(Vec2 truck) const;

    void OnWake() override { m_parts.RememberBodies(GetObject()); }
    void OnEnable() override;
    void OnStep() override;

private:
    static void OpenAtBottom(HingeJoint* flap);
    static void TurnArm(const Object* button, Body* arm, float& timer, float scale);

    PoseCache m_parts;
    float m_armPlayerTimer = -1, m_armOpponentTimer = -1;
};
