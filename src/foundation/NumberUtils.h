// Nothing in the game uses this yet: for tools that look at measured curves.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/Enum.h"

struct Colour;
struct Colour32;

// Numbers in a row: what they have in common, and curves made smoother, longer or shorter.
struct NumberUtils {
    static float Sum(std::span<const float> x);
    static float Min(std::span<const float> x);  // of none: the largest float
    static float Max(std::span<const float> x);  // of none: the lowest
    static float Mean(std::span<const float> x);
    static float StandardDeviation(std::span<const float> x);  // of a sample, so one number has none (NaN)

    // To N values, between which it runs straight. With none before or after, it stays as it is.
    static std::vector<float> Resample(std::vector<float> x, int32_t N);
    static std::vector<bool> Resample(std::vector<bool> x, int32_t N);
    static std::vector<int32_t> Resample(std::vector<int32_t> x, int32_t N);

    // Each value becomes a mix of itself and those before it. The kernel says how much there is of each, and
    // is scaled to a sum of 1; by width, they weigh the same.
    static std::vector<float> Convolve(std::vector<float> input, int32_t kernelWidth);
    static std::vector<float> Convolve(std::vector<float> input, std::vector<float>& kernel);

    static std::vector<float> ToFloatArray(std::span<const double> x) { return {x.begin(), x.end()}; }
    static std::vector<double> ToDoubleArray(std::span<const float> x) { return {x.begin(), x.end()}; }
    static std::span<int32_t> ToIndexArray(std::span<int32_t> x);  // writes 0, 1, 2 … into it

    static int32_t Factorial(int32_t x);  // below 2: x itself. From 13 on only its last 32 bits

    // A number for anything, alike on every machine. Different things may share one.
    template <std::same_as<bool> B>  // or a pointer would become true
    static int32_t ToInt(B a) {
        return a ? 1 : 0;
    }
    static int32_t ToInt(int32_t a) { return a; }
    static int32_t ToInt(float a);             // its bits
    static int32_t ToInt(std::string_view a);  // the sum of its UTF-16 units
    template <NamedEnum E>
    static int32_t ToInt(E a) {  // by its name, so it may be renumbered
        return ToInt(std::string_view(EnumName(a)));
    }
    static int32_t ToInt(const Colour& a);  // the sum of red, green, blue and alpha, each up to 255
    static int32_t ToInt(const Colour32& a);
};
