/*
 * Collects what one body touches in a physics step and drives the particles of its wheel from
 * that. OnStep moves the grounded, water and surface states into the fields for the previous step
 * and clears the current ones; OnContact and OnTrigger then fill them again.
 * SetWheelSlipParticleProperties chooses its effect by the current surface, so it has to run
 * before the next OnStep resets that to Tarmac.
 */
#include "game/vehicle/GroundDetector.h"

#include <algorithm>
#include <glm/geometric.hpp>

#include "engine/physics/Body.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "engine/render/ParticleSystem.h"
#include "engine/scene/Layers.h"
#include "game/shell/Game.h"
#include "game/track/Level.h"

COMPONENT(GroundDetector)

namespace {

// Removes the part along the normal, which must have length 1: (3, -2) over (0, 1) leaves (3, 0).
Vec2 Along(Vec2 velocity, Vec2 normal) { return velocity - normal * glm::dot(normal, velocity); }

}  // namespace

void GroundDetector::OnWake() {
    m_rigidbody = Find<Body>();
    m_hillPlayerLayer = LayerNumber("Hill Player");
    m_hillPropsLayer = LayerNumber("Hill Props");
}

void GroundDetector::OnEnable() {
    m_touchedRavineDeathTrigger = false;
    m_wasGrounded = false;
    m_ravineDeathTriggeredPosition = {0, 0};
}

Body* GroundDetector::Rbody() {
    // Looks again while none is held, so a body added after OnWake is still found.
    if (!m_rigidbody) m_rigidbody = Find<Body>();
    return m_rigidbody.Get();
}

Vec3 GroundDetector::ContactPoint() const { return Vec3(m_contact, GetObject().Position().z); }

void GroundDetector::OnStep() {
    // These copies must come before the clearing below, or the previous step would be lost.
    m_wasGrounded = m_isGrounded;
    m_wasInWater = m_isInWater;
    m_isGrounded = m_isInWater = false;
    m_touchingHill = m_touchingRavineDeathTrigger = m_touchingExplosionDeathTrigger = false;
    m_waterBounds = Vec3(0);
    m_wheelVelocityNormalDot = 0;
    m_slip = m_tangentWheelVelocity = m_groundNormal = m_relativeVelocity = {0, 0};
    m_previousSurfaceType = m_currentSurfaceType;
    // A body in the air thus counts as on Tarmac, and coming back to mud is a new landing.
    m_currentSurfaceType = LevelSection::SurfaceType::Tarmac;
    // Far enough from an edge for the spray to have its full strength.
    m_distanceToEdge = 1000;

    const Body* body = Rbody();
    // Gives ContactPoint a usable place in a step without contact.
    m_contact = body ? body->Position() : Vec2(GetObject().Position());
    // OnContact measures the impact with this velocity from before the reports, not with the one
    // the body has by then.
    m_rigidbodyVelocityPrev = body ? body->Velocity() : Vec2(0);
}

void GroundDetector::Forget() {
    // The first call moves the current state into the previous one, and the second overwrites that
    // with the cleared state.
    OnStep();
    OnStep();
}

void GroundDetector::OnContact(const Contact& contact) {
    m_isGrounded = true;
    m_relativeVelocity = contact.relativeVelocity;
    const int layer = contact.other.GetObject().Layer();
    m_touchingHill = layer == m_hillPlayerLayer || layer == m_hillPropsLayer;

    const Body* body = Rbody();
    if (!body) return;
    if (m_isWheel) {
        // Only the hill is asked for its surface; touching a prop on another layer doesn't change
        // it.
        if (const Level* level = m_touchingHill ? Game::Level() : nullptr) {
            m_currentSurfaceType = level->GetSurfaceTypeFromPosition(contact.point.x, m_distanceToEdge);
        }
        m_contact = contact.point;
        m_groundNormal = contact.normal;
        const Vec2 otherVelocity = contact.otherBody ? contact.otherBody->VelocityAt(contact.point) : Vec2(0);
        // Measured at the contact point, so the wheel's spin counts: a wheel that rolls freely on
        // still ground has no slip. Taking off the other body's velocity keeps a ride on something
        // moving from looking like slip.
        m_slip = Along(body->VelocityAt(contact.point), contact.normal) - Along(otherVelocity, contact.normal);
    }
    m_tangentWheelVelocity = Along(body->Velocity(), contact.normal);
    // Falling at (3, -4) onto a normal of (0, 1) gives -4.
    m_wheelVelocityNormalDot = glm::dot(contact.normal, m_rigidbodyVelocityPrev);
}

void GroundDetector::OnTrigger(const Trigger& trigger) {
    if (!trigger.other.IsTrigger()) return;
    const std::string& tag = trigger.other.GetObject().Tag();
    if (tag == "RavineDeathTrigger") {
        // Only the first touch sets the position; later ones keep it until the flag is cleared.
        if (!m_touchedRavineDeathTrigger) {
            const Body* body = Rbody();
            m_ravineDeathTriggeredPosition = body ? body->Position() : Vec2(GetObject().Position());
        }
        m_touchingRavineDeathTrigger = m_touchedRavineDeathTrigger = true;
    } else if (tag == "ExplosionDeathTrigger") {
        m_touchingExplosionDeathTrigger = true;
    } else if (tag == "Water") {
        const Bounds2D water = trigger.other.Bounds();
        m_isInWater = true;
        m_waterBounds = {water.low.x, water.high.x, water.high.y};
    }
}

