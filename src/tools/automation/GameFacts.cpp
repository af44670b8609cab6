/*
 * Answers questions about the running game by asking its parts afresh at each call; no value is
 * kept here. Where the level, truck, save or screen manager isn't there, as in menus or while the
 * game starts, the getters give empty text, 0 or false instead of failing. What comes from the
 * race goes through the level and its truck controller, while the truck's name and the coins go by
 * the truck that the player has loaded.
 */
#include "tools/automation/GameFacts.h"

#include <cmath>

#include "engine/physics/Body.h"
#include "engine/scene/World.h"
#include "game/progression/StageInfo.h"
#include "game/progression/money/Currency.h"
#include "game/shell/Game.h"
#include "game/shell/Player.h"
#include "game/shell/Save.h"
#include "game/track/Level.h"
#include "game/vehicle/Truck.h"
#include "game/vehicle/TruckController.h"
#include "phone/Phone.h"
#include "ui/framework/GestureController.h"
#include "ui/framework/VorlaScreenManager.h"
#include "ui/screens/race/UIRaceScreen.h"

COMPONENT(GameFacts)

namespace {

// Null without a level, so each getter tests it before use.
const TruckController* Driven() { return Game::Level() ? Game::Level()->PlayerTruckController() : nullptr; }
// Goes by the player and not by the level, so it can answer outside a race too.
const ::Truck* Loaded() { return Game::Player() ? Game::Player()->LoadedTruck() : nullptr; }

}  // namespace

std::string GameFacts::Screen() const {
    const VorlaScreenManager* screens = Game::ScreenManager();
    const VorlaScreenBase* screen = screens ? screens->CurrentScreen() : nullptr;
    return screen ? EnumName(screen->ScreenName()) : std::string();
}

std::string GameFacts::Popup() const {
    const VorlaScreenManager* screens = Game::ScreenManager();
    if (!screens) return {};
    std::string front;
    int order = 0;
    // A popup numbered 0 is never looked up.
    for (const auto& [name, number] : EnumTypeOf(PopupNames{}).Members()) {
        const VorlaScreenBase* popup = number ? screens->FindScreen(static_cast<PopupNames>(number)) : nullptr;
        // The highest sorting order wins, and on a tie the one listed first: of 5, 5 and 8 the
        // third is in front, of 5 and 5 the first. The test for an empty name lets the first open
        // popup in even if its order is 0 or less.
        if (!popup || !popup->IsOpen() || (!front.empty() && popup->GetHighestSortingOrder() <= order)) continue;
        front = name;
        order = popup->GetHighestSortingOrder();
    }
    return front;
}

bool GameFacts::AcceptsPresses() const { return GestureController::AcceptsPresses(); }

std::string GameFacts::OnboardingStep() const {
    const auto* save = dynamic_cast<const Save*>(VorlaSaveManager::Current());  // the test screens have another one
    return save ? EnumName(save->m_onboardingStep) : std::string();
}

std::string GameFacts::Stage() const {
    const Level* level = Game::Level();
    return level && level->StageInfo() ? level->StageInfo()->m_name : std::string();
}
std::string GameFacts::Truck() const { return Loaded() ? Loaded()->Name() : std::string(); }
float GameFacts::StageDistance() const { return Game::Level() ? Game::Level()->GetLevelDistance() : 0; }
float GameFacts::RaceTime() const { return Game::Level() ? Game::Level()->RaceTime() : 0; }
float GameFacts::Distance() const { return Driven() ? Driven()->CourseDistance() : 0; }
float GameFacts::Position() const { return Driven() ? Driven()->PlayerPosition() : 0; }
float GameFacts::Height() const { return Driven() ? Driven()->PlayerHeight() : 0; }
// The body's angle can run past a full turn; the remainder brings it back to the nearest one: 350
// gives -10 and 725 gives 5.
float GameFacts::Nose() const { return Driven() ? std::remainder(Driven()->RigidBodyNear()->Angle(), 360.0f) : 0; }
// Without a truck this is false, so false alone doesn't mean that the truck stands on the ground.
bool GameFacts::IsFlying() const { return Driven() && !Driven()->AreWheelsGrounded() && !Driven()->IsInWater(); }
float GameFacts::Fuel() const { return Driven() ? Driven()->FuelLevel() : 0; }
bool GameFacts::HasStarted() const { return Game::Level() && Game::Level()->HasRaceStarted(); }
bool GameFacts::HasFinished() const { return Game::Level() && Game::Level()->PlayerHasFinished(); }
bool GameFacts::IsDead() const { return Driven() && Driven()->IsDead(); }
std::string GameFacts::CauseOfDeath() const { return Driven() ? EnumName(Driven()->CauseOfDeath()) : std::string(); }
// The truck names the currency that its coins are counted in, so without a loaded truck there is
// no balance to ask for.
int GameFacts::Coins() const {
    return Game::Currency() && Loaded() ? Game::Currency()->GetBalance(Loaded()->CurrencyName()) : 0;
}
int GameFacts::Gems() const { return Game::Currency() ? Game::Currency()->GetBalance(Currency::k_premium) : 0; }

bool GameFacts::RecordInput(bool isOn) { return UIRaceScreen::RecordInput(isOn); }
bool GameFacts::PlaybackInput(bool isOn) { return UIRaceScreen::PlaybackInput(isOn); }

std::string GameFacts::SetPhoneOutcome(std::string operationAndOutcome) {
    // Only the first space divides: "AppPlatform.CheckDependencies fail Missing" sets "fail
    // Missing" for "AppPlatform.CheckDependencies". Without a space it throws, which a client
    // reads as an answer starting with "Error: ".
    const size_t space = operationAndOutcome.find(' ');
    if (space == operationAndOutcome.npos) throw std::runtime_error("an operation and its outcome are needed");
    const std::string operation = operationAndOutcome.substr(0, space);
    GetWorld().Service<Phone>().SetNext(operation, operationAndOutcome.substr(space + 1));
    return operation;
}
