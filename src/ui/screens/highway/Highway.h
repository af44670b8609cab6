#pragma once

#include "foundation/EventRouter.h"
#include "game/progression/highway/HighwayManager.h"
#include "game/shell/Game.h"

// What every part of the card road asks.

inline HighwayManager& Highway() { return *Game::HighwayManager(); }
inline HighwayManager::HighwayState& Run() { return Highway().CurrentState(); }
inline void Tell(HighwayEventCode event) { EventRouter::Global().RouteEvent(event); }
