#include "game/track/build/GroundMesh.h"

#include <array>

#include "engine/render/Gfx.h"
#include "engine/render/Material.h"
#include "engine/render/Mesh.h"
#include "engine/render/Texture.h"
#include "game/track/Environments.h"

namespace {

// v of the deepest soil. Any lower, and small copies of the picture mix in the far verge from its other end.
constexpr float k_deep = 0.02f;
constexpr float k_stones = 0.16f;  // v above the stones that lie in it

struct Row {
    float depth;     // z
    float down;      // below the line
    float v;         // in the picture
    float slope;     // 0 on the track, 1 on the shore behind it
    Vec2 normal;     // share of the ground's own, and towards the far side
    float bank = 0;  // share of it
    float tone = 1;  // darker the deeper
};
constexpr std::array<Row, k_groundRows> k_rows{{{k_shore, 0.2f, 0.994f, 1, {0.98f, 0.17f}, 1},
                                                {k_shoulder, 0, 0.994f, 0, {1, 0}, 1},
                                                {7, 0, 0.994f, 0, {1, 0}, 1},
                                                {6, 0, 0.994f, 0, {1, 0}},
                                                {-5.85f, 0, 0.506f, 0, {1, 0}},
                                                {-5.96f, 0.03f, 0.502f, 0, {0.7f, -0.7f}},
                                                {-6, 0.12f, 0.488f, 0, {0.2f, -0.98f}},
                                                {-6, 0.3f, 0.463f, 0, {0, -1}},
                                                {-6, 3, k_deep, 0, {0, -1}},
                                                // Seen only below a steep road: more layers, each with stones.
                                                {-6, 11, k_deep, 0, {0, -1}},
                                                {-6, 11, k_stones, 0, {0, -1}, 0, 0.7f},
                                                {-6, 12, k_deep, 0, {0, -1}, 0, 0.7f},
                                                {-6, 17, k_deep, 0, {0, -1}, 0, 0.7f},
                                                {-6, 17, k_stones, 0, {0, -1}, 0, 0.5f},
                                                {-6, 60, k_deep, 0, {0, -1}, 0, 0.5f}}};

// The cake cut through: icing and soils go on around the corner. It reaches up to the very
// edge, for the ground that follows may lie lower and one would see the sea in between.
void AddWall(Mesh& mesh, const GroundColumn& column, const GroundEnds& ends, float facing) {
    struct Edge {
        float depth, height, v;  // v in the picture at the top; 3 m below it ends
    };
    const float y = column.place.y;
    const std::array edges{Edge{-6, y - 0.12f, 0.488f}, Edge{-5.85f, y, 0.5f}, Edge{k_shoulder, y, 0.5f},
                           Edge{k_shore, ends.foot, 0.375f}};
    const size_t first = mesh.m_positions.size();
    for (const Edge& edge : edges) {
        for (const Vec2 heightAndV : {Vec2(edge.height, edge.v), Vec2(edge.height - 3, k_deep), Vec2(y - 60, k_deep)}) {
            mesh.m_positions.push_back({column.place.x, heightAndV.x, edge.depth});
            mesh.m_normals.push_back({facing, 0, 0});
            mesh.m_colours.push_back({1, 1, 0, 0.85f});
            mesh.m_uvs.push_back({edge.depth / 6, heightAndV.y});
        }
    }
    for (size_t edge = 0; edge + 1 < edges.size(); ++edge) {
        for (size_t row = 0; row < 2; ++row) {
            const size_t upper = first + 3 * edge + row, lower = upper + 1;  // the next edge's are 3 on
            const size_t a = facing > 0 ? upper : lower, b = facing > 0 ? lower : upper;
            for (const size_t corner : {a, a + 3, b, b, a + 3, b + 3})
                mesh.m_indices.push_back(static_cast<uint16_t>(corner));
        }
    }
}

}  // namespace

void FillGround(Mesh& mesh, std::span<const GroundColumn> columns, const GroundEnds& ends) {
    mesh.Clear();
    for (const GroundColumn& column : columns) {
        for (const Row& row : k_rows) {
            const float track = column.place.y + column.bank * row.bank;
            const float y = track + (ends.foot - track) * row.slope - row.down;
            mesh.m_positions.push_back({column.place.x, y, row.depth});
            mesh.m_normals.push_back({column.up.x * row.normal.x, column.up.y * row.normal.x, row.normal.y});
            mesh.m_colours.push_back({column.blend, column.firmness, 0, row.tone});
            mesh.m_uvs.push_back({column.along, row.v});
        }
    }
    for (size_t i = 0; i + 1 < columns.size(); ++i) {
        for (size_t row = 0; row + 1 < k_rows.size(); ++row) {
            const size_t a = i * k_rows.size() + row, b = a + k_rows.size();
            for (const size_t corner : {a, b, a + 1, a + 1, b, b + 1}) {
                mesh.m_indices.push_back(static_cast<uint16_t>(corner));
            }
        }
    }
    if (ends.closesStart) AddWall(mesh, columns.front(), ends, -1);
    if (ends.closesEnd) AddWall(mesh, columns.back(), ends, 1);
    mesh.Changed();
}

std::shared_ptr<Material> GroundMaterial(Level::EnvironmentType environment, LevelSection::SurfaceType surface,
                                         LevelSection::SurfaceType before) {
    const std::string detail = Gfx::QualityLevel() == 0 ? "Low" : "";
    const auto picture = [&](LevelSection::SurfaceType of) {
        return LoadOfEnvironment<Texture>(environment, "Tile" + EnumName(of) + detail);
    };
    auto material = std::make_shared<Material>(surface == before ? "Ground" : "GroundBlend");
    material->SetTexture("_MainTex", picture(surface));
    if (surface != before) material->SetTexture("_BlendTex", picture(before));
    return material;
}
