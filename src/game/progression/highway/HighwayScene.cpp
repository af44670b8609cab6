/*
 * Drives a copy of the player's truck along an endless straight road, from checkpoint to
 * checkpoint. OnStep leads the truck's two shells; OnFrame blends the time scale, lays road ahead
 * and sends ShowCards when the truck passes the checkpoint. NextMile lets time run again, and
 * QueryReady_Continue puts up the next checkpoint, which arms the trigger anew. Abandoning raises
 * m_isExploding, after which the shells are left to physics and FailExit follows. If no truck
 * could be made, the driving and the checkpoints are skipped.
 */
#include "game/progression/highway/HighwayScene.h"

#include <algorithm>

#include "engine/physics/Body.h"
#include "engine/physics/Collider.h"
#include "engine/render/ParticleSystem.h"
#include "engine/scene/World.h"
#include "foundation/EventCodes.h"
#include "foundation/EventSubscriptions.h"
#include "foundation/ResourceManager.h"
#include "game/presentation/TouchLook.h"
#include "game/progression/highway/HighwayEventCode.h"
#include "game/progression/highway/HighwayManager.h"
#include "game/shell/Game.h"
#include "game/shell/Player.h"
#include "game/vehicle/Truck.h"
#include "game/vehicle/TruckController.h"

COMPONENT(HighwayPresent)
COMPONENT(HighwayRoad)
COMPONENT(HighwaySceneManager)

namespace {

constexpr double k_secondsToExit = 3.5;  // of game time, to see where the truck lands

void Tell(EnumValue event, const Value& parameter = {}) { EventRouter::Global().RouteEvent(event, parameter); }

void MoveTo(Object& object, float x) {
    const Vec3 at = object.Position();
    object.SetPosition({x, at.y, at.z});
}

}  // namespace

// --- What stands at the road

void HighwayPresent::Explode() {
    m_present->SetActive(false);
    m_particlesIdle->Stop();
    m_particlesIdle->Clear();
    m_particlesExplode->Play();
}

// Undoes Explode, since the same two presents are used in turn for all checkpoints.
void HighwayPresent::ResetPresent() {
    m_present->SetActive(true);
    m_particlesIdle->Play();
    m_particlesExplode->Stop();
    m_particlesExplode->Clear();
}

void HighwayRoad::LeadTo(float x) {
    if (m_pieces.size() < 2) return;
    // Once the truck has left the second piece, the first goes to the far end, which keeps one
    // piece behind it. With length 100 and pieces at 0, 100 and 200, a truck at 160 is past 150:
    // the piece at 0 moves to 300, and the loop stops at 250. The length must be above 0, or the
    // loop wouldn't end.
    while (m_pieces[1]->Position().x + m_length / 2 < x) {
        MoveTo(*m_pieces.front(), m_pieces.back()->Position().x + m_length);
        std::rotate(m_pieces.begin(), m_pieces.begin() + 1, m_pieces.end());
    }
}

// --- Life

void HighwaySceneManager::OnWake() {
    const auto hear = [this](HighwayEventCode event, void (HighwaySceneManager::*handle)()) {
        SubscribeTo(*this, event, [this, handle] { (this->*handle)(); });
    };
    hear(HighwayEventCode::Start, &HighwaySceneManager::StartHighway);
    hear(HighwayEventCode::ShowCards, &HighwaySceneManager::PauseHighway);
    hear(HighwayEventCode::NextMile, &HighwaySceneManager::ResumeHighway);
    hear(HighwayEventCode::QueryReady_Continue, &HighwaySceneManager::ContinueHighway);
    hear(HighwayEventCode::QueryReady_Abandon, &HighwaySceneManager::Explode);
    if (!m_truck) TakePlayersTruck();
}

