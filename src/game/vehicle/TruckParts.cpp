/*
 * Moves the visible parts of a truck to follow its axles, wheels and engine. Most components here
 * measure a rest pose or find their renderers on waking, then in each late frame compare the
 * current pose with it and write the difference to a rotation, a scale, a blend shape or a shader
 * value. Parts lacking what they need either disable themselves on waking or leave the late frame
 * early. Exhaust flames are driven by noise and by water instead, and the animation event is the
 * one place that pushes on physics bodies.
 */
#include "game/vehicle/TruckParts.h"

#include <algorithm>
#include <cmath>
#include <glm/geometric.hpp>
#include <glm/gtc/quaternion.hpp>

#include "engine/base/Log.h"
#include "engine/base/Noise.h"
#include "engine/base/Random.h"
#include "engine/physics/Body.h"
#include "engine/render/Camera.h"
#include "engine/render/ParticleSystem.h"
#include "engine/render/SkinnedMeshRenderer.h"
#include "foundation/ResourceManager.h"
#include "game/shell/Game.h"
#include "game/shell/Player.h"
#include "game/track/Level.h"
#include "game/vehicle/Truck.h"
#include "game/vehicle/TruckController.h"
#include "platform/logging/VorlaLoggingController.h"

COMPONENT(SuspensionRodAnchor)
COMPONENT(SuspensionRodController)
COMPONENT(SkidooTrackController)
COMPONENT(TankTrackController)
COMPONENT(UnderCarriageController)
COMPONENT(WheelHubController)
COMPONENT(WheelHubBlurMesh)
COMPONENT(ExhaustFlameController)
COMPONENT(TruckAnimationEvents)
COMPONENT(AxleController)
COMPONENT(AxleMarker)
COMPONENT(WheelPivot)

namespace {

constexpr Vec3 k_forward{0, 0, 1};

// Returns zero for a vector too short to have a direction, where dividing would give infinities or
// NaN.
Vec3 UnitOrZero(Vec3 v) {
    const float length = glm::length(v);
    return length > 0.00001f ? v / length : Vec3(0);
}

}  // namespace

// --- Suspension

void SuspensionRodAnchor::SetRoot(Object* root) {
    // The offset is measured at the moment of the call, so the anchor must already be at its rest
    // position. A null root switches length scaling off.
    m_rootTransform = root;
    if (root) m_vInitialRootOffset = root->PointToLocal(GetObject().Position());
}

void SuspensionRodAnchor::OnLateFrame() {
    if (!m_bUseLengthScaling || !m_rootTransform) return;
    // Positive when the anchor has dropped below its rest height in the root's frame. With a
    // length of 0.8, a drop of 0.2 stretches it to 1.25; the clamp keeps it between 0.375 and
    // 1.625.
    const float sunk = m_vInitialRootOffset.y - m_rootTransform->PointToLocal(GetObject().Position()).y;
    GetObject().SetLocalScale({1, 1 + std::clamp(sunk, -0.5f, 0.5f) / m_length, 1});
}

void SuspensionRodController::OnWake() {
    if (!m_axle) return SetEnabled(false);
    for (Object* child : GetObject().Children()) {
        // Only direct children are searched, and if several have an anchor the last one wins.
        if (auto* anchor = child->Find<SuspensionRodAnchor>()) m_anchor = anchor;
    }
    if (!m_anchor) return SetEnabled(false);
    // Must be taken before the anchor changes parent, because its local position is still the rest
    // direction as the rod sees it. Afterwards the anchor rides on the axle.
    m_qInitialRotationOffset = RotationBetween(m_anchor->GetObject().LocalPosition(), k_forward);
    m_anchor->GetObject().SetParent(m_axle.Get());
}

void SuspensionRodController::OnStart() {
    if (!m_axle || !m_anchor) return;
    if (m_bAlignToAxle) {
        const Vec3 place = GetObject().LocalPosition();
        // Only the depth changes. The anchor is no longer a child of the rod by now, so it stays
        // put when the rod shifts.
        GetObject().SetLocalPosition({place.x, place.y, m_axle->LocalPosition().z});
    }
    m_anchor->SetRoot(m_axle->Parent());
}

void SuspensionRodController::OnLateFrame() {
    if (!m_anchor) return;
    Object& rod = GetObject();
    const Quat toAnchor = RotationBetween(k_forward, rod.PointToLocal(m_anchor->GetObject().Position()));
    // Read from right to left: the stored offset turns the rod's rest direction to forward, then
    // toAnchor turns forward to where the anchor is now. If the anchor hasn't moved relative to
    // the rod, the two cancel out and the rod keeps its rotation.
    rod.SetLocalRotation(rod.LocalRotation() * toAnchor * m_qInitialRotationOffset);
    if (m_anchor->m_bHasVisualMesh) m_anchor->GetObject().SetRotation(rod.Rotation());
}

