/*
 * Moves a race camera after a truck, or after the debris of a wrecked one. OnWake finds the camera
 * and the trucks, and OnStep samples the followed point at the fixed rate and feeds it to the
 * average, the spring and the eased values. OnLateFrame then takes the point as drawn, adds how
 * far the spring or the average lags behind it, and mixes offset, rotation and field of view in
 * CurrentView. The two share the points of the last two steps, so those must be stored in order
 * before a frame mixes between them. Hand input moves the same object first, and following then
 * overwrites it.
 */
#include "game/presentation/TouchLook.h"

#include <algorithm>
#include <cmath>
#include <glm/ext/quaternion_trigonometric.hpp>
#include <glm/geometric.hpp>

#include "engine/input/Input.h"
#include "engine/physics/Body.h"
#include "engine/render/Camera.h"
#include "engine/scene/World.h"
#include "foundation/CurveUtils.h"
#include "game/shell/Game.h"
#include "game/shell/Player.h"
#include "game/track/Level.h"
#include "game/track/obstacles/LoopSection.h"
#include "game/vehicle/GroundDetector.h"
#include "game/vehicle/Truck.h"
#include "game/vehicle/TruckController.h"

COMPONENT(TouchLook)

namespace {

// Metres before the end of the ground at which the camera stops.
constexpr float k_endMargin = 8;

// m/s. Slower falls are waves of the road, and the camera would nod at each of them.
constexpr float k_fastFall = 3;

// A shake has no end: its keys repeat.
float ShakeAt(const Curve& shake, double time) {
    // Time is wrapped while still a double, so a long game does not make the shake coarse. With a
    // last key at 2 s, 7.5 s reads the curve at 1.5 s. A curve whose last key is at 0 is read at
    // 0, as fmod by zero would give NaN.
    if (shake.Keys().empty()) return 0;
    const float length = shake.Keys().back().time;
    return shake.At(length > 0 ? static_cast<float>(std::fmod(time, length)) : 0);
}

// The test for pieces also guards the division in MiddleOfDrawnDebris, which must not be called
// without any.
bool FollowsDebris(TruckController& truck) { return truck.IsDead() && !truck.DebrisGroundDetectors().empty(); }

// As drawn in this frame; the truck itself knows where the debris was in the last step.
Vec2 MiddleOfDrawnDebris(TruckController& truck) {
    // A piece that fell into a ravine counts at the place where it touched the trigger, so it does
    // not drag the middle down with it. A recorded place of exactly (0, 0) is taken as none, and
    // the piece then counts where it is.
    Vec2 sum(0);
    for (const Ref<GroundDetector>& piece : truck.DebrisGroundDetectors()) {
        const Vec2 fell = piece->RavineDeathTriggeredPosition();
        const bool hasFallen = piece->HasTouchedRavineDeathTrigger() && fell != Vec2(0);
        sum += hasFallen ? fell : Vec2(piece->GetObject().Position());
    }
    return sum / static_cast<float>(truck.DebrisGroundDetectors().size());
}

float DepthOf(const TruckController& truck) {
    return (truck.TransformNear()->Position().z + truck.TransformFar()->Position().z) / 2;
}

}  // namespace

// --- Whom to follow

void TouchLook::OnWake() {
    // Must come first: without m_camera, setting the field of view does nothing.
    m_camera = Find<Camera>();
    SetHorizontalFov(GetHorizontalFov());

    if (Game::Exists()) {
        Truck* truck = Game::Player() ? Game::Player()->LoadedTruck() : nullptr;
        // With no loaded truck in the game, a truck controller found in the world takes the
        // player's place.
        m_truckControllerPlayer = truck ? truck->TruckController() : GetWorld().Find<TruckController>();
        if (Level* level = Game::Level()) m_truckControllerOpponent = level->OpponentTruckController();
        for (const auto& candidate : {m_truckControllerPlayer, m_truckControllerOpponent}) {
            if (candidate) candidate->ConnectToCamera();
        }
    }

    UpdateTrackingTarget();
    if (!m_target) return;
    m_targetLastFrame = m_target->Position();
    // Spring and target begin at the same point, so the lag that frames add is zero until the
    // first step.
    m_targetFixedPos = m_targetFixedPosPrev = m_springFixedPos = m_springFixedPosPrev = m_targetLastFrame;
    m_lookAtLastFrame = m_target->Position() + OffsetsInWorld();
}

