/*
 * Plays the tournament service from a handful of fields. A request waits, then reads and changes
 * those fields, fills `response` and, where something is paid, changes the player's balance
 * through Game::Currency(). The calls build on one another: sync makes the first opponent and
 * keeps it, refreshOpponent replaces it, startRace raises the price of a retry, and endRace puts
 * that back and adds to the score. No call writes an "errorCode".
 */
#include "game/multiplayer/MockMPNetworkInterface.h"

#include "engine/base/Random.h"
#include "engine/base/TextForms.h"
#include "game/multiplayer/MultiplayerManager.h"
#include "game/progression/SetLibrary.h"
#include "game/progression/money/Currency.h"
#include "game/shell/Game.h"

namespace {

constexpr double k_wait = 1;  // s of real time
constexpr double k_cooldownHours = 120;

Value AsValue(const GUID& guid) { return RecordAsValue(std::make_shared<GUID>(guid)); }  // no text: see above

// A part of `amount` as the table's row `row` gets it.
int32_t Share(int row, float amount) { return static_cast<int32_t>(1.0f / static_cast<float>(row) * amount); }

void Spend(std::string_view currency, int32_t quantity, Currency::PurchaseType type, const std::string& item) {
    Game::Currency()->RemoveFromBalance({currency, quantity}, type, item);
}

}  // namespace

MockMPNetworkInterface::MockMPNetworkInterface() {
    m_tournamentReward.SetRank(1);
    m_tournamentReward.m_oldLeague = m_tournamentReward.m_newLeague = League::Stone;
}

ValueMap MockMPNetworkInterface::GenerateOpponentForStage(int stageId) const {
    ValueMap opponent{
        {"name", "Test Data Opponent " + std::to_string(m_opponentId)}, {"id", ""}, {"fbid", ""}, {"gpid", ""}};
    // `stageId` must name a stage of the library, as its ghosts are read straight away. A stage
    // without ghosts yields an opponent that lacks "opponentPerformance".
    const auto& ghosts = Game::SetLibrary()->FindStageById(stageId)->m_ghosts;
    if (!ghosts.empty()) {
        const StageInfo::Ghost& ghost =
            ghosts[static_cast<size_t>(TheRandom().Int(0, static_cast<int32_t>(ghosts.size())))];
        opponent["opponentPerformance"] = ValueMap{{"vehicleName", ghost.m_truckType},
                                                   {"distance", ghost.m_distance},
                                                   {"time", ghost.m_time},
                                                   {"ghostIndex", 0}};
    }
    opponent["opponentRefreshCost"] = m_refreshCost;
    return opponent;
}

Routine MockMPNetworkInterface::sync(ValueMap& response) {
    co_await RealSeconds(k_wait);
    // Made once and then kept, so that one sync after another shows the same rival until
    // refreshOpponent replaces it.
    if (m_cachedOpponent.IsNone()) m_cachedOpponent = GenerateOpponentForStage(m_stageId);
    ValueMap player{{"league", static_cast<int32_t>(m_league)},
                    {"score", m_score},
                    {"goldMedals", m_goldMedals},
                    {"silverMedals", m_silverMedals},
                    {"bronzeMedals", m_bronzeMedals},
                    {"baseCooldown", 120}};
    // The exchange clears the flag as it reads it: the first sync after the award carries
    // "freeStamina", later ones lack the key.
    if (std::exchange(m_freeStaminaToUse, false)) player["freeStamina"] = true;

    ValueList players, rewards;
    for (int row = 1; row <= k_testLeaderboardOpponents; ++row) {
        // Scores fall with the row: row 1 has 5000, row 3 has 1666 (the fraction is cut off) and
        // row 14 has 357.
        players.push_back(
            ValueMap{{"name", "Test Opponent " + std::to_string(row)}, {"score", Share(row, 5000)}, {"avatarId", ""}});
    }
    players.push_back(
        ValueMap{{"name", Game::Localise("MP_YOU")}, {"score", m_score}, {"avatarId", ""}, {"isPlayer", true}});
    // One row more than there are test opponents, since the player takes a place too: 15 in all,
    // the last with 666, 166 and 66.
    for (int row = 1; row <= k_testLeaderboardOpponents + 1; ++row) {
        rewards.push_back(ValueMap{{"premiumReward", Share(row, 10000)},
                                   {"workshopReward", Share(row, 2500)},
                                   {"prestigeReward", Share(row, 1000)}});
    }
    response["playerMultiplayerStatus"] = player;
    response["roundStatus"] = ValueMap{{"stageId", m_stageId},
                                       {"previewStageId1", 1},
                                       {"previewStageId2", 1},
                                       {"attempts", m_attempts},
                                       {"retryCost", m_retryCost},
                                       {"watchToEarnRetry", m_watchToEarnAvailable},
                                       {"refreshOpponentCost", m_refreshCost}};
    response["opponent"] = m_cachedOpponent;
    response["vehicleCooldowns"] = ValueList();
    response["leaderboard"] = ValueMap{{"players", players}, {"rewards", rewards}};
    response["seasonId"] = AsValue(m_SeasonGuid);
}

