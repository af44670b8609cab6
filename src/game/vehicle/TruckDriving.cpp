// What a truck does in each physics step.
//
// It steps before its contact sensors clear, so the contacts read here are
// those of the previous step.
#include <algorithm>
#include <array>
#include <cmath>
#include <glm/geometric.hpp>

#include "engine/physics/Body.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Joint.h"
#include "engine/physics/Physics.h"
#include "engine/render/ParticleSystem.h"
#include "engine/render/Renderer.h"
#include "engine/scene/Layers.h"
#include "engine/scene/World.h"
#include "foundation/EventCodes.h"
#include "foundation/EventRouter.h"
#include "game/ghosts/RaceRecorder.h"
#include "game/presentation/TouchLook.h"
#include "game/presentation/TruckAudio.h"
#include "game/shell/Game.h"
#include "game/shell/GameSettings.h"
#include "game/shell/Player.h"
#include "game/track/Level.h"
#include "game/track/stunts/StuntTracker.h"
#include "game/vehicle/GroundDetector.h"
#include "game/vehicle/TruckController.h"
#include "game/vehicle/TruckParts.h"
#include "platform/logging/VorlaLoggingController.h"
#include "ui/framework/ScreenNames.h"

namespace {

constexpr float k_axleRadius = 0.15f;  // of a broken axle's wheels: only the stump touches
// Both are shares of the forward value: the first scales wheel speed in reverse, the second scales
// boat thrust and how fast it builds up in reverse.
constexpr float k_reverseSpeedScalar = 0.85f, k_reverseThrustScalar = 0.25f;
constexpr float k_groundedRotateScale = 0.4f, k_waterRotateScale = 0.2f;
constexpr float k_inWaterWheelMotorScale = 0.85f;
// The root of 5000 is about 70.7 m/s. Comparing squares spares the root.
constexpr float k_maxSpeedSquaredThreshold = 5000;  // (m/s)²: no truck gets there by driving
constexpr float k_wheelSlipThreshold = 1.5f;        // m/s; less is rolling
constexpr float k_tangentWheelVelocityScale = 1.3f;
constexpr float k_landingBurstThreshold = 5, k_landingBurstSpeed = 7;  // m/s

float Square(Vec2 v) { return glm::dot(v, v); }

// A vector too short to have a direction gives zero instead of a division by almost nothing, so a
// dot product with the result is 0.
Vec2 UnitOrZero(Vec2 v) {
    const float length = glm::length(v);
    return length > 0.00001f ? v / length : Vec2(0);
}

// The near shell's place, and its axes.
struct ShellFrame {
    // Place and axes are copied when the frame is built. It doesn't follow the body afterwards, so
    // build a new one after moving the shell.
    explicit ShellFrame(const Body& shell)
        : position(shell.Position()), right(shell.DirectionToWorld({1, 0})), up(shell.DirectionToWorld({0, 1})) {}
    Vec2 At(float x, float y) const { return position + right * x + up * y; }
    Vec2 position, right, up;
};

}  // namespace

// The order matters. The sensors come first because all later steps use the flags they set.
// BurnFuel may clear the pedals, so it runs before whatever reads them. PushBoost comes after
// SetDriveMotor, which may have put out the flame that a boost lights again.
void TruckController::OnStep() {
    if (m_previewMode || !m_rigidbodyNear || !m_rigidbodyFar) return;

    ReadSensors();
    const bool isMascotLost = CheckMascot();
    GuardSpeed();
    CheckDeath(isMascotLost);
    ThrowDust();

    BurnFuel();  // on an empty tank the pedals are dead
    const bool isDriving = SetDriveMotor();
    // Read after BurnFuel, so a brake pressed on an empty tank or by a dead truck doesn't count as
    // used.
    m_usedBrake |= m_leftInput;
    TurnWheels(isDriving);
    PushBoost();
    FadeBoostEffect();
    if (m_touchLook && IsPlayer()) m_touchLook->SetIsBoosting(IsBoosting());
    if (m_useBoatMotor) PushBoat();
    if (!m_wheelsGrounded) LeanInAir();
}

// --- What touched what

