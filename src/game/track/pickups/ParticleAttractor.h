#pragma once

#include <string>

#include "engine/base/Curve.h"
#include "engine/base/Maths.h"
#include "engine/scene/Component.h"

class ParticleSystem;

// Pulls the particles of an effect to a place on the screen or in the world.
class ParticleAttractor : public Component {
public:
    MEMBER_ENUM(AttractorTargetType, ScreenPosition, Transform, AttracterTargetTag)

    AttractorTargetType m_attractorTargetType = AttractorTargetType::ScreenPosition;
    Curve m_blend;        // over a particle's life from 0 to 1: the part of the way that it makes each frame
    Vec3 m_screenPos{0};  // parts of the screen, and metres in front of the camera
    Ref<Object> m_transformTarget;
    Vec3 m_transformOffsetWorld{0}, m_transformOffsetLocal{0};
    std::string m_tagName;
    Ref<ParticleSystem> m_particleSystem;  // its own object's when not set
    FIELDS_AFTER(Component, m_attractorTargetType, m_blend, m_screenPos, m_transformTarget, m_transformOffsetWorld,
                 m_transformOffsetLocal, m_tagName, m_particleSystem)

    void OnWake() override;
    void OnLateFrame() override;

private:
    bool FindTarget(Vec3& target) const;
};

// A place that particles fly to by its name, in the world or in the interface.
class ParticleAttractorTag : public Component {
public:
    std::string m_tagName;
    bool m_overlayCanvasElement = false;  // its position is in pixels of the screen
    float m_overlayCanvasOffsetZ = 10;    // metres in front of the camera
    FIELDS_AFTER(Component, m_tagName, m_overlayCanvasElement, m_overlayCanvasOffsetZ)

    Vec3 GetTargetPosition() const;

    void OnEnable() override;
    void OnDisable() override;
};
