/*
 * Runs the Box2D world in the game's phases and tells components what they touched. A step readies
 * bodies, ground lines, joints and effectors, notes the velocities and poses from before, lets the
 * solver run, gathers touches from its contacts and from a search of its own, reports them and
 * poses the objects. Touches are gathered in full before the first handler runs, since a handler
 * may end the very things the solver's lists hold. Between steps Interpolate shows bodies part of
 * the way, and PoseObjects puts them back. Physics is the service in front of all this.
 */
#include "engine/physics/Physics.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <tuple>

#include "engine/base/Guard.h"
#include "engine/physics/inside/Overlap.h"
#include "engine/physics/inside/PhysicsWorld.h"

// Meant for rotations about z alone. Twice atan2 reaches up to 360 either way, so 270 comes back
// as -90.
float FlatAngle(const Quat& rotation) { return NearestTurn(2 * std::atan2(rotation.z, rotation.w) * k_degrees, 0); }

Quat AboutZ(float degrees) {
    const float half = 0.5f * degrees * k_radians;
    return {std::cos(half), 0, 0, std::sin(half)};
}

// The same direction, at most half a turn from to: 10 near 700 gives round(690 / 360) = 2 turns
// and so 730.
float NearestTurn(float degrees, float to) { return degrees + 360 * std::round((to - degrees) / 360); }

PhysicsWorld::PhysicsWorld(World& owner) : world(owner) {
    for (int layer = 0; layer < k_layerCount; ++layer) meets[static_cast<size_t>(layer)] = LayersMetBy(layer);
    // No step of a race should have to ask for memory.
    m_touches.reserve(512);
    m_receivers.reserve(32);
    m_searching.reserve(32);
    pushables.reserve(512);
    // From here on the solver asks ShouldCollide about pairs of fixtures and tells SayGoodbye
    // about joints that go down with a body.
    solver.SetContactFilter(this);
    solver.SetDestructionListener(this);
    world.OnPhase(Phase::Scenes, 1000, [this] { PoseObjects(); });
    world.OnPhase(Phase::Step, 0, [this] { Step(); });
    world.OnPhase(Phase::Pointer, -1000, [this] { Interpolate(); });
}

// --- A step

void PhysicsWorld::Step() {
    SortBodies();
    if (areLinesUnjoined) JoinLines();
    // Takes up what fields, anchors and bodies have become since the last step, and drops ties
    // that are no longer possible.
    for (Joint* joint : joints) joint->Prepare();
    RunEffectors();
    // Saved before the solver changes them: Report needs the speed of the impact, which is gone
    // after the step, and Interpolate needs the pose to start from.
    for (Body* body : bodies) {
        if (!body->IsRunning()) continue;
        body->m_velocityBefore = body->Velocity();
        body->m_poseBefore = body->Simulated();
    }
    // 8 rounds for velocities and 3 for positions.
    solver.Step(k_stepSeconds, 8, 3);
    m_steppedAt = world.Time().game;
    CollectTouches();
    SearchUnmovable();
    // Handlers run before the objects get their new poses.
    Report();
    PoseObjects();
}

// Finds the areas again if something made them stale, then lists the solid colliders of running
// dynamic bodies, once for all effectors. The list is built only if some effector acts, so idle
// ones cost next to nothing.
void PhysicsWorld::RunEffectors() {
    if (areEffectorsStale) {
        areEffectorsStale = false;
        for (Effector* effector : effectors) effector->FindAreas();
    }
    if (std::ranges::none_of(effectors, &Effector::IsActing)) return;
    pushables.clear();
    for (Body* body : bodies) {
        if (body->GetKind() != Body::Kind::Dynamic || !body->IsRunning()) continue;
        for (Collider* collider : body->m_colliders) {
            if (collider->IsTrigger() || collider->m_fixtures.empty()) continue;
            pushables.push_back({body, collider, LayerBit(collider->GetObject().Layer()), BoxOf(collider->m_fixtures)});
        }
    }
    for (Effector* effector : effectors) {
        if (effector->IsActing()) effector->Act();
    }
}

void PhysicsWorld::SortBodies() {
    if (!areBodiesUnsorted) return;
    areBodiesUnsorted = false;
    // Parents come before their children, so the loops that pose objects reach a parent first.
    // Among equals the instance id decides, which makes the order independent of the one in which
    // bodies were added.
    const auto rank = [](const Body* body) {
        int depth = 0;
        for (const Object* object = body->GetObject().Parent(); object; object = object->Parent()) ++depth;
        return std::tuple(depth, body->InstanceId());
    };
    std::ranges::sort(bodies, {}, rank);
}