void TruckController::ReadSensors() {
    // The flags are gathered anew in each step: one sensor is enough to set one, and nothing
    // carries over from the step before.
    m_wheelsGrounded = m_shellsGrounded = m_isInWater = m_ravineDeathTrigger = m_explosionDeathTrigger = false;

    float bodyImpact = 0;
    for (const Ref<GroundDetector>& sensor : m_groundDetectorsShell) {
        m_shellsGrounded |= sensor->IsGrounded();
        m_isInWater |= sensor->IsInWater();
        m_ravineDeathTrigger |= sensor->IsTouchingRavineDeathTrigger();
        m_explosionDeathTrigger |= sensor->IsTouchingExplosionDeathTrigger();
        // The loudest contact wins. What goes to the audio is a squared speed, so a hit at 4 m/s
        // is passed on as 16.
        bodyImpact = std::max(bodyImpact, Square(sensor->RelativeVelocity()));
    }
    if (bodyImpact > 0 && m_truckAudio) m_truckAudio->Impact(bodyImpact);

    float wheelImpact = 0;
    for (size_t i = 0; i < m_axles.size(); ++i) {
        const GroundDetector *left = m_axles[i].m_groundDetectorLeft.Get(),
                             *right = m_axles[i].m_groundDetectorRight.Get();
        // An axle lacking either sensor is left out entirely. CatchLostWheels relies on this, as
        // it uses both sensors without a null check.
        if (!left || !right) continue;
        m_wheelsGrounded |= left->IsGrounded() || right->IsGrounded();
        m_isInWater |= left->IsInWater() || right->IsInWater();
        m_ravineDeathTrigger |= left->IsTouchingRavineDeathTrigger();
        m_explosionDeathTrigger |= left->IsTouchingExplosionDeathTrigger();
        for (const GroundDetector* wheel : {left, right}) {
            // Only the vertical part counts for wheels, so fast travel along level ground makes no
            // impact.
            wheelImpact = std::max(wheelImpact, wheel->RelativeVelocity().y * wheel->RelativeVelocity().y);
        }
        CatchLostWheels(i);
    }
    CatchLostRunners();
    if (wheelImpact > 0 && m_truckAudio) m_truckAudio->WheelImpact(wheelImpact);
}

