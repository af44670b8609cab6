/*
 * Draws the two gift times as they are stored and, while the consecutive gift is still waiting, a
 * countdown with a button that ends the wait.
 */
#include "engine/base/TextForms.h"
#include "game/progression/gifts/GiftManager.h"
#include "game/shell/Game.h"
#include "platform/debug/DebugPanel.h"

DEBUG_SECTION(GiftManager, "Gifts", 90, &GiftManager::RenderDebug)

void GiftManager::RenderDebug() {
    auto& gui = GetWorld().Service<DebugGui>();
    gui.Label("Time of Next Gift: " + FormatDate(m_timeNextGiftAvailable));
    gui.Label("Time of Next Consecutive Gift: " + FormatDate(m_timeNextConsecutiveGiftAvailable));
    const TimeSpan wait = TimeToNextConsecutiveGift();
    // A gift that is due needs no countdown and no unlocking.
    if (wait <= TimeSpan()) return;
    gui.Label("Time to next gift available: " + DebugPanel::Countdown(wait));
    if (gui.Button("Unlock now")) SetTimeNextConsecutiveGiftAvailable(Game::ServerTime());
}
