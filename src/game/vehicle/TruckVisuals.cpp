// What the camera sees of a truck in each frame, and what others ask about it.
#include <algorithm>
#include <cmath>
#include <glm/geometric.hpp>

#include "engine/animation/Animator.h"
#include "engine/physics/Body.h"
#include "engine/physics/Collider.h"
#include "engine/render/Material.h"
#include "game/presentation/GameCamera.h"
#include "game/shell/Game.h"
#include "game/shell/Player.h"
#include "game/track/Level.h"
#include "game/track/stunts/StuntTracker.h"
#include "game/vehicle/GroundDetector.h"
#include "game/vehicle/TruckController.h"
#include "game/vehicle/TruckParts.h"

namespace {

Vec3 Middle(const Object& a, const Object& b) { return 0.5f * (a.Position() + b.Position()); }

// Turns the object so that its axis `axis` points at a place in the world.
void Aim(Object& object, Vec3 axis, Vec3 at) {
    // The target is taken into the object's own space, present rotation included. So the turn
    // found here is a correction to that rotation, and a second Aim builds on the first.
    const Vec3 direction = object.PointToLocal(at);
    // A target within 0.0001 of the object's origin gives no usable direction, so the rotation
    // stays as it was.
    if (glm::dot(direction, direction) < 1e-8f) return;
    object.SetLocalRotation(object.LocalRotation() * RotationBetween(axis, direction));
}

}  // namespace

void TruckController::OnLateFrame() {
    if (m_environmentType != m_previousEnvironmentType) LoadWheelEffects();
    PlaceArtShell();
    UpdateAxlePositions();
    if (m_skidoo) PlaceSkidooParts();

    Object& truck = GetObject();
    // NaN stands for no request. A forced z is used for one frame and then cleared, and isnan is
    // needed because NaN doesn't even equal itself.
    if (!std::isnan(m_forceZPosition)) {
        const Vec3 place = truck.Position();
        truck.SetPosition({place.x, place.y, m_forceZPosition});
        m_forceZPosition = std::numeric_limits<float>::quiet_NaN();
    }
    const Level* level = m_dead ? nullptr : Game::Level();
    // Driving back leaves the furthest distance as it was, and a dead truck adds nothing. Past the
    // end of the level the value stays at the level's length, however far the truck rolls on.
    if (level && PlayerPosition() > m_courseDistance) {
        m_courseDistance = std::min(PlayerPosition(), level->GetLevelDistance());
    }
}

// Between the two shells, and rolled when one stands higher.
void TruckController::PlaceArtShell() {
    if (!m_artShell || !m_nearPhysicsShell || !m_farPhysicsShell) return;
    const Object &near = *m_nearPhysicsShell, &far = *m_farPhysicsShell;
    // Measured from the middle, this is half the way between the shells, but only its direction
    // counts. A difference in their heights tilts it, and that gives the art its roll.
    const Vec3 middle = Middle(near, far), across = far.Position() - middle;
    // Shells in the same place leave no direction to look along, so the near shell's rotation is
    // taken instead.
    const bool isFlat = glm::dot(across, across) < 1e-8f;
    m_artShell->SetPose(middle, isFlat ? near.Rotation() : LookRotation(across, near.Up()));
    if (!m_blobShadow) return;

    // The shadow lies at height 0 and takes only the yaw, so it stays flat while the truck pitches
    // or rolls.
    m_blobShadow->SetPose({middle.x, 0, middle.z}, FromEuler({0, m_artShell->Angles().y, 0}));
    if (!m_blobShadowMaterial) return;
    static const Name k_colour("_Color");
    const float height = (middle.y - 1) / 5;  // it fades out between 1.5 m and 6 m
    // At a height of 3.5 m the fraction is 0.5, and so is the alpha. At 1.5 m the slope gives 0.9
    // too, so the two cases meet without a jump.
    m_blobShadowMaterial->SetColour(k_colour, {1, 1, 1, height < 0.1f ? 0.9f : 1 - std::min(height, 1.0f)});
}

