#pragma once

#include <string>
#include <vector>

#include "engine/base/Maths.h"
#include "engine/scene/Component.h"

class Body;
class HingeJoint;
class ParticleSystem;
class SpringJoint;
class TrailRenderer;

// One link of a truck's antenna. When it is pressed against something above the
// roof, a fuse of half a second starts; then it breaks, and the run is over.
// The top one carries the mascot, in place of its child "Mascot".
class AntennaSection : public Component {
public:
    static constexpr float k_breakForce = 0.01f;  // N in the hinge; less is only its own weight swinging
    static constexpr float k_breakDelay = 0.5f;   // s

    Ref<Object> m_rootTransform;           // the shell, in whose frame heights are measured
    float m_breakThresholdOffset = -0.1f;  // above the sibling "Pole1"; what touches lower down does no harm
    FIELDS_AFTER(Component, m_rootTransform, m_breakThresholdOffset)

    bool IsPrimed() const { return m_breakTimer > 0; }
    void SetPrimed(bool isPrimed);  // lights the fuse, unless it burns; false does nothing
    bool IsBroken() const { return m_broken; }
    void ForceBreak();                                                      // unless invincible
    void SetInvincible(bool isInvincible) { m_invincible = isInvincible; }  // a burning fuse still ends in a break
    bool IsSupercharged() const { return m_supercharged; }
    void SetSupercharged(bool isSupercharged);
    void Reset(Vec2 velocity, float angularVelocity);

    void SetMascot(const std::string& mascotID, bool previewMode);  // MascotDefault when there is none of that name
    void LoadSupercharged();            // what takes the mascot's place during a boost, for trucks that have one
    void SetSuperchargedState(bool) {}  // see SetSupercharged
    void PlayFlashParticles(bool play);
    Body* Rigidbody() const;

    void OnWake() override;
    void OnEnable() override;
    void OnContact(const Contact& contact) override;
    void OnFrame() override;

private:
    bool IsWhole() const { return m_hingeJoint && m_springJoint; }
    void Break();
    void ShowMascot();
    void SetJointsEnabled(bool areEnabled);
    float HeightInRoot() const;

    Ref<HingeJoint> m_hingeJoint;
    Ref<SpringJoint> m_springJoint;
    bool m_broken = false, m_invincible = false;
    Vec3 m_startPosition{0};  // in the root's frame
    Quat m_startRotation{1, 0, 0, 0};
    bool m_firstFrame = true;
    bool m_touchingGround = false;  // since the last frame
    float m_breakTimer = -1;        // s left; below 0: the fuse is out
    float m_breakThresholdOffsetY = 0;
    bool m_supercharged = false;

    Ref<Object> m_mascot, m_mascotSupercharged, m_mascotCustomised;
    Ref<TrailRenderer> m_mascotTrail;
    std::vector<Ref<ParticleSystem>> m_mascotParticles;
    Ref<ParticleSystem> m_flashParticles, m_flashParticlesSupercharged;
};
