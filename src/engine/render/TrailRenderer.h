#pragma once

#include <vector>

#include "engine/render/Renderer.h"

class Texture;

// A ribbon through the places where its object has just been.
class TrailRenderer : public Renderer {
public:
    float m_time = 0.5f;                                                    // seconds until a place is forgotten
    Vec2 m_width{0.3f, 0};                                                  // at the object and at the end, metres
    std::vector<Colour> m_colours{Colour{1, 1, 1, 1}, Colour{1, 1, 1, 0}};  // likewise, evenly spaced
    float m_minimumStep = 0.1f;                                             // metres between kept places
    bool m_isGlowing = false;
    std::shared_ptr<Texture> m_texture;  // u runs along

    void Clear() { m_places.clear(); }

    Bounds WorldBounds() const override;
    static constexpr int k_lateOrder = 900000;  // after whatever moves it
    void OnEnable() override;
    void OnLateFrame() override;

    FIELDS_AFTER(Renderer, m_time, m_width, m_colours, m_minimumStep, m_isGlowing, m_texture)
    METHODS(Clear)

protected:
    const Mesh* MeshFor(const Camera& camera) override;
    bool IsInWorldSpace() const override { return true; }

private:
    struct Place {
        Vec3 position;
        double born;
    };
    std::vector<Place> m_places;  // oldest first
    Mesh m_mesh;
};
