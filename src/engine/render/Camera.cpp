/*
 * Turns a camera's pose, lens settings and viewport into matrices, and carries points between
 * world, viewport and pixels with them. WorldToScreen goes through WorldToViewport, and
 * ScreenToWorld undoes the same path, with z as the distance in front throughout. While enabled, a
 * camera stands in the list of the Graphics service, which does the drawing and hands the list
 * back sorted. OnLateFrame derives the velocity from the positions of two frames in a row.
 */
#include "engine/render/Camera.h"

#include <algorithm>
#include <cmath>
#include <glm/gtc/matrix_inverse.hpp>
#include <glm/gtc/matrix_transform.hpp>
#include <glm/gtc/quaternion.hpp>
#include <utility>

#include "engine/render/Gfx.h"
#include "engine/render/Graphics.h"
#include "engine/render/Shader.h"
#include "engine/scene/World.h"

COMPONENT(Camera)

int Camera::PixelWidth() const {
    const int width = m_target ? m_target->Width() : Gfx::ScreenWidth();
    // Rounds to the nearest pixel: a target 1365 wide with a viewport width of 0.5 gives 682.5 +
    // 0.5, cut to 683.
    return static_cast<int>(static_cast<float>(width) * m_viewport.z + 0.5f);
}

int Camera::PixelHeight() const {
    const int height = m_target ? m_target->Height() : Gfx::ScreenHeight();
    return static_cast<int>(static_cast<float>(height) * m_viewport.w + 0.5f);
}

float Camera::Aspect() const {
    // A picture without height counts as one pixel high, which keeps the division from being by
    // zero.
    return m_aspect > 0 ? m_aspect : static_cast<float>(PixelWidth()) / static_cast<float>(std::max(PixelHeight(), 1));
}

Mat4 Camera::ToCamera() const {
    if (m_toCamera) return *m_toCamera;
    // The inverse of the object's pose: back by its position first, then by its rotation, whose
    // conjugate is the inverse as long as the quaternion has unit length. The object's scale plays
    // no part.
    const Mat4 toLocal =
        glm::mat4_cast(glm::conjugate(GetObject().Rotation())) * glm::translate(Mat4(1), -GetObject().Position());
    // The world is left-handed and looks along +z, projections are OpenGL's and look along -z.
    return glm::scale(Mat4(1), Vec3(1, 1, -1)) * toLocal;
}

Mat4 Camera::Projection() const {
    if (m_projection) return *m_projection;
    if (m_isOrthographic) {
        // Size 5 with an aspect of 2 shows 10 metres to either side and 5 up and down.
        const float height = m_orthographicSize, width = height * Aspect();
        return glm::ortho(-width, width, -height, height, m_near, m_far);
    }
    return glm::perspective(m_fieldOfView * k_radians, Aspect(), m_near, m_far);
}

Vec3 Camera::WorldToViewport(Vec3 world) const {
    const Vec4 inCamera = ToCamera() * Vec4(world, 1);
    const Vec4 clip = Projection() * inCamera;
    // Behind the camera w is negative and the point comes out mirrored; its negative z says so.
    const float w = std::abs(clip.w) < 1e-6f ? 1e-6f : clip.w;
    // x and y go from -1..1 to 0..1; z is taken before projection, so it stays a plain distance
    // that ScreenToWorld can take back.
    return {clip.x / w * 0.5f + 0.5f, clip.y / w * 0.5f + 0.5f, -inCamera.z};
}

Vec3 Camera::WorldToScreen(Vec3 world) const {
    const Vec3 point = WorldToViewport(world);
    return {point.x * static_cast<float>(PixelWidth()), point.y * static_cast<float>(PixelHeight()), point.z};
}

Vec3 Camera::ScreenToWorld(Vec3 screen) const {
    const Mat4 projection = Projection();
    const Vec2 ndc(2 * screen.x / static_cast<float>(PixelWidth()) - 1,
                   2 * screen.y / static_cast<float>(PixelHeight()) - 1);
    // Undoing x and y alone keeps the wanted depth, whatever the near and far planes are.
    const float z = -screen.z;
    // The w that projecting this depth would give. With glm's perspective matrix it is the
    // distance, 10 for a z of -10; with its orthographic one it is 1.
    const float w = projection[2][3] * z + projection[3][3];
    const Vec3 inCamera((ndc.x * w - projection[2][0] * z - projection[3][0]) / projection[0][0],
                        (ndc.y * w - projection[2][1] * z - projection[3][1]) / projection[1][1], z);
    return Vec3(glm::inverse(ToCamera()) * Vec4(inCamera, 1));
}

bool Camera::Sees(Vec3 world) const {
    const Vec3 point = WorldToViewport(world);
    return point.x > 0 && point.x < 1 && point.y > 0 && point.y < 1 && point.z > 0;
}

void Camera::CopySettings(const Camera& other) {
    m_depth = other.m_depth;
    m_layers = other.m_layers;
    m_clear = other.m_clear;
    m_background = other.m_background;
    m_isOrthographic = other.m_isOrthographic;
    m_fieldOfView = other.m_fieldOfView;
    m_orthographicSize = other.m_orthographicSize;
    m_near = other.m_near;
    m_far = other.m_far;
    m_aspect = other.m_aspect;
    m_viewport = other.m_viewport;
    m_target = other.m_target;
    m_sky = other.m_sky;
    // Matrices set by hand come along; where the other camera has none, this one drops its own and
    // computes them again.
    m_toCamera = other.m_toCamera;
    m_projection = other.m_projection;
    GetObject().SetPose(other.GetObject().Position(), other.GetObject().Rotation());
}

void Camera::Render() {
    auto& graphics = GetWorld().Service<Graphics>();
    // The switch goes back to its former state afterwards, so one draw by hand doesn't turn
    // drawing on for later frames.
    const bool wasOn = std::exchange(graphics.m_isOn, true);
    graphics.Draw(*this, nullptr);
    graphics.m_isOn = wasOn;
}

void Camera::RenderReplaced(const std::shared_ptr<Shader>& shader) {
    if (shader) GetWorld().Service<Graphics>().Draw(*this, shader.get());
}

Camera* Camera::Main() {
    if (!World::Exists()) return nullptr;
    // The list is sorted by depth, so of several tagged cameras the one with the lowest depth
    // wins.
    for (Camera* camera : All()) {
        if (camera->GetObject().Tag() == "MainCamera") return camera;
    }
    return nullptr;
}

const std::vector<Camera*>& Camera::All() { return World::Current().Service<Graphics>().SortedCameras(); }

void Camera::OnEnable() {
    // Starting from the present position keeps a move made while disabled from showing up as
    // velocity.
    m_lastPosition = GetObject().Position();
    m_velocity = Vec3(0);
    GetWorld().Service<Graphics>().m_cameras.push_back(this);
}

void Camera::OnLateFrame() {
    const Vec3 position = GetObject().Position();
    const auto seconds = static_cast<float>(GetWorld().Time().delta);
    // A frame in which no time passes gives zero instead of a division by zero.
    m_velocity = seconds > 0 ? (position - m_lastPosition) / seconds : Vec3(0);
    m_lastPosition = position;
}

// The list holds plain pointers, so a camera has to leave it before it is destroyed.
void Camera::OnDisable() { std::erase(GetWorld().Service<Graphics>().m_cameras, this); }
