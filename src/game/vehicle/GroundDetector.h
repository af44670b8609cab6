/*
 * Keeps one body's contact state for the current step beside a few values of the step before, so
 * that a landing shows as a difference between the two. OnStep starts a new record, and the
 * contact and trigger reports complete it. The wheel effects are handed in by surface name and
 * looked up by enum value. Surface, slip and ground normal are filled only for a body marked with
 * SetWheel.
 */
#pragma once

#include <array>
#include <string_view>
#include <vector>

#include "engine/base/Maths.h"
#include "engine/scene/Component.h"
#include "game/track/LevelSection.h"

class Body;
class ParticleSystem;

// What one body of a truck touched in the last physics step. The truck reads its
// sensors first, then they clear, then the step's reports fill them again: so
// everything here is one step old when the truck sees it.
class GroundDetector : public Component {
public:
    static constexpr int k_stepOrder = 0;  // after the trucks
    static constexpr float k_mudSplatMaxSpeed = 8;
    // Sizes m_wheelSlip, which is indexed by the enum's value, so each SurfaceType used must be
    // below it.
    static constexpr size_t k_surfaces = 5;

    // --- Of this step
    bool IsGrounded() const { return m_isGrounded; }
    // Holds only until the next OnStep, which clears it and passes it on to WasGrounded.
    void SetGrounded(bool isGrounded) { m_isGrounded = isGrounded; }
    bool WasGrounded() const { return m_wasGrounded; }
    void SetWasGrounded(bool wasGrounded) { m_wasGrounded = wasGrounded; }
    bool IsInWater() const { return m_isInWater; }
    void SetInWater(bool isInWater) { m_isInWater = isInWater; }
    // True for one step on entering; the body must spend a step outside before it can be true
    // again.
    bool JustLandedInWater() const { return m_isInWater && !m_wasInWater; }
    bool JustLandedInMud() const { return JustLandedIn(LevelSection::SurfaceType::Mud); }
    bool JustLandedInSand() const { return JustLandedIn(LevelSection::SurfaceType::Sand); }
    bool JustLandedInSnow() const { return JustLandedIn(LevelSection::SurfaceType::Snow); }
    // All zero while IsInWater is false, unless that was changed through its setter.
    Vec3 WaterBounds() const { return m_waterBounds; }  // left, right, surface
    // Can be false while IsGrounded is true: any contact grounds the body, but only the two hill
    // layers count here.
    bool IsTouchingHill() const { return m_touchingHill; }
    void SetTouchingHill(bool isTouching) { m_touchingHill = isTouching; }
    bool IsTouchingRavineDeathTrigger() const { return m_touchingRavineDeathTrigger; }
    void SetTouchingRavineDeathTrigger(bool isTouching) { m_touchingRavineDeathTrigger = isTouching; }
    bool IsTouchingExplosionDeathTrigger() const { return m_touchingExplosionDeathTrigger; }
    void SetTouchingExplosionDeathTrigger(bool isTouching) { m_touchingExplosionDeathTrigger = isTouching; }

    // Stays until cleared: where the body first fell into a ravine.
    bool HasTouchedRavineDeathTrigger() const { return m_touchedRavineDeathTrigger; }
    // Setting it to false lets the next touch of a ravine trigger record a new position.
    void SetTouchedRavineDeathTrigger(bool hasTouched) { m_touchedRavineDeathTrigger = hasTouched; }
    Vec2 RavineDeathTriggeredPosition() const { return m_ravineDeathTriggeredPosition; }
    void SetRavineDeathTriggeredPosition(Vec2 position) { m_ravineDeathTriggeredPosition = position; }

    // Without a contact, or for a body that is no wheel, this is the body's position at the last
    // OnStep, with the object's own z.
    Vec3 ContactPoint() const;
    // How fast the wheel's surface slides over what it touches; zero in the air.
    Vec3 Slip() const { return Vec3(m_slip, 0); }
    Vec3 GroundNormal() const { return Vec3(m_groundNormal, 0); }
    // Taken from the body's own velocity without its spin, and also set for bodies that are no
    // wheels.
    Vec3 TangentWheelVelocity() const { return Vec3(m_tangentWheelVelocity, 0); }
    Vec2 RelativeVelocity() const { return m_relativeVelocity; }
    float WheelVelocityNormalDot() const { return m_wheelVelocityNormalDot; }  // negative: into the ground
    void SetWheelVelocityNormalDot(float speed) { m_wheelVelocityNormalDot = speed; }
    LevelSection::SurfaceType CurrentSurfaceType() const { return m_currentSurfaceType; }
    void SetCurrentSurfaceType(LevelSection::SurfaceType surface) { m_currentSurfaceType = surface; }

