#pragma once

#include <array>
#include <string>
#include <vector>

#include "engine/scene/Component.h"
#include "game/track/obstacles/Obstacles.h"

class Renderer;
class SliderJoint;
class SpringJoint;

// A door that a truck lifts by standing on a button, or smashes.
class DoorDropSection : public Component {
public:
    Ref<Object> m_doorPlayer, m_doorOpponent;  // each with its spring and slider
    Ref<Object> m_buttonPlayer, m_buttonOpponent;
    Ref<Object> m_debrisGroupPlayer, m_debrisGroupOpponent;
    std::string m_breakParticles;
    float m_doorHeightMax = 14;  // where the spring pulls the door's top, at most; at least k_doorHeightMin
    float m_doorRaiseSpeed = 0.8f, m_doorDropSpeed = -1.2f;  // m/s, pressed and not
    float m_breakForce = 1000;
    Vec2 m_forceDir{1, 0.5f}, m_forceOffset{0, 2};  // the push that debris gets
    FIELDS_AFTER(Component, m_doorPlayer, m_doorOpponent, m_buttonPlayer, m_buttonOpponent, m_debrisGroupPlayer,
                 m_debrisGroupOpponent, m_breakParticles, m_doorHeightMax, m_doorRaiseSpeed, m_doorDropSpeed,
                 m_breakForce, m_forceDir, m_forceOffset)
    static constexpr float k_doorHeightMin = 6;

    // Of the trucks in each lane.
    float m_breakForceScalePlayer = 1, m_breakForceScaleOpponent = 1;

    bool IsBroken(bool isPlayer) const { return m_lanes[isPlayer ? 0 : 1].isBroken; }

    void OnWake() override;
    void OnEnable() override;
    void OnStep() override;

private:
    struct Lane {
        Ref<Object> button;
        Ref<Body> door;
        Ref<SpringJoint> spring;
        Ref<SliderJoint> slider;
        std::vector<Ref<Renderer>> doorMeshes, debrisMeshes;
        std::vector<Ref<Body>> debris;
        Ref<ParticleSystem> breakParticles;
        bool isBroken = false;
    };
    void Show(const Lane& lane, bool isWhole) const;
    void Break(Lane& lane) const;

    std::array<Lane, 2> m_lanes;  // player, opponent
    PoseCache m_parts;
};
