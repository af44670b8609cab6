#pragma once

#include "engine/base/Enum.h"

// How a run ended.
ENUM(CauseOfDeath, None, Mascot, NoFuel, Fell, Restart, Exploded, MPBackup)
