#pragma once

#include <array>
#include <memory>
#include <optional>
#include <vector>

#include "engine/audio/AudioClip.h"
#include "engine/audio/AudioMixer.h"
#include "engine/base/Curve.h"
#include "engine/base/Random.h"
#include "engine/scene/Component.h"

class AudioSource;
class EngineAudio;
class TruckController;

// How loud and how high the engine is while something lasts.
struct TruckAudioCurve {
    Curve m_volume, m_pitch;  // over 0..1 of its length
    float m_length = 1;       // s
    float m_scale = 1;
    float m_crossfadeTime = 0;  // s
    std::string m_audioEvent;   // a label; nothing reads it yet
    bool m_loop = false;
    FIELDS(m_volume, m_pitch, m_length, m_scale, m_crossfadeTime, m_audioEvent, m_loop)

    float GetVolume(float seconds) const { return m_volume.At(PlaceAt(seconds)) * m_scale; }
    float GetPitch(float seconds) const { return m_pitch.At(PlaceAt(seconds)) * m_scale; }
    float PlaceAt(float seconds) const;  // on the curves; loops begin again
    float TotalCurveLength() const;
};

class TruckAudioCurvePlayer {
public:
    TruckAudioCurvePlayer();
    void Play(const TruckAudioCurve* curve);
    void CrossFade(const TruckAudioCurve& curve) { CrossFade(curve, curve.m_crossfadeTime); }
    void CrossFade(const TruckAudioCurve& curve, float seconds);
    void PlayFromRandomPoint(const TruckAudioCurve& curve, Random& random);
    void PlayFromClosestVolume(const TruckAudioCurve& curve);
    void PlayFromClosestPitch(const TruckAudioCurve& curve);
    void Advance(float seconds);

    bool IsFinished() const;
    float Volume() const { return m_volume; }
    float Pitch() const { return m_pitch; }
    float CrossFadeRatio() const { return m_crossFade.curve ? m_crossFadeRatio : 0; }
    const TruckAudioCurve* MainCurve() const { return m_main.curve; }
    float CurveTime() const { return m_main.time; }

private:
    struct CurveState {
        const TruckAudioCurve* curve = nullptr;
        float time = 0;  // s since it began
    };
    CurveState m_main, m_crossFade;
    float m_crossFadeRatio = 1, m_crossFadeSpeed = 1;
    float m_volume = 0, m_pitch = 0;
};

// All that a truck sounds like. The engine follows the pedals, not the wheels.
// Sits on a child of a child of the truck, or has `truckController` set.
class TruckAudio : public Component {
public:
    Ref<TruckController> m_truckController;

    // --- Engine
    Ref<EngineAudio> m_engineAudioModule;
    float m_engineAudioVolume = 0.25f;
    AudioSnapshot m_mainSnapshot = AudioSnapshot::InGame;
    Ref<AudioSource> m_engineLoop, m_waterEngineLoop, m_idleLoop;
    TruckAudioCurve m_revUnderLoad, m_revNoLoad, m_inAirLoop, m_sputter, m_idleLevel;
    std::vector<TruckAudioCurve> m_falloffs;
    Curve m_pitchMapping;  // its results are offsets: -0.8 idles, 0.3 is the highest band
    Curve m_volumeMapping = Curve::Straight(0, 0, 1, 1), m_waterVolumeMapping = Curve::Straight(0, 0, 1, 1);

    // --- Ground
    Ref<AudioSource> m_gravelLoop, m_tyreSkidLoop, m_mudSkidLoop, m_snowSkidLoop, m_suspensionLoop;
    Curve m_slipToGravelVolume, m_slipToTyreSkidVolume;
    float m_gravelFalloffSpeed = 0.5f, m_gravelRecoverSpeed = 3;   // s
    float m_tyreSkidFalloffSpeed = 1, m_tyreSkidRecoverSpeed = 3;  // s

    // --- Impacts, by squared speed
    using Clips = std::vector<std::shared_ptr<AudioClip>>;
    Ref<AudioSource> m_shellImpact;
    Clips m_smallImpactClips, m_mediumImpactClips, m_bigImpactClips;
    std::array<float, 3> m_impactThresholds{};  // small, medium, big
    Ref<AudioSource> m_waterLand, m_mudLand, m_sandLand, m_snowLand;
    Clips m_waterLandClips, m_mudLandClips, m_sandLandClips, m_snowLandClips;
    float m_mudImpactMagnitude = 50, m_sandImpactMagnitude = 50, m_snowImpactMagnitude = 50;

