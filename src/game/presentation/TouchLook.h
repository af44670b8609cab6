#pragma once

#include <limits>
#include <vector>

#include "engine/base/Curve.h"
#include "engine/base/Maths.h"
#include "engine/scene/Component.h"

class Camera;
class TruckController;

// Places, turns and zooms the camera of a race. Trucks connect by writing
// themselves into m_truckControllerPlayer or m_truckControllerOpponent.
//
// The truck is sampled once each physics step, and smoothed there. Each frame
// adds how far the truck as drawn is from its last step, so that it never
// judders, however frames and steps fall.
class TouchLook : public Component {
public:
    MEMBER_ENUM(TrackingMode, TrackPlayer, TrackOpponent, TrackLeader, TrackLeaderUnlessDead, TrackPlayerUnlessDead)
    MEMBER_ENUM(PositionSettings, A, B, C)
    MEMBER_ENUM(PositionBlendMode, Static, Speed, TimeFromRaceStart, DizedovOrUzuzar)

    static constexpr float k_minPositionX = -7;  // where the followed point stops before the start

    // --- By hand, with fingers or mouse; seen only while nothing is followed
    bool m_enableRotate = true, m_enablePan = true, m_enableZoom = true;
    float m_sensitivityX = 5, m_sensitivityY = 5;        // degrees per pixel and second
    float m_sensitivityPanX = 1, m_sensitivityPanY = 1;  // metres per pixel and second
    float m_maxY = 90, m_minY = -5;                      // degrees down
    bool m_invertX = false, m_invertY = false;
    float m_focusDistance = 10;  // of the point that it turns about; 0 turns on the spot

    // --- Whom to follow, and how softly
    TrackingMode m_trackingMode = TrackingMode::TrackPlayer;
    bool m_lookAtTarget = false;
    bool m_trackTarget = false;  // false holds the camera's place, while it goes on turning and zooming
    bool m_focusOnTarget = false;
    Vec3 m_targetOffset{0};  // in the truck's own axes
    bool m_useSmoothing = false;
    float m_smoothTime = 0.2f;  // s
    float m_smoothX = 0.8f, m_smoothY = 0;
    bool m_useSpring = false;
    Vec3 m_stiffness{350, 250, 100}, m_damping{30, 30, 30};
    float m_maxHillPenetration = 2;  // metres
    // So that a landing is seen before it comes: falling fast, the spring aims so many seconds
    // ahead; and on high jumps the camera stands so many times as far away, over metres of fall.
    float m_fallLead = 0;
    Curve m_jumpDistance;
    Curve m_climbLift;  // metres that the camera rises, over how far the road ahead lies above the truck

    // --- Where from: blended from start to running to dead
    PositionSettings m_positionSettings = PositionSettings::A;
    PositionBlendMode m_positionBlendMode = PositionBlendMode::TimeFromRaceStart;
    float m_blendSpeedMax = 20;  // m/s
    Curve m_blendSpeedCurve;
    // Seconds in which the view has mostly followed a higher or a lower speed; 0: at once. Without
    // them every landing and every crash jerks it.
    float m_widenTime = 0, m_narrowTime = 0;
    float m_blendTime = 5, m_blendTimeDead = 1.5f;  // s
    Curve m_blendTimeCurve;
    Vec3 m_cameraOffsetStartA{0}, m_cameraRotationStartA{0}, m_cameraOffsetA{0}, m_cameraRotationA{0},
        m_cameraOffsetDeadA{0}, m_cameraRotationDeadA{0};
    float m_horizontalFovStartA = 70, m_horizontalFovA = 70, m_horizontalFovDeadA = 70;
    Vec3 m_cameraOffsetStartB{0}, m_cameraRotationStartB{0}, m_cameraOffsetB{0}, m_cameraRotationB{0},
        m_cameraOffsetDeadB{0}, m_cameraRotationDeadB{0};
    float m_horizontalFovStartB = 70, m_horizontalFovB = 68, m_horizontalFovDeadB = 70;
    Vec3 m_cameraOffsetStartC{0}, m_cameraRotationStartC{0}, m_cameraOffsetC{0}, m_cameraRotationC{0},
        m_cameraOffsetDeadC{0}, m_cameraRotationDeadC{0};
    float m_horizontalFovStartC = 70, m_horizontalFovC = 63, m_horizontalFovDeadC = 70;

