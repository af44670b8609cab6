/*
 * Gathers the meshes of the environment's roadside template and copies them along a stretch of
 * ground into one mesh. Load has to come first: it keeps each mesh with its place in the strip,
 * and Fill repeats these at a fixed distance and sets each copy to the height of the ground.
 * Without a template, Fill leaves the mesh empty.
 */
#include "game/track/build/Roadside.h"

#include <algorithm>
#include <cmath>
#include <glm/ext/matrix_transform.hpp>

#include "engine/render/Mesh.h"
#include "engine/render/Renderer.h"
#include "game/track/Environments.h"

namespace {

constexpr float k_length = 120;      // metres after which the strip repeats
constexpr float k_billboard = 4.2f;  // metres that a billboard wants for itself to either side
constexpr float k_footing = 0.4f;    // on a hillside things stand as low as the ground does so far beside them

// Expects at least one column, sorted by x. Between two columns the height is interpolated: with
// shoulders of 2 at x 10 and 4 at x 14, x 11 gives 2.5. Beyond the ends the outermost column
// counts.
float HeightAt(std::span<const GroundColumn> ground, float x) {
    const auto next =
        std::ranges::lower_bound(ground, x, {}, [](const GroundColumn& column) { return column.place.x; });
    const auto shoulder = [](const GroundColumn& column) { return column.place.y + column.bank; };
    if (next == ground.begin()) return shoulder(ground.front());
    if (next == ground.end()) return shoulder(ground.back());
    const GroundColumn &from = *(next - 1), &to = *next;
    // The lower limit avoids a division by zero where two columns share one x.
    const float share = (x - from.place.x) / std::max(to.place.x - from.place.x, 0.001f);
    return shoulder(from) + (shoulder(to) - shoulder(from)) * share;
}

void Add(Mesh& to, const Mesh& thing, const Mat4& place) {
    const auto first = static_cast<uint16_t>(to.m_positions.size());
    for (const Vec3& point : thing.m_positions) to.m_positions.push_back(Vec3(place * Vec4(point, 1)));
    for (const Vec3& normal : thing.m_normals) to.m_normals.push_back(Vec3(place * Vec4(normal, 0)));
    to.m_colours.insert(to.m_colours.end(), thing.m_colours.begin(), thing.m_colours.end());
    for (const uint16_t index : thing.m_indices) to.m_indices.push_back(static_cast<uint16_t>(first + index));
}

}  // namespace

void Roadside::Load(EnvironmentType environment, float shift) {
    m_things.clear();
    const Object* strip = LoadOfEnvironment<Object>(environment, "Roadside");
    if (!strip) return;
    for (const MeshRenderer* thing : strip->FindAllInChildren<MeshRenderer>(Inactive::Include)) {
        if (!thing->SharedMesh()) continue;
        m_things.push_back(
            {thing->SharedMesh(), glm::translate(Mat4(1), Vec3(shift, 0, 0)) * thing->GetObject().ToWorld()});
    }
}

void Roadside::Fill(Mesh& mesh, std::span<const GroundColumn> ground, float foot, Vec2 gap,
                    std::span<const float> billboards) const {
    const auto isTaken = [&](float x) {
        return std::ranges::any_of(billboards, [&](float board) { return std::abs(x - board) < k_billboard; });
    };
    mesh.Clear();
    const float start = ground.front().place.x + gap.x, end = ground.back().place.x - gap.y;
    for (const Thing& thing : m_things) {
        const Vec3 at(thing.place[3]);
        // Begins at the first repeat that isn't before the start: a thing at 30 with a start of
        // 500 first stands at 30 + 4 * 120 = 510.
        for (float x = at.x + k_length * std::ceil((start - at.x) / k_length); x < end; x += k_length) {
            if (isTaken(x)) continue;
            // Indices have 16 bits, so the mesh must not outgrow its limit. This ends the repeats
            // of one thing; a smaller one may still fit.
            if (mesh.m_positions.size() + thing.mesh->m_positions.size() > Mesh::k_mostVertices) break;
            const float track = std::min(HeightAt(ground, x - k_footing), HeightAt(ground, x + k_footing));
            // The place already contains at.x, hence just the difference is added.
            Add(mesh, *thing.mesh,
                glm::translate(Mat4(1), Vec3(x - at.x, SlopeHeight(track, foot, at.z), 0)) * thing.place);
        }
    }
    mesh.Changed();
}
