/*
 * Builds the quads for lines of text and for single sprites that stand in the world. Both
 * renderers make a sticker material when they have none, refill their own mesh in each MeshFor
 * that has something to show, and change the material's picture only when it is another one.
 */
#include "engine/render/TextRenderer.h"

#include "engine/render/Quads.h"
#include "engine/scene/Object.h"

COMPONENT(TextRenderer)
COMPONENT(SpriteRenderer)

static const Name k_picture("_MainTex");

void TextRenderer::OnEnable() {
    if (!m_font) m_font = Font::Find("Dosis-ExtraBold");
    if (!m_material) m_material = MakeSticker(nullptr);
    Renderer::OnEnable();
}

Bounds TextRenderer::WorldBounds() const {
    // As wide as letters ever get.
    const float width = m_size * static_cast<float>(m_text.size());
    return Bounds{Vec3(0), Vec3(width, m_size, 0.01f)}.Moved(GetObject().ToWorld());
}

const Mesh* TextRenderer::MeshFor(const Camera&) {
    if (!m_font || m_text.empty()) return nullptr;
    constexpr float k_pixels = 64;  // a letter's picture; sharp up to a tenth of the screen
    const float width = m_font->Shape(m_text, m_letters), scale = m_size / k_pixels;
    // The shaped width is in parts of the size. A width of 4 starts at 0, -2 or -4 for left,
    // middle and right.
    const float start = m_align == TextAlign::Left ? 0 : m_align == TextAlign::Middle ? -width / 2 : -width;
    StartQuads(m_mesh);
    // All outlines go into the mesh before the first letter, so that no outline comes after a
    // neighbour's face.
    for (const bool isOutline : {true, false}) {
        if (isOutline && m_outline <= 0) continue;
        for (const Font::Letter& letter : m_letters) {
            if (letter.isBlank) continue;
            const Font::Picture& picture = m_font->PictureOf(letter, k_pixels, isOutline ? m_outline * k_pixels : 0);
            // With a size of 2, scale is 2 / 64, so a picture 64 pixels wide has a half width of 1
            // metre.
            const Vec2 half = picture.at.Size() * 0.5f * scale, middle = picture.at.Centre() * scale;
            AddQuad(m_mesh, {(start + letter.x) * m_size + middle.x, middle.y - m_font->CapHeight() * m_size / 2, 0},
                    {half.x, 0, 0}, {0, half.y, 0}, isOutline ? m_outlineColour : m_colour, picture.uv.Min(),
                    picture.uv.Max());
        }
    }
    if (m_material->GetTexture(k_picture) != m_font->Atlas()) GetMaterial().SetTexture(k_picture, m_font->Atlas());
    m_mesh.Changed();
    return &m_mesh;
}

void SpriteRenderer::OnEnable() {
    if (!m_material) m_material = MakeSticker(nullptr);
    Renderer::OnEnable();
}

Bounds SpriteRenderer::WorldBounds() const {
    const Vec2 size = m_sprite ? m_sprite->Size() : Vec2(0);
    return Bounds{Vec3(0), Vec3(size, 0.01f)}.Moved(GetObject().ToWorld());
}

const Mesh* SpriteRenderer::MeshFor(const Camera&) {
    if (!m_sprite) return nullptr;
    // The pivot lands on the object's origin. For a sprite of 2 by 1, a pivot of (0, 0) puts the
    // middle at (1, 0.5).
    const Vec2 half = m_sprite->Size() * 0.5f, middle = (Vec2(0.5f) - m_sprite->m_pivot) * m_sprite->Size();
    StartQuads(m_mesh, 1);
    AddQuad(m_mesh, {middle, 0}, {half.x, 0, 0}, {0, half.y, 0}, m_colour, m_sprite->Uv().Min(), m_sprite->Uv().Max());
    if (m_material->GetTexture(k_picture) != m_sprite->m_texture)
        GetMaterial().SetTexture(k_picture, m_sprite->m_texture);
    m_mesh.Changed();
    return &m_mesh;
}
