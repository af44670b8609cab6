/*
 * Decides a race against an opponent's run and works out its score. CalculateRaceResult derives
 * from the distances who finished, lets HasPlayerWonLevel name the winner and then takes one
 * formula for a win and another for a loss. It keeps nothing between calls and only reads the
 * weights.
 */
#include "game/multiplayer/RaceResultCalculator.h"

#include <algorithm>

#include "engine/base/Numbers.h"

namespace {

// The service's 32-bit sums wrap.
int32_t Multiply(int32_t a, int32_t b) {
    // Unsigned, because signed overflow is undefined in C++, while this wraps: 65536 times 65536
    // gives 0.
    return static_cast<int32_t>(static_cast<uint32_t>(a) * static_cast<uint32_t>(b));
}

}  // namespace

bool RaceResultCalculator::HasPlayerWonLevel(int32_t playerTime, int32_t distance, bool isPlayerFinished,
                                             int32_t opponentTime, int32_t opponentDistance, bool isOpponentFinished) {
    // Finishing beats not finishing. Otherwise the shorter time or the longer distance wins, and a
    // tie goes to the opponent.
    if (isPlayerFinished != isOpponentFinished) return isPlayerFinished;
    return isPlayerFinished ? playerTime < opponentTime : distance > opponentDistance;
}

RaceResult RaceResultCalculator::CalculateRaceResult(const Race& race) const {
    const bool isPlayerFinished = race.playerDistance >= race.levelDistance;
    const bool isOpponentFinished = race.opponentDistance >= race.levelDistance;
    const float playerSeconds = static_cast<float>(race.playerTime) * 0.01f;
    const float opponentSeconds = static_cast<float>(race.opponentTime) * 0.01f;
    const auto playerDistance = static_cast<float>(race.playerDistance);

    RaceResult result;
    result.previousWinStreak = race.winStreak;
    result.vehicleScoreModifier = race.vehicleScoreModifier;
    result.baseModifier = race.baseModifier;
    result.playerWon = HasPlayerWonLevel(race.playerTime, race.playerDistance, isPlayerFinished, race.opponentTime,
                                         race.opponentDistance, isOpponentFinished);
    const int32_t modifiers = race.vehicleScoreModifier + race.baseModifier;
    if (result.playerWon) {
        // A win in 40 s against 50 s has a margin of 0.2; 800 m against 600 m, with the opponent
        // unfinished, has 0.25.
        const float margin = isOpponentFinished
                                 ? (opponentSeconds - playerSeconds) / opponentSeconds
                                 : (playerDistance - static_cast<float>(race.opponentDistance)) / playerDistance;
        const float weight =
            isOpponentFinished ? m_weights.scoreTimeBonusMultiplier : m_weights.scoreDistanceBonusMultiplier;
        result.score = ToInt(margin * 100.0f * weight);
        result.coinBonus = ToInt(m_weights.scoreCoinBonusMultiplier * static_cast<float>(race.coinCount));
        // With a maximum of 5, a streak of 5 stays at 5.
        result.winStreak = std::min(m_weights.maxWinStreak, race.winStreak + 1);
        result.total = Multiply(result.score + result.coinBonus, modifiers + result.winStreak);
    } else {
        // A loss in 50 s against 40 s with a weight of 1.5 scores 120. The streak keeps its
        // default 0, so a loss ends it.
        result.score = isPlayerFinished && isOpponentFinished
                           ? ToInt(opponentSeconds / playerSeconds * 100.0f * m_weights.scoreCompletionBonusMultiplier)
                           : ToInt(playerDistance / static_cast<float>(race.levelDistance) * 100.0f);
        result.total = Multiply(result.score, modifiers + 1);
    }
    return result;
}
