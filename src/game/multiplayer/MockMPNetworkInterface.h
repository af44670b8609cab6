// Nothing in the game uses this yet: tournaments without a server, for trying their rules.
#pragma once

#include "game/multiplayer/IMPNetworkInterface.h"
#include "game/multiplayer/TournamentReward.h"

// Answers without a service, from a small tournament in memory, and pays and
// charges what the service would.
//
// Its answers are laid out as the service's once were: the game finds no rival's
// truck in them and races a ghost that came with the stage, and it misses the
// score of a race. Whoever wants all of it plays with --tournaments.
class MockMPNetworkInterface : public IMPNetworkInterface {
public:
    static constexpr int k_testLeaderboardOpponents = 14, k_defaultTestRetryCost = 100, k_defaultTestRefreshCost = 100;

    MockMPNetworkInterface();

    Routine sync(ValueMap& response) override;
    Routine refreshOpponent(ValueMap args, ValueMap& response) override;
    Routine startRace(ValueMap args, ValueMap& response) override;
    Routine endRace(ValueMap args, ValueMap& response) override;
    Routine claimReward(ValueMap args, ValueMap& response) override;
    Routine removeVehicleCooldown(ValueMap args, ValueMap& response) override;
    Routine claimFreeStamina(ValueMap& response) override;
    Routine syncStatus(ValueMap& response) override;

    ValueMap GenerateOpponentForStage(int stageId) const;

private:
    int32_t m_opponentId = 1, m_stageId = 1;
    bool m_watchToEarnAvailable = false;
    int32_t m_retryCost = k_defaultTestRetryCost, m_refreshCost = k_defaultTestRefreshCost;
    int32_t m_attempts = 0, m_score = 123;
    bool m_hasAwardedFreeStamina = false, m_freeStaminaToUse = false;
    int32_t m_goldMedals = 0, m_silverMedals = 0, m_bronzeMedals = 0;
    League m_league = League::Stone;
    TournamentReward m_tournamentReward;
    Value m_cachedOpponent;
    GUID m_SeasonGuid = GUID::Generate(), m_raceToken;
};
