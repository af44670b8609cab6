/*
 * Small components that dress the track and hardly depend on one another. Those that make copies
 * or depend on the quality level do their work in `OnWake`; colours and draw order are set in
 * `OnStart`. Two follow the main camera in `OnLateFrame`: one leapfrogs pairs of tiles so that
 * scenery goes on without end, the other raises its object with the ground. Particle bursts come
 * from a fixed pool filled on waking, so nothing is cloned during play.
 */
#include "game/presentation/Scenery.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "engine/base/Random.h"
#include "engine/physics/Collider.h"
#include "engine/render/Camera.h"
#include "engine/render/Gfx.h"
#include "engine/render/ParticleSystem.h"
#include "engine/scene/Layers.h"
#include "engine/scene/Template.h"
#include "foundation/ResourceManager.h"
#include "game/shell/Game.h"
#include "game/track/Level.h"
#include "platform/logging/VorlaLoggingController.h"

COMPONENT(ObjectTileManager)
COMPONENT(ParticleSpawnVolume)
COMPONENT(EnvironmentParticleColour)
COMPONENT(RandomStartRotation)
COMPONENT(DeactivateOnLowQuality)
COMPONENT(TemplateLoader)
COMPONENT(MeshToEdgeCollider2D)
COMPONENT(OverrideDrawOrder)
COMPONENT(RisesWithTrack)
COMPONENT(BackgroundSettings)

// --- ObjectTileManager

void ObjectTileManager::OnWake() {
    if (m_tiles.empty()) SetEnabled(false);
    for (ObjectTile& entry : m_tiles) {
        if (!entry.m_tile) continue;
        Object& tile = *entry.m_tile;
        if (tile.FindInChildren<ObjectTileManager>(Inactive::Include)) {  // its copies would copy it without end
            VorlaLoggingController::LogWarning("The tile " + tile.Name() +
                                               " must not contain an ObjectTileManager script.");
            continue;
        }

        // The joint bounds of the renderers give the tile's visible middle, which may lie away
        // from its origin. `LeapTowards` measures from that middle; without renderers the origin
        // serves.
        std::optional<Bounds> seen;
        for (const MeshRenderer* renderer : tile.FindAllInChildren<MeshRenderer>()) {
            const Bounds bounds = renderer->WorldBounds();
            seen = seen ? seen->Joined(bounds) : bounds;
        }
        entry.m_centreOffset = seen ? seen->centre.x - tile.Position().x : 0;
        // The copy starts exactly one width to the right. `LeapTowards` relies on this spacing and
        // keeps it, as each leap is two widths.
        entry.m_otherTile = &Clone(tile, {.parent = tile.Parent(),
                                          .position = tile.Position() + Vec3(entry.m_tileWidth, 0, 0),
                                          .rotation = tile.Rotation()});
    }
}

void ObjectTileManager::OnLateFrame() {
    if (!m_mainCamera) m_mainCamera = Camera::Main();
    if (!m_mainCamera) return;
    const float eye = m_mainCamera->GetObject().Position().x;
    for (ObjectTile& entry : m_tiles) {
        // A width of 0 would make a leap move nothing, and the loop below would never end. Tiles
        // refused in `OnWake` have no copy and are passed over here too.
        if (!entry.m_tile || !entry.m_otherTile || entry.m_tileWidth <= 0) continue;
        // Once is enough while driving; a truck put back to the start needs more at once.
        while (LeapTowards(eye, entry)) {
        }
    }
}

// Moves the tile farther from the camera past the nearer one, and returns whether it had to. With
// width 10, centre offset 5, tiles at 0 and 10 and the eye at 17, `a` is 12 and `b` is 2. The
// first tile leaps by 20 to 20, `a` becomes -8, and the next call finds opposite signs and stops.
bool ObjectTileManager::LeapTowards(float eye, ObjectTile& entry) {
    const float a = eye - entry.m_tile->Position().x - entry.m_centreOffset;
    const float b = eye - entry.m_otherTile->Position().x - entry.m_centreOffset;
    if (a * b <= 0) return false;  // the camera is between the two
    Object& farther = std::abs(b) < std::abs(a) ? *entry.m_tile : *entry.m_otherTile;
    farther.SetPosition(farther.Position() + Vec3((a >= 0 ? 2 : -2) * entry.m_tileWidth, 0, 0));
    return true;
}

