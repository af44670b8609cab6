#pragma once

#include <functional>
#include <limits>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "engine/base/Curve.h"
#include "engine/base/Maths.h"
#include "engine/scene/Component.h"
#include "game/shell/CauseOfDeath.h"
#include "game/vehicle/VehicleType.h"

class AntennaSection;
class Animator;
class Body;
class CircleCollider;
class CustomisationItem;
class ExhaustFlameController;
class GroundDetector;
class HingeJoint;
class Joint;
class Material;
class MeshRenderer;
class ParticleSystem;
class PolygonCollider;
class RagdollController;
class Shader;
class SkinnedMeshRenderer;
class TouchLook;
class TruckAudio;
class UnderCarriageController;
class WheelJoint;
struct JointMotor;

// A truck: two shells side by side, sprung wheels, a driver, an antenna with a
// mascot. One class is the player's truck, a ghost's and the one in the garage;
// whoever drives it writes LeftInput and RightInput.
//
// The rig stands in the truck's template (assets/trucks). Anchors and offsets
// are in the near shell's frame, x forward. Near is the side of the camera.
//
//   TruckController.cpp  builds the rig      TruckDriving.cpp  each physics step
//   TruckDeath.cpp       death and reset     TruckVisuals.cpp  each frame, queries
//   TruckLooks.cpp       paint, hubs, mascot, dust   TruckWater.cpp  water
class TruckController : public Component {
public:
    static constexpr int k_stepOrder = -100;  // reads the contact sensors before they clear
    static constexpr int k_lateOrder = -100;  // stands in place before the camera looks

    struct Axle {
        MEMBER_ENUM(SkidooType, None, TrackRear, TrackFront, SkiRear, SkiFront)

        Ref<Object> m_axleTransform;  // the bar between the wheels, if it shows one
        Ref<Object> m_wheelLeft, m_wheelRight;
        Ref<Object> m_wheelColliderLeft, m_wheelColliderRight;
        Ref<Object> m_wheelDebrisLeft, m_wheelDebrisRight;                    // fly off when the axle breaks
        int m_wheelLeftParticleQuality = 2, m_wheelRightParticleQuality = 2;  // 0 none, 1 low, 2 full
        float m_wheelRadius = 0.5f;                                           // taken from the wheel's collider
        bool m_isDriveAxle = true;
        SkidooType m_skidooType = SkidooType::None;
        FIELDS(m_axleTransform, m_wheelLeft, m_wheelRight, m_wheelColliderLeft, m_wheelColliderRight, m_wheelDebrisLeft,
               m_wheelDebrisRight, m_wheelLeftParticleQuality, m_wheelRightParticleQuality, m_wheelRadius,
               m_isDriveAxle, m_skidooType)

        // Found when the truck is built.
        Vec3 m_wheelLeftStartPos{0}, m_wheelRightStartPos{0};
        Ref<WheelJoint> m_wheelJointLeft, m_wheelJointRight;
        Ref<GroundDetector> m_groundDetectorLeft, m_groundDetectorRight;
        bool m_broken = false;
        std::vector<Ref<MeshRenderer>> m_wheelMeshRenderers;

        Vec3 Position() const;
    };
    struct VehicleCustomization {
        std::shared_ptr<Material> m_shellMaterial, m_accessoriesMaterial;  // the truck's own paint
        Colour m_defaultShellTint;
        FIELDS(m_defaultShellTint)
    };

    // --- The rig, as the template wires it
    Ref<Object> m_nearPhysicsShell, m_farPhysicsShell;
    std::vector<Axle> m_axles;  // front axle first
    Ref<Object> m_artShell;     // what is seen of the body
    Ref<Object> m_debrisGroup, m_character;
    Ref<Object> m_accessoriesA, m_accessoriesB, m_accessoriesC;  // of prestige 0, 1 and 2
    Ref<Object> m_defaultHub;
    float m_torsoSpringStiffness = 5, m_torsoSpringDamping = 0.4f;
    Vec2 m_torsoSpring{-0.2f, 1}, m_torsoHinge{0, 0.4f}, m_handsHinge{0.3f, 0.75f}, m_kneeHinge{0.7f, 0.55f},
        m_feetHinge{0.7f, 0.35f};
    Ref<TruckAudio> m_truckAudio;  // a template; its copy once the truck lives

