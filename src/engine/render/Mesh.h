#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "engine/base/Maths.h"

struct Bounds {
    Vec3 centre{0}, extent{0};  // half the size
    Vec3 Min() const { return centre - extent; }
    Vec3 Max() const { return centre + extent; }
    static Bounds Between(Vec3 min, Vec3 max) { return {(min + max) * 0.5f, (max - min) * 0.5f}; }
    Bounds Joined(const Bounds& other) const;
    Bounds Moved(const Mat4& by) const;  // the box around the moved box
};

// Triangles, clockwise as seen from their front. Fill the lists that you need;
// each is empty or as long as m_positions. After a change call Changed().
class Mesh {
public:
    static constexpr size_t k_mostVertices = 65000;

    std::vector<Vec3> m_positions, m_normals;
    std::vector<Colour> m_colours;  // linear light; for models rgb is paint and alpha is shine
    std::vector<Vec2> m_uvs, m_uvs2;
    std::vector<uint16_t> m_indices;

    // Skins: for each vertex four bones with weights, and where the bones stood when it was modelled.
    struct BoneWeight {
        std::array<uint16_t, 4> bones{};
        Vec4 weights{0};
    };
    std::vector<BoneWeight> m_boneWeights;
    std::vector<Mat4> m_bindPoses;  // from the mesh to each bone
    struct BlendShape {
        std::string name;
        std::vector<Vec3> positions, normals;  // what it adds at full weight
    };
    std::vector<BlendShape> m_blendShapes;

    Mesh() = default;
    Mesh(const Mesh& other);
    Mesh& operator=(const Mesh& other);
    ~Mesh();

    const std::string& GetName() const { return m_name; }
    void SetName(std::string name) { m_name = std::move(name); }

    void Clear();    // keeps the memory, for meshes that are rebuilt all the time
    void Changed();  // draws the new content from now on, and recomputes the bounds
    const Bounds& GetBounds() const { return m_bounds; }
    void SetBounds(const Bounds& bounds) { m_bounds = bounds; }
    void ComputeNormals();

    // Appends copies of other meshes, moved. Too much for k_mostVertices throws std::length_error.
    struct Piece {
        const Mesh* mesh;
        Vec3 offset{0};
    };
    void Append(std::span<const Piece> pieces);

    // For who sees it small: corners that lie in one cell of so many metres become one. It is the mesh itself
    // where there is little to gain, and until it has stayed as it is for some frames.
    const Mesh& Coarser(float cell) const;

    uint32_t Serial() const { return m_serial; }  // to sort by

private:
    friend class Device;

    std::string m_name;
    uint32_t m_serial = NextSerial();
    static uint32_t NextSerial();
    Bounds m_bounds;
    bool m_isStale = true;
    unsigned m_vertexArray = 0, m_vertices = 0, m_triangles = 0;
    size_t m_vertexRoom = 0, m_indexRoom = 0;
    mutable int m_asked = 0;                                       // for a coarser one, since the last change
    mutable std::array<std::shared_ptr<const Mesh>, 6> m_coarser;  // each with cells twice as large as the one before
};
