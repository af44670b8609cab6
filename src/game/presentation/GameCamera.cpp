/*
 * Ties a race's camera to the rest of the game and shapes what cameras show. GameCamera gathers
 * its parts on waking and registers with Game, so that screens can stop and resume drawing through
 * it. The lens code changes a Camera's field of view or projection, while LookAtCamera turns its
 * object late in the frame.
 */
#include "game/presentation/GameCamera.h"

#include <glm/ext/matrix_clip_space.hpp>

#include "engine/render/Camera.h"
#include "engine/scene/World.h"
#include "game/presentation/BlurVorla.h"
#include "game/presentation/RenderSoftParticleDepth.h"
#include "game/presentation/TouchLook.h"
#include "game/shell/Game.h"

COMPONENT(GameCamera)
COMPONENT(CameraHorizontalFOV)
COMPONENT(LookAtCamera)

// --- GameCamera

void GameCamera::OnWake() {
    m_camera = Find<Camera>();
    m_softParticles = Find<RenderSoftParticleDepth>();
    m_blurVorla = Find<BlurVorla>();
    m_touchLook = Find<TouchLook>();
    if (Game::Exists()) Game::SetGameCamera(this);
}

void GameCamera::SetIsDrawing(bool isDrawing) {
    if (m_camera) m_camera->SetEnabled(isDrawing);
    if (m_softParticles) m_softParticles->m_render = isDrawing;
    if (m_blurVorla) m_blurVorla->m_render = isDrawing;
}

bool GameCamera::IsSeenByCamera(Vec3 position) const { return m_camera && m_camera->Sees(position); }

// --- Lenses

float CameraHorizontalFOV::GetScreenRatio(const Camera& camera) {
    return static_cast<float>(camera.PixelHeight()) / static_cast<float>(camera.PixelWidth());
}

void CameraHorizontalFOV::OnFrame() {
    // Set anew in each frame, so a change of screen shape is followed: 35 degrees at 1920 by 1080
    // give 35 * 0.5625, about 19.7.
    if (Camera* camera = Find<Camera>()) camera->m_fieldOfView = m_horizontalFOV * GetScreenRatio(*camera);
}

void OffsetVanishingPoint::SetVanishingPoint(Camera& camera, Vec2 offset) {
    const Mat4 projection = camera.Projection();
    // The size is read back from the projection's scale, which a shift leaves alone, so repeated
    // calls don't add up. An offset.x of 0.1 puts left at -0.6 and right at 0.4 of the width.
    const float width = 2 * camera.m_near / projection[0][0], height = 2 * camera.m_near / projection[1][1];
    const float left = -(0.5f + offset.x) * width, bottom = -(0.5f + offset.y) * height;
    camera.SetProjection(
        PerspectiveOffCenter(left, left + width, bottom, bottom + height, camera.m_near, camera.m_far));
}

Mat4 OffsetVanishingPoint::PerspectiveOffCenter(float left, float right, float bottom, float top, float near,
                                                float far) {
    return glm::frustum(left, right, bottom, top, near, far);
}

// --- LookAtCamera

bool LookAtCamera::GetMainCamera() {
    // Looked up again only once the camera is gone; until another is found, the object kept from
    // it still serves.
    if (!m_mainCamera) {
        if (Camera* main = Camera::Main()) {
            m_mainCamera = main;
            m_mainCameraObject = &main->GetObject();
        }
    }
    return static_cast<bool>(m_mainCameraObject);
}

void LookAtCamera::OnLateFrame() {
    if (!GetMainCamera()) return;
    if (m_alignToScreen)
        GetObject().SetRotation(m_mainCameraObject->Rotation());
    else
        GetObject().LookAt(m_mainCameraObject->Position());
}
