#pragma once

// Perlin noise: smooth hills and dips, 0 to 1, one about every unit. It is 0.5
// at whole coordinates.
float PerlinNoise(float x, float y);
