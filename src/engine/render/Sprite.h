#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "engine/base/Rect.h"
#include "engine/base/Types.h"
#include "engine/render/Texture.h"

// A piece of a texture, as large as it is meant to be seen. Most stand in
// atlases: a picture with a list of its sprites beside it ("Interface.png",
// "Interface.json"). Every other picture is one sprite as a whole.
struct Sprite {
    std::string m_name;
    std::shared_ptr<Texture> m_texture;
    Rect m_area;       // in pixels, from the lower left
    Vec4 m_border{0};  // left, bottom, right, top, in pixels: stays unstretched
    Vec2 m_pivot{0.5f};
    float m_pixelsPerUnit = 1;

    Vec2 Size() const { return m_area.Size() / m_pixelsPerUnit; }
    Rect Uv() const;

    static std::shared_ptr<Sprite> Find(std::string_view name);  // null, and a warning, when there is none
    static bool Exists(std::string_view name);                   // looks without loading pictures
    static std::shared_ptr<Sprite> Whole(std::shared_ptr<Texture> texture);
};

// Fields are written by the sprite's name.
template <>
struct TextForm<std::shared_ptr<Sprite>> {
    static std::string Format(const std::shared_ptr<Sprite>& sprite) { return sprite ? sprite->m_name : std::string(); }
    static std::shared_ptr<Sprite> Parse(std::string_view name);
};
