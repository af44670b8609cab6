/*
 * Lets image effects draw one picture into another through a pass of a shared shader. The material
 * is made at the first draw; where the shader doesn't work, the component switches itself off and
 * DrawPass returns false.
 */
#include "game/presentation/PostEffects.h"

#include "engine/render/Gfx.h"
#include "engine/render/Material.h"
#include "engine/render/Shader.h"

COMPONENT(FinalBlitToScreen)
COMPONENT(DebugMainRenderBuffer)
COMPONENT(DebugSoftParticleDepth)

std::shared_ptr<Material> PostEffectsBaseVorla::CheckShaderAndCreateMaterial(
    const std::shared_ptr<Shader>& shader, const std::shared_ptr<Material>& material) {
    if (!shader || !shader->IsSupported()) {
        SetEnabled(false);
        return nullptr;
    }
    // A material is reused only while it still belongs to the shader asked for.
    return material && material->GetShader() == shader ? material : std::make_shared<Material>(shader);
}

bool PostEffectsBaseVorla::DrawPass(const Texture& from, Texture* to, int pass) {
    if (!m_material) m_material = CheckShaderAndCreateMaterial(Shader::Find("Hidden/PostEffectsVorla"), nullptr);
    if (!m_material) return false;
    Gfx::Blit(from, to, m_material.get(), pass);
    return true;
}

void FinalBlitToScreen::OnPostRender() {
    if (m_rt) DrawPass(*m_rt, nullptr, 10);
}
