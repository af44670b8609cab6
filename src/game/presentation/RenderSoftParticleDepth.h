#pragma once

#include <memory>

#include "engine/scene/Component.h"
#include "engine/scene/Layers.h"

class Camera;
class Shader;
class Texture;

// Draws how far away things are, so that smoke fades where it would cut into
// them. For the race's camera, which does without so far.
class RenderSoftParticleDepth : public Component {
public:
    LayerSet m_layerMask{0};
    float m_softParticleFarClip = 30;  // metres
    bool m_lowResolution = false;
    bool m_debugSoftness = false;
    bool m_render = true;
    FIELDS_AFTER(Component, m_layerMask, m_softParticleFarClip, m_lowResolution, m_debugSoftness, m_render)

    static constexpr int k_lateOrder = 3000;  // after the race's camera
    void OnEnable() override;
    void OnLateFrame() override;
    void OnDisable() override;

private:
    void CreateCamera(const Camera& main);

    std::shared_ptr<Shader> m_depthShader;
    std::shared_ptr<Texture> m_renderTexture;
    Ref<Camera> m_depthCamera, m_currentCamera;
};
