/*
 * Turns authored shapes into Box2D fixtures and keeps them in step with the object. Shapes()
 * builds and caches the outlines in the frame of the Body, or of the object itself for ground;
 * AddFixtures hands them to the Body's solver piece or to a static one of its own. OnWake has to
 * come first, as it finds the world and the Body. Later changes of shape drop the cache, rebuild
 * the fixtures and let the Body weigh itself again. Fixtures that come or go raise flags in
 * PhysicsWorld that mark effectors and joined lines as out of date.
 */
#include "engine/physics/Collider.h"

#include <algorithm>

#include "engine/base/Json.h"
#include "engine/base/Log.h"
#include "engine/physics/inside/Outline.h"
#include "engine/physics/inside/PhysicsWorld.h"

COMPONENT(PolygonCollider)
COMPONENT(CircleCollider)
COMPONENT(BoxCollider)
COMPONENT(CapsuleCollider)
COMPONENT(EdgeCollider)

std::shared_ptr<PhysicsMaterial> ResourceKind<PhysicsMaterial>::Load(const std::string& file) {
    auto material = std::make_shared<PhysicsMaterial>();
    ReadContentJson(TypeOf<PhysicsMaterial>(), material.get(), ReadText(file), file);
    if (!IsNumber(material->m_friction) || material->m_friction < 0) throw TypeError("needs a friction of 0 or more");
    if (!IsNumber(material->m_bounciness) || material->m_bounciness < 0)
        throw TypeError("needs a bounciness of 0 or more");
    return material;
}

// --- Shapes

bool Placement::IsNear(const Placement& other) const {
    // Strict limits on both coordinates: an origin 1 mm off still counts as near, 3 mm doesn't.
    // NaN fails the comparisons, so a broken placement counts as changed.
    const auto isNear = [](Vec2 a, Vec2 b, float reach) {
        return std::abs(a.x - b.x) < reach && std::abs(a.y - b.y) < reach;
    };
    // Metres. Far down a track, positions are no finer than this.
    constexpr float k_smallestMove = 0.002f;
    return isNear(x, other.x, 1e-4f) && isNear(y, other.y, 1e-4f) && isNear(origin, other.origin, k_smallestMove);
}

// Places the corners first and cuts afterwards, so scale and mirroring are already in the pieces.
// One corner that is no number drops the whole polygon before anything has been added.
void ColliderShapes::AddPolygon(const std::vector<Vec2>& outline) {
    std::vector<Vec2> placed;
    for (const Vec2 point : outline) {
        placed.push_back(placement(point));
        if (!IsNumber(placed.back())) return;
    }
    for (const std::vector<Vec2>& piece : CutConvex(placed, b2_maxPolygonVertices)) {
        b2Vec2 points[b2_maxPolygonVertices];
        std::ranges::transform(piece, points, ToB2);
        polygons.emplace_back().Set(points, static_cast<int>(piece.size()));
    }
}

void ColliderShapes::AddCircle(Vec2 centre, float radius) {
    // A circle can't become an ellipse here, so the longer axis decides: radius 0.5 under a scale
    // of 2 by 0.5 gives 1.
    const float stretch = std::max(std::hypot(placement.x.x, placement.x.y), std::hypot(placement.y.x, placement.y.y));
    if (!IsNumber(centre) || !IsNumber(radius) || radius * stretch <= 0) return;
    b2CircleShape& circle = circles.emplace_back();
    circle.m_p = ToB2(placement(centre));
    circle.m_radius = radius * stretch;
}

