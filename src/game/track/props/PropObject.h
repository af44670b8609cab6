#pragma once

#include <string>
#include <vector>

#include "engine/scene/Component.h"
#include "foundation/EventCodes.h"
#include "game/track/obstacles/Obstacles.h"
#include "game/vehicle/VehicleType.h"

class AreaEffector;
class AudioSource;
class BoxCollider;
class CircleCollider;
class CollisionDetector;
class EdgeCollider;
class PointEffector;
class Renderer;
class TemplateLoader;

// Any loose thing on the track: crates, balls, platforms, explosives, fans. Its
// template's settings say what it does.
//
// It consists of a main body (m_master), perhaps of debris that takes its
// place, and of what it makes for itself when it is first used: blast, effects,
// wind for the truck and for its antenna. The level switches its sight and its
// physics off while it is far from the trucks; fuses wait as long.
class PropObject : public Component {
public:
    static constexpr int k_stepOrder = -50;  // reads its contacts before they clear

    MEMBER_ENUM(BreakableMode, Force, Timer)
    MEMBER_ENUM(WindType, None, Fan, Tornado)

    Ref<Object> m_master, m_debrisGroup;
    ::PlayerType m_playerType = ::PlayerType::Player;  // whose lane it is in
    bool m_static = false;

    float m_triggerDistance = -10;  // metres from the prop to the line across the track that wakes it
    float m_triggerTime = 0;        // seconds that a truck, as fast as it is, still has to that line when it wakes it
    bool m_waitForTrigger = false;  // frozen until then
    bool m_triggerPrimesExplosion = true;
    bool m_invertForOpponent = false;  // the ghost's copy is mirrored in depth
    // Metres that it stays alive behind the truck, beyond the usual; once broken, further ones.
    float m_extendDeactivateRange = 0, m_extendDeactivateRangeWhenBroken = 0;

    float m_collisionForce = 5;  // impacts above this are heard
    std::vector<SoundClipNames> m_collisionSounds;
    float m_landingThreshold = 0.6f;  // how much the other must come from above to have landed on it
    std::vector<SoundClipNames> m_landingSounds;

    bool m_breakable = false;
    BreakableMode m_breakableMode = BreakableMode::Force;
    float m_breakForce = 10;    // an impact counts about 1.2 times its speed
    float m_breakTimer = 0.5f;  // seconds from the first touch
    std::string m_breakPrimedEffect, m_breakEffect;

    bool m_explodes = false;
    float m_fuseTimer = 2;
    std::string m_fuseEffect;
    float m_blastRadius = 10, m_blastForce = 10, m_blastDuration = 0.1f;
    std::string m_explosionEffect;
    bool m_explosionKillsPlayer = false;
    float m_killRange = 1;
    std::vector<SoundClipNames> m_destructionSounds;

    WindType m_windType = WindType::None;
    float m_windForce = 1, m_windDistance = 15;
    Ref<AreaEffector> m_areaEffectorDefault;  // pushes loose things; trucks and antennas get copies
    Ref<Object> m_fanBlades;
    Ref<ParticleSystem> m_particlesWindRoot, m_particlesWindRings, m_particlesWindSquibs;
    Ref<ParticleSystem> m_particlesWindRootLow, m_particlesWindRingsLow, m_particlesWindSquibsLow;

    Ref<AreaEffector> m_areaEffectorSnow;  // slows the player's truck
    Ref<Collider> m_colliderEffectorSnow;
    Ref<Collider> m_colliderSnow;  // carries only trucks made for snow
    float m_snowDrag = 4;

    float m_audioPitchRange = 0, m_audioVolumeRange = 0;  // random lowering, as a part
    FIELDS_AFTER(Component, m_master, m_debrisGroup, m_playerType, m_static, m_triggerDistance, m_triggerTime,
                 m_waitForTrigger, m_triggerPrimesExplosion, m_invertForOpponent, m_extendDeactivateRange,
                 m_extendDeactivateRangeWhenBroken, m_collisionForce, m_collisionSounds, m_landingThreshold,
                 m_landingSounds, m_breakable, m_breakableMode, m_breakForce, m_breakTimer, m_breakPrimedEffect,
                 m_breakEffect, m_explodes, m_fuseTimer, m_fuseEffect, m_blastRadius, m_blastForce, m_blastDuration,
                 m_explosionEffect, m_explosionKillsPlayer, m_killRange, m_destructionSounds, m_windType, m_windForce,
                 m_windDistance, m_areaEffectorDefault, m_fanBlades, m_particlesWindRoot, m_particlesWindRings,
                 m_particlesWindSquibs, m_particlesWindRootLow, m_particlesWindRingsLow, m_particlesWindSquibsLow,
                 m_areaEffectorSnow, m_colliderEffectorSnow, m_colliderSnow, m_snowDrag, m_audioPitchRange,
                 m_audioVolumeRange)

