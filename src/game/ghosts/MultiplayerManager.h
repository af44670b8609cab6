#pragma once

#include "game/multiplayer/MultiplayerManager.h"