ColliderShapes& Collider::Shapes() const {
    // Before OnWake the cache isn't used and each call builds anew, in the object's own frame, as
    // m_body is still null. The reference holds only until the shapes are next dropped.
    if (m_shapes && m_physics) return *m_shapes;
    m_shapes = std::make_unique<ColliderShapes>();
    m_shapes->placement = FindPlacement();
    AddShapes(*m_shapes);

    b2MassData& sum = m_shapes->area;
    // With a density of 1, mass means area. Box2D gives the inertia about the frame's origin, so
    // the parts simply add up; the centres are weighted and divided at the end: areas 1 at x = 0
    // and 3 at x = 4 give 12 / 4 = 3. Lines have no area and are left out.
    const auto add = [&](const b2Shape& shape) {
        b2MassData mass;
        shape.ComputeMass(&mass, 1);
        sum.center += mass.mass * mass.center;
        sum.mass += mass.mass;
        sum.I += mass.I;
    };
    for (const auto& polygon : m_shapes->polygons) add(polygon);
    for (const auto& circle : m_shapes->circles) add(circle);
    if (sum.mass > 0) sum.center *= 1 / sum.mass;
    return *m_shapes;
}

// Takes only the frame's position and flat angle out of the world matrix, so scale and mirroring
// stay in the axes. With the body at (10, 0) turned by 90 degrees and the collider at (10, 2), the
// difference (0, 2) turns back into the origin (2, 0).
Placement Collider::FindPlacement() const {
    const Object& frame = m_body ? m_body->GetObject() : GetObject();
    const Mat4& toWorld = GetObject().ToWorld();
    const Vec3 origin = frame.Position();
    const b2Rot turn(FlatAngle(frame.Rotation()) * k_radians);
    const auto intoFrame = [&](float x, float y) { return FromB2(b2MulT(turn, b2Vec2(x, y))); };
    return {intoFrame(toWorld[0].x, toWorld[0].y), intoFrame(toWorld[1].x, toWorld[1].y),
            &frame == &GetObject() ? Vec2(0) : intoFrame(toWorld[3].x - origin.x, toWorld[3].y - origin.y)};
}

Bounds2D Collider::Bounds() const {
    const ColliderShapes& shapes = Shapes();
    const Object& frame = m_body ? m_body->GetObject() : GetObject();
    const Vec3 origin = frame.Position();
    const b2Transform toWorld = m_body && m_body->m_body && m_body->IsRunning()
                                    ? m_body->m_body->GetTransform()
                                    : b2Transform({origin.x, origin.y}, b2Rot(FlatAngle(frame.Rotation()) * k_radians));
    b2Vec2 low(b2_maxFloat, b2_maxFloat), high = -low;
    const auto include = [&](b2Vec2 point, float radius) {
        const b2Vec2 inWorld = b2Mul(toWorld, point), reach(radius, radius);
        low = b2Min(low, inWorld - reach);
        high = b2Max(high, inWorld + reach);
    };
    for (const auto& polygon : shapes.polygons) {
        for (int i = 0; i < polygon.m_count; ++i) include(polygon.m_vertices[i], 0);
    }
    for (const auto& circle : shapes.circles) include(circle.m_p, circle.m_radius);
    for (const b2Vec2 point : shapes.line) include(point, 0);
    // Without shapes low is still above high; the bounds shrink to the frame's position.
    if (low.x > high.x) low = high = toWorld.p;
    return {FromB2(low), FromB2(high)};
}

// Needs at least one fixture. A chain has a child, with its own box, for each segment, hence the
// inner loop.
b2AABB BoxOf(const std::vector<b2Fixture*>& fixtures) {
    b2AABB box = fixtures[0]->GetAABB(0);
    for (const b2Fixture* fixture : fixtures) {
        for (int child = 0; child < fixture->GetShape()->GetChildCount(); ++child) box.Combine(fixture->GetAABB(child));
    }
    return box;
}

// --- Life

Collider::Collider() = default;
Collider::~Collider() = default;

void Collider::OnWake() {
    m_shapes.reset();
    m_physics = &GetWorld().Service<Physics>().Inside();
    m_body = GetObject().FindInParents<Body>();
    if (!m_body) return;
    m_body->m_colliders.push_back(this);
    m_body->Weigh();
}

void Collider::OnEnable() {
    AddFixtures();
    if (m_reportsUnmovable) m_physics->searchers.push_back(this);
}

void Collider::OnDisable() {
    RemoveFixtures();
    std::erase(m_physics->searchers, this);
}

void Collider::OnDestroy() {
    if (m_body) std::erase(m_body->m_colliders, this);
    m_body = nullptr;
}

