/*
 * Measures how far each of a car's three bodies has sunk and turns that into a crush from 0 to 1
 * for the shader. OnStart records the starting poses that all later work relies on, so nothing is
 * measured before it. Each late frame then reads the heights, weakens parts that give way, holds
 * the bodies in line and passes the crush on. While both trucks are far the bodies can be frozen
 * instead, unless a forced update is pending.
 */
#include "game/track/obstacles/CarCrushController.h"

#include <algorithm>
#include <cmath>

#include "engine/physics/Body.h"
#include "engine/physics/Collider.h"
#include "engine/render/ParticleSystem.h"
#include "foundation/EventRouter.h"
#include "game/presentation/SoundEvents.h"
#include "game/track/obstacles/Obstacles.h"

COMPONENT(CarCrushController)

namespace {
// Multiplies a squared distance, so 0.35 brings the sound to about 0.59 of the real distance.
constexpr float k_soundNearness = 0.35f;  // cars are heard as if they were nearer
}

void CarCrushController::OnWake() {
    MeshRenderer* renderer = Find<MeshRenderer>();
    // Without a renderer and material m_renderer stays empty, and OnStart then switches the
    // component off.
    if (!renderer || !renderer->SharedMaterial()) return;
    m_renderer = renderer;
    PassToShader();  // while the stage loads, for it makes a material
}

void CarCrushController::OnStart() {
    if (!m_colliderFront || !m_colliderMiddle || !m_colliderRear || !m_renderer) {
        SetEnabled(false);
        return;
    }
    const std::array colliders{m_colliderFront, m_colliderMiddle, m_colliderRear};
    for (size_t i = 0; i < m_parts.size(); ++i) {
        const Object& object = colliders[i]->GetObject();
        m_parts[i] = {colliders[i], object.Find<Body>(), object.LocalPosition(), object.LocalRotation()};
        if (!m_parts[i].body) {
            SetEnabled(false);
            return;
        }
    }
    // From here on OnEnable may reset the car; before this the parts have no poses to return to.
    m_started = true;
    ResetCrush();
}

void CarCrushController::OnEnable() {
    EnablePhysics(true);
    if (m_started) ResetCrush();
}

// Leaves each part's crush as it was: the next late frame works it out again from the restored
// height, and m_forceUpdate makes that happen even with the trucks far away.
void CarCrushController::ResetCrush() {
    for (Part& part : m_parts) {
        if (!part.body) continue;
        Object& object = part.body->GetObject();
        object.SetLocalPosition(part.startPosition);
        object.SetLocalRotation(part.startRotation);
        part.startHeight = object.Position().y;  // the level may have moved the car
        part.body->SetMass(m_initialMass);
    }
    m_forceUpdate = true;
}

void CarCrushController::OnRestartLevel() {
    ResetCrush();
    // Run at once, so that the shader shows the car whole without waiting for the next late frame.
    OnLateFrame();
}

void CarCrushController::EnablePhysics(bool value) {
    for (const Ref<Collider>& collider : {m_colliderFront, m_colliderMiddle, m_colliderRear, m_colliderStatic}) {
        if (collider) collider->SetEnabled(value);
    }
}

void CarCrushController::SetKinematic(bool value) {
    for (const Part& part : m_parts) {
        if (part.body) part.body->SetKinematic(value);
    }
}

bool CarCrushController::AreTrucksFar() const {
    const float x = GetObject().Position().x;
    // Only x counts, and one truck within the threshold is enough to keep the car alive.
    return std::abs(m_playerPosition - x) > m_updateThreshold && std::abs(m_opponentPosition - x) > m_updateThreshold;
}

void CarCrushController::OnLateFrame() {
    if (!m_started || !m_renderer) return;
    if (m_useDistanceOptimisation && !m_forceUpdate && AreTrucksFar()) {
        SetKinematic(true);
        return;
    }
    SetKinematic(false);
    bool isDeeper = false;
    for (Part& part : m_parts) {
        // Measured before HoldInPlace moves the body. With 0.3 metres for a full crush, 0.09 sunk
        // gives 0.3, past the default threshold of 0.2; a body pushed above its start counts as 0.
        const float sunk = part.startHeight - part.body->GetObject().Position().y;
        const float crush = std::clamp(sunk / m_crushDistance, 0.0f, 1.0f);
        isDeeper |= crush > part.crush;
        part.crush = crush;
        // The mass doubles as the mark that a part has given way, so the glass bursts once and not
        // each frame. ResetCrush puts the first mass back and so arms it again.
        if (crush > m_collapseThreshold && part.body->Mass() != m_collapseMass) {
            part.body->SetMass(m_collapseMass);
            ThrowGlass(part);
        }
        HoldInPlace(part);
    }
    PassToShader();
    // The sound is for parts that went deeper since the last look; a car that rests or was reset
    // stays silent.
    const auto distance = isDeeper ? SquaredDistanceToCamera(GetObject()) : std::nullopt;
    if (distance) EventRouter::Global().RouteEvent(AudioEventCode::BridgeCrumble, k_soundNearness * *distance);
    m_forceUpdate = false;
}

void CarCrushController::ThrowGlass(const Part& part) const {
    constexpr int k_shards = 12;
    if (!m_glass) return;
    m_glass->GetObject().SetPosition(Vec3(part.collider->Bounds().Centre(), GetObject().Position().z));
    m_glass->Emit(k_shards);
}

// It may only sink: never rise above its start, slide or tilt.
void CarCrushController::HoldInPlace(Part& part) const {
    Object& object = part.body->GetObject();
    const Vec3 start = part.startPosition;
    object.SetLocalPosition({start.x, std::min(object.LocalPosition().y, start.y), start.z});
    object.SetLocalRotation(part.startRotation);
    part.body->Stop();
}

void CarCrushController::PassToShader() {
    Material& material = m_renderer->GetMaterial();  // its own, so that each car sinks alone
    static const Name k_corners[3][2] = {{Name("_CarCrushingFL"), Name("_CarCrushingFR")},
                                         {Name("_CarCrushingML"), Name("_CarCrushingMR")},
                                         {Name("_CarCrushingRL"), Name("_CarCrushingRR")}};
    for (size_t i = 0; i < m_parts.size(); ++i) {
        // Both corners of a part get the same value, since one body carries the full width of the
        // car.
        for (const Name& corner : k_corners[i]) material.SetFloat(corner, m_parts[i].crush);
    }
}
