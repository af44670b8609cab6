/*
 * Takes a bridge piece through its stages with three flags and two timers. A truck's touch primes
 * it and starts the delay, OnFrame counts that down and lets the piece fall, and a second
 * countdown or a deep enough fall switches it off. EnableRendering and EnablePhysics work out the
 * piece's state from the flags, so the flags must be changed before either is called.
 * ResetCrumbleBridge clears them and takes a new starting height.
 */
#include "game/track/obstacles/CrumbleBridgeSection.h"

#include "engine/audio/AudioSource.h"
#include "engine/physics/Body.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "engine/render/Gfx.h"
#include "engine/render/ParticleSystem.h"
#include "foundation/EventRouter.h"
#include "game/presentation/SoundEvents.h"
#include "game/track/obstacles/Obstacles.h"

COMPONENT(CrumbleBridgeSection)

void CrumbleBridgeSection::OnWake() {
    m_rigidbody = Find<Body>();
    m_collider = Find<Collider>();
    if (!m_rigidbody) {
        SetEnabled(false);
        return;
    }
    m_rigidbody->SetKinematic(true);
    if (m_collider) m_collider->SetEnabled(true);
    if (m_masterMesh) m_masterMeshRenderer = m_masterMesh->Find<Renderer>();
    if (m_brokenMesh) {
        m_brokenMeshRenderer = m_brokenMesh->Find<Renderer>();
        // The object stays active; from here on only its renderer decides whether the cracked mesh
        // is seen.
        m_brokenMesh->SetActive(true);
    }
    if (Gfx::QualityLevel() > 0) {
        m_crumbleParticlesInstance =
            MakeEffect(m_crumbleParticles, &GetObject(), GetObject().Position(), GetObject().Rotation());
    } else if (AudioSource* source = Find<AudioSource>()) {
        source->SetEnabled(false);
    }
    EnableRendering(true);
    m_startY = GetObject().Position().y;
}

void CrumbleBridgeSection::UpdateTruckName(const std::string& truckName) {
    // Back to 1 first, so a truck without an entry does not inherit the last one's scale. If a
    // name is listed twice, the later entry wins.
    m_crumbleDelayScale = 1;
    for (const TruckModifier& modifier : m_truckModifiers) {
        if (modifier.m_truckName == truckName) m_crumbleDelayScale = modifier.m_crumbleDelayScale;
    }
}

void CrumbleBridgeSection::OnContact(const Contact& contact) {
    // Further touches do not restart the countdown.
    if (!IsTruck(contact.other) || m_crumbled || m_primed) return;
    m_primed = true;
    // Fixed at the touch: a delay of 2 with a scale of 0.5 gives 1 second, and a truck name set
    // afterwards no longer matters. At 0 the piece falls on the next OnFrame.
    m_time = std::max(m_crumbleDelay * m_crumbleDelayScale, 0.0f);
    EnableRendering(true);
}

void CrumbleBridgeSection::OnFrame() {
    const float seconds = static_cast<float>(GetWorld().Time().delta);
    Jiggle();
    // One branch runs a frame, so each change of stage takes effect on the frame after its timer
    // has run out.
    if (m_primed && m_time > 0) {
        if (m_crumbleParticlesInstance && !m_crumbleParticlesInstance->IsPlaying()) {
            PlayEffect(m_crumbleParticlesInstance.Get());
        }
        m_time -= seconds;
    } else if (m_primed && !m_crumbled) {
        Crumble();
    } else if (m_crumbled && m_crumbledTime > 0) {
        const bool isFarDown = m_startY - GetObject().Position().y > m_disableThreshold;
        // Falling past the threshold ends the countdown early by putting the timer below 0.
        m_crumbledTime = isFarDown ? -1 : m_crumbledTime - seconds;
    } else if (m_crumbled && !m_disabled) {
        SwitchOff();
    }
}

void CrumbleBridgeSection::Jiggle() {
    if (!m_brokenMesh) return;
    // The piece's x shifts the phase, so that pieces along the bridge do not all shake in step.
    const float time = m_brokenMesh->Position().x + static_cast<float>(GetWorld().Time().game);
    // Shakes only during the delay; a falling piece has its mesh straight again.
    const float angle = m_primed ? m_jiggleCurve.At(std::fmod(time * m_jiggleFrequency, 1.0f)) * m_jiggleAmplitude : 0;
    m_brokenMesh->SetLocalAngles({0, 0, angle});
}

void CrumbleBridgeSection::Crumble() {
    m_primed = false;
    m_crumbled = true;
    if (const auto distance = SquaredDistanceToCamera(GetObject())) {
        EventRouter::Global().RouteEvent(AudioEventCode::BridgeCrumble, *distance);
    }
    // Needs m_crumbled already set, for that is what frees the body from being kinematic.
    EnablePhysics(true, false);
    m_crumbledTime = m_crumbledTimer;
}

void CrumbleBridgeSection::SwitchOff() {
    m_crumbledTime = -1;
    // Until this is cleared, calls to show or simulate the piece leave it hidden and still.
    m_disabled = true;
    EnableRendering(false);
    EnablePhysics(false, false);
    // EnablePhysics has just made the body non-kinematic, since the piece still counts as
    // crumbled, so this must follow it.
    m_rigidbody->SetKinematic(true);
    StopEffect(m_crumbleParticlesInstance.Get());
    SetEnabled(false);
}

void CrumbleBridgeSection::ResetCrumbleBridge() {
    if (!m_rigidbody) return;
    if (m_collider) m_collider->SetEnabled(true);
    m_primed = m_crumbled = m_disabled = false;
    m_time = -1;
    EnableRendering(true);
    EnablePhysics(true, true);
    StopEffect(m_crumbleParticlesInstance.Get());
    // The level may have moved the piece, and the depth of the fall is measured from here.
    m_startY = GetObject().Position().y;
}

void CrumbleBridgeSection::EnableRendering(bool enable) {
    // At most one mesh is seen: the whole one before the touch, the cracked one after it, neither
    // once switched off.
    const bool isCracked = m_primed || m_crumbled;
    if (m_masterMeshRenderer) m_masterMeshRenderer->SetEnabled(enable && !isCracked && !m_disabled);
    if (m_brokenMeshRenderer) m_brokenMeshRenderer->SetEnabled(enable && isCracked && !m_disabled);
}

void CrumbleBridgeSection::EnablePhysics(bool enable, bool zeroVelocities) {
    const bool isSimulated = enable && !m_disabled;
    const bool wasSimulated = m_rigidbody->IsEnabled();
    m_rigidbody->SetKinematic(!m_crumbled);
    m_rigidbody->SetEnabled(isSimulated);
    // A body that was already simulated keeps its speed unless asked to lose it; one just switched
    // on starts from rest.
    if (!isSimulated || (wasSimulated && !zeroVelocities)) return;
    m_rigidbody->Stop();
}