    // --- Flames and the end
    Ref<AudioSource> m_flameOneShot, m_flameLoop;
    float m_flameDeltaTime = 1, m_flameLoopFadeRate = 0.75f;
    std::vector<Ref<AudioSource>> m_backfireCluster;
    float m_backfireProbability = 0.85f, m_backfireDeltaTime = 3, m_backfireMinSpacing = 0.3f,
          m_backfireMaxSpacing = 0.5f;
    int m_maxBackfires = 3;  // fewer than this at a time
    std::vector<Ref<AudioSource>> m_explosion;
    std::vector<Ref<Object>> m_debrisClusters;             // one for each explosion
    float m_debrisMinSpacing = 1, m_debrisMaxSpacing = 3;  // s

    FIELDS_AFTER(Component, m_truckController, m_engineAudioModule, m_engineAudioVolume, m_mainSnapshot, m_engineLoop,
                 m_waterEngineLoop, m_idleLoop, m_revUnderLoad, m_revNoLoad, m_inAirLoop, m_sputter, m_idleLevel,
                 m_falloffs, m_pitchMapping, m_volumeMapping, m_waterVolumeMapping, m_gravelLoop, m_tyreSkidLoop,
                 m_mudSkidLoop, m_snowSkidLoop, m_suspensionLoop, m_slipToGravelVolume, m_slipToTyreSkidVolume,
                 m_gravelFalloffSpeed, m_gravelRecoverSpeed, m_tyreSkidFalloffSpeed, m_tyreSkidRecoverSpeed,
                 m_shellImpact, m_smallImpactClips, m_mediumImpactClips, m_bigImpactClips, m_impactThresholds,
                 m_waterLand, m_mudLand, m_sandLand, m_snowLand, m_waterLandClips, m_mudLandClips, m_sandLandClips,
                 m_snowLandClips, m_mudImpactMagnitude, m_sandImpactMagnitude, m_snowImpactMagnitude, m_flameOneShot,
                 m_flameLoop, m_flameDeltaTime, m_flameLoopFadeRate, m_backfireCluster, m_backfireProbability,
                 m_backfireDeltaTime, m_backfireMinSpacing, m_backfireMaxSpacing, m_maxBackfires, m_explosion,
                 m_debrisClusters, m_debrisMinSpacing, m_debrisMaxSpacing)

    // --- Called by the truck
    void OnStart() override;               // on every reset, too
    void Impact(float squaredSpeed);       // of the shell
    void WheelImpact(float squaredSpeed);  // of a landing
    void FuelRefill();
    void Explode();  // and silent until the reset
    void TransitionToMainSnapshot();
    void StopAudio();
    Object* TruckObject() const;

    void OnFrame() override;

private:
    static constexpr size_t k_fxPlayers = 5;

    void TriggerFxCurve(const TruckAudioCurve* curve);
    void RemoveFXCurve(const TruckAudioCurve& curve);
    void FollowPedals();
    void AdvanceCurves(float seconds);
    void PlayEngine(float seconds);
    void PlayGround(float seconds);
    void PlayFlames(float seconds);
    void Backfire();
    void PlayRandom(AudioSource* source, const Clips& clips, float volume = 1);

    Random m_random{InstanceId()};  // of its own: what is heard never changes what happens in the race
    TruckAudioCurvePlayer m_mainCurvePlayer;
    std::vector<TruckAudioCurvePlayer> m_inUseFxPlayers;  // at most k_fxPlayers
    float m_volume = 0, m_pitch = 0;                      // the sum of all curves
    bool m_isUnderLoad = false, m_isRevving = false, m_hasLandedInWater = false;
    float m_gravelAmount = -1, m_tyreSkidAmount = -1;  // -1: the loops haven't started
    float m_gravelScale = 1, m_tyreSkidScale = 1;
    std::optional<float> m_flameLoopMaxVolume;
    bool m_flamesPlaying = false;
    double m_nextFlameOneShot = 0, m_nextBackfire = 0;
    int m_lastBackfireIndex = -1;
    float m_basePitchMultiplier = 1, m_baseVolumeMultiplier = 1;
    float m_lineFade = 1;  // falls behind the finish
};
