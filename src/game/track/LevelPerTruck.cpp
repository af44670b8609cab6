// Trucks differ in how the track treats them. These hand the measures of the
// player's truck, and where it matters the ghost's, to what stands on the track.

#include "engine/physics/Collider.h"
#include "engine/render/Sprite.h"
#include "engine/render/Texture.h"
#include "engine/scene/Layers.h"
#include "game/ghosts/RaceRecorder.h"
#include "game/track/Level.h"
#include "game/track/build/Bridges.h"
#include "game/track/build/EachObstacle.h"
#include "game/track/build/Hills.h"
#include "game/track/build/WaterPools.h"
#include "game/track/obstacles/BoosterSection.h"
#include "game/track/obstacles/CatapultSection.h"
#include "game/track/obstacles/CrumbleBridgeSection.h"
#include "game/track/obstacles/DoorDropSection.h"
#include "game/track/obstacles/DrawBridgeSection.h"
#include "game/track/obstacles/SeeSawSmashSection.h"
#include "game/track/pickups/CoinObject.h"
#include "game/track/props/PropObject.h"
#include "game/vehicle/Truck.h"
#include "game/vehicle/TruckController.h"

// Props have one set of scales, taken from the player's truck; the opponent's plays no part.
void Level::UpdatePerTruckPropValues() {
    const Truck* truck = PlayerTruck();
    if (!truck) return;
    for (const Ref<PropObject>& prop : m_props) {
        // Entries may be empty, so each is tested before use.
        if (!prop) continue;
        // The last argument is false for a truck without a controller.
        prop->UpdatePerTruckValues(truck->m_propBlastForceScale, truck->m_propWindForceScale,
                                   truck->m_propBreakForceScale, truck->m_propCollisionForceScale,
                                   truck->m_propBreakTimerScale, truck->Live().m_snowDragScale,
                                   truck->TruckController() && truck->TruckController()->m_snowSpeciality);
    }
}

void Level::UpdatePerTruckDrawbridgeValues() {
    EachObstacle<DrawBridgeSection>([&](DrawBridgeSection& bridge) {
        // The bridge does not store whose lane it is in; the name of its layer tells.
        const bool isPlayers = LayerName(bridge.GetObject().Layer()).find("Player") != std::string::npos;
        if (const std::string* name = TruckNameOfLane(isPlayers)) bridge.UpdateTruckType(*name);
    });
}

// Null when that lane has no truck or recorder, and callers then leave their obstacle as it was.
// The opponent's name comes from the recorder, not from m_opponentTruck. The pointer refers to a
// string owned elsewhere, so use it at once and don't keep it.
const std::string* Level::TruckNameOfLane(bool isPlayers) const {
    if (isPlayers) return PlayerTruck() ? &PlayerTruck()->Name() : nullptr;
    return m_opponentRaceRecorder ? &m_opponentRaceRecorder->TruckModel() : nullptr;
}

void Level::UpdatePerTruckCrumbleValues() {
    for (const auto& pool : m_pools) {
        // Pools are held by their base type, so the cast picks out the crumble bridges and gives
        // null for the others.
        const auto* bridges = dynamic_cast<const CrumbleBridges*>(pool.get());
        if (!bridges) continue;
        for (const CrumbleBridges::Row& row : bridges->Rows()) {
            for (size_t lane = 0; lane < 2; ++lane) {
                // Lane 0 is the player's and lane 1 the opponent's. All planks of a lane get the
                // same name.
                const std::string* name = TruckNameOfLane(lane == 0);
                for (const auto& plank : row.lanes[lane]) {
                    if (name) plank->UpdateTruckName(*name);
                }
            }
        }
    }
}

// A booster has a single scale, set from the player's truck alone.
void Level::UpdatePerTruckBoosterValues() {
    const Truck* truck = PlayerTruck();
    if (!truck) return;
    EachObstacle<BoosterSection>(
        [&](BoosterSection& booster) { booster.SetBoostForceScale(truck->m_boosterForceScale); });
}

