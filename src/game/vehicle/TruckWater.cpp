// Where there is water, and how it lifts what has a shape. The pools of today's stages carry trucks by an effector
// of their own: see track/build/WaterPools.h.

#include <algorithm>
#include <glm/geometric.hpp>
#include <utility>

#include "engine/physics/Body.h"
#include "engine/scene/World.h"
#include "game/shell/Game.h"
#include "game/track/Level.h"
#include "game/vehicle/TruckController.h"

bool TruckController::IsPointInWater(Vec2 point) const {
    const Level* level = Game::Level();
    return level && level->IsPointInWater(point.x, point.y);
}

// Returns a place in the list of water sections, not the section's own index, and -1 for none.
// Only x is compared, so a point high above the water gets a section too.
int TruckController::GetCurrentWaterSection(Vec2 point) const {
    Level* level = Game::Level();
    if (!level) return -1;
    const std::vector<int>& waters = level->HillWaterLevelSections();
    const auto found = std::ranges::find_if(waters, [&](int index) {
        const LevelSection* section = level->FindSection(index);
        return section && point.x > section->m_startPos.x && point.x < section->m_endPos.x;
    });
    return found == waters.end() ? -1 : static_cast<int>(found - waters.begin());
}

// Normals and previous need an entry for each point. The caller keeps previous between steps, and
// it is updated for dry points too, so a point entering the water shows one step of movement.
void TruckController::UpdateBuoyancy(Body& body, std::span<const Vec2> points, std::span<const Vec2> normals,
                                     std::span<Vec2> previous, float buoyancy, bool isWheel) {
    constexpr float k_deepest = 2;  // metres; further down nothing is pushed harder
    constexpr auto k_step = static_cast<float>(World::k_step);
    for (size_t i = 0; i < points.size(); ++i) {
        // Points of a wheel follow its position but not its rotation, so spinning doesn't count as
        // movement through the water.
        const Vec2 at = isWheel ? body.Position() + points[i] : body.PointToWorld(points[i]);
        const Vec2 moved = at - std::exchange(previous[i], at);
        const int water = GetCurrentWaterSection(at);
        if (water < 0) continue;
        // An index of 0 or more proves that both the level and the section were found.
        Level& level = *Game::Level();
        const LevelSection& section = *level.FindSection(level.HillWaterLevelSections()[static_cast<size_t>(water)]);
        const Vec2 start = section.m_startPos;
        const Curve& line = section.HillCurve();
        // The curve counts relative to its first key: with a start at y = 5, a first key of 2 and
        // 1.5 here, the water stands at 4.5.
        if (at.y >= start.y + line.At(at.x - start.x + section.FirstTime()) - line.Keys().front().value) continue;
        m_isInWater = true;

        const std::vector<Vec2>& surface = section.m_waterSurfacePositions;
        const auto nearest =
            std::ranges::min_element(surface, {}, [&](Vec2 place) { return glm::distance(start + place, at); });
        if (nearest == surface.end()) continue;
        const Vec2 up = section.m_waterSurfaceNormals[static_cast<size_t>(nearest - surface.begin())];
        const float depth = std::clamp(glm::dot(start + *nearest - at, up), -k_deepest, k_deepest);

        const Vec2 out = body.DirectionToWorld(normals[i]), along(out.y, -out.x);
        // Drag acts only where the surface moves the way it faces; skin friction opposes sliding
        // in both directions.
        const Vec2 drag = out * (std::clamp(glm::dot(out, moved), 0.0f, 1.0f) / k_step * m_waterDrag);
        const Vec2 skin = along * (glm::dot(along, moved) / k_step * m_waterSkinFriction);
        // Shared among the points, so more samples don't lift more.
        body.AddForceAt((up * (depth * buoyancy) - drag - skin) / static_cast<float>(points.size()), at);
    }
}
