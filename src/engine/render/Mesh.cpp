#include "engine/render/Mesh.h"

#include <glm/geometric.hpp>

#include <algorithm>
#include <atomic>
#include <stdexcept>

#include "engine/render/inside/Device.h"

Bounds Bounds::Joined(const Bounds& other) const {
    return Between(glm::min(Min(), other.Min()), glm::max(Max(), other.Max()));
}

Bounds Bounds::Moved(const Mat4& by) const {
    const Vec3 reach = glm::abs(Vec3(by[0])) * extent.x + glm::abs(Vec3(by[1])) * extent.y + glm::abs(Vec3(by[2])) * extent.z;
    return {Vec3(by * Vec4(centre, 1)), reach};
}

uint32_t Mesh::NextSerial() {
    static std::atomic<uint32_t> serial = 0;
    return ++serial;
}

Mesh::Mesh(const Mesh& other) { *this = other; }

Mesh& Mesh::operator=(const Mesh& other) {
    m_name = other.m_name;
    m_positions = other.m_positions;
    m_normals = other.m_normals;
    m_colours = other.m_colours;
    m_uvs = other.m_uvs;
    m_uvs2 = other.m_uvs2;
    m_indices = other.m_indices;
    m_boneWeights = other.m_boneWeights;
    m_bindPoses = other.m_bindPoses;
    m_blendShapes = other.m_blendShapes;
    m_bounds = other.m_bounds;
    m_isStale = true;
    return *this;
}

Mesh::~Mesh() {
    Device::FreeLater(Device::Thing::VertexArray, m_vertexArray);
    Device::FreeLater(Device::Thing::Buffer, m_vertices);
    Device::FreeLater(Device::Thing::Buffer, m_triangles);
}

void Mesh::Clear() {
    m_positions.clear();
    m_normals.clear();
    m_colours.clear();
    m_uvs.clear();
    m_uvs2.clear();
    m_indices.clear();
    m_boneWeights.clear();
    m_bindPoses.clear();
    m_blendShapes.clear();
    Changed();
}

void Mesh::Changed() {
    m_isStale = true;
    m_bounds = {};
    if (m_positions.empty()) return;
    Vec3 min = m_positions[0], max = min;
    for (const Vec3& position : m_positions) {
        min = glm::min(min, position);
        max = glm::max(max, position);
    }
    m_bounds = Bounds::Between(min, max);
}

void Mesh::ComputeNormals() {
    m_normals.assign(m_positions.size(), Vec3(0));
    for (size_t i = 0; i + 2 < m_indices.size(); i += 3) {
        const uint16_t a = m_indices[i], b = m_indices[i + 1], c = m_indices[i + 2];
        // Clockwise triangles of a left-handed world: this product points out of their front.
        const Vec3 normal = glm::cross(m_positions[b] - m_positions[a], m_positions[c] - m_positions[a]);
        m_normals[a] += normal, m_normals[b] += normal, m_normals[c] += normal;
    }
    for (Vec3& normal : m_normals) {
        const float length = glm::length(normal);
        normal = length > 1e-12f ? normal / length : Vec3(0, 1, 0);
    }
    m_isStale = true;
}

void Mesh::Append(std::span<const Piece> pieces) {
    size_t vertices = m_positions.size(), indices = m_indices.size();
    for (const Piece& piece : pieces) {
        vertices += piece.mesh->m_positions.size();
        indices += piece.mesh->m_indices.size();
    }
    if (vertices > k_mostVertices) throw std::length_error("a mesh takes at most 65000 vertices");
    m_positions.reserve(vertices);
    m_indices.reserve(indices);

    for (const Piece& piece : pieces) {
        const Mesh& mesh = *piece.mesh;
        const size_t first = m_positions.size(), count = mesh.m_positions.size();
        for (const Vec3& position : mesh.m_positions) m_positions.push_back(position + piece.offset);
        // A list that one of them lacks is filled up, so that all stay as long as the positions.
        const auto join = [&](auto& to, const auto& from, const auto& missing) {
            if (to.empty() && from.empty()) return;
            to.resize(first, missing);
            to.insert(to.end(), from.begin(), from.end());
            to.resize(first + count, missing);
        };
        join(m_normals, mesh.m_normals, Vec3(0, 1, 0));
        join(m_colours, mesh.m_colours, Colour{});
        join(m_uvs, mesh.m_uvs, Vec2(0));
        join(m_uvs2, mesh.m_uvs2, Vec2(0));
        for (const uint16_t index : mesh.m_indices) m_indices.push_back(static_cast<uint16_t>(first + index));
    }
    Changed();
}
