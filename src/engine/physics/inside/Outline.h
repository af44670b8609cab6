#pragma once

#include <vector>

#include "engine/base/Maths.h"

// Why points can't be the outline of something solid; empty when they can.
const char* OutlineFault(const std::vector<Vec2>& points);

// Cuts an outline without faults into convex pieces, counter-clockwise, of at
// most `largest` points each. Points too close to matter are dropped.
std::vector<std::vector<Vec2>> CutConvex(const std::vector<Vec2>& outline, size_t largest);

float SignedArea(const std::vector<Vec2>& points);  // positive when counter-clockwise
