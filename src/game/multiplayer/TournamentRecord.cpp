/*
 * Turns the service's answers into tournament state: season, league, medals, cooldowns,
 * leaderboard and opponent. ReadSync takes in a whole answer and hands its parts to smaller
 * readers, while ReadRaceStart and MultiplayerStatus::SetData read narrower ones. Many missing
 * keys reset a field to its default, but some are checked first so that the earlier value stays.
 * When an answer names no vehicle for the opponent, a local replay takes his place.
 */
#include "game/multiplayer/TournamentRecord.h"

#include <algorithm>

#include "engine/base/TextForms.h"
#include "foundation/ResponseHelper.h"
#include "foundation/TimeUtils.h"
#include "game/ghosts/RaceData.h"
#include "game/ghosts/ReplayManager.h"
#include "game/progression/SetLibrary.h"
#include "game/shell/Game.h"

namespace {

constexpr int k_localGhostIndex = 2;

// An answer without one, as of a call that nobody was logged in for, gives none.
GUID ReadId(const ResponseHelper& answer, const std::string& key) {
    const std::string* text = answer.Data()[key].Text();
    return text ? GUID(*text) : GUID();
}

DateTime ReadTime(const ResponseHelper& answer, const std::string& key) {
    DateTime time = TimeUtils::ParseJavaScriptISODateTimeString(answer.GetString(key, ""));
    // Only marks the time as UTC; the hour itself isn't shifted.
    time.kind = DateTime::Kind::Utc;
    return time;
}

League ReadLeague(const ResponseHelper& answer, const std::string& key) {
    // Forces numbers outside the enum into it: -1 becomes 0, and anything above Diamond becomes
    // Diamond.
    return static_cast<League>(std::clamp(answer.GetInt(key, 0), 0, static_cast<int32_t>(League::Diamond)));
}

ResponseHelper Part(const ResponseHelper& answer, const std::string& key) {
    return ResponseHelper(answer.GetDictionary(key));
}

}  // namespace

// --- Seasons

void MultiplayerStatus::SetData(const ResponseHelper& answer) {
    using enum Status;
    constexpr std::array k_states{None, Awarding, Seeding, OK, Cooldown};  // by the service's numbers
    const ResponseHelper current = Part(answer, "currentSeason");
    // As size_t a negative number becomes huge, so the one comparison below rejects both -1 and 5.
    // An unknown number leaves the old status, while a missing one reads as 0, which is None.
    const auto state = static_cast<size_t>(current.GetInt("status", 0));
    if (state < k_states.size()) m_currentSeasonStatus = k_states[state];
    // Without an id in the answer the known season stays, unlike the end time below, which is
    // overwritten either way.
    if (current.ContainsKey("seasonId")) m_currentSeasonGUID = ReadId(current, "seasonId");
    m_currentSeasonEndTime = ReadTime(current, "endTime");

    const ResponseHelper next = Part(answer, "nextSeason");
    m_nextSeasonGUID = ReadId(next, "seasonId");
    m_nextSeasonStartTime = ReadTime(next, "startTime");
    m_unlockedMultiplayerLevelIndex = answer.GetInt("unlockMultiplayerIndex", 5);

    if (!answer.ContainsKey("prizes")) return;  // one that came earlier still waits
    const ResponseHelper prizes = Part(answer, "prizes");
    // Filled in apart and stored at the end, where it replaces any reward still waiting.
    TournamentReward reward;
    reward.m_claimId = ReadId(prizes, "claimId");
    reward.SetRank(prizes.GetInt("rank", 0));
    reward.m_premiumCurrency = prizes.GetInt("premiumCurrency", 0);
    reward.m_workshopCurrency = prizes.GetInt("workshopCurrency", 0);
    reward.m_prestigeCurrency = prizes.GetInt("prestigeCurrency", 0);
    reward.m_oldLeague = ReadLeague(prizes, "oldLeague");
    reward.m_newLeague = ReadLeague(prizes, "newLeague");
    m_reward = reward;
}

void MultiplayerStatus::Clear() {
    // The slots survive because they come with the leaderboard and not with the status, so SetData
    // couldn't bring them back.
    const auto promotionSlots = m_promotionSlots, demotionSlots = m_demotionSlots;
    *this = {};
    m_promotionSlots = promotionSlots;
    m_demotionSlots = demotionSlots;
}

// --- Season, player, challenge

