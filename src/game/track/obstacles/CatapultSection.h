#pragma once

#include <array>

#include "engine/scene/Component.h"
#include "game/track/obstacles/Obstacles.h"

class Material;
class SpringJoint;

// Charged as long as a truck stands on the first button, then released by the
// one on its arm. The longer the charge, the faster the arm swings.
class CatapultSection : public Component {
public:
    static constexpr float k_springFrequency = 4, k_chargeThreshold = 0.25f;
    static constexpr float k_needleStartAngle = 30, k_needleThresholdAngle = -10, k_needleMaxAngle = -216;
    static constexpr float k_thresholdSegments = 2, k_totalSegments = 12;  // of the gauge

    Ref<Object> m_catapultPlayer, m_catapultOpponent;  // the arms, each with its spring
    Ref<Object> m_buttonChargePlayer, m_buttonChargeOpponent;
    Ref<Object> m_buttonLaunchPlayer, m_buttonLaunchOpponent;
    Ref<Object> m_flapPlayer, m_flapOpponent;          // hold the truck on the arm while it swings
    Ref<Object> m_needle, m_indicator;                 // of the gauge, which shows the player's charge
    float m_chargeRate = 0.3f;                         // a second, up to 1
    float m_launchForceMin = 2, m_launchForceMax = 5;  // degrees that the arm's aim turns in a step
    float m_launchAngle = -90;
    FIELDS_AFTER(Component, m_catapultPlayer, m_catapultOpponent, m_buttonChargePlayer, m_buttonChargeOpponent,
                 m_buttonLaunchPlayer, m_buttonLaunchOpponent, m_flapPlayer, m_flapOpponent, m_needle, m_indicator,
                 m_chargeRate, m_launchForceMin, m_launchForceMax, m_launchAngle)

    // --- Of the trucks in each lane
    float m_playerForceScale = 1, m_opponentForceScale = 1;
    void SetFlapHeightPlayer(float height) { SetFlapHeight(0, height); }
    void SetFlapHeightOpponent(float height) { SetFlapHeight(1, height); }

    float ChargeOf(bool isPlayer) const { return m_lanes[isPlayer ? 0 : 1].charge; }
    // Where the arm's spring pulls its free end, in the section's frame.
    Vec2 GetSpringJointAnchor(float currentAngle, float desiredAngle, float charge, float length,
                              float forceScale) const;

    void OnWake() override;
    void OnEnable() override;
    void OnStep() override;

private:
    struct Lane {
        Ref<Body> arm;
        Ref<SpringJoint> armSpring, flapSpring;
        Ref<Object> buttonCharge, buttonLaunch;
        float flapHeight = 0;
        float charge = 0, targetAngle = 0;
    };
    void SetFlapHeight(size_t lane, float height);
    void ShowCharge(float charge) const;

    std::array<Lane, 2> m_lanes;  // player, opponent
    float m_catapultLength = 17.49f;
    PoseCache m_parts;
};
