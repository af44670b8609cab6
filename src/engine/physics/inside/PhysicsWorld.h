#pragma once

// What the files of this folder share. Nobody else includes it: Box2D stays here.

#include <box2d/box2d.h>

#include <array>
#include <cmath>
#include <memory>
#include <vector>

#include "engine/physics/Body.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Effector.h"
#include "engine/physics/Joint.h"
#include "engine/physics/Physics.h"
#include "engine/scene/World.h"

constexpr float k_stepSeconds = static_cast<float>(World::k_step);

inline b2Vec2 ToB2(Vec2 v) { return {v.x, v.y}; }
inline Vec2 FromB2(b2Vec2 v) { return {v.x, v.y}; }
inline bool IsNumber(float value) { return std::isfinite(value); }
inline bool IsNumber(Vec2 v) { return std::isfinite(v.x) && std::isfinite(v.y); }
// Places are squared by the solver, which aborts where that overflows.
inline bool IsPlace(b2Vec2 v) { return std::abs(v.x) < 1e9f && std::abs(v.y) < 1e9f; }

float FlatAngle(const Quat& rotation);  // degrees about z, -180 to 180
Quat AboutZ(float degrees);
float NearestTurn(float degrees, float to);  // the same direction, as many full turns on as `to` has

// A flat transform with scale and mirroring: from a collider's frame to that of the piece it belongs to.
struct Placement {
    Vec2 x{1, 0}, y{0, 1}, origin{0};
    Vec2 operator()(Vec2 point) const { return point.x * x + point.y * y + origin; }
    bool IsMirrored() const { return x.x * y.y - x.y * y.x < 0; }
    bool IsNear(const Placement& other) const;
};

// What a collider is made of, in the frame of its piece.
struct ColliderShapes {
    Placement placement;
    std::vector<b2PolygonShape> polygons;
    std::vector<b2CircleShape> circles;
    std::vector<b2Vec2> line;       // as the solver wants it: right to left
    b2MassData area{0, {0, 0}, 0};  // of 1 kg a square metre, about the frame's origin

    void AddPolygon(const std::vector<Vec2>& outline);  // in the collider's frame
    void AddCircle(Vec2 centre, float radius);
};

// A solid collider of a dynamic body, as effectors look for them.
struct Pushable {
    Body* body;
    Collider* collider;
    LayerMask layer;
    b2AABB box;
};

b2AABB BoxOf(const std::vector<b2Fixture*>& fixtures);

class PhysicsWorld final : public b2ContactFilter, public b2DestructionListener {
public:
    explicit PhysicsWorld(World& world);

    World& world;
    b2World solver{{0, -9.81f}};
    std::array<LayerMask, k_layerCount> meets;

    std::vector<Body*> bodies;         // awake components; a parent's before those below it
    std::vector<Joint*> joints;        // running, in the order they were made
    std::vector<Effector*> effectors;  // running
    std::vector<Pushable> pushables;   // of this step; those of one body in a row
    std::vector<EdgeCollider*> lines;  // running ground lines
    std::vector<Collider*> searchers;  // running, and reporting the unmovable
    bool areBodiesUnsorted = false;
    bool areLinesUnjoined = false;
    bool areEffectorsStale = false;  // a collider came or went
    bool isPosing = false;           // objects are being moved to where their bodies are

    static Collider* ColliderOf(const b2Fixture* fixture) {
        return reinterpret_cast<Collider*>(const_cast<b2Fixture*>(fixture)->GetUserData().pointer);
    }

private:
    struct Touch {
        Collider *a, *b;  // a was made first
        bool isTrigger;
        Vec2 point, normal;  // out of a towards b
    };

    void Step();
    void SortBodies();
    void RunEffectors();
    void JoinLines();
    void CollectTouches();
    void SearchUnmovable();
    void AddTouch(b2Fixture* a, b2Fixture* b, const b2Manifold& manifold);
    void Report();
    void Deliver(Collider& own, Collider& other, const Contact* contact);
    void PoseObjects();
    void Interpolate();

    bool ShouldCollide(b2Fixture* a, b2Fixture* b) override;
    void SayGoodbye(b2Joint* joint) override;
    void SayGoodbye(b2Fixture*) override {}

    double m_steppedAt = 0;  // game time of the last step
    std::vector<Touch> m_touches;
    std::vector<Ref<Component>> m_receivers;
    std::vector<b2Fixture*> m_searching;
};
