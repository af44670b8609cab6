/*
 * Draws the stunt section of the debug panel, where the chest number, the bar's fill and its lock
 * can be changed while the game runs; a click or a moved slider takes effect in the same call.
 */
#include <algorithm>

#include "engine/base/Clock.h"
#include "engine/base/TextForms.h"
#include "game/shell/Player.h"
#include "game/track/stunts/StuntTracker.h"
#include "platform/debug/DebugPanel.h"

DEBUG_SECTION(StuntTracker, "Stunts", 90, &StuntTracker::RenderDebug)

void StuntTracker::RenderDebug() {
    auto& gui = GetWorld().Service<DebugGui>();
    gui.BeginRow();
    gui.Label("Stunt chest number:", 200);
    const int number = Player::StuntChestNumber(), chosen = gui.Toolbar({"1", "2", "3", "4+"}, std::min(number, 3));
    // Compares with the clamped index, so that a chest number of 5, shown as 4+, isn't overwritten
    // with 3.
    if (chosen != std::min(number, 3)) Player::SetStuntChestNumber(chosen);
    gui.EndRow();

    const std::optional<DateTime> time = UnlockTime();
    if (!time) {
        if (!gui.Button("Lock stunts")) return;
        SetXP(k_lockedXp);
        ResetUnlockTime();
        return;
    }
    if (IsLocked()) {
        if (gui.Button("Unlock Now")) m_xp = 0;
    } else {
        gui.BeginRow();
        gui.Label("Fill Amount:", 100);
        const float xp = gui.Slider("Fill Amount", m_xp, 0, static_cast<float>(m_xpNeededForStuntChest), 100);
        if (xp != m_xp) SetXP(xp);
        gui.Label(FormatNumber(m_xp, "F02"));
        gui.EndRow();
    }
    const TimeSpan left = *time - UtcNow();
    gui.Label("Time until next unlock: " + (left.ticks > 0 ? DebugPanel::Countdown(left) : "READY"));
    gui.BeginRow();
    if (gui.Button("Reset Timer")) ResetUnlockTime();
    // Keeps the running end date, so the bar opens when that passes; the Lock stunts button above
    // starts a full period instead.
    if (gui.Button("Lock now")) SetXP(k_lockedXp);
    gui.EndRow();
}
