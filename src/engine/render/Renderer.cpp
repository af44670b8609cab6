/*
 * Keeps each enabled renderer in the list of Graphics and manages whether its material is shared
 * or its own.
 */
#include "engine/render/Renderer.h"

#include <algorithm>

#include "engine/render/Graphics.h"
#include "engine/render/Shader.h"
#include "engine/scene/World.h"

COMPONENT(MeshRenderer)

void Renderer::SetSharedMaterial(std::shared_ptr<Material> material) {
    m_material = std::move(material);
    m_isMaterialOwn = false;
    if (m_material && IsRunning()) m_material->Values().PreparePictures();
}

Material& Renderer::GetMaterial() {
    // Copies once; later calls return the same copy until SetSharedMaterial replaces it and clears
    // the flag.
    if (!m_isMaterialOwn) {
        if (m_material) {
            m_material = std::make_shared<Material>(*m_material);
            m_material->SetName(m_material->GetName() + " (Instance)");
        } else {
            m_material = std::make_shared<Material>(Shader::Missing());
        }
        m_isMaterialOwn = true;
    }
    return *m_material;
}

bool Renderer::IsVisible() const {
    const Graphics* graphics = GetWorld().ServiceIfMade<Graphics>();
    // In frame 10, a renderer last seen in 9 or 10 counts as visible.
    return graphics && m_lastSeen >= graphics->FrameNumber() - 1;
}

void Renderer::OnEnable() {
    auto& all = GetWorld().Service<Graphics>().m_renderers;
    m_place = all.size();
    all.push_back(this);
    if (m_material) m_material->Values().PreparePictures();
}

void Renderer::OnDisable() {
    auto& all = GetWorld().Service<Graphics>().m_renderers;
    // The last renderer fills the gap and learns its new place, so removal needs no search but
    // changes the order of the list.
    all[m_place] = all.back();
    all[m_place]->m_place = m_place;
    all.pop_back();
}

void MeshRenderer::OnEnable() {
    // Comes before the base call, which prepares the pictures of the material.
    if (!m_material) m_material = LoadResource<Material>("Palette");
    Renderer::OnEnable();
}

Bounds MeshRenderer::WorldBounds() const {
    return m_mesh ? m_mesh->GetBounds().Moved(GetObject().ToWorld()) : Bounds{GetObject().Position(), Vec3(0)};
}