// With one truck there is no choice and the mode is not looked at. With two, say the opponent
// leads but is dead: TrackLeader follows the opponent, TrackLeaderUnlessDead the player.
void TouchLook::UpdateTrackingTarget() {
    TruckController* player = m_truckControllerPlayer.Get();
    TruckController* opponent = m_truckControllerOpponent.Get();
    if (!player && !opponent) return;

    TruckController* followed = player ? player : opponent;
    if (player && opponent) {
        // Once both are dead the camera stays with the one it had, rather than swing from wreck to
        // wreck.
        if (player->IsDead() && opponent->IsDead()) return;
        const bool isBehind = opponent->PlayerPosition() > player->PlayerPosition();
        bool isOpponent = false;
        switch (m_trackingMode) {
            case TrackingMode::TrackPlayer: break;
            case TrackingMode::TrackOpponent: isOpponent = true; break;
            case TrackingMode::TrackLeader: isOpponent = isBehind; break;
            case TrackingMode::TrackLeaderUnlessDead: isOpponent = isBehind && !opponent->IsDead(); break;
            case TrackingMode::TrackPlayerUnlessDead: isOpponent = player->IsDead(); break;
        }
        followed = isOpponent ? opponent : player;
    }
    m_truckController = followed;
    m_target = followed->m_artShell;
}

// A side without a truck clears the target, and the next frame or step then chooses again by the
// mode.
void TouchLook::SetTrackingTarget(bool trackOpponent) {
    m_truckController = trackOpponent ? m_truckControllerOpponent : m_truckControllerPlayer;
    m_target = m_truckController ? m_truckController->m_artShell : nullptr;
}

// Needs both m_target and m_truckController. The first offset turns with the truck, while the
// second is added along the world's axes.
Vec3 TouchLook::OffsetsInWorld() const {
    return m_target->DirectionToWorld(m_targetOffset) + m_truckController->m_cameraTrackingOffset;
}

Vec2 TouchLook::MiddleOfBodies() const {
    return (m_truckController->RigidBodyNear()->Position() + m_truckController->RigidBodyFar()->Position()) / 2.0f;
}

// With the hill at 10 m and 2 m of penetration, a point at 5 m is lifted to 8 m. Height is read at
// x before x is held back. The inner max keeps the upper limit from falling below the lower one on
// a very short track, which std::clamp does not allow. Without a curve neither axis is limited.
void TouchLook::ClampToHill(Vec3& point) const {
    if (m_combinedHillCurve.Keys().empty()) return;
    point.y = std::max(point.y, m_combinedHillCurve.At(point.x) - m_maxHillPenetration);
    point.x = std::clamp(point.x, k_minPositionX, std::max(m_maxPositionX, k_minPositionX));
}

void TouchLook::SetCombinedHillCurve(Curve heightByX) {
    m_combinedHillCurve = std::move(heightByX);
    // Key times are metres along the track: a last key at 500 stops the followed point at 492. An
    // empty curve leaves the old limit, which ClampToHill then does not read.
    if (!m_combinedHillCurve.Keys().empty()) m_maxPositionX = m_combinedHillCurve.Keys().back().time - k_endMargin;
}

// Metres from the top of this jump down to where it will end. The same all the
// way through the air; 0 on wheels.
float TouchLook::FallAhead() const {
    // Follows the parabola in strides until it is under the road or about 3 s have passed, then
    // adds the height of the top above the truck. That is speed² / 2g, the same rising or falling:
    // at 9.81 m/s either way the top is 4.9 m above, and with a landing 2 m below the truck the
    // result is about 6.9.
    if (m_truckController->IsDead() || m_truckController->AreWheelsGrounded() || m_combinedHillCurve.Keys().empty())
        return 0;
    constexpr float k_gravity = 9.81f, k_stride = 0.1f, k_longest = 3;  // m/s², s, s
    const Vec2 from = MiddleOfBodies(), speed = m_truckController->RigidBodyNear()->Velocity();
    Vec2 at = from;
    for (float time = 0; time < k_longest && at.y > m_combinedHillCurve.At(at.x); time += k_stride) {
        at = from + speed * time - Vec2(0, k_gravity / 2 * time * time);
    }
    return from.y + speed.y * speed.y / (2 * k_gravity) - at.y;
}

