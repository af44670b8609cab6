/*
 * Draws the scene a second time from an eye mirrored in a plane and publishes the picture as a
 * global texture. Before a camera draws, the shared list picks one enabled component, which goes
 * on only for the main camera in perspective. The mirrored camera's near plane is laid into the
 * water's plane, so that things beneath don't block the view. That camera is made at first use and
 * destroyed on disabling.
 */
#include "game/presentation/RealtimeReflection.h"

#include <algorithm>
#include <cmath>
#include <glm/geometric.hpp>
#include <glm/gtc/matrix_access.hpp>
#include <glm/matrix.hpp>
#include <vector>

#include "engine/render/Camera.h"
#include "engine/render/Gfx.h"
#include "engine/render/Graphics.h"
#include "engine/render/Material.h"
#include "engine/scene/World.h"

COMPONENT(RealtimeReflection)

namespace {

// All that are enabled share one place in the drawing of a frame.
class Mirrors {
public:
    explicit Mirrors(World& world) {
        world.Service<Graphics>().OnPreRender([this](Camera& camera) {
            // The test for an empty list matters: Nearest dereferences what it finds.
            if (!m_enabled.empty()) Nearest(camera).RenderRealtimeReflection(camera);
        });
    }
    std::vector<RealtimeReflection*> m_enabled;

private:
    RealtimeReflection& Nearest(const Camera& camera) const {
        const float eye = camera.GetObject().Position().x;
        // Distance counts along x only; of two equally near, the one enabled first wins.
        return **std::ranges::min_element(m_enabled, {}, [eye](const RealtimeReflection* water) {
            return std::abs(water->GetObject().Position().x - eye);
        });
    }
};

}  // namespace

void RealtimeReflection::OnWake() {
    if (Gfx::QualityLevel() <= 0) SetEnabled(false);
}

void RealtimeReflection::OnEnable() { GetWorld().Service<Mirrors>().m_enabled.push_back(this); }

void RealtimeReflection::OnDisable() {
    // Once off the list, the hook can't call it any more.
    std::erase(GetWorld().Service<Mirrors>().m_enabled, this);
    if (m_reflectionCamera) Destroy(&m_reflectionCamera->GetObject());
    m_reflectionCamera = nullptr;
}

void RealtimeReflection::CreateReflectionCamera() {
    m_reflectionCamera = &Object::Create("RealtimeReflectionCamera").AddDisabled<Camera>();
    m_reflectionCamera->m_clear = CameraClear::Colour;
    m_reflectionCamera->m_layers = m_reflectionMask;
}

void RealtimeReflection::RenderRealtimeReflection(const Camera& camera) {
    if (&camera != Camera::Main() || camera.m_isOrthographic) return;
    if (!m_reflectionCamera) CreateReflectionCamera();
    Camera& mirrored = *m_reflectionCamera;

    // OnWake turns it off at level 0, but the level may drop later; then half the size is used.
    // Otherwise 1920 x 1080 becomes 1440 x 810.
    const float scale = Gfx::QualityLevel() <= 0 ? 0.5f : 0.75f;
    const auto scaled = [&](int pixels) { return static_cast<int>(scale * static_cast<float>(pixels)); };
    mirrored.m_target = Gfx::Temp(scaled(Gfx::ScreenWidth()), scaled(Gfx::ScreenHeight()), TextureFormat::RGBA8, 24);
    mirrored.m_background = m_clearColor;
    mirrored.m_near = camera.m_near;
    mirrored.m_far = camera.m_far;

    const Vec3 position = GetObject().Position() + Vec3(0, m_offsetY, 0), normal = GetObject().Up();
    const Mat4 reflection = CalculateReflectionMatrix(Vec4(normal, -glm::dot(normal, position)));
    const Object& eye = camera.GetObject();
    const Vec3 angles = eye.Angles();
    mirrored.GetObject().SetPosition(Vec3(reflection * Vec4(eye.Position(), 1)));
    mirrored.GetObject().SetAngles({-angles.x, angles.y, angles.z});
    // A position and a rotation can't express a mirror image, so the matrix is given outright.
    mirrored.SetToCamera(camera.ToCamera() * reflection);
    // Must follow SetToCamera, as CameraSpacePlane reads that matrix back.
    mirrored.SetProjection(CalculateObliqueMatrix(camera.Projection(), CameraSpacePlane(mirrored, position, normal)));

    // A mirror turns every triangle's front to its back.
    bool& areFacesInverted = GetWorld().Service<Graphics>().m_areFacesInverted;
    const bool wereInverted = areFacesInverted;
    areFacesInverted = true;
    mirrored.Render();
    areFacesInverted = wereInverted;

    Globals::Set(m_reflectionTextureProperty, mirrored.m_target);
    Gfx::Release(mirrored.m_target);  // keeps its picture until the frame's end
}

// Moves a point by twice its distance from the plane, against the normal. For water at height 3
// the plane is (0, 1, 0, -3) and y becomes 6 - y: an eye at 5 goes to 1. The normal must have
// length 1.
Mat4 RealtimeReflection::CalculateReflectionMatrix(Vec4 plane) {
    const Vec3 n(plane);
    Mat4 matrix(1);
    for (int column = 0; column < 4; ++column) {
        const float part = column < 3 ? n[column] : plane.w;
        matrix[column] -= Vec4(2 * part * n, 0);
    }
    return matrix;
}

Vec4 RealtimeReflection::CameraSpacePlane(const Camera& camera, Vec3 position, Vec3 normal) const {
    const Mat4 toCamera = camera.ToCamera();
    const Vec3 point(toCamera * Vec4(position + normal * m_clipPlaneOffset, 1));
    // With 0 as the fourth part the normal is turned but not moved.
    const Vec3 direction(toCamera * Vec4(normal, 0));
    const float length = glm::length(direction);
    const Vec3 turned = length < 0.00001f ? Vec3(0) : direction / length;
    return {turned, -glm::dot(turned, point)};
}

// Turns the near plane into the given one, so that nothing behind it is drawn.
Mat4 RealtimeReflection::CalculateObliqueMatrix(const Mat4& projection, Vec4 clipPlane) {
    // The far corner of the view on the side the plane faces. Scaling the plane to give 2 there
    // makes the new depth 2 - 1 = 1, so this corner stays on the far plane. A point on the clip
    // plane gets 0 - w = -w, which is the near plane.
    const Vec4 corner = glm::inverse(projection) * Vec4(glm::sign(clipPlane.x), glm::sign(clipPlane.y), 1, 1);
    const Vec4 scaled = clipPlane * (2 / glm::dot(clipPlane, corner));
    return glm::row(projection, 2, scaled - glm::row(projection, 3));
}
