#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "engine/scene/Component.h"
#include "foundation/Multicast.h"
#include "game/multiplayer/RaceResultCalculator.h"
#include "game/multiplayer/TournamentRecord.h"
#include "ui/framework/PopupData.h"

class IMPNetworkInterface;
class StageInfo;
class Truck;
struct MultiplayerSaveData;
struct Sprite;

// The tournaments: `Game::MultiplayerManager()`. In a season the player races
// the ghosts of others on a stage that the service chooses, climbs a league
// table and wins a prize at the end.
//
// This game ships without the service. Until somebody opens the tournaments
// with a client for one, nothing is asked for, and whoever wants to know whether
// the player is in them gets no for an answer, whatever the flags below say.
//
// Each step first looks whether there is a connection and whether the season
// still runs; a popup then takes over, and its answer goes on with the step or
// ends it. The service charges what is paid for, not the game.
//
// MultiplayerManager.cpp has seasons and their state, Challenge.cpp the way into
// a race and out of the mode, Results.cpp retries and results, Cooldowns.cpp
// resting trucks, free fuel and prizes.
class MultiplayerManager : public Component, public TournamentRecord {
public:
    using SaveData = MultiplayerSaveData;
    using League = ::League;
    using Medals = ::Medals;
    using TournamentReward = ::TournamentReward;
    using MultiplayerStatus = ::MultiplayerStatus;
    using Status = ::MultiplayerStatus::Status;
    MEMBER_ENUM(RemoveCooldownType, ClientOnly, Stamina, Premium)
    MEMBER_ENUM(RetryType, FirstAttempt, WatchToEarnRetry, PremiumRetry)
    using Action = std::function<void()>;
    using Done = std::function<void(bool success)>;

    static constexpr int k_statusRefreshTimeSeconds = 300, k_maxLeaderboardEntries = 15;

    Multicast<> OnBeginSyncStatus;
    Multicast<bool /*success*/> OnStatusUpdated;
    Multicast<> OnSetupChallengeSuccess, OnSetupChallengeFailed;
    Multicast<bool /*success*/> OnRestartComplete;
    Multicast<bool /*success*/> OnRefreshOpponentComplete;
    Multicast<> OnRefreshOpponentCancelled;

    MultiplayerManager();
    ~MultiplayerManager() override;
    void Init();  // once the save is there

    void Open(std::unique_ptr<IMPNetworkInterface> service);  // for developers
    bool IsEnabled() const { return m_enable; }

    // --- The season
    void SyncStatus(Done onComplete);
    const MultiplayerStatus& SetStatusFromServer(const ResponseHelper& answer);  // throws when it can't be read
    const MultiplayerStatus& SetStateFromServer(const ResponseHelper& answer);   // the same below "tournamentStatus"
    void ClearStatus() { m_status.Clear(); }
    Status CurrentStatus() const { return m_status.m_currentSeasonStatus; }
    bool IsAvailable() const { return CurrentStatus() == Status::OK && m_status.m_currentSeasonEndTime; }
    bool CanRefreshStatus() const;  // the last one is old
    TimeSpan TimeRemaining() const;
    bool HasTimeRemaining() const { return TimeRemaining() > TimeSpan(); }
    bool HasEndOfTournamentRewards() const { return m_status.m_reward.has_value(); }
    bool HasTournamentEnded() const;
    // If so, tells the player, and `onEnded` runs when he has read it.
    bool CheckTournamentHasEnded(const Action& onEnded);
    bool LeaveIfEnded();  // with him, for the main menu
    int NumLeaderboardEntries() const;
    std::optional<MultiplayerLeaderboard::Entry> GetLeaderboardEntry(int index) const;  // the nearest there is
    int CurrentScore() const { return m_leaderboard.PlayerScore(); }
    int LeaderboardPosition() const { return m_leaderboard.PlayerIndex() + 1; }
    static std::shared_ptr<Sprite> GetMedalSprite(Medals medal);  // none for None
    static std::shared_ptr<Sprite> GetLeagueSprite(League league);

    // --- What the player knows of the mode
    bool IsUnlocked() const;
    bool ShowPVPUnlocked() const;  // he should be told that it has opened
    void SetShowPVPUnlocked(bool isShown);
    bool ShowTutorial() const;
    void SetShowTutorial(bool isShown);
    bool AllowTutorial() const { return m_enable && m_allowTutorial; }
    void SetAllowTutorial(bool isAllowed) { m_allowTutorial = isAllowed; }
    void SetAllowUnlockedPopup(bool isAllowed) { m_allowUnlockedPopup = isAllowed; }

    // --- Where he is: among the tournament's screens, and there in a race
    bool IsInMultiplayer() const { return m_enable && m_isInMultiplayer; }
    void SetIsInMultiplayer(bool isIn) { m_isInMultiplayer = isIn; }
    bool IsInChallenge() const { return m_enable && m_isInChallenge; }
    void SetIsInChallenge(bool isIn) { m_isInChallenge = isIn; }
    void ClearMultiplayerInfo();
    void ReturnToMainScreen(bool clearStatus = false);
    StageInfo* LastPlayedSinglePlayerLevel() const { return m_lastPlayedSinglePlayerLevel.Get(); }
    void SetLastPlayedSinglePlayerLevel(StageInfo* stage);

