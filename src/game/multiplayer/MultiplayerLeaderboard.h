#pragma once

#include <cstdint>
#include <string>
#include <vector>

// The league table: the players of a group by their score, and what each place wins.
class MultiplayerLeaderboard {
public:
    struct RewardEntry {
        int32_t m_rank = 0, m_premiumCurrency = 0, m_workshopCurrency = 0, m_prestigeCurrency = 0;
    };
    struct PlayerEntry {
        std::string m_name;
        bool m_isPlayer = false;  // the one who plays here
        std::string m_socialId;
        int32_t m_score = 0;
    };
    struct Entry : RewardEntry, PlayerEntry {};  // a row as it is shown

    int NumEntries() const { return static_cast<int>(m_playerEntries.size()); }
    int PlayerScore() const;
    int PlayerIndex() const;  // in the table; 0 without a player

    void Clear() { *this = {}; }
    void AddRewardEntry(const RewardEntry& entry) { m_rewardEntries.push_back(entry); }
    void AddPlayerEntry(const PlayerEntry& entry);  // of several that are the player, the last one is
    // The index must be one of the table. Places without a prize of their own win nothing.
    Entry GetEntry(int index) const;

private:
    std::vector<RewardEntry> m_rewardEntries;  // as they came: in the order of places
    std::vector<PlayerEntry> m_playerEntries;  // the best first
};