    // --- How it drives. Those with a setter below reach the rig only through that.
    Vec2 m_centreOfMassOffset{0};
    float m_forwardSpeed = 1600;  // degrees/s of a wheel 1 m across; top speed = 0.00873 m/s of it
    float m_maxTorque = 200;
    float m_wheelFriction = 1;
    float m_throttleTime = 1;                                        // seconds to full torque
    float m_suspensionStiffness = 1.9f, m_suspensionDamping = 0.3f;  // Hz, ratio
    float m_wheelMass = 0.05f;
    Curve m_torqueCurve{{{0, 1, 0, 0}, {0.95f, 1, 0, -20}, {1, 0, -20, 0}}};  // over wheel speed / commanded speed
    Ref<Object> m_skidooTrack, m_skidooSkiLeft, m_skidooSkiRight;
    float m_suspensionStiffnessSki = 2, m_suspensionDampingSki = 0.8f;
    bool m_useBoatMotor = false;
    Vec2 m_boatMotorOffset{-2, -1}, m_boatMotorOffsetSubmerged{-2, -1};
    float m_maxThrust = 10, m_throttleTimeThrust = 1;
    bool m_applyForceAtMotor = false;
    float m_midAirTorque = 5;     // per kilogram
    float m_midAirMaxRotate = 2;  // degrees/s; templates say about 200, or the air control is dead
    float m_wheelParticleSizeScale = 1;
    Vec3 m_explosionOffsetDefault{-1, 0, 0};
    float m_buoyancy = 10, m_buoyancyWheels = 10, m_waterDrag = 0.5f, m_waterSkinFriction = 0.1f;  // for UpdateBuoyancy
    float m_maxFuel = 50;                                                                          // seconds of racing
    bool m_tank = false, m_skidoo = false, m_snowSpeciality = false;
    float m_tarmacFrictionScale = 1, m_iceFrictionScale = 1, m_sandFrictionScale = 1, m_sandDragScale = 0,
          m_snowFrictionScale = 1, m_snowDragScale = 1, m_mudFrictionScale = 1, m_mudDragScale = 1;
    float m_waterPoolBuoyancy = 1, m_waterPoolLinearDrag = 0.5f, m_waterPoolAngularDrag = 0.5f;
    float m_boostTime = 0;  // seconds on top of the player's own
    std::string m_boostEffect;
    float m_boostEffectFadeSpeed = 5;
    float m_spawnHeight = 2;  // of the shells above the ground at rest
    Ref<Animator> m_onCoinTrigger, m_onFuelTrigger;
    float m_coinColliderRadius = 8;
    std::vector<Ref<Body>> m_trackOnDeath;  // what the camera follows then; the torso joins them
    bool m_supercharged = false;
    bool m_dizedovOrUzuzarTruck = false;  // the one of the highway mode
    Ref<Object> m_blobShadow;
    VehicleCustomization m_customization;
    Vec3 m_cameraTrackingOffset{0};

    FIELDS_AFTER(Component, m_nearPhysicsShell, m_farPhysicsShell, m_axles, m_artShell, m_debrisGroup, m_character,
                 m_accessoriesA, m_accessoriesB, m_accessoriesC, m_defaultHub, m_torsoSpringStiffness,
                 m_torsoSpringDamping, m_torsoSpring, m_torsoHinge, m_handsHinge, m_kneeHinge, m_feetHinge,
                 m_truckAudio, m_centreOfMassOffset, m_forwardSpeed, m_maxTorque, m_wheelFriction, m_throttleTime,
                 m_suspensionStiffness, m_suspensionDamping, m_wheelMass, m_torqueCurve, m_skidooTrack, m_skidooSkiLeft,
                 m_skidooSkiRight, m_suspensionStiffnessSki, m_suspensionDampingSki, m_useBoatMotor, m_boatMotorOffset,
                 m_boatMotorOffsetSubmerged, m_maxThrust, m_throttleTimeThrust, m_applyForceAtMotor, m_midAirTorque,
                 m_midAirMaxRotate, m_wheelParticleSizeScale, m_explosionOffsetDefault, m_buoyancy, m_buoyancyWheels,
                 m_waterDrag, m_waterSkinFriction, m_maxFuel, m_tank, m_skidoo, m_snowSpeciality, m_tarmacFrictionScale,
                 m_iceFrictionScale, m_sandFrictionScale, m_sandDragScale, m_snowFrictionScale, m_snowDragScale,
                 m_mudFrictionScale, m_mudDragScale, m_waterPoolBuoyancy, m_waterPoolLinearDrag, m_waterPoolAngularDrag,
                 m_boostTime, m_boostEffect, m_boostEffectFadeSpeed, m_spawnHeight, m_onCoinTrigger, m_onFuelTrigger,
                 m_coinColliderRadius, m_trackOnDeath, m_supercharged, m_dizedovOrUzuzarTruck, m_blobShadow,
                 m_customization, m_cameraTrackingOffset)

