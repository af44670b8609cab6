#pragma once

#include <array>
#include <memory>
#include <string>
#include <vector>

#include "engine/base/Maths.h"
#include "engine/scene/Component.h"

// Small parts that make a truck look alive. They read what the physics moves and
// never push back, but for TruckAnimationEvents. All run after the truck has put
// its wheels in place.

class Body;
class Camera;
class Material;
class MeshRenderer;
class ParticleSystem;
class Renderer;
class SkinnedMeshRenderer;

// --- Suspension

// The far end of a rod. It stands below the rod and moves over to the axle.
class SuspensionRodAnchor : public Component {
public:
    static constexpr int k_lateOrder = 20;
    bool m_bHasVisualMesh = false;  // which turns with the rod
    bool m_bUseLengthScaling = true;
    float m_length = 0.8f;
    FIELDS_AFTER(Component, m_bHasVisualMesh, m_bUseLengthScaling, m_length)

    void SetRoot(Object* root);  // the axle's parent, in whose frame it rests where it is now
    void OnLateFrame() override;

private:
    Ref<Object> m_rootTransform;
    Vec3 m_vInitialRootOffset{0};
};

// A bar on the body that keeps pointing at its anchor on the axle.
class SuspensionRodController : public Component {
public:
    static constexpr int k_lateOrder = 10;
    Ref<Object> m_axle;
    bool m_bAlignToAxle = false;  // stands at the axle's depth
    FIELDS_AFTER(Component, m_axle, m_bAlignToAxle)

    void OnWake() override;
    void OnStart() override;
    void OnLateFrame() override;

private:
    Ref<SuspensionRodAnchor> m_anchor;
    Quat m_qInitialRotationOffset{1, 0, 0, 0};
};

// --- Belts. The mesh has two blend shapes: half a lug on, and a whole one, where it looks as at rest.

class BeltController : public Component {
public:
    static constexpr int k_lateOrder = 10;
    Ref<Body> m_wheelRigidbody;  // turns it
    float m_scrollSpeedAdjust = 0.03f;
    FIELDS_AFTER(Component, m_wheelRigidbody, m_scrollSpeedAdjust)

    SkinnedMeshRenderer* Renderer() const { return m_renderer.Get(); }
    void OnWake() override;
    void OnLateFrame() override { Scroll(); }

protected:
    void Scroll();
    Ref<SkinnedMeshRenderer> m_renderer;

private:
    float m_blendShapeScroll = 0;  // 0 to 1
};

class SkidooTrackController : public BeltController {};

// The belt follows its road wheels up and down.
class TankTrackController : public BeltController {
public:
    Ref<Object> m_wheel1, m_wheel2, m_wheel3, m_wheel4, m_wheel5;
    FIELDS_AFTER(BeltController, m_wheel1, m_wheel2, m_wheel3, m_wheel4, m_wheel5)

    void OnWake() override;
    void OnLateFrame() override;

private:
    std::array<Ref<Object>, 5> Wheels() const { return {m_wheel1, m_wheel2, m_wheel3, m_wheel4, m_wheel5}; }
    std::array<float, 5> m_wheelStartY{};
};

// --- Under-carriage: one mesh whose shader bends it to where both axles are.
class UnderCarriageController : public Component {
public:
    static constexpr int k_lateOrder = 10;
    Ref<Object> m_frontAxle, m_rearAxle;
    FIELDS_AFTER(Component, m_frontAxle, m_rearAxle)

    MeshRenderer* Renderer() const { return m_renderer.Get(); }
    void SetRenderer(MeshRenderer* renderer);

    void OnWake() override;
    void OnLateFrame() override;
    void OnDisable() override;

private:
    Vec3 m_frontOffset{0}, m_rearOffset{0};  // where the axles rest
    Ref<MeshRenderer> m_renderer;
    bool m_firstFrame = true;
};

// --- Hubs

class WheelHubController : public Component {
public:
    static constexpr int k_lateOrder = 10;
    float m_viewDirectionDisableThreshold = 0;  // seen flatter than this it hides
    bool m_lockRotationToAxle = false;          // stays upright while the wheel turns
    FIELDS_AFTER(Component, m_viewDirectionDisableThreshold, m_lockRotationToAxle)

    Object* Axle() const { return m_axle.Get(); }
    void SetAxle(Object* axle) { m_axle = axle; }

    void OnStart() override;
    void OnLateFrame() override;

private:
    std::vector<Ref<Object>> m_allChildren;
    Ref<Object> m_axle;
};

class WheelHubBlurMesh : public Component {
public:
    MEMBER_ENUM(BlurType, Standard, Blurred, StandardLow, BlurredLow)
    BlurType m_type = BlurType::Standard;
    FIELDS_AFTER(Component, m_type)
};

// --- Exhaust: flickers while the engine pulls, with a burst whenever it starts.
class ExhaustFlameController : public Component {
public:
    static constexpr int k_lateOrder = 10;
    std::string m_exhaustFlame = "ExhaustFlameMedium";  // the boosted ones have "Boost" at the end
    std::string m_exhaustUnderwater = "ExhaustUnderwaterEffect";
    std::string m_exhaustBurst = "ExhaustFlameBurst";
    bool m_useBoost = false;
    bool m_continuous = false;          // no flicker
    bool m_randomiseFrequency = false;  // so that two pipes don't flicker alike
    float m_emitRatio = 0.75f, m_frequency = 5, m_size = 1.1f;
    bool m_fudgeTowardsCamera = true;  // seen from behind, a flame would be a dot
    float m_fudgeAngle = 25;
    bool m_fudgeAroundZ = false;
    FIELDS_AFTER(Component, m_exhaustFlame, m_exhaustUnderwater, m_exhaustBurst, m_useBoost, m_continuous,
                 m_randomiseFrequency, m_emitRatio, m_frequency, m_size, m_fudgeTowardsCamera, m_fudgeAngle,
                 m_fudgeAroundZ)

    bool Emit() const { return m_emit; }
    void SetEmit(bool emit) { m_emit = emit; }
    bool UseBoost() const { return m_useBoost; }
    void SetUseBoost(bool useBoost) { m_useBoost = useBoost; }

    void OnWake() override;
    void OnLateFrame() override;

private:
    Object* Place(const std::string& name, Vec3 localPosition = Vec3(0));
    bool IsInWater() const;
    void Switch(bool isOn);
    void Burst();

    Vec3 m_initialRotation{0};
    std::vector<Ref<Renderer>> m_exhaustFlameInstance, m_exhaustFlameInstanceBoost;
    std::vector<Ref<ParticleSystem>> m_exhaustUnderwaterEffect, m_exhaustBurstEffect, m_exhaustBurstEffectBoost;
    bool m_emit = false, m_firstEmit = true;
};

// Called by the animations of a truck template.
class TruckAnimationEvents : public Component {
public:
    Vec2 m_bounceForce{0, 2};  // N s for each shell
    FIELDS_AFTER(Component, m_bounceForce)
    METHODS(BouncePlayer)

    void BouncePlayer();
};

// --- Marks on templates, for tools
class AxleController : public Component {};
class AxleMarker : public Component {};
class WheelPivot : public Component {
public:
    MEMBER_ENUM(Side, Right, Left)
    Side m_side = Side::Right;  // nothing reads it yet
    FIELDS_AFTER(Component, m_side)
};
