#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "engine/base/Rect.h"
#include "engine/render/Material.h"
#include "engine/ui/UIComponent.h"

class Texture;

struct UIVertex {
    Vec2 position{0};  // in the element's own space
    Vec2 uv{0};
    Vec2 uv2{0};    // for materials that read a second set
    Colour colour;  // may exceed 1; cut off only when drawn
};

// What one element draws: quads of four corners each, from the lower left
// clockwise.
struct UIMesh {
    std::vector<UIVertex> vertices;

    void AddQuad(Rect at, Rect uv, Colour colour);
    size_t QuadCount() const { return vertices.size() / 4; }
    void KeepQuads(const std::function<bool(size_t index)>& isKept);
};

// Changes what the graphic on its object has built.
struct MeshModifier {
    virtual ~MeshModifier() = default;
    virtual void ModifyMesh(UIMesh& mesh) = 0;
};

// Something that is seen on a canvas, or that only takes hits there. One an object.
class UIGraphic : public UIComponent {
public:
    Colour GetColour() const { return m_color; }
    void SetColour(Colour colour);
    float Alpha() const { return m_color.a; }
    void SetAlpha(float alpha);
    // To that alpha within so many seconds of real time; multiplies the colour's own.
    void FadeTo(float alpha, float seconds);
    float Fade() const;

    const std::shared_ptr<Material>& SharedMaterial() const { return m_material; }  // null: the usual one
    void SetSharedMaterial(std::shared_ptr<Material> material);
    Material* GetMaterial();  // this element's own copy, made on first use; null when it has the usual one

    void MarkDirty() { m_isDirty = true; }  // the mesh is built anew before it is drawn
    virtual const UIMesh& GetMesh();        // built now if need be, with its modifiers
    virtual std::shared_ptr<Texture> GetTexture() const { return nullptr; }  // null: plain colour

    // What it would like to have, for layouts; 0 where it doesn't care.
    virtual Vec2 PreferredSize() const { return Vec2(0); }
    // Whether its quads fit the screen's pixels and should lie right on them: letters, or they blur.
    virtual bool IsPixelExact() const { return false; }

    void OnEnable() override { PreparePicture(); }
    void OnSizeChanged() override { MarkDirty(); }

    FIELDS_AFTER(UIComponent, m_color, m_raycastTarget, m_material)

    bool m_raycastTarget = true;  // takes hits with its whole rectangle

protected:
    void JoinParts(ElementParts& parts) override {
        if (IsRunning() && !parts.graphic) parts.graphic = this;
    }
    virtual void BuildMesh(UIMesh& mesh) = 0;
    void PreparePicture() const;  // since it will soon be drawn

private:
    Colour m_color;
    std::shared_ptr<Material> m_material;
    bool m_isMaterialOwn = false;
    UIMesh m_mesh;
    bool m_isDirty = true;
    struct {
        float from = 1, to = 1;
        double start = 0, seconds = 0;
    } m_fade;
};
