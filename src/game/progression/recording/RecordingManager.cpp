#include "game/progression/recording/RecordingManager.h"

#include "game/shell/Game.h"
#include "game/shell/Player.h"

COMPONENT(RecordingManager)

RecordingManager* RecordingManager::Current() { return Game::Player() ? Game::Player()->RecordingManager() : nullptr; }
