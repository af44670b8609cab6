#pragma once

#include <vector>

#include "engine/render/Renderer.h"

// A mesh that bones and blend shapes bend. It is bent on the CPU and only when
// something moved, so that shadows and mirrors need no shaders of their own.
class SkinnedMeshRenderer : public MeshRenderer {
public:
    std::vector<Ref<Object>> m_bones;  // in the order of the mesh's bind poses

    int BlendShapeCount() const { return m_mesh ? static_cast<int>(m_mesh->m_blendShapes.size()) : 0; }
    void SetBlendShapeWeight(int shape, float weight);  // 0 to 100
    Bounds WorldBounds() const override;

    FIELDS_AFTER(MeshRenderer, m_bones, m_weights)

protected:
    const Mesh* MeshFor(const Camera& camera) override;

private:
    bool HasChanged();

    std::vector<float> m_weights;  // of the blend shapes
    std::unique_ptr<Mesh> m_bent;
    // What the bent mesh was made from.
    const Mesh* m_bentFrom = nullptr;
    std::vector<float> m_bentWeights;
    std::vector<Mat4> m_bentPoses, m_poses;  // from the mesh to where each bone carries it, in the object's space
};
