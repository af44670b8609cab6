#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "engine/scene/Component.h"
#include "game/progression/IUnlockable.h"
#include "game/progression/UnlockCriterion.h"
#include "game/shell/SaveData.h"
#include "game/track/EnvironmentType.h"
#include "game/vehicle/VehicleType.h"

class Leaderboard;
class Truck;

ENUM(SurfaceTypeFlags, None = 0, Tarmac = 1, Sand = 2, Ice = 4, Snow = 8, Mud = 16, Water = 1073741824)

// How a run ended, for all that keep count of runs.
struct RunResult {
    Truck& truck;  // the player's, with its controller
    bool hasFinished = false;
    int distance = 0;  // m
    float time = 0;    // s; StageInfo::k_noBestTimeValue unless it has finished
    int coins = 0;     // collected on the way
    int respawns = 0;
    std::string ghost;  // the run as recorded
    bool mayUpload = true;
};

// One stage of the game: what it is called, what it asks for before it opens,
// and how well the player did on it with each truck. The track itself is the
// stage file that m_levelName names.
//
// SetLibrary makes the stages from its list and attaches their saved records.
class StageInfo : public Component, public IUnlockable {
public:
    MEMBER_ENUM(LevelType, Standard, Dash, Marathon)
    MEMBER_ENUM(StagePurchaseResult, ReadyToProcess = 1, NotEnoughCurrency = -1)

    using SaveData = StageSaveData;
    using VehicleRecord = StageVehicleRecord;  // the best of one truck at one prestige level

    static constexpr float k_noBestTimeValue = VehicleRecord::k_notFinished;

    // A ghost that came with the game.
    struct Ghost {
        int m_distance = 0;          // m
        float m_time = 0;            // s
        std::string m_truckType;     // the truck's name
        std::string m_resourceName;  // of the recorded run
        bool m_completedStage = false;
        int m_prestigeLevel = 0;
        FIELDS(m_distance, m_time, m_truckType, m_resourceName, m_completedStage, m_prestigeLevel)

        bool BeatsScore(int distance, float time) const {
            return distance < m_distance || (distance == m_distance && m_completedStage && m_time < time);
        }
    };

    // --- What assets/data/stages.json says
    std::string m_name;
    int32_t m_id = 0;                          // saves, replays and ranks are kept under it
    int32_t m_version = 0;                     // of the track; replays of another one are no longer raced
    bool m_automatedVersionNumbering = false;  // nothing reads it yet
    std::string m_levelName;                   // the stage file
    int32_t m_availableGameStates = 0;         // bits of Game::GameState
    std::string m_displayName;                 // text key; the text is a number and a title
    std::string m_audioSnapshot;               // nothing reads it yet
    float m_minimumValidTime = 20;             // s; nothing reads it yet
    int32_t m_levelDistance = 0;               // m to the finish line
    std::vector<Ghost> m_ghosts;
    std::vector<UnlockCriterion> m_unlockCriteria;  // all of them; the first is shown as a goal of its stage
    std::vector<VehicleType> m_requiredVehicles;    // owning any one of these opens the stage, too
    VehicleType m_recommendedVehicle = VehicleType::None;
    int32_t m_cost = 3000;  // gems; 0 is open from the start
    std::string m_leaderboardName;
    Ref<Truck> m_previousVehicle;
    bool m_isMultiplayerLevel = true;
    bool m_unlockSetInMultiplayer = false;  // stands for its set there
    SurfaceTypeFlags m_surfaceTypeFlags = SurfaceTypeFlags::None;
    EnvironmentType m_environmentType = EnvironmentType::Tropical;
    LevelType m_levelType = LevelType::Standard;
    bool m_wantsPedalHint = false;  // its first race tells once more what the pedals do in the air
    FIELDS_AFTER(Component, m_name, m_id, m_version, m_automatedVersionNumbering, m_levelName, m_availableGameStates,
                 m_displayName, m_audioSnapshot, m_minimumValidTime, m_levelDistance, m_ghosts, m_unlockCriteria,
                 m_requiredVehicles, m_recommendedVehicle, m_cost, m_leaderboardName, m_previousVehicle,
                 m_isMultiplayerLevel, m_unlockSetInMultiplayer, m_surfaceTypeFlags, m_environmentType, m_levelType,
                 m_wantsPedalHint)

    // --- Life
    void Init(int levelIndex);
    void Reset();  // takes its record from the current save
    bool Initialized() const { return m_save != nullptr; }
    int LevelIndex() const { return m_levelIndex; }  // place in the game, from 1

    // --- Goals: what can be won here
    void AddGoal(IUnlockable* goal);
    IUnlockable* NextGoal() const;  // the easiest one still to reach; null when there is none
    const UnlockCriterion* FirstUnlockCriterion() const override;

    // --- Unlocking
    bool IsUnlocked() const override;
    void SetIsUnlocked(bool isUnlocked);
    bool CanUnlock() const;  // what it asks for is done
    bool IsAvailableInCurrentGameState() const override;
    bool IsAvailableInGameState(int32_t /*state*/) const { return IsAvailableInCurrentGameState(); }
    StagePurchaseResult CanPurchase() const;
    void Purchase() { SetIsUnlocked(true); }  // the caller spends the gems

