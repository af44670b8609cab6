#pragma once

#include <vector>

#include "engine/base/Maths.h"
#include "engine/scene/Component.h"

class ParticleSystem;

// Splashes where trucks cross the surface of a pool. The level makes the water's
// colliders and lets things float.
class WaterPoolSection : public Component {
public:
    static constexpr int k_stepOrder = 0;
    static constexpr int m_effectCount = 8;
    static constexpr float m_velocityThreshold = 1;  // m/s
    static constexpr float m_fudgeAlongZ = -0.5f;    // towards the camera
    static constexpr float m_speedMin = 0, m_speedMax = 3, m_sizeMin = 1, m_sizeMax = 4, m_emissionMin = 1,
                           m_emissionMax = 35;

    void OnStart() override;
    void OnEnable() override { SetWaterHeight(); }
    void OnStep() override;
    void OnFrame() override;
    void OnTrigger(const Trigger& trigger) override;

private:
    struct Crossing {
        Vec3 position;
        Vec2 velocity;
    };
    void SetWaterHeight();
    void Splash(ParticleSystem& effect, const Crossing& crossing) const;

    std::vector<Ref<ParticleSystem>> m_waterSplashEffects;
    std::vector<Crossing> m_tracked;  // in this step
};
