/*
 * Short ways to the truck last previewed, the manager of looks and the tournament state; both
 * pointers can be null, so test them.
 */
#pragma once

#include "game/multiplayer/MultiplayerManager.h"
#include "game/shell/Game.h"
#include "game/shell/Player.h"

// What every part of the garage asks.

inline Truck* Previewed() { return Game::Player() ? Game::Player()->LastPreviewedTruck() : nullptr; }
inline CustomisationManager* Looks() { return Game::CustomisationManager(); }
inline bool IsInTournament() { return Game::MultiplayerManager() && Game::MultiplayerManager()->IsInMultiplayer(); }
