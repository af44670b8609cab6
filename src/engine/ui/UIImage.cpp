/*
 * Builds the quads for sprites and raw textures. UIImage picks the shown sprite, fits the
 * rectangle to its shape if asked, and then takes one of three ways: a fan for a partial radial
 * fill, up to nine cells for a sprite with borders, or a single quad, cut to the fill amount.
 * Setters that change the geometry mark the mesh dirty, and those that change the picture also
 * have its texture prepared.
 */
#include "engine/ui/UIImage.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "engine/ui/RectTransform.h"

COMPONENT(UIImage)
COMPONENT(UIRawImage)

namespace {

float Mix(float a, float b, float part) { return a + (b - a) * part; }

// The largest rectangle of that shape in the middle of another.
Rect FitInside(Rect rect, Vec2 shape) {
    // A shape without width or height would divide by zero, so the rectangle stays whole.
    // Otherwise the tighter side decides: a 50 by 50 shape in 200 by 100 is scaled by min(4, 2) =
    // 2 and starts 50 in from the left.
    if (shape.x <= 0 || shape.y <= 0) return rect;
    const Vec2 size = shape * std::min(rect.width / shape.x, rect.height / shape.y);
    return {rect.x + (rect.width - size.x) / 2, rect.y + (rect.height - size.y) / 2, size.x, size.y};
}

}  // namespace

void UIImage::SetSprite(std::shared_ptr<Sprite> sprite) {
    if (m_sprite == sprite) return;
    m_sprite = std::move(sprite);
    // Uv, borders and aspect come from the sprite, so the mesh is out of date as well as the
    // picture.
    MarkDirty();
    // This goes through GetTexture, so while an override is set it is the override's texture that
    // is prepared.
    PreparePicture();
}

void UIImage::SetOverrideSprite(std::shared_ptr<Sprite> sprite) {
    m_override = std::move(sprite);
    MarkDirty();
    PreparePicture();
}

void UIImage::SetFillAmount(float amount) {
    amount = amount > 0 ? std::min(amount, 1.0f) : 0;  // what isn't a number shows nothing
    if (m_fillAmount == amount) return;
    m_fillAmount = amount;
    MarkDirty();
}

bool UIImage::IsSliced() const { return ShownSprite() && ShownSprite()->m_border != Vec4(0); }

std::shared_ptr<Texture> UIImage::GetTexture() const { return ShownSprite() ? ShownSprite()->m_texture : nullptr; }
Vec2 UIImage::PreferredSize() const { return ShownSprite() ? ShownSprite()->Size() : Vec2(0); }

void UIImage::BuildMesh(UIMesh& mesh) {
    const Sprite* sprite = ShownSprite().get();
    Rect rect = GetRectTransform().GetRect();
    if (sprite && m_preserveAspect) rect = FitInside(rect, sprite->Size());
    const float amount = std::clamp(m_fillAmount, 0.0f, 1.0f);
    // The amount matters only when a fill is chosen; an empty fill leaves the mesh without quads.
    if (m_fill != ImageFill::None && amount <= 0) return;

    Rect uv = sprite ? sprite->Uv() : Rect{0, 0, 1, 1};
    // A full radial fill falls through and is drawn like an unfilled image, so a sprite with
    // borders is sliced again.
    if (m_fill == ImageFill::Radial && amount < 1) return BuildRadial(mesh, rect, uv);
    if (IsSliced()) {
        // A bar's filling keeps its round ends: it gets shorter instead of being cut.
        const Vec4 border = sprite->m_border / sprite->m_pixelsPerUnit;
        if (m_fill == ImageFill::Row) {
            // The shortest bar is as wide as both borders, but no wider than the rectangle or its
            // height. At 200 by 40 with borders of 15 each, an amount of 0.1 gives max(20, 30) =
            // 30.
            const float width = std::max(rect.width * amount, std::min({rect.width, rect.height, border.x + border.z}));
            // Reversed, the right end stays put and the left one moves.
            if (m_isFillReversed) rect.x += rect.width - width;
            rect.width = width;
        } else if (m_fill == ImageFill::Column) {
            const float height =
                std::max(rect.height * amount, std::min({rect.width, rect.height, border.y + border.w}));
            if (m_isFillReversed) rect.y += rect.height - height;
            rect.height = height;
        }
        return BuildSliced(mesh, *sprite, rect);
    }
    // Rectangle and uv are cut by the same shares, so the picture is cropped and not squashed.
    // Reversed at 0.25, the first 0.75 is skipped and the last quarter shown.
    const float skipped = m_isFillReversed ? 1 - amount : 0;
    if (m_fill == ImageFill::Row) {
        rect = {rect.x + rect.width * skipped, rect.y, rect.width * amount, rect.height};
        uv = {uv.x + uv.width * skipped, uv.y, uv.width * amount, uv.height};
    } else if (m_fill == ImageFill::Column) {
        rect = {rect.x, rect.y + rect.height * skipped, rect.width, rect.height * amount};
        uv = {uv.x, uv.y + uv.height * skipped, uv.width, uv.height * amount};
    }
    mesh.AddQuad(rect, uv, GetColour());
}

