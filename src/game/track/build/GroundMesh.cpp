#include "game/track/build/GroundMesh.h"

#include <array>

#include "engine/render/Material.h"
#include "engine/render/Mesh.h"
#include "engine/render/Texture.h"
#include "game/track/Environments.h"

namespace {

struct Row {
    float depth;  // z
    float down;   // below the line
    float v;      // in the picture
    float slope;  // 0 on the track, 1 at the foot of the slope behind it
    Vec2 normal;  // share of the ground's own, and towards the far side
};
constexpr std::array<Row, k_groundRows> k_rows{{{18, 0.2f, 1, 1, {0.98f, 0.17f}},
                                                {12, 0, 1, 0.5f, {0.98f, 0.17f}},
                                                {6, 0, 1, 0, {1, 0}},
                                                {-5.85f, 0, 0.21f, 0, {1, 0}},
                                                {-5.96f, 0.03f, 0.203f, 0, {0.7f, -0.7f}},
                                                {-6, 0.12f, 0.195f, 0, {0.2f, -0.98f}},
                                                {-6, 0.3f, 0.185f, 0, {0, -1}},
                                                {-6, 3, 0.002f, 0, {0, -1}},
                                                {-6, 12, 0.002f, 0, {0, -1}},
                                                {-6, 60, 0.002f, 0, {0, -1}}}};

void AddWall(Mesh& mesh, const GroundColumn& column, const GroundEnds& ends, float facing) {
    const auto first = static_cast<uint16_t>(mesh.m_positions.size());
    const float x = column.place.x, y = column.place.y;
    for (const Vec3 corner : {Vec3(x, ends.foot, 18), Vec3(x, y, 6), Vec3(x, y - 0.1f, -6), Vec3(x, y - 60, -6),
                              Vec3(x, y - 60, 18)}) {
        mesh.m_positions.push_back(corner);
        mesh.m_normals.push_back({facing, 0, 0});
        mesh.m_colours.push_back({1, 1, 0, 0.85f});
        mesh.m_uvs.push_back({corner.z / 6, 0.06f});
    }
    for (uint16_t i = 1; i < 4; ++i) {
        const auto a = static_cast<uint16_t>(first + i), b = static_cast<uint16_t>(a + 1);
        mesh.m_indices.push_back(first);
        mesh.m_indices.push_back(facing > 0 ? b : a);
        mesh.m_indices.push_back(facing > 0 ? a : b);
    }
}

}  // namespace

void FillGround(Mesh& mesh, std::span<const GroundColumn> columns, const GroundEnds& ends) {
    mesh.Clear();
    for (const GroundColumn& column : columns) {
        for (const Row& row : k_rows) {
            const float y = column.place.y + (ends.foot - column.place.y) * row.slope - row.down;
            mesh.m_positions.push_back({column.place.x, y, row.depth});
            mesh.m_normals.push_back({column.up.x * row.normal.x, column.up.y * row.normal.x, row.normal.y});
            mesh.m_colours.push_back({column.blend, column.firmness, 0, 1});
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
    const auto picture = [&](LevelSection::SurfaceType of) {
        return LoadOfEnvironment<Texture>(environment, "Tile" + EnumName(of));
    };
    auto material = std::make_shared<Material>("Ground");
    material->SetTexture("_MainTex", picture(surface));
    material->SetTexture("_BlendTex", picture(before));
    return material;
}
