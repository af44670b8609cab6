#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "engine/base/Maths.h"
#include "engine/scene/Layers.h"

class Body;
class Collider;
class PhysicsWorld;
class World;

// What Component::OnContact hears: one a step for each pair of colliders that
// touch, resting ones too. Seen from the receiver's side.
struct Contact {
    Collider& own;
    Collider& other;
    Body* otherBody;        // null for ground without a body
    Vec2 point;             // the first one
    Vec2 normal;            // out of the other's surface, towards the receiver
    Vec2 relativeVelocity;  // other - own, as before the step: after it, every impact would read 0
};

// What Component::OnTrigger hears: one a step for each pair that overlaps, at
// least one of them a trigger. Both sides hear it, two triggers too.
struct Trigger {
    Collider& own;
    Collider& other;
};

struct RayHit {
    Collider* collider;
    Vec2 point;
    Vec2 normal;
    float distance;
};

// The flat world in which everything solid moves: metres, kilograms, seconds,
// degrees. Each World has one; its components find it by themselves.
//
// A step: every OnStep by order, effectors, the solver, reports, poses out.
//
// tests/engine/physics/TestTruck.xml is a whole truck of bodies, colliders and joints.
class Physics {
public:
    explicit Physics(World& world);
    ~Physics();

    Vec2 Gravity() const;
    void SetGravity(Vec2 gravity);

    // Nearest collider on the way, triggers left out.
    std::optional<RayHit> RayCast(Vec2 from, Vec2 direction, float length, LayerMask layers = k_allLayers) const;

    // Which layers meet, as assets/data/layers.json says.
    bool DoLayersMeet(int a, int b) const;

    // The solver takes touching pairs in an order that depends on all that ever came and went. From here on
    // the same moves lead to the same places again, to the last digit. For a moment nothing touches.
    void StartAfresh();

    PhysicsWorld& Inside() { return *m_world; }  // for the files in this folder

private:
    std::unique_ptr<PhysicsWorld> m_world;
};
