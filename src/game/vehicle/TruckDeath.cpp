// How a run ends for the truck, and how it is made whole again.
#include <algorithm>
#include <cmath>
#include <glm/geometric.hpp>

#include "engine/base/Random.h"
#include "engine/physics/Body.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Joint.h"
#include "engine/render/ParticleSystem.h"
#include "engine/render/SkinnedMeshRenderer.h"
#include "engine/scene/Layers.h"
#include "engine/scene/World.h"
#include "foundation/EventRouter.h"
#include "foundation/ResourceManager.h"
#include "game/ghosts/RaceRecorder.h"
#include "game/presentation/TouchLook.h"
#include "game/presentation/TruckAudio.h"
#include "game/shell/Game.h"
#include "game/shell/Player.h"
#include "game/shell/Save.h"
#include "game/track/Level.h"
#include "game/vehicle/AntennaSection.h"
#include "game/vehicle/ExplosionController.h"
#include "game/vehicle/GroundDetector.h"
#include "game/vehicle/RagdollController.h"
#include "game/vehicle/TruckController.h"
#include "game/vehicle/TruckParts.h"
#include "platform/logging/VorlaLoggingController.h"
#include "ui/framework/ScreenNames.h"

namespace {

// Ends a run for the truck and makes it whole again. CheckMascot turns the antenna's state and a
// countdown into a yes or no. CheckDeath weighs such an answer with the death flags, marks the
// truck dead once, throws the driver clear and sets off the explosion. For the player's own run it
// then opens a respawn popup or starts Die, a routine that stops the motors, waits and leads on to
// the results. ResetPosition undoes this and clears m_dead, which is also how a waiting Die learns
// that it is out of date. The explosion needs LoadDeathEffect to have run before; without it the
// truck dies but nothing blows up.
constexpr float k_ragdollLaunchForce = 700, k_ragdollLaunchTorque = 200;  // for each kilogram of the driver
constexpr float k_explosionSeconds = 0.1f;

}  // namespace

// --- The mascot

// True when this step costs the truck its mascot.
bool TruckController::CheckMascot() {
    // Asks one yes-or-no question of the whole antenna; a section that is gone counts as no.
    const auto any = [&](bool (AntennaSection::*is)() const) {
        return std::ranges::any_of(m_antennaSections,
                                   [&](const auto& section) { return section && ((*section).*is)(); });
    };
    // One primed section primes the whole antenna. The flag lets the sound and the feedback go out
    // once, and ResetAntennaSections clears it for the next run.
    if (any(&AntennaSection::IsPrimed)) {
        if (!m_bombAudioStarted && IsPlayer() && !m_dead) {
            EventRouter::Global().RouteEvent(VorlaAudioEventCode::PlayOneShotSound, SoundClipNames::MascotTriggered);
            EventRouter::Global().RouteEvent(FeedbackEventCode::MascotTrigger);
        }
        m_bombAudioStarted = true;
        for (const auto& section : m_antennaSections) section->SetPrimed(true);
    }

    // The countdown is tested before it is lowered, so a delay of 0 breaks the mascot in the next
    // call and a delay of 2 in the third (2, 1, 0). After that it rests at -1, which never equals
    // 0.
    const bool isBroken = any(&AntennaSection::IsBroken), isForced = m_forceMascotBreak == 0;
    // One broken section takes the others with it. In a ravine a forced break leaves the sections
    // whole, yet the result below still says that the mascot is lost.
    if (isBroken || (isForced && !m_ravineDeathTrigger)) {
        for (const auto& section : m_antennaSections) section->ForceBreak();
    }
    m_forceMascotBreak = std::max(m_forceMascotBreak - 1, -1);
    return isBroken || isForced;
}

// The protection ends at once, not when the delay has run out.
void TruckController::ForceAntennaBreak(int delay) {
    SetAntennaInvincibility(false);
    m_forceMascotBreak = delay;
}

void TruckController::SetAntennaInvincibility(bool state) {
    for (const auto& section : m_antennaSections) {
        if (section) section->SetInvincible(state);
    }
}

// --- Death