    float WheelFriction() const { return m_wheelFriction; }
    void SetWheelFriction(float friction);
    Vec2 CentreOfMassOffset() const { return m_centreOfMassOffset; }
    void SetCentreOfMassOffset(Vec2 offset);
    float SuspensionStiffness() const { return m_suspensionStiffness; }
    void SetSuspensionStiffness(float hertz);
    float SuspensionDamping() const { return m_suspensionDamping; }
    void SetSuspensionDamping(float ratio);
    float SuspensionStiffnessSki() const { return m_suspensionStiffnessSki; }
    void SetSuspensionStiffnessSki(float hertz);
    float SuspensionDampingSki() const { return m_suspensionDampingSki; }
    void SetSuspensionDampingSki(float ratio);
    float WheelMass() const { return m_wheelMass; }
    void SetWheelMass(float kilograms);
    void UpdateSuspensionStiffness();
    void UpdateSuspensionDamping();

    // --- Whose truck it is
    bool IsPlayer() const;  // the loaded truck of the player
    bool IsInPreviewMode() const { return m_previewMode; }
    void SetInPreviewMode(bool);  // whatever is written: it stays one for good
    void DisableAllPhysics();
    void ConnectToCamera();
    void SetCollisionLayers(PlayerType playerType);
    void SetRBInterpolation(bool doInterpolation);

    // --- Driving
    bool LeftInput() const { return m_leftInput; }  // brake and reverse
    void SetLeftInput(bool isHeld) { m_leftInput = isHeld; }
    bool RightInput() const { return m_rightInput; }  // gas
    void SetRightInput(bool isHeld) { m_rightInput = isHeld; }
    void Boost();
    void RefillFuel();
    void BreakAxle(int axleIndex);
    void EnableFlame(bool emit);
    bool IsPointInWater(Vec2 point) const;
    int GetCurrentWaterSection(Vec2 point) const;  // its place in the level's HillWaterLevelSections; -1 for none
    // Nothing in the game calls this yet: the pools of our stages lift trucks by m_waterPoolBuoyancy.
    // Lifts and slows a body at points of its hull, each with its normal there, in water whose surface is given by
    // points, too. `previous` is where they were in the step before. Wheels turn, and their points don't.
    void UpdateBuoyancy(Body& body, std::span<const Vec2> points, std::span<const Vec2> normals,
                        std::span<Vec2> previous, float buoyancy, bool isWheel);

    // --- Death and reset
    void TriggerOutOfFuelDeath() { m_outOfFuelDeathTrigger = true; }
    void ForceAntennaBreak(int delay);  // in physics steps
    void SetAntennaInvincibility(bool state);
    void AttachCharacter(bool attach, Vec2 explosionPos);
    void OnDeath();  // (re)starts the way to the results
    // The whole truck at a pose, whole and alive. `angle` in degrees about z.
    void ResetPosition(bool isReplay, Vec2 position, float angle, Vec2 velocity, float angularVelocity);
    void ResetWheelPositions(Vec2 velocity, float angularVelocity);
    void ResetAntennaSections(Vec2 velocity, float angularVelocity);
    void PlayRespawnDeathEffect();
    void LoadDeathEffect();
    void UnloadDeathEffect();

