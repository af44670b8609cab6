#pragma once

#include <memory>

#include "engine/render/Material.h"
#include "engine/render/Model.h"
#include "engine/scene/Component.h"

class Camera;

// Anything a camera can see. Cameras pick by the object's layer.
class Renderer : public Component {
public:
    int m_sortingOrder = 0;  // transparent things only: higher ones are drawn later

    const std::shared_ptr<Material>& SharedMaterial() const { return m_material; }
    void SetSharedMaterial(std::shared_ptr<Material> material);
    // This renderer's own copy, made on first use. Its name still starts with the original's.
    Material& GetMaterial();

    virtual Bounds WorldBounds() const = 0;
    bool IsVisible() const;  // some camera drew it in the last drawn frame

    void OnEnable() override;
    void OnDisable() override;

    FIELDS_AFTER(Component, m_material, m_sortingOrder)

protected:
    friend class Graphics;
    // What to draw for this camera; null for nothing. The mesh lasts until the camera is done.
    virtual const Mesh* MeshFor(const Camera& camera) = 0;
    virtual bool IsInWorldSpace() const { return false; }  // the mesh's places need no moving
    virtual float SortingBias() const { return 0; }        // as if it were that many metres further away
    virtual bool IsMeshRebuilt() const { return true; }    // for each frame; others may be drawn with less detail

    std::shared_ptr<Material> m_material;

private:
    bool m_isMaterialOwn = false;
    int64_t m_lastSeen = -2;
    size_t m_place = 0;  // in the list of all
};

class MeshRenderer : public Renderer {
public:
    const std::shared_ptr<Mesh>& SharedMesh() const { return m_mesh; }
    void SetMesh(std::shared_ptr<Mesh> mesh) { m_mesh = std::move(mesh); }
    Bounds WorldBounds() const override;
    void OnEnable() override;  // without a material it takes the one that models have

    FIELDS_AFTER(Renderer, m_mesh)

protected:
    const Mesh* MeshFor(const Camera&) override { return m_mesh.get(); }
    bool IsMeshRebuilt() const override { return false; }

    std::shared_ptr<Mesh> m_mesh;
};