void TruckController::CheckDeath(bool isMascotLost) {
    const bool isOver = isMascotLost || m_ravineDeathTrigger || m_explosionDeathTrigger || m_outOfFuelDeathTrigger;
    // This is called again while the truck lies dead, so m_dead keeps the driver's launch, the
    // explosion and the popup to one time per life.
    if (m_dead || !isOver) return;
    m_dead = true;
    m_hasDiedOnGas = m_rightInput;
    m_timeOfDeath = static_cast<float>(GetWorld().Time().game);
    const bool isPlayer = IsPlayer();
    // The camera stops following a truck that falls into a ravine; ResetPosition turns the
    // tracking on again.
    if (m_ravineDeathTrigger && m_touchLook && isPlayer) m_touchLook->m_trackTarget = false;

    // The blast starts at the last antenna section. A truck without an antenna, or one that ran
    // out of fuel, uses the fixed offset on its body instead.
    const bool isFromAntenna = !m_antennaSections.empty() && !m_outOfFuelDeathTrigger;
    const Object& shell = m_artShell ? *m_artShell : *m_nearPhysicsShell;
    const Vec3 from =
        isFromAntenna ? m_antennaSections.back()->GetObject().Position() : shell.PointToWorld(m_explosionOffsetDefault);
    AttachCharacter(false, Vec2(from));
    if (isMascotLost) ForceAntennaBreak(0);  // whatever is still whole, in the next step
    if (m_deathEffect && !m_ravineDeathTrigger) Explode(from);
    // Ghosts, replays and trucks past the finish get the spectacle only: no cause is recorded, and
    // neither the popup nor the results follow.
    if (!isPlayer || m_isReplay || m_hasFinished) return;

    // Several triggers can be set in the same step, and the first in this order wins: a mascot
    // lost just as the fuel ends counts as Mascot. Fell is what remains, since isOver guarantees
    // that at least one was set.
    m_causeOfDeath = isMascotLost              ? CauseOfDeath::Mascot
                     : m_explosionDeathTrigger ? CauseOfDeath::Exploded
                     : m_outOfFuelDeathTrigger ? CauseOfDeath::NoFuel
                                               : CauseOfDeath::Fell;
    Save* save = SaveManager::Current();
    if (isMascotLost && save && save->m_onboardingStep == OnBoardingStep::Pedals3Pending) {
        save->m_onboardingStep = OnBoardingStep::Pedals3;
    }
    const Level* level = Game::Level();
    // Without a respawn to offer, the way to the results starts here. Otherwise only the popup
    // opens, and the level's respawn count picks which of the two.
    if (!level || !level->CanRespawn()) return OnDeath();
    EventRouter::Global().RouteEvent(VorlaUIEventCode::OpenPopup, level->NumRespawns() < 1
                                                                      ? PopupNames::Respawn_Popup_C
                                                                      : PopupNames::Respawn_Popup_I);
}

// Needs m_deathEffect, which CheckDeath tests before the call.
void TruckController::Explode(Vec3 at) {
    m_deathEffect->SetPosition(at);
    ShowWhatExplodes(false);
    for (const DebrisPiece& piece : m_debris) {
        // Pieces that are already out keep flying where they are. ResetPosition hides them, which
        // makes them ready for the next explosion.
        if (!piece.object || piece.object->IsActive()) continue;
        piece.object->SetPosition(m_nearPhysicsShell->PointToWorld(piece.position));
        piece.object->SetActive(true);
        if (!piece.body) continue;
        // The pieces carry on at the speed of the near shell, each with its own random spin.
        piece.body->SetVelocity(m_rigidbodyNear->Velocity());
        piece.body->SetAngularVelocity(TheRandom().Float(-720, 720));
    }
    if (auto* particles = m_deathEffect->Find<ParticleSystem>()) particles->Play();
    if (m_truckAudio) m_truckAudio->Explode();
    const bool isPlayer = IsPlayer();
    if (isPlayer) EventRouter::Global().RouteEvent(FeedbackEventCode::VehicleExplode);
    if (auto* explosion = m_deathEffect->Find<ExplosionController>()) {
        // The force reaches the layers of the truck's own side only, so an exploding ghost doesn't
        // push the player's truck, nor the other way round.
        LayerMask layers = 0;
        for (const char* part : {" Only", " Near", " Far"}) {
            layers |= LayerBit(LayerNumber((isPlayer ? "Player" : "Opponent") + std::string(part)));
        }
        explosion->TriggerExplosionForce(layers, k_explosionSeconds);
    }
}