void TournamentRecord::ReadSync(const ResponseHelper& answer) {
    m_status.m_currentSeasonGUID = ReadId(answer, "seasonId");
    m_season = answer.GetInt("seasonCount", 0);
    ReadSettings(Part(answer, "tournamentConfiguration"));

    const ResponseHelper player = Part(answer, "playerMultiplayerStatus");
    m_league = ReadLeague(player, "league");
    // Read from the answer itself, not from the player's part like the fields around it.
    m_score = answer.GetInt("score", 0);
    m_goldMedals = player.GetInt("goldMedals", 0);
    m_silverMedals = player.GetInt("silverMedals", 0);
    m_bronzeMedals = player.GetInt("bronzeMedals", 0);
    m_winStreak = player.GetInt("winStreak", 0);
    m_freeStaminaToAward = player.GetInt("freeStamina", 0);

    const ResponseHelper round = Part(answer, "roundStatus");
    m_stageId = round.GetInt("stageId", 0);
    m_previewStageId1 = round.GetInt("previewStageId1", 0);
    m_previewStageId2 = round.GetInt("previewStageId2", 0);
    // Needs the stage id read just above, since a local opponent is looked up by stage.
    ParseOpponent(Part(answer, "opponent"), m_stageId);

    // ReadCooldown only adds or overwrites, so without this, cooldowns that the service no longer
    // lists would stay.
    m_vehicleCooldowns.clear();
    for (const ValueMap& cooldown : answer.GetList<ValueMap>("vehicleCooldowns"))
        ReadCooldown(ResponseHelper(cooldown));
    m_leaderboard.Clear();
    // Without a table in the answer the leaderboard stays empty.
    if (answer.ContainsKey("leaderboard")) ReadLeaderboard(Part(answer, "leaderboard"));
}

// The defaults count key by key, so a partial configuration works, and an empty one gives a full
// set of values.
void TournamentRecord::ReadSettings(const ResponseHelper& settings) {
    m_baseVehicleCooldownTime = settings.GetFloat("baseVehicleCooldownTime", 120);
    m_baseCooldownPremiumCost = settings.GetInt("baseVehicleCooldownPremiumCost", 2000);
    m_minimumCooldownPremiumCost = settings.GetInt("vehicleCooldownMinimumPremiumCost", 0);
    m_cooldownPremiumCostRoundUpValue = settings.GetInt("vehicleCooldownPremiumCostRoundUpValue", 500);
    m_vehicleCooldownStaminaCost = settings.GetInt("vehicleCooldownStaminaCost", 1);
    m_timeBonusModifier = settings.GetFloat("scoreTimeBonusMultiplier", 100);
    m_distanceBonusModifier = settings.GetFloat("scoreDistanceBonusMultiplier", 10);
    m_completionBonusModifier = settings.GetFloat("scoreCompletionBonusMultiplier", 1.5f);
    // At 0.1 a coin, 30 coins bring 3 points.
    m_coinBonusModifier = settings.GetFloat("scoreCoinBonusMultiplier", 0.1f);
    m_maxWinStreak = settings.GetInt("scoreMaxWinStreak", 5);
}

// Adds rows without clearing, and so relies on ReadSync having emptied the leaderboard.
void TournamentRecord::ReadLeaderboard(const ResponseHelper& table) {
    m_status.m_promotionSlots = table.GetInt("promotionSlots", 0);
    m_status.m_demotionSlots = table.GetInt("demotionSlots", 0);
    for (const ValueMap& row : table.GetList<ValueMap>("rewards")) {
        const ResponseHelper reward(row);
        m_leaderboard.AddRewardEntry({reward.GetInt("rank", 0), reward.GetInt("premiumReward", 0),
                                      reward.GetInt("workshopReward", 0), reward.GetInt("prestigeReward", 0)});
    }
    int32_t index = 0;
    for (const ValueMap& row : table.GetList<ValueMap>("players")) {
        const ResponseHelper player(row);
        const bool isPlayer = player.GetBool("isPlayer", false);
        m_leaderboard.AddPlayerEntry(
            {player.GetString("name", ""), isPlayer, player.GetString("socialId", ""), player.GetInt("score", 0)});
        // The position in the order the service sent, counted from 0. If several rows were marked
        // as the player, the last would count.
        if (isPlayer) m_playerLeaderboardIndex = index;
        ++index;
    }
}

void TournamentRecord::ReadRaceStart(const ResponseHelper& answer) {
    // RaceArguments sends this token back with the result, which ties the result to this start.
    m_raceToken = ReadId(answer, "raceToken");
    m_retryCost = answer.GetInt("nextRetryCost", 0);
    m_hasWatchToEarnRetry = answer.GetBool("watchToEarnRetryAvailable", false);
    // Updates the one vehicle in the answer and leaves the other cooldowns alone.
    if (answer.ContainsKey("vehicleCooldown")) ReadCooldown(Part(answer, "vehicleCooldown"));
}