// The old fixtures have to go while m_body still names the old owner, since RemoveFixtures looks
// there. The shapes go as well, because their placement is relative to the frame that changes.
void Collider::Attach(Body* body) {
    if (m_body == body) return;
    RemoveFixtures();
    if (m_body) {
        std::erase(m_body->m_colliders, this);
        m_body->Weigh();
    }
    m_body = body;
    m_shapes.reset();
    if (IsGone()) return;
    if (body) {
        body->m_colliders.push_back(this);
        body->Weigh();
    }
    if (IsRunning()) AddFixtures();
}

void Collider::OnParentChanged() { Attach(GetObject().FindInParents<Body>()); }

void Collider::OnMoved() {
    if (m_physics->isPosing) return;
    if (m_ground) {
        const Vec3 position = GetObject().Position();
        const float angle = FlatAngle(GetObject().Rotation()) * k_radians;
        const b2Vec2 way = b2Vec2(position.x, position.y) - m_ground->GetPosition();
        // 1e-8 is the square of 0.1 mm. Smaller moves are measured again from the solver's pose
        // next time, so slow drift adds up until it counts.
        const bool hasMoved = way.LengthSquared() > 1e-8f || std::abs(angle - m_ground->GetAngle()) > 1e-4f;
        if (hasMoved && way.IsValid() && IsNumber(angle)) {
            m_ground->SetTransform({position.x, position.y}, angle);
            // Moving a static body wakes nobody; sleepers that rested on it would hang in the air.
            for (b2ContactEdge* edge = m_ground->GetContactList(); edge; edge = edge->next) edge->other->SetAwake(true);
            m_physics->areLinesUnjoined = true;
            m_physics->areEffectorsStale = true;
        }
    }
    // Compared with the placement that the shapes were built with. For ground the origin is zero
    // by definition, so mere moves and turns don't rebuild it, while a new scale does.
    if (m_shapes && !m_shapes->placement.IsNear(FindPlacement())) ShapeChanged();
}

void Collider::OnLayerChanged() {
    for (b2Fixture* fixture : m_fixtures) fixture->Refilter();
    m_physics->areLinesUnjoined = true;
}

// A running collider loses its contacts along with the old fixtures and meets its neighbours anew.
// Before OnWake only the cache needs dropping.
void Collider::ShapeChanged() {
    m_shapes.reset();
    if (!m_physics) return;
    if (IsRunning()) {
        RemoveFixtures();
        AddFixtures();
    }
    if (m_body) m_body->Weigh();
}

void Collider::CheckFields() const {
    if (!IsNumber(m_offset)) throw TypeError("has an offset that is no number");
    if (!IsNumber(m_friction) || m_friction < 0) throw TypeError("needs a friction of 0 or more");
    if (!IsNumber(m_bounciness) || m_bounciness < 0) throw TypeError("needs a bounciness of 0 or more");
}

b2Body* Collider::Piece() const { return m_body ? m_body->m_body : m_ground; }
Body* Collider::GetBody() const { return m_body && !m_body->IsGone() ? m_body : nullptr; }

