#pragma once

#include <memory>
#include <string>

#include "engine/base/Maths.h"
#include "engine/scene/Component.h"
#include "engine/scene/Layers.h"

class Camera;

// Mirrors the scene in the plane of its object, for water. Where several are
// enabled, the plane nearest to the camera counts.
class RealtimeReflection : public Component {
public:
    LayerSet m_reflectionMask;  // what is mirrored
    Colour m_clearColor{0, 0, 0, 0};
    float m_clipPlaneOffset = -1;  // metres; what lies below the plane by more than that is left out
    float m_offsetY = 0;
    std::string m_reflectionTextureProperty = "_RealtimeReflectionTex";
    FIELDS_AFTER(Component, m_reflectionMask, m_clearColor, m_clipPlaneOffset, m_offsetY, m_reflectionTextureProperty)

    // Just before a camera draws.
    void RenderRealtimeReflection(const Camera& camera);

    // A plane is its normal and, as w, minus its distance from the origin.
    static Mat4 CalculateReflectionMatrix(Vec4 plane);
    static Mat4 CalculateObliqueMatrix(const Mat4& projection, Vec4 clipPlane);

    void OnWake() override;
    void OnEnable() override;
    void OnDisable() override;

private:
    void CreateReflectionCamera();
    Vec4 CameraSpacePlane(const Camera& camera, Vec3 position, Vec3 normal) const;

    Ref<Camera> m_reflectionCamera;
};
