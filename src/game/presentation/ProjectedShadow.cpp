/*
 * Draws the shadow casters along the light's direction into one square texture and hands it to the
 * shaders as globals. OnEnable makes the texture; OnLateFrame then sets the light, places the
 * camera, draws and publishes, in that order, so that the published matrix is the one the picture
 * was drawn with. On a graphics card a replacement shader draws; otherwise filled outlines become
 * the texture's alpha. OnDisable takes all of it back.
 */
#include "game/presentation/ProjectedShadow.h"

#include <array>

#include "engine/render/Camera.h"
#include "engine/render/Gfx.h"
#include "engine/render/Graphics.h"
#include "engine/render/Light.h"
#include "engine/render/Material.h"
#include "engine/render/Shader.h"
#include "engine/scene/World.h"
#include "game/shell/Game.h"

COMPONENT(ProjectedShadow)

namespace {
// The two keywords are kept opposite, so one of them is on whichever way this is called.
void SetShadowKeywords(bool isUsed) {
    Globals::SetKeyword("USING_PROJECTED_SHADOW", isUsed);
    Globals::SetKeyword("NO_PROJECTED_SHADOW", !isUsed);
}
}  // namespace

void ProjectedShadow::OnWake() {
    if (!Game::Exists()) return;
    if (Game::ProjectedShadow())
        SetEnabled(false);
    else
        Game::SetProjectedShadow(this);
}

int ProjectedShadow::TextureSize() const {
    switch (Gfx::QualityLevel()) {
        case 2: return 2048;
        case 1: return 1024;
        case 0: return 512;
        // Each further resolution doubles the side: High gives 256 << 2 = 1024.
        default: return 256 << static_cast<int>(m_fshadowResolution);
    }
}

void ProjectedShadow::OnEnable() {
    m_shadowShader = Shader::Find("Hidden/ProjectedShadowTextureReplacement");
    const bool isOnCard = !Gfx::IsSoftware();
    // Drawing in software needs the shader to exist, but not to be supported.
    if (!Gfx::Supports(TextureFormat::RGBA8) || !m_shadowShader || (isOnCard && !m_shadowShader->IsSupported())) {
        SetEnabled(false);
        return;
    }
    const int side = TextureSize();
    if (!m_renderTexture && isOnCard) m_renderTexture = Gfx::Target(side, side, TextureFormat::RGBA8, 16);
    // Also reached when the card gave no target. Draw tells the two kinds apart by IsTarget.
    if (!m_renderTexture) {
        m_renderTexture = std::make_shared<Texture>(side, side, Colour32{}, TextureFormat::A8);
        m_renderTexture->SetFilter(TextureFilter::Bilinear);
        m_renderTexture->SetWrap(TextureWrap::Clamp);
    }
    m_thisLight = Find<class Light>();
    SetShadowKeywords(true);
    // Catches up on a picture that OnLateFrame had to put off, just before the main camera needs
    // it.
    m_preRender = GetWorld().Service<Graphics>().OnPreRender([this](Camera& camera) {
        if (m_isOwed && &camera == Camera::Main()) OnLateFrame();
    });
}

void ProjectedShadow::OnDisable() {
    if (!m_renderTexture) return;  // it never began
    GetWorld().Service<Graphics>().RemovePreRender(m_preRender);
    if (m_shadowCamera) DestroyNow(&m_shadowCamera->GetObject());
    SetShadowKeywords(false);
    m_renderTexture.reset();
}

void ProjectedShadow::OnQualityLevelChanged(int) {
    // The size is chosen only in OnEnable, so the texture and its camera are dropped and made
    // afresh.
    SetEnabled(false);
    SetEnabled(true);
}

void ProjectedShadow::RenderOnce(bool usePosition, const Colour& lightColour, float intensity, Vec3 rotation,
                                 float size, Vec3 position) {
    // A second request before the next picture replaces the first.
    m_renderOnce = Once{{lightColour, intensity, rotation}, size, usePosition, position};
}

// --- Each frame

