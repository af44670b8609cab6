/*
 * Holds triangle lists with their bounds, and derives normals, joined meshes and coarser versions
 * from them. Whoever edits the lists calls Changed, which marks the drawn copy as old, drops the
 * coarse versions and measures the box anew. Coarser waits until a mesh has been asked for several
 * times without a change, then has Simplified build a level and keeps it. Simplified numbers the
 * corners twice with Numbered, by cell and by look.
 */
#include "engine/render/Mesh.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <glm/geometric.hpp>
#include <memory_resource>
#include <numeric>
#include <stdexcept>

#include "engine/render/inside/Device.h"

Bounds Bounds::Joined(const Bounds& other) const {
    return Between(glm::min(Min(), other.Min()), glm::max(Max(), other.Max()));
}

// The columns of the matrix are where the axes go; their absolute values add up to the furthest
// reach on each axis. A quarter turn about y makes extent (1, 2, 3) into (3, 2, 1).
Bounds Bounds::Moved(const Mat4& by) const {
    const Vec3 reach =
        glm::abs(Vec3(by[0])) * extent.x + glm::abs(Vec3(by[1])) * extent.y + glm::abs(Vec3(by[2])) * extent.z;
    return {Vec3(by * Vec4(centre, 1)), reach};
}

uint32_t Mesh::NextSerial() {
    static std::atomic<uint32_t> serial = 0;
    return ++serial;
}

Mesh::Mesh(const Mesh& other) { *this = other; }

// Serial and device handles stay each mesh's own: with copied handles, two destructors would free
// the same buffers.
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

// Gives equal keys the same number, from 0 on.
static std::pmr::vector<uint32_t> Numbered(const std::pmr::vector<uint64_t>& keys, std::pmr::memory_resource* memory) {
    // Keys {7, 3, 7} get the numbers {1, 0, 1}: 3 sorts first, and the number grows only where the
    // key does.
    std::pmr::vector<uint32_t> order(keys.size(), memory), numbers(keys.size(), memory);
    std::iota(order.begin(), order.end(), 0);
    std::ranges::sort(order, {}, [&](uint32_t i) { return keys[i]; });
    for (size_t i = 1; i < order.size(); ++i) {
        numbers[order[i]] = numbers[order[i - 1]] + (keys[order[i]] != keys[order[i - 1]] ? 1 : 0);
    }
    return numbers;
}

