#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "engine/base/Maths.h"
#include "engine/render/Texture.h"

class Material;

struct PenVertex {
    Vec3 position{0};  // pixels of the screen from its bottom left corner, unless a view is set
    Vec2 uv{0};
    Colour32 colour = {};
    Vec2 uv2{0};  // for materials that read a second set
};

struct PixelRect {
    int x = 0, y = 0, width = 0, height = 0;  // from the bottom left
    bool operator==(const PixelRect&) const = default;
};

// How a piece is drawn. Pieces that agree in all of it and follow each other
// are drawn together, so keep to few textures.
struct PenStyle {
    const Texture* texture = nullptr;    // null: plain colour
    const Material* material = nullptr;  // null: colour x texture, blended by alpha
    std::optional<PixelRect> scissor = {};
    int maskDepth = 0;  // only where that many masks were opened
    bool operator==(const PenStyle&) const = default;
};

// Draws flat things over everything that cameras draw: the interface.
class Pen {
public:
    void Triangles(std::span<const PenVertex> vertices, std::span<const uint16_t> indices, const PenStyle& style = {});
    void Quad(Vec2 min, Vec2 max, Colour32 colour = {}, const PenStyle& style = {}, Vec2 uvMin = {0, 0},
              Vec2 uvMax = {1, 1});

    // A mask is a shape: opening it raises the mask depth where its texture covers, from
    // `style.maskDepth` to one more; close it with the same shape and the raised depth in the style.
    void OpenMask(std::span<const PenVertex> vertices, std::span<const uint16_t> indices, const PenStyle& style);
    void CloseMask(std::span<const PenVertex> vertices, std::span<const uint16_t> indices, const PenStyle& style);

    // From positions to clip space, for canvases that stand in the world; none: screen pixels.
    void SetView(const std::optional<Mat4>& toClip);

private:
    friend class Graphics;
    enum class Use : uint8_t { Draw, OpenMask, CloseMask };
    struct Command {
        PenStyle style;
        Use use;
        int view;  // in m_views; -1: pixels
        uint32_t firstIndex, indexCount;
    };
    void Add(std::span<const PenVertex> vertices, std::span<const uint16_t> indices, const PenStyle& style, Use use);
    void Flush();

    std::vector<PenVertex> m_vertices;
    std::vector<uint32_t> m_indices;
    std::vector<Command> m_commands;
    std::vector<Mat4> m_views;
    int m_view = -1;
};

// One canvas. Register it with Graphics::Add; lower orders draw first.
class Overlay {
public:
    virtual ~Overlay() = default;
    virtual int OverlayOrder() const = 0;    // read every frame
    virtual void DrawOverlay(Pen& pen) = 0;  // what it hands in must last until this returns
};
