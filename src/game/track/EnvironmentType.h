#pragma once

#include "engine/base/Enum.h"

// The look of a stage. Templates, pictures and lighting begin with its name.
ENUM(EnvironmentType, Tropical, TropicalNight, Snow, SnowNight, Canyon, CanyonNight, TropicalSunset, SnowSunset)
