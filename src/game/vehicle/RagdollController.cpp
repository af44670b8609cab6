/*
 * Turns the bones of a posed figure into jointed physics parts, and plays a random sound when one
 * of the watched parts strikes hard; a second component shows one of several poses.
 * GenerateRagdollRig measures the bones where they stand, so the figure has to be in its pose
 * before the call. SetupBodyPart and SetupHinge place colliders and joints from those points, and
 * afterwards the bones are handed to the parts, so that they follow whatever physics does. Knocks
 * come back through OnCollision, which stays silent until m_allowCollisions is set.
 */
#include "game/vehicle/RagdollController.h"

#include <cmath>
#include <glm/geometric.hpp>

#include "engine/base/Random.h"
#include "engine/physics/Body.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Joint.h"
#include "engine/scene/Layers.h"
#include "foundation/EventRouter.h"
#include "game/vehicle/CollisionDetector.h"

COMPONENT(RagdollController)
COMPONENT(CharacterIdleController)

namespace {

constexpr float k_torsoWidth = 0.28f, k_armUpperWidth = 0.16f, k_armLowerWidth = 0.12f, k_legUpperWidth = 0.19f,
                k_legLowerWidth = 0.15f, k_footWidth = 0.15f, k_headRadius = 0.15f;
constexpr float k_headSpringDamping = 0.1f, k_headSpringFrequency = 5;
constexpr float k_partMass = 0.0001f;    // kg; heavier, he would steer the truck
constexpr float k_impactSoundForce = 4;  // m/s

Vec3 Flat(Vec2 offset) { return Vec3(offset, 0); }

// The part's angle against another's, without full turns.
float RestAngle(const Object& part, const Object& parent) {
    // One correction is enough while the two angles lie less than 540 degrees apart: 350 against
    // 10 gives 340, then -20.
    float angle = part.LocalAngles().z - parent.LocalAngles().z;
    if (angle > 180) angle -= 360;
    if (angle < -180) angle += 360;
    return angle;
}

Vec2 AnchorIn(const Object& part, Vec3 world) { return Vec2(part.PointToLocal(world)); }

}  // namespace

// The new part has a body but neither shape nor pose yet; SetupBodyPart or SetupHead must follow.
Object& RagdollController::AddPart(const char* name) {
    Object& part = Object::Create(name, {.parent = &GetObject()});
    part.SetLayer(LayerNumber("Antenna Player"));
    part.Add<Body>([](Body& body) {
        body.SetMass(k_partMass);
        body.SetDrag(0.05f);
        body.SetAngularDrag(0.05f);
        body.SetInterpolated(true);
        body.SetCanSleep(false);
    });
    return part;
}

void RagdollController::GenerateRagdollRig() {
    Object& torso = AddPart("Torso");
    Object& head = AddPart("Head");
    const auto at = [](const Ref<Object>& bone) { return bone->Position(); };

    // upper and lower refer to the component's own bone fields, so the table is good only within
    // this call. A null parent stands for the part two entries earlier, on the same side.
    struct Limb {
        const char* name;
        const Ref<Object>&upper, &lower;  // its ends
        float width;
        Object* parent;
        float min, max;
        bool isHeard;
        Object* part = nullptr;
    };
    // Above the elbows and knees first: the others hang on them.
    Limb limbs[] = {
        {"ArmUpperRight", m_armUpperRight, m_armLowerRight, k_armUpperWidth, &torso, -180, 40, false},
        {"ArmUpperLeft", m_armUpperLeft, m_armLowerLeft, k_armUpperWidth, &torso, -180, 40, false},
        {"ArmLowerRight", m_armLowerRight, m_handRight, k_armLowerWidth, nullptr, -120, 5, true},
        {"ArmLowerLeft", m_armLowerLeft, m_handLeft, k_armLowerWidth, nullptr, -120, 5, true},
        {"LegUpperRight", m_legUpperRight, m_legLowerRight, k_legUpperWidth, &torso, -130, 20, false},
        {"LegUpperLeft", m_legUpperLeft, m_legLowerLeft, k_legUpperWidth, &torso, -130, 20, false},
        {"LegLowerRight", m_legLowerRight, m_footRight, k_legLowerWidth, nullptr, -5, 110, true},
        {"LegLowerLeft", m_legLowerLeft, m_footLeft, k_legLowerWidth, nullptr, -5, 110, true},
    };
    for (Limb& limb : limbs) limb.part = &AddPart(limb.name);
    Object& footRight = AddPart("FootRight");
    Object& footLeft = AddPart("FootLeft");

    // The torso is placed before whatever hangs on it, because SetupHinge reads the parent's pose
    // for the anchors and the rest angle.
    SetupBodyPart(torso, at(m_neck), at(m_torso), k_torsoWidth, nullptr, true);
    for (size_t i = 0; i < std::size(limbs); ++i) {
        const Limb& limb = limbs[i];
        // Entry 2 hangs on 0, the right upper arm, and entry 7 on 5, the left upper leg. The first
        // two entries need a parent of their own, or the index would run below zero.
        const Hinge hinge{limb.parent ? limb.parent : limbs[i - 2].part, at(limb.upper), limb.min, limb.max};
        SetupBodyPart(*limb.part, at(limb.upper), at(limb.lower), limb.width, &hinge, limb.isHeard);
    }
    const Hinge ankleRight{limbs[6].part, at(m_footRight), -85, -50},
        ankleLeft{limbs[7].part, at(m_footLeft), -85, -50};
    // The foot lies from heel to toe but turns about the ankle, so the hinge point is not one of
    // its ends.
    SetupBodyPart(footRight, GetFootHeelPosition("Right"), at(m_footRight) + Flat(m_toeOffset), k_footWidth,
                  &ankleRight, false);
    SetupBodyPart(footLeft, GetFootHeelPosition("Left"), at(m_footLeft) + Flat(m_toeOffset), k_footWidth, &ankleLeft,
                  false);
    SetupHead(head, torso);

    // The figure follows the parts. What hangs on a bone goes with it, so the outermost leave first;
    // hands and neck have no part of their own.
    m_handRight->SetParent(m_armLowerRight.Get());
    m_handLeft->SetParent(m_armLowerLeft.Get());
    m_neck->SetParent(m_torso.Get());
    m_footRight->SetParent(&footRight);
    m_footLeft->SetParent(&footLeft);
    for (const size_t i : {6, 7, 4, 5, 2, 3, 0, 1}) limbs[i].upper->SetParent(limbs[i].part);
    m_head->SetParent(&head);
    m_torso->SetParent(&torso);
}

