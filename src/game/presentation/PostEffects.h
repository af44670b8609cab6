#pragma once

#include <memory>

#include "engine/render/Camera.h"

class Material;
class Shader;

// Base of image effects: components on a camera's object that draw through a shader.
class PostEffectsBaseVorla : public Component {
public:
    // The material made before, or a new one. None, and the effect is off, without a shader that works here.
    std::shared_ptr<Material> CheckShaderAndCreateMaterial(const std::shared_ptr<Shader>& shader,
                                                           const std::shared_ptr<Material>& material);

protected:
    // The passes that show what other effects work with.
    bool DrawPass(const Texture& from, Texture* to, int pass);

private:
    std::shared_ptr<Material> m_material;
};

// Shows a picture that is drawn elsewhere, over all that its camera drew.
class FinalBlitToScreen : public PostEffectsBaseVorla, public CameraHooks {
public:
    std::shared_ptr<Texture> m_rt;
    void OnPostRender() override;
};

// Show the alpha that the blur goes by, and the depth that soft particles read.
class DebugMainRenderBuffer : public PostEffectsBaseVorla, public CameraHooks {
public:
    bool m_bDebugDepth = false;
    FIELDS_AFTER(Component, m_bDebugDepth)
    bool HasEffect() const override { return m_bDebugDepth; }
    bool OnEffect(const Texture& from, Texture* to) override { return DrawPass(from, to, 8); }
};
class DebugSoftParticleDepth : public PostEffectsBaseVorla, public CameraHooks {
public:
    bool m_bDebugDepth = false;
    FIELDS_AFTER(Component, m_bDebugDepth)
    bool HasEffect() const override { return m_bDebugDepth; }
    bool OnEffect(const Texture& from, Texture* to) override { return DrawPass(from, to, 11); }
};
