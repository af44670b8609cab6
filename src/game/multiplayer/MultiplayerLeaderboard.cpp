/*
 * Keeps a league table sorted by score as players are added, and joins a row of it with the prize
 * of the same index.
 */
#include "game/multiplayer/MultiplayerLeaderboard.h"

#include <algorithm>
#include <functional>

int MultiplayerLeaderboard::PlayerScore() const {
    const auto player = std::ranges::find(m_playerEntries, true, &PlayerEntry::m_isPlayer);
    return player == m_playerEntries.end() ? 0 : player->m_score;
}

int MultiplayerLeaderboard::PlayerIndex() const {
    const auto player = std::ranges::find(m_playerEntries, true, &PlayerEntry::m_isPlayer);
    return player == m_playerEntries.end() ? 0 : static_cast<int>(player - m_playerEntries.begin());
}

void MultiplayerLeaderboard::AddPlayerEntry(const PlayerEntry& entry) {
    if (entry.m_isPlayer) {
        for (PlayerEntry& other : m_playerEntries) other.m_isPlayer = false;
    }
    // Goes behind equal scores: 300 added to 500, 300, 100 lands at index 2.
    const auto place = std::ranges::upper_bound(m_playerEntries, entry.m_score, std::greater(), &PlayerEntry::m_score);
    m_playerEntries.insert(place, entry);
}

MultiplayerLeaderboard::Entry MultiplayerLeaderboard::GetEntry(int index) const {
    const auto place = static_cast<size_t>(index);
    const RewardEntry none{.m_rank = index};
    // `at` throws for an index outside the table, while a missing prize gives zeros with the index
    // as rank.
    return {place < m_rewardEntries.size() ? m_rewardEntries[place] : none, m_playerEntries.at(place)};
}