// Wheels, belts and skis are gone after an explosion, and the rest burns, until the reset.
void TruckController::ShowWhatExplodes(bool isShown) {
    // The fire is the opposite of the rest: lit while the wheels are hidden, out when they return.
    if (Object* fire = m_artShell ? m_artShell->FindChild("WreckFire") : nullptr) fire->SetActive(!isShown);
    const auto show = [&](const auto& renderer) {
        if (renderer) renderer->SetEnabled(isShown);
    };
    if (m_underCarriage) show(Ref<MeshRenderer>(m_underCarriage->Renderer()));
    for (const Axle& axle : m_axles) {
        for (const Ref<Object>& wheel : {axle.m_wheelColliderLeft, axle.m_wheelColliderRight}) {
            // The wheels leave the simulation as well as the picture, or unseen wheels would go on
            // carrying the wreck.
            if (Body* body = wheel ? wheel->Find<Body>() : nullptr) body->SetEnabled(isShown);
        }
        for (const auto& renderer : axle.m_wheelMeshRenderers) show(renderer);
    }
    for (const auto& track : m_tankTracks) show(track);
    for (const auto& track : m_skidooTracks) show(track);
    for (const auto& part : {m_skidooTrack, m_skidooSkiLeft, m_skidooSkiRight}) {
        if (part) part->SetActive(isShown);
    }
}

void TruckController::AttachCharacter(bool attach, Vec2 explosionPos) {
    if (!m_character) return;
    // One random number for each side of the body, so the parts of a side spin the same way. When
    // the driver is seated again none are drawn.
    const float near = attach ? 0 : TheRandom().Float(), far = attach ? 0 : TheRandom().Float();
    for (const DriverPart& part : m_characterParts) {
        Body* body = part.body.Get();
        if (!body) continue;
        if (attach) {
            // Brings the sum into -180 to 180: a shell at 170 and a part at 30 give 200, which
            // becomes -160.
            const float angle = std::remainder(m_nearPhysicsShell->Angles().z + part.angle, 360.0f);
            body->GetObject().SetPose(m_nearPhysicsShell->PointToWorld(part.position), FromEuler({0, 0, angle}));
            body->SetAngle(angle);  // without the turns that he made in the air
            body->Stop();
            continue;
        }
        // The extra metre upwards lifts the driver even when the blast is level with him. A part
        // of 2 kg one metre to the right gets the way (1, 1) and a force of 2 * 700 = 1400 along
        // it, about 990 each in x and y.
        const Vec2 way = Vec2(0, 1) + body->Position() - explosionPos;
        const float length = glm::length(way);
        // The division makes the force independent of the distance; a part right at the centre has
        // no direction and is left without a push.
        if (length > 0.00001f) body->AddForce(way * (body->Mass() * k_ragdollLaunchForce / length));
        const bool isFar = m_torso && body->GetObject().Position().z > m_torso->Position().z;
        // Maps the random 0 to 1 onto -1 to 1. With 0.75 and 2 kg the torque is 0.5 * 2 * 200 =
        // 200.
        body->AddTorque(((isFar ? far : near) - 0.5f) * 2 * body->Mass() * k_ragdollLaunchTorque);
    }
    // Comes after the poses, so that the joints take hold of parts that already sit in their
    // places.
    for (const Ref<Joint>& joint : m_characterConnections) {
        if (joint) joint->SetEnabled(attach);
    }
    if (m_ragdollController && IsPlayer()) m_ragdollController->SetAllowCollisions(!attach);
}

// Stopping the earlier routine first keeps two of them from finishing the same race.
void TruckController::OnDeath() {
    StopRoutine(m_deathRoutine);
    m_deathRoutine = StartRoutine(Die());
}