// --- Belts

void BeltController::OnWake() {
    m_renderer = Find<SkinnedMeshRenderer>();
    if (!m_renderer || !m_wheelRigidbody) SetEnabled(false);
}

void BeltController::Scroll() {
    const Body* wheel = m_wheelRigidbody.Get();
    if (!wheel || !m_renderer) return;
    float way = wheel->AngularVelocity() * m_scrollSpeedAdjust * static_cast<float>(GetWorld().Time().delta);
    // The scroll is capped at half a lug per frame. The sign can be dropped here because the phase
    // wraps at 1: going back by 0.5 and going on by 0.5 end at the same phase.
    if (std::abs(way) > 0.5f) way = 0.5f;
    m_blendShapeScroll -= way;
    // Wraps into 0 to 1 in both directions: 0.1 less 0.3 is -0.2, which becomes 0.8.
    m_blendShapeScroll -= std::floor(m_blendShapeScroll);
    if (m_renderer->BlendShapeCount() != 2) return;
    const float phase = m_blendShapeScroll;
    // The first shape rises to 100 at phase 0.5 and falls again, while the second starts there and
    // reaches 100 at 1. Phase 0.25 gives 50 and 0, phase 0.75 gives 50 and 50, which add up to
    // three quarters of a lug. At the wrap the whole lug gives way to no shape at all, and since
    // both look alike the jump isn't seen.
    m_renderer->SetBlendShapeWeight(0, 100 * std::clamp(1 - std::abs(2 * phase - 1), 0.0f, 1.0f));
    m_renderer->SetBlendShapeWeight(1, 100 * std::clamp(2 * (phase - 0.5f), 0.0f, 1.0f));
}

// Replaces the base version and doesn't call it. All five wheels are required, but a missing wheel
// body is allowed: Scroll then does nothing and the belt still follows its wheels.
void TankTrackController::OnWake() {
    m_renderer = Find<SkinnedMeshRenderer>();
    const auto wheels = Wheels();
    if (!m_renderer || !m_renderer->SharedMaterial() ||
        !std::ranges::all_of(wheels, [](const auto& wheel) { return bool(wheel); })) {
        return SetEnabled(false);
    }
    for (size_t i = 0; i < wheels.size(); ++i) m_wheelStartY[i] = wheels[i]->LocalPosition().y;
}

void TankTrackController::OnLateFrame() {
    static const std::array<Name, 5> k_suspension{"_Suspension1", "_Suspension2", "_Suspension3", "_Suspension4",
                                                  "_Suspension5"};
    const auto wheels = Wheels();
    for (size_t i = 0; i < wheels.size(); ++i) {
        if (!wheels[i]) continue;
        // Sends how far the wheel has moved from its rest height, up being positive. The names
        // stand in the same order as Wheels(), so the index ties the two together.
        m_renderer->GetMaterial().SetFloat(k_suspension[i], wheels[i]->LocalPosition().y - m_wheelStartY[i]);
    }
    Scroll();
}

// --- Under-carriage

void UnderCarriageController::SetRenderer(MeshRenderer* renderer) { m_renderer = renderer; }

void UnderCarriageController::OnWake() {
    if (!m_frontAxle || !m_rearAxle) {
        VorlaLoggingController::LogError("Disabling UnderCarriageController - One or both of the axles are missing.");
        return SetEnabled(false);
    }
    // A missing renderer doesn't disable the component, because SetRenderer can supply one later
    // and OnLateFrame waits for it.
    m_renderer = Find<MeshRenderer>();
    m_frontOffset = m_frontAxle->LocalPosition();
    m_rearOffset = m_rearAxle->LocalPosition();
    // Called once right away so that the shader has its values before the first late frame.
    OnLateFrame();
}

