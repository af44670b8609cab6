/*
 * Runs a short pooled effect: a text, an icon and a burst of particles. The particle system is
 * cloned once on waking and replayed whenever the pool enables the item. SetCoinData fills in the
 * amount and the look of the truck, and OnFrame hands the item back when its time is up.
 */
#include "game/track/pickups/PickupFX.h"

#include <algorithm>

#include "engine/animation/Animator.h"
#include "engine/render/Camera.h"
#include "engine/render/ParticleSystem.h"
#include "engine/render/Sprite.h"
#include "engine/render/TextRenderer.h"
#include "game/presentation/GameCamera.h"
#include "game/presentation/TouchLook.h"
#include "game/shell/Game.h"
#include "game/shell/Player.h"
#include "game/vehicle/Truck.h"
#include "game/vehicle/TruckController.h"

COMPONENT(PickupFX)
COMPONENT(BridgeMarker)

void PickupFX::OnWake() {
    if (!m_particleSystem) return;
    Object& made = Clone(*m_particleSystem, {.parent = &GetObject(), .position = GetObject().Position()});
    m_particleSystemInstance = made.FindInChildren<ParticleSystem>();
    if (!m_particleSystemInstance) return;
    // Kept quiet until OnEnable plays it.
    m_particleSystemInstance->Stop();
    if (m_type == PoolType::CoinFX) TintParticles();
}

void PickupFX::TintParticles() const {
    static const Name k_color("_Color");
    const Player* player = Game::Player();
    const Truck* truck = player ? player->LoadedTruck() : nullptr;
    if (!truck || !m_particleSystemInstance) return;
    Colour colour = truck->GetColour();
    // The truck's own alpha is ignored, so the particles start from a full one.
    colour.a = 1;
    m_particleSystemInstance->GetMaterial().SetColour(k_color, colour);
}

void PickupFX::OnEnable() {
    m_startTime = GetWorld().Time().game;
    if (m_text) m_text->m_colour = Colour();
    if (m_icon) m_icon->m_colour = Colour();
    if (const Camera* camera = Camera::Main(); camera && m_animator) {
        // A camera moving at 5 gives a blend of 0.5; from 10 upwards it stays at 1, and moving
        // backwards gives 0.
        m_animator->SetFloat("Blend", std::clamp(camera->Velocity().x * 0.1f, 0.0f, 1.0f));
    }
    if (!m_particleSystemInstance) return;
    // Particles left from the last use would otherwise show up again beside the new ones.
    m_particleSystemInstance->Clear();
    m_particleSystemInstance->Play();
}

void PickupFX::OnFrame() {
    PoolItem::OnFrame();
    // Counted in game time from OnEnable, so each use gets its full duration.
    if (GetWorld().Time().game - m_startTime <= static_cast<double>(m_duration)) return;
    if (PoolManager* pools = Game::PoolManager()) pools->ReturnItem(*this);
}

void PickupFX::OnLateFrame() {
    if (m_type != PoolType::StuntFX) return;
    const GameCamera* gameCamera = Game::GameCamera();
    const Camera* camera = gameCamera ? gameCamera->GetCamera() : nullptr;
    if (!camera) return;
    const float width = static_cast<float>(camera->PixelWidth()), height = static_cast<float>(camera->PixelHeight());
    // Stunt effects stay with the view: halfway across, a quarter of the height in screen
    // coordinates, and 8 in front of the camera.
    GetObject().SetPosition(camera->ScreenToWorld({0.5f * width, 0.25f * height, 8}));
}

void PickupFX::SetCoinData(const std::string& truckType, int amount) {
    if (m_text) {
        m_text->m_text = "+" + std::to_string(amount);
        // The sprite is looked up only when the truck type changes; a type without a sprite keeps
        // the icon it had.
        if (truckType != m_truckType) {
            if (m_icon && Sprite::Exists("Coin" + truckType)) m_icon->m_sprite = Sprite::Find("Coin" + truckType);
            m_truckType = truckType;
        }
    }
    // Tinted again here because the loaded truck may have changed since OnWake.
    TintParticles();
}
