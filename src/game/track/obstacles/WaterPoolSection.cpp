/*
 * Shows splashes with a fixed set of effects, cloned once at the start. OnStep empties the list of
 * crossings, OnTrigger fills it with the truck colliders that cut the surface, and OnFrame gives
 * the first crossing to the first effect and so on. The list must therefore be emptied before a
 * step's triggers arrive, and it keeps its crossings for frames between two steps.
 */
#include "game/track/obstacles/WaterPoolSection.h"

#include <algorithm>

#include "engine/physics/Body.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "engine/render/ParticleSystem.h"
#include "foundation/ResourceManager.h"
#include "game/track/obstacles/Obstacles.h"

COMPONENT(WaterPoolSection)

void WaterPoolSection::OnStart() {
    const Object* source = ResourceManager::LoadResource<Object>("WaterPoolSplash");
    if (!source) return;
    const Object& pool = GetObject();
    for (int i = 0; i < m_effectCount; ++i) {
        const Object& made =
            Clone(*source, {.parent = &GetObject(), .position = pool.Position(), .rotation = pool.Rotation()});
        if (ParticleSystem* effect = made.FindInChildren<ParticleSystem>()) m_waterSplashEffects.push_back(effect);
    }
    // OnEnable sets the height too, but finds no effects before this point.
    SetWaterHeight();
}

void WaterPoolSection::SetWaterHeight() {
    static const Name k_waterHeight("_WaterHeight");
    for (const Ref<ParticleSystem>& effect : m_waterSplashEffects) {
        if (effect) effect->GetMaterial().SetFloat(k_waterHeight, GetObject().Position().y);
    }
}

void WaterPoolSection::OnStep() { m_tracked.clear(); }

void WaterPoolSection::OnTrigger(const Trigger& trigger) {
    const Body* body = trigger.other.GetBody();
    if (!body || !IsTruck(trigger.other)) return;
    const Bounds2D bounds = trigger.other.Bounds();
    const float height = GetObject().Position().y;
    // The surface must lie strictly between the collider's bottom and top: with water at 2, a
    // wheel from 1.6 to 2.4 counts, one from 2 to 2.8 doesn't.
    if (height <= bounds.low.y || height >= bounds.high.y) return;
    const Vec3 place = trigger.other.GetObject().Position();
    m_tracked.push_back({{place.x, height, place.z + m_fudgeAlongZ}, body->Velocity()});
}

void WaterPoolSection::OnFrame() {
    // Crossings beyond the number of effects get no splash, and effects without a crossing stop.
    for (size_t i = 0; i < m_waterSplashEffects.size(); ++i) {
        ParticleSystem* effect = m_waterSplashEffects[i].Get();
        if (!effect) continue;
        if (i < m_tracked.size())
            Splash(*effect, m_tracked[i]);
        else
            effect->Stop();
    }
}

void WaterPoolSection::Splash(ParticleSystem& effect, const Crossing& crossing) const {
    const Vec3 at = crossing.position;
    Object& object = effect.GetObject();
    object.SetPosition(at);
    object.LookAt({at.x + crossing.velocity.x, std::abs(at.y + crossing.velocity.y), at.z});
    const float speed = glm::length(crossing.velocity);
    // At 2 m/s this gives speed 2, size 1 and rate 10; at 10 m/s all three reach their upper
    // limits, 3, 4 and 35.
    effect.m_speedMultiplier = std::clamp(speed, m_speedMin, m_speedMax);
    effect.m_sizeMultiplier = std::clamp(0.5f * speed, m_sizeMin, m_sizeMax);
    effect.m_rateMultiplier = std::clamp(5 * speed, m_emissionMin, m_emissionMax);
    if (speed <= m_velocityThreshold)
        effect.Stop();
    else if (!effect.IsPlaying())
        effect.Play();
}