void ProjectedShadow::OnLateFrame() {
    if (!m_renderTexture) return;
    if (!m_shadowCamera) CreateCamera();
    if (!m_render && !m_renderOnce) return;
    m_isOwed = !GetWorld().Service<Graphics>().m_isOn;
    // Leaves before m_renderOnce is used up, so the request survives until a picture is really
    // drawn.
    if (m_isOwed) return;

    // Undo the last one-off light before saving again. Otherwise, with requests in two frames
    // running, the first one's light would be saved as the stage's own.
    if (m_savedLight) {
        SetLight(*m_savedLight);
        m_shadowCamera->m_orthographicSize = m_fShadowSize;
        m_savedLight.reset();
    }
    if (m_renderOnce) {
        if (m_thisLight) m_savedLight = {m_thisLight->m_colour, m_thisLight->m_intensity, GetObject().Angles()};
        SetLight(m_renderOnce->light);
        m_shadowCamera->m_orthographicSize = m_renderOnce->size;
    }
    PositionCamera();
    // Only now, as PositionCamera still reads the requested position.
    m_renderOnce.reset();
    Draw();
    Publish();
}

void ProjectedShadow::Draw() {
    if (m_renderTexture->IsTarget()) return m_shadowCamera->RenderReplaced(m_shadowShader);
    static constexpr std::array k_shades{Graphics::Shade{"Opaque", 0},
                                         Graphics::Shade{"Ghost", 140}};  // as that shader's
    GetWorld().Service<Graphics>().FillOutlines(*m_shadowCamera, k_shades, m_renderTexture->Width(), m_outlines);
    m_renderTexture->SetAlpha(m_outlines);
}

void ProjectedShadow::SetLight(const LightValues& values) {
    if (!m_thisLight) return;
    m_thisLight->m_colour = values.colour;
    m_thisLight->m_intensity = values.intensity;
    GetObject().SetAngles(values.rotation);
}

void ProjectedShadow::CreateCamera() {
    Object& object = Object::Create("ProjectedShadowCamera");
    m_shadowCamera = &object.AddDisabled<Camera>();  // draws only when asked
    Camera& camera = *m_shadowCamera;
    camera.m_isOrthographic = true;
    camera.m_orthographicSize = m_fShadowSize;
    camera.m_aspect = 1;
    camera.m_near = 1;
    camera.m_far = 100;
    camera.m_clear = CameraClear::Colour;
    camera.m_background = {1, 1, 1, 1};
    if (m_renderTexture->IsTarget()) camera.m_target = m_renderTexture;
    camera.m_layers = m_layerMask;
    camera.m_depth = -2;
}

void ProjectedShadow::PositionCamera() {
    Object& object = m_shadowCamera->GetObject();
    if (m_lockRotation)
        object.SetAngles(m_lockedRotation);
    else
        object.SetRotation(GetObject().Rotation());

    if (!m_mainCamera) m_mainCamera = Camera::Main();
    // Without a main camera only the rotation has been brought up to date.
    if (!m_mainCamera) return;
    const Object& eye = m_mainCamera->GetObject();
    Vec3 centre = eye.Position() + eye.Forward() * m_fShadowFocusDistance;
    if (m_bLockX) centre.x = m_vLockValues.x;
    if (m_bLockY) centre.y = m_vLockValues.y;
    if (m_bLockZ) centre.z = m_vLockValues.z;
    // Comes after the locks, so a requested position overrides them.
    if (m_renderOnce && m_renderOnce->usesPosition) centre = m_renderOnce->position;
    // Back off by half the far distance, 50 m, so that the centre lies midway in the depth range
    // and casters on both sides of it are caught.
    object.SetPosition(centre - object.Forward() * (m_shadowCamera->m_far / 2));
}

void ProjectedShadow::Publish() const {
    static const Name k_texture("_ProjectedShadowTexture"), k_toCamera("_World2ProjectedShadowCamera"),
        k_size("_ProjectedShadowOrthographicSize"), k_strength("_ProjectedShadowStrength"),
        k_colour("_ProjectedShadowColour");
    Globals::Set(k_texture, m_renderTexture);
    Globals::Set(k_toCamera, m_shadowCamera->ToCamera());
    // Handed over as a reciprocal, 1 / 20 = 0.05 for the default size, so the size must not be 0.
    Globals::Set(k_size, 1 / m_shadowCamera->m_orthographicSize);
    if (m_thisLight) Globals::Set(k_strength, 0.0f);  // 0 is full shadow
    Globals::Set(k_colour, Vec4(1));
}