Routine TruckController::Die() {
    VorlaLoggingController::LogWarning("YOU ARE DEAD - " + EnumName(m_causeOfDeath));
    EventRouter::Global().RouteEvent(GameEventCode::Level_Finished);
    EnableFlame(false);
    m_motorSpeed = m_motorTorque = 0;
    // The wheels roll freely from here on, while the runners below get a motor that holds them at
    // speed 0.
    for (const Ref<WheelJoint>& joint : m_wheelJoints) {
        joint->SetMotor({0, 0});
        joint->SetMotorOn(false);
    }
    for (const Ref<WheelJoint>& joint : m_wheelJointsRunners) {  // they lock
        joint->SetMotor({0, 10000});
        joint->SetMotorOn(true);
    }
    if (m_truckAudio) m_truckAudio->TransitionToMainSnapshot();
    m_reversing = m_reversingBoat = false;
    if (const Level* level = Game::Level(); level && level->PlayerRaceRecorder())
        level->PlayerRaceRecorder()->SetEnabled(false);

    const bool isMascot = m_causeOfDeath == CauseOfDeath::Mascot;
    // A lost mascot is given time to be seen: 1.5 seconds in all until the results, against 0.3
    // for the other causes.
    co_await Seconds(isMascot ? 1.25 : 0.2);
    // ResetPosition clears m_dead but doesn't stop this routine, so the flag has to be read again
    // after each wait.
    if (!m_dead) co_return;  // a new run has begun meanwhile
    if (Level* level = Game::Level()) level->FinishRace();
    co_await Seconds(isMascot ? 0.25 : 0.1);
    if (!m_dead) co_return;

    // Fetched anew, because the level may have changed during the waits.
    Level* level = Game::Level();
    const Save* save = SaveManager::Current();
    if (!level) co_return;
    // In the intro the player goes straight into another try and sees no results.
    if (save && save->m_onboardingStep == OnBoardingStep::Intro)
        level->Reset(false);
    else
        level->ShowResults();
}

// --- The explosion's own object, kept across stages

void TruckController::LoadDeathEffect() {
    const Object* stored = m_previewMode ? nullptr : ResourceManager::LoadResource<Object>("ExplosionDeath");
    // A second call keeps the explosion that is already there, so a truck owns one at most.
    if (!stored || m_deathEffect) return;
    m_deathEffect = &Clone(*stored, {.position = Vec3(0)});
    m_deathEffect->SetTag("TruckAsset");
    GetWorld().KeepAcrossScenes(*m_deathEffect);
}

// The object outlives its scene, so the truck has to destroy it itself. Clearing the reference
// lets LoadDeathEffect make a new one.
void TruckController::UnloadDeathEffect() {
    if (!m_previewMode) DestroyNow(m_deathEffect.Get());
    m_deathEffect = nullptr;
}

// Just the look and the sound: no force, no debris, and the truck stays as it is.
void TruckController::PlayRespawnDeathEffect() {
    if (m_antennaSections.empty() || !m_deathEffect) return;
    m_deathEffect->SetPosition(m_antennaSections.back()->GetObject().Position());
    if (auto* particles = m_deathEffect->Find<ParticleSystem>()) particles->Play();
    if (m_truckAudio) m_truckAudio->Explode();
}

// --- Whole again

