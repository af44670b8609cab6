// What lies on the track: coins and fuel cans move ahead of the player, props
// sleep while both trucks are far away.

#include <algorithm>

#include "engine/base/Numbers.h"
#include "game/track/Level.h"
#include "game/track/build/Bridges.h"
#include "game/track/build/Hills.h"
#include "game/track/obstacles/CarCrushController.h"
#include "game/track/pickups/CoinObject.h"
#include "game/track/pickups/FuelObject.h"
#include "game/track/props/PropObject.h"
#include "game/vehicle/TruckController.h"

void Level::PlacePickups(int firstSection) {
    for (const Ref<CoinObject>& coin : m_coins) coin->GetObject().SetActive(false);
    for (const Ref<FuelObject>& can : m_fuel) can->GetObject().SetActive(false);
    size_t coins = 0, cans = 0;
    for (size_t i = static_cast<size_t>(std::max(firstSection, 0)); i < m_levelSections.size(); ++i) {
        LevelSection& section = m_levelSections[i];
        const auto onGround = [&](Vec3 position) {
            const Vec3 at = section.ToWorld(position);
            return at + Vec3(0, NoiseAt(section, at.x), 0);
        };
        for (LevelSection::Coin& coin : section.m_coins) {
            if (coin.m_collected || coins == m_coins.size()) continue;
            const bool ridesOnProp = coin.m_lockToProp && GetPropFromID(static_cast<int>(i), coin.m_propToLockTo);
            const Vec3 at = ridesOnProp ? section.ToWorld(coin.m_position) : onGround(coin.m_position);
            CoinObject& shown = *m_coins[coins++];
            shown.GetObject().SetPosition(at + m_playerOffset);
            shown.SetValue(coin.m_value);
            shown.ResetCoin();
            shown.SetCoin(&coin);
            shown.GetObject().SetActive(true);
        }
        for (LevelSection::Fuel& can : section.m_fuel) {
            if (can.m_collected || cans == m_fuel.size()) continue;
            FuelObject& shown = *m_fuel[cans++];
            shown.GetObject().SetPosition(onGround(can.m_position) + m_playerOffset);
            shown.SetFuel(&can);
            shown.GetObject().SetActive(true);
        }
        if (coins == m_coins.size() && cans == m_fuel.size()) return;
    }
}

// Looked at again whenever a truck comes to another multiple of 15 m.
void Level::UpdateWindows() {
    constexpr float k_step = 15, k_behind = 20, k_ahead = 60, k_aheadOfGhost = 40;  // metres
    const auto stepped = [&](float x) {
        return std::min(k_step * static_cast<float>(RoundToInt(x / k_step)), GetLevelDistance());
    };
    float player = stepped(m_playerPosition);
    // The camera follows the pieces.
    if (PlayerIsDead() && !m_truckController->DebrisGroundDetectors().empty()) {
        player = stepped(m_truckController->GetDebrisAveragePosition().x);
    }
    const float ghost = stepped(m_opponentPosition);
    const bool hasPlayerMoved = player != m_playerPositionStepped;
    if (!hasPlayerMoved && ghost == m_opponentPositionStepped) return;
    m_playerPositionStepped = player;
    m_opponentPositionStepped = ghost;

    Window ofPlayer{player - k_behind, player + k_ahead}, ofGhost{ghost - k_behind, ghost + k_aheadOfGhost};
    if (!m_preBuildTrackOn) {  // nothing may wake where there is no ground
        const Window ground = m_hills->Shown();
        for (Window* window : {&ofPlayer, &ofGhost}) {
            *window = {std::max(window->from, ground.from + 5), std::min(window->to, ground.to - 5)};
        }
    }
    ActivateProps(ofPlayer, ofGhost, hasPlayerMoved);
}

void Level::ActivateProps(const Window& ofPlayer, const Window& ofGhost, bool hasPlayerMoved) {
    for (const Ref<PropObject>& prop : m_props) {
        if (!prop) continue;
        const bool isGhosts = prop->PlayerType() == PlayerType::Opponent;
        if (!hasPlayerMoved && !isGhosts) continue;
        const float x = (prop->m_master ? *prop->m_master : prop->GetObject()).Position().x;
        const float behind = prop->ExtendDeactivateRange();
        const bool isSeen = ofPlayer.Has(x, behind);
        const bool isSolid = isSeen || (isGhosts && ofGhost.Has(x, behind));
        prop->EnableRendering(isSeen);
        prop->EnablePhysics(isSolid, false);
        prop->SetEnabled(isSolid);
    }
    for (const Ref<CarCrushController>& car : m_carCrushingControllers) {
        if (!car) continue;
        const Vec3 at = car->GetObject().Position();
        car->GetObject().SetActive(ofPlayer.Has(at.x) || (at.z > 0 && ofGhost.Has(at.x)));
    }
    for (const auto& pool : m_pools) {
        if (const auto* bridges = dynamic_cast<const CrumbleBridges*>(pool.get())) bridges->Activate(ofPlayer, ofGhost);
    }
}
