/*
 * Pulls the particles of a coin effect towards a fixed point on the screen. OnStart finds the
 * camera and, if none is set, the spawner; OnFrame works out the target anew, since the camera may
 * have moved, and steers the live particles to it. A coin seen at or beyond the counter's x or y
 * has its remaining time set to 0.
 */
#include "game/track/pickups/CoinAttractor.h"

#include <algorithm>

#include "engine/render/Camera.h"
#include "engine/render/ParticleSystem.h"
#include "engine/scene/World.h"
#include "game/track/obstacles/Obstacles.h"

COMPONENT(CoinAttractor)

namespace {
constexpr float k_counterDepth = 10;  // metres in front of the camera
}

void CoinAttractor::OnStart() {
    m_mainCamera = Camera::Main();
    if (!m_coinSpawner) m_coinSpawner = Find<ParticleSystem>();
    if (m_mainCamera) m_cameraLastFrame = m_mainCamera->GetObject().Position();
}

void CoinAttractor::OnFrame() {
    if (!m_mainCamera || !m_coinSpawner || !m_coinSpawner->IsPlaying()) return;
    const Camera& camera = *m_mainCamera;
    const Object& spawner = m_coinSpawner->GetObject();
    // A multiplier of 0.9 on a screen 1920 pixels wide puts the counter at x 1728.
    const Vec3 onScreen(m_xOffsetMultiplier * static_cast<float>(camera.PixelWidth()),
                        m_yOffsetMultiplier * static_cast<float>(camera.PixelHeight()), k_counterDepth);
    const bool isLocal = m_coinSpawner->m_isLocal;
    Vec3 target = camera.ScreenToWorld(onScreen);
    // Particles of a local effect hold positions in the spawner's frame, so the target must be in
    // that frame too.
    if (isLocal) target = spawner.PointToLocal(target);

    const Vec3 cameraMove = camera.GetObject().Position() - m_cameraLastFrame;
    m_cameraLastFrame = camera.GetObject().Position();
    const float step = m_speed * static_cast<float>(GetWorld().Time().delta);
    for (ParticleSystem::Particle& coin : m_coinSpawner->Particles()) {
        coin.position += cameraMove;  // so that it keeps its place on the screen
        const Vec3 way = target - coin.position;
        // Never goes past the target: with a step of 0.2 m, a coin 0.05 m away moves just 0.05 m.
        coin.position += DirectionOf(way) * std::min(step, glm::length(way));
        const Vec3 seen = camera.WorldToScreen(isLocal ? spawner.PointToWorld(coin.position) : coin.position);
        if (seen.x >= onScreen.x || seen.y >= onScreen.y) coin.remaining = 0;
    }
}