void Collider::AddFixtures() {
    if (m_body && !m_body->m_body) return;  // it takes us when it wakes
    if (!m_body) {
        const Vec3 position = GetObject().Position();
        b2BodyDef def;
        def.position = {position.x, position.y};
        def.angle = FlatAngle(GetObject().Rotation()) * k_radians;
        if (!IsPlace(def.position) || !IsNumber(def.angle)) {
            LogWarning("'" + GetObject().Path() + "' is nowhere and carries nothing", this);
            return;
        }
        m_ground = m_physics->solver.CreateBody(&def);
    }
    // The density stays at Box2D's default of 0, so CreateFixture leaves the body's mass alone.
    b2FixtureDef def;
    def.friction = std::max(m_material ? m_material->m_friction : m_friction, 0.0f);
    def.restitution = std::max(m_material ? m_material->m_bounciness : m_bounciness, 0.0f);
    def.isSensor = m_isTrigger;
    def.userData.pointer = reinterpret_cast<uintptr_t>(this);
    const auto add = [&](const b2Shape& shape) {
        def.shape = &shape;
        // CreateFixture copies the shape, so neither the cache nor the local chain has to outlive
        // it.
        m_fixtures.push_back(Piece()->CreateFixture(&def));
    };
    const ColliderShapes& shapes = Shapes();
    for (const auto& polygon : shapes.polygons) add(polygon);
    for (const auto& circle : shapes.circles) add(circle);
    if (shapes.line.size() > 1) {
        const auto& line = shapes.line;
        // One-sided chains need a neighbour beyond each end. Both ends are carried on straight: a
        // line from (0, 0) to (1, 0) gets (-1, 0) before it and (2, 0) after it.
        b2ChainShape chain;
        chain.CreateChain(line.data(), static_cast<int>(line.size()), 2 * line[0] - line[1],
                          2 * line[line.size() - 1] - line[line.size() - 2]);
        add(chain);
        m_physics->areLinesUnjoined = true;
    }
    m_physics->areEffectorsStale = true;
    if (m_body) m_body->WakeUp();
}

void Collider::RemoveFixtures() {
    if (m_ground) {
        // Destroying the body destroys its fixtures too, so the pointers are merely forgotten
        // below.
        m_physics->solver.DestroyBody(m_ground);
        m_ground = nullptr;
    } else if (m_body && m_body->m_body) {
        for (b2Fixture* fixture : m_fixtures) m_body->m_body->DestroyFixture(fixture);
        // DestroyFixture makes Box2D recompute the mass from the fixtures left.
        if (!m_fixtures.empty()) m_body->Weigh();
    }
    m_fixtures.clear();
    if (!m_physics) return;
    m_physics->areEffectorsStale = true;
    m_physics->areLinesUnjoined = true;
}

// --- Settings

void Collider::SetOffset(Vec2 offset) {
    if (!IsNumber(offset) || offset == m_offset) return;
    m_offset = offset;
    ShapeChanged();
}

void Collider::SetTrigger(bool isTrigger) {
    if (m_isTrigger == isTrigger) return;
    m_isTrigger = isTrigger;
    ShapeChanged();
}

void Collider::SetReportsUnmovable(bool reports) {
    if (m_reportsUnmovable == reports) return;
    m_reportsUnmovable = reports;
    if (!m_physics || !IsRunning()) return;
    if (reports)
        m_physics->searchers.push_back(this);
    else
        std::erase(m_physics->searchers, this);
}

// Takes the same material again without an early return, which is how a change inside a shared one
// reaches the fixtures.
void Collider::SetMaterial(std::shared_ptr<PhysicsMaterial> material) {
    m_material = std::move(material);
    if (m_fixtures.empty()) return;
    for (b2Fixture* fixture : m_fixtures) {
        fixture->SetFriction(std::max(m_material ? m_material->m_friction : m_friction, 0.0f));
        fixture->SetRestitution(std::max(m_material ? m_material->m_bounciness : m_bounciness, 0.0f));
    }
    // Live contacts keep the mix that they began with.
    for (b2ContactEdge* edge = Piece()->GetContactList(); edge; edge = edge->next) {
        edge->contact->ResetFriction();
        edge->contact->ResetRestitution();
        edge->other->SetAwake(true);
    }
    Piece()->SetAwake(true);
}

// --- Kinds

void PolygonCollider::SetPoints(std::vector<Vec2> points) {
    m_points = std::move(points);
    ShapeChanged();
}

void PolygonCollider::AddShapes(ColliderShapes& to) const {
    if (const std::string fault = OutlineFault(m_points); !fault.empty()) {
        LogWarning("The polygon of '" + GetObject().Path() + "' " + fault + "; it stays hollow", this);
        return;
    }
    std::vector<Vec2> points = m_points;
    for (Vec2& point : points) point += Offset();
    to.AddPolygon(points);
}

void PolygonCollider::CheckFields() const {
    Collider::CheckFields();
    if (const std::string fault = OutlineFault(m_points); !fault.empty()) throw TypeError(fault);
}

