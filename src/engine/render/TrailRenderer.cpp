/*
 * Draws a ribbon through the places where the object has lately been. OnLateFrame forgets old
 * places and records the present one; MeshFor then puts two vertices at each place and joins
 * neighbours with two triangles. The ribbon is turned towards the camera, so the mesh is built
 * anew for each call. Width and colour follow the age of a place, from the object to the end.
 */
#include "engine/render/TrailRenderer.h"

#include <algorithm>
#include <glm/common.hpp>
#include <glm/geometric.hpp>

#include "engine/render/Camera.h"
#include "engine/render/Quads.h"
#include "engine/render/Texture.h"
#include "engine/scene/World.h"

COMPONENT(TrailRenderer)

void TrailRenderer::OnEnable() {
    if (!m_material) m_material = MakeSticker(m_texture, m_isGlowing);
    // Places from before it was disabled would otherwise be joined to the present one by a long
    // strip.
    Clear();
    Renderer::OnEnable();
}

void TrailRenderer::OnLateFrame() {
    const double now = GetWorld().Time().game;
    std::erase_if(m_places, [&](const Place& place) { return now - place.born > m_time; });
    const Vec3 here = GetObject().Position();
    // The last place rides along with the object until it is a step away from the one before.
    if (m_places.size() >= 2 && glm::distance(m_places[m_places.size() - 2].position, here) < m_minimumStep)
        m_places.pop_back();
    // With a step of 0.1 and places at 0 and 0.05, moving to 0.08 replaces the 0.05. Moving on to
    // 0.12 keeps the 0.08 and adds a new one.
    m_places.push_back({here, now});
}

Bounds TrailRenderer::WorldBounds() const {
    Bounds bounds{GetObject().Position(), Vec3(m_width.x)};
    for (const Place& place : m_places) bounds = bounds.Joined({place.position, Vec3(m_width.x)});
    return bounds;
}

const Mesh* TrailRenderer::MeshFor(const Camera& camera) {
    if (m_places.size() < 2 || m_colours.empty()) return nullptr;
    const double now = GetWorld().Time().game;
    StartQuads(m_mesh);
    for (size_t i = 0; i < m_places.size(); ++i) {
        const Vec3 position = m_places[i].position;
        // From the place before to the place after; at both ends the place itself stands in for
        // the missing neighbour.
        const Vec3 along =
            m_places[std::min(i + 1, m_places.size() - 1)].position - m_places[i > 0 ? i - 1 : 0].position;
        // Square to both the path and the line of sight, so the ribbon shows its broad side.
        const Vec3 across = glm::cross(along, position - camera.GetObject().Position());
        const float length = glm::length(across),
                    age = std::clamp(static_cast<float>(now - m_places[i].born) / m_time, 0.0f, 1.0f);
        // The cross product vanishes when the object stood still or moved straight along the line
        // of sight. The ribbon then has no width there, instead of a division by zero.
        const Vec3 half = length > 1e-6f ? across / length * (0.5f * glm::mix(m_width.x, m_width.y, age)) : Vec3(0);
        // With three colours, an age of 0.75 gives 1.5: halfway between the second and the third.
        // At age 1, b is limited to the last colour.
        const float place = age * static_cast<float>(m_colours.size() - 1);
        const auto before = static_cast<size_t>(place);
        const Colour &a = m_colours[before], &b = m_colours[std::min(before + 1, m_colours.size() - 1)];
        const float t = place - static_cast<float>(before);
        const Colour colour{glm::mix(a.r, b.r, t), glm::mix(a.g, b.g, t), glm::mix(a.b, b.b, t), glm::mix(a.a, b.a, t)};
        for (const float side : {0.0f, 1.0f}) {
            m_mesh.m_positions.push_back(position + half * (side * 2 - 1));
            m_mesh.m_colours.push_back(colour);
            m_mesh.m_uvs.push_back({age, side});
        }
        if (i == 0) continue;
        // Place i owns the vertices 2i and 2i + 1. For i = 1 the triangles are 0 1 3 and 0 3 2.
        const size_t first = 2 * i - 2;
        for (const size_t corner : {0, 1, 3, 0, 3, 2})
            m_mesh.m_indices.push_back(static_cast<uint16_t>(first + corner));
    }
    m_mesh.Changed();
    return &m_mesh;
}