static std::shared_ptr<const Mesh> Simplified(const Mesh& mesh, float cell) {
    const size_t count = mesh.m_positions.size();
    // Per corner the lists take 8 bytes for keys, 16 for middles, 4 each for two orders, two
    // numberings and vertices, and 2 for kept: 46, as nothing is given back before the end.
    std::pmr::monotonic_buffer_resource memory(48 * count + 256);  // for all of the lists below: this is done in a race
    std::pmr::vector<uint64_t> keys(count, &memory);
    for (size_t i = 0; i < count; ++i) {
        for (int axis = 0; axis < 3; ++axis) {
            // floor, not a plain cast, which would join the cells on both sides of 0. The low 21
            // bits of three steps fill 63 of the key's 64.
            const auto step = static_cast<int64_t>(std::floor(mesh.m_positions[i][axis] / cell));
            keys[i] = keys[i] << 21 | (static_cast<uint64_t>(step) & 0x1fffff);
        }
    }
    const std::pmr::vector<uint32_t> cells = Numbered(keys, &memory);
    std::pmr::vector<Vec4> middles(count, &memory);  // w: how many corners
    for (size_t i = 0; i < count; ++i) middles[cells[i]] += Vec4(mesh.m_positions[i], 1);

    // Corners of one cell that look alike become one vertex.
    for (size_t i = 0; i < count; ++i) {
        keys[i] = cells[i];
        // Three bits a part: a normal's comes out as -1, 0 or 1, with the border near 0.36, and -1
        // is kept as 7; a colour's from 0 to 1 gives 0 to 6.
        const auto note = [&](float part) { keys[i] = keys[i] << 3 | static_cast<uint64_t>(std::lround(part) & 7); };
        if (!mesh.m_normals.empty()) {
            for (int axis = 0; axis < 3; ++axis) note(1.4f * mesh.m_normals[i][axis]);
        }
        if (!mesh.m_colours.empty()) {
            const Colour& colour = mesh.m_colours[i];
            for (const float part : {colour.r, colour.g, colour.b, colour.a}) note(6 * part);
        }
    }
    const std::pmr::vector<uint32_t> looks = Numbered(keys, &memory);
    std::pmr::vector<int> vertices(count, -1, &memory);  // by look
    std::pmr::vector<uint16_t> kept(&memory);            // of each look one corner
    kept.reserve(count);
    auto coarse = std::make_shared<Mesh>();
    coarse->m_indices.reserve(mesh.m_indices.size());
    for (size_t i = 0; i + 2 < mesh.m_indices.size(); i += 3) {
        const uint16_t a = mesh.m_indices[i], b = mesh.m_indices[i + 1], c = mesh.m_indices[i + 2];
        if (cells[a] == cells[b] || cells[b] == cells[c] || cells[c] == cells[a]) continue;
        for (const uint16_t corner : {a, b, c}) {
            int& vertex = vertices[looks[corner]];
            if (vertex < 0) {
                vertex = static_cast<int>(kept.size());
                kept.push_back(corner);
            }
            coarse->m_indices.push_back(static_cast<uint16_t>(vertex));
        }
    }
    coarse->m_positions.reserve(kept.size());
    // Every look of a cell gets the same middle, so the surface doesn't tear where normals or
    // colours differ.
    for (const uint16_t corner : kept) {
        const Vec4& middle = middles[cells[corner]];
        coarse->m_positions.push_back(Vec3(middle) / middle.w);
    }
    const auto copy = [&kept](auto& to, const auto& all) {
        if (all.empty()) return;
        to.reserve(kept.size());
        for (const uint16_t corner : kept) to.push_back(all[corner]);
    };
    copy(coarse->m_normals, mesh.m_normals);
    copy(coarse->m_colours, mesh.m_colours);
    copy(coarse->m_uvs, mesh.m_uvs);
    copy(coarse->m_uvs2, mesh.m_uvs2);
    coarse->SetBounds(mesh.GetBounds());
    return coarse;
}

const Mesh& Mesh::Coarser(float cell) const {
    constexpr float k_finest = 0.04f;
    constexpr size_t k_worthIt = 300;  // corners
    constexpr int k_patience = 5;
    if (cell < k_finest || m_indices.size() < k_worthIt || ++m_asked < k_patience) return *this;
    // Rounds down, so cells are no larger than asked for: 0.1 / 0.04 is 2.5, its log2 about 1.3,
    // which gives level 1 with cells of 0.08. The last level has 1.28.
    const size_t level = std::min(static_cast<size_t>(std::log2(cell / k_finest)), m_coarser.size() - 1);
    std::shared_ptr<const Mesh>& coarse = m_coarser[level];
    if (!coarse) {
        coarse = Simplified(*this, std::ldexp(k_finest, static_cast<int>(level)));
        // More than four fifths left isn't worth a second mesh. The slot then points to this mesh
        // without owning it, so it isn't null and the attempt isn't repeated.
        if (coarse->m_indices.size() * 5 > m_indices.size() * 4) coarse = {std::shared_ptr<void>(), this};
    }
    return *coarse;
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

// Overwrites the bounds, so SetBounds has to come after it. An empty mesh gets a box of no size at
// the origin.
void Mesh::Changed() {
    m_isStale = true;
    m_coarser = {};
    m_asked = 0;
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
        // Not normalised yet: its length is twice the triangle's area, so large triangles weigh
        // more in the sum.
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
    // Checked before anything is added, so this throw leaves the mesh as it was. The limit also
    // keeps first + index within 16 bits.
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
            // Say 4 vertices without colours meet a piece of 3 with them: this adds 4 defaults.
            // The other way round, the last resize adds 3.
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
