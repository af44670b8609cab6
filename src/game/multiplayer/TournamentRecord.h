#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <optional>
#include <string>

#include "engine/base/DateTime.h"
#include "game/multiplayer/MultiplayerLeaderboard.h"
#include "game/multiplayer/TournamentReward.h"

class ResponseHelper;

// What the service says of the seasons.
struct MultiplayerStatus {
    MEMBER_ENUM(Status, None, OK, Seeding, Cooldown, Awarding)

    Status m_currentSeasonStatus = Status::None;
    GUID m_currentSeasonGUID, m_nextSeasonGUID;
    std::optional<DateTime> m_currentSeasonEndTime, m_nextSeasonStartTime;  // UTC
    int32_t m_unlockedMultiplayerLevelIndex = 5;  // stages from 2 up to this id must be completed first
    int32_t m_promotionSlots = 3, m_demotionSlots = 3;
    std::optional<TournamentReward> m_reward;  // waits to be claimed

    void SetData(const ResponseHelper& answer);
    void Clear();  // keeps the slots
};

// What it says of the player and his challenge: a stage, and a rival's ghost on it.
//
// Answers are read into a copy, which takes the old one's place when all of it
// made sense. The readers throw at the first thing that doesn't.
struct TournamentRecord {
    static constexpr int k_numUpgrades = 5;

    MultiplayerStatus m_status;

    int32_t m_season = 1;
    League m_league = League::Wood;
    int32_t m_score = 0;
    int32_t m_goldMedals = 0, m_silverMedals = 0, m_bronzeMedals = 0;
    int32_t m_winStreak = 0;
    int32_t m_freeStaminaToAward = 0;
    MultiplayerLeaderboard m_leaderboard;
    int32_t m_playerLeaderboardIndex = 0;  // in the service's list

    // --- The challenge
    int32_t m_stageId = 1;
    int32_t m_previewStageId1 = 1, m_previewStageId2 = 1;  // what comes next
    std::string m_opponentName, m_opponentId, m_opponentFBId, m_opponentGPGSId;
    int32_t m_opponentAvatar = 0;
    std::string m_opponentVehicle = "Micro";
    int32_t m_opponentPrestigeLevel = 0;
    std::array<int32_t, k_numUpgrades> m_opponentUpgrades{};  // speed, grip, stability, tyres, boost
    std::string m_opponentPaintJobGuid = "Default", m_opponentMascotGuid = "Default", m_opponentHubGuid = "Default";
    float m_opponentTime = 0;         // s
    int32_t m_opponentDistance = 0;   // m
    int32_t m_opponentSlotIndex = 0;  // of the ghost on the service
    std::string m_opponentRegion = "ne";
    int32_t m_refreshOpponentCost = 0;  // gems, as all that follow

    // --- The race
    GUID m_raceToken;
    int32_t m_retryCost = 0;
    bool m_hasWatchToEarnRetry = false;

    // --- Trucks rest after a race: until when, by name and prestige level
    std::map<std::string, std::map<int32_t, DateTime>> m_vehicleCooldowns;
    int32_t m_baseCooldownPremiumCost = 2000, m_minimumCooldownPremiumCost = 0;
    int32_t m_cooldownPremiumCostRoundUpValue = 500;
    float m_baseVehicleCooldownTime = 120;  // minutes
    int32_t m_vehicleCooldownStaminaCost = 1;

    // --- What the service counts by
    float m_timeBonusModifier = 100, m_distanceBonusModifier = 10, m_completionBonusModifier = 1.5f,
          m_coinBonusModifier = 0.1f;
    int32_t m_maxWinStreak = 5;

    void ReadSync(const ResponseHelper& answer);
    void ReadRaceStart(const ResponseHelper& answer);
    // Without a rival of the service, the hardest ghost that came with the stage.
    void ParseOpponent(const ResponseHelper& opponent, int32_t stageId);
    bool IsVorlaGhost() const { return m_opponentRegion == "local"; }

private:
    void ReadSettings(const ResponseHelper& settings);
    void ReadLeaderboard(const ResponseHelper& table);
    void ReadCooldown(const ResponseHelper& cooldown);
    void TakeLocalOpponent(int32_t stageId);
};
