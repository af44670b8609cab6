#pragma once

#include <array>
#include <limits>
#include <vector>

#include "engine/base/Curve.h"
#include "engine/scene/Component.h"

class ParticleSystem;
class TouchLook;
class TruckController;

// What waits at a checkpoint and bursts when the truck gets there.
class HighwayPresent : public Component {
public:
    Ref<Object> m_present;  // the box
    Ref<ParticleSystem> m_particlesIdle, m_particlesExplode;
    FIELDS_AFTER(Component, m_present, m_particlesIdle, m_particlesExplode)

    void Explode();
    void ResetPresent();
};

// A road without end: lengths that have been passed are laid ahead again.
class HighwayRoad : public Component {
public:
    std::vector<Ref<Object>> m_pieces;  // in order
    float m_length = 120;               // metres of each
    FIELDS_AFTER(Component, m_pieces, m_length)

    void LeadTo(float x);
};

// Drives the player's truck along the card road, from checkpoint to checkpoint.
// There the game's time stops, and the cards are dealt over the standing picture.
//
// Whatever shall move meanwhile must go by real time.
class HighwaySceneManager : public Component {
public:
    static constexpr float k_truckSpeed = 27;                                // m/s
    static constexpr float k_cpSpawnOffsetStart = 60, k_cpSpawnOffset = 45;  // metres to the first and to each next one
    static constexpr float k_resumeDelay = 0.8f;                             // s of real time for which all stands on
    static constexpr float k_checkpointTriggerOffset = -3.5f;                // metres
    static constexpr float k_truckExplosionForceUp = 10, k_truckExplosionForceScale = 1.3f,
                           k_truckExplosionTorque = -60;  // m/s, times the road speed, degrees/s

    Ref<TruckController> m_truck;                               // none: a copy of the player's own
    Curve m_wheelieRotationCurve;                               // degrees over 0 to 1
    float m_wheelieDuration = 1.5f;                             // s
    float m_wheelieFlamesDuration = 0.5f;                       // of that, as a part
    std::vector<Ref<HighwayPresent>> m_presents;                // two: the spare one, and that of the coming checkpoint
    std::vector<Ref<Object>> m_checkpointsNormal;               // two, that take turns
    Ref<Object> m_checkpointJackpot, m_checkpointSuperJackpot;  // of every fifth and every thirtieth mile
    Ref<TouchLook> m_cameraTouchLook;
    Ref<HighwayRoad> m_road;
    Curve m_timeScaleDownCurve, m_timeScaleUpCurve;                      // part of the way over 0 to 1
    float m_timeScaleDownDuration = 0.6f, m_timeScaleUpDuration = 0.1f;  // s
    FIELDS_AFTER(Component, m_truck, m_wheelieRotationCurve, m_wheelieDuration, m_wheelieFlamesDuration, m_presents,
                 m_checkpointsNormal, m_checkpointJackpot, m_checkpointSuperJackpot, m_cameraTouchLook, m_road,
                 m_timeScaleDownCurve, m_timeScaleDownDuration, m_timeScaleUpCurve, m_timeScaleUpDuration)
    MARKS({"m_presents", FieldMark::Required}, {"m_checkpointsNormal", FieldMark::Required},
          {"m_checkpointJackpot", FieldMark::Required}, {"m_checkpointSuperJackpot", FieldMark::Required},
          {"m_cameraTouchLook", FieldMark::Required}, {"m_road", FieldMark::Required})
    METHODS(PauseTime, UnPauseTime)

    void StartHighway();
    void PauseHighway() { PauseTime(); }
    void ResumeHighway();
    void ContinueHighway();
    void Explode();
    void PauseTime();
    void UnPauseTime();

    static constexpr int k_stepOrder = -50;  // after the truck's own step
    void OnWake() override;
    void OnStart() override;
    void OnStep() override;
    void OnFrame() override;
    void OnDestroy() override;

private:
    void TakePlayersTruck();
    void BlendTimeTo(float target, float delay);
    void BlendTime();
    void PositionCheckpoint(float offset);
    Routine LeaveAfterExplosion();

    static constexpr double k_never = std::numeric_limits<double>::infinity();
    bool m_isExploding = false;
    float m_timeScaleTarget = 1, m_timeScalePrevious = 1;
    double m_timeScaleBlendStartTime = k_never;  // real time
    float m_nextCheckpoint = std::numeric_limits<float>::infinity();
    bool m_checkpointTriggered = false;
    double m_boostStartTime = k_never;  // game time
    bool m_revPlayed = true;
};
