/*
 * Helpers without state for rows of numbers, and for turning various things into an integer. The
 * Resample versions for bool and int32_t go through the one for float and then turn its results
 * back. Convolve by width builds an even kernel and hands it to the general version.
 */
#include "foundation/NumberUtils.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <limits>
#include <numeric>

#include "engine/base/Numbers.h"
#include "engine/base/Text.h"
#include "engine/render/Texture.h"

// --- Statistics

float NumberUtils::Sum(std::span<const float> x) { return std::accumulate(x.begin(), x.end(), 0.0f); }

float NumberUtils::Min(std::span<const float> x) {
    float min = std::numeric_limits<float>::max();
    for (const float value : x) {
        if (value < min) min = value;  // never true for what is no number
    }
    return min;
}

float NumberUtils::Max(std::span<const float> x) {
    float max = std::numeric_limits<float>::lowest();
    for (const float value : x) {
        if (value > max) max = value;
    }
    return max;
}

// Of none it is 0: the loop that would divide by the count never runs.
float NumberUtils::Mean(std::span<const float> x) {
    const auto count = static_cast<float>(x.size());
    float mean = 0;
    for (const float value : x) mean += value / count;  // part by part: the sum might be too large
    return mean;
}

float NumberUtils::StandardDeviation(std::span<const float> x) {
    const float mean = Mean(x);
    float squares = 0;
    for (const float value : x) squares += (value - mean) * (value - mean);
    // Divides by one less than the count: for 1 and 3 the squares add up to 2, and the result is
    // the root of 2 / 1, about 1.41.
    return std::sqrt(squares / (static_cast<float>(x.size()) - 1));
}

// --- Curves

std::vector<float> NumberUtils::Resample(std::vector<float> x, int32_t N) {
    if (N <= 0 || x.empty()) return x;
    std::vector<float> result(static_cast<size_t>(N), x[0]);
    if (x.size() == 1) return result;
    const size_t last = x.size() - 1;
    // The first value is already in place. With N = 1 the loop doesn't run, so N - 1 is never a
    // divisor of 0.
    for (size_t i = 1; i < result.size(); ++i) {
        // The place in the old curve: for 0, 10, 20 and N = 5, i = 3 gives t = 1.5, halfway from
        // 10 to 20, so 15.
        const float t = static_cast<float>(i) / static_cast<float>(N - 1) * static_cast<float>(last);
        // At the end t reaches `last`; stopping k one earlier keeps x[k + 1] inside, and `part`
        // becomes 1.
        const size_t k = std::min(static_cast<size_t>(t), last - 1);
        const float part = std::clamp(t - static_cast<float>(k), 0.0f, 1.0f);
        result[i] = x[k] + part * (x[k + 1] - x[k]);
    }
    return result;
}

std::vector<bool> NumberUtils::Resample(std::vector<bool> x, int32_t N) {
    if (N <= 0 || x.empty()) return x;
    std::vector<bool> result;
    // Exactly half counts as false: false, true stretched to three gives false, false, true.
    for (const float value : Resample(std::vector<float>(x.begin(), x.end()), N)) result.push_back(value > 0.5f);
    return result;
}

std::vector<int32_t> NumberUtils::Resample(std::vector<int32_t> x, int32_t N) {
    if (N <= 0 || x.empty()) return x;
    std::vector<int32_t> result;
    for (const float value : Resample(std::vector<float>(x.begin(), x.end()), N)) result.push_back(RoundToInt(value));
    return result;
}

std::vector<float> NumberUtils::Convolve(std::vector<float> input, int32_t kernelWidth) {
    if (kernelWidth <= 0) return input;
    std::vector<float> kernel(static_cast<size_t>(kernelWidth), 1 / static_cast<float>(kernelWidth));
    return Convolve(std::move(input), kernel);
}

// Scales the caller's kernel in place, so it comes back changed. A sum of 0 or less gives only
// zeros.
std::vector<float> NumberUtils::Convolve(std::vector<float> input, std::vector<float>& kernel) {
    std::vector<float> result(input.size());
    const float sum = Sum(kernel);
    if (sum <= 0) return result;
    if (sum != 1) {
        for (float& weight : kernel) weight /= sum;
    }
    for (size_t i = 0; i < input.size(); ++i) {
        // Spreads each input forwards and cuts off what would pass the end. 3, 6, 9 with weights
        // 1, 1 gives 1.5, 4.5, 7.5: nothing stands before the first.
        for (size_t j = 0; j < kernel.size() && i + j < result.size(); ++j) result[i + j] += input[i] * kernel[j];
    }
    return result;
}

std::span<int32_t> NumberUtils::ToIndexArray(std::span<int32_t> x) {
    std::iota(x.begin(), x.end(), 0);
    return x;
}

int32_t NumberUtils::Factorial(int32_t x) {
    if (x < 2) return x;
    uint32_t product = 1;
    // Unsigned, because it may wrap: 13 gives 1932053504. Stopping at 0 spares a large x its
    // remaining rounds.
    for (uint32_t i = 2; i <= static_cast<uint32_t>(x) && product != 0; ++i) product *= i;  // 0 from 34 on
    return static_cast<int32_t>(product);
}

// --- A number for anything

int32_t NumberUtils::ToInt(float a) { return std::bit_cast<int32_t>(a); }

int32_t NumberUtils::ToInt(std::string_view a) {
    uint32_t sum = 0;
    for (size_t at = 0; at < a.size();) {
        const char32_t character = NextCharacter(a, at), beyond = character - 0x10000;
        // Characters from 0x10000 on count as two surrogates: 0x1F600 adds 0xD83D + 0xDE00. Order
        // doesn't matter, so "ab" and "ba" share 195.
        sum += character < 0x10000 ? character : 0xD800 + (beyond >> 10) + 0xDC00 + (beyond & 0x3FF);
    }
    return static_cast<int32_t>(sum);
}

int32_t NumberUtils::ToInt(const Colour& a) {
    int32_t sum = 0;
    // Each part is clamped and rounded by itself, so the sum stays between 0 and 1020.
    for (const float part : {a.r, a.g, a.b, a.a}) sum += RoundToInt(std::clamp(part, 0.0f, 1.0f) * 255);
    return sum;
}

int32_t NumberUtils::ToInt(const Colour32& a) { return a.r + a.g + a.b + a.a; }
