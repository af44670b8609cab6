// Neutral answers of the level, whose race is still being built, so that the
// game starts. They are weak: the real bodies replace them. To be deleted then.
#include <limits>

#include "game/track/Level.h"

#define STAND_IN __attribute__((weak))

STAND_IN void Level::UpdatePerTruckSeeSawSmashValues() {}
STAND_IN void Level::UpdatePerTruckPropValues() {}
STAND_IN void Level::UpdatePerTruckDrawbridgeValues() {}
STAND_IN void Level::UpdatePerTruckDoorDropValues() {}
STAND_IN void Level::UpdatePerTruckCrumbleValues() {}
STAND_IN void Level::UpdatePerTruckCatapultValues() {}
STAND_IN void Level::UpdatePerTruckBuoyancyValues() {}
STAND_IN void Level::UpdatePerTruckBoosterValues() {}
STAND_IN void Level::UpdateLauncherForceScale() {}
STAND_IN void Level::SetupCoinsForPlayerTruck() {}
STAND_IN void Level::Reset(bool) {}
STAND_IN float Level::RaceTime() const { return 0; }
STAND_IN float Level::PlayerTimeOfDeath() const { return std::numeric_limits<float>::infinity(); }
STAND_IN bool Level::PlayerIsDead() const { return false; }
STAND_IN bool Level::PlayerHasFinished() const { return false; }
STAND_IN TruckController* Level::OpponentTruckController() const { return nullptr; }
STAND_IN void Level::FinishRace() {}