// Metres from the truck up to the highest place of the road in sight.
float TouchLook::ClimbAhead() const {
    if (m_combinedHillCurve.Keys().empty()) return 0;
    constexpr float k_sight = 30, k_stride = 5;  // metres
    const Vec2 from = MiddleOfBodies();
    // Starting from the truck's own height keeps the result from going below 0 on a descent. From
    // 10 m, with samples of 12, 15 and 14 m ahead, it is 5.
    float highest = from.y;
    for (float ahead = k_stride; ahead <= k_sight; ahead += k_stride) {
        highest = std::max(highest, m_combinedHillCurve.At(from.x + ahead));
    }
    return highest - from.y;
}

void TouchLook::Eased::Step(float wanted, float haste) {
    constexpr auto k_seconds = static_cast<float>(World::k_step);
    // Kept even when the value jumps at once, so that frames still glide from the old value to the
    // new one within the step.
    before = now;
    if (haste <= 0) {
        now = wanted;
        return;
    }
    // A critically damped spring, which settles without swinging past what is wanted. From rest it
    // has covered about four fifths of the way after 3 / haste seconds. Haste times a step must
    // stay small, or the sum no longer follows that curve.
    speed += haste * (haste * (wanted - now) - 2 * speed) * k_seconds;
    now += speed * k_seconds;
}

void TouchLook::StepBackFromJumps() {
    constexpr float k_haste = 4.5f;  // 1/s
    // The result multiplies the view's offset in OnLateFrame: 1.5 turns 20 m of distance into 30.
    // No curve means the usual distance.
    m_distance.Step(m_jumpDistance.Keys().empty() ? 1 : m_jumpDistance.At(FallAhead()), k_haste);
}

void TouchLook::RiseOnClimbs() {
    constexpr float k_haste = 3;  // 1/s
    m_lift.Step(m_climbLift.Keys().empty() ? 0 : m_climbLift.At(ClimbAhead()), k_haste);
}

// Only one loop at a time: the next one waits until the camera has left the last.
void TouchLook::StandStillAtLoops() {
    constexpr float k_haste = 3.2f;  // 1/s
    const Level* level = m_cameraOffsetLoop == Vec3(0) ? nullptr : Game::Level();
    const LoopSection* loop = level ? level->LoopAround(MiddleOfBodies().x) : nullptr;
    // A new foot is taken only while the loop weighs under 1%, since OnLateFrame pulls the camera
    // towards m_loop by that weight and a change in the middle would jerk it. Until then a
    // different loop asks for 0 in the next line, which lets the weight run down.
    if (loop && m_atLoop.now < 0.01f) m_loop = loop->Foot();
    m_atLoop.Step(loop && loop->Foot() == m_loop ? 1 : 0, k_haste);
}

void TouchLook::WidenWithSpeed() {
    // Measures the spring and not the truck, so jolts are already softened. It must run after
    // SpringFollowCamera, when the two points lie one step apart. With m_blendSpeedMax at 20, a
    // spring moving at 10 m/s asks for 0.5.
    const float moved = glm::length(Vec2(m_springFixedPos - m_springFixedPosPrev));
    const float wanted = CurveUtils::Clamp01(moved / (m_blendSpeedMax * static_cast<float>(World::k_step)));
    const float time = wanted > m_pace.now ? m_widenTime : m_narrowTime;
    // Turns seconds into haste: a time of 1.5 s gives 2 per second, and 0 makes the pace jump.
    m_pace.Step(wanted, time > 0 ? 3 / time : 0);
}

// --- Each physics step