    // --- The challenge. The loading overlay stays until the caller hides it.
    void Sync(Done onComplete);
    void RefreshOpponent();                                      // asks whether to pay for another rival
    void UpdateChallengeReplays(int stageId, Action onUpdated);  // the rival's ghost, then the start
    void SetupFromLocalGhost(int stageId);
    void UseRetry(RetryType type, std::function<void(bool success, int cost)> onComplete);
    void OnSetupChallenge(bool success, bool isRetry, int cost);
    bool HasOpponent() const { return !m_opponentName.empty() || !m_opponentId.empty(); }
    std::string OpponentAliasName() const;

    // --- After the race
    // The level calls it as a race begins and as it ends. Whoever leaves, or ends the program, before the service has
    // heard of a race has it told the next time he comes to the hub; until the finish it counts as lost.
    void KeepRace();
    void RestartLevel(bool fromAdvert);
    void WatchToEarnRetry();
    void PostResultToServer(Done onComplete);
    RaceResult GetResults(bool getOpponentResults) const;  // as the game counts, before the service has answered
    bool PlayerWonLevel() const;
    // For the store's events of these names: sells the first pack of gems that pays for a retry.
    void OnStoreSetup();
    void OnStoreSetupFailed();
    const std::optional<RaceResult>& PostedResult() const { return m_raceResult; }

    // --- Resting trucks. Times are the service's.
    void SetVehicleCooldown(const std::string& vehicleName, int prestigeLevel, std::optional<DateTime> end);
    void SetVehicleCooldown(const std::string& vehicleName, int prestigeLevel, TimeSpan remaining);
    TimeSpan GetCooldown(const std::string& vehicleName, int prestigeLevel) const;  // negative when it is over
    bool HasCooldown(const std::string& vehicleName, int prestigeLevel) const;
    bool HasAnyVehiclesInCooldown() const;
    DateTime GetLastCooldownTime() const;  // when all are awake; the first day of all without a resting truck
    std::string GetCooldownAsString(const std::string& vehicleName, int prestigeLevel) const;  // "01:05:03", "READY"
    std::string GetCooldownTimeAsString(const std::string& vehicleName, int prestigeLevel) const;  // its end
    int GetCooldownPremiumCost(const std::string& vehicleName, int prestigeLevel) const;
    void RemoveVehicleCooldown(const std::string& vehicleName, int prestigeLevel, RemoveCooldownType type,
                               std::function<void(bool success, bool hasTournamentEnded)> onComplete);
    void RemoveAllCooldowns(RemoveCooldownType type);
    void RemoveAllExpiredCooldowns();

    // --- Presents
    void ClaimFreeStamina(Done onComplete);
    void DisplayRewards() const;
    void ClaimRewards(std::function<void(bool success, const std::optional<TournamentReward>&)> onComplete);

    bool m_allowUserToQuit = false;  // error popups offer the way back to the hub
    bool m_enableFriendSupport = false;
    int m_retryCount = 0;  // of this challenge

private:
    using Call = std::function<Routine(ValueMap& response)>;
    using Reader = std::function<void(const ResponseHelper& answer)>;
    // Whatever goes wrong on the way, `onComplete` is told. What can't be read has failed.
    void Ask(Call call, Reader read, Done onComplete) { StartRoutine(Exchange(call, read, onComplete)); }
    Routine Exchange(Call call, Reader read, Done onComplete);
    void Take(const std::function<void(TournamentRecord& next)>& read);  // all of it, or nothing when it throws
    static bool IsConnected(Action retry, Action cancel);
    static void SayProblem(LocalisationKeys body);  // with the connection
    ValueMap SeasonArguments() const;
    ValueMap RaceArguments() const;
    Routine TellKeptRace(ValueMap& response);
    Routine TellKeptRaceAndSync(ValueMap& response);
    Routine TellRace(ValueMap race, ValueMap& response);
    SaveData* Saved() const;
    static void GoToHub();

    void StartRace(RetryType type, Done onComplete);
    void TakeRivalFromTrack();
    void LeaveMode(bool isNewStage);
    void AskForOpponent();
    Routine FetchGhost(int stageId, Action onUpdated);
    void StartFirstAttempt();
    void OnUseRetry(RetryType type);
    void EndAdvert(bool isEarned);
    Routine RestartAfterAdvert();
    UIConfirmPopupData ProblemWithQuit(LocalisationKeys title, LocalisationKeys body, const Action& confirm,
                                       const Action& quit) const;
    void ShowStoreFailedPopup(const Action& confirm) const;
    struct Run {
        float time;  // s
        int distance;
    };
    Run PlayerRun(bool onlyFinishedReplay) const;
    void PayForCooldown(const std::string& vehicleName, int prestigeLevel, RemoveCooldownType type,
                        std::function<void(bool, bool)> onComplete);
    const DateTime* FindCooldown(const std::string& vehicleName, int prestigeLevel) const;

    bool m_enable = false;
    std::unique_ptr<IMPNetworkInterface> m_MPNetworkInterface;
    bool m_isInMultiplayer = false, m_isInChallenge = false;
    bool m_allowTutorial = true, m_allowUnlockedPopup = true;
    Ref<StageInfo> m_lastPlayedSinglePlayerLevel;
    std::optional<RaceResult> m_raceResult;
    int m_onRewarded = 0, m_onAdClosed = 0, m_onAdError = 0;
};

Truck* RacingTruck();  // chosen in the garage; null without a player

// Times go over the wire in hundredths, halves to the even one.
int32_t ToHundredths(float seconds);