    // --- Inside a loop it stands still, so far from the loop's middle on the ground. 0: it goes on following
    Vec3 m_cameraOffsetLoop{0}, m_cameraRotationLoop{0};
    float m_horizontalFovLoop = 70;

    // --- While boosting. The curve out must end at 0: it is read there between boosts.
    Curve m_boostBlendCurveIn, m_boostBlendCurveOut;
    Vec3 m_cameraOffsetBoost{0}, m_cameraRotationBoost{0};
    float m_horizontalFovBoost = 75;
    Curve m_cameraShakeX, m_cameraShakeZ;  // degrees over game time
    float m_cameraShakeScale = 0;

    // --- The highway's own view
    Curve m_cameraOffsetXIntro, m_cameraOffsetZIntro, m_cameraOffsetXBoost, m_cameraOffsetZBoost;
    float m_introDuration = 1, m_boostDuration = 1;  // s
    Vec3 m_cameraOffsetHighway{0}, m_cameraRotationHighway{0};
    float m_horizontalFovHighway = 65;

    FIELDS_AFTER(Component, m_enableRotate, m_enablePan, m_enableZoom, m_sensitivityX, m_sensitivityY,
                 m_sensitivityPanX, m_sensitivityPanY, m_maxY, m_minY, m_invertX, m_invertY, m_focusDistance,
                 m_trackingMode, m_lookAtTarget, m_trackTarget, m_focusOnTarget, m_targetOffset, m_useSmoothing,
                 m_smoothTime, m_smoothX, m_smoothY, m_useSpring, m_stiffness, m_damping, m_maxHillPenetration,
                 m_fallLead, m_jumpDistance, m_climbLift, m_positionSettings, m_positionBlendMode, m_blendSpeedMax,
                 m_blendSpeedCurve, m_widenTime, m_narrowTime, m_blendTime, m_blendTimeDead, m_blendTimeCurve,  //
                 m_cameraOffsetStartA, m_cameraRotationStartA, m_horizontalFovStartA, m_cameraOffsetA,
                 m_cameraRotationA, m_horizontalFovA, m_cameraOffsetDeadA, m_cameraRotationDeadA, m_horizontalFovDeadA,
                 m_cameraOffsetStartB, m_cameraRotationStartB, m_horizontalFovStartB, m_cameraOffsetB,
                 m_cameraRotationB, m_horizontalFovB, m_cameraOffsetDeadB, m_cameraRotationDeadB, m_horizontalFovDeadB,
                 m_cameraOffsetStartC, m_cameraRotationStartC, m_horizontalFovStartC, m_cameraOffsetC,
                 m_cameraRotationC, m_horizontalFovC, m_cameraOffsetDeadC, m_cameraRotationDeadC, m_horizontalFovDeadC,
                 m_cameraOffsetLoop, m_cameraRotationLoop, m_horizontalFovLoop,  //
                 m_boostBlendCurveIn, m_boostBlendCurveOut, m_cameraOffsetBoost, m_cameraRotationBoost,
                 m_horizontalFovBoost, m_cameraShakeX, m_cameraShakeZ, m_cameraShakeScale, m_cameraOffsetXIntro,
                 m_cameraOffsetZIntro, m_cameraOffsetXBoost, m_cameraOffsetZBoost, m_introDuration, m_boostDuration,
                 m_cameraOffsetHighway, m_cameraRotationHighway, m_horizontalFovHighway)

    // --- Written by the trucks
    Ref<TruckController> m_truckControllerPlayer, m_truckControllerOpponent;
    bool m_resetSpring = false;  // the next step puts the camera on the truck at once

    TruckController* FollowedTruck() const { return m_truckController.Get(); }
    void UpdateTrackingTarget();
    void SetTrackingTarget(bool trackOpponent);  // whatever the mode says, until the next step