void TouchLook::OnStep() {
    UpdateTrackingTarget();
    if (!m_truckController || !m_target) return;

    const bool isDebris = FollowsDebris(*m_truckController);
    // True when the truck changes, and also when the same truck goes over to its debris or back,
    // for the sampled point leaps in both cases.
    const bool isSomethingElse = m_sampledTruck != m_truckController || m_isDebrisSampled != isDebris;
    m_sampledTruck = m_truckController;
    m_isDebrisSampled = isDebris;
    const Vec2 middle = isDebris ? m_truckController->GetDebrisAveragePosition() : MiddleOfBodies();
    Vec3 point(middle, DepthOf(*m_truckController));
    // Before the offsets are added, so that the hill limits the place of the truck and not the
    // point the camera aims at.
    ClampToHill(point);
    point += OffsetsInWorld();

    // Switching smoothing on fills the samples afresh, or the average would begin with places from
    // when it was last in use.
    if (m_useSmoothing && !m_smoothingEnabled) EnableSmoothCamera();
    if (m_useSmoothing) SmoothFollowCamera(point);
    m_smoothingEnabled = m_useSmoothing;

    if (!m_useSpring) return;
    // ShareOfStep measures from here, so it must belong to the same step as the points stored
    // below.
    m_stepTime = GetWorld().Time().game;
    // Something else, a wreck's driver say, comes in as if it had always moved along like this.
    m_targetFixedPosPrev = isSomethingElse ? point - (m_targetFixedPos - m_targetFixedPosPrev) : m_targetFixedPos;
    m_targetFixedPos = point;
    m_springFixedPosPrev = m_springFixedPos;
    StepBackFromJumps();
    RiseOnClimbs();
    StandStillAtLoops();
    if (m_resetSpring) {
        // With all of them on the same point the spring has no lag, and the next frame shows the
        // truck exactly where the view wants it.
        m_springFixedPos = m_springFixedPosPrev = m_targetFixedPosPrev = point;
        m_cameraVelocity = Vec3(0);  // or it swings on from the place where the truck died
        m_distance = {1, 1};
        m_pace = m_lift = m_atLoop = {};
    } else {
        // With m_fallLead at 0.2, falling at 10 m/s aims 0.2 × 7 = 1.4 m lower, and falling at 2
        // m/s changes nothing. m_targetFixedPos was stored before this, so the lead shows up in
        // the picture as part of the spring's lag.
        const float fall = isDebris ? 0 : m_truckController->RigidBodyNear()->Velocity().y + k_fastFall;
        point.y += m_fallLead * std::min(fall, 0.0f);
        SpringFollowCamera(point, static_cast<float>(World::k_step));
        WidenWithSpeed();
    }
    m_resetSpring = false;
}

void TouchLook::EnableSmoothCamera() {
    // The small subtraction keeps rounding from adding a sample: with steps of 0.02 s, 0.2f / 0.02
    // comes out a hair above 10 and would be rounded up to 11. At least one sample is kept below,
    // for back() and the division in SmoothFollowCamera. The z of 0 does not matter, as frames use
    // x and y of the average.
    const auto samples = static_cast<size_t>(std::ceil(m_smoothTime / World::k_step - 1e-4));
    m_averageFixedPos = Vec3(MiddleOfBodies(), 0) + OffsetsInWorld();
    m_targetPosArray.assign(std::max<size_t>(samples, 1), m_averageFixedPos);
    m_smoothingEnabled = true;
}

void TouchLook::SmoothFollowCamera(Vec3 target) {
    // Drops the oldest sample; the last slot is then free to be overwritten.
    std::shift_left(m_targetPosArray.begin(), m_targetPosArray.end(), 1);
    m_targetPosArray.back() = target;
    Vec3 sum(0);
    for (const Vec3& sample : m_targetPosArray) sum += sample;
    m_averageFixedPos = sum / static_cast<float>(m_targetPosArray.size());
}