// In this order: what is placed by the shells comes after them, and bodies that
// left the simulation get poses and masses before they return.
void TruckController::ResetPosition(bool isReplay, Vec2 position, float angle, Vec2 velocity, float angularVelocity) {
    if (!m_rigidbodyNear || !m_rigidbodyFar) return;
    EachBody([](Body& body) { body.SetEnabled(false); });
    const Level* level = Game::Level();
    // Has to be worked out before m_dead and m_hasFinished are cleared further down. A dead truck
    // put at x = -5 is held still, while one put at x = 120 moves on at once.
    const bool isFrozen = level && position.x < 0 && (m_dead || m_hasFinished || !level->HasRaceStarted());
    for (Body* shell : {m_rigidbodyNear.Get(), m_rigidbodyFar.Get()}) {
        if (isFrozen) shell->SetKinematic(true);  // until the race starts
        shell->SetPose(position, angle);
        shell->SetVelocity(velocity);
        shell->SetAngularVelocity(angularVelocity);
    }
    PlaceArtShell();
    // Reads the pose of the near shell, which the loop above has just set.
    ResetWheelPositions(velocity, angularVelocity);

    m_isReplay = isReplay;
    m_dead = false;
    m_causeOfDeath = CauseOfDeath::None;
    m_courseDistance = 0;
    m_timeOfDeath = std::numeric_limits<float>::infinity();
    m_outOfFuelDeathTrigger = false;
    m_forceMascotBreak = -1;  // or a break that was on its way kills the fresh truck
    ResetAntennaSections(velocity, angularVelocity);

    ShowWhatExplodes(true);
    // Takes off the lock that Die put on the runners.
    for (const Ref<WheelJoint>& runner : m_wheelJointsRunners) {
        runner->SetMotor({0, 0});
        runner->SetMotorOn(false);
    }
    const auto forget = [](const Ref<GroundDetector>& sensor) {
        if (sensor) sensor->Forget();
    };
    for (const auto& sensor : m_groundDetectorsShell) forget(sensor);
    for (const Axle& axle : m_axles) {
        forget(axle.m_groundDetectorLeft);
        forget(axle.m_groundDetectorRight);
    }
    for (const auto& sensor : m_debrisGroundDetectors) {
        if (!sensor) continue;
        sensor->SetTouchedRavineDeathTrigger(false);
        sensor->SetRavineDeathTriggeredPosition({0, 0});
    }
    for (const DebrisPiece& piece : m_debris) {
        if (piece.object) piece.object->SetActive(false);
    }
    // Seats the driver by the shell's new pose; the explosion position is not used in this
    // direction.
    AttachCharacter(true, {0, 0});

    if (m_touchLook && IsPlayer()) {
        m_touchLook->m_trackTarget = m_touchLook->m_resetSpring = true;
        m_touchLook->Reset();
    }
    if (m_truckAudio) m_truckAudio->OnStart();
    m_leftInput = m_rightInput = false;
    // A replay starts with whatever fuel level is left.
    if (!isReplay) RefillFuel();
    m_hasFinished = m_hasSetNewRecord = m_usedBrake = false;
    // Joints and contacts remember what they held in the last step; these begin afresh.
    EachBody([](Body& body) { body.SetEnabled(true); });
    for (const Ref<Joint>& joint : m_joints) {
        if (!joint) continue;
        joint->SetEnabled(false);
        joint->SetEnabled(true);
    }
    m_boostTimer = m_boostEffectAlpha = 0;
    m_motorSpeed = m_motorTorque = m_thrust = m_averageWheelSlip =
        0;  // or gas held over the reset has full torque at once
    m_reversing = m_reversingBoat = false;
    SetSuperchargedState(false);
    EnableFlame(false);
}

void TruckController::ResetWheelPositions(Vec2 velocity, float angularVelocity) {
    if (!m_rigidbodyNear) return;
    const Body& shell = *m_rigidbodyNear;
    for (Axle& axle : m_axles) {
        axle.m_broken = false;
        if (axle.m_wheelLeft) axle.m_wheelLeft->SetLocalPosition(axle.m_wheelLeftStartPos);
        if (axle.m_wheelRight) axle.m_wheelRight->SetLocalPosition(axle.m_wheelRightStartPos);
        for (const Ref<Object>& wheel : {axle.m_wheelColliderLeft, axle.m_wheelColliderRight}) {
            auto* circle = wheel ? wheel->Find<CircleCollider>() : nullptr;
            if (!circle) continue;
            // A turned wheel would get its radius with a rounding error.
            if (Body* body = wheel->Find<Body>()) body->SetAngle(shell.Angle());
            // Undoes any change made to the collider's size during the run.
            circle->SetRadius(axle.m_wheelRadius);
        }
    }
    for (const Ref<WheelJoint>& joint : m_wheelJoints) {
        Body* wheel = joint ? joint->Connected() : nullptr;
        if (!wheel) continue;
        Vec2 place = shell.PointToWorld(joint->Anchor());
        const auto* circle = wheel->Find<CircleCollider>();
        // Before x = 0 a wheel is set down exactly on the ground: with a radius of 0.5 its centre
        // goes to y = 0.5, whatever the anchor says. Runners stay at their anchors.
        if (circle && !IsRunner(KindOf(*wheel)) && shell.Position().x < 0)
            place.y = circle->Radius();  // there the ground is at 0
        wheel->SetPose(place, shell.Angle());
        wheel->SetMass(MassOf(*wheel));
        wheel->SetContinuous(false);
        wheel->SetVelocity(velocity);
        wheel->SetAngularVelocity(angularVelocity);
        // A joint that was switched off holds its wheel again, now that the wheel is back in
        // place.
        joint->SetEnabled(true);
    }
}

void TruckController::ResetAntennaSections(Vec2 velocity, float angularVelocity) {
    for (const auto& section : m_antennaSections) {
        if (section) section->Reset(velocity, angularVelocity);
    }
    m_bombAudioStarted = false;
}