Routine MockMPNetworkInterface::refreshOpponent(ValueMap, ValueMap& response) {
    co_await RealSeconds(k_wait);
    // Without a sync before it there is no opponent to replace, and the first one comes free.
    if (!m_cachedOpponent.IsNone()) {
        // Has to come before the cached opponent is replaced: the price charged is the one stored
        // with it, not m_refreshCost.
        Spend(Currency::k_premium, m_cachedOpponent["opponentRefreshCost"].AsInt(), Currency::PurchaseType::PVPOpponent,
              "PVPOpponent");
        m_refreshCost = k_defaultTestRefreshCost;
    }
    // Counted up first, because the name is built from it: the first refresh gives "Test Data
    // Opponent 2".
    ++m_opponentId;
    m_cachedOpponent = GenerateOpponentForStage(m_stageId);
    response["opponent"] = m_cachedOpponent;
}

Routine MockMPNetworkInterface::startRace(ValueMap args, ValueMap& response) {
    co_await RealSeconds(k_wait);
    ++m_attempts;
    // The price goes out before it is raised below: a first start answers 100, a second one
    // without an endRace between them 200, while a sync after the first start already says 200.
    response["nextRetryCost"] = m_retryCost;
    response["watchToEarnRetryAvailable"] = m_watchToEarnAvailable;
    const DateTime end = Game::ServerTime() + TimeSpan::FromHours(k_cooldownHours);
    response["vehicleCooldown"] =
        ValueMap{{"vehicleName", Value(args)["vehicleName"].AsText()}, {"cooldown", FormatServerDate(end)}};
    m_raceToken = GUID::Generate();
    response["raceToken"] = AsValue(m_raceToken);
    m_retryCost += k_defaultTestRetryCost;
    m_refreshCost = k_defaultTestRefreshCost;
}

Routine MockMPNetworkInterface::endRace(ValueMap, ValueMap& response) {
    co_await RealSeconds(k_wait);
    // The arguments are ignored; the manager works out the player's own result from the state it
    // has once the wait is over.
    const RaceResult result = Game::MultiplayerManager()->GetResults(false);
    // A negative total costs nothing: 123 points stay 123 after a total of -40, though the answer
    // still shows -40.
    m_score += std::max(result.total, 0);
    response["result"] = ValueMap{{"score", result.score},
                                  {"coinBonus", result.coinBonus},
                                  {"winStreak", result.winStreak},
                                  {"vehicleScoreModifier", result.vehicleScoreModifier},
                                  {"total", result.total}};
    response["score"] = m_score;
    // Granted once in the life of this object. The stamina is paid here; m_freeStaminaToUse just
    // makes the next sync announce it.
    if (!m_hasAwardedFreeStamina) {
        m_hasAwardedFreeStamina = m_freeStaminaToUse = true;
        Game::Currency()->AddToBalance({Currency::k_stamina, 1}, false);
    }
    m_retryCost = k_defaultTestRetryCost;
    m_raceToken = {};
}

Routine MockMPNetworkInterface::claimReward(ValueMap, ValueMap&) {
    co_await RealSeconds(k_wait);
    m_goldMedals += m_tournamentReward.m_medal == Medals::Gold;
    m_silverMedals += m_tournamentReward.m_medal == Medals::Silver;
    m_bronzeMedals += m_tournamentReward.m_medal == Medals::Bronze;
    Currency& currency = *Game::Currency();
    currency.AddToBalance({Currency::k_premium, m_tournamentReward.m_premiumCurrency}, false);
    currency.AddToBalance({Currency::k_workshop, m_tournamentReward.m_workshopCurrency}, false);
    currency.AddToBalance({Currency::k_prestige, m_tournamentReward.m_prestigeCurrency}, false);
}

Routine MockMPNetworkInterface::removeVehicleCooldown(ValueMap args, ValueMap&) {
    co_await RealSeconds(k_wait);
    using Type = MultiplayerManager::RemoveCooldownType;
    const Value asked(args);
    const auto type = static_cast<Type>(asked["removeType"].AsInt());
    // ClientOnly matches neither branch and costs nothing. The premium price comes from the
    // manager, not from the caller's arguments.
    if (type == Type::Premium) {
        const int cost = Game::MultiplayerManager()->GetCooldownPremiumCost(asked["vehicleName"].AsText(),
                                                                            asked["prestigeLevel"].AsInt());
        Spend(Currency::k_premium, cost, Currency::PurchaseType::VehicleCooldown, "VehicleCooldownPremium");
    } else if (type == Type::Stamina) {
        Spend(Currency::k_stamina, 1, Currency::PurchaseType::VehicleCooldown, "VehicleCooldownStamina");
    }
}

Routine MockMPNetworkInterface::claimFreeStamina(ValueMap&) {
    co_await RealSeconds(k_wait);
    Game::Currency()->AddToBalance({Currency::k_stamina, 1});
}

// Leaves the response empty, which counts as success for want of an "errorCode".
Routine MockMPNetworkInterface::syncStatus(ValueMap&) { co_await NextFrame(); }