void TouchLook::SpringFollowCamera(Vec3 target, float seconds) {
    const Vec3 stiffness = m_stiffness * (m_truckController->IsDead() ? 0.75f : 1.0f);
    for (const int axis : {0, 1}) {
        float& position = m_springFixedPos[axis];
        float& velocity = m_cameraVelocity[axis];
        // Velocity is updated first and the new one moves the position, which keeps a stiff spring
        // steadier than the other order. Behind a target moving at a steady 20 m/s, stiffness 350
        // and damping 30 leave a gap of 30 × 20 / 350, about 1.7 m. Depth is not sprung but
        // copied.
        velocity += (stiffness[axis] * (target[axis] - position) - m_damping[axis] * velocity) * seconds;
        position += velocity * seconds;
    }
    m_springFixedPos.z = target.z;
}

// --- Each frame

void TouchLook::OnLateFrame() {
    // Before following, which sets the angles again below and, with m_trackTarget, the place too.
    // Without a target this is all that moves the camera.
    ReadHands();
    if (!m_target) UpdateTrackingTarget();  // a frame may come before the first step
    if (!m_target || !m_truckController) return;
    TruckController& truck = *m_truckController;

    Vec3 point(FollowsDebris(truck) ? MiddleOfDrawnDebris(truck) : Vec2(m_target->Position()), DepthOf(truck));
    ClampToHill(point);
    point += OffsetsInWorld();
    float distance = 1, atLoop = 0;
    if (m_useSpring) {
        // Both on their way from the step before: otherwise the truck would jump on the picture at each step.
        const float share = ShareOfStep();
        const auto onItsWay = [&](Vec3 from, Vec3 to) { return from + (to - from) * share; };
        // Adds the spring's lag to the truck as drawn. If the spring went from 9 to 10 and the
        // sample from 10 to 12, halfway the lag is 9.5 - 11 = -1.5, so a truck drawn at 11.1 is
        // followed at 9.6.
        point += onItsWay(m_springFixedPosPrev, m_springFixedPos) - onItsWay(m_targetFixedPosPrev, m_targetFixedPos);
        point.y += m_lift.OnItsWay(share);
        distance = m_distance.OnItsWay(share);
        atLoop = m_atLoop.OnItsWay(share);
    } else if (m_useSmoothing && m_smoothingEnabled) {
        // The lag of the average behind the newest sample. If that is 3 m, a m_smoothX of 0.8
        // takes 2.4 m of it, and a m_smoothY of 0 leaves the height unsmoothed.
        const Vec3 behind = m_averageFixedPos - m_targetPosArray.back();
        point.x += behind.x * CurveUtils::Clamp01(m_smoothX);
        point.y += behind.y * CurveUtils::Clamp01(m_smoothY);
    }

    // Must precede CurrentView, which reads these blends.
    UpdateBlends();
    // The point looked at moves by as much as the followed one, so it keeps its distance from it.
    // The old point is needed here and may be replaced only afterwards.
    m_lookAtLastFrame += point - m_targetLastFrame;
    m_targetLastFrame = point;

    View view = CurrentView();
    // Depth is put on the negative side whatever its sign, so 3 and -3 both give -3. Jumps stretch
    // the offset alone, not the angles.
    Vec3 place = Vec3(Vec2(point), -std::abs(point.z)) + view.offset * distance;
    if (atLoop > 0) {
        // At a weight of 1 the truck's place drops out altogether and the camera stands at the
        // loop's foot plus its offset.
        place += (m_loop + m_cameraOffsetLoop - place) * atLoop;
        view = Mix(view, {{}, m_cameraRotationLoop, m_horizontalFovLoop}, atLoop);
    }
    Object& eye = GetObject();
    if (m_trackTarget) eye.SetPosition(place);
    eye.SetAngles(view.rotation);
    SetHorizontalFov(view.fov);
    // Comes last, since it replaces the angles set above and needs the final place.
    if (m_lookAtTarget) eye.LookAt(m_lookAtLastFrame);
}

float TouchLook::ShareOfStep() const {
    // A frame that comes later than one step after the last sample holds at 1 instead of running
    // on past it.
    return CurveUtils::Clamp01(static_cast<float>((GetWorld().Time().game - m_stepTime) / World::k_step));
}

