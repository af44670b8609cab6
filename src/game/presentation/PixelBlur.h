#pragma once

#include <vector>

#include "engine/render/Texture.h"

// The steps of Hidden/FastBlurVorla on pixels in memory.
class PixelBlur {
public:
    static void Halve(std::vector<Colour32>& picture, int& width, int& height);
    static void Blur(std::vector<Colour32>& picture, int width, int height, float spread);  // upwards and sideways
};
