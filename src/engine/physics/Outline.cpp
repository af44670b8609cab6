/*
 * Checks outlines drawn as rows of points and cuts them into convex pieces of a limited number of
 * corners. CutConvex tidies the outline, returns it whole if it is convex and small enough, and
 * otherwise cuts it into triangles and joins neighbours greedily while they stay convex. Tidy
 * makes the points run counterclockwise, and the steps after it count on that: left turns are
 * corners that stick out, and a shared edge runs opposite ways in its two pieces.
 */
#include "engine/physics/inside/Outline.h"

#include <algorithm>
#include <cmath>

namespace {

// Metres. Closer points are one to the solver, which gives up on what is left.
constexpr float k_smallestEdge = 0.005f;
// Square metres. A triangle 1 cm long and 1 mm high has 5e-6 and counts as nothing.
constexpr float k_smallestArea = 1e-5f;

float Cross(Vec2 a, Vec2 b) { return a.x * b.y - a.y * b.x; }
// Above 0 for a left turn at b, below 0 for a right turn, 0 for straight on.
float Turn(Vec2 a, Vec2 b, Vec2 c) { return Cross(b - a, c - b); }

bool DoCross(Vec2 a, Vec2 b, Vec2 c, Vec2 d) {
    // Below 0 only when c and d lie strictly on either side of the line through a and b. Segments
    // that merely touch at an end give 0 and don't cross.
    const float ab = Cross(b - a, c - a) * Cross(b - a, d - a);
    const float cd = Cross(d - c, a - c) * Cross(d - c, b - c);
    return ab < 0 && cd < 0;
}

bool IsInTriangle(Vec2 p, Vec2 a, Vec2 b, Vec2 c) {
    return Cross(b - a, p - a) >= 0 && Cross(c - b, p - b) >= 0 && Cross(a - c, p - c) >= 0;
}

std::vector<Vec2> Tidy(const std::vector<Vec2>& outline) {
    std::vector<Vec2> points;
    const auto isNear = [](Vec2 a, Vec2 b) {
        const Vec2 way = a - b;
        return way.x * way.x + way.y * way.y < k_smallestEdge * k_smallestEdge;
    };
    for (const Vec2 point : outline) {
        // Measured from the last point kept, not the last one seen: of points at 0, 3 and 6 mm the
        // second goes and the third stays.
        if (points.empty() || !isNear(points.back(), point)) points.push_back(point);
    }
    while (points.size() > 1 && isNear(points.front(), points.back())) points.pop_back();
    if (SignedArea(points) < 0) std::ranges::reverse(points);
    return points;
}

bool IsConvex(const std::vector<Vec2>& points) {
    const size_t count = points.size();
    for (size_t i = 0; i < count; ++i) {
        // The small tolerance lets straight corners pass despite rounding. Only corners are looked
        // at, so the outline must not cross itself.
        if (Turn(points[i], points[(i + 1) % count], points[(i + 2) % count]) < -1e-6f) return false;
    }
    return true;
}

std::vector<std::vector<Vec2>> CutEars(std::vector<Vec2> points) {
    std::vector<std::vector<Vec2>> triangles;
    while (points.size() > 3) {
        const size_t count = points.size();
        size_t ear = count;
        for (size_t i = 0; i < count && ear == count; ++i) {
            const Vec2 a = points[(i + count - 1) % count], b = points[i], c = points[(i + 1) % count];
            if (Turn(a, b, c) <= 0) continue;
            // Points on the triangle's border block it too. In the L of (0,0), (2,0), (2,1),
            // (1,1), (1,2), (0,2) the corner (0,0) is no ear at first, since (1,1) lies on its
            // cut. Corners are told by value, so a repeated point doesn't block its twin.
            const bool isFree = std::ranges::none_of(
                points, [&](Vec2 p) { return p != a && p != b && p != c && IsInTriangle(p, a, b, c); });
            if (isFree) ear = i;
        }
        if (ear == count) {  // only straight corners left
            // Each round loses one point, here as well, so the loop must end.
            points.erase(points.begin());
            continue;
        }
        triangles.push_back({points[(ear + count - 1) % count], points[ear], points[(ear + 1) % count]});
        points.erase(points.begin() + static_cast<std::ptrdiff_t>(ear));
    }
    triangles.push_back(std::move(points));
    return triangles;
}

// Both pieces as one when they share an edge, the result is convex and small enough; else empty.
std::vector<Vec2> Join(const std::vector<Vec2>& a, const std::vector<Vec2>& b, size_t largest) {
    if (a.size() + b.size() - 2 > largest) return {};
    for (size_t i = 0; i < a.size(); ++i) {
        for (size_t j = 0; j < b.size(); ++j) {
            // The pieces hold copies of the same points, so exact comparison finds the shared
            // edge. Its two points go in once: two triangles give 3 + 3 - 2 = 4 corners.
            if (a[i] != b[(j + 1) % b.size()] || a[(i + 1) % a.size()] != b[j]) continue;
            std::vector<Vec2> joined;
            for (size_t k = 1; k <= a.size(); ++k) joined.push_back(a[(i + k) % a.size()]);
            for (size_t k = 2; k < b.size(); ++k) joined.push_back(b[(j + k) % b.size()]);
            return IsConvex(joined) ? joined : std::vector<Vec2>();
        }
    }
    return {};
}

}  // namespace

float SignedArea(const std::vector<Vec2>& points) {
    float area = 0;
    // A fan of triangles around the first point, positive when counterclockwise. Fewer than three
    // points give 0.
    for (size_t i = 2; i < points.size(); ++i) area += 0.5f * Cross(points[i - 1] - points[0], points[i] - points[0]);
    return area;
}

const char* OutlineFault(const std::vector<Vec2>& points) {
    for (const Vec2 point : points) {
        // Has to come first: comparisons with NaN are false, so the later checks would let it
        // through.
        if (!std::isfinite(point.x) || !std::isfinite(point.y)) return "has a point that is no number";
    }
    const size_t count = points.size();
    if (count < 3) return "needs three points or more";
    for (size_t i = 0; i < count; ++i) {
        for (size_t j = i + 2; j < count; ++j) {
            // Starting j at i + 2 skips the next edge and keeps i + 1 in range. The last edge does
            // meet the first, but they share a point, which gives 0.
            if (DoCross(points[i], points[i + 1], points[j], points[(j + 1) % count])) return "crosses itself";
        }
    }
    if (std::abs(SignedArea(points)) < k_smallestArea) return "has no area";
    return "";
}

std::vector<std::vector<Vec2>> CutConvex(const std::vector<Vec2>& outline, size_t largest) {
    std::vector<Vec2> points = Tidy(outline);
    if (points.size() < 3 || SignedArea(points) < k_smallestArea) return {};
    if (points.size() <= largest && IsConvex(points)) return {std::move(points)};

    std::vector<std::vector<Vec2>> pieces = CutEars(std::move(points));
    for (size_t i = 0; i < pieces.size(); ++i) {
        for (size_t j = i + 1; j < pieces.size(); ++j) {
            std::vector<Vec2> joined = Join(pieces[i], pieces[j], largest);
            if (joined.empty()) continue;
            pieces[i] = std::move(joined);
            pieces.erase(pieces.begin() + static_cast<std::ptrdiff_t>(j));
            j = i;  // the larger piece may take what the smaller couldn't
        }
    }
    // After the joining, so that a flat triangle may first become part of a neighbour.
    std::erase_if(pieces, [](const auto& piece) { return SignedArea(piece) < k_smallestArea; });
    return pieces;
}