    // --- Questions
    float PlayerPosition() const;  // x
    float PlayerHeight() const;
    float CourseDistance() const { return m_courseDistance; }  // furthest x of this run
    void SetCourseDistance(float distance) { m_courseDistance = distance; }
    bool IsDead() const { return m_dead; }
    float TimeOfDeath() const { return m_timeOfDeath; }
    void SetTimeOfDeath(float time) { m_timeOfDeath = time; }
    ::CauseOfDeath CauseOfDeath() const { return m_causeOfDeath; }
    void SetCauseOfDeath(::CauseOfDeath cause) { m_causeOfDeath = cause; }
    bool HasDiedOnGas() const { return m_hasDiedOnGas; }  // whatever is held by now
    float FuelLevel() const { return m_currentFuel / m_maxFuel; }
    bool IsBoosting() const { return m_boostTimer > 0; }
    float BoostLevel() const;
    float NormalizedEngineLoad() const;
    float AverageWheelSlip() const { return m_averageWheelSlip; }
    bool AreWheelsGrounded() const { return m_wheelsGrounded; }
    bool AreShellsGrounded() const { return m_shellsGrounded; }
    bool IsFrontWheelGrounded() const;
    bool IsRearWheelGrounded() const;
    bool IsInWater() const { return m_isInWater; }
    bool LandedInWater() const;
    bool LandedInMud() const;
    bool LandedInSand() const;
    bool LandedInSnow() const;
    bool IsInMud() const;
    bool IsInSnow() const;
    bool IsInView() const;
    bool ExhaustFlamesPlaying() const;
    bool HasFinished() const { return m_hasFinished; }
    void SetHasFinished(bool hasFinished) { m_hasFinished = hasFinished; }
    bool HasSetNewRecord() const { return m_hasSetNewRecord; }
    void SetHasSetNewRecord(bool hasSet) { m_hasSetNewRecord = hasSet; }
    bool UsedBrake() const { return m_usedBrake; }
    const std::string& EnvironmentType() const { return m_environmentType; }
    void SetEnvironmentType(std::string environment) { m_environmentType = std::move(environment); }
    Object* TransformNear() const { return m_nearPhysicsShell.Get(); }
    Object* TransformFar() const { return m_farPhysicsShell.Get(); }
    Body* RigidBodyNear() const { return m_rigidbodyNear.Get(); }
    Body* RigidBodyFar() const { return m_rigidbodyFar.Get(); }
    PolygonCollider* ColliderNear() const { return m_colliderNear.Get(); }
    PolygonCollider* ColliderFar() const { return m_colliderFar.Get(); }
    std::vector<Ref<GroundDetector>>& DebrisGroundDetectors() { return m_debrisGroundDetectors; }
    const std::vector<Ref<Body>>& AllRigidbodies() const { return m_allRigidbodies; }
    float WheelSeparation() const;
    void SetForceZPosition(float z) { m_forceZPosition = z; }  // of the truck object, in the next late frame

    void OnTriggerCoin();
    void OnTriggerFuel();
    Vec2 GetDebrisAveragePosition() const;
    void UpdateAxlePositions();
    static float GetPolygonColliderLength(const PolygonCollider& collider);
    static Vec2 GetPointFromDistanceAlongPolygonCollider(const PolygonCollider& collider, float sampleDistance);
    static Vec2 GetNormalFromDistanceAlongPolygonCollider(const PolygonCollider& collider, float sampleDistance);

    // --- Looks
    void EquipItem(VehicleType vehicleType, const CustomisationItem& item);
    void EquipItem(const std::string& vehicleName, const CustomisationItem& item);
    void SetPaintJob(VehicleType vehicleType, std::string setID);
    void SetPaintJob(const std::string& vehicleName, std::string setID);
    void SetHubs(std::string setID);
    void SetMascot(const std::string& setID);
    int PrestigeLevel() const { return m_prestigeLevel; }
    void SetPrestigeLevel(int level);
    void SetPrestigeMeshes();
    bool Supercharged() const { return m_supercharged; }
    void SetSupercharged(bool supercharged);
    void SetSuperchargedState(bool supercharged);
    void UpdateWheelMeshRenderers();
    void OnQualityLevelChanged(int qualityLevel);
    void LoadWheelEffects();
    void UnloadWheelEffects();

    void OnWake() override;
    void OnEnable() override;
    void OnStart() override;
    void OnStep() override;
    void OnLateFrame() override;
    void OnDestroy() override;

private:
    enum class WheelKind { Normal, Ski, NoSuspension, Runner };
    static WheelKind KindOf(const Body& wheel);
    static bool IsRunner(WheelKind kind) { return kind == WheelKind::NoSuspension || kind == WheelKind::Runner; }
    float MassOf(const Body& wheel) const;
    void EachBody(const std::function<void(Body&)>& call) const;  // shells, wheels, antenna, driver

    // Building (TruckController.cpp)
    void TakeShells();
    void TakePaint();
    void BuildDriver();
    void ConnectDriver(Body& part);
    template <class T>
    T& HoldDriver(Body& part, Vec2 at);
    void TakeSkidooWheels();
    void TakeWheel(WheelJoint& joint);
    void AddEffects();
    void TakeDebris();

    // A physics step (TruckDriving.cpp)
    void ReadSensors();
    void CatchLostWheels(size_t axleIndex);
    void CatchLostRunners();
    void GuardSpeed();
    void ThrowDust();
    void BurnFuel();
    bool SetDriveMotor();
    void TurnWheels(bool isDriving);
    void PushBoost();
    void FadeBoostEffect();
    void PushBoat();
    void LeanInAir();

