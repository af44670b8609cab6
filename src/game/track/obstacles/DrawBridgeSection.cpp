/*
 * Runs a deck through closed, opening, open and closing by moving the point its spring pulls
 * towards. InitialiseBridge picks the group for the length, places the deck and its joints and
 * rewinds the clock, and it runs again whenever the component is enabled. After that OnStep checks
 * the load on the spring, advances the clock and lets the current state either aim the spring or
 * hand over to the next state. A torn spring stays off until the next InitialiseBridge, though the
 * clock and the aim carry on without it.
 */
#include "game/track/obstacles/DrawBridgeSection.h"

#include <algorithm>
#include <cmath>

#include "engine/physics/Collider.h"
#include "engine/physics/Joint.h"
#include "engine/physics/Physics.h"
#include "engine/scene/World.h"
#include "game/track/obstacles/Obstacles.h"
#include "game/vehicle/CollisionDetector.h"

COMPONENT(DrawBridgeSection)

namespace {
constexpr float k_lowestAngle = -5;  // a deck hinged on the left never tips further down

// The slope is 0 at both ends, so the spring's target starts and stops softly: 0.25 gives 0.0625 *
// 2.5, about 0.16, and 0.5 gives 0.5.
float SmoothStep(float t) {
    t = std::clamp(t, 0.0f, 1.0f);
    return t * t * (3 - 2 * t);
}
}  // namespace

void DrawBridgeSection::OnWake() {
    if (!m_penetrationPreventer) return;
    m_penetrationPreventerDetector = &m_penetrationPreventer->GetObject().Add<CollisionDetector>();
    m_penetrationPreventer->SetEnabled(IsPreventerNeeded());
}

void DrawBridgeSection::ActivateAndGetComponents(Object* group) {
    if (!group) return;
    group->SetActive(true);
    HingeJoint* hinge = group->FindInChildren<HingeJoint>();
    if (!hinge) return;
    m_hingeJoint = hinge;
    // Spring and body are looked up from the hinge, so that all three belong to the same deck.
    if (SpringJoint* spring = hinge->Find<SpringJoint>()) m_springJoint = spring;
    if (Body* body = hinge->Find<Body>()) m_rigidbody = body;
}

void DrawBridgeSection::InitialiseBridge() {
    for (const Ref<Object>& group : {m_shortGroup, m_mediumGroup, m_longGroup}) {
        if (group) group->SetActive(false);
    }
    const auto choose = [&](const Ref<Object>& group, const Ref<Object>& mesh, float length) {
        ActivateAndGetComponents(group.Get());
        m_currentLength = length;
        if (!mesh) return;
        // For a hinge on the right the mesh is mirrored about x 0, and the shift brings it back
        // over the deck: at 17.5 metres, a point at x 5 goes to -5 and then to 12.5.
        mesh->SetLocalPosition({m_hingeFromRight ? length : 0, 0, 0});
        mesh->SetLocalScale({m_hingeFromRight ? -1 : 1, 1, 1});
    };
    switch (m_length) {
        case Length::Short: choose(m_shortGroup, m_shortMesh, m_shortLength); break;
        case Length::Medium: choose(m_mediumGroup, m_mediumMesh, m_mediumLength); break;
        case Length::Long: choose(m_longGroup, m_longMesh, m_longLength); break;
    }
    // The list must follow the order of Length, and its entries are used unchecked.
    for (size_t i = 0; i < m_grounds.size(); ++i) m_grounds[i]->SetActive(i == static_cast<size_t>(m_length));
    m_timer = 0;
    m_triggered = false;
    m_desiredAngle = m_startOpen ? m_openAngle : 0;
    if (m_startOpen)
        m_state = m_instantRotate ? BridgeState::Closing : BridgeState::Open;
    else
        m_state = m_instantRotate ? BridgeState::Opening : BridgeState::Closed;
    if (!m_hingeJoint || !m_springJoint || !m_rigidbody) return;

    // Its origin is the end at x 0, wherever the hinge is.
    const float length = m_currentLength;
    Object& deck = m_rigidbody->GetObject();
    const float angle = m_desiredAngle * k_radians;
    // Turning the deck about its origin would carry a right-hand hinge away, so the origin moves
    // instead. With 10 metres open at 90 degrees it goes to (10, 10), and the turn by -90 puts the
    // right end back at (10, 0).
    const bool isAway = m_hingeFromRight && m_startOpen;
    deck.SetLocalPosition(isAway ? Vec3(length - length * std::cos(angle), length * std::sin(angle), 0) : Vec3(0));
    deck.SetLocalAngles({0, 0, m_hingeFromRight ? -m_desiredAngle : m_desiredAngle});
    m_rigidbody->Stop();

    const Vec2 left(0, 0), right(length, 0);
    m_hingeJoint->SetAnchor(m_hingeFromRight ? right : left);
    m_hingeJoint->SetConnectedAnchor(m_hingeFromRight ? right : left);
    m_springJoint->SetAnchor(m_hingeFromRight ? left : right);
    SetSpringJointAnchor(m_desiredAngle, length);
    m_springJoint->SetEnabled(true);
    if (m_penetrationPreventer) m_penetrationPreventer->SetEnabled(IsPreventerNeeded());
}

