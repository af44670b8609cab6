/*
 * Adds the stage's buttons to the debug panel: they move the player between sections, load the
 * intro stage, force a finish or quit.
 */
#include "game/presentation/TouchLook.h"
#include "game/shell/Game.h"
#include "game/track/Level.h"
#include "game/vehicle/TruckController.h"
#include "platform/debug/DebugPanel.h"

DEBUG_SECTION(Level, "Level", 90, &Level::RenderDebugPanel)

void Level::RenderDebugPanel() {
    auto& gui = GetWorld().Service<DebugGui>();
    gui.BeginRow();
    if (gui.Button("Go to intro level")) Game::Get()->LoadIntroStage();
    if (gui.Button("Next Section")) MovePlayer(1);
    if (gui.Button("Previous Section")) MovePlayer(-1);
    gui.EndRow();
    // Does nothing without a truck or after a finish, so a second press cannot end the race twice.
    // The truck gets the full distance before the race is closed.
    if (gui.Button("Finish Stage") && m_truckController && !m_truckController->HasFinished()) {
        m_truckController->SetCourseDistance(GetLevelDistance());
        m_truckController->SetHasFinished(true);  // the results ask whether it has
        FinishRace();
        ShowResults();
        if (TouchLook* camera = FollowCamera()) camera->m_trackTarget = false;
    }
    if (gui.Button("Quit")) QuitRace();
}