void TournamentRecord::ReadCooldown(const ResponseHelper& cooldown) {
    // Kept by vehicle name and then by prestige level, so the same vehicle can have a cooldown at
    // each level. A second entry for the same pair replaces the first.
    m_vehicleCooldowns[cooldown.GetString("vehicleName", "")][cooldown.GetInt("prestigeLevel", 0)] =
        ReadTime(cooldown, "cooldown");
}

// --- The rival

void TournamentRecord::ParseOpponent(const ResponseHelper& opponent, int32_t stageId) {
    m_opponentName = opponent.GetString("name", "");
    // Emptied first, so that a short list leaves zeros and not the previous opponent's levels.
    m_opponentUpgrades = {};
    const std::string levels = opponent.GetString("upgradeLevel", "");
    // Reads numbers split by commas as far as the array has room: "12,,150" gives 12, 0 and 99.
    // After the last piece start is one past the length, which ends the loop before substr could
    // throw.
    for (size_t i = 0, start = 0; i < m_opponentUpgrades.size() && start <= levels.size(); ++i) {
        const size_t end = std::min(levels.find(',', start), levels.size());
        m_opponentUpgrades[i] = static_cast<int32_t>(
            std::clamp<int64_t>(ParseInt64(std::string_view(levels).substr(start, end - start)).value_or(0), 0, 99));
        start = end + 1;
    }
    m_refreshOpponentCost = opponent.GetInt("refreshCost", 0);

    m_opponentVehicle = opponent.GetString("vehicleName", "");
    // Name, upgrades and refresh cost are read before this, so a local opponent keeps what the
    // answer said of them.
    if (m_opponentVehicle.empty()) return TakeLocalOpponent(stageId);
    m_opponentId = opponent.GetString("id", "");
    m_opponentFBId = opponent.GetString("fbid", "");
    m_opponentGPGSId = opponent.GetString("gpid", "");
    m_opponentPrestigeLevel = opponent.GetInt("prestigeLevel", 0);
    const ResponseHelper equipped = Part(opponent, "equipped");
    m_opponentMascotGuid = equipped.GetString("customisationType1", "Default");
    m_opponentPaintJobGuid = equipped.GetString("customisationType2", "Default");
    m_opponentHubGuid = equipped.GetString("customisationType3", "Default");
    m_opponentDistance = opponent.GetInt("distance", 0);
    // Comes in hundredths and is kept in seconds: 4250 becomes 42.5.
    m_opponentTime = opponent.GetFloat("time", 0) / 100;
    m_opponentSlotIndex = opponent.GetInt("ghostIndex", 0);
    m_opponentRegion = opponent.GetString("ghostRegion", "");
}

// Fills the opponent from a replay in the game's own data. Stage, replay manager, replay and ghost
// may each be missing, and each step then passes null on to the next.
void TournamentRecord::TakeLocalOpponent(int32_t stageId) {
    const StageInfo* stage = Game::SetLibrary() ? Game::SetLibrary()->FindStageById(stageId) : nullptr;
    ReplayManager* replays = Game::ReplayManager();
    const auto replay = stage && replays ? replays->GetTrackReplaysForTrack(stage->m_id)
                                               .GetReplayDescription(stage->m_version, ReplayType::Vorla,
                                                                     k_localGhostIndex, PlayerType::Opponent)
                                         : nullptr;
    const auto ghost = replay ? RaceData::Read(replay->m_ghostData, false) : nullptr;
    RaceData race;
    // Stands in when no ghost could be read, so that there is still a vehicle with looks to show.
    race.m_truckModel = "Micro";
    race.m_mascotId = race.m_hubsId = race.m_paintJobId = "Default";
    if (ghost) race = *ghost;
    m_opponentVehicle = race.m_truckModel;
    m_opponentPrestigeLevel = race.m_prestigeLevel;
    m_opponentPaintJobGuid = race.m_paintJobId;
    m_opponentMascotGuid = race.m_mascotId;
    m_opponentHubGuid = race.m_hubsId;
    m_opponentDistance = race.m_distance;
    m_opponentTime = race.m_time;
    // Clears the ids of an earlier opponent, who would otherwise seem to own this run.
    m_opponentId = m_opponentFBId = m_opponentGPGSId = "";
    m_opponentSlotIndex = 0;
    m_opponentRegion = "local";
}
