#include "game/progression/highway/HighwayManager.h"

COMPONENT(HighwayManager)
