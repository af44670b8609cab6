#pragma once

#include "engine/base/Maths.h"
#include "engine/scene/Component.h"

class BlurVorla;
class Camera;
class RenderSoftParticleDepth;
class TouchLook;

// The race's camera, as the game knows it: Game::GameCamera().
class GameCamera : public Component {
public:
    Camera* GetCamera() const { return m_camera.Get(); }
    TouchLook* GetTouchLook() const { return m_touchLook.Get(); }
    void SetTouchLook(Ref<TouchLook> touchLook) { m_touchLook = touchLook; }

    // For screens that hide the race.
    void DisableCamera() { SetIsDrawing(false); }
    void EnableCamera() { SetIsDrawing(true); }
    bool IsSeenByCamera(Vec3 position) const;

    void OnWake() override;

private:
    void SetIsDrawing(bool isDrawing);

    Ref<Camera> m_camera;
    Ref<RenderSoftParticleDepth> m_softParticles;
    Ref<BlurVorla> m_blurVorla;
    Ref<TouchLook> m_touchLook;
};

// Keeps as much in view from left to right on every shape of screen.
class CameraHorizontalFOV : public Component {
public:
    float m_horizontalFOV = 35;  // degrees
    FIELDS_AFTER(Component, m_horizontalFOV)

    static float GetScreenRatio(const Camera& camera);  // height / width
    void OnFrame() override;
};

// Moves the point that everything runs towards, by parts of the picture.
struct OffsetVanishingPoint {
    static void SetVanishingPoint(Camera& camera, Vec2 offset);
    static Mat4 PerspectiveOffCenter(float left, float right, float bottom, float top, float near, float far);
};

// Turns its object to the main camera.
class LookAtCamera : public Component {
public:
    bool m_alignToScreen = false;  // or turned as the camera itself is
    FIELDS_AFTER(Component, m_alignToScreen)

    static constexpr int k_lateOrder = 2000;  // after the camera
    void OnLateFrame() override;

private:
    bool GetMainCamera();
    Ref<Camera> m_mainCamera;
    Ref<Object> m_mainCameraObject;  // outlives it
};
