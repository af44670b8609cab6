/*
 * Gives the truck its fuel when it touches a can. The touch marks the stage's record as collected
 * and hides the can, then goes on to the truck that the player has loaded, and ends there if none
 * is found.
 */
#include "game/track/pickups/FuelObject.h"

#include "engine/physics/Body.h"
#include "engine/physics/Physics.h"
#include "foundation/EventCodes.h"
#include "foundation/EventRouter.h"
#include "game/progression/achievements/AchievementManager.h"
#include "game/shell/Game.h"
#include "game/shell/Player.h"
#include "game/track/obstacles/Obstacles.h"
#include "game/vehicle/Truck.h"
#include "game/vehicle/TruckController.h"

COMPONENT(FuelObject)

void FuelObject::OnWake() {
    GetObject().Add<Body>([](Body& body) { body.SetKinematic(true); });
}

void FuelObject::OnTrigger(const Trigger& trigger) {
    if (!IsTruck(trigger.other)) return;
    // The record is marked apart from the object, which SetFuel can point at another record later.
    if (m_fuel) m_fuel->m_collected = true;
    GetObject().SetActive(false);

    const Player* player = Game::Player();
    const Truck* truck = player ? player->LoadedTruck() : nullptr;
    TruckController* controller = truck ? truck->TruckController() : nullptr;
    if (!controller) return;
    AchievementManager* achievements = Game::AchievementManager();
    // The level has to be read before RefillFuel, which would hide that the tank was empty.
    if (achievements && controller->FuelLevel() <= 0) achievements->RefuelWhenEmpty();
    controller->RefillFuel();
    EventRouter::Global().RouteEvent(VorlaAudioEventCode::PlayOneShotSound, SoundClipNames::FuelPickup);
    controller->OnTriggerFuel();
}
