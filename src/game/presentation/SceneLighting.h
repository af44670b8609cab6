#pragma once

#include <memory>

#include "engine/render/Material.h"
#include "engine/render/Texture.h"
#include "engine/scene/Component.h"

// What the things of a stage mirror, and its sky. While the game stands still it
// keeps quiet, so that a preview of trucks can set pictures of its own.
class SceneLighting : public Component {
public:
    using Cubemap = std::shared_ptr<Texture>;
    std::shared_ptr<Material> m_skybox;
    Cubemap m_shellReflectionCubemap, m_shellLightingCubemap, m_hillReflectionCubemap, m_hillLightingCubemap,
        m_wheelReflectionCubemap, m_wheelLightingCubemap, m_undercarriageReflectionCubemap,
        m_undercarriageLightingCubemap, m_characterReflectionCubemap, m_characterLightingCubemap,
        m_fuelReflectionCubemap, m_fuelLightingCubemap, m_mascotReflectionCubemap, m_mascotLightingCubemap,
        m_backgroundReflectionCubemap, m_waterReflectionCubemap, m_waterPoolsReflectionCubemap, m_specularCubemap;
    FIELDS_AFTER(Component, m_skybox, m_shellReflectionCubemap, m_shellLightingCubemap, m_hillReflectionCubemap,
                 m_hillLightingCubemap, m_wheelReflectionCubemap, m_wheelLightingCubemap,
                 m_undercarriageReflectionCubemap, m_undercarriageLightingCubemap, m_characterReflectionCubemap,
                 m_characterLightingCubemap, m_fuelReflectionCubemap, m_fuelLightingCubemap, m_mascotReflectionCubemap,
                 m_mascotLightingCubemap, m_backgroundReflectionCubemap, m_waterReflectionCubemap,
                 m_waterPoolsReflectionCubemap, m_specularCubemap)

    void SetCubemaps() const;

    void OnEnable() override { SetCubemaps(); }
    void OnLateFrame() override;
};
