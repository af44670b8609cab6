#pragma once

#include <array>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <string_view>

#include "foundation/EventSubscriptions.h"
#include "game/ghosts/ReplayDescription.h"
#include "game/vehicle/VehicleType.h"

class StageInfo;

// Every ghost that can be raced, by stage: `Game::ReplayManager()`. A friend's
// and the player's best lie in the data folder, three came with the game.
class ReplayManager : public EventSubscriber {
public:
    using ReplayType = ::ReplayType;
    using Description = std::shared_ptr<ReplayDescription>;  // may be none

    static constexpr size_t k_numVorlaGhosts = 3;
    static constexpr int k_validationDistance = 750;  // m; a ghost further ahead is no fun to chase
    static constexpr float k_validationTime = 15;     // s; nor is one that much faster

    struct TrackReplays {
        int m_stageId = -1;
        Description m_socialReplayDesc;
        std::array<Description, k_numVorlaGhosts> m_VorlaReplayDesc;  // from easy to hard
        Description m_bestReplayDesc;
        Description m_challengePlayerReplayDesc, m_challengeOpponentReplayDesc;

        Description GetReplayDescription(int trackVersion, ReplayType type, int index, PlayerType playerType) const;
        void SetReplayDescription(ReplayType type, Description desc, int index, PlayerType playerType);
        Description GetEasiestVorlaGhost(int trackVersion) const;
        void Serialise(bool write, const std::string& replayDirectory, bool serialiseSocial, bool serialiseBest);
        void ClearPlayerChallengeDescription() { m_challengePlayerReplayDesc = nullptr; }
        void ClearOpponentChallengeDescription() { m_challengeOpponentReplayDesc = nullptr; }
        void ClearChallengeDescriptions();

    private:
        void ReadVorlaGhosts();
    };

    // --- Files
    void LoadReplays();
    void LoadReplays(int stageId);
    void SaveReplays();
    void ClearReplays();  // deletes them
    static std::string GetStoragePath();
    TrackReplays& GetTrackReplaysForTrack(int stageId);

    // --- New runs
    // After each run that counts; a new record becomes the stage's best.
    void UpdateLocalReplay(const StageInfo& stage, const std::string& truckType, bool isNewRecord, int distanceCovered,
                           float timeTaken, const std::string& ghostData);
    void UpdateServerReplay(const StageInfo& stage, VehicleType vehicleType, int distanceCovered, float timeTaken,
                            int prestigeLevel, const std::string& upgrades, const std::string& ghostData,
                            bool ignorePvp);
    // Where others' runs are fetched. It calls one of the two, some time; the backend does unless another is set.
    using GhostSource =
        std::function<void(const std::string& path, const std::function<void(const std::string&)>& onGhost,
                           const std::function<void()>& onFailure)>;
    GhostSource m_ghostSource;
    // Fetches another player's run.
    void UpdateExternalReplay(const std::string& userId, int levelId, int slotIndex, const std::string& region,
                              ReplayType type, const std::function<void(bool)>& callback);
    // What was fetched takes its place, unless it is no ghost.
    bool TakeExternalReplay(int levelId, ReplayType type, const std::string& ghostData);
    void SetTrackReplay(int stageId, const std::string& truckType, const Description& description,
                        PlayerType playerType);
    void ClearChallengeReplays(int stageId, bool playerOnly);
    void ClearAllChallengeReplays();

    // --- Whom to race
    Description GetBestLocalReplay(int stageId) { return GetTrackReplaysForTrack(stageId).m_bestReplayDesc; }
    Description GetSocialReplay(int stageId) { return GetTrackReplaysForTrack(stageId).m_socialReplayDesc; }
    // The ghost just above the player's best, if it can be reached; else that best itself, else the easiest.
    Description GetNextReplay(int stageId, int distanceCovered, float timeTaken, ReplayType replayType,
                              PlayerType playerType, bool removeReplay);
    // One number to compare results by: further is higher, then faster.
    static uint32_t GetReplaySortRank(int distanceCovered, float timeTaken);
    static bool IsReplayInReach(const ReplayDescription& replay, int distanceCovered, float timeTaken);

protected:
    void Subscribe() override;

private:
    std::map<int, TrackReplays> m_TrackReplayDictionary;  // by stage id
};
