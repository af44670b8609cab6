#pragma once

#include <array>

#include "engine/base/Maths.h"
#include "engine/scene/Component.h"

class Body;
class Collider;
class MeshRenderer;
class ParticleSystem;

// One parked car: three bodies that a truck presses down, and a shader that
// sinks the car's front, middle and rear as deep.
class CarCrushController : public Component {
public:
    Ref<Collider> m_colliderFront, m_colliderMiddle, m_colliderRear;
    Ref<Collider> m_colliderStatic;                    // what remains of a flat car
    Ref<ParticleSystem> m_glass;                       // bursts from each part that gives way
    float m_collapseThreshold = 0.2f;                  // crush from which a part gives way more easily
    float m_initialMass = 1000, m_collapseMass = 500;  // templates say 1 and 0.5, or no truck sinks them
    float m_crushDistance = 0.3f;                      // metres sunk when crushed whole
    float m_updateThreshold = 20;                      // metres within which a truck keeps it alive
    FIELDS_AFTER(Component, m_colliderFront, m_colliderMiddle, m_colliderRear, m_colliderStatic, m_glass,
                 m_collapseThreshold, m_initialMass, m_collapseMass, m_crushDistance, m_updateThreshold)
    METHODS(OnRestartLevel)

    // --- Written by the level
    bool m_useDistanceOptimisation = false;  // freezes it while both trucks are far
    float m_playerPosition = 0, m_opponentPosition = 0;
    bool m_forceUpdate = false;  // looks once even when they are

    void ResetCrush();
    void OnRestartLevel();
    void EnablePhysics(bool value);
    void SetKinematic(bool value);

    void OnWake() override;
    void OnStart() override;
    void OnEnable() override;
    void OnDisable() override { EnablePhysics(false); }
    void OnLateFrame() override;

private:
    struct Part {
        Ref<Collider> collider;
        Ref<Body> body;
        Vec3 startPosition{0};  // in the car's frame
        Quat startRotation{1, 0, 0, 0};
        float startHeight = 0;  // in the world
        float crush = 0;        // 0 to 1
    };
    bool AreTrucksFar() const;
    void PassToShader();
    void ThrowGlass(const Part& part) const;
    void HoldInPlace(Part& part) const;

    std::array<Part, 3> m_parts;  // front, middle, rear
    Ref<MeshRenderer> m_renderer;
    bool m_started = false;
};