// --- RisesWithTrack

void RisesWithTrack::OnLateFrame() {
    constexpr float k_stride = 5, k_leap = 50;         // metres of the camera: to look anew, and of a truck put back
    constexpr float k_behind = 60, k_ahead = 220;      // metres of track that count
    constexpr float k_ravine = 16;                     // metres of depth that lift nothing
    constexpr float k_riseTime = 3, k_unseen = 0.01f;  // s, m
    const Camera* camera = Camera::Main();
    const Level* level = Game::Level();
    if (!camera || !level) return;

    const float x = camera->GetObject().Position().x, moved = std::abs(x - m_lookedAt);
    // The ground is searched only after 5 m of travel, not every frame. `moved` was taken before
    // `m_lookedAt` changes, so a long jump still shows in the easing below.
    if (moved > k_stride) {
        m_lookedAt = x;
        // With the lowest ground nearby at 30 and the level's lowest point at 4, the lift is 30 -
        // 4 - 16 = 10. It is never negative, so the target height never falls below `m_lowest`.
        m_lift =
            std::max(level->LowestGround({x - k_behind, x + k_ahead}) - level->LowestPointInLevel() - k_ravine, 0.0f);
    }
    Vec3 at = GetObject().Position();
    const float missing = m_lowest + m_lift - at.y;
    if (std::abs(missing) < k_unseen) return;
    const auto seconds = static_cast<float>(GetWorld().Time().delta);
    // The exponential closes the same share of the gap in the same time at any frame rate, about
    // 63% in 3 s. After a jump of more than 50 m the whole gap is closed at once.
    at.y += missing * (moved > k_leap ? 1 : 1 - std::exp(-seconds / k_riseTime));
    GetObject().SetPosition(at);
}

// --- ParticleSpawnVolume

void ParticleSpawnVolume::OnWake() {
    m_emitTimer = m_spawnDelay;
    const Object* particles = ResourceManager::LoadResource<Object>(m_particlesTemplate);
    if (!particles) return;
    for (int i = 0; i < m_particlesCount; ++i) {
        m_instances.emplace_back(
            &Clone(*particles,
                   {.parent = &GetObject(), .position = GetObject().Position(), .rotation = GetObject().Rotation()}));
    }
}

// Waits out the delay, then replays the front instance at a random place in the volume. The frame
// that brings the timer to zero still returns, so the burst comes one frame later.
void ParticleSpawnVolume::OnFrame() {
    if (m_emitTimer > 0) {
        const FrameTime& time = GetWorld().Time();
        m_emitTimer -= static_cast<float>(m_unscaledTime ? time.realDelta : time.delta);
        return;
    }
    m_emitTimer = m_spawnDelay;
    if (m_instances.empty() || !m_instances.front()) return;

    const Vec3 low = m_spawnVolume.m_centre - m_spawnVolume.m_extents;
    const Vec3 high = m_spawnVolume.m_centre + m_spawnVolume.m_extents;
    Object& next = *m_instances.front();
    next.SetLocalPosition(
        {m_random.Float(low.x, high.x), m_random.Float(low.y, high.y), m_random.Float(low.z, high.z)});
    if (auto* particles = next.Find<ParticleSystem>()) {
        particles->Stop();
        particles->Clear();
        particles->Play();
    }
    // The instance just used goes to the back, so the one that played longest ago is always next.
    // A burst still running is cut short when the pool comes round to it.
    std::rotate(m_instances.begin(), m_instances.begin() + 1, m_instances.end());
}

void ParticleSpawnVolume::OnDisable() {
    for (const Ref<Object>& instance : m_instances) {
        auto* particles = instance ? instance->Find<ParticleSystem>() : nullptr;
        if (!particles) continue;
        particles->Stop();
        particles->Clear();
    }
}

// --- Looks