void TouchLook::UpdateBlends() {
    const double now = GetWorld().Time().game;
    const Level* level = Game::Level();
    const bool isRacing = level && level->HasRaceStarted();
    // Not limited here: it grows beyond 1 and CurrentView clamps it after the curve. With 1.5 s of
    // blending it is 0.5 after 0.75 s.
    m_cameraSettingsBlendDead = isRacing && level->PlayerIsDead()
                                    ? (static_cast<float>(now) - level->PlayerTimeOfDeath()) / m_blendTimeDead
                                    : 0;

    switch (m_positionBlendMode) {
        case PositionBlendMode::Speed: m_cameraSettingsBlend = m_pace.OnItsWay(ShareOfStep()); break;
        case PositionBlendMode::TimeFromRaceStart:
            m_cameraSettingsBlend = isRacing ? level->RaceTime() / m_blendTime : 0;
            break;
        case PositionBlendMode::DizedovOrUzuzar:
            // Before the first trigger the start time is infinite, so the share is clamped to 0.
            m_blendIntro = CurveUtils::Clamp01(static_cast<float>((now - m_startTimeIntro) / m_introDuration));
            m_blendBoost = CurveUtils::Clamp01(static_cast<float>((now - m_startTimeBoost) / m_boostDuration));
            [[fallthrough]];
        case PositionBlendMode::Static:
            // GetBlend passes 1 through unchanged in these modes, so Static shows the running
            // view, dead or alive.
            m_cameraSettingsBlend = 1;
            m_cameraSettingsBlendDead = 0;
            break;
    }
}

// --- What the settings ask for

float TouchLook::GetBlend(float blend) const {
    // The curve of the mode shapes both blends, the one towards running and the one towards dead.
    switch (m_positionBlendMode) {
        case PositionBlendMode::TimeFromRaceStart: return m_blendTimeCurve.At(blend);
        case PositionBlendMode::Speed: return m_blendSpeedCurve.At(blend);
        default: return blend;
    }
}

TouchLook::View TouchLook::Mix(const View& a, const View& b, float share) {
    // Angles are mixed as plain numbers, not by the shorter way round: halfway from 350 to 10 is
    // 180. Settings that are blended should therefore lie close together.
    return {a.offset + (b.offset - a.offset) * share, a.rotation + (b.rotation - a.rotation) * share,
            a.fov + (b.fov - a.fov) * share};
}

TouchLook::Views TouchLook::SelectedViews() const {
    switch (m_positionSettings) {
        case PositionSettings::B:
            return {{m_cameraOffsetStartB, m_cameraRotationStartB, m_horizontalFovStartB},
                    {m_cameraOffsetB, m_cameraRotationB, m_horizontalFovB},
                    {m_cameraOffsetDeadB, m_cameraRotationDeadB, m_horizontalFovDeadB}};
        case PositionSettings::C:
            return {{m_cameraOffsetStartC, m_cameraRotationStartC, m_horizontalFovStartC},
                    {m_cameraOffsetC, m_cameraRotationC, m_horizontalFovC},
                    {m_cameraOffsetDeadC, m_cameraRotationDeadC, m_horizontalFovDeadC}};
        default:
            return {{m_cameraOffsetStartA, m_cameraRotationStartA, m_horizontalFovStartA},
                    {m_cameraOffsetA, m_cameraRotationA, m_horizontalFovA},
                    {m_cameraOffsetDeadA, m_cameraRotationDeadA, m_horizontalFovDeadA}};
    }
}

