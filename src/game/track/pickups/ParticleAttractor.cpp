/*
 * Draws the living particles of an effect towards one point, late in the frame. The point is a
 * place on the screen, another object or a named tag; tags enter and leave a list held by Game as
 * they are switched on and off, and the attractor looks through that list each frame.
 */
#include "game/track/pickups/ParticleAttractor.h"

#include <algorithm>

#include "engine/render/Camera.h"
#include "engine/render/ParticleSystem.h"
#include "game/shell/Game.h"

COMPONENT(ParticleAttractor)
COMPONENT(ParticleAttractorTag)

void ParticleAttractor::OnWake() {
    if (!m_particleSystem) m_particleSystem = Find<ParticleSystem>();
    if (!m_particleSystem) SetEnabled(false);
}

void ParticleAttractor::OnLateFrame() {
    // Its own position is the fallback when FindTarget returns true without having found a camera
    // or a tag.
    Vec3 target = GetObject().Position();
    if (!m_particleSystem || !m_particleSystem->IsPlaying() || !FindTarget(target)) return;
    if (m_particleSystem->m_isLocal) target = m_particleSystem->GetObject().PointToLocal(target);
    for (ParticleSystem::Particle& particle : m_particleSystem->Particles()) {
        // With a lifetime of 2 and 0.5 remaining, the age is 0.75.
        const float age = 1 - particle.remaining / particle.lifetime;
        // A blend of 0.1 leaves 9 of 10 metres after one frame and 8.1 after two; the clamp
        // prevents overshooting.
        particle.position += std::clamp(m_blend.At(age), 0.0f, 1.0f) * (target - particle.position);
    }
}

bool ParticleAttractor::FindTarget(Vec3& target) const {
    switch (m_attractorTargetType) {
        case AttractorTargetType::ScreenPosition:
            if (const Camera* camera = Camera::Main()) {
                const float width = static_cast<float>(camera->PixelWidth()),
                            height = static_cast<float>(camera->PixelHeight());
                target = camera->ScreenToWorld({m_screenPos.x * width, m_screenPos.y * height, m_screenPos.z});
            }
            return true;
        case AttractorTargetType::Transform:
            // A missing object returns false, so the particles keep their own motion.
            if (!m_transformTarget) return false;
            target = m_transformTarget->PointToWorld(m_transformOffsetLocal) + m_transformOffsetWorld;
            return true;
        case AttractorTargetType::AttracterTargetTag:
            if (!Game::Get()) return true;
            for (const Ref<ParticleAttractorTag>& tag : Game::ParticleAttractorTags()) {
                // The search runs on after a match, so the last tag of that name wins.
                if (tag && tag->m_tagName == m_tagName) target = tag->GetTargetPosition();
            }
            return true;
    }
    return true;
}

void ParticleAttractorTag::OnEnable() {
    if (!Game::Get()) return;
    std::vector<Ref<ParticleAttractorTag>>& tags = Game::ParticleAttractorTags();
    // Looked up first, so that enabling twice does not list the tag twice.
    if (std::ranges::find(tags, this, &Ref<ParticleAttractorTag>::Get) == tags.end()) tags.push_back(this);
}

void ParticleAttractorTag::OnDisable() {
    if (!Game::Get()) return;
    // Tags that have since been destroyed are dropped on the same pass.
    std::erase_if(Game::ParticleAttractorTags(),
                  [this](const Ref<ParticleAttractorTag>& tag) { return !tag || tag.Get() == this; });
}

Vec3 ParticleAttractorTag::GetTargetPosition() const {
    const Vec3 own = GetObject().Position();
    const Camera* camera = m_overlayCanvasElement ? Camera::Main() : nullptr;
    return camera ? camera->ScreenToWorld({own.x, own.y, m_overlayCanvasOffsetZ}) : own;
}