    // --- Records
    void OnRunCompleted(const RunResult& run);
    // Never none: where nothing was driven it is a new one that isn't kept.
    std::shared_ptr<VehicleRecord> GetRecordForType(VehicleType type, int prestige) const;
    std::shared_ptr<VehicleRecord> BestVehicleRecord() const;
    std::shared_ptr<VehicleRecord> CurrentVehicleRecord() const;  // of the truck that the player has loaded
    bool IsCompleted() const { return BestTime() != k_noBestTimeValue; }
    bool IsCompletedCurrentVehicle() const { return CurrentVehicleRecord()->IsFinished(); }
    float BestTime() const { return GetVehicleBestTime(BestVehicle(), BestVehiclePrestigeLevel()); }
    int BestDistance() const { return GetVehicleBestDistance(BestVehicle(), BestVehiclePrestigeLevel()); }
    VehicleType BestVehicle() const { return m_save ? m_save->m_bestVehicle : VehicleType::None; }
    void SetBestVehicle(VehicleType type) { m_save->m_bestVehicle = type; }
    int BestVehiclePrestigeLevel() const { return m_save ? m_save->m_bestVehiclePrestigeLevel : 0; }
    void SetBestVehiclePrestigeLevel(int level) { m_save->m_bestVehiclePrestigeLevel = level; }
    float CurrentVehicleBestTime() const { return CurrentVehicleRecord()->m_time; }
    int CurrentVehicleBestDistance() const { return CurrentVehicleRecord()->m_distance; }
    int CurrentVehicleRuns() const { return BestVehicleRecord()->m_numRuns; }
    void SetCurrentVehicleRuns(int runs) { BestVehicleRecord()->m_numRuns = runs; }
    int Runs() const { return m_save ? m_save->m_totalRuns : 0; }
    int PlayerLBRank() const { return m_save ? m_save->m_lbRank : 0; }
    void SetPlayerLBRank(int rank) { m_save->m_lbRank = rank; }

    float GetVehicleBestTime(VehicleType type, int prestige) const;
    int GetVehicleBestDistance(VehicleType type, int prestige) const;
    bool IsCompletedInVehicle(VehicleType type, int prestige) const;
    // Of the lowest prestige level with a record, finished or not; but completed in any.
    float GetVehicleBestTimeAnyPrestige(VehicleType type) const;
    int GetVehicleBestDistanceAnyPrestige(VehicleType type) const;
    bool IsCompletedInVehicleAnyPrestige(VehicleType type) const;

    static std::string AsString(const VehicleRecord& record);  // "1:05.50", or how far it got: "230m"
    std::string PbAsString() const;
    std::string CurrentVehiclePbAsString() const { return AsString(*CurrentVehicleRecord()); }

    // --- The signpost, which tells a player who keeps failing about a better truck
    static int NumFailuresUntilSignpost();  // one counter for all stages
    static void SetNumFailuresUntilSignpost(int failures);
    void ResetFailureCount();
    bool ShouldShowVehicleSignpost() const;
    Truck* RecommendedTruck() const;

    // --- Ranks
    class Leaderboard* Leaderboard() const {
        return m_leaderboard.get();
    }  // friends and ghosts
    class Leaderboard* RosterLeaderboard() const {
        return m_rosterLeaderboard.get();
    }  // the player's own trucks
    bool HasLeaderboard() const { return m_leaderboard != nullptr; }
    void CreateLeaderboards();
    void UpdatePlayerLeaderboardEntry(bool updateOvertakeFlags);
    void UpdateRosterLeaderboardEntry(Truck& truck, int prestige);
    void ClearPlayerLeaderboardEntry();

    // --- How it is shown
    std::string LocalisedName() const override;  // "LEVEL 3 Coconut Bridge"
    std::string DescriptionText() const;
    std::string DisplayNameShort() const;  // "3"
    std::string EnvironmentName() const;   // "Coconut Bridge"
    std::string DisplayLevelNumber() const;
    std::string LevelIconName() const;   // "Icon_SnowDash"
    std::string LevelImageName() const;  // "LevelBackground_Snow"
    std::shared_ptr<Sprite> DefaultIcon() const override;
    bool IsNight() const;
    bool IsSunset() const;
    int NumStars() const { return 0; }
    Truck* PreviousVehicle() const { return m_previousVehicle.Get(); }
    bool HasSurface(SurfaceTypeFlags surface) const {
        return (static_cast<int32_t>(m_surfaceTypeFlags) & static_cast<int32_t>(surface)) != 0;
    }

    void DebugSetCompleted(bool isCompleted);
    bool m_expandDebug = false;

private:
    static std::string RecordKey(VehicleType type, int prestige);
    std::shared_ptr<VehicleRecord> FindRecord(VehicleType type, int prestige) const;  // none when nothing was driven
    std::shared_ptr<VehicleRecord> FirstRecord(VehicleType type) const;  // of the lowest prestige level that has one
    void AddRosterEntry(Truck& truck, int prestige);
    // The steps of OnRunCompleted
    static void CountCoins(int collected);
    bool UpdateRecords(const RunResult& run);  // whether it is the best run on this stage, with any truck
    void UpdateSignpost(const RunResult& run) const;
    void UpdateRanks(const RunResult& run);
    void KeepGhost(const RunResult& run, bool isNewRecord) const;
    void SaveRun();
    void OnCloudSaveSuccess(bool success, const Value& response);
    Truck* PlayerTruck() const;

    int m_levelIndex = 0;
    int m_onCloudSave = 0;  // handler of the next answer
    std::shared_ptr<SaveData> m_save;
    std::vector<IUnlockable*> m_goalRewards;  // the easiest first
    std::shared_ptr<class Leaderboard> m_leaderboard, m_rosterLeaderboard;
};