TouchLook::View TouchLook::CurrentView() const {
    const double now = GetWorld().Time().game;
    const Vec3 shake(ShakeAt(m_cameraShakeX, now), 0, ShakeAt(m_cameraShakeZ, now));
    if (m_positionBlendMode == PositionBlendMode::DizedovOrUzuzar) {
        const float x = m_cameraOffsetXIntro.At(m_blendIntro) + m_cameraOffsetXBoost.At(m_blendBoost);
        const float z = m_cameraOffsetZIntro.At(m_blendIntro) + m_cameraOffsetZBoost.At(m_blendBoost);
        return {m_cameraOffsetHighway + Vec3(x, 0, z), m_cameraRotationHighway + shake, m_horizontalFovHighway};
    }

    const View boost{m_cameraOffsetBoost, m_cameraRotationBoost, m_horizontalFovBoost};
    // An empty window, with start equal to end, also keeps the next line from dividing by a length
    // of 0.
    if (m_startTimeBoost <= now && now < m_endTimeBoost) {
        const auto passed = static_cast<float>((now - m_startTimeBoost) / m_boostDuration);
        View view = Mix(m_boostStart, boost, CurveUtils::Clamp01(m_boostBlendCurveIn.At(std::max(passed, 0.0f))));
        view.rotation += shake * m_cameraShakeScale;
        return view;
    }
    const Views views = SelectedViews();
    const View running = Mix(views.start, views.running, CurveUtils::Clamp01(GetBlend(m_cameraSettingsBlend)));
    const View base = Mix(running, views.dead, CurveUtils::Clamp01(GetBlend(m_cameraSettingsBlendDead)));
    // The curve out is read in seconds and held at 1 s. Before the first boost the end time is
    // minus infinity, which gives 1 as well.
    const auto since = static_cast<float>(std::min(now - m_endTimeBoost, 1.0));
    return Mix(base, boost, CurveUtils::Clamp01(m_boostBlendCurveOut.At(since)));
}

Vec3 TouchLook::GetCameraOffset() const { return CurrentView().offset; }
Vec3 TouchLook::GetCameraRotation() const { return CurrentView().rotation; }
float TouchLook::GetHorizontalFov() const { return CurrentView().fov; }

// Height / width. The odd values for 3:2 and 4:3 show a little more to the sides there. Pictures narrower than an
// upright phone show less, for no camera can open to half a turn.
float TouchLook::GetScreenRatio() const {
    if (!m_camera) return 1;
    // A picture of 1920 × 1080 gives 0.5625, so 70 degrees across become about 39 for the camera.
    // The cap of 7/3 turns 75 degrees into 175, still under half a turn.
    const float ratio = static_cast<float>(m_camera->PixelHeight()) / static_cast<float>(m_camera->PixelWidth());
    if (std::abs(ratio - 0.66667f) < 0.0001f) return 0.6607f;
    if (std::abs(ratio - 0.75f) < 0.0001f) return 0.7286f;
    return std::min(ratio, 7 / 3.0f);
}

float TouchLook::HorizontalFov() const { return m_camera ? m_camera->m_fieldOfView / GetScreenRatio() : 0; }
void TouchLook::SetHorizontalFov(float degrees) {
    if (m_camera) m_camera->m_fieldOfView = GetScreenRatio() * degrees;
}

// --- Boosts

void TouchLook::TriggerIntroCamera() { m_startTimeIntro = GetWorld().Time().game; }

void TouchLook::TriggerBoostCamera(float duration) {
    // Must be read before the times below change, or it would already describe the new boost. The
    // field of view comes from the camera itself, so the boost widens from what is on the picture.
    const View now = CurrentView();  // of the boost before, if that still runs
    m_boostStart = {now.offset, now.rotation, HorizontalFov()};
    m_startTimeBoost = GetWorld().Time().game;
    if (duration > 0) m_boostDuration = duration;
    m_endTimeBoost = m_startTimeBoost + m_boostDuration;
}

void TouchLook::Reset() {
    m_boostDuration = 0;
    m_startTimeBoost = m_endTimeBoost = 0;
}

// --- By hand