// A wheel far from its place has been pushed through something, or is held
// under it. It comes back to where the ground is, and may take the axle along.
void TruckController::CatchLostWheels(size_t axleIndex) {
    Axle& axle = m_axles[axleIndex];
    // Limits for the wheel's travel along its joint. A radius of 0.5 gives low = -0.3 * 0.55 =
    // -0.165 and high = 2. The lower bounds of 0.55 and 1 keep small wheels from counting as lost
    // too soon, and a broken axle has its own fixed low limit.
    const float low = axle.m_broken ? -0.15f : -0.3f * std::max(axle.m_wheelRadius, 0.55f);
    const float high = std::max(4 * axle.m_wheelRadius, 1.0f);
    const auto isLost = [&](const Ref<WheelJoint>& joint, const Ref<GroundDetector>& sensor) {
        return joint && sensor->IsGrounded() && (joint->Translation() < low || joint->Translation() > high);
    };
    // The left wheel is tested first and, if lost, stands for the whole axle. Both wheels are put
    // back in the end, whichever was lost.
    const bool isLeft = isLost(axle.m_wheelJointLeft, axle.m_groundDetectorLeft);
    if (!isLeft && !isLost(axle.m_wheelJointRight, axle.m_groundDetectorRight)) return;

    const WheelJoint& joint = *(isLeft ? axle.m_wheelJointLeft : axle.m_wheelJointRight);
    const GroundDetector& sensor = *(isLeft ? axle.m_groundDetectorLeft : axle.m_groundDetectorRight);
    const ShellFrame shell(*m_rigidbodyNear);
    const bool isHeldDown = joint.Translation() < low;
    const Vec2 toContact = UnitOrZero(Vec2(sensor.ContactPoint()) - joint.Connected()->Position());
    const float above = glm::dot(toContact, shell.up);  // 1: the contact lies on top of the wheel
    // 0.8 is the cosine of about 37 degrees. A wheel below its range counts as held only with the
    // contact within that angle of the shell's up axis; one above its range is left alone in that
    // very case. With no usable direction, above is 0.
    if (isHeldDown ? above <= 0.8f : above >= 0.8f) return;

    // A wheel beyond the high limit costs the axle. One that is held down spares it only if it
    // touches a hill and the contact lies higher in the world than the wheel's centre.
    const bool isTornOff = !isHeldDown || !sensor.IsTouchingHill() || toContact.y <= 0;
    // Tanks, skidoos and replays keep their axles here, but their wheels are still put back below.
    // The same goes for an axle that is already broken.
    if (isTornOff && !axle.m_broken && !m_tank && !m_skidoo && !m_isReplay) {
        BreakAxle(static_cast<int>(axleIndex));
        EventRouter::Global().RouteEvent(VorlaAudioEventCode::PlayOneShotSound, "AxleBreak");
        const Level* level = IsPlayer() ? Game::Level() : nullptr;
        if (level && level->PlayerRaceRecorder())
            level->PlayerRaceRecorder()->AddAxleBreakEvent(static_cast<int>(axleIndex));
    }

    if (!axle.m_wheelJointRight) return;
    // The layer numbers are looked up on the first call and kept. Each side casts only against the
    // ground that is meant for it.
    static const LayerMask k_player = LayerBit(LayerNumber("Hill Player")) | LayerBit(LayerNumber("Player Only"));
    static const LayerMask k_opponent = LayerBit(LayerNumber("Hill Opponent")) | LayerBit(LayerNumber("Opponent Only"));
    const Vec2 anchor = axle.m_wheelJointRight->Anchor();
    // The ray starts 2 above the joint's anchor and runs 3 along the shell's down axis, so it ends
    // 1 below the anchor. It therefore finds ground that the wheel has already sunk under.
    const auto ground = GetWorld().Service<Physics>().RayCast(shell.At(anchor.x, anchor.y + 2), -shell.up, 3,
                                                              IsPlayer() ? k_player : k_opponent);
    // Without ground in reach, the wheel goes to the anchor's x and 0.5 above the shell's origin,
    // measured along the shell's own axes.
    const Vec2 target =
        ground ? ground->point + ground->normal * (isHeldDown ? 0.15f : -0.15f) : shell.At(anchor.x, 0.5f);
    for (const Ref<Object>& wheel : {axle.m_wheelColliderRight, axle.m_wheelColliderLeft}) {
        Body* body = wheel ? wheel->Find<Body>() : nullptr;
        if (!body) continue;
        body->SetPosition(target);
        // Moving the body alone would leave it the speed it had when it got lost.
        body->Stop();
    }
}

// Runners use the same idea in a simpler form: no ray and no broken axle, just a move to a spot
// near the shell. The lists of joints, radii and sensors run in parallel and must be of equal
// length, without null entries.
void TruckController::CatchLostRunners() {
    for (size_t k = 0; k < m_wheelJointsRunners.size(); ++k) {
        const WheelJoint& joint = *m_wheelJointsRunners[k];
        // A radius of 0.6 gives a reach of 0.3, so the runner is lost below -0.3 or above 0.6.
        // Smaller radii are treated as 0.55.
        const float reach = 0.5f * std::max(m_wheelJointsRunnersRadii[k], 0.55f);
        const bool isLost = joint.Translation() < -reach || joint.Translation() > 2 * reach;
        if (!isLost || !m_wheelJointsRunnersGroundDetectors[k]->IsGrounded()) continue;
        joint.Connected()->SetPosition(ShellFrame(*m_rigidbodyNear).At(joint.Anchor().x, 0.5f));
    }
}