void DrawBridgeSection::SetSpringJointAnchor(float desiredAngle, float length) {
    if (!m_springJoint) return;
    const float x = length * std::cos(desiredAngle * k_radians), y = length * std::sin(desiredAngle * k_radians);
    // This is where the deck's free end belongs at that angle. For 10 metres at 90 degrees it is
    // (0, 10) with the hinge on the left and (10, 10) with it on the right.
    m_springJoint->SetConnectedAnchor({m_hingeFromRight ? length - x : x, y});
}

void DrawBridgeSection::UpdateTruckType(const std::string& truckName) {
    // A truck without an entry gets 1, not the scale of the truck before it; of several entries
    // with one name the last counts.
    m_breakForceScale = 1;
    for (const TruckModifier& modifier : m_truckModifiers) {
        if (modifier.m_truckName == truckName) m_breakForceScale = modifier.m_breakForceScale;
    }
}

void DrawBridgeSection::OnStep() {
    if (!m_hingeJoint || !m_springJoint) return;
    const Vec2 force = m_springJoint->ReactionForce();
    if (glm::dot(force, force) > m_breakForce * m_breakForce * m_breakForceScale) m_springJoint->SetEnabled(false);

    // While it waits for a truck the clock stands still, which holds the bridge in its first
    // state.
    if (!m_waitForTrigger || m_triggered) m_timer += static_cast<float>(World::k_step);
    switch (m_state) {
        case BridgeState::Closed:
            if (m_timer >= m_closedTime)
                GoTo(BridgeState::Opening);
            else
                Aim(0);
            break;
        case BridgeState::Opening:
            // Checking the time first means that a duration of 0 moves on and is never divided by.
            if (m_timer >= m_openingTime)
                GoTo(BridgeState::Open);
            else
                Aim(SmoothStep(m_timer / m_openingTime) * m_openAngle);
            break;
        case BridgeState::Open:
            if (m_timer >= m_openTime)
                GoTo(BridgeState::Closing);
            else
                Aim(m_openAngle);
            break;
        case BridgeState::Closing:
            if (m_timer >= m_closingTime)
                GoTo(BridgeState::Closed);
            else
                Aim((1 - SmoothStep(m_timer / m_closingTime)) * m_openAngle);
            break;
    }

    if (!m_hingeFromRight && m_rigidbody && m_rigidbody->Angle() < k_lowestAngle) {
        m_rigidbody->SetAngle(0);
        m_rigidbody->Stop();
    }
    // The detector exists only if there was a preventer at wake. One touch switches the preventer
    // off until InitialiseBridge decides again.
    if (m_penetrationPreventerDetector && m_penetrationPreventerDetector->HasContact()) {
        m_penetrationPreventer->SetEnabled(false);
    }
}

void DrawBridgeSection::GoTo(BridgeState state) {
    m_state = state;
    m_timer = 0;
}

void DrawBridgeSection::Aim(float angle) {
    m_desiredAngle = angle;
    SetSpringJointAnchor(angle, m_currentLength);
}

void DrawBridgeSection::OnTrigger(const Trigger& trigger) {
    if (IsTruck(trigger.other)) m_triggered = true;
}