void EnvironmentParticleColour::OnStart() {
    const Level* level = Game::Level();
    auto* particles = Find<ParticleSystem>();
    if (!level || !particles) return;
    const Colour colour = [&] {
        switch (level->m_environmentType) {
            case Level::EnvironmentType::Tropical: return m_tropicalColour;
            case Level::EnvironmentType::TropicalNight: return m_tropicalNightColour;
            case Level::EnvironmentType::TropicalSunset: return m_tropicalSunsetColour;
            case Level::EnvironmentType::Canyon: return m_canyonColour;
            case Level::EnvironmentType::CanyonNight: return m_canyonNightColour;
            case Level::EnvironmentType::Snow: return m_snowColour;
            case Level::EnvironmentType::SnowNight: return m_snowNightColour;
            case Level::EnvironmentType::SnowSunset: return m_snowSunsetColour;
        }
        return Colour();
    }();
    // The alpha set on the particle system is kept. A colour of pure black serves as the switch
    // for no particles in that environment.
    particles->m_colour = {colour.r, colour.g, colour.b, particles->m_colour.a};
    particles->m_isEmitting = colour.r + colour.g + colour.b > 0;
}

void RandomStartRotation::OnWake() {
    Random random(GetObject().InstanceId());  // scenery must not use up the draws that make the track
    Vec3 angles = GetObject().LocalAngles();
    if (m_randomiseX) angles.x = random.Float(m_rangeX.x, m_rangeX.y);
    if (m_randomiseY) angles.y = random.Float(m_rangeY.x, m_rangeY.y);
    if (m_randomiseZ) angles.z = random.Float(m_rangeZ.x, m_rangeZ.y);
    GetObject().SetLocalAngles(angles);
}

void OverrideDrawOrder::OnStart() {
    if (auto* renderer = Find<MeshRenderer>()) renderer->m_sortingOrder = m_drawOrder;
}

void MeshToEdgeCollider2D::OnFrame() {
    if (!m_transfer) return;
    // The flag is a one-shot request, cleared even when the mesh or collider is missing; it must
    // be set again to retry.
    m_transfer = false;
    auto* edge = Find<EdgeCollider>();
    if (!m_mesh || !edge) return;
    // The edge runs through the vertices in the order the mesh stores them.
    edge->SetPoints({m_mesh->m_positions.begin(), m_mesh->m_positions.end()});
}

// --- By quality

void DeactivateOnLowQuality::OnWake() {
    // Quality equal to the minimum counts as enough, here and in `TemplateLoader`.
    if (Gfx::QualityLevel() >= m_qualityMinimum) return;
    if (m_destroy)
        Destroy(&GetObject());
    else
        GetObject().SetActive(false);
}

void TemplateLoader::OnWake() {
    if (Gfx::QualityLevel() < m_minQualitySetting) return;
    if (m_templatesToLoad.empty() && m_resourcesToLoad.empty()) return;
    m_templateHolder = &Object::Create("TemplateHolder", {.parent = &GetObject()});
    for (const Ref<Object>& source : m_templatesToLoad) {
        if (source) Instantiate(*source);
    }
    for (const std::string& name : m_resourcesToLoad) {
        if (const Object* source = FindTemplate(name)) Instantiate(*source);
    }
}

void TemplateLoader::Instantiate(const Object& source) {
    Object& made = Clone(source, {.parent = m_templateHolder.Get(),
                                  .position = m_templateHolder->Position(),
                                  .rotation = m_templateHolder->Rotation()});
    // Scale and angles are set relative to the holder, replacing those the source came with.
    made.SetLocalScale(Vec3(1));
    made.SetLocalAngles(m_templateRotation);
    m_loaded = true;
    if (!m_switchToOpponentLayer) return;
    // Inactive colliders are included, so parts switched on later are already on the right layer.
    for (Collider* collider : made.FindAllInChildren<Collider>(Inactive::Include)) {
        std::string layer = LayerName(collider->GetObject().Layer());
        const size_t at = layer.find("Player");
        if (at == layer.npos) continue;
        // A layer named "PlayerBody" would become "OpponentBody". If no layer has the new name,
        // the negative number leaves the collider where it was.
        const int number = LayerNumber(layer.replace(at, 6, "Opponent"));
        if (number >= 0) collider->GetObject().SetLayer(number);
    }
}