// Where one ground line goes on as another, each learns the other's next point:
// wheels would trip over the loose ends.
void PhysicsWorld::JoinLines() {
    areLinesUnjoined = false;
    struct Line {
        int layer;
        const b2Body* piece;
        b2ChainShape* chain;
        b2Vec2 Point(int index) const { return piece->GetWorldPoint(chain->m_vertices[index]); }
    };
    std::vector<Line> found;
    found.reserve(lines.size());
    for (EdgeCollider* line : lines) {
        if (line->IsTrigger() || line->m_fixtures.empty()) continue;
        auto* chain = static_cast<b2ChainShape*>(line->m_fixtures[0]->GetShape());
        const b2Vec2* points = chain->m_vertices;
        const int last = chain->m_count - 1;
        // First each end goes on straight, as if the line had no neighbour: points (0, 0) and (1,
        // 0) give (-1, 0) before them. This also wipes out a neighbour from an earlier joining.
        chain->m_prevVertex = 2 * points[0] - points[1];
        chain->m_nextVertex = 2 * points[last] - points[last - 1];
        found.push_back({line->GetObject().Layer(), line->Piece(), chain});
    }
    constexpr float k_reach = 0.02f;  // metres; ends that far apart still meet
    for (const Line& from : found) {
        const int last = from.chain->m_count - 1;
        for (const Line& to : found) {
            if (from.chain == to.chain || from.layer != to.layer) continue;
            // Only an end that meets a beginning counts, so lines have to run the same way to be
            // joined.
            if ((from.Point(last) - to.Point(0)).LengthSquared() > k_reach * k_reach) continue;
            // Point 0 of the next line is where this one ends, so the one after it shows the way
            // on. Chains keep their points in their own body's frame, hence the detour through the
            // world.
            from.chain->m_nextVertex = from.piece->GetLocalPoint(to.Point(1));
            to.chain->m_prevVertex = to.piece->GetLocalPoint(from.Point(last - 1));
        }
    }
}

bool PhysicsWorld::ShouldCollide(b2Fixture* a, b2Fixture* b) {
    // Stands in for Box2D's own filter, so categories and groups set on fixtures count for
    // nothing. Only a's row of the table is read.
    const int layer = ColliderOf(a)->GetObject().Layer();
    return meets[static_cast<size_t>(layer)] & LayerBit(ColliderOf(b)->GetObject().Layer());
}

void PhysicsWorld::SayGoodbye(b2Joint* joint) {
    // Otherwise Drop would destroy the same joint a second time. AddToSolver stored the pointer.
    reinterpret_cast<Joint*>(joint->GetUserData().pointer)->m_joint = nullptr;
}

// --- Reports

namespace {

// Most of what touches is props that lie on the ground, and nobody listens.
bool HasListener(const Object& object, bool isTrigger) {
    for (const Component* component : object.Components()) {
        const ComponentType& type = component->GetType();
        if (isTrigger ? type.hasTrigger : type.hasContact) return true;
    }
    return false;
}

// Looks in the same two places that Deliver sends to: the collider's object and, if it is another,
// the body's.
bool HasListener(const Collider& collider, bool isTrigger) {
    if (HasListener(collider.GetObject(), isTrigger)) return true;
    const Body* body = collider.GetBody();
    return body && &body->GetObject() != &collider.GetObject() && HasListener(body->GetObject(), isTrigger);
}

}  // namespace

void PhysicsWorld::CollectTouches() {
    m_touches.clear();
    for (b2Contact* contact = solver.GetContactList(); contact; contact = contact->GetNext()) {
        // The solver also lists pairs of which only the boxes overlap.
        if (!contact->IsTouching()) continue;
        AddTouch(contact->GetFixtureA(), contact->GetFixtureB(), *contact->GetManifold());
    }
}

void PhysicsWorld::AddTouch(b2Fixture* fixtureA, b2Fixture* fixtureB, const b2Manifold& manifold) {
    Collider* a = ColliderOf(fixtureA);
    Collider* b = ColliderOf(fixtureB);
    Touch touch{a, b, fixtureA->IsSensor() || fixtureB->IsSensor(), {0, 0}, {0, 0}};
    if (!HasListener(*a, touch.isTrigger) && !HasListener(*b, touch.isTrigger)) return;
    if (!touch.isTrigger) {
        if (manifold.pointCount == 0) return;
        b2WorldManifold inWorld;
        // Turns the manifold's local points into world ones. Its normal leads from A to B, and of
        // up to two points the first is kept.
        inWorld.Initialize(&manifold, fixtureA->GetBody()->GetTransform(), fixtureA->GetShape()->m_radius,
                           fixtureB->GetBody()->GetTransform(), fixtureB->GetShape()->m_radius);
        touch.point = FromB2(inWorld.points[0]);
        touch.normal = FromB2(inWorld.normal);
    }
    // The older id goes first, so that a pair found in either order is the same pair to Report.
    // The normal is turned to lead from a to b still.
    if (a->InstanceId() > b->InstanceId()) {
        std::swap(touch.a, touch.b);
        touch.normal = -touch.normal;
    }
    m_touches.push_back(touch);
}

