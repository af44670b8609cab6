#pragma once

#include <string>
#include <vector>

#include "engine/base/Curve.h"
#include "engine/scene/Component.h"

class Body;
class Collider;
class ParticleSystem;
class Renderer;

// One piece of a bridge that falls soon after a truck has touched it.
//
// Whole, then cracked and shaking for the delay, then falling, then switched
// off until the level lays it out again.
class CrumbleBridgeSection : public Component {
public:
    struct TruckModifier {
        std::string m_truckName;
        float m_crumbleDelayScale = 1;
        FIELDS(m_truckName, m_crumbleDelayScale)
    };

    Ref<Object> m_masterMesh, m_brokenMesh;
    std::string m_crumbleParticles;
    float m_crumbleDelay = 2;                             // seconds; the stage sets it
    float m_jiggleFrequency = 20, m_jiggleAmplitude = 8;  // degrees
    Curve m_jiggleCurve = Curve::Straight(0, 0, 1, 0);
    std::vector<TruckModifier> m_truckModifiers;
    float m_crumbledTimer = 3;      // seconds that a piece falls
    float m_disableThreshold = 20;  // or metres
    FIELDS_AFTER(Component, m_masterMesh, m_brokenMesh, m_crumbleParticles, m_crumbleDelay, m_jiggleFrequency,
                 m_jiggleAmplitude, m_jiggleCurve, m_truckModifiers, m_crumbledTimer, m_disableThreshold)

    void ResetCrumbleBridge();  // whole again, here and now
    void UpdateTruckName(const std::string& truckName);
    // Switched by the level while trucks are far.
    void EnableRendering(bool enable);
    void EnablePhysics(bool enable, bool zeroVelocities);
    bool IsPrimed() const { return m_primed; }
    bool HasCrumbled() const { return m_crumbled; }
    bool IsDisabled() const { return m_disabled; }

    void OnWake() override;
    void OnFrame() override;
    void OnContact(const Contact& contact) override;

private:
    void Jiggle();
    void Crumble();
    void SwitchOff();

    Ref<Body> m_rigidbody;
    Ref<Collider> m_collider;
    Ref<Renderer> m_masterMeshRenderer, m_brokenMeshRenderer;
    Ref<ParticleSystem> m_crumbleParticlesInstance;
    float m_time = -1, m_crumbledTime = -1;  // seconds until it falls; until it is switched off
    float m_startY = -1000;
    bool m_primed = false, m_crumbled = false, m_disabled = false;
    float m_crumbleDelayScale = 1;
};
