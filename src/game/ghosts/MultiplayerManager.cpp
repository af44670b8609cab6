/*
 * Puts the save's next multiplayer status update 300 seconds after the present time, if there is a
 * save.
 */
#include "game/ghosts/MultiplayerManager.h"

#include "engine/base/Clock.h"
#include "game/shell/Save.h"

COMPONENT(MultiplayerManager)

void MultiplayerManager::Init() {
    constexpr double k_statusInterval = 300;  // s
    if (Save* save = SaveManager::Current()) {
        save->m_multiplayerSave.m_updateMultiplayerStatusTimer = UtcNow() + TimeSpan::FromSeconds(k_statusInterval);
    }
}
