/*
 * Rebuilds a mesh from separate quads: StartQuads empties it, then each AddQuad appends four
 * corners and six indices.
 */
#include "engine/render/Quads.h"

void StartQuads(Mesh& mesh, size_t expected) {
    mesh.m_positions.clear();
    mesh.m_colours.clear();
    mesh.m_uvs.clear();
    mesh.m_indices.clear();
    mesh.m_positions.reserve(4 * expected);
    mesh.m_colours.reserve(4 * expected);
    mesh.m_uvs.reserve(4 * expected);
    mesh.m_indices.reserve(6 * expected);
}

void AddQuad(Mesh& mesh, Vec3 middle, Vec3 right, Vec3 up, const Colour& colour, Vec2 uvMin, Vec2 uvMax) {
    const size_t first = mesh.m_positions.size();
    // A quad that doesn't fit whole is left out, so no index points past the vertices.
    if (first + 4 > Mesh::k_mostVertices) return;
    for (const Vec3& corner : {middle - right - up, middle - right + up, middle + right + up, middle + right - up}) {
        mesh.m_positions.push_back(corner);
        mesh.m_colours.push_back(colour);
    }
    // In the order of the corners above: lower left, upper left, upper right, lower right.
    for (const Vec2& uv : {uvMin, Vec2(uvMin.x, uvMax.y), uvMax, Vec2(uvMax.x, uvMin.y)}) mesh.m_uvs.push_back(uv);
    // With four vertices present, the new indices are 4, 5, 6, 4, 6, 7.
    for (const int corner : {0, 1, 2, 0, 2, 3})
        mesh.m_indices.push_back(static_cast<uint16_t>(first + static_cast<size_t>(corner)));
}

std::shared_ptr<Material> MakeSticker(std::shared_ptr<Texture> texture, bool isGlowing) {
    auto material = std::make_shared<Material>(isGlowing ? "Glow" : "Sticker");
    if (texture) material->SetTexture("_MainTex", std::move(texture));
    return material;
}
