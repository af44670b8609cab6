// Neutral answers for what ghosts ask of parts that are still being built. They
// are weak: the real bodies replace them as they arrive. To be deleted then.
#include "game/progression/SetLibrary.h"
#include "game/shell/Game.h"
#include "game/shell/Player.h"
#include "game/track/Level.h"
#include "game/vehicle/TruckController.h"
#include "game/vehicle/Truck.h"
#include "game/vehicle/TruckLibrary.h"
#include "platform/store/Currency.h"

#define STAND_IN __attribute__((weak))

STAND_IN bool Currency::AddToBalance(Amount&, bool, bool) { return false; }
STAND_IN void Currency::ClaimOfflineCurrency(int32_t) {}
STAND_IN DateTime Game::ServerTime() { return {}; }
STAND_IN float Level::GetLevelDistance() const { return 0; }
STAND_IN float Level::RaceTime() const { return 0; }
STAND_IN std::string Player::GetFriendAlias(const std::string& name) { return name; }
STAND_IN std::string Player::TruckName() const { return {}; }
STAND_IN StageInfo* SetLibrary::FindStageById(int32_t) const { return nullptr; }
STAND_IN std::string Truck::EquippedHubID() const { return {}; }
STAND_IN std::string Truck::EquippedMascotID() const { return {}; }
STAND_IN std::string Truck::EquippedPaintJobID() const { return {}; }
STAND_IN void TruckController::Boost() {}
STAND_IN void TruckController::BreakAxle(int) {}
STAND_IN void TruckController::ForceAntennaBreak(int) {}
STAND_IN void TruckController::PlayRespawnDeathEffect() {}
STAND_IN void TruckController::ResetAntennaSections(Vec2, float) {}
STAND_IN void TruckController::ResetPosition(bool, Vec2, float, Vec2, float) {}
STAND_IN void TruckController::SetAntennaInvincibility(bool) {}
STAND_IN Truck* TruckLibrary::GetTruck(std::string_view) const { return nullptr; }