    void Forget();  // as if it had touched nothing for two steps

    bool IsWheel() const { return m_isWheel; }
    // Until this is set, contacts leave the surface at Tarmac and the slip and ground normal at
    // zero.
    void SetWheel(bool isWheel) { m_isWheel = isWheel; }
    // Not const, as it may look the body up and keep it.
    Body* Rbody();

    // --- What the wheel throws up: one effect for each surface, named "Tarmac" to "Snow"
    void SetWheelSlipInstance(std::string_view surfaceType, Object* instance);
    // Replaces the whole list for that surface; an unknown name changes nothing.
    void SetWheelSlipParticles(std::string_view surfaceType, std::vector<Ref<ParticleSystem>> particles);
    Object* WheelSlipInstance(LevelSection::SurfaceType surface) const { return Effect(surface).instance.Get(); }
    const std::vector<Ref<ParticleSystem>>& WheelSlipParticles(LevelSection::SurfaceType surface) const {
        return Effect(surface).particles;
    }
    void SetWheelSlipPositions(Vec3 position);
    void SetWheelSlipLookAts(Vec3 lookAt);
    // For this step. `sizeValue` is 0 to 1.
    void SetWheelSlipParticleProperties(float slipMagnitude, float sizeValue, float sizeMultiplier, bool emit,
                                        bool emitBurst);
    // Uses no state of the detector, so it works on any list. Empty references are skipped.
    static void DisableParticlesEmission(const std::vector<Ref<ParticleSystem>>& particles);

    void OnWake() override;
    void OnEnable() override;
    void OnStep() override;
    void OnContact(const Contact& contact) override;
    void OnTrigger(const Trigger& trigger) override;

private:
    // The two parts are set by separate calls, so either can be empty, and the loops over them
    // allow for that.
    struct SlipEffect {
        Ref<Object> instance;
        std::vector<Ref<ParticleSystem>> particles;
    };
    const SlipEffect& Effect(LevelSection::SurfaceType surface) const {
        return m_wheelSlip[static_cast<size_t>(surface)];
    }
    // Staying in mud gives the same surface twice and is no landing. A single step without contact
    // puts Tarmac in between, so the next touch counts again.
    bool JustLandedIn(LevelSection::SurfaceType surface) const {
        return m_currentSurfaceType == surface && m_previousSurfaceType != surface;
    }

    Ref<Body> m_rigidbody;
    bool m_isGrounded = false, m_wasGrounded = false;
    bool m_isInWater = false, m_wasInWater = false;
    Vec3 m_waterBounds{0};
    bool m_touchingHill = false;  // the last report decides
    bool m_touchingRavineDeathTrigger = false, m_touchedRavineDeathTrigger = false;
    Vec2 m_ravineDeathTriggeredPosition{0};
    bool m_touchingExplosionDeathTrigger = false;
    bool m_isWheel = false;
    Vec2 m_slip{0}, m_contact{0}, m_groundNormal{0}, m_relativeVelocity{0}, m_tangentWheelVelocity{0};
    // Taken in OnStep, before the reports of the step are handled.
    Vec2 m_rigidbodyVelocityPrev{0};
    float m_wheelVelocityNormalDot = 0;
    std::array<SlipEffect, k_surfaces> m_wheelSlip;
    LevelSection::SurfaceType m_currentSurfaceType = LevelSection::SurfaceType::Tarmac,
                              m_previousSurfaceType = LevelSection::SurfaceType::Tarmac;
    float m_distanceToEdge = 1000;
    // Stand until OnWake looks both layers up by name.
    int m_hillPlayerLayer = 24, m_hillPropsLayer = 25;

public:
    // Only the wheel mark is listed; the other members are filled while running.
    FIELDS_AFTER(Component, m_isWheel)
};
