/*
 * Holds the colour, fade and material of a canvas element and the mesh it is drawn with. Setters
 * only mark the mesh dirty where it depends on them; GetMesh then builds it on demand, first
 * through the derived class's BuildMesh, then through the running modifiers in component order.
 * Fade and material stay out of the mesh, so changing them costs no rebuild.
 */
#include "engine/ui/UIGraphic.h"

#include <algorithm>

#include "engine/render/Texture.h"
#include "engine/scene/World.h"

void UIMesh::AddQuad(Rect at, Rect uv, Colour colour) {
    const Vec2 min = at.Min(), max = at.Max(), uvMin = uv.Min(), uvMax = uv.Max();
    vertices.push_back({min, uvMin, Vec2(0), colour});
    vertices.push_back({{min.x, max.y}, {uvMin.x, uvMax.y}, Vec2(0), colour});
    vertices.push_back({max, uvMax, Vec2(0), colour});
    vertices.push_back({{max.x, min.y}, {uvMax.x, uvMin.y}, Vec2(0), colour});
}

void UIMesh::KeepQuads(const std::function<bool(size_t index)>& isKept) {
    size_t kept = 0;
    for (size_t quad = 0; quad < QuadCount(); ++quad) {
        if (!isKept(quad)) continue;
        // Kept quads move forward in place; kept never runs ahead of quad, so nothing unread is
        // overwritten. If 0 and 2 of three stay, vertices 8 to 11 land on 4 to 7.
        std::copy_n(vertices.begin() + static_cast<std::ptrdiff_t>(quad * 4), 4,
                    vertices.begin() + static_cast<std::ptrdiff_t>(kept++ * 4));
    }
    vertices.resize(kept * 4);
}

void UIGraphic::PreparePicture() const {
    if (const auto picture = GetTexture()) picture->Prepare();
}

void UIGraphic::SetColour(Colour colour) {
    if (m_color == colour) return;
    m_color = colour;
    MarkDirty();
}

void UIGraphic::SetAlpha(float alpha) { SetColour({m_color.r, m_color.g, m_color.b, alpha}); }

// Fade() is read before m_fade is replaced, so a new fade starts from wherever the running one has
// got to.
void UIGraphic::FadeTo(float alpha, float seconds) { m_fade = {Fade(), alpha, GetWorld().Time().real, seconds}; }

float UIGraphic::Fade() const {
    // No duration means the target at once, and keeps the division below from a zero.
    if (m_fade.seconds <= 0) return m_fade.to;
    const double done = std::clamp((GetWorld().Time().real - m_fade.start) / m_fade.seconds, 0.0, 1.0);
    return m_fade.from + (m_fade.to - m_fade.from) * static_cast<float>(done);
}

void UIGraphic::SetSharedMaterial(std::shared_ptr<Material> material) {
    m_material = std::move(material);
    m_isMaterialOwn = false;
}

Material* UIGraphic::GetMaterial() {
    // A shared material is copied before it is handed out for changes, or they would show on every
    // element that uses it.
    if (m_material && !m_isMaterialOwn) {
        m_material = std::make_shared<Material>(*m_material);
        m_isMaterialOwn = true;
    }
    return m_material.get();
}

const UIMesh& UIGraphic::GetMesh() {
    if (!m_isDirty) return m_mesh;
    // Cleared before building, so a MarkDirty from within BuildMesh or a modifier still counts for
    // the next call.
    m_isDirty = false;
    m_mesh.vertices.clear();
    BuildMesh(m_mesh);
    for (Component* component : GetObject().Components()) {
        auto* modifier = dynamic_cast<MeshModifier*>(component);
        if (modifier && component->IsRunning()) modifier->ModifyMesh(m_mesh);
    }
    return m_mesh;
}
