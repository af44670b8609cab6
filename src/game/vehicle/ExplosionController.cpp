/*
 * Keeps a point effector and its collider off until TriggerExplosionForce sets a timer, then has
 * OnStep switch both on and count down until they go off.
 */
#include "game/vehicle/ExplosionController.h"

#include "engine/physics/Collider.h"
#include "engine/physics/Effector.h"
#include "platform/logging/VorlaLoggingController.h"

COMPONENT(ExplosionController)

void ExplosionController::OnWake() {
    m_pointEffector = Find<PointEffector>();
    m_collider = Find<Collider>();
    SetPushing(false);
}

void ExplosionController::SetPushing(bool isPushing) {
    if (m_pointEffector) m_pointEffector->SetEnabled(isPushing);
    if (m_collider) m_collider->SetEnabled(isPushing);
}

void ExplosionController::TriggerExplosionForce(LayerMask mask, float duration) {
    if (!m_pointEffector) {
        VorlaLoggingController::LogWarning("'" + GetObject().Name() + "' has no point effector and pushes nobody");
        return;
    }
    // Pushing begins in the next OnStep. A call during a push replaces its layers and remaining
    // time.
    m_pointEffector->SetLayers(mask);
    m_timer = duration;
}

// Switched off in the step whose end the time doesn't reach: it pushes only in those that have time left.
void ExplosionController::OnStep() {
    if (m_timer <= 0 || !m_pointEffector || !m_collider) return;
    m_timer -= static_cast<float>(GetWorld().Time().delta);
    // With 0.05 s and steps of 0.02 s the timer reads 0.03, 0.01 and -0.01: two steps push.
    SetPushing(m_timer > 0);
}
