// Neutral answers for what trucks ask of parts that are still being built. They
// are weak: the real bodies replace them as they arrive. To be deleted then.
#include "game/track/Level.h"

#define STAND_IN __attribute__((weak))

STAND_IN LevelSection::SurfaceType Level::GetSurfaceTypeFromPosition(float, float&) const { return {}; }
STAND_IN bool Level::IsPointInWater(float, float) const { return false; }
