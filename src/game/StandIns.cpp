// Neutral answers of parts that are still being built, so that the game starts.
// They are weak: the real bodies replace them as they arrive. To be deleted then.
#include <limits>

#include "game/presentation/GameCamera.h"
#include "game/presentation/TouchLook.h"
#include "game/presentation/TruckAudio.h"
#include "game/track/Level.h"
#include "game/track/stunts/StuntTracker.h"

#define STAND_IN __attribute__((weak))

STAND_IN void StuntTracker::OnWake() {}
STAND_IN void StuntTracker::OnStart() {}
STAND_IN void StuntTracker::OnFrame() {}
STAND_IN void StuntTracker::OnDestroy() {}
STAND_IN void StuntTracker::SetTruckController(TruckController*) {}
STAND_IN void StuntTracker::ApplyLatestABTestData() {}
STAND_IN void TruckAudio::OnStart() {}
STAND_IN void TruckAudio::OnFrame() {}
STAND_IN void TruckAudio::WheelImpact(float) {}
STAND_IN void TruckAudio::Impact(float) {}
STAND_IN void TruckAudio::TransitionToMainSnapshot() {}
STAND_IN void TruckAudio::FuelRefill() {}
STAND_IN void TruckAudio::Explode() {}
STAND_IN void TouchLook::OnWake() {}
STAND_IN void TouchLook::OnStep() {}
STAND_IN void TouchLook::OnLateFrame() {}
STAND_IN void TouchLook::Reset() {}
STAND_IN void TouchLook::TriggerBoostCamera(float) {}
STAND_IN void GameCamera::OnWake() {}
STAND_IN bool GameCamera::IsSeenByCamera(Vec3) const { return true; }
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
STAND_IN bool Level::PlayerHasFinished() const { return false; }
STAND_IN void Level::FinishRace() {}
STAND_IN float StuntTracker::BoostForce() const { return 10; }
STAND_IN float Level::PlayerTimeOfDeath() const { return std::numeric_limits<float>::infinity(); }
STAND_IN bool Level::PlayerIsDead() const { return false; }
STAND_IN TruckController* Level::OpponentTruckController() const { return nullptr; }
