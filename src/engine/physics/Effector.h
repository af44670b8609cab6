#pragma once

#include "engine/scene/Component.h"
#include "engine/scene/Layers.h"

// Acts on bodies that overlap the trigger colliders on its object; on an
// EdgeCollider, on those that cross the line. Its own layers alone decide
// which: the layer matrix doesn't count. Switched on in a step, it acts in
// that same step.
class Effector : public Component {
public:
    LayerMask Layers() const { return m_layers.mask; }
    void SetLayers(LayerMask layers) { m_layers.mask = layers; }

    float m_linearDrag = 0, m_angularDrag = 0;  // per second

private:
    LayerSet m_layers;

public:
    FIELDS_AFTER(Component, m_linearDrag, m_angularDrag, m_layers)
};

// Wind and boosters: the same force on each body, whatever it weighs.
class AreaEffector final : public Effector {
public:
    float m_force = 0;  // newtons
    float m_angle = 0;  // where it pushes, in the object's frame: 0 is +x
    FIELDS_AFTER(Effector, m_force, m_angle)
};

// Blasts: away from the object, weaker with the square of the distance.
class PointEffector final : public Effector {
public:
    float m_force = 0;  // newtons at 1 m and nearer
    FIELDS_AFTER(Effector, m_force)
};

// Water up to the object's own height.
class BuoyancyEffector final : public Effector {
public:
    float m_density = 1;  // kilograms a square metre
    FIELDS_AFTER(Effector, m_density)
};