void UnderCarriageController::OnLateFrame() {
    if (!m_renderer || !m_frontAxle || !m_rearAxle) return;
    // The keywords are set once after each enabling. The flag is cleared only when a material was
    // found, so until then the attempt is repeated every frame.
    if (m_firstFrame) {
        if (!m_renderer->SharedMaterial()) {
            VorlaLoggingController::LogWarning("No material found on under carriage.");
            return;
        }
        m_renderer->GetMaterial().SetKeyword("UNDERCARRIAGE_LOD_ON", true);
        m_renderer->GetMaterial().SetKeyword("UNDERCARRIAGE_LOD_OFF", false);
        m_firstFrame = false;
    }
    static const Name k_front("_AxleFront"), k_rear("_AxleRear"), k_suspension("_AxleSuspension"),
        k_positions("_AxlePositions");
    const Object& body = GetObject();
    const auto matrixOf = [&](const Object& axle, Vec3 rest) {
        Mat4 matrix = glm::mat4_cast(axle.LocalRotation());
        for (int i = 0; i < 3; ++i) matrix[i] *= axle.LocalScale()[i];
        // Moves the rest position to the origin before turning and scaling, so the mesh bends
        // around the axle and not around the body's centre. For an axle directly under the body,
        // in its rest pose with no rotation and a scale of 1, the result is the identity; lifted
        // by 0.1, it is a shift of 0.1 upwards.
        matrix[3] = Vec4(body.PointToLocal(axle.PointToWorld(-rest)), 1);
        return matrix;
    };
    const auto heightOf = [&](const Object& axle, float side) {
        // Height of a point 0.65 out from the axle's middle, in the body's frame, so a tilted axle
        // gives a different value for each side.
        return body.PointToLocal(axle.Position() + axle.Right() * (0.65f * side)).y;
    };
    const Object &front = *m_frontAxle, &rear = *m_rearAxle;
    Material& material = m_renderer->GetMaterial();
    material.SetMatrix(k_front, matrixOf(front, m_frontOffset));
    material.SetMatrix(k_rear, matrixOf(rear, m_rearOffset));
    // Order is front -1, front 1, rear -1, rear 1. Values are positive where that end of the axle
    // has sunk below its rest height.
    material.SetVector(k_suspension, {m_frontOffset.y - heightOf(front, -1), m_frontOffset.y - heightOf(front, 1),
                                      m_rearOffset.y - heightOf(rear, -1), m_rearOffset.y - heightOf(rear, 1)});
    material.SetVector(k_positions,
                       {front.LocalPosition().x - m_frontOffset.x, rear.LocalPosition().x - m_rearOffset.x, 0, 0});
}

void UnderCarriageController::OnDisable() {
    // Makes the next late frame after enabling turn the bending back on, since the lines below
    // turn it off.
    m_firstFrame = true;
    if (!m_renderer || !m_renderer->SharedMaterial()) return;
    m_renderer->GetMaterial().SetKeyword("UNDERCARRIAGE_LOD_ON", false);
    m_renderer->GetMaterial().SetKeyword("UNDERCARRIAGE_LOD_OFF", true);
}

// --- Hubs

void WheelHubController::OnStart() {
    // The list is taken once, so children added later are neither shown nor hidden.
    for (Object* child : GetObject().Children()) m_allChildren.push_back(child);
}

void WheelHubController::OnLateFrame() {
    const Camera* camera = Camera::Main();
    if (!camera) return;
    Object& hub = GetObject();
    const Vec3 away = UnitOrZero(hub.Position() - camera->GetObject().Position());
    // A hub behind the camera is left as it was. A hub exactly at the camera gives a zero vector
    // and ends here too.
    if (glm::dot(away, camera->GetObject().Forward()) <= 0) return;
    // Multiplying by the scale's x flips the facing of mirrored hubs, so both sides of the truck
    // can share one test. At threshold 0 the hub shows while its facing points away from the
    // camera or is edge-on; 0.5 would narrow that to within 60 degrees for a scale of 1.
    const bool isSeen = m_viewDirectionDisableThreshold <= glm::dot(away, hub.Forward() * hub.Scale().x);
    for (const Ref<Object>& child : m_allChildren) {
        if (child && child->IsActive() != isSeen) child->SetActive(isSeen);
    }
    if (!m_lockRotationToAxle || !m_axle) return;
    hub.SetRotation(m_axle->Rotation());
    // After taking over the axle's rotation, only the turn around the hub's own z is kept, so it
    // stays flat in the wheel it sits in.
    hub.SetLocalAngles({0, 0, hub.LocalAngles().z});
}

// --- Exhaust

Object* ExhaustFlameController::Place(const std::string& name, Vec3 localPosition) {
    // A name without a resource gives null, which the callers turn into an empty list, so that
    // effect is just left out.
    const Object* stored = ResourceManager::LoadResource<Object>(name);
    Object& pipe = GetObject();
    if (!stored) return nullptr;
    return &Clone(*stored,
                  {.parent = &pipe, .position = pipe.PointToWorld(localPosition), .rotation = pipe.Rotation()});
}

