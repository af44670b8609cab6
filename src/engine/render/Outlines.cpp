/*
 * Paints the meshes that a camera's layers and view take in as flat shapes into a square picture,
 * one byte a pixel. FillOutlines clears it to 255, picks the renderers whose shader's render type
 * has a shade, and projects their corners to pixels; Fill then paints triangle by triangle. Where
 * shapes overlap the lower value stays, so the order of renderers and triangles doesn't matter.
 */
#include <algorithm>
#include <cmath>
#include <glm/geometric.hpp>

#include "engine/render/Camera.h"
#include "engine/render/Graphics.h"
#include "engine/render/Renderer.h"
#include "engine/render/Shader.h"

namespace {

// What lies between two heights, row by row: a pixel counts when its middle does.
void Fill(std::vector<uint8_t>& picture, int side, Vec2 a, Vec2 b, Vec2 c, uint8_t shade) {
    if (a.y > b.y) std::swap(a, b);
    if (b.y > c.y) std::swap(b, c);
    if (a.y > b.y) std::swap(a, b);
    // Serves for starts and for ends, which are left out: edges at 2.5 and 4.5 give pixels 2 and
    // 3, so triangles that share an edge don't both count a pixel. The clamp keeps all writes
    // inside the picture.
    const auto first = [side](float edge) { return std::clamp(static_cast<int>(std::ceil(edge - 0.5f)), 0, side); };
    const auto slope = [](Vec2 from, Vec2 to) { return to.y > from.y ? (to.x - from.x) / (to.y - from.y) : 0.0f; };
    const float whole = slope(a, c), lower = slope(a, b), upper = slope(b, c);
    const int end = first(c.y);
    for (int row = first(a.y); row < end; ++row) {
        const float y = static_cast<float>(row) + 0.5f;
        const float one = a.x + whole * (y - a.y), other = y < b.y ? a.x + lower * (y - a.y) : b.x + upper * (y - b.y);
        uint8_t* const pixels = picture.data() + row * side;
        const int last = first(std::max(one, other));
        for (int x = first(std::min(one, other)); x < last; ++x) pixels[x] = std::min(pixels[x], shade);
    }
}

}  // namespace

void Graphics::FillOutlines(const Camera& camera, std::span<const Shade> shades, int side,
                            std::vector<uint8_t>& picture) {
    picture.assign(static_cast<size_t>(side) * static_cast<size_t>(side), 255);
    const Mat4 toClip = camera.Projection() * camera.ToCamera();
    const float half = static_cast<float>(side) / 2, cell = 4 * camera.m_orthographicSize / static_cast<float>(side);
    std::vector<Vec2>& corners = m_corners;
    for (Renderer* renderer : m_renderers) {
        if (!camera.m_layers.Has(renderer->GetObject().Layer()) || !renderer->m_material) continue;
        const auto shade =
            std::ranges::find(shades, renderer->m_material->GetShader()->RenderType(), &Shade::renderType);
        if (shade == shades.end()) continue;
        // Nothing here or below divides by w, so this needs a projection that leaves w at 1, as an
        // orthographic one does.
        const Bounds bounds = renderer->WorldBounds().Moved(toClip);
        if (std::abs(bounds.centre.x) - bounds.extent.x > 1 || std::abs(bounds.centre.y) - bounds.extent.y > 1)
            continue;
        const Mesh* mesh = renderer->MeshFor(camera);
        if (!mesh) continue;

        const Mat4 toPicture = renderer->IsInWorldSpace() ? toClip : toClip * renderer->GetObject().ToWorld();
        if (!renderer->IsMeshRebuilt()) mesh = &mesh->Coarser(cell);
        corners.clear();
        // From -1..1 to pixels: with a side of 256, 0 lands on 128. Row 0 is at clip y -1.
        for (const Vec3& position : mesh->m_positions) {
            corners.push_back((Vec2(toPicture * Vec4(position, 1)) + 1.0f) * half);
        }
        for (size_t i = 0; i + 2 < mesh->m_indices.size(); i += 3) {
            Fill(picture, side, corners[mesh->m_indices[i]], corners[mesh->m_indices[i + 1]],
                 corners[mesh->m_indices[i + 2]], shade->light);
        }
    }
}
