#pragma once

#include <memory>
#include <vector>

#include "engine/base/Maths.h"
#include "engine/scene/Component.h"
#include "engine/scene/Resources.h"

class Body;
class PhysicsWorld;
class b2Body;
class b2Fixture;
struct ColliderShapes;
struct Placement;

// How a surface grips. Two that touch meet with the root of the product of
// their frictions and with the higher bounciness.
//
// Colliders may share one. A change reaches them when they are switched off
// and on again, or at once through Collider::SetMaterial.
struct PhysicsMaterial {
    float m_friction = 0.4f;
    float m_bounciness = 0;
    FIELDS(m_friction, m_bounciness)
};
template <>
struct ResourceKind<PhysicsMaterial> {
    static constexpr std::string_view k_extensions = ".surface";  // JSON
    static std::shared_ptr<PhysicsMaterial> Load(const std::string& file);
};

struct Bounds2D {
    Vec2 low{0}, high{0};
    Vec2 Centre() const { return 0.5f * (low + high); }
    Vec2 Extents() const { return 0.5f * (high - low); }
};

// A shape in the plane of its object. It belongs to the nearest Body on its
// object or above; without one it is ground. Scaled and mirrored objects scale
// and mirror their colliders. The object's layer decides whom it meets.
class Collider : public Component {
public:
    Collider();
    ~Collider() override;

    Body* GetBody() const;    // null for ground
    Bounds2D Bounds() const;  // in the world
    Vec2 Offset() const { return m_offset; }
    void SetOffset(Vec2 offset);
    bool IsTrigger() const { return m_isTrigger; }  // reports overlaps, holds nothing up
    void SetTrigger(bool isTrigger);
    const std::shared_ptr<PhysicsMaterial>& Material() const { return m_material; }
    void SetMaterial(std::shared_ptr<PhysicsMaterial> material);  // reaches live contacts, too

    // Reports also what it touches while neither of the two can be pushed:
    // frozen shells on the ground, a magnet that is moved by hand. Costs a search each step.
    void SetReportsUnmovable(bool reports);

    void OnWake() override;
    void OnEnable() override;
    void OnDisable() override;
    void OnDestroy() override;
    void OnMoved() override;
    void OnParentChanged() override;
    void OnLayerChanged() override;
    void CheckFields() const override;

protected:
    virtual void AddShapes(ColliderShapes& to) const = 0;
    void ShapeChanged();
    PhysicsWorld* m_physics = nullptr;  // from OnWake on

private:
    friend class Body;
    friend class Effector;
    friend class PhysicsWorld;

    void Attach(Body* body);
    Placement FindPlacement() const;
    ColliderShapes& Shapes() const;
    void AddFixtures();
    void RemoveFixtures();
    b2Body* Piece() const;  // what its fixtures are part of

    Vec2 m_offset{0};
    bool m_isTrigger = false;
    bool m_reportsUnmovable = false;
    float m_friction = 0.4f, m_bounciness = 0;  // while it has no material
    std::shared_ptr<PhysicsMaterial> m_material;

    Body* m_body = nullptr;
    b2Body* m_ground = nullptr;  // its own, while it has no Body
    std::vector<b2Fixture*> m_fixtures;
    mutable std::unique_ptr<ColliderShapes> m_shapes;

public:
    FIELDS_AFTER(Component, m_offset, m_isTrigger, m_reportsUnmovable, m_friction, m_bounciness, m_material)
};

// Any outline that doesn't cross itself, hollows included.
class PolygonCollider final : public Collider {
public:
    const std::vector<Vec2>& Points() const { return m_points; }  // as authored, without the offset
    void SetPoints(std::vector<Vec2> points);
    void CheckFields() const override;

private:
    void AddShapes(ColliderShapes& to) const override;

    std::vector<Vec2> m_points;

public:
    FIELDS_AFTER(Collider, m_points)
};

class CircleCollider final : public Collider {
public:
    float Radius() const { return m_radius; }
    void SetRadius(float radius);
    void CheckFields() const override;

private:
    void AddShapes(ColliderShapes& to) const override;

    float m_radius = 0.5f;

public:
    FIELDS_AFTER(Collider, m_radius)
};

class BoxCollider final : public Collider {
public:
    Vec2 Size() const { return m_size; }
    void SetSize(Vec2 size);
    void CheckFields() const override;

private:
    void AddShapes(ColliderShapes& to) const override;

    Vec2 m_size{1, 1};

public:
    FIELDS_AFTER(Collider, m_size)
};

// An upright bar with rounded ends; it lies when it is wider than high.
class CapsuleCollider final : public Collider {
public:
    Vec2 Size() const { return m_size; }  // ends included
    void SetSize(Vec2 size);
    void CheckFields() const override;

private:
    void AddShapes(ColliderShapes& to) const override;

    Vec2 m_size{0.5f, 1};

public:
    FIELDS_AFTER(Collider, m_size)
};

// A line that carries from above when its points run from left to right, and
// on the driver's side in a loop drawn in driving order. Lines whose ends meet
// join by themselves, so that wheels don't trip there.
class EdgeCollider final : public Collider {
public:
    void OnEnable() override;
    void OnDisable() override;
    const std::vector<Vec2>& Points() const { return m_points; }
    void SetPoints(std::vector<Vec2> points);  // double points are fine
    void CheckFields() const override;

private:
    void AddShapes(ColliderShapes& to) const override;

    std::vector<Vec2> m_points{{-0.5f, 0}, {0.5f, 0}};

public:
    FIELDS_AFTER(Collider, m_points)
};
