#pragma once

#include <span>
#include <vector>

#include "engine/render/Mesh.h"
#include "game/track/EnvironmentType.h"
#include "game/track/build/GroundMesh.h"

// Palms, cacti and snowmen on the slope behind the track. Those of a whole hill
// are one mesh, so that they cost one draw; the same hill always gets the same.
class SlopeScenery {
public:
    void Load(EnvironmentType environment);  // with the stage, or the race waits for files
    void Fill(Mesh& mesh, std::span<const GroundColumn> hill, float foot) const;

private:
    std::vector<Mesh> m_things;  // the most frequent first
};
