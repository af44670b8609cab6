/*
 * Pushes and brakes the bodies that are inside the trigger colliders of its own object. FindAreas
 * caches those triggers with their boxes; it has to run again once fixtures change, since the
 * cache holds plain pointers. Act then walks the world's pushables, gathers the colliders of a
 * body that are inside and hands them to Push, where each kind has its own law of force.
 */
#include "engine/physics/Effector.h"

#include <algorithm>

#include "engine/physics/inside/Overlap.h"
#include "engine/physics/inside/PhysicsWorld.h"

COMPONENT(AreaEffector)
COMPONENT(PointEffector)
COMPONENT(BuoyancyEffector)

struct Effector::Area {
    const Collider* collider;
    b2AABB box;  // of the whole line: most of a stage lies far from the trucks
};

Effector::Effector() = default;
Effector::~Effector() = default;

void Effector::OnEnable() {
    m_physics = &GetWorld().Service<Physics>().Inside();
    m_touched.reserve(16);
    m_physics->effectors.push_back(this);
    m_physics->areEffectorsStale = true;
}

void Effector::OnDisable() { std::erase(m_physics->effectors, this); }

void Effector::FindAreas() {
    m_areas.clear();
    for (const Component* component : GetObject().Components()) {
        const auto* collider = dynamic_cast<const Collider*>(component);
        if (!collider || !collider->IsTrigger() || collider->m_fixtures.empty()) continue;
        // One that travels with a body is anywhere.
        const b2Vec2 far(b2_maxFloat, b2_maxFloat);
        m_areas.push_back({collider, collider->GetBody() ? b2AABB{-far, far} : BoxOf(collider->m_fixtures)});
    }
}

// Relies on pushables being grouped by body: a change of body settles the one before, and the last
// call settles the final one. A1, A2, B1 give Push(A, {A1, A2}) and Push(B, {B1}); a body in two
// separate runs would be pushed twice.
void Effector::Act() {
    Body* body = nullptr;
    m_touched.clear();
    const auto act = [&] {
        if (!body) return;
        if (!IsIdle()) Push(*body, m_touched);
        // Once for each body, however many of its colliders are inside.
        if (m_linearDrag > 0) body->SetVelocity(body->Velocity() / (1 + m_linearDrag * k_stepSeconds));
        if (m_angularDrag > 0) body->SetAngularVelocity(body->AngularVelocity() / (1 + m_angularDrag * k_stepSeconds));
    };
    for (const Pushable& thing : m_physics->pushables) {
        if (!(thing.layer & m_layers.mask) || !IsInArea(thing)) continue;
        if (thing.body != body) {
            act();
            body = thing.body;
            m_touched.clear();
        }
        m_touched.push_back(thing.collider);
    }
    act();
}

bool Effector::IsInArea(const Pushable& thing) const {
    for (const Area& area : m_areas) {
        // An area that travels with a body never acts on that same body.
        if (!b2TestOverlap(area.box, thing.box) || area.collider->GetBody() == thing.body) continue;
        for (const b2Fixture* inside : thing.collider->m_fixtures) {
            for (const b2Fixture* outside : area.collider->m_fixtures) {
                if (DoOverlap(*inside, *outside)) return true;
            }
        }
    }
    return false;
}

// Friendship with Collider isn't inherited, so derived effectors reach the shapes through here.
const ColliderShapes& Effector::ShapesOf(const Collider& collider) { return collider.Shapes(); }

void AreaEffector::Push(Body& body, const std::vector<Collider*>&) {
    const Mat4& toWorld = GetObject().ToWorld();  // mirrored objects blow the other way
    const float angle = m_angle * k_radians;
    const Vec4 way = toWorld * Vec4(std::cos(angle), std::sin(angle), 0, 0);
    const float length = std::hypot(way.x, way.y);
    if (length > 0) body.AddForce(m_force / length * Vec2(way.x, way.y));
}

void PointEffector::Push(Body& body, const std::vector<Collider*>&) {
    const Vec3 centre = GetObject().Position();
    const Vec2 way = body.WorldCentreOfMass() - Vec2(centre.x, centre.y);
    const float distance = std::hypot(way.x, way.y);
    // Any nearer than a metre, a light wheel would leave the track.
    const float reach = std::max(distance, 1.0f);
    // The strength is m_force / reach²: 100 gives 25 N at 2 m and 100 N at half a metre. In the
    // very centre there is no direction to push in.
    if (distance > 0) body.AddForce(m_force / (reach * reach * distance) * way);
}

namespace {

struct Sunk {
    float area = 0;  // m²
    Vec2 middle{0};
};

// What of a convex outline lies below the surface.
Sunk FindSunk(const Vec2* outline, size_t count, float surface) {
    // Walks the edges, keeps corners below the surface and adds a point at each crossing, then
    // sums a fan of triangles from the first point. A unit square standing on the origin, with the
    // surface at 0.5, gives area 0.5. Corners have to run counter-clockwise, or the area comes out
    // negative and counts as none.
    Sunk sunk;
    Vec2 first{0}, last{0};
    int found = 0;
    const auto add = [&](Vec2 point) {
        if (++found == 1) first = point;
        const Vec2 a = last - first, b = point - first;
        const float part = 0.5f * (a.x * b.y - a.y * b.x);
        if (found > 2) {
            sunk.area += part;
            sunk.middle += part / 3 * (first + last + point);
        }
        last = point;
    };
    for (size_t i = 0; i < count; ++i) {
        const Vec2 a = outline[i], b = outline[(i + 1) % count];
        if (a.y < surface) add(a);
        if ((a.y < surface) != (b.y < surface)) add(a + (surface - a.y) / (b.y - a.y) * (b - a));
    }
    // Under 1 cm² the division would blow up rounding errors.
    if (sunk.area > 1e-4f)
        sunk.middle /= sunk.area;
    else
        sunk = {};
    return sunk;
}

}  // namespace

void BuoyancyEffector::Push(Body& body, const std::vector<Collider*>& touched) {
    const float surface = GetObject().Position().y;
    const Vec2 gravity = FromB2(m_physics->solver.GetGravity());
    std::array<Vec2, 16> outline;
    const auto lift = [&](size_t count) {
        const Sunk sunk = FindSunk(outline.data(), count, surface);
        // The weight of the displaced area, turned against gravity: density 2, area 0.5 and
        // gravity (0, -10) lift with 10 N. Acting at the middle of the sunk part, it can also turn
        // the body.
        if (sunk.area > 0) body.AddForceAt(-m_density * sunk.area * gravity, sunk.middle);
    };
    for (const Collider* collider : touched) {
        const ColliderShapes& shapes = ShapesOf(*collider);
        for (const b2PolygonShape& polygon : shapes.polygons) {
            const auto count = static_cast<size_t>(polygon.m_count);
            for (size_t i = 0; i < count; ++i) outline[i] = body.PointToWorld(FromB2(polygon.m_vertices[i]));
            lift(count);
        }
        for (const b2CircleShape& circle : shapes.circles) {
            const Vec2 centre = body.PointToWorld(FromB2(circle.m_p));
            for (size_t i = 0; i < outline.size(); ++i) {
                // Sixteen corners, counter-clockwise, cover about 3.06 r² instead of the circle's
                // 3.14 r².
                const float angle = 2 * k_pi * static_cast<float>(i) / static_cast<float>(outline.size());
                outline[i] = centre + circle.m_radius * Vec2(std::cos(angle), std::sin(angle));
            }
            lift(outline.size());
        }
    }
}
