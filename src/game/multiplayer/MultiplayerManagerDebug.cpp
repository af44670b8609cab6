/*
 * Adds a "Multiplayer" section to the debug panel that shows and edits tournament state in place.
 * A static initialiser registers the section with two functions: one finds the enabled manager,
 * the other draws it. Each pass draws the controls from the current values and writes changes
 * straight back into the manager and its season status, without asking the service.
 */
#include <algorithm>

#include "game/multiplayer/MultiplayerManager.h"
#include "game/progression/SetLibrary.h"
#include "game/shell/Game.h"
#include "platform/debug/DebugPanel.h"

static void RenderDebug(MultiplayerManager& manager);

// Only while tournaments are open.
[[maybe_unused]] static const bool g_section =
    DebugPanel::Add({.name = "Multiplayer",
                     .priority = 90,
                     .find = [](World& world) -> Component* {
                         // The cast in draw relies on this lookup, which yields nothing but a
                         // MultiplayerManager or null.
                         MultiplayerManager* manager = world.Find<MultiplayerManager>();
                         return manager && manager->IsEnabled() ? manager : nullptr;
                     },
                     .draw = [](Component& manager) { RenderDebug(static_cast<MultiplayerManager&>(manager)); }});

static void RenderReward(std::optional<TournamentReward>& reward, League league) {
    auto& gui = World::Current().Service<DebugGui>();
    if (!reward) {
        // Without a reward there is only this button, and the fields show from the next drawing
        // on.
        if (!gui.Button("Add Tournament Reward")) return;
        reward.emplace();
        reward->SetRank(1);
        reward->m_oldLeague = reward->m_newLeague = league;
        return;
    }
    constexpr int32_t k_most = 1'000'000;
    // Works on a copy, so that a change goes through SetRank instead of into the field.
    int32_t rank = reward->m_rank;
    if (DebugPanel::DebugIntControls("Rank: ", rank, 1, k_most, 1)) reward->SetRank(rank);
    const auto currency = [&gui](const char* name, int32_t& amount) {
        gui.BeginRow();
        gui.Label(name);
        // Stops at zero: 50 less 100 would be -50 and becomes 0.
        if (gui.Button("-100")) amount = std::max(amount - 100, 0);
        gui.Label(std::to_string(amount));
        if (gui.Button("+100")) amount += 100;
        gui.EndRow();
    };
    currency("Premium Currency: ", reward->m_premiumCurrency);
    currency("Workshop Currency: ", reward->m_workshopCurrency);
    currency("Prestige Currency: ", reward->m_prestigeCurrency);
    const auto choose = [&gui](const char* name, League& chosen) {
        auto number = static_cast<int32_t>(chosen);
        gui.BeginRow();
        gui.Label(name + EnumName(chosen));
        if (gui.Button("-")) --number;
        if (gui.Button("+")) ++number;
        gui.EndRow();
        // Keeps the number within the leagues, so "-" at 0 and "+" at Diamond change nothing.
        chosen = static_cast<League>(std::clamp(number, 0, static_cast<int32_t>(League::Diamond)));
    };
    choose("Old League: ", reward->m_oldLeague);
    choose("New League: ", reward->m_newLeague);
}

static void RenderDebug(MultiplayerManager& manager) {
    using Status = MultiplayerManager::Status;
    auto& gui = manager.GetWorld().Service<DebugGui>();
    MultiplayerStatus& season = manager.m_status;
    gui.BeginRow();
    gui.Label("Status: " + EnumName(season.m_currentSeasonStatus));
    for (const Status status : {Status::None, Status::Cooldown, Status::OK}) {
        const bool isCurrent = season.m_currentSeasonStatus == status;
        // Acts only when another status is switched on; switching off the current one leaves it as
        // it is.
        if (gui.Toggle(EnumName(status), isCurrent) && !isCurrent) season.m_currentSeasonStatus = status;
    }
    gui.EndRow();

    // Without a set library one stage is assumed, which pins the index to 0. With 12 stages it
    // runs from 0 to 11.
    const auto stages = Game::SetLibrary() ? static_cast<int32_t>(Game::SetLibrary()->Stages().size()) : 1;
    DebugPanel::DebugIntControls("Unlock Level Index: ", season.m_unlockedMultiplayerLevelIndex, 0, stages - 1, 1);
    // Can only be switched on here, as can the tutorial below.
    if (gui.Toggle("Show PVP Unlocked Popup", manager.ShowPVPUnlocked()) && !manager.ShowPVPUnlocked())
        manager.SetShowPVPUnlocked(true);
    if (gui.Toggle("Show Tutorial", manager.ShowTutorial()) && !manager.ShowTutorial()) manager.SetShowTutorial(true);
    manager.m_enableFriendSupport = gui.Toggle("Enable Friend Support", manager.m_enableFriendSupport);

    gui.BeginRow();
    gui.Label("Award Free Stamina: ");
    const float stamina = gui.Slider("Award Free Stamina", static_cast<float>(manager.m_freeStaminaToAward), 0, 5);
    // Adding a half before the cut rounds to the nearest whole number: 2.6 gives 3, 2.4 gives 2.
    manager.m_freeStaminaToAward = static_cast<int32_t>(stamina + 0.5f);
    gui.Label(std::to_string(manager.m_freeStaminaToAward));
    gui.EndRow();
    DebugPanel::DebugIntControls("Win Streak: ", manager.m_winStreak, 0, 5, 1);
    RenderReward(season.m_reward, manager.m_league);
}