void RagdollController::SetupBodyPart(Object& part, Vec3 a, Vec3 b, float width, const Hinge* hinge,
                                      bool needsCollisionDetector) {
    // Position and angle come before the hinge, which works from the pose the part has at that
    // moment.
    part.SetPosition(0.5f * (a + b));
    part.SetAngles({0, 0, -std::atan2(a.x - b.x, a.y - b.y) * k_degrees});  // its y axis runs from b to a
    part.Add<CapsuleCollider>([&](CapsuleCollider& capsule) {
        // One width is added to the distance, half for the round cap at each end: points 0.4 apart
        // with width 0.16 give a length of 0.56.
        capsule.SetSize({width, glm::length(Vec2(a - b)) + width});
    });
    if (hinge) SetupHinge(part, *hinge);
    if (!needsCollisionDetector) return;
    auto& detector = part.Add<CollisionDetector>([](CollisionDetector& added) { added.m_allowAllCollisions = true; });
    detector.OnCollision.Add(this, [this](CollisionDetector& from) { OnCollision(from); });
}

// The same world point is expressed in both objects' own coordinates, so the anchors coincide at
// the start and the joint does not jerk. The limits are shifted by the rest angle: at rest -20, a
// range of -120 to 5 becomes -140 to -15.
void RagdollController::SetupHinge(Object& part, const Hinge& hinge) {
    const float rest = RestAngle(part, *hinge.parent);
    part.Add<HingeJoint>([&](HingeJoint& joint) {
        joint.SetConnected(hinge.parent->Find<Body>());
        joint.SetAnchor(AnchorIn(part, hinge.at));
        joint.SetConnectedAnchor(AnchorIn(*hinge.parent, hinge.at));
        joint.SetLimits(rest + hinge.min, rest + hinge.max);
    });
}

void RagdollController::SetupHead(Object& head, Object& torso) {
    // With the torso's rotation the head's rest angle is 0, so the hinge limits below apply as
    // they stand.
    head.SetPose(m_head->Position() + Flat(m_headOffset), torso.Rotation());
    head.Add<CircleCollider>([](CircleCollider& circle) { circle.SetRadius(k_headRadius); });
    SetupHinge(head, {&torso, m_head->Position(), -50, 30});
    // The spring holds a point twice m_headOffset from the head bone, by default 0.1 across and
    // 0.2 up. Being away from the hinge, it can pull a nodding head back.
    const Vec3 held = head.Position() + Flat(m_headOffset);
    head.Add<SpringJoint>([&](SpringJoint& spring) {
        spring.SetConnected(torso.Find<Body>());
        spring.SetAnchor(AnchorIn(head, held));
        spring.SetConnectedAnchor(AnchorIn(torso, held));
        spring.SetDampingRatio(k_headSpringDamping);
        spring.SetFrequency(k_headSpringFrequency);
    });
}

// The heel lies 0.05 beyond the ankle in the direction of the shin. If knee and ankle coincide
// there is no direction, and the ankle itself is returned rather than dividing by zero; an unknown
// side gives the origin.
Vec3 RagdollController::GetFootHeelPosition(std::string_view side) const {
    if (side != "Right" && side != "Left") return Vec3(0);
    const bool isRight = side == "Right";
    const Vec3 ankle = (isRight ? m_footRight : m_footLeft)->Position();
    const Vec3 shin = ankle - (isRight ? m_legLowerRight : m_legLowerLeft)->Position();
    const float length = glm::length(shin);
    return length > 0.00001f ? ankle + shin * (0.05f / length) : ankle;
}

float RagdollController::GetAngleFromVector(Vec2 vector) { return std::atan2(vector.x, vector.y) * k_degrees; }

void RagdollController::OnCollision(const CollisionDetector& detector) {
    if (!m_allowCollisions || m_collisionSounds.empty()) return;
    // Both sides are squared, which saves a root; a force of exactly 4 is still silent.
    if (detector.ImpactForceSquared() <= k_impactSoundForce * k_impactSoundForce) return;
    const auto clip = static_cast<size_t>(TheRandom().Int(0, static_cast<int32_t>(m_collisionSounds.size())));
    EventRouter::Global().RouteEvent(VorlaAudioEventCode::PlayOneShotSound, m_collisionSounds[clip]);
}

void CharacterIdleController::OnEnable() {
    if (m_idles.empty()) return;
    const auto draw = [&] { return TheRandom().Int(0, static_cast<int32_t>(m_idles.size())); };
    int next = draw();
    // Drawing once more makes a repeat rarer without forbidding it: with three equally likely
    // poses it drops from 1 in 3 to 1 in 9. A loop would never end with a single pose.
    if (next == m_current) next = draw();
    m_current = next;
    for (size_t i = 0; i < m_idles.size(); ++i) {
        if (m_idles[i]) m_idles[i]->SetActive(static_cast<int>(i) == m_current);
    }
}
