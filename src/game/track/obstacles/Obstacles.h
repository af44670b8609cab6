#pragma once

#include <array>
#include <glm/geometric.hpp>
#include <optional>
#include <string>
#include <vector>

#include "engine/base/Maths.h"
#include "engine/base/Ref.h"
#include "engine/scene/Object.h"

class Body;
class Collider;
class ParticleSystem;

// What all obstacles share.
//
// An obstacle is a template with one section component, which says what it does
// beyond plain physics. Whoever moves or restarts one switches its object off
// and on: enabling puts all parts back where they were made.
//
// The player and the ghost drive in lanes that never touch. Most parts exist
// once a lane; the tag <lanes> makes both from one description (ObstacleTags.cpp).

// Where the loose parts below a section stand, in its own frame.
class PoseCache {
public:
    // Not the section's own object: the level says where that is.
    void RememberBodies(const Object& section, Inactive inactive = Inactive::Skip);
    void RememberHinges(const Object& section);
    void Restore() const;  // at rest

    std::vector<Ref<Object>> m_parts;
    std::vector<Vec3> m_positions;
    std::vector<Quat> m_rotations;

private:
    void Remember(Object& part);
};

// The direction of a way; 0 for one without length.
template <class V>
V DirectionOf(V way) {
    const float length = glm::length(way);
    return length > 1e-5f ? way / length : V(0);
}

bool IsTruck(const Collider& collider);  // a shell or wheel of either truck
bool IsPressed(const Object* button);    // pushed down in its holder

// One object for each LevelSection::SurfaceType: shows the one of `surface`, or none.
void ShowTileOf(int surface, const std::array<Ref<Object>, 5>& tiles);

// Squared metres, which is what sound loops take; none without a camera.
std::optional<float> SquaredDistanceToCamera(const Object& object);

// An effect that waits, switched off, to be played. Null when `name` is empty or there is no such template.
ParticleSystem* MakeEffect(const std::string& name, Object* parent, Vec3 position, const Quat& rotation = {1, 0, 0, 0});
void PlayEffect(ParticleSystem* effect);  // from its start
void StopEffect(ParticleSystem* effect);  // and hides it
