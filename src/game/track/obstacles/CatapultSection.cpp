/*
 * Runs a catapult in each of two lanes by moving the point to which the arm's spring is tied.
 * Every step adds charge while the first button is pressed, shows the launch button once there is
 * enough, and lets a press on it set the arm's target angle. The spring's anchor then leads the
 * arm towards that target, faster for a higher charge. OnEnable puts bodies, charges and springs
 * back for another run.
 */
#include "game/track/obstacles/CatapultSection.h"

#include <algorithm>
#include <cmath>

#include "engine/physics/Joint.h"
#include "engine/render/Renderer.h"
#include "engine/scene/World.h"

COMPONENT(CatapultSection)

namespace {
constexpr float k_restingEnd = 7.5f;  // x of the arm's free end when it lies, in the section's frame
}

void CatapultSection::OnWake() {
    // Taken before anything moves, for these are the poses that OnEnable restores.
    m_parts.RememberBodies(GetObject(), Inactive::Include);
    const auto take = [](const Ref<Object>& arm, const Ref<Object>& charge, const Ref<Object>& launch,
                         const Ref<Object>& flap, Lane& lane) {
        lane.buttonCharge = charge;
        lane.buttonLaunch = launch;
        if (flap) lane.flapSpring = flap->Find<SpringJoint>();
        if (!arm) return;
        lane.arm = arm->Find<Body>();
        lane.armSpring = arm->Find<SpringJoint>();
        if (lane.armSpring) lane.armSpring->SetFrequency(k_springFrequency);
    };
    take(m_catapultPlayer, m_buttonChargePlayer, m_buttonLaunchPlayer, m_flapPlayer, m_lanes[0]);
    take(m_catapultOpponent, m_buttonChargeOpponent, m_buttonLaunchOpponent, m_flapOpponent, m_lanes[1]);
    // Both lanes use this length, measured on the player's arm; without that spring the default
    // stands.
    if (m_lanes[0].armSpring) m_catapultLength = std::abs(m_lanes[0].armSpring->Anchor().x);
}

void CatapultSection::OnEnable() {
    m_parts.Restore();
    for (Lane& lane : m_lanes) {
        lane.charge = lane.targetAngle = 0;
        if (lane.armSpring) {
            // The same point that GetSpringJointAnchor gives for an angle of 0, so the arm starts
            // at rest.
            lane.armSpring->SetConnectedAnchor({k_restingEnd, 0});
            lane.armSpring->SetEnabled(true);
        }
        if (lane.flapSpring) lane.flapSpring->SetEnabled(false);
    }
}

void CatapultSection::OnStep() {
    for (Lane& lane : m_lanes) {
        if (!IsPressed(lane.buttonCharge.Get())) continue;
        // Charge stays when the truck leaves the button. At 0.3 a second it passes the threshold
        // of 0.25 after about 0.83 seconds and is full after about 3.3.
        lane.charge = std::clamp(lane.charge + static_cast<float>(World::k_step) * m_chargeRate, 0.0f, 1.0f);
    }
    ShowCharge(m_lanes[0].charge);

    for (size_t i = 0; i < m_lanes.size(); ++i) {
        Lane& lane = m_lanes[i];
        const bool isArmed = lane.charge > k_chargeThreshold;
        // Comes before the press is tested, and also hides the button again after a reset, when
        // the charge is back at 0.
        if (lane.buttonLaunch) lane.buttonLaunch->SetActive(isArmed);
        if (isArmed && IsPressed(lane.buttonLaunch.Get())) {
            // Stays set until the next OnEnable, so the arm keeps swinging after the truck has
            // left the button.
            lane.targetAngle = m_launchAngle;
            if (lane.flapSpring) lane.flapSpring->SetEnabled(true);
        }
        if (!lane.arm || !lane.armSpring) continue;
        const float scale = i == 0 ? m_playerForceScale : m_opponentForceScale;
        lane.armSpring->SetConnectedAnchor(
            GetSpringJointAnchor(lane.arm->Angle(), lane.targetAngle, lane.charge, m_catapultLength, scale));
    }
}

// The aim runs ahead of the arm by so many degrees a step: that is how fast it throws.
Vec2 CatapultSection::GetSpringJointAnchor(float currentAngle, float desiredAngle, float charge, float length,
                                           float forceScale) const {
    // With forces of 2 to 5, a charge of 0.5 and a scale of 1, the step is 3.5 degrees. An arm at
    // 0 that wants -90 is thus aimed at -3.5; within one step of the target the aim is the target
    // itself.
    const float step = forceScale * std::lerp(m_launchForceMin, m_launchForceMax, std::clamp(charge, 0.0f, 1.0f));
    const float delta = std::max(std::min(desiredAngle - currentAngle, step), -step);
    const float angle = (currentAngle + delta) * k_radians;
    // A circle around a pivot at x = length + 7.5. For a length of 17.49, angle 0 gives (7.5, 0)
    // and -90 gives (24.99, 17.49); the absolute value keeps the aim above the ground for either
    // sign.
    return {length - length * std::cos(angle) + k_restingEnd, std::abs(length * std::sin(angle))};
}

void CatapultSection::SetFlapHeight(size_t lane, float height) {
    m_lanes[lane].flapHeight = height;
    SpringJoint* spring = m_lanes[lane].flapSpring.Get();
    if (spring) spring->SetConnectedAnchor({spring->ConnectedAnchor().x, height});
}

// The gauge: two segments up to the charge that arms the catapult, ten above it.
void CatapultSection::ShowCharge(float charge) const {
    // The two shares fill one after the other, so gauge and needle meet without a jump at the
    // threshold. A charge of 0.625 gives low 1 and high 0.5: 7 of 12 segments, and the needle at
    // -113 degrees.
    const float low = std::clamp(charge / k_chargeThreshold, 0.0f, 1.0f);
    const float high = std::clamp((charge - k_chargeThreshold) / (1 - k_chargeThreshold), 0.0f, 1.0f);
    if (Renderer* face = m_indicator ? m_indicator->Find<Renderer>() : nullptr) {
        static const Name k_charge("_Charge");
        face->GetMaterial().SetFloat(
            k_charge, (low * k_thresholdSegments + high * (k_totalSegments - k_thresholdSegments)) / k_totalSegments);
    }
    if (!m_needle) return;
    const float angle = charge < k_chargeThreshold ? std::lerp(k_needleStartAngle, k_needleThresholdAngle, low)
                                                   : std::lerp(k_needleThresholdAngle, k_needleMaxAngle, high);
    m_needle->SetLocalAngles({0, 0, angle});
}
