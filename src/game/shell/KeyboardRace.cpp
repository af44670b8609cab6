/*
 * Turns the keyboard into pedals for the loaded truck, starts the race or the respawn on the first
 * pedal, and resets the level after a wreck or a finish. Level, truck and controller are looked up
 * anew in every frame, and nothing happens while one is missing or a screen is open. Only the
 * moment of the end is kept between frames.
 */
#include "game/shell/KeyboardRace.h"

#include "engine/input/Input.h"
#include "game/shell/Game.h"
#include "game/shell/Player.h"
#include "game/track/Level.h"
#include "game/vehicle/Truck.h"
#include "game/vehicle/TruckController.h"
#include "ui/framework/VorlaScreenManager.h"

COMPONENT(KeyboardRace)

namespace {
constexpr double k_wreckSeconds = 3;  // to look at the wreck before the next try
}

void KeyboardRace::OnFrame() {
    Level* level = Game::Level();
    const VorlaScreenManager* screens = Game::ScreenManager();
    Truck* truck = Game::Player() ? Game::Player()->LoadedTruck() : nullptr;
    TruckController* controller = truck ? truck->TruckController() : nullptr;
    if (!level || !controller || (screens && screens->CurrentScreen())) return;

    const Input& input = GetWorld().Service<Input>();
    // Both pedals share one axis, so they can't be down together; between -0.3 and 0.3 neither is.
    const bool isGas = input.Axis("Horizontal") > 0.3f, isBrake = input.Axis("Horizontal") < -0.3f;
    controller->SetRightInput(isGas);
    controller->SetLeftInput(isBrake);
    if ((isGas || isBrake) && !level->HasRaceStarted()) {
        level->SetupRace();
        level->StartRace();
    } else if ((isGas || isBrake) && level->IsWaitingForRespawnStart()) {
        level->RespawnStart();
    }

    const double now = GetWorld().Time().real;
    const bool isOver = controller->IsDead() || level->PlayerHasFinished();
    if (!isOver)
        m_deadSince = 0;
    else if (m_deadSince == 0)
        m_deadSince = now;
    const bool isTired = isOver && now - m_deadSince > k_wreckSeconds;
    // An end first seen at 100.0 leads to a reset in the first frame after 103.0. R and Space
    // don't wait, not even during a race.
    if (isTired || input.WasPressed(Key::R) || input.WasPressed(Key::Space)) {
        controller->RefillFuel();
        level->Reset(false);
        m_deadSince = 0;
    }
}
