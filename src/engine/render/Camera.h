#pragma once

#include <memory>
#include <optional>
#include <string_view>
#include <vector>

#include "engine/base/Maths.h"
#include "engine/render/Texture.h"
#include "engine/scene/Component.h"
#include "engine/scene/Layers.h"

class Material;
class Shader;

ENUM(CameraClear, Sky, Colour, Depth, None)

// Components on a camera's object take part in its drawing by implementing this.
struct CameraHooks {
    virtual ~CameraHooks() = default;
    virtual void OnPreCull() {}  // before anything is chosen; may draw into the camera's target
    virtual void OnPostRender() {}
    // Image effect: draws `from` into `to` and returns true; false when it has nothing to do.
    virtual bool HasEffect() const { return false; }
    virtual bool OnEffect(const Texture& /*from*/, Texture* /*to, null: the camera's target*/) { return false; }
};

// Looks along its object's forward axis. All of its maths works without a window.
// Screen and viewport points have their origin bottom left; z is the distance in front.
class Camera : public Component {
public:
    float m_depth = 0;  // lower ones draw first
    LayerSet m_layers;
    CameraClear m_clear = CameraClear::Sky;
    Colour m_background{0, 0, 0, 0};
    bool m_isOrthographic = false;
    float m_fieldOfView = 60;      // vertical, degrees
    float m_orthographicSize = 5;  // half the height, metres
    float m_near = 0.3f, m_far = 1000;
    float m_aspect = 0;                 // width / height; 0: that of the picture
    Vec4 m_viewport{0, 0, 1, 1};        // x, y, width, height as parts of the target
    std::shared_ptr<Texture> m_target;  // null: the screen
    std::shared_ptr<Material> m_sky;    // null: that of the world
    bool m_isResting = false;           // its target keeps what it shows

    int PixelWidth() const;
    int PixelHeight() const;
    float Aspect() const;

    Mat4 ToCamera() const;  // world to camera; the camera looks along -z
    Mat4 Projection() const;
    void SetToCamera(const Mat4& matrix) { m_toCamera = matrix; }  // until reset
    void SetProjection(const Mat4& matrix) { m_projection = matrix; }
    void ResetProjection() { m_projection.reset(); }

    Vec3 WorldToScreen(Vec3 world) const;
    Vec3 WorldToViewport(Vec3 world) const;
    Vec3 ScreenToWorld(Vec3 screen) const;
    bool Sees(Vec3 world) const;                  // strictly inside the picture and in front
    Vec3 Velocity() const { return m_velocity; }  // m/s over the last frame

    void CopySettings(const Camera& other);  // everything above; the pose too

    // Draws now, whether enabled or not, and also where frames aren't drawn; into m_target, or the screen.
    void Render();
    // With another shader's fragment stage, for scene shaders whose RenderType it
    // knows. Vertex stages stay, so whatever bends there bends here too.
    void RenderReplaced(const std::shared_ptr<Shader>& shader);

    static Camera* Main();                     // the first running one tagged "MainCamera", else none
    static const std::vector<Camera*>& All();  // running ones, by depth

    static constexpr int k_lateOrder = 1000000;  // after whatever moves it
    void OnEnable() override;
    void OnLateFrame() override;
    void OnDisable() override;

    FIELDS_AFTER(Component, m_depth, m_layers, m_clear, m_background, m_isOrthographic, m_fieldOfView,
                 m_orthographicSize, m_near, m_far, m_aspect, m_viewport)

private:
    friend class Graphics;
    std::optional<Mat4> m_toCamera, m_projection;
    Vec3 m_velocity{0}, m_lastPosition{0};
};
