/*
 * Draws the depth of chosen layers, seen from the main camera's place, into a texture that shaders
 * read as a global. OnEnable makes the texture, or switches the component off where level,
 * platform, format or shader rule it out. OnLateFrame keeps a camera of its own in line with the
 * main one and draws with the replacement shader.
 */
#include "game/presentation/RenderSoftParticleDepth.h"

#include "engine/device/HostInfo.h"
#include "engine/render/Camera.h"
#include "engine/render/Gfx.h"
#include "engine/render/Material.h"
#include "engine/render/Shader.h"
#include "engine/scene/World.h"

COMPONENT(RenderSoftParticleDepth)

namespace {
void SetSoftKeywords(bool isUsed, bool isDebugged) {
    Globals::SetKeyword("USING_SOFT_PARTICLES", isUsed);
    Globals::SetKeyword("NO_SOFT_PARTICLES", !isUsed);
    Globals::SetKeyword("DEBUG_SOFT_PARTICLES", isDebugged);
    Globals::SetKeyword("NO_DEBUG_SOFT_PARTICLES", !isDebugged);
}
}  // namespace

void RenderSoftParticleDepth::OnEnable() {
    const bool isWanted = Gfx::QualityLevel() != 0 && !TheHost().isAndroid && Gfx::Supports(TextureFormat::R16F);
    // An unwanted effect leaves by the same way as a missing shader.
    m_depthShader = isWanted ? Shader::Find("Hidden/SoftParticleDepthTextureReplacement") : nullptr;
    if (!m_depthShader || !m_depthShader->IsSupported()) {
        SetEnabled(false);
        return;
    }
    // Half the width and half the height, so a quarter of the pixels.
    const int part = m_lowResolution ? 2 : 1;
    if (!m_renderTexture) {
        m_renderTexture = Gfx::Target(Gfx::ScreenWidth() / part, Gfx::ScreenHeight() / part, TextureFormat::R16F, 16);
    }
    SetSoftKeywords(true, m_debugSoftness);
}

void RenderSoftParticleDepth::OnDisable() {
    // The texture also marks that OnEnable went through.
    if (!m_renderTexture) return;  // it never began
    if (m_depthCamera) DestroyNow(&m_depthCamera->GetObject());
    SetSoftKeywords(false, false);
    m_renderTexture.reset();
}

void RenderSoftParticleDepth::CreateCamera(const Camera& main) {
    m_depthCamera = &Object::Create("SoftParticleDepthCamera").AddDisabled<Camera>();
    // First, as the lines below replace some of what it copies.
    m_depthCamera->CopySettings(main);
    m_depthCamera->m_far = m_softParticleFarClip;
    m_depthCamera->m_clear = CameraClear::Colour;
    m_depthCamera->m_background = {1, 1, 1, 1};
    m_depthCamera->m_target = m_renderTexture;
    m_depthCamera->m_layers = m_layerMask;
    m_depthCamera->m_depth = -3;
}

void RenderSoftParticleDepth::OnLateFrame() {
    if (!m_renderTexture) return;
    if (!m_currentCamera) m_currentCamera = Camera::Main();
    // Repeated each frame, so that a change of m_debugSoftness shows at once.
    SetSoftKeywords(true, m_debugSoftness);
    if (m_currentCamera) {
        if (!m_depthCamera) CreateCamera(*m_currentCamera);
        const Object& eye = m_currentCamera->GetObject();
        m_depthCamera->GetObject().SetPose(eye.Position(), eye.Rotation());
        // CopySettings ran only once, so a zoom has to be followed here.
        m_depthCamera->m_fieldOfView = m_currentCamera->m_fieldOfView;
    }
    if (!m_depthCamera) return;

    Globals::Set("_CameraDepthRange", m_depthCamera->m_far - m_depthCamera->m_near);  // the shader divides by it
    if (m_render) m_depthCamera->RenderReplaced(m_depthShader);
    // With m_render off, the last picture drawn stays in use.
    Globals::Set("_CameraDepthTexture", m_renderTexture);
}