// The two sides are set independently. A side without a truck keeps the scale it had, so this can
// run again once the opponent's truck is there.
void Level::UpdatePerTruckSeeSawSmashValues() {
    EachObstacle<SeeSawSmashSection>([&](SeeSawSmashSection& smash) {
        if (const Truck* truck = PlayerTruck()) smash.m_rotateForceScalePlayer = truck->m_seeSawSmashRotateForceScale;
        if (m_opponentTruck) smash.m_rotateForceScaleOpponent = m_opponentTruck->m_seeSawSmashRotateForceScale;
    });
}

// Works like the see-saw smash above, with a break scale for each side.
void Level::UpdatePerTruckDoorDropValues() {
    EachObstacle<DoorDropSection>([&](DoorDropSection& door) {
        if (const Truck* truck = PlayerTruck()) door.m_breakForceScalePlayer = truck->m_doorDropBreakScale;
        if (m_opponentTruck) door.m_breakForceScaleOpponent = m_opponentTruck->m_doorDropBreakScale;
    });
}

// Each side needs two values, the force and the height of its flap. The height goes through a
// setter, the force is a plain field; both are skipped when that truck is missing.
void Level::UpdatePerTruckCatapultValues() {
    EachObstacle<CatapultSection>([&](CatapultSection& catapult) {
        if (const Truck* truck = PlayerTruck()) {
            catapult.m_playerForceScale = truck->m_catapultForceScale;
            catapult.SetFlapHeightPlayer(truck->m_catapultFlapHeight);
        }
        if (m_opponentTruck) {
            catapult.m_opponentForceScale = m_opponentTruck->m_catapultForceScale;
            catapult.SetFlapHeightOpponent(m_opponentTruck->m_catapultFlapHeight);
        }
    });
}

// Hands over no truck values, but only tells each water pool to refresh its own.
void Level::UpdatePerTruckBuoyancyValues() {
    for (const auto& pool : m_pools) {
        if (auto* pools = dynamic_cast<WaterPools*>(pool.get())) pools->UpdateBuoyancy();
    }
}

// Held apart from m_launcherForce, which BuildRandomisedLevel() draws, so that changing trucks
// leaves the stage's own force alone.
void Level::UpdateLauncherForceScale() {
    if (const Truck* truck = PlayerTruck()) m_launcherForceScale = truck->m_launcherForceScale;
}

// The start line has a collider of its own outside m_hills and must be given its material
// separately, if it exists.
void Level::UpdateHillPhysics() {
    m_hills->UpdatePhysics();
    if (m_startlineCollider) m_startlineCollider->SetMaterial(GetHillPhysicsMaterial(m_startlineSurfaceType, true));
}

// Coins show the colour of the truck that earns them, and its icon on parts called "Icon", which none has yet.
void Level::SetupCoinsForPlayerTruck() {
    const Truck* truck = PlayerTruck();
    if (!truck || m_coins.empty()) return;
    // May be null; the coins then still get the currency's name and the colour.
    const std::shared_ptr<Sprite> icon = truck->CurrencyIcon();
    for (const Ref<CoinObject>& coin : m_coins) {
        coin->SetCurrencyName(truck->CurrencyName());
        coin->SetColour(truck->m_colour);
        if (icon) {
            coin->SetIconTexture(icon->m_texture);
            // The icon may be one part of a larger texture, so its corner and size go along. A
            // part from (0.25, 0.5) to (0.5, 0.75) gives an offset of (0.25, 0.5) and a scale of
            // (0.25, 0.25).
            coin->SetIconTextureOffset(icon->Uv().Min());
            coin->SetIconTextureScale(icon->Uv().Size());
        }
        // Comes last, when the coin has its new name, colour and icon.
        coin->ResetCoin();
    }
}
