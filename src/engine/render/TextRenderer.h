#pragma once

#include <string>

#include "engine/render/Font.h"
#include "engine/render/Renderer.h"
#include "engine/render/Sprite.h"

ENUM(TextAlign, Left, Middle, Right)

// A line of text that stands in the world, facing against its object's forward axis.
class TextRenderer : public Renderer {
public:
    std::string m_text;
    std::shared_ptr<Font> m_font;  // none: the game's
    float m_size = 1;              // metres
    Colour m_colour;
    Colour m_outlineColour{0.133f, 0.192f, 0.353f, 1};
    float m_outline = 0;  // parts of the size
    TextAlign m_align = TextAlign::Middle;

    Bounds WorldBounds() const override;
    void OnEnable() override;

    FIELDS_AFTER(Renderer, m_text, m_font, m_size, m_colour, m_outlineColour, m_outline, m_align)

protected:
    const Mesh* MeshFor(const Camera& camera) override;

private:
    Mesh m_mesh;
    std::vector<Font::Letter> m_letters;
};

// A sprite that stands in the world.
class SpriteRenderer : public Renderer {
public:
    std::shared_ptr<Sprite> m_sprite;
    Colour m_colour;

    Bounds WorldBounds() const override;
    void OnEnable() override;

    FIELDS_AFTER(Renderer, m_sprite, m_colour)

protected:
    const Mesh* MeshFor(const Camera& camera) override;

private:
    Mesh m_mesh;
};