void TouchLook::ReadHands() {
    const Input& input = GetWorld().Service<Input>();
    const std::vector<Touch>& touches = input.Touches();
    const auto hasMoved = [](const Touch& touch) { return touch.phase == TouchPhase::Moved; };

    if (touches.size() == 1) {
        if (hasMoved(touches[0])) RotateCamera(-touches[0].delta.x, -touches[0].delta.y);
        return;
    }
    if (touches.size() == 2) {
        const Vec2 apart = touches[0].position - touches[1].position;
        const float distanceSqr = glm::dot(apart, apart);
        // Without this the first movement would be measured against the last pinch and the camera
        // would leap.
        if (touches[1].phase == TouchPhase::Began) m_lastPinchDistanceSqr = distanceSqr;
        if (!hasMoved(touches[0]) && !hasMoved(touches[1])) return;
        const Vec2 moved = (touches[0].delta + touches[1].delta) * 0.25f;
        PanCamera(-moved.x, -moved.y);
        // Works on squared distances, so the same spread counts for more when the fingers are far
        // apart. From 100 to 110 pixels is 2100 × 0.002 = 4.2, which ZoomCamera makes about 4 cm.
        ZoomCamera((distanceSqr - m_lastPinchDistanceSqr) * 0.002f);
        m_lastPinchDistanceSqr = distanceSqr;
        return;
    }

    const bool isTurning = input.IsHeld("Fire1"), isZooming = input.IsHeld("Fire2"), isPanning = input.IsHeld("Fire3");
    const Vec2 mouse = input.MousePosition();
    // Starts the drag at the place of the click, so that its first frame moves nothing.
    if (input.WasPressed("Fire1") || input.WasPressed("Fire2") || input.WasPressed("Fire3")) m_lastClickPos = mouse;
    if (!isTurning && !isZooming && !isPanning) return;
    const Vec2 dragged = m_lastClickPos - mouse;
    m_lastClickPos = mouse;
    if (isTurning)
        RotateCamera(2 * dragged.x, 2 * dragged.y);
    else if (isPanning)
        PanCamera(dragged.x, dragged.y);
    else
        ZoomCamera(-dragged.x);
}

void TouchLook::RotateCamera(float dx, float dy) {
    if (!m_enableRotate) return;
    Object& eye = GetObject();
    const auto seconds = static_cast<float>(GetWorld().Time().delta);
    const float across = dx * m_sensitivityX * seconds * (m_invertX ? -1.0f : 1.0f);
    float up = dy * m_sensitivityY * seconds * (m_invertY ? 1.0f : -1.0f);

    // Looking level gives 90 - 90 = 0, and a forward y of -0.5 gives 120 - 90 = 30 down. The clamp
    // is there because rounding can push y slightly past 1, where acos returns NaN.
    const float pitch = std::acos(std::clamp(eye.Forward().y, -1.0f, 1.0f)) * k_degrees - 90;  // positive: down
    if ((pitch > m_maxY && up < 0) || (pitch < m_minY && up > 0)) up = 0;

    if (m_focusDistance <= 0) {
        eye.SetLocalAngles(eye.LocalAngles() + Vec3(up, across, 0));
        return;
    }
    const bool isAboutTarget = m_focusOnTarget && m_target && m_truckController;
    const Vec3 pivot =
        isAboutTarget ? m_target->Position() + OffsetsInWorld() : eye.Position() + eye.Forward() * m_focusDistance;
    const auto turn = [&](float degrees, Vec3 axis) {
        const Quat by = glm::angleAxis(degrees * k_radians, axis);
        // Place and rotation turn by the same amount, so the pivot keeps its distance and its spot
        // in the picture.
        eye.SetPose(pivot + Rotate(by, eye.Position() - pivot), by * eye.Rotation());
    };
    turn(-across, {0, 1, 0});
    // The right axis is read after the first turn and so belongs to the new heading; the axis from
    // before would tilt the horizon.
    turn(-up, eye.Right());
}

void TouchLook::PanCamera(float dx, float dy) {
    if (!m_enablePan || m_lookAtTarget) return;
    Object& eye = GetObject();
    const auto seconds = static_cast<float>(GetWorld().Time().delta);
    const float x = dx * m_sensitivityPanX * seconds * (m_invertX ? -1.0f : 1.0f);
    const float y = dy * m_sensitivityPanY * seconds * (m_invertY ? -1.0f : 1.0f);
    eye.SetPosition(eye.Position() + eye.Right() * x + eye.Up() * y);
}

void TouchLook::ZoomCamera(float delta) {
    if (!m_enableZoom) return;
    delta *= 0.01f;
    GetObject().SetPosition(GetObject().Position() + GetObject().Forward() * delta);
    // Shortened by as much as the camera moved, so the pivot stays where it is in the world: 10 m
    // and a delta of 200 leave 8 m. The floor of 1 m also means that a camera turning on the spot
    // turns about a point after its first zoom.
    m_focusDistance = std::max(m_focusDistance - delta, 1.0f);
}
