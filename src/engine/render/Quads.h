#pragma once

#include <memory>

#include "engine/render/Material.h"
#include "engine/render/Mesh.h"

// Meshes of flat pictures that are rebuilt all the time: particles, trails,
// letters in the world.

void StartQuads(Mesh& mesh, size_t expected = 0);  // keeps the memory
// From its middle, with half its width and half its height as vectors.
void AddQuad(Mesh& mesh, Vec3 middle, Vec3 right, Vec3 up, const Colour& colour, Vec2 uvMin = {0, 0},
             Vec2 uvMax = {1, 1});

// Their usual material: the picture times the colour, without light.
std::shared_ptr<Material> MakeSticker(std::shared_ptr<Texture> texture, bool isGlowing = false);
