#pragma once

#include <cstdint>

// From floating point to whole numbers, alike on every machine.

// Drops the fraction. What doesn't fit gives the nearest number that does, not-a-number gives 0, and
// infinity the lowest whichever its sign: scores that servers check are computed so.
int32_t ToInt(double value);
// To the nearest, halves to the even neighbour; otherwise as ToInt.
int32_t RoundToInt(double value);
