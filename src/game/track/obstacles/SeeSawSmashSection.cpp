/*
 * Runs the lift gate and the tipping arm, for both lanes alike. Enabling puts the parts back,
 * shuts the gates and stops the arm timers; each step then checks the gates' height and the
 * buttons. PlaceToWait reads the same parts to say where a truck in the player's lane should stop.
 */
#include "game/track/obstacles/SeeSawSmashSection.h"

#include "engine/physics/Joint.h"
#include "engine/scene/World.h"

COMPONENT(SeeSawSmashSection)

namespace {
constexpr float k_gateOpensBelow = -24;  // metres: where the lift arrives
constexpr float k_gateAngle = 98;
}  // namespace

void SeeSawSmashSection::OnEnable() {
    m_parts.Restore();
    m_armPlayerTimer = m_armOpponentTimer = -1;
    for (const Ref<HingeJoint>& flap : {m_flapPlayer, m_flapOpponent}) {
        // An upper limit of 0 shuts the flap again, after an earlier run may have opened it.
        if (flap) flap->SetLimits(flap->LowerAngle(), 0);
    }
}

void SeeSawSmashSection::OnStep() {
    OpenAtBottom(m_flapPlayer.Get());
    OpenAtBottom(m_flapOpponent.Get());
    TurnArm(m_buttonPlayer.Get(), m_armPlayer.Get(), m_armPlayerTimer, m_rotateForceScalePlayer);
    TurnArm(m_buttonOpponent.Get(), m_armOpponent.Get(), m_armOpponentTimer, m_rotateForceScaleOpponent);
}

std::optional<float> SeeSawSmashSection::PlaceToWait(Vec2 truck) const {
    constexpr float k_lift = 6.5f, k_gate = 14, k_button = 49, k_arm = 54;  // x
    constexpr float k_bottom = -23;                                         // y of a truck there
    constexpr float k_open = 80, k_ramp = 28;                               // degrees
    const bool isGateOpen = m_flapPlayer->Find<Body>()->Angle() > k_open;
    // At x 10 and y -10 the answer is 6.5; at y -23.5 with the gate at 85 degrees the truck may go
    // on to the button.
    if (truck.x < k_gate && (truck.y > k_bottom || !isGateOpen)) return k_lift;
    if (truck.x < k_arm && m_armPlayer->Angle() < k_ramp) return k_button;
    return {};
}

void SeeSawSmashSection::OpenAtBottom(HingeJoint* flap) {
    if (!flap || flap->GetObject().LocalPosition().y >= k_gateOpensBelow) return;
    // Only widens the limit; nothing here pushes the flap.
    flap->SetLimits(flap->LowerAngle(), k_gateAngle);
}

void SeeSawSmashSection::TurnArm(const Object* button, Body* arm, float& timer, float scale) {
    if (!button || !arm) return;
    // Set anew in each step while pressed, so the full delay counts from the release.
    if (IsPressed(button)) timer = m_rotateDelay;
    if (timer > 0) arm->AddTorque(m_rotateForce * scale);
    timer -= static_cast<float>(World::k_step);
}