    // Death (TruckDeath.cpp)
    bool CheckMascot();
    void CheckDeath(bool isMascotLost);
    void Explode(Vec3 at);
    void ShowWhatExplodes(bool isShown);
    Routine Die();

    void PlaceArtShell();
    void PlaceSkidooParts();
    void LoadWheelEffectsForSurfaceType(const std::string& surfaceType);
    static void ShowInPreview(Object& part);

    Ref<TouchLook> m_touchLook;
    std::shared_ptr<Shader> m_vehicleShellShader;
    float m_forceZPosition = std::numeric_limits<float>::quiet_NaN();
    float m_thrust = 0;
    Ref<Body> m_rigidbodyNear, m_rigidbodyFar;
    Ref<PolygonCollider> m_colliderNear, m_colliderFar;
    Ref<CircleCollider> m_coinCollider;

    std::vector<Ref<WheelJoint>> m_wheelJoints;
    std::vector<Ref<WheelJoint>> m_wheelJointsRunners;
    std::vector<float> m_wheelJointsRunnersRadii;
    std::vector<Ref<GroundDetector>> m_wheelJointsRunnersGroundDetectors;
    std::vector<Ref<GroundDetector>> m_groundDetectorsShell;  // near, far, runners

    // The wheels that carry the skidoo's belt and skis: where each begins, and what it points at.
    struct SkidooWheels {
        Ref<Object> left, right;
        float radius = 0.2f;
    };
    SkidooWheels m_skidooTrackPos, m_skidooTrackAim, m_skidooSkiPos, m_skidooSkiAim;
    Vec3 m_skiOffsetLeft{0}, m_skiOffsetRight{0};

    float m_motorSpeed = 0, m_motorTorque = 0;  // of the master motor that every driven wheel copies
    bool m_reversing = false, m_reversingBoat = false;
    bool m_leftInput = false, m_rightInput = false;
    bool m_wheelsGrounded = false, m_shellsGrounded = false, m_isInWater = false;
    float m_averageWheelSlip = 0;
    float m_currentFuel = 0;
    float m_courseDistance = 0;
    float m_boostTimer = 0;
    bool m_isReplay = false, m_previewMode = false;
    bool m_hasFinished = false, m_hasSetNewRecord = false, m_usedBrake = false;

    bool m_dead = false, m_hasDiedOnGas = false;
    bool m_ravineDeathTrigger = false, m_explosionDeathTrigger = false, m_outOfFuelDeathTrigger = false;
    int m_forceMascotBreak = -1;  // physics steps left; -1: not asked for
    float m_timeOfDeath = std::numeric_limits<float>::infinity();
    ::CauseOfDeath m_causeOfDeath = ::CauseOfDeath::None;
    RoutineId m_deathRoutine = 0;
    Ref<Object> m_deathEffect;
    bool m_bombAudioStarted = false;

    struct DriverPart {
        Ref<Body> body;
        Vec3 position;  // in the near shell's frame
        float angle;    // against the near shell's
    };
    std::vector<DriverPart> m_characterParts;
    Ref<Object> m_torso;
    std::vector<Ref<Joint>> m_characterConnections;
    Ref<SkinnedMeshRenderer> m_characterMesh;
    Ref<RagdollController> m_ragdollController;

    struct DebrisPiece {
        Ref<Object> object;
        Ref<Body> body;
        Vec3 position;  // in the near shell's frame
    };
    std::vector<DebrisPiece> m_debris;
    std::vector<Ref<GroundDetector>> m_debrisGroundDetectors;  // of m_trackOnDeath
    std::vector<Ref<AntennaSection>> m_antennaSections;
    std::vector<Ref<Body>> m_allRigidbodies;  // without the antenna
    std::vector<Ref<Joint>> m_joints;         // all of them

    std::vector<Ref<Object>> m_wheelSlipInstances;
    std::vector<Ref<Object>> m_hubs;
    std::vector<Ref<ExhaustFlameController>> m_exhaustFlameControllers;
    std::vector<Ref<ParticleSystem>> m_boostEffectParticlesAll;  // the root one first
    float m_boostEffectAlpha = 0;
    Ref<UnderCarriageController> m_underCarriage;
    std::vector<Ref<SkinnedMeshRenderer>> m_tankTracks, m_skidooTracks;
    std::string m_environmentType = "Default", m_previousEnvironmentType;
    int m_prestigeLevel = 0;
    std::shared_ptr<Material> m_blobShadowMaterial;
};