// His own stands aside until the road is left: HighwayManager::ResetAndGetState.
void HighwaySceneManager::TakePlayersTruck() {
    const Truck* owned = Game::Player() ? Game::Player()->LoadedTruck() : nullptr;
    const std::string name = owned ? owned->Name() : std::string(Truck::k_defaultTruckType);
    const auto* stored = ResourceManager::LoadResource<TruckController>(name + "Truck");
    // Comes before the player's own truck is switched off, so that it isn't hidden when there is
    // no copy to take its place.
    if (!stored) return;
    if (owned && owned->TruckController()) owned->TruckController()->GetObject().SetActive(false);

    // Inactive at first, so that the copy beneath it sleeps until its flag is set; switching the
    // lane on wakes it.
    Object& lane = Object::Create("Truck", {.parent = &GetObject(), .isActive = false});
    m_truck = Clone(stored->GetObject(), {.parent = &lane, .position = Vec3(0, stored->m_spawnHeight, 0)})
                  .Find<TruckController>();
    m_truck->m_dizedovOrUzuzarTruck = true;  // before it wakes
    lane.SetActive(true);
    if (!owned) return;
    m_truck->SetPrestigeLevel(owned->SelectedPrestigeLevel());
    m_truck->SetMascot(owned->EquippedMascotID());
    m_truck->SetHubs(owned->EquippedHubID());
    m_truck->SetPaintJob(owned->Type(), owned->EquippedPaintJobID());
}

void HighwaySceneManager::OnStart() {
    if (!m_truck) return;
    m_truck->SetAntennaInvincibility(true);
    m_truck->ResetPosition(false, {0, m_truck->m_spawnHeight}, 0, {k_truckSpeed, 0}, 0);
    m_cameraTouchLook->m_truckControllerPlayer = m_truck;
    m_cameraTouchLook->m_truckControllerOpponent = nullptr;
    m_cameraTouchLook->m_resetSpring = true;
}

// Whoever leaves from among the cards would take the standing time along.
void HighwaySceneManager::OnDestroy() {
    if (m_timeScaleTarget != 1 || GetWorld().TimeScale() != 1) GetWorld().SetTimeScale(1);
}

// --- What it hears

void HighwaySceneManager::StartHighway() {
    PositionCheckpoint(k_cpSpawnOffsetStart);
    m_cameraTouchLook->TriggerIntroCamera();
}

void HighwaySceneManager::ResumeHighway() {
    m_revPlayed = false;
    BlendTimeTo(1, k_resumeDelay);
    m_cameraTouchLook->TriggerBoostCamera(-1);
    // Taken in game time, so the wheelie doesn't run ahead while time still stands during the
    // delay.
    m_boostStartTime = GetWorld().Time().game;
}

void HighwaySceneManager::ContinueHighway() { PositionCheckpoint(k_cpSpawnOffset); }

void HighwaySceneManager::Explode() {
    Tell(VorlaAudioEventCode::PlayOneShotSound, SoundClipNames::HtwAbandon);
    // The cards have stopped the time, and both the flight of the shells and the wait before
    // FailExit need it to run.
    BlendTimeTo(1, k_resumeDelay);
    // From here on OnStep keeps its hands off the shells, or it would overwrite the velocities
    // given below.
    m_isExploding = true;
    const std::array shells{std::pair(m_truck->RigidBodyNear(), m_truck->ColliderNear()),
                            std::pair(m_truck->RigidBodyFar(), m_truck->ColliderFar())};
    for (const auto& [body, collider] : shells) {
        // A body spins about its centre of mass, so this makes the shell tumble about its
        // collider.
        body->SetCentreOfMass(collider->Offset());
        body->SetVelocity({k_truckSpeed * k_truckExplosionForceScale, k_truckExplosionForceUp});
        body->SetAngularVelocity(k_truckExplosionTorque);
    }
    m_truck->ForceAntennaBreak(0);
    StartRoutine(LeaveAfterExplosion());
}

Routine HighwaySceneManager::LeaveAfterExplosion() {
    co_await Seconds(k_secondsToExit);
    Tell(HighwayEventCode::FailExit);
}

// --- Time

void HighwaySceneManager::PauseTime() { BlendTimeTo(0, 0); }
void HighwaySceneManager::UnPauseTime() { BlendTimeTo(1, k_resumeDelay); }

void HighwaySceneManager::BlendTimeTo(float target, float delay) {
    // Starts from the scale of this moment, not from the last target, so a blend that is broken
    // off midway goes on without a jump.
    m_timeScalePrevious = static_cast<float>(GetWorld().TimeScale());
    m_timeScaleTarget = target;
    // Real time, because game time stands still at scale 0 and could never lead out of it.
    m_timeScaleBlendStartTime = GetWorld().Time().real + delay;
}

