#pragma once

#include <vector>

#include "engine/scene/Component.h"
#include "engine/scene/Layers.h"

class Body;
class Collider;
class PhysicsWorld;
struct ColliderShapes;

// Acts on bodies that overlap the trigger colliders on its object; on an
// EdgeCollider, on those that cross the line. Its own layers alone decide
// which: the layer matrix doesn't count. Switched on in a step, it acts in
// that same step.
class Effector : public Component {
public:
    Effector();
    ~Effector() override;

    LayerMask Layers() const { return m_layers.mask; }
    void SetLayers(LayerMask layers) { m_layers.mask = layers; }

    float m_linearDrag = 0, m_angularDrag = 0;  // per second

    void OnEnable() override;
    void OnDisable() override;

protected:
    virtual bool IsIdle() const = 0;                                           // pushes nothing as it is set now
    virtual void Push(Body& body, const std::vector<Collider*>& touched) = 0;  // its colliders in the area
    static const ColliderShapes& ShapesOf(const Collider& collider);
    PhysicsWorld* m_physics = nullptr;

private:
    friend class PhysicsWorld;
    struct Area;
    void FindAreas();
    bool IsActing() const { return !m_areas.empty() && (!IsIdle() || m_linearDrag > 0 || m_angularDrag > 0); }
    void Act();
    bool IsInArea(const struct Pushable& thing) const;

    std::vector<Area> m_areas;
    std::vector<Collider*> m_touched;  // of one body, kept for its memory
    LayerSet m_layers;

public:
    FIELDS_AFTER(Component, m_linearDrag, m_angularDrag, m_layers)
};

// Wind and boosters: the same force on each body, whatever it weighs.
class AreaEffector final : public Effector {
public:
    float m_force = 0;  // newtons
    float m_angle = 0;  // where it pushes, in the object's frame: 0 is +x

private:
    bool IsIdle() const override { return m_force == 0; }
    void Push(Body& body, const std::vector<Collider*>& touched) override;

public:
    FIELDS_AFTER(Effector, m_force, m_angle)
};

// Blasts: away from the object, weaker with the square of the distance.
class PointEffector final : public Effector {
public:
    float m_force = 0;  // newtons at 1 m and nearer

private:
    bool IsIdle() const override { return m_force == 0; }
    void Push(Body& body, const std::vector<Collider*>& touched) override;

public:
    FIELDS_AFTER(Effector, m_force)
};

// Water up to the object's own height.
class BuoyancyEffector final : public Effector {
public:
    float m_density = 1;  // kilograms a square metre

private:
    bool IsIdle() const override { return m_density == 0; }
    void Push(Body& body, const std::vector<Collider*>& touched) override;

public:
    FIELDS_AFTER(Effector, m_density)
};
