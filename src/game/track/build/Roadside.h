#pragma once

#include <memory>
#include <span>
#include <vector>

#include "game/track/EnvironmentType.h"
#include "game/track/build/GroundMesh.h"

// Palms, cacti and snowmen just behind the track. The template "TropicalRoadside" and
// its like hold 120 m of them at x 0 to 120, which repeat along the track; their depth
// is 7 to 10 m. Each thing is put on the ground where it stands, and those of a whole
// hill are one mesh, so that they cost one draw.
class Roadside {
public:
    // With the stage, or the race waits for files. `shift` moves the strip, in metres.
    void Load(EnvironmentType environment, float shift = 0);
    // Left free are `gap` at both ends, in metres, and what would stand before or in a billboard.
    void Fill(Mesh& mesh, std::span<const GroundColumn> ground, float foot, Vec2 gap,
              std::span<const float> billboards = {}) const;

private:
    struct Thing {
        std::shared_ptr<const Mesh> mesh;
        Mat4 place;
    };
    std::vector<Thing> m_things;
};