// Box2D makes no contact between two bodies of which neither is dynamic. There are few, so that a look at each
// costs less than a search in its tree, which holds every piece of the road.
void PhysicsWorld::SearchUnmovable() {
    m_searching.clear();
    LayerMask met = 0;
    for (const Collider* searcher : searchers) {
        for (b2Fixture* own : searcher->m_fixtures) {
            if (own->GetBody()->GetType() == b2_dynamicBody || !own->GetBody()->IsEnabled()) continue;
            m_searching.push_back(own);
            // The layers that any of the searching fixtures meets, taken together: most others can
            // then be passed over with one test.
            met |= meets[static_cast<size_t>(searcher->GetObject().Layer())];
        }
    }
    if (m_searching.empty()) return;
    for (b2Body* body = solver.GetBodyList(); body; body = body->GetNext()) {
        if (body->GetType() == b2_dynamicBody || !body->IsEnabled()) continue;
        for (b2Fixture* other = body->GetFixtureList(); other; other = other->GetNext()) {
            if (!(met & LayerBit(ColliderOf(other)->GetObject().Layer()))) continue;
            for (b2Fixture* own : m_searching) {
                // Two searchers that touch find each other twice; Report leaves out the second.
                if (own->GetBody() == body || !ShouldCollide(own, other)) continue;
                // Copies, because FindTouch may swap them, and own and other are still needed.
                b2Fixture *a = own, *b = other;
                b2Manifold manifold;
                if (FindTouch(a, b, manifold)) AddTouch(a, b, manifold);
            }
        }
    }
}

// In the order in which the colliders were made: the last report decides some of a truck's flags.
void PhysicsWorld::Report() {
    const auto pair = [](const Touch& touch) { return std::tuple(touch.a->InstanceId(), touch.b->InstanceId()); };
    std::ranges::sort(m_touches, {}, pair);
    for (size_t i = 0; i < m_touches.size(); ++i) {
        const Touch touch = m_touches[i];
        // Sorting has put equal pairs side by side, so a look at the one before is enough.
        if (i > 0 && m_touches[i - 1].a == touch.a && m_touches[i - 1].b == touch.b) continue;  // of one ground line
        Body* bodyA = touch.a->GetBody();
        Body* bodyB = touch.b->GetBody();
        if (touch.isTrigger) {
            Deliver(*touch.a, *touch.b, nullptr);
            Deliver(*touch.b, *touch.a, nullptr);
            continue;
        }
        // Of b as seen from a, before the impact; a collider without a body counts as standing
        // still. If a drove at 5 m/s into such a wall, it is told -5.
        const Vec2 velocity = (bodyB ? bodyB->m_velocityBefore : Vec2(0)) - (bodyA ? bodyA->m_velocityBefore : Vec2(0));
        // Each side gets the normal that leads from the other to itself, and the other's velocity
        // against its own.
        const Contact forA{*touch.a, *touch.b, bodyB, touch.point, -touch.normal, velocity};
        const Contact forB{*touch.b, *touch.a, bodyA, touch.point, touch.normal, -velocity};
        Deliver(*touch.a, *touch.b, &forA);
        Deliver(*touch.b, *touch.a, &forB);
    }
}

// The handler before may have ended any of these: five colliders of a truck touch a fuel can, one takes it.
void PhysicsWorld::Deliver(Collider& own, Collider& other, const Contact* contact) {
    // Collected before the first call, since a handler may add or remove components of the objects
    // being walked. The references tell afterwards which ones are gone.
    m_receivers.clear();
    const auto collect = [&](const Object& object) {
        for (Component* component : object.Components()) {
            const ComponentType& type = component->GetType();
            if (contact ? type.hasContact : type.hasTrigger) m_receivers.push_back(component);
        }
    };
    collect(own.GetObject());
    const Body* body = own.GetBody();
    if (body && &body->GetObject() != &own.GetObject()) collect(body->GetObject());

    for (const Ref<Component>& receiver : m_receivers) {
        if (!receiver || !receiver->IsRunning()) continue;
        // Once either collider has ended, the touch is over for the remaining receivers too.
        if (own.IsGone() || !own.IsRunning() || other.IsGone() || !other.IsRunning()) return;
        Guarded(contact ? "OnContact" : "OnTrigger", receiver.Get(), [&] {
            if (contact)
                receiver->OnContact(*contact);
            else
                receiver->OnTrigger({own, other});
        });
    }
}

