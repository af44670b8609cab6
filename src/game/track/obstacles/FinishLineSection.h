#pragma once

#include <string>
#include <vector>

#include "engine/scene/Component.h"
#include "game/track/obstacles/Obstacles.h"

class CollisionDetector;

// The finish: a sign that trucks smash, and the celebration.
class FinishLineSection : public Component {
public:
    static constexpr int k_stepOrder = -50;  // reads the sign's contacts before they clear

    struct SuccessEffectLocator {
        Ref<Object> m_transform;
        std::string m_effectName;
        FIELDS(m_transform, m_effectName)

        Ref<ParticleSystem> m_particleInstance;
    };

    Ref<Object> m_master;       // the sign
    Ref<Object> m_debrisGroup;  // its pieces, each with a Body
    std::string m_breakEffect;
    float m_breakForce = 1;        // impacts above this break it
    float m_breakDistance = 0.1f;  // and pushing it further than this, metres
    std::vector<SuccessEffectLocator> m_successEffectLocators;
    FIELDS_AFTER(Component, m_master, m_debrisGroup, m_breakEffect, m_breakForce, m_breakDistance,
                 m_successEffectLocators)

    void PlaySuccessEffect();  // once a race, however often it is called
    void ResetFinishLine();
    void BreakSign(Vec2 impactNormal, float impactForceSquared, Vec3 impactPosition);
    bool IsBroken() const { return m_broken; }

    void OnWake() override;
    void OnEnable() override { ResetFinishLine(); }
    void OnStep() override;

private:
    Ref<CollisionDetector> m_collisionDetector;
    Vec3 m_masterStartPosition{0};
    Quat m_masterStartRotation{1, 0, 0, 0};
    PoseCache m_debris;
    Ref<ParticleSystem> m_breakEffectInstance;
    bool m_broken = false, m_successEffectPlayed = false;
};