    void TriggerIntroCamera();
    void TriggerBoostCamera(float duration);  // 0 or less: as long as the last one
    void Reset();                             // ends any boost
    void SetCombinedHillCurve(Curve heightByX);
    bool IsBoosting() const { return m_isBoosting; }
    void SetIsBoosting(bool isBoosting) { m_isBoosting = isBoosting; }

    // --- What the settings ask for now. Fields of view are degrees across the picture's width.
    float HorizontalFov() const;
    void SetHorizontalFov(float degrees);
    float GetHorizontalFov() const;
    Vec3 GetCameraOffset() const;
    Vec3 GetCameraRotation() const;
    float GetBlend(float blend) const;
    float GetScreenRatio() const;

    void RotateCamera(float dx, float dy);
    void PanCamera(float dx, float dy);
    void ZoomCamera(float delta);

    static constexpr int k_stepOrder = 1000;  // after the trucks
    static constexpr int k_lateOrder = 1000;  // after how trucks look, before whatever reads the camera
    void OnWake() override;
    void OnStep() override;
    void OnLateFrame() override;

private:
    struct View {
        Vec3 offset, rotation;
        float fov;
    };
    struct Views {
        View start, running, dead;
    };
    static View Mix(const View& a, const View& b, float share);
    Views SelectedViews() const;
    View CurrentView() const;

    Vec3 OffsetsInWorld() const;
    Vec2 MiddleOfBodies() const;
    void ClampToHill(Vec3& point) const;
    float FallAhead() const;
    float ClimbAhead() const;
    void StepBackFromJumps();
    void RiseOnClimbs();
    void StandStillAtLoops();
    void WidenWithSpeed();
    void EnableSmoothCamera();
    void SmoothFollowCamera(Vec3 target);
    void SpringFollowCamera(Vec3 target, float seconds);
    float ShareOfStep() const;  // that has passed at this frame
    void UpdateBlends();
    void ReadHands();

    Ref<Camera> m_camera;
    Ref<TruckController> m_truckController;
    Ref<Object> m_target;  // what is drawn of it

    Vec2 m_lastClickPos{0};
    float m_lastPinchDistanceSqr = 0;

    Vec3 m_targetLastFrame{0}, m_lookAtLastFrame{0};
    bool m_smoothingEnabled = false;
    std::vector<Vec3> m_targetPosArray;  // oldest first
    Vec3 m_averageFixedPos{0}, m_cameraVelocity{0};
    Vec3 m_targetFixedPos{0}, m_springFixedPos{0};          // of the last step
    Vec3 m_targetFixedPosPrev{0}, m_springFixedPosPrev{0};  // of the one before
    // Comes softly to what is wanted, in steps.
    struct Eased {
        float now = 0, before = 0, speed = 0;
        void Step(float wanted, float haste);  // mostly there after 3 / haste seconds; 0: at once
        float OnItsWay(float share) const { return before + (now - before) * share; }
    };
    Eased m_distance{1, 1};               // times the usual one
    Eased m_pace;                         // part of m_blendSpeedMax
    Eased m_lift;                         // metres, on climbs
    Eased m_atLoop;                       // 1: stands still there
    Vec3 m_loop{0};                       // its middle on the ground
    double m_stepTime = 0;                // game time of the last step
    Ref<TruckController> m_sampledTruck;  // whose points these are
    bool m_isDebrisSampled = false;       // or those of what is left of it

    float m_cameraSettingsBlend = 0, m_cameraSettingsBlendDead = 0;
    View m_boostStart{};
    static constexpr double k_never = std::numeric_limits<double>::infinity();
    double m_startTimeIntro = k_never, m_startTimeBoost = k_never, m_endTimeBoost = -k_never;  // game time
    float m_blendIntro = 0, m_blendBoost = 0;
    Curve m_combinedHillCurve;
    float m_maxPositionX = std::numeric_limits<float>::infinity();
    bool m_isBoosting = false;
};