// Swaps the wheels for stumps and flying debris. An index out of range is ignored, but an axle
// already broken is not: a second call would halve the masses again, so callers check m_broken
// first.
void TruckController::BreakAxle(int axleIndex) {
    if (axleIndex < 0 || static_cast<size_t>(axleIndex) >= m_axles.size()) return;
    Axle& axle = m_axles[static_cast<size_t>(axleIndex)];
    for (const Ref<Object>& wheel : {axle.m_wheelColliderLeft, axle.m_wheelColliderRight}) {
        Body* body = wheel ? wheel->Find<Body>() : nullptr;
        if (!body) continue;
        if (auto* circle = wheel->Find<CircleCollider>()) circle->SetRadius(k_axleRadius);
        // So small a circle could pass through thin ground between two steps, hence continuous
        // collision.
        body->SetContinuous(true);
        body->SetMass(0.5f * body->Mass());
    }
    for (const Ref<MeshRenderer>& renderer : axle.m_wheelMeshRenderers) {
        if (renderer) renderer->SetEnabled(false);
    }
    // The debris is moved to the wheel before it is switched on, so that it appears in the right
    // place. The impulse is speed times mass, so light and heavy debris gain the same speed,
    // directed down from the shell. The two sides differ, 3 and 2, so that the pieces drift apart.
    const auto throwOff = [&](const Ref<Object>& debris, const Ref<Object>& from, float speed) {
        if (!debris) return;
        if (from) debris->SetPosition(from->Position());
        debris->SetActive(true);
        if (auto* body = debris->Find<Body>())
            body->AddImpulse(Vec2(m_nearPhysicsShell->Up()) * (-speed * body->Mass()));
    };
    throwOff(axle.m_wheelDebrisLeft, axle.m_wheelLeft, 3);
    throwOff(axle.m_wheelDebrisRight, axle.m_wheelRight, 2);
    axle.m_broken = true;
}

// Something in the physics went wrong when a truck is that fast. The run no longer counts.
void TruckController::GuardSpeed() {
    // Opponents and dead trucks are exempt, and the near shell alone is measured. The checks that
    // follow limit this to a running race, outside the wait after a respawn.
    if (Square(m_rigidbodyNear->Velocity()) <= k_maxSpeedSquaredThreshold || m_dead || !IsPlayer()) return;
    Level* level = Game::Level();
    if (!level || !level->HasRaceStarted() || level->PlayerHasFinished() || level->IsWaitingForRespawnStart()) return;
    VorlaLoggingController::LogWarning(
        "[TruckController] - Velocity magnitude has exceeded threshold! Resetting to 0.");
    level->SetMaxVelocityExceeded(true);
    // All bodies stop together. Stopping only the shell would leave the wheels racing on and
    // pulling at their joints.
    EachBody([](Body& body) { body.Stop(); });
}

// --- Dust, and how much the wheels slip

void TruckController::ThrowDust() {
    const float trailer = Game::TrailerCaptureMode() ? 1.2f : 1;
    // Infinity stands for no wheel found yet, and the check after the loop relies on it.
    float slipSum = 0, slowestSpin = std::numeric_limits<float>::infinity();
    for (const Axle& axle : m_axles) {
        for (const Ref<GroundDetector>& reference : {axle.m_groundDetectorLeft, axle.m_groundDetectorRight}) {
            GroundDetector* sensor = reference.Get();
            if (!sensor) continue;
            // With any wheel on the ground, only grounded wheels decide the belt's spin; in the
            // air all of them do. The sign is kept: of -12, -9 and -10 the result is -9.
            if (m_tank && (!m_wheelsGrounded || sensor->IsGrounded())) {
                const float spin = sensor->Rbody()->AngularVelocity();
                if (std::abs(spin) < std::abs(slowestSpin)) slowestSpin = spin;
            }

            const Vec3 slip = sensor->Slip(), normal = sensor->GroundNormal();
            const float slipSpeed = glm::length(Vec2(slip));
            float magnitude = slipSpeed;
            // The lift equals the slip speed up to 5, so slow slip throws steeply and fast slip
            // throws flatter.
            Vec3 direction = slip + normal * std::min(slipSpeed, 5.0f);
            // A landing: no contact before, and the wheel meets the ground at more than 5 m/s
            // against its normal. It throws dust even without slip.
            const bool isBurst = !sensor->WasGrounded() && sensor->WheelVelocityNormalDot() < -k_landingBurstThreshold;
            const auto surface = sensor->CurrentSurfaceType();
            // Soft ground is thrown up by rolling too. With the factor 1.3, a wheel rolling at 1.2
            // m/s reaches 1.56 and passes the threshold of 1.5.
            if (surface == LevelSection::SurfaceType::Snow || surface == LevelSection::SurfaceType::Mud) {
                const Vec3 roll = sensor->TangentWheelVelocity();
                direction = normal * 4.0f + (direction + roll) * 0.5f - Vec3(0, 0, 1);
                magnitude = std::max(magnitude, k_tangentWheelVelocityScale * trailer * glm::length(Vec2(roll)));
            }
            sensor->SetWheelSlipPositions(sensor->ContactPoint());
            const bool isThrowing = sensor->IsGrounded() && (magnitude > k_wheelSlipThreshold || isBurst) &&
                                    !sensor->IsInWater() && !m_dead && !axle.m_broken;
            if (isThrowing) {
                sensor->SetWheelSlipLookAts(sensor->ContactPoint() + direction);
                // Grows from 0 at 1.5 m/s to 1 at 11.5 m/s; a magnitude of 6.5 gives 0.5. The
                // clamp also covers a landing burst with hardly any slip, which would come out
                // negative.
                const float size = std::clamp((magnitude - k_wheelSlipThreshold) / 10, 0.0f, 1.0f);
                sensor->SetWheelSlipParticleProperties(isBurst ? k_landingBurstSpeed : magnitude, size,
                                                       m_wheelParticleSizeScale, true, isBurst);
            } else {
                sensor->SetWheelSlipParticleProperties(magnitude, 1, m_wheelParticleSizeScale, false, false);
            }
            slipSum += slipSpeed;
        }
    }
    // Divides by two wheels per axle, so a missing sensor counts as a wheel without slip. The
    // extra for snow and mud isn't in the sum.
    m_averageWheelSlip = m_axles.empty() ? 0 : slipSum / (2 * static_cast<float>(m_axles.size()));

    if (!m_tank || !std::isfinite(slowestSpin)) return;  // one belt turns all its wheels alike
    for (const Axle& axle : m_axles) {
        for (const Ref<WheelJoint>& joint : {axle.m_wheelJointRight, axle.m_wheelJointLeft}) {
            if (joint && joint->Connected()) joint->Connected()->SetAngularVelocity(slowestSpin);
        }
    }
}

