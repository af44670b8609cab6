#pragma once

#include <cstdlib>
#include <string>
#include <vector>

#include "engine/render/Gfx.h"
#include "engine/render/Texture.h"
#include "engine/render/Window.h"
#include "engine/scene/World.h"

// What a drawn picture shows, as means over coarse blocks: drivers differ in
// single pixels. PICTURES=folder keeps each picture there, to look at.
class Picture {
public:
    explicit Picture(const Texture& texture)
        : m_width(texture.Width()), m_height(texture.Height()), m_pixels(texture.ReadPixels()) {}

    // Draws one frame of the world.
    static Picture OfFrame(World& world, const std::string& name, double seconds = 0.02) {
        world.Frame(seconds);
        if (const char* folder = std::getenv("PICTURES"))
            Gfx::Screen()->SaveImage(std::string(folder) + "/" + name + ".png");
        return Picture(*Gfx::Screen());
    }

    // The mean colour, 0 to 255, of a rectangle given in parts of the picture from its bottom left.
    Vec3 Mean(float x, float y, float width, float height) const {
        const int x0 = static_cast<int>(x * static_cast<float>(m_width)),
                  y0 = static_cast<int>(y * static_cast<float>(m_height));
        const int x1 = std::max(x0 + 1, static_cast<int>((x + width) * static_cast<float>(m_width)));
        const int y1 = std::max(y0 + 1, static_cast<int>((y + height) * static_cast<float>(m_height)));
        Vec3 sum(0);
        for (int row = y0; row < y1; ++row) {
            for (int column = x0; column < x1; ++column) {
                const Colour32& pixel = m_pixels[static_cast<size_t>(row * m_width + column)];
                sum += Vec3(pixel.r, pixel.g, pixel.b);
            }
        }
        return sum / static_cast<float>((x1 - x0) * (y1 - y0));
    }
    Vec3 At(float x, float y) const { return Mean(x - 0.01f, y - 0.01f, 0.02f, 0.02f); }
    Vec3 Pixel(float x, float y, int further) const {  // to the right
        const int column = static_cast<int>(x * static_cast<float>(m_width)) + further,
                  row = static_cast<int>(y * static_cast<float>(m_height));
        const Colour32& pixel = m_pixels[static_cast<size_t>(row * m_width + column)];
        return {pixel.r, pixel.g, pixel.b};
    }
    static float Brightness(Vec3 colour) { return (colour.r + colour.g + colour.b) / 3; }

private:
    int m_width, m_height;
    std::vector<Colour32> m_pixels;
};
