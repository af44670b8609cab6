/*
 * Registers the manager components with COMPONENT and finds the current RecordingManager through
 * the game's player, giving null while there is no player.
 */
#include "game/progression/GameManagers.h"

#include "game/shell/Game.h"
#include "game/shell/Player.h"

COMPONENT(CustomisationManager)
COMPONENT(QuestManager)
COMPONENT(GiftManager)
COMPONENT(PlayerOffers)
COMPONENT(RecordingManager)
COMPONENT(HighwayManager)
COMPONENT(IAPManager)
COMPONENT(AdsManager)
COMPONENT(AchievementManager)
COMPONENT(AnnuityManager)

RecordingManager* RecordingManager::Current() { return Game::Player() ? Game::Player()->RecordingManager() : nullptr; }