void CircleCollider::SetRadius(float radius) {
    if (!IsNumber(radius) || radius == m_radius) return;
    m_radius = radius;
    ShapeChanged();
}

void CircleCollider::AddShapes(ColliderShapes& to) const { to.AddCircle(Offset(), m_radius); }

void CircleCollider::CheckFields() const {
    Collider::CheckFields();
    if (!IsNumber(m_radius) || m_radius <= 0) throw TypeError("needs a radius above 0");
}

namespace {
void CheckSize(Vec2 size) {
    if (!IsNumber(size) || size.x <= 0 || size.y <= 0) throw TypeError("needs a size above 0");
}
}  // namespace

void BoxCollider::SetSize(Vec2 size) {
    if (!IsNumber(size) || size == m_size) return;
    m_size = size;
    ShapeChanged();
}

void BoxCollider::AddShapes(ColliderShapes& to) const {
    const Vec2 half = 0.5f * m_size, middle = Offset();
    to.AddPolygon({middle - half, middle + Vec2(half.x, -half.y), middle + half, middle + Vec2(-half.x, half.y)});
}

void BoxCollider::CheckFields() const {
    Collider::CheckFields();
    CheckSize(m_size);
}

void CapsuleCollider::SetSize(Vec2 size) {
    if (!IsNumber(size) || size == m_size) return;
    m_size = size;
    ShapeChanged();
}

void CapsuleCollider::AddShapes(ColliderShapes& to) const {
    const bool isUpright = m_size.y >= m_size.x;
    // Size (0.5, 1) gives radius 0.25 and caps centred 0.25 above and below the middle.
    const float radius = 0.5f * std::min(m_size.x, m_size.y), middle = 0.5f * std::max(m_size.x, m_size.y) - radius;
    std::vector<Vec2> outline;  // eight points, the most that one piece can have
    for (int i = 0; i < 8; ++i) {
        // Angles 0, 60, 120 and 180 for the upper cap, 180 to 360 for the lower. No corner lies at
        // 90, so the flat top of that example is at 0.25 + 0.217 = 0.467, not 0.5.
        const float angle = (i % 4 * 60 + (i < 4 ? 0 : 180)) * k_radians;
        const Vec2 point(radius * std::cos(angle), radius * std::sin(angle) + (i < 4 ? middle : -middle));
        // A quarter turn clockwise, which unlike swapping x and y keeps the winding.
        outline.push_back(Offset() + (isUpright ? point : Vec2(point.y, -point.x)));
    }
    to.AddPolygon(outline);
}

void CapsuleCollider::CheckFields() const {
    Collider::CheckFields();
    CheckSize(m_size);
}

void EdgeCollider::OnEnable() {
    Collider::OnEnable();
    m_physics->lines.push_back(this);
}

void EdgeCollider::OnDisable() {
    Collider::OnDisable();
    std::erase(m_physics->lines, this);
}

void EdgeCollider::SetPoints(std::vector<Vec2> points) {
    m_points = std::move(points);
    ShapeChanged();
}

void EdgeCollider::AddShapes(ColliderShapes& to) const {
    for (const Vec2 point : m_points) {
        // Measured from the last point kept, so a dense row is thinned, not lost: with Box2D's
        // usual slop of 5 mm the limit is 10 mm, and of points at 0, 6 and 12 mm the first and
        // third stay.
        const b2Vec2 placed = ToB2(to.placement(point + Offset()));
        if (!IsPlace(placed)) continue;
        // Box2D aborts on points that lie together.
        if (!to.line.empty() && (placed - to.line.back()).LengthSquared() < 4 * b2_linearSlop * b2_linearSlop) continue;
        to.line.push_back(placed);
    }
    // The solver's lines carry on the left of the way back. Mirrored ones run back already.
    if (!to.placement.IsMirrored()) std::ranges::reverse(to.line);
}

void EdgeCollider::CheckFields() const {
    Collider::CheckFields();
    if (m_points.size() < 2) throw TypeError("needs two points or more");
    if (!std::ranges::all_of(m_points, [](Vec2 point) { return IsNumber(point); }))
        throw TypeError("has a point that is no number");
}
