#pragma once

#include <vector>

#include "engine/render/Texture.h"

// The steps of Hidden/FastBlurVorla on pixels in memory.
class PixelBlur {
public:
    static void Halve(std::vector<Colour32>& picture, int& width, int& height);
    void Blur(std::vector<Colour32>& picture, int width, int height, float spread);  // upwards and sideways

private:
    std::vector<Colour32> m_row, m_across;
    std::vector<uint16_t> m_sums;
};
