#pragma once

#include "engine/base/Enum.h"

// Names go into saves and resource names, numbers into ghosts.
ENUM(VehicleType, Micro, Tank, Supercar, Monster, Buggy, QuadBike, Amphibian, Boat, Skidoo, OpenClassic,
     NumVehicleTypes, None = 2147483647)

// Whose lane a truck drives in: `Truck::PlayerType`.
ENUM(PlayerType, Player, Opponent)
