/*
 * Runs one plank of a rope bridge: its hinge is checked in each step and torn for good once the
 * load is too high, until the plank is enabled again. Contacts only serve the sound, which is
 * played when a truck lands on the plank and not while it stays there.
 */
#include "game/track/obstacles/RopeBridgeSection.h"

#include "engine/audio/AudioSource.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Joint.h"
#include "engine/physics/Physics.h"
#include "engine/render/Renderer.h"
#include "foundation/EventRouter.h"
#include "game/presentation/SoundEvents.h"
#include "game/track/obstacles/Obstacles.h"

COMPONENT(RopeBridgeSection)

void RopeBridgeSection::OnWake() {
    m_rigidbody = Find<Body>();
    m_collider = Find<Collider>();
    m_hingeJoint = Find<HingeJoint>();
    m_renderer = Find<Renderer>();
    m_audioSource = Find<AudioSource>();
}

void RopeBridgeSection::OnEnable() {
    m_broken = false;
    m_firstFrame = true;
}

void RopeBridgeSection::OnStep() {
    // Hands the touch on to the step before and clears it; contacts then set it anew. This must
    // come before the returns below, as a broken plank is still heard.
    m_wasTouched = std::exchange(m_isTouched, false);
    if (!m_hingeJoint || m_broken) return;
    if (m_firstFrame) {  // tied anew where the planks lie now
        m_firstFrame = false;
        if (m_hingeJoint->IsEnabled()) {
            m_hingeJoint->SetEnabled(false);
            m_hingeJoint->SetEnabled(true);
        }
    }
    const Vec2 force = m_hingeJoint->ReactionForce();
    // Compares squares and so needs no root: with a break force of 2, a force of (1, 1) gives 2
    // against 4 and holds.
    if (glm::dot(force, force) <= m_breakForce * m_breakForce) return;
    m_hingeJoint->SetEnabled(false);
    m_broken = true;
    if (m_audioSource) m_audioSource->Play();
}

void RopeBridgeSection::OnContact(const Contact& contact) {
    if (!IsTruck(contact.other)) return;
    m_isTouched = true;
    if (m_wasTouched) return;
    if (glm::dot(contact.relativeVelocity, contact.relativeVelocity) <= k_impactThreshold) return;
    if (const auto distance = SquaredDistanceToCamera(GetObject())) {
        EventRouter::Global().RouteEvent(AudioEventCode::RopeBridge, *distance);
    }
}
