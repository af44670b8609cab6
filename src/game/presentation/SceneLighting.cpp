/*
 * Hands a stage's sky and cubemaps to shared state: the sky goes into the world's `Graphics`
 * service, the cubemaps into `Globals` under fixed names. Enabling the component pushes them at
 * once, and `OnLateFrame` pushes them again while time runs, replacing whatever was set in
 * between. The last writer wins, since no earlier value is kept or restored.
 */
#include "game/presentation/SceneLighting.h"

#include "engine/render/Graphics.h"
#include "engine/scene/World.h"

COMPONENT(SceneLighting)

void SceneLighting::SetCubemaps() const {
    using S = SceneLighting;
    static const std::pair<Name, Cubemap S::*> k_names[] = {
        {"_ShellReflectionCubemap", &S::m_shellReflectionCubemap},
        {"_ShellLightingCubemap", &S::m_shellLightingCubemap},
        {"_HillReflectionCubemap", &S::m_hillReflectionCubemap},
        {"_HillLightingCubemap", &S::m_hillLightingCubemap},
        {"_WheelReflectionCubemap", &S::m_wheelReflectionCubemap},
        {"_WheelLightingCubemap", &S::m_wheelLightingCubemap},
        {"_UndercarriageReflectionCubemap", &S::m_undercarriageReflectionCubemap},
        {"_UndercarriageLightingCubemap", &S::m_undercarriageLightingCubemap},
        {"_CharacterReflectionCubemap", &S::m_characterReflectionCubemap},
        {"_CharacterLightingCubemap", &S::m_characterLightingCubemap},
        {"_FuelReflectionCubemap", &S::m_fuelReflectionCubemap},
        {"_FuelLightingCubemap", &S::m_fuelLightingCubemap},
        {"_MascotReflectionCubemap", &S::m_mascotReflectionCubemap},
        {"_MascotLightingCubemap", &S::m_mascotLightingCubemap},
        {"_BackgroundReflectionCubemap", &S::m_backgroundReflectionCubemap},
        {"_WaterReflectionCubemap", &S::m_waterReflectionCubemap},
        {"_WaterPoolsReflectionCubemap", &S::m_waterPoolsReflectionCubemap},
        {"_SpecularCubemap", &S::m_specularCubemap},
    };
    if (m_skybox) GetWorld().Service<Graphics>().m_sky = m_skybox;
    // An empty cubemap is skipped, not cleared, so its global keeps the picture set before.
    for (const auto& [name, cubemap] : k_names) {
        if (this->*cubemap) Globals::Set(name, this->*cubemap);
    }
}

// At time scale 0 only enabling the component still sets anything.
void SceneLighting::OnLateFrame() {
    if (GetWorld().TimeScale() != 0) SetCubemaps();
}