void TruckController::UpdateAxlePositions() {
    for (const Axle& axle : m_axles) {
        Object *left = axle.m_wheelLeft.Get(), *right = axle.m_wheelRight.Get(), *bar = axle.m_axleTransform.Get();
        const Object *bodyLeft = axle.m_wheelColliderLeft.Get(), *bodyRight = axle.m_wheelColliderRight.Get();
        // Takes over only the rolling angle of the physics body and keeps the wheel's own x and y
        // angles. A direction of -1 turns it the other way.
        const auto spin = [](Object* wheel, const Object* body, float direction) {
            if (!wheel || !body) return;
            const Vec3 angles = wheel->LocalAngles();
            wheel->SetLocalAngles({angles.x, angles.y, direction * body->Angles().z});
        };
        if (axle.m_skidooType != Axle::SkidooType::None) {
            spin(left, bodyLeft, -1);
            spin(right, bodyRight, 1);
        } else if (!bar) {
            // Without a bar each wheel copies the whole pose of its body, and one side works
            // without the other.
            if (left && bodyLeft) left->SetPose(bodyLeft->Position(), bodyLeft->Rotation());
            if (right && bodyRight) right->SetPose(bodyRight->Position(), bodyRight->Rotation());
        } else if (bodyLeft && bodyRight) {
            bar->SetPosition(Middle(*bodyLeft, *bodyRight));
            // Starting from no rotation makes the result depend on this frame's bodies alone.
            // Otherwise each Aim would add to what the last frame left, and the bar could slowly
            // twist about its own length.
            bar->SetLocalRotation(Quat(1, 0, 0, 0));
            Aim(*bar, {0, 0, -1}, bodyRight->Position());
            spin(left, bodyLeft, 1);
            spin(right, bodyRight, 1);
        }
    }
}

void TruckController::PlaceSkidooParts() {
    const Vec3 up = m_nearPhysicsShell->Up();
    // Goes from the centre of a wheel down to its underside, along the shell's up and not the
    // world's, so it holds on slopes as well. A radius of 0.5 on a part scaled by 2 moves the
    // point by 1.
    const auto below = [&](const SkidooWheels& wheels, Vec3 wheel, const Object& part) {
        return wheel - up * (wheels.radius * part.Scale().x);
    };
    if (m_skidooTrack && m_skidooTrackPos.left && m_skidooTrackPos.right && m_skidooTrackAim.left &&
        m_skidooTrackAim.right) {
        Object& track = *m_skidooTrack;
        track.SetPosition(below(m_skidooTrackPos, Middle(*m_skidooTrackPos.left, *m_skidooTrackPos.right), track));
        track.SetLocalRotation(Quat(1, 0, 0, 0));
        Aim(track, {0, 0, -1}, below(m_skidooTrackPos, m_skidooTrackPos.right->Position(), track));
        // The order of the two turns matters. The first lays the track across the truck, the
        // second points it along, and as the last one it is exact, while the sideways axis may end
        // slightly off.
        Aim(track, {1, 0, 0}, below(m_skidooTrackAim, Middle(*m_skidooTrackAim.left, *m_skidooTrackAim.right), track));
    }
    const auto place = [&](const Ref<Object>& ski, const Ref<Object>& rear, const Ref<Object>& front, Vec3 offset) {
        if (!ski || !rear || !front) return;
        const Vec3 at = below(m_skidooSkiPos, rear->Position(), *ski);
        ski->SetPose(at, Quat(1, 0, 0, 0));
        Aim(*ski, {1, 0, 0}, below(m_skidooSkiAim, front->Position(), *ski));
        // The offset comes after aiming, so that the ski's direction runs from underside to
        // underside. Added earlier, it would tilt the ski towards the front point.
        ski->SetPosition(at + m_nearPhysicsShell->DirectionToWorld(offset) * ski->Scale().x);
    };
    place(m_skidooSkiLeft, m_skidooSkiPos.left, m_skidooSkiAim.left, m_skiOffsetLeft);
    place(m_skidooSkiRight, m_skidooSkiPos.right, m_skidooSkiAim.right, m_skiOffsetRight);
}

