/*
 * Feeds finished races to the calculator under one fixed set of rules and compares winner, score,
 * coin bonus, streak and total.
 */
#include <gtest/gtest.h>

#include "game/multiplayer/RaceResultCalculator.h"

namespace {

struct ResultCase {
    const char* name;
    RaceResultCalculator::Race race;
    bool won;
    int32_t score, coinBonus, winStreak, total;
};
class TournamentRace : public testing::TestWithParam<ResultCase> {};

// The total is score plus coin bonus, times the streak (at least 1) plus the race's fifth and
// sixth numbers: WonInTime gives (1666 + 3) * (1 + 2 + 1) = 6676.
TEST_P(TournamentRace, ScoresARace) {
    const RaceResultCalculator calculator({100, 10, 0.1f, 1.5f, 5});
    const RaceResult result = calculator.CalculateRaceResult(GetParam().race);
    EXPECT_EQ(result.playerWon, GetParam().won);
    EXPECT_EQ(result.score, GetParam().score);
    EXPECT_EQ(result.coinBonus, GetParam().coinBonus);
    EXPECT_EQ(result.winStreak, GetParam().winStreak);
    EXPECT_EQ(result.total, GetParam().total);
}

// A win by time scores the lead as a share of the rival's time: 1000 / 6000 gives 1666. A tenth of
// the coins counts, rounded down, for winners only. The streak stops at 5 and a loss clears it.
// Two times of zero are a tie, which must not divide by zero.
INSTANTIATE_TEST_SUITE_P(
    Ghosts, TournamentRace,
    testing::Values(ResultCase{"WonInTime", {5000, 1000, 6000, 1000, 2, 1, 37, 0, 1000}, true, 1666, 3, 1, 6676},
                    ResultCase{"LostInTime", {5000, 1000, 4000, 1000, 2, 1, 37, 3, 1000}, false, 120, 0, 0, 480},
                    ResultCase{"OnlyPlayerFinished", {5000, 1000, 9000, 700, 0, 0, 10, 4, 1000}, true, 300, 1, 5, 1505},
                    ResultCase{"WonInDistance", {3000, 600, 3000, 400, 1, 0, 0, 5, 1000}, true, 333, 0, 5, 1998},
                    ResultCase{"LostInDistance", {3000, 400, 3000, 600, 1, 0, 0, 2, 1000}, false, 40, 0, 0, 80},
                    ResultCase{"ATieIsLost", {5000, 1000, 5000, 1000, 0, 0, 5, 2, 1000}, false, 150, 0, 0, 150},
                    ResultCase{"OddNumbers", {4321, 1000, 5000, 1000, 3, 2, 123, 2, 1000}, true, 1358, 12, 3, 10960},
                    ResultCase{"BothInNoTime", {0, 1000, 0, 1000, 0, 0, 0, 0, 1000}, false, 0, 0, 0, 0}),
    [](const auto& row) { return std::string(row.param.name); });

}  // namespace
