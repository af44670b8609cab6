/*
 * Checks the random numbers, the noise and the conversion to whole numbers, all of which must give
 * the same results on every machine. The seeds are fixed, so the statistical limits can't fail by
 * chance: a failure means that the sequence or its use has changed.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <vector>

#include "engine/base/Noise.h"
#include "engine/base/Numbers.h"
#include "engine/base/Random.h"

namespace {

TEST(Random, SameSeedSameRunOnEveryMachine) {
    Random random(2026);
    std::vector<int> drawn;
    for (int i = 0; i < 6; ++i) drawn.push_back(random.Int(0, 1000));
    EXPECT_EQ(drawn,
              (std::vector<int>{602, 73, 484, 665, 170, 846}));  // stages built from a seed would change with these
    random.Seed(2026);
    EXPECT_EQ(random.Int(0, 1000), drawn[0]);
}

TEST(Random, StaysInItsRangeAndFillsIt) {
    Random random(7);
    std::vector<int> counts(6);
    double sum = 0;
    for (int i = 0; i < 60'000; ++i) {
        // The upper bound is left out: -2 to 3 fill the indices 0 to 5, and a 4 would make at()
        // throw. Each of the six should come up about 10,000 times.
        ++counts.at(static_cast<size_t>(random.Int(-2, 4) + 2));
        const float part = random.Float();
        ASSERT_TRUE(part >= 0 && part <= 1);
        sum += part;
    }
    for (const int count : counts) EXPECT_NEAR(count, 10'000, 400);
    EXPECT_NEAR(sum / 60'000, 0.5, 0.01);
    EXPECT_EQ(random.Int(5, 5), 5);
    // With the bounds the wrong way round, the first one is returned.
    EXPECT_EQ(random.Int(5, 1), 5);
    // The width of this range does not fit into an int, so working it out in int would overflow.
    const int any = random.Int(std::numeric_limits<int>::min(), std::numeric_limits<int>::max());
    EXPECT_NE(any, random.Int(std::numeric_limits<int>::min(), std::numeric_limits<int>::max()));
}

TEST(Random, ReachesBothEndsOfTheFloats) {
    Random random(1);
    bool low = false;
    bool high = false;
    // Exactly 0 and exactly 1 are rare, which is why so many draws are allowed. The loop ends once
    // both have been seen.
    for (int64_t i = 0; i < 400'000'000 && !(low && high); ++i) {
        const float part = random.Float();
        low = low || part == 0;
        high = high || part == 1;
    }
    EXPECT_TRUE(low && high);
}

TEST(Noise, RollsSmoothlyBetween0And1) {
    float lowest = 1;
    float highest = 0;
    // A step of 0.07 lands between the whole coordinates, where the noise moves away from 0.5.
    // About 570 steps each way are enough to come near both extremes.
    for (float x = -20; x < 20; x += 0.07f) {
        for (float y = -20; y < 20; y += 0.07f) {
            const float height = PerlinNoise(x, y);
            lowest = std::min(lowest, height);
            highest = std::max(highest, height);
            // A move of 0.001 may change the height by less than 0.01, so a jump at a cell's
            // border would show.
            ASSERT_LT(std::abs(PerlinNoise(x + 0.001f, y) - height), 0.01f) << x << ' ' << y;
        }
    }
    EXPECT_GE(lowest, 0);
    EXPECT_LE(highest, 1);
    EXPECT_LT(lowest, 0.15f);
    EXPECT_GT(highest, 0.85f);
    EXPECT_EQ(PerlinNoise(3, -4), 0.5f);
    // NaN belongs to no cell, so the middle value is returned.
    EXPECT_EQ(PerlinNoise(std::numeric_limits<float>::quiet_NaN(), 0), 0.5f);
}

TEST(Numbers, BecomeWholeAlikeEverywhere) {
    constexpr double k_infinity = std::numeric_limits<double>::infinity();
    constexpr int k_lowest = std::numeric_limits<int>::min();
    constexpr int k_highest = std::numeric_limits<int>::max();
    // ToInt cuts towards zero, while RoundToInt takes halves to the even neighbour: 2.5 gives 2
    // and 3.5 gives 4. Casting a double that doesn't fit into an int is undefined in C++, so these
    // results must be settled before the cast. Note that 1e12 stops at the highest int but
    // infinity gives the lowest.
    for (const auto& [number, cut, rounded] : {std::tuple(2.5, 2, 2),
                                               {3.5, 3, 4},
                                               {-2.5, -2, -2},
                                               {-1.7, -1, -2},
                                               {0.49, 0, 0},
                                               {1e12, k_highest, k_highest},
                                               {-1e12, k_lowest, k_lowest},
                                               {std::nan(""), 0, 0},
                                               {k_infinity, k_lowest, k_lowest}}) {
        EXPECT_EQ(ToInt(number), cut) << number;
        EXPECT_EQ(RoundToInt(number), rounded) << number;
    }
}

}  // namespace
