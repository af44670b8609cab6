/*
 * Watches a sign and swaps it for flying debris once it is hit hard enough or pushed too far.
 * OnWake records the sign's pose, hides the pieces and makes the effects once, so that later races
 * only play and stop them. ResetFinishLine, which also runs on every enable, undoes a break and
 * allows the success effect again.
 */
#include "game/track/obstacles/FinishLineSection.h"

#include "engine/base/Random.h"
#include "engine/physics/Body.h"
#include "engine/render/ParticleSystem.h"
#include "game/vehicle/CollisionDetector.h"

COMPONENT(FinishLineSection)

void FinishLineSection::OnWake() {
    if (!m_master) {
        SetEnabled(false);
        return;
    }
    m_masterStartPosition = m_master->LocalPosition();
    m_masterStartRotation = m_master->LocalRotation();
    m_collisionDetector =
        &m_master->Add<CollisionDetector>([](CollisionDetector& detector) { detector.m_updateImpactPosition = true; });
    if (m_debrisGroup) {
        m_debris.RememberBodies(*m_debrisGroup, Inactive::Include);
        for (const Ref<Object>& piece : m_debris.m_parts) piece->SetActive(false);
    }
    m_breakEffectInstance = MakeEffect(m_breakEffect, &GetObject(), m_master->Position());
    for (SuccessEffectLocator& locator : m_successEffectLocators) {
        if (!locator.m_transform) continue;
        locator.m_particleInstance = MakeEffect(locator.m_effectName, locator.m_transform.Get(),
                                                locator.m_transform->Position(), locator.m_transform->Rotation());
    }
}

void FinishLineSection::ResetFinishLine() {
    if (!m_master) return;
    m_master->SetLocalPosition(m_masterStartPosition);
    m_master->SetLocalRotation(m_masterStartRotation);
    if (Body* body = m_master->Find<Body>()) {
        body->Stop();
    }
    m_master->SetActive(true);
    for (const Ref<Object>& piece : m_debris.m_parts) piece->SetActive(false);
    m_debris.Restore();
    StopEffect(m_breakEffectInstance.Get());
    for (const SuccessEffectLocator& locator : m_successEffectLocators) StopEffect(locator.m_particleInstance.Get());
    m_broken = m_successEffectPlayed = false;
}

void FinishLineSection::OnStep() {
    // A broken sign is inactive and must not break twice; the flag holds until ResetFinishLine.
    if (m_broken || !m_master) return;
    if (m_collisionDetector && m_collisionDetector->ImpactForceSquared() > m_breakForce * m_breakForce) {
        const Vec2 velocity = m_collisionDetector->ImpactRelativeVelocity();
        BreakSign(DirectionOf(velocity), glm::dot(velocity, velocity), m_collisionDetector->ImpactPosition());
        return;
    }
    // Measured from the pose taken at wake, with squares to save a root: a push of 0.3 metres
    // gives 0.09, above the 0.01 that a limit of 0.1 allows.
    const Vec3 way = m_master->LocalPosition() - m_masterStartPosition;
    if (glm::dot(way, way) <= m_breakDistance * m_breakDistance) return;
    // A slow push has no impact to read, so it passes a speed of 1 and a point one metre to the
    // left of the sign.
    BreakSign(Vec2(DirectionOf(way)), 1, m_master->Position() + Vec3(-1, 0, 0));
}

// The pieces fly between the way of the impact and straight up, those beside it slower.
void FinishLineSection::BreakSign(Vec2 impactNormal, float impactForceSquared, Vec3 impactPosition) {
    m_broken = true;
    m_master->SetActive(false);
    PlayEffect(m_breakEffectInstance.Get());

    // Halfway between the impact and straight up: a hit along (1, 0) sends the pieces up at 45
    // degrees.
    const Vec2 direction = DirectionOf(0.5f * (impactNormal + Vec2(0, 1)));
    // OnStep passes a squared speed here, despite the name, so the root is metres per second. The
    // floor of 0 keeps a negative argument from giving NaN.
    float speed = std::sqrt(std::max(impactForceSquared, 0.0f));
    for (const Ref<Object>& piece : m_debris.m_parts) {
        Body* body = piece ? piece->Find<Body>() : nullptr;
        // Pieces without a body, or with a static one, stay hidden.
        if (!body || body->GetKind() == Body::Kind::Static) continue;
        piece->SetActive(true);
        // Only the distance in depth counts: 1 at the point of impact, 0.6 at 2 metres, 0 from 5
        // metres on.
        const float nearness = std::clamp(1 - 0.2f * std::abs(impactPosition.z - piece->Position().z), 0.0f, 1.0f);
        speed *= (0.5f + 0.5f * nearness) * TheRandom().Float(0.9f, 1.2f);
        body->SetVelocity(direction * speed);
        body->SetAngularVelocity(TheRandom().Float(-180.0f, 180.0f));
    }
}

void FinishLineSection::PlaySuccessEffect() {
    if (m_successEffectPlayed) return;
    m_successEffectPlayed = true;
    for (const SuccessEffectLocator& locator : m_successEffectLocators) PlayEffect(locator.m_particleInstance.Get());
}