// --- Pedals

void TruckController::BurnFuel() {
    // Clearing the pedals here is what stops drive, boat thrust and leaning, since all of them
    // read these two flags later in the step. A running boost isn't affected.
    if (m_dead || m_currentFuel <= 0) {
        m_leftInput = m_rightInput = false;
        return;
    }
    const Player* player = IsPlayer() ? Game::Player() : nullptr;
    const Level* level = Game::Level();
    if (!player || player->IsUnlimitedFuel() || !level || !level->HasRaceStarted() || level->IsWaitingForRespawnStart())
        return;
    // Fuel is counted in seconds of racing, and it runs down whether or not a pedal is pressed.
    // The last step may take it slightly below zero, which the test above allows for.
    m_currentFuel -= static_cast<float>(World::k_step);
}

void TruckController::RefillFuel() {
    m_currentFuel = m_maxFuel;
    EventRouter::Global().RouteEvent(VorlaUIEventCode::CloseOverlay, OverlayNames::OutOfFuel);
    if (m_truckAudio) m_truckAudio->FuelRefill();
}

// One master motor for all wheels. Whoever changes pedals starts with no torque.
bool TruckController::SetDriveMotor() {
    // Both pedals together cancel out and count as none.
    const bool isDriving = m_rightInput != m_leftInput;
    if (!isDriving) {
        m_motorSpeed = m_motorTorque = 0;
        m_reversing = false;
        if (!m_dizedovOrUzuzarTruck) EnableFlame(false);
        return false;
    }
    const bool isBraking = m_leftInput;
    // Going from gas to brake drops the torque built up forwards, so that reverse doesn't start at
    // full force.
    if (isBraking && !m_reversing) m_motorTorque = 0;
    const auto seconds = static_cast<float>(World::k_step);
    // Rises evenly to the maximum within m_throttleTime. With a maximum of 100, a time of 0.5 s
    // and a step of 0.02 s, each step adds 4. The sum may pass the maximum for one step before it
    // is cut back.
    m_motorTorque = m_motorTorque >= m_maxTorque
                        ? m_maxTorque
                        : m_motorTorque + m_maxTorque * seconds / std::max(m_throttleTime, 0.001f);
    // Negative turns the wheels forwards.
    m_motorSpeed = isBraking ? k_reverseSpeedScalar * m_forwardSpeed : -m_forwardSpeed;
    m_reversing = isBraking;
    EnableFlame(!isBraking);
    return true;
}

