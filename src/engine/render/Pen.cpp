/*
 * Collects the pieces of one frame into shared vertex and index lists, plus a command for each
 * stretch of indices that is drawn with one style, view and purpose. The public calls all end in
 * Add, which notes the view that SetView chose last. Flush uploads both lists once, then walks the
 * commands in the order they came and sets shader, scissor and stencil for each. Afterwards it
 * empties everything, so each flush starts from nothing.
 */
#include "engine/render/Pen.h"

#include "engine/render/Gfx.h"
#include "engine/render/Material.h"
#include "engine/render/Shader.h"
#include "engine/render/inside/Device.h"

void Pen::Add(std::span<const PenVertex> vertices, std::span<const uint16_t> indices, const PenStyle& style, Use use) {
    if (indices.empty()) return;
    const auto firstVertex = static_cast<uint32_t>(m_vertices.size());
    const auto firstIndex = static_cast<uint32_t>(m_indices.size());
    m_vertices.insert(m_vertices.end(), vertices.begin(), vertices.end());
    // Callers count from their own first vertex, so each index moves up by what is already stored.
    // A second quad after four vertices turns 0, 1, 2, 0, 2, 3 into 4, 5, 6, 4, 6, 7. The sum has
    // 32 bits, since all pieces together may pass 65535.
    for (const uint16_t index : indices) m_indices.push_back(firstVertex + index);
    const auto count = static_cast<uint32_t>(indices.size());
    if (!m_commands.empty()) {
        Command& last = m_commands.back();
        // Indices are only ever appended, so a longer count takes in the new piece: two like quads
        // make one command of 12 indices. Masks stay apart even when their styles agree.
        if (last.use == use && use == Use::Draw && last.view == m_view && last.style == style) {
            last.indexCount += count;
            return;
        }
    }
    m_commands.push_back({style, use, m_view, firstIndex, count});
}

void Pen::Triangles(std::span<const PenVertex> vertices, std::span<const uint16_t> indices, const PenStyle& style) {
    Add(vertices, indices, style, Use::Draw);
}

void Pen::Quad(Vec2 min, Vec2 max, Colour32 colour, const PenStyle& style, Vec2 uvMin, Vec2 uvMax) {
    const PenVertex vertices[] = {{{min.x, min.y, 0}, uvMin, colour},
                                  {{min.x, max.y, 0}, {uvMin.x, uvMax.y}, colour},
                                  {{max.x, max.y, 0}, uvMax, colour},
                                  {{max.x, min.y, 0}, {uvMax.x, uvMin.y}, colour}};
    static constexpr uint16_t k_indices[] = {0, 1, 2, 0, 2, 3};
    Triangles(vertices, k_indices, style);
}

void Pen::OpenMask(std::span<const PenVertex> vertices, std::span<const uint16_t> indices, const PenStyle& style) {
    Add(vertices, indices, style, Use::OpenMask);
}

void Pen::CloseMask(std::span<const PenVertex> vertices, std::span<const uint16_t> indices, const PenStyle& style) {
    Add(vertices, indices, style, Use::CloseMask);
}

void Pen::SetView(const std::optional<Mat4>& toClip) {
    // The number is taken before the push, so the first view is 0. Commands keep this number
    // instead of a pointer, which would dangle when m_views grows. Pieces added earlier keep their
    // view.
    m_view = toClip ? static_cast<int>(m_views.size()) : -1;
    if (toClip) m_views.push_back(*toClip);
}

void Pen::Flush() {
    static const Name k_view("_FlatView"), k_leastCover("_LeastCover");
    static const std::shared_ptr<Shader> flat = Shader::Find("Hidden/Flat"), drawn = Shader::Find("Hidden/FlatTarget");
    if (!m_commands.empty() && flat) {
        const float width = static_cast<float>(Gfx::ScreenWidth()), height = static_cast<float>(Gfx::ScreenHeight());
        // Takes 0..width and 0..height to -1..1 and flattens depth to 0: with a width of 800, x =
        // 600 becomes 600 * 2 / 800 - 1 = 0.5.
        Mat4 pixels(1);
        pixels[0][0] = 2 / width;
        pixels[1][1] = 2 / height;
        pixels[2][2] = 0;
        pixels[3] = Vec4(-1, -1, 0, 1);

        Globals::Set(k_leastCover, Gfx::Samples() > 1 ? 0.1f : 0.5f);
        Device::SetFlat(m_vertices, m_indices);
        for (const Command& command : m_commands) {
            const bool isMask = command.use != Use::Draw;
            Globals::Set(k_view, command.view < 0 ? pixels : m_views[static_cast<size_t>(command.view)]);
            const Material* material = isMask ? nullptr : command.style.material;
            // What cameras draw into a clear target is multiplied by its alpha already.
            const bool isDrawn = !isMask && drawn && command.style.texture && command.style.texture->IsTarget();
            // A material wins over the texture's kind. Without "Hidden/FlatTarget", targets fall
            // back to the plain flat shader, and masks use the flat shader with pass 1 whatever
            // material their style names.
            Shader& shader = material ? *material->GetShader() : isDrawn ? *drawn : *flat;
            if (!Device::Use(shader, isMask ? 1 : 0, material, command.style.texture)) continue;
            Device::SetScissor(command.style.scissor ? &*command.style.scissor : nullptr);
            // Depth 0 turns the test off, so such a piece is drawn inside and outside open masks
            // alike.
            Device::SetStencil(command.use == Use::OpenMask    ? Device::Stencil::Raise
                               : command.use == Use::CloseMask ? Device::Stencil::Lower
                               : command.style.maskDepth > 0   ? Device::Stencil::Equal
                                                               : Device::Stencil::Off,
                               command.style.maskDepth);
            Device::DrawFlat(command.firstIndex, command.indexCount);
        }
        // Scissor and stencil still hold what the last command needed, and would clip whatever is
        // drawn next.
        Device::SetScissor(nullptr);
        Device::SetStencil(Device::Stencil::Off, 0);
    }
    // Also reached when the flat shader is missing, or the pieces would pile up from frame to
    // frame.
    m_vertices.clear();
    m_indices.clear();
    m_commands.clear();
    m_views.clear();
    m_view = -1;
}