void ExhaustFlameController::OnWake() {
    constexpr Vec3 k_burstPosition{0, 0, 0.5f};
    const auto particlesOf = [](Object* placed) {
        std::vector<Ref<ParticleSystem>> all;
        if (placed) {
            for (ParticleSystem* system : placed->FindAllInChildren<ParticleSystem>(Inactive::Include))
                all.push_back(system);
        }
        return all;
    };
    m_initialRotation = GetObject().LocalAngles();
    // Flames flicker many times a second: switching their objects would cost too much.
    const auto renderersOf = [](Object* placed) {
        std::vector<Ref<Renderer>> all;
        if (placed) {
            for (Renderer* renderer : placed->FindAllInChildren<Renderer>(Inactive::Include)) all.push_back(renderer);
        }
        return all;
    };
    m_exhaustFlameInstance = renderersOf(Place(m_exhaustFlame));
    m_exhaustFlameInstanceBoost = renderersOf(Place(m_exhaustFlame + "Boost"));
    m_exhaustUnderwaterEffect = particlesOf(Place(m_exhaustUnderwater));
    m_exhaustBurstEffect = particlesOf(Place(m_exhaustBurst, k_burstPosition));
    m_exhaustBurstEffectBoost = particlesOf(Place(m_exhaustBurst + "Boost", k_burstPosition));
    if (m_randomiseFrequency) m_frequency += TheRandom().Float(-0.1f, 0.1f);
    Switch(false);  // a preview may be drawn before the first frame
}

// Decides whether the flame is on, switches the effects, then turns the pipe. Noise sampled along
// game time makes neighbouring frames similar, so the flame comes and goes in stretches.
void ExhaustFlameController::OnLateFrame() {
    const auto noiseAt = static_cast<float>(GetWorld().Time().game) * m_frequency;
    const bool isOn = m_emit && (m_continuous || PerlinNoise(noiseAt, noiseAt) < m_emitRatio);
    Switch(isOn);
    if (isOn && m_firstEmit) Burst();
    // Remembers whether this frame was off, so a burst comes only on the change from off to on,
    // also after a gap in the flicker. A start under water uses up its burst, since Burst returns
    // early there.
    m_firstEmit = !isOn;

    Object& pipe = GetObject();
    const Camera* camera = m_fudgeTowardsCamera && pipe.Parent() ? Camera::Main() : nullptr;
    // Starts from the rest angles every frame so that the turn doesn't add up. It is measured
    // against the parent, not the pipe, whose own direction is changed by it. With an angle of 25,
    // a camera looking along the parent's forward gives 25 degrees, one looking across it gives 0.
    Vec3 angles = m_initialRotation;
    if (camera) {
        const float turn = glm::dot(camera->GetObject().Forward(), pipe.Parent()->Forward()) * m_fudgeAngle;
        (m_fudgeAroundZ ? angles.z : angles.y) += turn;
    }
    pipe.SetLocalAngles(angles);
}

bool ExhaustFlameController::IsInWater() const {
    const Level* level = Game::Level();
    const Vec3 place = GetObject().Position();
    // Without a level the pipe counts as dry. Depth plays no part, only x and y.
    return level && level->IsPointInWater(place.x, place.y);
}

// At most one of normal flame, boosted flame and bubbles is on. Flames are set on every call, so a
// change of boost shows at once, while bubbles are touched only when their state differs, so that
// they aren't restarted each frame.
void ExhaustFlameController::Switch(bool isOn) {
    const bool isInWater = isOn && IsInWater(), isInAir = isOn && !isInWater;
    const auto show = [](const std::vector<Ref<Renderer>>& flame, bool isShown) {
        for (const Ref<Renderer>& part : flame) {
            if (part) part->SetEnabled(isShown);
        }
    };
    show(m_exhaustFlameInstance, isInAir && !m_useBoost);
    show(m_exhaustFlameInstanceBoost, isInAir && m_useBoost);
    for (const Ref<ParticleSystem>& bubbles : m_exhaustUnderwaterEffect) {
        if (!bubbles || bubbles->IsPlaying() == isInWater) continue;
        if (isInWater)
            bubbles->Play(false);
        else
            bubbles->Stop(false);
    }
}

void ExhaustFlameController::Burst() {
    if (IsInWater()) return;
    constexpr float k_exhaustBurstFlameSpeed = 5, k_exhaustBurstFlameSize = 1;
    // With the default size of 1.1 this gives 1.22, and a speed of 6.1. Both are assigned, not
    // multiplied in, so repeated bursts don't grow.
    const float size = k_exhaustBurstFlameSize + 0.2f * m_size;
    for (const Ref<ParticleSystem>& burst : m_useBoost ? m_exhaustBurstEffectBoost : m_exhaustBurstEffect) {
        if (!burst) continue;
        burst->m_sizeMultiplier = size;
        burst->m_speedMultiplier = k_exhaustBurstFlameSpeed * size;
        burst->Play(false);
    }
}

// --- Animations

void TruckAnimationEvents::BouncePlayer() {
    const Player* player = Game::Player();
    const Truck* truck = player ? player->LoadedTruck() : nullptr;
    const TruckController* controller = truck ? truck->TruckController() : nullptr;
    if (!controller) return;
    for (Body* shell : {controller->RigidBodyNear(), controller->RigidBodyFar()}) {
        if (shell) shell->AddImpulse(m_bounceForce);
    }
}