// Gives each wheel its own share of the master motor that SetDriveMotor has just set, so it must
// run after it.
void TruckController::TurnWheels(bool isDriving) {
    const bool isSwimming = !m_wheelsGrounded && m_isInWater;
    const auto motorOf = [&](const Axle& axle, const Body& wheel) -> JointMotor {
        if (!axle.m_isDriveAxle) return {0, 0};
        // No speed but a little torque: the stumps of a driven axle drag like a light brake.
        if (axle.m_broken) return {0, 0.05f};
        if (isSwimming) {
            // While swimming, the wheels help only forwards; in reverse they get neither speed nor
            // torque.
            const float share = m_reversing ? 0 : k_inWaterWheelMotorScale;
            return {share * m_motorSpeed, share * m_motorTorque};
        }
        const auto* circle = wheel.Find<CircleCollider>();
        // Evens out wheel sizes: a large wheel turns slower with more torque, so rim speed and
        // pull at the rim are the same for all. At a motor speed of 20, a diameter of 0.8 asks for
        // 25 and one of 1 for 20.
        const float diameter = circle ? 2 * circle->Radius() : 1;
        const float speed = m_motorSpeed / diameter;
        float torque = m_motorTorque * diameter;
        if (speed != 0) {
            // The joint itself is asked for ten times the speed, so that this curve alone limits it.
            const float ratio = wheel.AngularVelocity() / speed;
            // The ratio is how much of the wanted spin is reached: -10 of -20 reads the curve at
            // 0.5. A wheel turning the wrong way reads it at 0. One that is already too fast gets
            // no torque, so the motor never slows it down.
            torque *= ratio > 1 ? 0 : m_torqueCurve.At(std::max(ratio, 0.0f));
        }
        return {10 * speed, torque};
    };
    for (const Axle& axle : m_axles) {
        for (const Ref<WheelJoint>& joint : {axle.m_wheelJointLeft, axle.m_wheelJointRight}) {
            if (!joint || !joint->Connected()) continue;
            joint->SetMotor(motorOf(axle, *joint->Connected()));
            // Without a pedal the motor is off and the wheels roll freely. Broken driven axles
            // keep theirs on for the drag.
            joint->SetMotorOn(axle.m_isDriveAxle && (axle.m_broken || isSwimming || isDriving));
        }
    }
}

void TruckController::EnableFlame(bool emit) {
    for (const Ref<ExhaustFlameController>& flame : m_exhaustFlameControllers) {
        if (flame) flame->SetEmit(emit);
    }
}

// --- Boost

void TruckController::Boost() {
    const StuntTracker* stunts = Game::Player() ? Game::Player()->StuntTracker() : nullptr;
    // The time is set, not added, so a second boost during the first starts the clock again.
    m_boostTimer = (stunts ? stunts->BoostTime() : 0) + m_boostTime;
    // A replay's boost isn't recorded again and doesn't move the camera.
    if (!IsPlayer() || m_isReplay) return;
    const Level* level = Game::Level();
    if (level && level->PlayerRaceRecorder()) level->PlayerRaceRecorder()->AddBoostEvent();
    if (m_touchLook) m_touchLook->TriggerBoostCamera(m_boostTimer);
}

void TruckController::PushBoost() {
    if (m_boostTimer <= 0) return SetSuperchargedState(false);
    m_boostTimer -= static_cast<float>(World::k_step);
    const StuntTracker* stunts = Game::Player() ? Game::Player()->StuntTracker() : nullptr;
    if (stunts && m_artShell) {
        // The push follows the direction of the visible shell. Both physics shells get the full
        // force, so neither has to drag the other along.
        const Vec2 force = Vec2(m_artShell->Right()) * stunts->BoostForce();
        m_rigidbodyNear->AddForce(force);
        m_rigidbodyFar->AddForce(force);
    }
    SetSuperchargedState(true);
    EnableFlame(true);
}

