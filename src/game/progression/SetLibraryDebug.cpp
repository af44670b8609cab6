/*
 * Draws the debug section for the stages and applies each click at once to the live objects.
 * Controls for the whole library come first, then one collapsible entry per stage, whose switches
 * compare what the panel returns with the state read just before.
 */
#include "engine/base/TextForms.h"
#include "foundation/EventCodes.h"
#include "foundation/EventRouter.h"
#include "game/ghosts/Leaderboard.h"
#include "game/progression/SetLibrary.h"
#include "game/progression/StageInfo.h"
#include "game/shell/Game.h"
#include "game/shell/Save.h"
#include "platform/debug/DebugPanel.h"
#include "ui/framework/ScreenNames.h"

DEBUG_SECTION(SetLibrary, "Stages", 90, &SetLibrary::RenderDebug)

void SetLibrary::RenderDebug() {
    auto& gui = GetWorld().Service<DebugGui>();
    gui.BeginRow();
    if (gui.Button("Unlock all")) UnlockAll(true);
    if (gui.Button("Reset Locks")) UnlockAll(false);
    gui.EndRow();
    if (const Save* save = SaveManager::Current()) {
        gui.BeginRow();
        gui.Label("First Level Cohort: ");
        // Without a current save there is no cohort to show, so the whole row is left out.
        SetFirstLevelCohort(gui.Toolbar({"A", "B", "C"}, save->m_firstLevelCohort));
        gui.EndRow();
    }

    const auto stages = m_stages;  // another cohort begins with other stages
    for (const Ref<StageInfo>& reference : stages) {
        StageInfo& stage = *reference;
        // A closed entry is skipped before gui.End(), which belongs only to an open one.
        if (!DebugPanel::BeginEntry(gui, stage.LocalisedName() + ": ", stage.m_expandDebug)) continue;
        const bool isUnlocked = stage.IsUnlocked(), isCompleted = stage.IsCompleted();
        // A stage that costs 0 or has no criteria still reads as unlocked after switching off,
        // since IsUnlocked() doesn't need the saved flag there.
        if (gui.Toggle(isUnlocked ? "Unlocked: " : "Locked: ", isUnlocked) != isUnlocked)
            stage.SetIsUnlocked(!isUnlocked);
        if (gui.Toggle(isCompleted ? "Completed: " : "Not Completed: ", isCompleted) != isCompleted) {
            stage.DebugSetCompleted(!isCompleted);
        }
        const bool isAvailable = stage.IsAvailableInCurrentGameState();
        if (gui.Button((isAvailable ? "Set Not Available in " : "Set Available in ") + EnumName(Game::State()))) {
            // XOR flips just the bit of the current state: 3 with state 2 becomes 1, and a second
            // click brings back 3.
            stage.m_availableGameStates ^= static_cast<int32_t>(Game::State());
            EventRouter::Global().RouteEvent(VorlaUIEventCode::RefreshContent,
                                             ValueList{ScreenNames::LevelSelect, Value()});
        }
        if (stage.HasLeaderboard()) {
            const TimeSpan wait = stage.Leaderboard()->TimeToNextGet();
            if (wait > TimeSpan()) gui.Label("Time to next leaderboard get: " + DebugPanel::Countdown(wait));
            if (gui.Button("Update Leaderboard")) stage.Leaderboard()->GetSocialLeaderboard(true);
        }
        gui.End();
    }
}