// --- Questions

Vec3 TruckController::Axle::Position() const {
    // The bar is asked first, then the visible wheels, then their colliders. A pair counts only
    // when both sides are there, and with nothing complete the answer is the world's origin.
    if (m_axleTransform) return m_axleTransform->Position();
    if (m_wheelLeft && m_wheelRight) return Middle(*m_wheelLeft, *m_wheelRight);
    return m_wheelColliderLeft && m_wheelColliderRight ? Middle(*m_wheelColliderLeft, *m_wheelColliderRight) : Vec3(0);
}

float TruckController::PlayerPosition() const { return m_rigidbodyNear ? m_rigidbodyNear->Position().x : 0; }
float TruckController::PlayerHeight() const { return m_rigidbodyNear ? m_rigidbodyNear->Position().y : 0; }
float TruckController::NormalizedEngineLoad() const { return m_motorTorque / m_maxTorque; }
float TruckController::WheelSeparation() const {
    // A signed difference along x, not a length: it is negative when the first axle lies behind
    // the last. With a single axle both ends are the same one and it is 0.
    return m_axles.empty() ? 0 : m_axles.front().Position().x - m_axles.back().Position().x;
}

float TruckController::BoostLevel() const {
    const StuntTracker* stunts = Game::Player() ? Game::Player()->StuntTracker() : nullptr;
    // Boost from stunts and the truck's own add up to a full tank. With 1 s from stunts, 2 s of
    // its own and 1.5 s on the timer, the level is 0.5.
    const float whole = (stunts ? stunts->BoostTime() : 0) + m_boostTime;
    return whole > 0 ? m_boostTimer / whole : 0;
}

template <class F>
static bool IsAnyWheel(const TruckController::Axle& axle, const F& says) {
    // A side without a detector counts as a no.
    return (axle.m_groundDetectorLeft && says(*axle.m_groundDetectorLeft)) ||
           (axle.m_groundDetectorRight && says(*axle.m_groundDetectorRight));
}
template <class F>
static bool IsAnyWheel(const std::vector<TruckController::Axle>& axles, const F& says) {
    // No axles give false, so the questions about all wheels need no check for an empty list.
    return std::ranges::any_of(axles, [&](const TruckController::Axle& axle) { return IsAnyWheel(axle, says); });
}

bool TruckController::IsFrontWheelGrounded() const {
    // The first axle is the front and the last one the rear, so a truck with one axle answers both
    // questions alike. Asking an empty list for its front would be undefined.
    return !m_axles.empty() &&
           IsAnyWheel(m_axles.front(), [](const GroundDetector& wheel) { return wheel.IsGrounded(); });
}
bool TruckController::IsRearWheelGrounded() const {
    return !m_axles.empty() &&
           IsAnyWheel(m_axles.back(), [](const GroundDetector& wheel) { return wheel.IsGrounded(); });
}
bool TruckController::LandedInWater() const {
    return IsAnyWheel(m_axles, [](const GroundDetector& wheel) { return wheel.JustLandedInWater(); });
}
bool TruckController::LandedInMud() const {
    return IsAnyWheel(m_axles, [](const GroundDetector& wheel) { return wheel.JustLandedInMud(); });
}
bool TruckController::LandedInSand() const {
    return IsAnyWheel(m_axles, [](const GroundDetector& wheel) { return wheel.JustLandedInSand(); });
}
bool TruckController::LandedInSnow() const {
    return IsAnyWheel(m_axles, [](const GroundDetector& wheel) { return wheel.JustLandedInSnow(); });
}
bool TruckController::IsInMud() const {
    return IsAnyWheel(m_axles, [](const GroundDetector& wheel) {
        return wheel.CurrentSurfaceType() == LevelSection::SurfaceType::Mud;
    });
}
bool TruckController::IsInSnow() const {
    return IsAnyWheel(m_axles, [](const GroundDetector& wheel) {
        return wheel.CurrentSurfaceType() == LevelSection::SurfaceType::Snow;
    });
}