void UIImage::BuildSliced(UIMesh& mesh, const Sprite& sprite, Rect rect) const {
    const Rect uv = sprite.Uv();
    const Vec2 texture(sprite.m_texture->Width(), sprite.m_texture->Height());
    const Vec4 border = sprite.m_border / sprite.m_pixelsPerUnit;
    // Too small for its corners: all of them shrink alike, so that they stay round.
    const float squeeze = std::min(
        {1.0f, rect.width / std::max(border.x + border.z, 1e-6f), rect.height / std::max(border.y + border.w, 1e-6f)});
    // Gives the four lines that bound three cells along one axis. Borders of 20 and 20 on a length
    // of 30 give a squeeze of 0.75 and cuts at 0, 15, 15 and 30, so the middle cell has no width
    // left.
    const auto cuts = [squeeze](float start, float length, float low, float high) {
        return std::array<float, 4>{start, start + low * squeeze, start + length - high * squeeze, start + length};
    };
    const auto x = cuts(rect.x, rect.width, border.x, border.z);
    const auto y = cuts(rect.y, rect.height, border.y, border.w);
    // In the texture the borders are neither squeezed nor divided by m_pixelsPerUnit: a smaller
    // corner still shows the whole corner picture.
    const std::array<float, 4> u{uv.x, uv.x + sprite.m_border.x / texture.x,
                                 uv.x + uv.width - sprite.m_border.z / texture.x, uv.x + uv.width};
    const std::array<float, 4> v{uv.y, uv.y + sprite.m_border.y / texture.y,
                                 uv.y + uv.height - sprite.m_border.w / texture.y, uv.y + uv.height};
    for (size_t column = 0; column < 3; ++column) {
        for (size_t row = 0; row < 3; ++row) {
            if (column == 1 && row == 1 && !m_fillCenter) continue;
            mesh.AddQuad(Rect::Between({x[column], y[row]}, {x[column + 1], y[row + 1]}),
                         Rect::Between({u[column], v[row]}, {u[column + 1], v[row + 1]}), GetColour());
        }
    }
}

void UIImage::BuildRadial(UIMesh& mesh, Rect rect, Rect uv) const {
    // Where a ray from the centre meets the edge of a square from -1 to 1; 0 is up, clockwise.
    const auto edge = [](float turn) {
        const float angle = turn * 2 * k_pi;
        const Vec2 way(std::sin(angle), std::cos(angle));
        // Dividing by the longer part pushes the point from the circle out to the square: an
        // eighth of a turn gives (0.71, 0.71), which becomes (1, 1).
        return way / std::max(std::abs(way.x), std::abs(way.y));
    };
    const auto corner = [&](Vec2 at) -> UIVertex {
        const Vec2 part = at * 0.5f + Vec2(0.5f);
        return {{Mix(rect.x, rect.x + rect.width, part.x), Mix(rect.y, rect.y + rect.height, part.y)},
                {Mix(uv.x, uv.x + uv.width, part.x), Mix(uv.y, uv.y + uv.height, part.y)},
                Vec2(0),
                GetColour()};
    };
    // Eighths, so that every corner of the square is a corner of the fan.
    for (int i = 0; i < 8; ++i) {
        // The last piece ends at the fill amount. With 0.3 the pieces are 0 to 0.125, 0.125 to
        // 0.25 and 0.25 to 0.3; the next would start at 0.375, so the loop ends.
        const float from = static_cast<float>(i) / 8, to = std::min(static_cast<float>(i + 1) / 8, m_fillAmount);
        if (to <= from) break;
        const float way = m_isFillReversed ? -1.0f : 1.0f;
        const Vec2 first = edge(way * from), last = edge(way * to);
        // Each piece is a triangle, but the centre goes in twice because a mesh counts four
        // vertices to a quad.
        for (const Vec2 at : {Vec2(0), first, last, Vec2(0)}) mesh.vertices.push_back(corner(at));
    }
}

void UIRawImage::SetTexture(std::shared_ptr<Texture> texture) {
    // The mesh isn't marked dirty, since BuildMesh uses only the rectangle, the uv and the colour.
    m_texture = std::move(texture);
    PreparePicture();
}

void UIRawImage::SetUvRect(Rect rect) {
    m_uvRect = {rect.x, rect.y, rect.width, rect.height};
    MarkDirty();
}

void UIRawImage::BuildMesh(UIMesh& mesh) { mesh.AddQuad(GetRectTransform().GetRect(), UvRect(), GetColour()); }
