/*
 * Holds a rectangle as a corner and a size, and derives its other points on request.
 */
#pragma once

#include "engine/base/Maths.h"

// A rectangle by its lower left corner; y counts up.
struct Rect {
    float x = 0, y = 0, width = 0, height = 0;

    // `max` must not lie below `min`: the size would turn negative and Contains would refuse every
    // point.
    static constexpr Rect Between(Vec2 min, Vec2 max) { return {min.x, min.y, max.x - min.x, max.y - min.y}; }
    constexpr Vec2 Min() const { return {x, y}; }
    constexpr Vec2 Max() const { return {x + width, y + height}; }
    constexpr Vec2 Size() const { return {width, height}; }
    constexpr Vec2 Centre() const { return {x + width / 2, y + height / 2}; }
    // The left and lower edges belong to the rectangle, the right and upper ones don't, so a point
    // on the border of two neighbours is in one only.
    constexpr bool Contains(Vec2 point) const {
        return point.x >= x && point.y >= y && point.x < x + width && point.y < y + height;
    }
    bool operator==(const Rect&) const = default;
};
