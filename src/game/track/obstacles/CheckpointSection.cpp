/*
 * Watches each frame for the player's living truck to pass the gate's x, then reports it once and
 * swaps the art. OnEnable makes the gate ready again.
 */
#include "game/track/obstacles/CheckpointSection.h"

#include "foundation/EventCodes.h"
#include "foundation/EventRouter.h"
#include "game/multiplayer/MultiplayerManager.h"
#include "game/shell/Game.h"
#include "game/shell/Player.h"
#include "game/track/obstacles/Obstacles.h"
#include "game/vehicle/Truck.h"
#include "game/vehicle/TruckController.h"

COMPONENT(CheckpointSection)

void CheckpointSection::SetSurfaceType(int surface, bool startCap, bool endCap) {
    ShowTileOf(surface, {m_tarmacTile, m_sandTile, m_iceTile, m_snowTile, m_mudTile});
    // The caps belong to surface 0 alone, so they are hidden on any other ground whatever the
    // caller asks.
    if (m_tarmacStartCap) m_tarmacStartCap->SetActive(startCap && surface == 0);
    if (m_tarmacEndCap) m_tarmacEndCap->SetActive(endCap && surface == 0);
}

void CheckpointSection::OnEnable() {
    m_activated = false;
    ShowArt();
}

void CheckpointSection::OnFrame() {
    if (m_activated) return;
    const Player* player = Game::Player();
    const Truck* truck = player ? player->LoadedTruck() : nullptr;
    const TruckController* controller = truck ? truck->TruckController() : nullptr;
    if (!controller || controller->IsDead() || controller->PlayerPosition() <= GetObject().Position().x) return;
    // In a multiplayer challenge the gate stays inactive even when passed.
    if (const MultiplayerManager* multiplayer = Game::MultiplayerManager(); multiplayer && multiplayer->IsInChallenge())
        return;
    // Set before the event goes out, so a listener that asks IsActivated gets true, and later
    // frames stop at the first check.
    m_activated = true;
    EventRouter::Global().RouteEvent(GameEventCode::Checkpoint_Reached);
    ShowArt();
}

void CheckpointSection::ShowArt() const {
    if (m_activatedArt) m_activatedArt->SetActive(m_activated);
    if (m_notActivatedArt) m_notActivatedArt->SetActive(!m_activated);
}
