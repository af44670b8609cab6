// Draws the canvases, back to front, into one stream of triangles. Neighbours
// that share a texture are drawn together, which is why sprites and icons
// stand in one atlas and letters in another.

#include <algorithm>
#include <cmath>

#include "engine/render/Camera.h"
#include "engine/render/Graphics.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Masks.h"
#include "engine/ui/RectTransform.h"
#include "engine/ui/UIGraphic.h"
#include "engine/ui/UISystem.h"

namespace {

// With four corners to a quad, 16000 quads use the numbers 0 to 63999, which still fit under the
// 65535 that a uint16_t can hold.
constexpr size_t k_mostQuads = 16000;  // what 16 bits can number

// The list is made once, on the first call, and each caller gets a view of its beginning: 2 quads
// give 12 indices, 0 1 2 0 2 3 and 4 5 6 4 6 7. Vertices must therefore come in fours.
std::span<const uint16_t> QuadIndices(size_t quads) {
    static const std::vector<uint16_t> all = [] {
        std::vector<uint16_t> made;
        for (size_t i = 0; i < k_mostQuads; ++i) {
            for (const size_t corner : {0, 1, 2, 0, 2, 3}) made.push_back(static_cast<uint16_t>(i * 4 + corner));
        }
        return made;
    }();
    return std::span(all).first(std::min(quads, k_mostQuads) * 6);
}

// Where the two do not meet, the size becomes 0 instead of negative: 0 to 100 against 150 to 200
// gives x 150 and min(100, 200) - 150 = -50, so width 0. Visit relies on that to leave out a
// branch.
PixelRect Overlap(const PixelRect& a, const PixelRect& b) {
    const int x = std::max(a.x, b.x), y = std::max(a.y, b.y);
    return {x, y, std::max(0, std::min(a.x + a.width, b.x + b.width) - x),
            std::max(0, std::min(a.y + a.height, b.y + b.height) - y)};
}

// What an element takes over from those above it.
struct Surroundings {
    float alpha = 1;
    std::optional<PixelRect> scissor;
    int maskDepth = 0;

    void Enter(const ElementParts& parts) {
        // Alphas multiply on the way down, 0.5 under 0.5 giving 0.25; a group that ignores its
        // parents starts again from its own 0.5.
        if (parts.group) alpha = parts.group->Alpha() * (parts.group->m_ignoreParentGroups ? 1 : alpha);
    }
    void Cut(const RectMask* mask, const Camera* camera) {
        if (!mask) return;
        const Rect pixels = RectOf(mask->GetObject()).ScreenRect(camera);
        const Vec2 min = pixels.Min(), max = pixels.Max();
        const int left = static_cast<int>(std::lround(min.x)), bottom = static_cast<int>(std::lround(min.y));
        // The edges are rounded and the size is taken from them, so two masks that touch share the
        // same pixel edge: 10.4 to 20.6 becomes 10 to 21, width 11.
        const PixelRect cut{left, bottom, static_cast<int>(std::lround(max.x)) - left,
                            static_cast<int>(std::lround(max.y)) - bottom};
        scissor = scissor ? Overlap(*scissor, cut) : cut;
    }
};

class CanvasDrawing {
public:
    CanvasDrawing(Pen& pen, const Canvas& canvas, const Camera* camera, std::vector<PenVertex>& vertices)
        : m_pen(pen), m_canvas(canvas), m_camera(camera), m_vertices(vertices) {}

    void Draw() {
        Surroundings around;
        EnterParents(m_canvas.GetObject().Parent(), around);
        Visit(m_canvas.GetObject(), around);
    }

private:
    void EnterParents(const Object* object, Surroundings& around) {
        if (!object) return;
        // The topmost parent comes first, since a group that ignores its parents must overrule
        // what was gathered above it.
        EnterParents(object->Parent(), around);
        const ElementParts parts = ElementParts::Of(*object);
        around.Enter(parts);
        around.Cut(parts.rectMask, m_camera);
    }

