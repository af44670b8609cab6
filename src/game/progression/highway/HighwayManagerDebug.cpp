/*
 * Draws the card road's part of the debug panel from m_state and acts at once on what a button or
 * toggle returns, mostly through the methods that the game itself uses.
 */
#include "engine/base/TextForms.h"
#include "foundation/EventCodes.h"
#include "foundation/EventRouter.h"
#include "game/progression/highway/HighwayCalculator.h"
#include "game/progression/highway/HighwayManager.h"
#include "game/shell/Save.h"
#include "platform/debug/DebugPanel.h"
#include "ui/framework/ScreenNames.h"
#include "ui/framework/VorlaScreenManager.h"

DEBUG_SECTION(HighwayManager, "Dizedov or Uzuzar", 90, &HighwayManager::RenderDebug)

void HighwayManager::RenderDebug() {
    auto& gui = GetWorld().Service<DebugGui>();
    const auto yesNo = [](bool value) { return value ? "True" : "False"; };
    gui.Label(std::string("Has Ended: ") + yesNo(m_state.ended));
    gui.Label("Step: " + std::to_string(m_state.currentStep));
    gui.Label(std::string("Is Jackpot: ") + yesNo(m_state.IsJackpot()));
    gui.Label(std::string("Is Roadblock: ") + yesNo(m_state.currentStepIsRoadblock));
    gui.Label("Time Started: " + FormatServerDate(m_state.timeStarted));
    gui.Label("Retries Purchased: " + std::to_string(m_state.retriesPurchased));
    gui.Label("");
    gui.Label("To lock/unlock the feature, mark Stage 2 as incomplete/complete.");
    // The button stands before the test of the save, so it is drawn even when there is none.
    if (Save* save = SaveManager::Current(); gui.Button("Make FTUE popup available") && save)
        save->m_hasSeenHtwFtue = false;
    if (gui.Button("Reset Progress")) {
        m_calculator->Reset();
        // Reset empties only the calculator's run; m_state would go on showing the old one without
        // this.
        GetState();
        VorlaScreenManager::RefreshTopBar();
    }
    const bool isUnderAge = gui.Toggle("User Under 18", m_isUnderAge);
    const bool hasPermission = gui.Toggle("Has Parental Permission", m_hasParentalPermission);
    // Not kept in the preferences: the next OnWake reads the test's value again.
    EnableABTest = gui.Toggle("A/B Test Access without Permission", EnableABTest);
    // The setters are called only on a difference, so a frame in which nobody touches the toggles
    // changes nothing.
    if (isUnderAge != m_isUnderAge) SetIsUnderAge(isUnderAge);
    if (hasPermission != m_hasParentalPermission) SetHasParentalPermission(hasPermission);
}
