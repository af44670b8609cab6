/*
 * Computes gradient noise. PerlinNoise finds the unit square that holds the point, Along gives
 * each of its four corners a share by the dot product of that corner's slope with the offset to
 * the point, and Mix blends the shares along x, then along y, with weights from Ease. The slopes
 * come from one table shuffled with a fixed seed, so the same coordinates give the same value in
 * each run.
 */
#include "engine/base/Noise.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>

#include "engine/base/Random.h"

namespace {

// The numbers 0 to 255 shuffled, made once on first use. Another seed, or a change to Shuffle,
// would change the noise everywhere.
const std::array<uint8_t, 256>& Order() {
    static const auto order = [] {
        std::array<uint8_t, 256> made;
        for (size_t i = 0; i < made.size(); ++i) made[i] = static_cast<uint8_t>(i);
        Random(1).Shuffle(made);
        return made;
    }();
    return order;
}

// How far the point lies along the slope that this corner of the grid has.
float Along(int64_t cornerX, int64_t cornerY, float x, float y) {
    const auto& order = Order();
    // The masks keep negative corners inside the table, as -1 & 255 is 255, and make the pattern
    // repeat every 256 units.
    const uint8_t slope = order[(order[cornerX & 255] + cornerY) & 255];
    constexpr float k_diagonal = 0.70710678f;
    constexpr float k_slopes[8][2] = {{1, 0},
                                      {-1, 0},
                                      {0, 1},
                                      {0, -1},
                                      {k_diagonal, k_diagonal},
                                      {-k_diagonal, k_diagonal},
                                      {k_diagonal, -k_diagonal},
                                      {-k_diagonal, -k_diagonal}};
    return k_slopes[slope & 7][0] * x + k_slopes[slope & 7][1] * y;
}

// Its slope and curvature are 0 at both ends, so neighbouring squares join without a crease.
float Ease(float t) { return t * t * t * (t * (t * 6 - 15) + 10); }
float Mix(float a, float b, float t) { return a + (b - a) * t; }

}  // namespace

float PerlinNoise(float x, float y) {
    constexpr float k_far = 1e9f;  // floats have no fraction out there
    // Put as a negation so that not-a-number ends up here too, before the casts below, which are
    // undefined for values that don't fit.
    if (!(std::abs(x) < k_far && std::abs(y) < k_far)) return 0.5f;
    const float left = std::floor(x);
    const float below = std::floor(y);
    const float inX = x - left;
    const float inY = y - below;
    const auto cornerX = static_cast<int64_t>(left);
    const auto cornerY = static_cast<int64_t>(below);
    const float lower = Mix(Along(cornerX, cornerY, inX, inY), Along(cornerX + 1, cornerY, inX - 1, inY), Ease(inX));
    const float upper =
        Mix(Along(cornerX, cornerY + 1, inX, inY - 1), Along(cornerX + 1, cornerY + 1, inX - 1, inY - 1), Ease(inX));
    // Slopes of length 1 reach at most 0.71 either way.
    return std::clamp(0.5f + Mix(lower, upper, Ease(inY)) * 0.70710678f, 0.0f, 1.0f);
}
