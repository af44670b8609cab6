/*
 * Tells whether two fixtures touch, for pairs that the solver makes no contact for. DoOverlap
 * answers yes or no; FindTouch also fills a manifold when both fixtures are solid, after putting
 * the pair in the order that Box2D's collide functions demand. Lines of several edges are taken
 * edge by edge, with a cheap test of boxes before the exact one.
 */
#include "engine/physics/inside/Overlap.h"

#include <utility>

namespace {

// One piece of a shape: a ground line is a row of edges.
class Part {
public:
    // For an edge of a line, m_shape points into this very object, so a Part must not be copied.
    Part(const b2Shape& shape, int child) : m_shape(&shape) {
        if (shape.GetType() != b2Shape::e_chain) return;
        static_cast<const b2ChainShape&>(shape).GetChildEdge(&m_edge, child);
        m_shape = &m_edge;
    }
    const b2Shape& operator*() const { return *m_shape; }

private:
    const b2Shape* m_shape;
    b2EdgeShape m_edge;
};

void Collide(b2Manifold& manifold, const b2Shape& a, const b2Transform& atA, const b2Shape& b, const b2Transform& atB) {
    // Both casts are made ahead, but only the one that fits b's type is used. FindTouch's order
    // guarantees that b is no line, and that it is a circle if a is one.
    const auto& circleB = static_cast<const b2CircleShape&>(b);
    const auto& polygonB = static_cast<const b2PolygonShape&>(b);
    const bool isRound = b.GetType() == b2Shape::e_circle;
    switch (a.GetType()) {
        case b2Shape::e_circle:
            return b2CollideCircles(&manifold, &static_cast<const b2CircleShape&>(a), atA, &circleB, atB);
        case b2Shape::e_edge: {
            const auto& edge = static_cast<const b2EdgeShape&>(a);
            return isRound ? b2CollideEdgeAndCircle(&manifold, &edge, atA, &circleB, atB)
                           : b2CollideEdgeAndPolygon(&manifold, &edge, atA, &polygonB, atB);
        }
        default: {
            const auto& polygon = static_cast<const b2PolygonShape&>(a);
            return isRound ? b2CollidePolygonAndCircle(&manifold, &polygon, atA, &circleB, atB)
                           : b2CollidePolygons(&manifold, &polygon, atA, &polygonB, atB);
        }
    }
}

}  // namespace

bool DoOverlap(const b2Shape& shape, const b2Transform& at, const b2Fixture& fixture) {
    b2AABB box;
    shape.ComputeAABB(&box, at, 0);
    const b2Shape& other = *fixture.GetShape();
    for (int child = 0, count = other.GetChildCount(); child < count; ++child) {
        // The fixture's boxes exist only while its body is enabled, so callers must leave out
        // disabled bodies.
        if (!b2TestOverlap(box, fixture.GetAABB(child))) continue;
        if (b2TestOverlap(&shape, 0, &other, child, at, fixture.GetBody()->GetTransform())) return true;
    }
    return false;
}

bool DoOverlap(const b2Fixture& a, const b2Fixture& b) {
    const b2Shape& shape = *a.GetShape();
    // The overload above looks at the shape's first child alone, so the side with a single child
    // goes in as the shape. Two lines of several edges never overlap.
    if (shape.GetChildCount() == 1) return DoOverlap(shape, a.GetBody()->GetTransform(), b);
    return b.GetShape()->GetChildCount() == 1 && DoOverlap(*b.GetShape(), b.GetBody()->GetTransform(), a);
}

bool FindTouch(b2Fixture*& a, b2Fixture*& b, b2Manifold& manifold) {
    // A sensor's touch has no points, and b2Manifold doesn't clear itself.
    manifold.pointCount = 0;
    if (a->IsSensor() || b->IsSensor()) return DoOverlap(*a, *b);
    // The solver's functions want lines first, then polygons, then circles.
    const auto rank = [](const b2Fixture* fixture) {
        const b2Shape::Type type = fixture->GetType();
        return type == b2Shape::e_circle ? 0 : type == b2Shape::e_polygon ? 1 : 2;
    };
    // The manifold describes the pair in this order, so the caller must go on with a and b as they
    // come back.
    if (rank(a) < rank(b)) std::swap(a, b);
    if (rank(b) == 2) return false;  // two lines
    for (int child = 0, count = a->GetShape()->GetChildCount(); child < count; ++child) {
        if (!b2TestOverlap(a->GetAABB(child), b->GetAABB(0))) continue;
        const Part part(*a->GetShape(), child);
        Collide(manifold, *part, a->GetBody()->GetTransform(), *b->GetShape(), b->GetBody()->GetTransform());
        // The first edge that touches ends the search: a line gives one touch, not one per edge.
        if (manifold.pointCount > 0) return true;
    }
    return false;
}
