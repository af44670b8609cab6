#pragma once

#include "engine/render/Sprite.h"
#include "engine/ui/UIGraphic.h"

ENUM(ImageFill, None, Row, Column, Radial)

// Shows a sprite. One with borders is stretched between them, so its corners
// stay round; shapes in white take the image's colour. Without a sprite it is
// a plain rectangle.
class UIImage : public UIGraphic {
public:
    const std::shared_ptr<Sprite>& GetSprite() const { return m_sprite; }
    void SetSprite(std::shared_ptr<Sprite> sprite);
    // Shown in its place until it is taken back with none.
    void SetOverrideSprite(std::shared_ptr<Sprite> sprite);
    const std::shared_ptr<Sprite>& ShownSprite() const { return m_override ? m_override : m_sprite; }

    float FillAmount() const { return m_fillAmount; }
    void SetFillAmount(float amount);  // held to 0..1
    bool IsSliced() const;

    std::shared_ptr<Texture> GetTexture() const override;
    Vec2 PreferredSize() const override;

    FIELDS_AFTER(UIGraphic, m_sprite, m_fill, m_fillAmount, m_isFillReversed, m_preserveAspect, m_fillCenter)

    ImageFill m_fill = ImageFill::None;  // Row: from the left; Column: from below; Radial: clockwise from the top
    bool m_isFillReversed = false;
    bool m_preserveAspect = false;
    bool m_fillCenter = true;  // of a sliced sprite

protected:
    // Sliced: a quad a cell, column by column from the lower left; the centre
    // is left out when it isn't filled.
    void BuildMesh(UIMesh& mesh) override;

private:
    void BuildSliced(UIMesh& mesh, const Sprite& sprite, Rect rect) const;
    void BuildRadial(UIMesh& mesh, Rect rect, Rect uv) const;

    std::shared_ptr<Sprite> m_sprite, m_override;
    float m_fillAmount = 1;
};

// Shows a texture, or a part of it: pictures from the net, what a camera draws.
class UIRawImage : public UIGraphic {
public:
    void SetTexture(std::shared_ptr<Texture> texture);
    std::shared_ptr<Texture> GetTexture() const override { return m_texture; }
    Rect UvRect() const { return {m_uvRect.x, m_uvRect.y, m_uvRect.z, m_uvRect.w}; }
    void SetUvRect(Rect rect);  // parts of the texture; beyond 0..1 it repeats, if it wraps

    FIELDS_AFTER(UIGraphic, m_texture, m_uvRect)

protected:
    void BuildMesh(UIMesh& mesh) override;

private:
    std::shared_ptr<Texture> m_texture;
    Vec4 m_uvRect{0, 0, 1, 1};
};
