#pragma once

#include <box2d/box2d.h>

// Exact tests between single shapes, for pairs that the solver doesn't look at.

bool DoOverlap(const b2Shape& shape, const b2Transform& at, const b2Fixture& fixture);
bool DoOverlap(const b2Fixture& a, const b2Fixture& b);

// As the solver's own contacts: whether they touch, where and with what normal.
// Swaps the two where the solver wants the other order. No points for triggers.
bool FindTouch(b2Fixture*& a, b2Fixture*& b, b2Manifold& manifold);