void HighwaySceneManager::BlendTime() {
    const auto current = static_cast<float>(GetWorld().TimeScale());
    if (m_timeScaleTarget == current) return;
    const bool isSlowing = m_timeScaleTarget < current;
    const float duration = isSlowing ? m_timeScaleDownDuration : m_timeScaleUpDuration;
    const double since = GetWorld().Time().real - m_timeScaleBlendStartTime;
    // During the delay the start still lies ahead and the part is held at 0. With a delay of 0.2
    // and a duration of 0.5 seconds, it is 0 after 0.1 seconds, 0.5 after 0.45 and 1 after 0.7.
    const float part = std::clamp(static_cast<float>(since / duration), 0.0f, 1.0f);
    const Curve& curve = isSlowing ? m_timeScaleDownCurve : m_timeScaleUpCurve;
    // At the end the curve is no longer asked, so the target is reached even if the curve stops
    // short of 1.
    const float way = part >= 1 ? 1 : std::clamp(curve.At(part), 0.0f, 1.0f);
    GetWorld().SetTimeScale(m_timeScalePrevious + (m_timeScaleTarget - m_timeScalePrevious) * way);
}

// --- The way

// The shells are led along the road and into the wheelie. How high they stand is up to the springs.
void HighwaySceneManager::OnStep() {
    if (!m_truck || m_isExploding) return;
    constexpr auto step = static_cast<float>(World::k_step);
    const double since = GetWorld().Time().game - m_boostStartTime;
    const float wheelie = std::clamp(static_cast<float>(since / m_wheelieDuration), 0.0f, 1.0f);
    // ResumeHighway lowers this, so the sound comes once for each boost and not at every step.
    if (!m_revPlayed) {
        m_revPlayed = true;
        Tell(VorlaAudioEventCode::PlayOneShotSound, SoundClipNames::HtwRev);
    }
    // Both shells aim at one point, a step ahead of the near one. At speed 20 and a step of 0.02,
    // a near shell at 10 aims at 10.4 and gets 20; a far one lagging at 9.9 gets 25 and catches
    // up.
    const float x = m_truck->RigidBodyNear()->Position().x + k_truckSpeed * step;
    const float angle = m_wheelieRotationCurve.At(wheelie);
    for (Body* shell : {m_truck->RigidBodyNear(), m_truck->RigidBodyFar()}) {
        shell->SetVelocity({(x - shell->Position().x) / step, shell->Velocity().y});
        shell->SetAngularVelocity((angle - shell->Angle()) / step);
    }
    // The flames' duration is compared with the share of the wheelie, not with seconds: 0.5 would
    // mean its first half.
    m_truck->EnableFlame(wheelie > 0.001f && wheelie < m_wheelieFlamesDuration);
}

void HighwaySceneManager::OnFrame() {
    // Before the test of the truck, so that time can still be blended without one.
    BlendTime();
    if (!m_truck) return;
    const float truck = m_truck->m_artShell->Position().x;
    m_road->LeadTo(truck);
    if (m_isExploding || m_checkpointTriggered || truck <= m_nextCheckpoint + k_checkpointTriggerOffset) return;
    // Raised before telling, so that neither the listeners' work nor the next frame can set off
    // the same checkpoint again.
    m_checkpointTriggered = true;
    Tell(HighwayEventCode::ShowCards);
    // Place 1 holds the present at this checkpoint, as PositionCheckpoint swaps the two after
    // placing one.
    m_presents[1]->Explode();
}

void HighwaySceneManager::PositionCheckpoint(float offset) {
    if (!m_truck) return;
    const float x = m_truck->m_artShell->Position().x + offset;
    HighwayPresent& present = *m_presents[0];
    MoveTo(present.GetObject(), x);
    present.ResetPresent();
    std::swap(m_presents[0], m_presents[1]);

    // On the way from QueryReady_Continue the manager has already parsed the new mile, so this is
    // the one that the checkpoint belongs to.
    const int mile = Game::HighwayManager()->CurrentState().currentStep;
    // Tested first, since multiples of 30 are also multiples of 5: mile 60 ends here, 35 in the
    // next branch and 36 in the last.
    if (mile % 30 == 0) {
        MoveTo(*m_checkpointSuperJackpot, x);
    } else if (mile % 5 == 0) {
        MoveTo(*m_checkpointJackpot, x);
    } else {
        MoveTo(*m_checkpointsNormal[0], x);
        // The two take turns, so the one just passed stays where it is while the other goes ahead.
        std::swap(m_checkpointsNormal[0], m_checkpointsNormal[1]);
    }
    m_nextCheckpoint = m_truck->TransformFar()->Position().x + offset;
    m_checkpointTriggered = false;
}
