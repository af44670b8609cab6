#pragma once

#include <cstdint>

#include "engine/base/Types.h"

// What a tournament race brought.
struct RaceResult {
    bool playerWon = false;
    int32_t score = 0;
    int32_t coinBonus = 0;
    int32_t winStreak = 0;
    int32_t previousWinStreak = 0;
    int32_t vehicleScoreModifier = 0;
    int32_t baseModifier = 0;
    int32_t total = 0;
    FIELDS(playerWon, score, coinBonus, winStreak, previousWinStreak, vehicleScoreModifier, baseModifier, total)
};

// Who won against a recorded run, and what it is worth. The tournament service
// works out the same numbers, so every step is float32 and cut toward zero.
class RaceResultCalculator {
public:
    struct Weights {
        float scoreTimeBonusMultiplier = 0;        // margin of a win against one who finished
        float scoreDistanceBonusMultiplier = 0;    // against one who didn't
        float scoreCoinBonusMultiplier = 0;        // points a coin
        float scoreCompletionBonusMultiplier = 0;  // of a lost race that was finished
        int32_t maxWinStreak = 0;
    };
    explicit RaceResultCalculator(const Weights& weights) : m_weights(weights) {}

    // Times in hundredths of a second, distances in metres.
    struct Race {
        int32_t playerTime = 0, playerDistance = 0;
        int32_t opponentTime = 0, opponentDistance = 0;
        int32_t vehicleScoreModifier = 0, baseModifier = 0;
        int32_t coinCount = 0, winStreak = 0;
        int32_t levelDistance = 0;
    };
    RaceResult CalculateRaceResult(const Race& race) const;

    static bool HasPlayerWonLevel(int32_t playerTime, int32_t distance, bool isPlayerFinished, int32_t opponentTime,
                                  int32_t opponentDistance, bool isOpponentFinished);

private:
    Weights m_weights;
};