// --- Poses

namespace {

// Holds the flag up for as long as the scope lasts, even if it is left by an exception. It clears
// the flag rather than restoring it, so these scopes must not be nested.
class Posing {
public:
    explicit Posing(bool& flag) : m_flag(flag) { m_flag = true; }
    ~Posing() { m_flag = false; }

private:
    bool& m_flag;
};

}  // namespace

void PhysicsWorld::PoseObjects() {
    const Posing posing(isPosing);
    for (Body* body : bodies) {
        if (!body->IsRunning() || body->IsGone()) continue;
        const Body::Pose pose = body->Simulated();
        if (pose != body->m_shown || body->m_isShownStale) body->Show(pose);
    }
}

// Frames come between steps: an interpolated body is drawn on its way from the
// step before to the last one. Before the next frame's steps it is put back.
void PhysicsWorld::Interpolate() {
    const double since = world.Time().game - m_steppedAt;
    // A quarter of a step after the last one, a body that went from 2 to 4 is drawn at 2.5. The
    // clamp keeps it from running past its last pose.
    const float share = std::clamp(static_cast<float>(since / World::k_step), 0.0f, 1.0f);
    const Posing posing(isPosing);
    for (Body* body : bodies) {
        if (!body->IsRunning() || body->IsGone()) continue;
        Body::Pose pose = body->Simulated();
        if (body->m_isInterpolated) {
            pose.position = body->m_poseBefore.position + share * (pose.position - body->m_poseBefore.position);
            pose.angle = body->m_poseBefore.angle + share * (pose.angle - body->m_poseBefore.angle);
        }
        if (pose != body->m_shown || body->m_isShownStale) body->Show(pose);
    }
}

// --- The service

Physics::Physics(World& world) : m_world(std::make_unique<PhysicsWorld>(world)) {}
// Defined here, where PhysicsWorld is complete, as unique_ptr needs that to delete it.
Physics::~Physics() = default;

Vec2 Physics::Gravity() const { return FromB2(m_world->solver.GetGravity()); }
void Physics::SetGravity(Vec2 gravity) {
    if (IsNumber(gravity)) m_world->solver.SetGravity(ToB2(gravity));
}

void Physics::StartAfresh() {
    // Taking every body out empties the solver's pair search, which can then be built anew without
    // leaving fixtures with places in the old one. Only bodies that were enabled are put back.
    // Box2D forbids this while it is stepping.
    std::vector<b2Body*> running;
    for (b2Body* body = m_world->solver.GetBodyList(); body; body = body->GetNext()) {
        if (!body->IsEnabled()) continue;
        running.push_back(body);
        body->SetEnabled(false);
    }
    // Empty as it is now, it still remembers in which order places became free.
    auto& pairs = const_cast<b2ContactManager&>(m_world->solver.GetContactManager()).m_broadPhase;
    std::destroy_at(&pairs);
    std::construct_at(&pairs);
    for (b2Body* body : running) body->SetEnabled(true);
}

std::optional<RayHit> Physics::RayCast(Vec2 from, Vec2 direction, float length, LayerMask layers) const {
    struct Nearest : b2RayCastCallback {
        LayerMask layers;
        float length;
        std::optional<RayHit> hit;
        float ReportFixture(b2Fixture* fixture, const b2Vec2& point, const b2Vec2& normal, float fraction) override {
            Collider* collider = PhysicsWorld::ColliderOf(fixture);
            // -1 tells Box2D to go on as if this fixture weren't there.
            if (fixture->IsSensor() || !(layers & LayerBit(collider->GetObject().Layer()))) return -1;
            hit = RayHit{collider, FromB2(point), FromB2(normal), fraction * length};
            // Cuts the ray off at this hit. Later reports can only be nearer, so the last one
            // stored is the nearest.
            return fraction;
        }
    } nearest;
    nearest.layers = layers;
    nearest.length = length;
    const float size = std::hypot(direction.x, direction.y);
    if (!IsNumber(from) || !IsNumber(direction) || !IsNumber(length) || size * length <= 0) return {};
    // The direction may have any length: (3, 4) with a length of 10 leads to from + (6, 8).
    const Vec2 to = from + length / size * direction, way = to - from;
    if (!IsNumber(to) || way.x * way.x + way.y * way.y <= 0) return {};  // far from the origin small steps lead nowhere
    m_world->solver.RayCast(&nearest, ToB2(from), ToB2(to));
    return nearest.hit;
}

// Both must be layers from 0 to k_layerCount - 1, as the table is indexed without a check.
bool Physics::DoLayersMeet(int a, int b) const { return m_world->meets[static_cast<size_t>(a)] & LayerBit(b); }