void TruckController::FadeBoostEffect() {
    // The first effect stands for all: its state decides when to play or stop, while the colours
    // are set on each of them.
    ParticleSystem* effect = m_boostEffectParticlesAll.empty() ? nullptr : m_boostEffectParticlesAll.front().Get();
    if (!effect) return;
    const bool isShown = IsBoosting() || m_boostEffectAlpha > 0;
    if (isShown && !effect->IsPlaying()) effect->Play();
    if (!isShown && effect->IsPlaying()) {
        effect->Stop();
        effect->Clear();
    }
    if (!isShown) return;
    const float alpha = m_boostEffectAlpha;
    for (const Ref<ParticleSystem>& particles : m_boostEffectParticlesAll) {
        if (particles) particles->m_colours.assign(1, {alpha, alpha, alpha, alpha});
    }
    const float change = static_cast<float>(World::k_step) * m_boostEffectFadeSpeed;
    // A fade speed of 2 takes half a second from 0 to 1. After the boost the effect plays on until
    // alpha is back at 0, and the next step stops and clears it.
    m_boostEffectAlpha = std::clamp(alpha + (IsBoosting() ? change : -change), 0.0f, 1.0f);
}

// --- In water and in the air

void TruckController::PushBoat() {
    // Guards the division below and is written back to the field, so a time of zero stays
    // corrected.
    m_throttleTimeThrust = std::max(m_throttleTimeThrust, 0.001f);
    const float step = m_maxThrust * static_cast<float>(World::k_step) / m_throttleTimeThrust;
    const bool isGas = m_rightInput && !m_leftInput, isBrake = m_leftInput && !m_rightInput;
    if (isGas) {
        m_thrust = m_thrust < m_maxThrust ? m_thrust + step : m_maxThrust;
    } else if (isBrake) {
        // Reverse reaches a quarter of the thrust in quarter steps, so it takes as long to build
        // up as forward thrust. A maximum of 400 gives a target of -100.
        const float target = -k_reverseThrustScalar * m_maxThrust;
        if (!m_reversingBoat) m_thrust = 0;
        m_thrust = m_thrust > target ? m_thrust - k_reverseThrustScalar * step : target;
    } else {
        // Fades towards zero from either side. The step is cut to what is left, so the thrust
        // can't swing past zero and back.
        m_thrust -= std::copysign(std::min(step, std::abs(m_thrust)), m_thrust);
    }
    m_reversingBoat = isBrake;

    Body &near = *m_rigidbodyNear, &far = *m_rigidbodyFar;
    Vec2 motor = near.PointToWorld(m_boatMotorOffset);
    // With the motor out of the water nothing is pushed, yet the thrust above keeps changing and
    // is there at once when the motor dips in again.
    if (!IsPointInWater(motor)) return;
    if (m_colliderNear && m_colliderFar) {
        const float top = std::max(m_colliderNear->Bounds().high.y, m_colliderFar->Bounds().high.y);
        // If even the height of the truck's top is under water at the motor's x, the truck is
        // submerged and the other mounting point is used.
        if (IsPointInWater({motor.x, top})) motor = near.PointToWorld(m_boatMotorOffsetSubmerged);
    }
    for (Body* shell : {&near, &far}) {
        // Each shell gets the full thrust. Applied at the motor it can also turn the truck; at the
        // centre of mass it only pushes.
        shell->AddForceAt(shell->DirectionToWorld({1, 0}) * m_thrust,
                          m_applyForceAtMotor ? motor : shell->WorldCentreOfMass());
    }
}

void TruckController::LeanInAir() {
    // Water comes first: a truck that swims and also scrapes the ground with its shell gets 0.2,
    // not 0.4.
    const float share = m_isInWater ? k_waterRotateScale : m_shellsGrounded ? k_groundedRotateScale : 1;
    bool isGas = m_rightInput, isBrake = m_leftInput;
    const GameSettings* settings = Game::Settings();
    // Inverted controls swap the lean only; the pedals keep their meaning for the wheels and the
    // boat.
    if (settings && settings->InvertedControls()) std::swap(isGas, isBrake);
    if (isGas == isBrake) return;
    const float spin = m_rigidbodyNear->AngularVelocity();
    // The limit holds only in the direction of the lean, so the player can always turn against a
    // spin that is too fast.
    if (isGas ? spin >= m_midAirMaxRotate : spin <= -m_midAirMaxRotate) return;
    for (Body* shell : {m_rigidbodyNear.Get(), m_rigidbodyFar.Get()}) {
        // Scaled by mass so that heavy trucks lean as readily as light ones. Half the strength
        // goes to each shell.
        shell->AddTorque(share * m_midAirTorque * shell->Mass() * (isGas ? 0.5f : -0.5f));
    }
}