    // --- For the level. Set lane, trigger and wind before the first of the other calls.
    void SetPlayerType(::PlayerType lane) { m_playerType = lane; }
    ::PlayerType PlayerType() const { return m_playerType; }
    float ExtendDeactivateRange() const;
    void EnableRendering(bool enable);
    void EnablePhysics(bool enable, bool zeroVelocities);
    void ResetProp();
    void UpdatePerTruckValues(float blastForceScale, float windForceScale, float breakForceScale,
                              float collisionForceScale, float breakTimerScale, float snowDragScale,
                              bool snowSpeciality);

    void BreakProp(Vec2 impactNormal, float impactForceSquared);
    bool IsBroken() const { return m_broken; }
    bool HasExploded() const { return m_exploded; }

    void OnWake() override;
    void OnStart() override { SetUp(); }
    void OnStep() override;
    void OnTrigger(const Trigger& trigger) override;

private:
    struct Place {
        Ref<Object> object;
        Vec3 position;  // below its parent, which may be moved
        Quat rotation;
    };

    // --- Set-up, once
    bool SetUp();  // false: it has no main body and does nothing
    void SortParts();
    void MakeTriggerLine();
    void MakeDetector();
    void MakeBlast();
    void MakeWind();
    void TuneWindParticles() const;
    void SetCollisionLayers();
    std::string LaneWord() const;
    bool IsPlayers() const;

    // --- Each step
    void LookAhead();
    void Wake();
    void Burn();
    void Explode();
    void TestBreaking();
    void PlayImpactSound() const;
    void PlayOneOf(const std::vector<SoundClipNames>& sounds) const;
    void ApplyForces() const;
    void SwitchBlast(bool isOn) const;
    void PutDebrisInPlace() const;
    void ShowEffect(ParticleSystem* effect) const;

    bool m_isSetUp = false, m_isUnusable = false;
    std::vector<Place> m_startPlaces;

    Ref<Body> m_rigidbody;
    Ref<CollisionDetector> m_collisionDetector;
    Ref<EdgeCollider> m_triggerCollider;
    Ref<AudioSource> m_audio;
    std::vector<Ref<Body>> m_masterRigidbodies;
    std::vector<Ref<TemplateLoader>> m_masterTemplateLoaders;
    std::vector<Ref<Renderer>> m_masterMeshRenderers, m_primedMeshRenderers, m_debrisMeshRenderers;
    struct DebrisPiece {
        Ref<Object> object;
        Ref<Body> body;
        Vec3 position;  // in the main body's frame
    };
    std::vector<DebrisPiece> m_debris;

    Ref<PointEffector> m_pointEffector;
    Ref<CircleCollider> m_pointEffectorCollider, m_deathTrigger;
    Ref<AreaEffector> m_areaEffectorTruck, m_areaEffectorAntenna;
    Ref<BoxCollider> m_colliderDefault, m_colliderTruck, m_colliderAntenna;
    Ref<ParticleSystem> m_explosionEffectInstance, m_fuseEffectInstance, m_breakPrimedEffectInstance,
        m_breakEffectInstance;

    bool m_activated = false, m_primed = false, m_exploded = false, m_broken = false, m_breakPrimed = false;
    float m_fuseTime = -1, m_explodeTime = -1, m_breakTime = 0;  // seconds left
    bool m_renderingEnabled = true, m_lowPower = false;

    // Of the player's truck.
    float m_collisionForceScale = 1, m_breakForceScale = 1, m_breakTimerScale = 1, m_blastForceScale = 1,
          m_windForceScale = 1;
    bool m_snowSpeciality = false;
};
