#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "engine/base/DateTime.h"
#include "engine/base/Ref.h"
#include "engine/base/Types.h"
#include "game/progression/StageInfo.h"

// The ranks of one stage: the player's best, the ghosts that came with the game
// and the player's friends. The stage keeps a second one of the player's own
// trucks, which is never saved.
class Leaderboard {
public:
    static constexpr int32_t k_version = 2;
    static constexpr int k_minutesBetweenLeaderboardGets = 10;
    static constexpr float k_notFinished = StageInfo::k_noBestTimeValue;

    struct LeaderboardEntry {
        // What a new row needs; the rest is for friends.
        struct Facts {
            std::string name = {};
            int distance = 0;
            bool isPlayer = false;
            int vorlaGhostIndex = -1;
            bool isFinished = false;
            std::string socialId = {};
            Truck* truck = nullptr;
            float timeInSeconds = k_notFinished;  // kept only when finished
            int prestigeLevel = 0;
            int serverSlot = 0;
            std::string vorlaId = {}, region = {};
        };
        LeaderboardEntry() = default;
        explicit LeaderboardEntry(const Facts& facts);
        LeaderboardEntry(const StageInfo::Ghost& ghost, int ghostIndex);

        int m_rank = 0;  // from 1
        std::string m_name;
        float m_timeInSeconds = k_notFinished;
        int m_distance = 0;  // m
        bool m_isPlayer = false;
        int m_vorlaGhostIndex = -1;  // of a ghost that came with the game
        bool m_isFinished = false;
        std::string m_socialId;
        Ref<Truck> m_item;
        int m_prestigeLevel = 0;
        bool m_wasOvertaken = false;  // the player passed it, and the reward is still to be paid
        int m_serverSlot = 0;
        std::string m_vorlaId, m_region;

        bool IsVorlaGhost() const { return m_vorlaGhostIndex != -1; }
        bool IsFriend() const { return m_vorlaGhostIndex == -1 && !m_isPlayer; }
        bool BeatsEntry(const LeaderboardEntry& other) const { return CompareResults(*this, other) < 0; }
        void FlagOvertaken();
        void IssueReward();
    };

    explicit Leaderboard(StageInfo& stage) : m_stage(&stage) {}

    void AddEntry(LeaderboardEntry entry);
    const LeaderboardEntry& GetEntry(int i) const { return m_entries[static_cast<size_t>(i)]; }
    LeaderboardEntry& GetEntry(int i) { return m_entries[static_cast<size_t>(i)]; }
    LeaderboardEntry* FindEntry(const Truck& truck, int prestigeLevel);  // null when there is none
    LeaderboardEntry* PlayerEntry();                                     // likewise
    int NumEntries() const { return static_cast<int>(m_entries.size()); }
    int NumFriends() const { return m_numFriends; }
    int PlayerIndex() const { return m_playerIndex; }  // -1: not ranked yet
    bool PlayerBeatsAllFriends() const { return m_playerBeatsAllFriends; }

    // Those that came with the game, as they are now: a file may be older than their runs.
    void RankGhosts(const std::vector<StageInfo::Ghost>& ghosts);
    void SortEntries();
    static int CompareResults(const LeaderboardEntry& a, const LeaderboardEntry& b);  // -1: a comes first
    void UpdatePlayerEntry(const LeaderboardEntry& playerEntry, bool shouldFlagOvertaken);
    int OwedGems() const;  // for ghosts that were overtaken
    void IssueAllRewards();
    void ClearPlayerEntry();
    void Clear();

    // --- Friends
    void ParseServerResponse(const std::vector<Value>& list);
    void GetSocialLeaderboard(bool force);  // asks for them when it is time again
    TimeSpan TimeToNextGet() const;         // negative when overdue

    // --- Its file
    void Save();
    bool Load();  // false when there is none to read
    std::string GetFileName() const;
    static void DeleteAllSaves();

private:
    std::vector<LeaderboardEntry> m_entries;
    Ref<StageInfo> m_stage;
    int m_playerIndex = -1;
    int m_numFriends = 0;
    bool m_playerBeatsAllFriends = true;
    DateTime m_lastLeaderboardGetTime;
};