bool TruckController::IsInView() const {
    const GameCamera* camera = Game::GameCamera();
    // One point decides, the position of the art shell, not the truck's outline.
    return camera && m_artShell && camera->IsSeenByCamera(m_artShell->Position());
}

bool TruckController::ExhaustFlamesPlaying() const {
    return std::ranges::any_of(m_exhaustFlameControllers, [](const auto& flame) { return flame && flame->Emit(); });
}

void TruckController::OnTriggerCoin() {
    if (m_onCoinTrigger) m_onCoinTrigger->SetTrigger("Trigger");
}
void TruckController::OnTriggerFuel() {
    if (m_onFuelTrigger) m_onFuelTrigger->SetTrigger("Trigger");
}

// Pieces that fell into a ravine count where they fell in, or the camera would dive after them.
Vec2 TruckController::GetDebrisAveragePosition() const {
    Vec2 sum(0);
    float count = 0;
    for (const Ref<GroundDetector>& piece : m_debrisGroundDetectors) {
        if (!piece) continue;
        const Vec2 fell = piece->RavineDeathTriggeredPosition();
        // A recorded place that is practically the origin counts as none, and the piece's present
        // position is used.
        const bool hasFallen = piece->HasTouchedRavineDeathTrigger() && glm::dot(fell, fell) >= 1e-10f;
        sum += hasFallen ? fell : piece->Rbody()->Position();
        ++count;
    }
    // Only pieces that still exist are counted, so lost ones don't pull the average towards the
    // origin. With none left the sum is zero and isn't divided.
    return count > 0 ? sum / count : sum;
}

// --- Along an outline

float TruckController::GetPolygonColliderLength(const PolygonCollider& collider) {
    const std::vector<Vec2>& points = collider.Points();
    float length = 0;
    // The modulo joins the last point to the first, so a square with sides of 1 measures 4.
    for (size_t i = 0; i < points.size(); ++i) length += glm::distance(points[i], points[(i + 1) % points.size()]);
    return length;
}

Vec2 TruckController::GetPointFromDistanceAlongPolygonCollider(const PolygonCollider& collider, float sampleDistance) {
    const std::vector<Vec2>& points = collider.Points();
    if (points.empty()) return {0, 0};
    float before = 0;
    for (size_t i = 0; sampleDistance != 0 && i + 1 < points.size(); ++i) {
        const float length = glm::distance(points[i], points[i + 1]);
        // On a square from (0, 0) over (1, 0) to (1, 1), a distance of 1.25 passes the first edge
        // and lies a quarter along the second, at (1, 0.25).
        if (before + length >= sampleDistance) {
            // Two equal points make an edge without length, which must not be divided by. The
            // clamp keeps a negative distance at the first point.
            const float share = length > 0 ? std::clamp((sampleDistance - before) / length, 0.0f, 1.0f) : 0;
            return points[i] + share * (points[i + 1] - points[i]);
        }
        before += length;
    }
    return points.front();
}

Vec2 TruckController::GetNormalFromDistanceAlongPolygonCollider(const PolygonCollider& collider, float sampleDistance) {
    const std::vector<Vec2>& points = collider.Points();
    Vec2 normal(0, 1);
    float length = 0;
    for (size_t i = 0; i + 1 < points.size(); ++i) {
        const Vec2 along = points[i + 1] - points[i];
        const float part = glm::length(along);
        // The edge is turned a quarter to the left, so one running along +x gives (0, 1). That
        // points outwards when the points go clockwise. An edge too short to have a direction
        // gives zero.
        normal = part < 0.00001f ? Vec2(0) : Vec2(-along.y, along.x) / part;
        length += part;
        // A distance right on a corner belongs to the edge before it. One that is never reached
        // keeps the normal of the last edge walked.
        if (length >= sampleDistance) break;
    }
    return normal;
}