// --- What the wheel throws up

void GroundDetector::SetWheelSlipInstance(std::string_view surfaceType, Object* instance) {
    if (const auto surface = EnumFromName<LevelSection::SurfaceType>(surfaceType)) {
        m_wheelSlip[static_cast<size_t>(*surface)].instance = instance;
    }
}

void GroundDetector::SetWheelSlipParticles(std::string_view surfaceType, std::vector<Ref<ParticleSystem>> particles) {
    const auto surface = EnumFromName<LevelSection::SurfaceType>(surfaceType);
    if (!surface) return;
    // Multiplies what the systems already have, so handing over the same ones again would scale
    // them again.
    if (Game::TrailerCaptureMode()) {
        for (const Ref<ParticleSystem>& system : particles) {
            system->m_rateMultiplier *= 2;
            system->m_sizeMultiplier *= 1.5f;
        }
    }
    m_wheelSlip[static_cast<size_t>(*surface)].particles = std::move(particles);
}

void GroundDetector::SetWheelSlipPositions(Vec3 position) {
    for (const SlipEffect& effect : m_wheelSlip) {
        if (Object* instance = effect.instance.Get()) instance->SetPosition(position);
    }
}

void GroundDetector::SetWheelSlipLookAts(Vec3 lookAt) {
    for (const SlipEffect& effect : m_wheelSlip) {
        if (Object* instance = effect.instance.Get()) instance->LookAt(lookAt);
    }
}

void GroundDetector::DisableParticlesEmission(const std::vector<Ref<ParticleSystem>>& particles) {
    for (const Ref<ParticleSystem>& reference : particles) {
        ParticleSystem* system = reference.Get();
        if (!system) continue;
        // Particles already in the air live out their time. The object is switched off only once
        // none are left, which takes a later call.
        system->m_isEmitting = false;
        system->m_isLooping = false;
        if (system->Count() == 0 && system->GetObject().IsActive()) system->GetObject().SetActive(false);
    }
}

void GroundDetector::SetWheelSlipParticleProperties(float slipMagnitude, float sizeValue, float sizeMultiplier,
                                                    bool emit, bool emitBurst) {
    // What goes on emitting isn't stopped first: it would start afresh in every step, and slow ones never get to a
    // particle.
    const SlipEffect* emitting = emit ? &Effect(m_currentSurfaceType) : nullptr;
    // The effect in use is recognised by its address, which works because Effect returns a
    // reference into this array.
    for (const SlipEffect& effect : m_wheelSlip) {
        if (&effect != emitting) DisableParticlesEmission(effect.particles);
    }
    if (!emitting) return;

    const bool isLoose = m_currentSurfaceType == LevelSection::SurfaceType::Snow ||
                         m_currentSurfaceType == LevelSection::SurfaceType::Mud;
    // Soft ground thins out towards the end of its section, and its spray with it.
    const float edge = std::clamp(m_distanceToEdge * 0.1f, 0.0f, 1.0f);
    for (const Ref<ParticleSystem>& reference : emitting->particles) {
        ParticleSystem* system = reference.Get();
        if (!system) continue;
        // DisableParticlesEmission may have switched the object off when it ran empty.
        if (!system->GetObject().IsActive()) system->GetObject().SetActive(true);
        system->m_isLooping = true;
        // On firm ground the size runs from 1.6 to 2.8, and the distance to the edge plays no
        // part.
        if (!isLoose) {
            system->m_speedMultiplier = slipMagnitude * 0.5f;
            system->m_sizeMultiplier = 1.6f + 1.2f * std::clamp(sizeValue, 0.0f, 1.0f);
            if (emitBurst) system->Emit(3);
        } else if (!system->m_speed.IsOne()) {  // chunks
            // 4 from the edge, with a sizeValue of 0.5, this is 1 + 0.5 * 0.2 = 1.1, and chunks
            // vary from 0.55 to 1.1.
            const float size = 1 + 0.5f * std::clamp(edge * sizeValue, 0.0f, 1.0f);
            const float speed = std::max(edge * slipMagnitude, 0.01f);  // never one number: that would make it a splash
            system->m_speed = {speed * 0.5f, speed};
            system->m_size = {size * 0.5f, size};
        } else {  // splashes
            // A slip of 12 is capped at 8, which far from the edge gives a multiplier of 4.
            system->m_speedMultiplier = std::min(slipMagnitude, k_mudSplatMaxSpeed) * edge * 0.5f;
            system->m_sizeMultiplier = edge * sizeMultiplier * 1.8f;
            if (emitBurst) system->Emit(3);
        }
        system->m_isEmitting = true;
    }
}
