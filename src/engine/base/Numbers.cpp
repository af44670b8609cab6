/*
 * Converts doubles to int32_t, testing the limits before the cast, which is undefined for values
 * that don't fit.
 */
#include "engine/base/Numbers.h"

#include <cmath>

int32_t ToInt(double value) {
    if (std::isnan(value)) return 0;
    if (std::isinf(value) || value <= INT32_MIN) return INT32_MIN;
    if (value >= INT32_MAX) return INT32_MAX;
    return static_cast<int32_t>(value);
}

int32_t RoundToInt(double value) {
    const double down = std::floor(value);
    const double rest = value - down;
    // 2.5 stays at 2 and 3.5 goes to 4; -2.5 goes down to -3, which is odd, and so up to -2.
    const bool up = rest > 0.5 || (rest == 0.5 && std::fmod(down, 2) != 0);
    return ToInt(up ? down + 1 : down);
}
