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

namespace {

// Those of the pool that the player has left behind, or that show nothing.
template <class T>
std::vector<T*> FindFree(const std::vector<Ref<T>>& pool, float player) {
    // Metres. What was picked up still sounds for a moment; what was missed may lie beside who turns back.
    constexpr float k_taken = 10, k_missed = 20;
    std::vector<T*> free;
    free.reserve(pool.size());
    for (const Ref<T>& shown : pool) {
        const bool isTaken = shown->Record() && shown->Record()->m_collected;
        const bool isLeft = shown->GetObject().Position().x < player - (isTaken ? k_taken : k_missed);
        if (isLeft || !shown->GetObject().IsActive()) free.push_back(shown.Get());
    }
    return free;
}

template <class T, class R>
bool IsShown(const std::vector<Ref<T>>& pool, const R& record) {
    return std::ranges::any_of(
        pool, [&](const Ref<T>& shown) { return shown->GetObject().IsActive() && shown->Record() == &record; });
}

}  // namespace

// What lies ahead gets the coins and cans that are free. Nobody touches the others: one may
// be on its way to the truck.
void Level::DealPickups(bool isAnew) {
    if (isAnew) {
        for (const Ref<CoinObject>& coin : m_coins) coin->GetObject().SetActive(false);
        for (const Ref<FuelObject>& can : m_fuel) can->GetObject().SetActive(false);
    }
    std::vector<CoinObject*> coins = FindFree(m_coins, m_playerPosition);
    std::vector<FuelObject*> cans = FindFree(m_fuel, m_playerPosition);
    // The next free one, for a thing at that place; none when it isn't to be shown.
    const auto take = [&](auto& free, const auto& pool, const auto& record, Vec3 at) {
        constexpr float k_behind = 20;  // metres
        using Shown = std::remove_reference_t<decltype(*free.front())>;
        if (free.empty() || record.m_collected || at.x < m_playerPosition - k_behind || IsShown(pool, record))
            return static_cast<Shown*>(nullptr);
        Shown* shown = free.back();
        free.pop_back();
        shown->GetObject().SetPosition(at + m_playerOffset);
        return shown;
    };
    for (size_t i = 0; i < m_levelSections.size() && !(coins.empty() && cans.empty()); ++i) {
        LevelSection& section = m_levelSections[i];
        const auto onGround = [&](Vec3 position) {
            const Vec3 at = section.ToWorld(position);
            return at + Vec3(0, NoiseAt(section, at.x), 0);
        };
        for (LevelSection::Coin& coin : section.m_coins) {
            const bool ridesOnProp = coin.m_lockToProp && GetPropFromID(static_cast<int>(i), coin.m_propToLockTo);
            CoinObject* shown =
                take(coins, m_coins, coin, ridesOnProp ? section.ToWorld(coin.m_position) : onGround(coin.m_position));
            if (!shown) continue;
            shown->SetValue(coin.m_value);
            shown->ResetCoin();
            shown->SetCoin(&coin);
            shown->GetObject().SetActive(true);
        }
        for (LevelSection::Fuel& can : section.m_fuel) {
            FuelObject* shown = take(cans, m_fuel, can, onGround(can.m_position));
            if (!shown) continue;
            shown->SetFuel(&can);
            shown->GetObject().SetActive(true);
        }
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
    if (hasPlayerMoved) DealPickups(!m_playerPositionStepped);
    if (!hasPlayerMoved && ghost == m_opponentPositionStepped) return;
    m_playerPositionStepped = player;
    m_opponentPositionStepped = ghost;

    Window ofPlayer{player - k_behind, player + k_ahead}, ofGhost{ghost - k_behind, ghost + k_aheadOfGhost};
    if (!m_preBuildTrackOn) {  // nothing may wake where there is no ground
        const Window ground = m_hills->Shown();
        for (Window* window : {&ofPlayer, &ofGhost}) {
            const float first = ground.from + Hills::k_asleepAtEnds;
            *window = {std::max(window->from, first), std::min(window->to, ground.to - Hills::k_asleepAtEnds), first};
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
