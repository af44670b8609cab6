#pragma once

#include <algorithm>
#include <memory>
#include <span>

#include "engine/base/Maths.h"
#include "game/track/Level.h"

class Material;
class Mesh;

// The ground as it is seen: a cake with two lanes on top, a scalloped lip and
// layers of soil towards the camera; behind it a level shoulder for what stands
// beside the road, and a slope down to the sea or plain. Whoever has a line to
// drive on gets its mesh here.

struct GroundColumn {
    Vec2 place{0};       // on the line
    Vec2 up{0, 1};       // away from the ground
    float along = 0;     // pictures of 6 m from the start
    float blend = 1;     // how much of this surface shows over the one before it
    float firmness = 1;  // 0: deep mud
    float bank = 0;      // metres by which the shoulder behind the track lies higher: the far shore of a pool
};

struct GroundEnds {
    float foot = -2;                              // height at which the slope behind ends
    bool closesStart = false, closesEnd = false;  // with a wall of soil, where nothing follows
};

void FillGround(Mesh& mesh, std::span<const GroundColumn> columns, const GroundEnds& ends);
constexpr float k_shoulder = 9.5f, k_shore = 18;  // depths at which the slope behind begins and ends
inline float SlopeHeight(float trackHeight, float foot, float depth) {
    return trackHeight + (foot - trackHeight) * std::clamp((depth - k_shoulder) / (k_shore - k_shoulder), 0.0f, 1.0f);
}
constexpr size_t k_groundRows = 15;  // vertices of a column

// The ground picture of an environment and surface, with `before` fading out at its start.
std::shared_ptr<Material> GroundMaterial(Level::EnvironmentType environment, LevelSection::SurfaceType surface,
                                         LevelSection::SurfaceType before);
