/*
 * Draws the developer panel for the daily quests, with the goal and state of each, a button that
 * asks the server to complete one and another that starts the day anew.
 */
#include "game/progression/quests/QuestManager.h"
#include "platform/core/VorlaCore.h"
#include "platform/debug/DebugPanel.h"

DEBUG_SECTION(QuestManager, "Daily Quests", 90, &QuestManager::RenderDebug)

void QuestManager::RenderDebug() {
    auto& gui = GetWorld().Service<DebugGui>();
    if (m_currentQuestList.empty()) {
        gui.Label("Tap quest button to sync quest details.");
        return;
    }
    // Goes through the master list, so quests that aren't on today appear too.
    for (const auto& quest : m_masterQuestList) {
        gui.BeginRow();
        gui.Label(VorlaCore::LocaliseFormat(quest->data.description, {quest->actualGoal}));
        const QuestState state = GetQuestState(*quest);
        gui.Label(state == QuestState::Active ? "ACTIVE" : state == QuestState::Complete ? "COMPLETE" : "CLAIMED");
        if (state == QuestState::Active && gui.Button("Force complete")) DebugCompleteQuest(quest->data.questId);
        gui.EndRow();
    }
    if (gui.Button("Force refresh quests")) RefreshQuests();
}
