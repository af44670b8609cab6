/*
 * Bends a copy of the mesh on the CPU: blend shapes first, then bones, then normals are brought
 * back to length one. MeshFor asks HasChanged whether the mesh, the weights or the bone poses
 * differ from those of the last bend, and hands out the old copy when they don't. WorldBounds
 * relies on the same record to tell whether the bent copy belongs to the present mesh.
 */
#include "engine/render/SkinnedMeshRenderer.h"

#include <algorithm>
#include <glm/geometric.hpp>
#include <glm/matrix.hpp>

#include "engine/scene/Object.h"

COMPONENT(SkinnedMeshRenderer)

void SkinnedMeshRenderer::SetBlendShapeWeight(int shape, float weight) {
    if (shape < 0 || shape >= BlendShapeCount()) return;
    m_weights.resize(m_mesh->m_blendShapes.size());
    m_weights[static_cast<size_t>(shape)] = std::clamp(weight, 0.0f, 100.0f);
}

// Needs a mesh, which MeshFor checks first. It also records the new state, so a second call
// without a change in between returns false.
bool SkinnedMeshRenderer::HasChanged() {
    m_poses.clear();
    const size_t bones = std::min(m_bones.size(), m_mesh->m_bindPoses.size());
    const Mat4 toObject = bones ? glm::inverse(GetObject().ToWorld()) : Mat4(1);
    for (size_t i = 0; i < bones; ++i) {
        // An empty bone slot gets the identity, so vertices tied to it stay in place.
        m_poses.push_back(m_bones[i] ? toObject * m_bones[i]->ToWorld() * m_mesh->m_bindPoses[i] : Mat4(1));
    }
    if (m_bentFrom == m_mesh.get() && m_bentWeights == m_weights && m_bentPoses == m_poses) return false;
    m_bentFrom = m_mesh.get();
    m_bentWeights = m_weights;
    m_bentPoses = m_poses;
    return true;
}

const Mesh* SkinnedMeshRenderer::MeshFor(const Camera&) {
    if (!m_mesh) return nullptr;
    // Read before HasChanged, which overwrites m_bentFrom.
    const bool isNew = m_bentFrom != m_mesh.get();
    if (!HasChanged()) return m_bent.get();
    if (isNew) m_bent = std::make_unique<Mesh>(*m_mesh);

    Mesh& bent = *m_bent;
    // Start from the unbent mesh again, or each bend would add to the last.
    bent.m_positions = m_mesh->m_positions;
    bent.m_normals = m_mesh->m_normals;
    for (size_t i = 0; i < std::min(m_weights.size(), m_mesh->m_blendShapes.size()); ++i) {
        const float weight = m_weights[i] / 100;
        if (weight == 0) continue;
        const Mesh::BlendShape& shape = m_mesh->m_blendShapes[i];
        for (size_t v = 0; v < shape.positions.size(); ++v) bent.m_positions[v] += shape.positions[v] * weight;
        for (size_t v = 0; v < std::min(shape.normals.size(), bent.m_normals.size()); ++v)
            bent.m_normals[v] += shape.normals[v] * weight;
    }
    if (!m_poses.empty()) {
        for (size_t v = 0; v < std::min(m_mesh->m_boneWeights.size(), bent.m_positions.size()); ++v) {
            const Mesh::BoneWeight& weight = m_mesh->m_boneWeights[v];
            Mat4 pose(0);
            for (int i = 0; i < 4; ++i) {
                const size_t bone = weight.bones[static_cast<size_t>(i)];
                if (weight.weights[i] > 0 && bone < m_poses.size()) pose += m_poses[bone] * weight.weights[i];
            }
            bent.m_positions[v] = Vec3(pose * Vec4(bent.m_positions[v], 1));
            // The 0 keeps a pose's translation out of the normal.
            if (v < bent.m_normals.size()) bent.m_normals[v] = Vec3(pose * Vec4(bent.m_normals[v], 0));
        }
    }
    for (Vec3& normal : bent.m_normals) normal = glm::length(normal) > 0 ? glm::normalize(normal) : Vec3(0, 1, 0);
    bent.Changed();
    return &bent;
}

Bounds SkinnedMeshRenderer::WorldBounds() const {
    // Before it was first bent there is only the guess that bones carry it no
    // further than its own size.
    if (m_bent && m_bentFrom == m_mesh.get()) return m_bent->GetBounds().Moved(GetObject().ToWorld());
    Bounds bounds = MeshRenderer::WorldBounds();
    bounds.extent *= 3;
    return bounds;
}