    // The surroundings are passed by value, so what a child changes in them does not reach its
    // siblings.
    void Visit(const Object& object, Surroundings around) {
        if (!object.IsActive()) return;
        const ElementParts parts = ElementParts::Of(object);
        if (parts.canvas && parts.canvas != &m_canvas) return;  // a sheet of its own
        around.Enter(parts);
        if (around.alpha <= 0 || (around.scissor && around.scissor->width * around.scissor->height == 0)) return;

        UIGraphic* shape = parts.graphic;
        const StencilMask* stencil = parts.stencilMask;
        if (shape && (!stencil || stencil->m_showGraphic)) DrawGraphic(*shape, around);
        if (object.Children().empty()) return;
        // Cut after the element's own picture is drawn: a RectMask clips the children, not the
        // graphic on the same object.
        around.Cut(parts.rectMask, m_camera);
        const PenStyle mask = StyleOf(shape, around);
        // The shape is taken with alpha 1, so a graphic that is fading still masks in full.
        const bool isMasked = stencil && shape && Transform(*shape, 1);
        if (isMasked) {
            m_pen.OpenMask(m_vertices, QuadIndices(m_vertices.size() / 4), mask);
            ++around.maskDepth;
        }
        for (const Object* child : object.Children()) Visit(*child, around);
        // The children have overwritten m_vertices, so the shape is made again. It closes at the
        // depth they were drawn at: opened at 0, closed at 1.
        if (isMasked && Transform(*shape, 1)) {
            PenStyle raised = mask;
            raised.maskDepth = around.maskDepth;
            m_pen.CloseMask(m_vertices, QuadIndices(m_vertices.size() / 4), raised);
        }
    }

    static PenStyle StyleOf(const UIGraphic* graphic, const Surroundings& around) {
        PenStyle style;
        style.scissor = around.scissor;
        style.maskDepth = around.maskDepth;
        if (!graphic) return style;
        style.texture = graphic->GetTexture().get();
        style.material = graphic->SharedMaterial().get();
        return style;
    }

    void DrawGraphic(UIGraphic& graphic, const Surroundings& around) {
        if (!Transform(graphic, around.alpha * graphic.Fade())) return;
        m_pen.Triangles(m_vertices, QuadIndices(m_vertices.size() / 4), StyleOf(&graphic, around));
    }

    // Into m_vertices, on the screen; false when there is nothing to see.
    bool Transform(UIGraphic& graphic, float alpha) {
        m_vertices.clear();
        const UIMesh& mesh = graphic.GetMesh();
        if (alpha <= 0 || mesh.vertices.empty()) return false;
        const Mat4& toWorld = graphic.GetObject().ToWorld();
        for (const UIVertex& vertex : mesh.vertices) {
            const Vec3 at(toWorld * Vec4(vertex.position, 0, 1));
            Colour colour = vertex.colour;
            colour.a *= alpha;
            m_vertices.push_back({{at.x, at.y, m_camera ? at.z : 0}, vertex.uv, ToColour32(colour), vertex.uv2});
        }
        if (!m_camera && graphic.IsPixelExact()) {
            // Whole quads are moved by what rounds their first corner, which keeps their size: a
            // corner at 10.4 shifts all four by -0.4, and one at 18.4 lands on 18.
            for (size_t i = 0; i + 3 < m_vertices.size(); i += 4) {
                const Vec3 corner = m_vertices[i].position;
                const Vec3 shift(std::round(corner.x) - corner.x, std::round(corner.y) - corner.y, 0);
                for (size_t n = 0; n < 4; ++n) m_vertices[i + n].position += shift;
            }
        }
        return true;
    }

    Pen& m_pen;
    const Canvas& m_canvas;
    const Camera* m_camera;  // null: positions are pixels
    std::vector<PenVertex>& m_vertices;
};

}  // namespace

void UISystem::DrawOverlay(Pen& pen) {
    static std::vector<PenVertex> vertices;
    Sort();
    for (const Canvas* canvas : m_canvases) {
        if (!canvas->IsShown()) continue;
        const Camera* camera = canvas->GetCamera();
        if (canvas->GetMode() == Canvas::Mode::World && !camera) continue;
        // With a camera the vertices stay in world units and the view places them; without one
        // they are pixels already.
        pen.SetView(camera ? std::optional(camera->Projection() * camera->ToCamera()) : std::nullopt);
        CanvasDrawing(pen, *canvas, camera, vertices).Draw();
    }
    pen.SetView(std::nullopt);
}
