// Builds a truck from its template. Driving, dying and looks have files of their own.
#include "game/vehicle/TruckController.h"

#include <algorithm>

#include "engine/animation/Animator.h"
#include "engine/physics/Body.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Joint.h"
#include "engine/render/Material.h"
#include "engine/render/ParticleSystem.h"
#include "engine/render/Shader.h"
#include "engine/render/SkinnedMeshRenderer.h"
#include "engine/scene/Layers.h"
#include "foundation/ResourceManager.h"
#include "game/presentation/GameCamera.h"
#include "game/presentation/TouchLook.h"
#include "game/presentation/TruckAudio.h"
#include "game/shell/Game.h"
#include "game/shell/Player.h"
#include "game/track/Level.h"
#include "game/vehicle/AntennaSection.h"
#include "game/vehicle/GroundDetector.h"
#include "game/vehicle/RagdollController.h"
#include "game/vehicle/Truck.h"
#include "game/vehicle/TruckParts.h"
#include "platform/logging/VorlaLoggingController.h"

COMPONENT(TruckController)

namespace {

constexpr float k_runnerMassScale = 0.05f;  // of the near shell's mass

// A runner only holds the belt or the body up: its spring is a rod.
constexpr float k_rigid = 10000, k_runnerStiffness = 1000, k_runnerDamping = 100;

template <class T>
std::vector<Ref<T>> AllBelow(const Object& object, Inactive inactive = Inactive::Skip) {
    // The search yields plain pointers; building the result from the iterator pair turns each into
    // a Ref for the members to keep.
    const std::vector<T*> found = object.FindAllInChildren<T>(inactive);
    return {found.begin(), found.end()};
}

GroundDetector& DetectorOf(Body& body) {
    // Reuses a detector that is already there, so asking twice for the same body does not add a
    // second one.
    GroundDetector* detector = body.Find<GroundDetector>();
    return detector ? *detector : body.GetObject().Add<GroundDetector>();
}

float RadiusOf(const Body& wheel, float fallback) {
    const auto* circle = wheel.Find<CircleCollider>();
    return circle ? circle->Radius() : fallback;
}

}  // namespace

// --- Building

void TruckController::OnWake() {
    // Everything below relies on both shells. Without them the component switches itself off
    // before it has collected anything, so its lists stay empty.
    if (!m_nearPhysicsShell || !m_farPhysicsShell) {
        VorlaLoggingController::LogWarning("Disabling TruckController - Missing physics shell components.");
        return SetEnabled(false);
    }
    Object& truck = GetObject();
    // A truck standing on a "Plinth" is for show. Preview mode leaves out the driver, the wheel
    // joints' setup, the debris and the boost effect.
    if (truck.Parent() && truck.Parent()->Name() == "Plinth") m_previewMode = true;
    if (m_artShell) m_coinCollider = m_artShell->Find<CircleCollider>();
    if (m_coinCollider) m_coinCollider->SetRadius(m_coinColliderRadius);
    m_currentFuel = m_maxFuel;

    // Goes first among the steps: HoldDriver reads m_colliderNear and MassOf reads
    // m_rigidbodyNear, and both are set here.
    TakeShells();
    m_antennaSections = AllBelow<AntennaSection>(truck);
    m_underCarriage = truck.FindInChildren<UnderCarriageController>();
    TakePaint();
    if (m_character && !m_previewMode) BuildDriver();
    if (!m_axles.empty()) {
        UpdateWheelMeshRenderers();
        TakeSkidooWheels();
    }
    // Has to follow BuildDriver, which adds the driver's torso to m_trackOnDeath; done earlier,
    // the torso would get no detector.
    if (!m_previewMode) {
        for (const Ref<Body>& body : m_trackOnDeath) m_debrisGroundDetectors.push_back(&DetectorOf(*body));
    }
    // TakeWheel and all later tuning work from this list, so a wheel joint added to the truck
    // afterwards would be missed by both.
    m_wheelJoints = AllBelow<WheelJoint>(truck);
    if (!m_previewMode) {
        for (const Ref<WheelJoint>& joint : m_wheelJoints) TakeWheel(*joint);
    }
    UpdateAxlePositions();
    m_previousEnvironmentType = m_environmentType;
    m_exhaustFlameControllers = AllBelow<ExhaustFlameController>(truck, Inactive::Include);
    AddEffects();
    if (m_debrisGroup && !m_previewMode) TakeDebris();
    for (const TankTrackController* track : truck.FindAllInChildren<TankTrackController>()) {
        // The entry is null for a track object that has no skinned mesh of its own.
        m_tankTracks.push_back(track->Find<SkinnedMeshRenderer>());
    }
    for (const SkidooTrackController* track : truck.FindAllInChildren<SkidooTrackController>()) {
        m_skidooTracks.push_back(track->Find<SkinnedMeshRenderer>());
    }
    // Collected after BuildDriver, so that the joints which hold the driver to the near shell are
    // among them.
    m_joints = AllBelow<Joint>(truck);
    // Comes after TakeDebris: AllBelow skips inactive objects by default, so debris pieces
    // switched off there do not count as bodies of the driving truck.
    m_allRigidbodies = AllBelow<Body>(truck);
    std::erase_if(m_allRigidbodies, [](const Ref<Body>& body) {  // what can be pushed; the art shell only follows
        return body->IsKinematic() || LayerName(body->GetObject().Layer()).find("Antenna") != std::string::npos;
    });
    SetSuperchargedState(m_supercharged);
    SetPrestigeMeshes();
}

void TruckController::TakeShells() {
    // Called for the near shell and then the far one, so m_groundDetectorsShell begins in that
    // order. TakeWheel appends the runners' detectors behind them.
    const auto take = [&](Object& shell, Ref<Body>& body, Ref<PolygonCollider>& collider) {
        m_groundDetectorsShell.push_back(&shell.Add<GroundDetector>());
        shell.SetTag("TruckCollider");
        body = shell.Find<Body>();
        collider = shell.Find<PolygonCollider>();
        if (body) {
            body->SetCentreOfMass(m_centreOfMassOffset);
            body->SetInterpolated(true);
        }
        if (collider) collider->SetReportsUnmovable(true);  // it stands frozen before the start
    };
    take(*m_nearPhysicsShell, m_rigidbodyNear, m_colliderNear);
    take(*m_farPhysicsShell, m_rigidbodyFar, m_colliderFar);
}

void TruckController::TakePaint() {
    m_vehicleShellShader = Shader::Find("Krestov/Special/Vehicle Shell");
    if (m_artShell) {
        // Finds the two paints by shader and by material name. A name with "Shell" in it goes to
        // the shell even if it also contains "Accessories". If several renderers match, the last
        // one visited is the one kept.
        for (const Object* child : m_artShell->Children()) {
            for (MeshRenderer* renderer : child->FindAllInChildren<MeshRenderer>(Inactive::Include)) {
                const auto& paint = renderer->SharedMaterial();
                if (!paint || paint->GetShader() != m_vehicleShellShader) continue;
                const bool isShell = paint->GetName().find("Shell") != std::string::npos;
                if (!isShell && paint->GetName().find("Accessories") == std::string::npos) continue;
                // GetMaterial is called before SharedMaterial is read, so m_customization keeps
                // the material the renderer holds after that call.
                renderer->GetMaterial();
                (isShell ? m_customization.m_shellMaterial : m_customization.m_accessoriesMaterial) =
                    renderer->SharedMaterial();
            }
        }
    }
    if (auto* shadow = m_blobShadow ? m_blobShadow->FindInChildren<MeshRenderer>() : nullptr) {
        shadow->GetMaterial();
        m_blobShadowMaterial = shadow->SharedMaterial();
    }
}

// --- The driver

void TruckController::BuildDriver() {
    m_ragdollController = m_character->Find<RagdollController>();
    // Runs before the search for bodies, so the loop below sees the character as the rig has left
    // it.
    if (m_ragdollController) m_ragdollController->GenerateRagdollRig();
    const Object& near = *m_nearPhysicsShell;
    for (Body* body : m_character->FindAllInChildren<Body>()) {
        Object& part = body->GetObject();
        if (!m_ragdollController) {
            if (auto* hinge = part.Find<HingeJoint>()) {
                // Brings the angle from 0..360 to -180..180 and shifts the hinge's limits by it. A
                // part turned to 350 gives -10, so limits of -20 and 30 become -30 and 20. This
                // must happen before SetParent, since the local angle depends on the parent.
                const float turned = part.LocalAngles().z, turn = turned > 180 ? turned - 360 : turned;
                hinge->SetLimits(hinge->LowerAngle() + turn, hinge->UpperAngle() + turn);
            }
            part.SetParent(m_character.Get());
        }
        // The resting pose is stored relative to the near shell, position and angle alike, so it
        // stays meaningful wherever the truck has moved to.
        m_characterParts.push_back({body, near.PointToLocal(part.Position()), part.Angles().z - near.Angles().z});
    }
    // A separate pass, because HoldDriver works out its anchors from where the parts are once they
    // all have their final parent.
    for (const DriverPart& part : m_characterParts) ConnectDriver(*part.body);
}

template <class T>
T& TruckController::HoldDriver(Body& part, Vec2 at) {
    // The given point counts from the centre of the near collider, while the joint wants it in the
    // shell's own space. With a collider offset of (0.1, -0.1), the point (0.2, 0.5) becomes the
    // anchor (0.3, 0.4). Without a collider the point is used as it is.
    const Vec2 anchor = at + (m_colliderNear ? m_colliderNear->Offset() : Vec2(0));
    const Vec3 inWorld = m_nearPhysicsShell->PointToWorld(Vec3(anchor, 0));
    T& joint = m_nearPhysicsShell->Add<T>([&](T& added) {
        added.SetConnected(&part);
        added.SetAnchor(anchor);
        // The same world point expressed in the part's space. Both anchors therefore coincide when
        // the joint is made, and it does not tug the driver out of his pose.
        added.SetConnectedAnchor(Vec2(part.GetObject().PointToLocal(inWorld)));
    });
    m_characterConnections.push_back(&joint);
    return joint;
}

void TruckController::ConnectDriver(Body& part) {
    // Parts are recognised by object name, so renaming one in the template silently loses its
    // joint. Names not listed here get no joint to the shell.
    const std::string& name = part.GetObject().Name();
    if (name == "Torso") {
        auto& spring = HoldDriver<SpringJoint>(part, m_torsoSpring);
        spring.SetDampingRatio(m_torsoSpringDamping);
        spring.SetFrequency(m_torsoSpringStiffness);
        // The torso is held twice, by a spring at one point and a hinge at another; the limbs
        // below get a hinge alone.
        HoldDriver<HingeJoint>(part, m_torsoHinge);
        m_trackOnDeath.push_back(&part);
        m_torso = &part.GetObject();
    } else if (name == "LegLowerLeft" || name == "LegLowerRight") {
        HoldDriver<HingeJoint>(part, m_kneeHinge);
    } else if (name == "ArmLowerLeft" || name == "ArmLowerRight") {
        HoldDriver<HingeJoint>(part, m_handsHinge);
    } else if (name == "FootLeft" || name == "FootRight") {
        HoldDriver<HingeJoint>(part, m_feetHinge);
    }
}

// --- Wheels

TruckController::WheelKind TruckController::KindOf(const Body& wheel) {
    // The tag is read afresh on each call, also when tuning changes later, so the tags of skis and
    // runners must survive the build. An unknown tag means a normal wheel.
    const std::string& tag = wheel.GetObject().Tag();
    if (tag == "Ski") return WheelKind::Ski;
    if (tag == "NoSuspension") return WheelKind::NoSuspension;
    return tag == "Runner" ? WheelKind::Runner : WheelKind::Normal;
}

float TruckController::MassOf(const Body& wheel) const {
    // A runner's mass follows the shell and ignores m_wheelMass: with a near shell of 200 it
    // weighs 10. Without a near body it falls back to the ordinary wheel mass.
    const bool isRunner = KindOf(wheel) == WheelKind::Runner && m_rigidbodyNear;
    return isRunner ? k_runnerMassScale * m_rigidbodyNear->Mass() : m_wheelMass;
}

void TruckController::TakeSkidooWheels() {
    using SkidooType = Axle::SkidooType;
    // The radius comes from the right wheel only. If that has no circle, the radius held before
    // stays.
    const auto take = [](SkidooWheels& wheels, const Axle& axle) {
        wheels.left = axle.m_wheelColliderLeft;
        wheels.right = axle.m_wheelColliderRight;
        const auto* circle = axle.m_wheelColliderRight ? axle.m_wheelColliderRight->Find<CircleCollider>() : nullptr;
        if (circle) wheels.radius = circle->Radius();
    };
    for (const Axle& axle : m_axles) {
        switch (axle.m_skidooType) {
            case SkidooType::None: break;
            case SkidooType::TrackRear: take(m_skidooTrackPos, axle); break;
            case SkidooType::TrackFront: take(m_skidooTrackAim, axle); break;
            case SkidooType::SkiFront: take(m_skidooSkiAim, axle); break;
            case SkidooType::SkiRear: {
                take(m_skidooSkiPos, axle);
                // Needs the radius that take has just stored. The offset runs from the lowest
                // point of the wheel to the ski: with up along y, a wheel at height 1 with radius
                // 0.5 has its bottom at 0.5, so a ski at 0.6 gets an offset of 0.1. A missing ski
                // or wheel gives zero.
                const Vec3 down = m_nearPhysicsShell->Up() * m_skidooSkiPos.radius;
                const auto offset = [&](const Ref<Object>& ski, const Ref<Object>& wheel) {
                    return ski && wheel ? ski->Position() - (wheel->Position() - down) : Vec3(0);
                };
                m_skiOffsetLeft = offset(m_skidooSkiLeft, m_skidooSkiPos.left);
                m_skiOffsetRight = offset(m_skidooSkiRight, m_skidooSkiPos.right);
                break;
            }
        }
    }
}

// Ties one joint to its axle, then sets suspension, mass and motor by the kind of wheel. A joint
// with nothing connected is left alone, and a wheel that belongs to no axle still gets the second
// half.
void TruckController::TakeWheel(WheelJoint& joint) {
    Body* wheel = joint.Connected();
    if (!wheel) return;
    Object& object = wheel->GetObject();
    auto* circle = object.Find<CircleCollider>();

    for (Axle& axle : m_axles) {
        // Noted before the test for a match, so axles whose own wheels have no joint get their
        // start positions too.
        if (axle.m_wheelLeft) axle.m_wheelLeftStartPos = axle.m_wheelLeft->LocalPosition();
        if (axle.m_wheelRight) axle.m_wheelRightStartPos = axle.m_wheelRight->LocalPosition();
        // The axle is matched by object identity: the body at the end of the joint must sit on the
        // very object the axle names as its left or right collider.
        const bool isLeft = axle.m_wheelColliderLeft == &object;
        if (!isLeft && axle.m_wheelColliderRight != &object) continue;
        (isLeft ? axle.m_wheelJointLeft : axle.m_wheelJointRight) = &joint;
        GroundDetector& detector = DetectorOf(*wheel);
        detector.SetWheel(true);
        (isLeft ? axle.m_groundDetectorLeft : axle.m_groundDetectorRight) = &detector;
        // A wheel without a circle keeps its collider's material, and the axle keeps the radius it
        // had.
        if (!circle) continue;
        axle.m_wheelRadius = circle->Radius();
        // A fresh material for each wheel, so that a later change to its friction does not reach
        // other colliders through a shared one.
        circle->SetMaterial(std::make_shared<PhysicsMaterial>(PhysicsMaterial{m_wheelFriction, 0}));
    }

    WheelJoint::Suspension suspension = joint.GetSuspension();
    const float turned = object.LocalAngles().z;
    // An unturned wheel gets an axis of 90 degrees, straight up; one turned to 80 in the template
    // uses 80.
    suspension.m_angle = turned == 0 ? 90 : turned;
    const WheelKind kind = KindOf(*wheel);
    joint.SetMotorOn(false);
    if (IsRunner(kind)) {
        suspension.m_frequency = suspension.m_dampingRatio = k_rigid;
        joint.SetMotor({0, k_rigid});
        GroundDetector& detector = object.Add<GroundDetector>();
        // The joint, radius and detector of a runner share one index across the three runner
        // lists, so they must be added together. A runner without a circle enters radius 0 to keep
        // the lists aligned.
        m_groundDetectorsShell.push_back(&detector);
        m_wheelJointsRunners.push_back(&joint);
        m_wheelJointsRunnersRadii.push_back(RadiusOf(*wheel, 0));
        m_wheelJointsRunnersGroundDetectors.push_back(&detector);
    } else if (kind == WheelKind::Ski) {
        suspension.m_frequency = m_suspensionStiffnessSki;
        suspension.m_dampingRatio = m_suspensionDampingSki;
    } else {
        suspension.m_frequency = m_suspensionStiffness;
        suspension.m_dampingRatio = m_suspensionDamping;
        // Replaces the tag that KindOf reads. "TruckCollider" counts as a normal wheel there, so a
        // normal wheel keeps its kind in later tuning.
        object.SetTag("TruckCollider");
    }
    // GetSuspension gave a copy to edit; the angle, frequency and damping chosen above reach the
    // joint only here.
    joint.SetSuspension(suspension);
    wheel->SetMass(MassOf(*wheel));
    if (kind != WheelKind::Runner) wheel->SetInterpolated(true);
}

// --- What hangs on it

void TruckController::AddEffects() {
    if (!m_artShell) return;
    const CloneOptions onShell{
        .parent = m_artShell.Get(), .position = m_artShell->Position(), .rotation = m_artShell->Rotation()};
    const Object* boost =
        m_dizedovOrUzuzarTruck || m_previewMode ? nullptr : ResourceManager::LoadResource<Object>(m_boostEffect);
    // When no effect is loaded, m_boostEffectParticlesAll simply stays empty.
    if (boost) m_boostEffectParticlesAll = AllBelow<ParticleSystem>(Clone(*boost, onShell));
    if (m_truckAudio) {
        CloneOptions upright = onShell;
        upright.rotation = Quat(1, 0, 0, 0);
        // Until here m_truckAudio refers to the template's audio; from now on it means this
        // truck's own copy, which hangs on the art shell but does not take over its rotation.
        m_truckAudio = Clone(m_truckAudio->GetObject(), upright).Find<TruckAudio>();
    }
}

void TruckController::TakeDebris() {
    // Walks a copy of the child list, so the loop does not depend on the original staying
    // unchanged while pieces are switched off.
    for (Object* piece : std::vector<Object*>(m_debrisGroup->Children())) {
        // The place is kept in the near shell's space, so it can be found again after the truck
        // has moved or turned.
        m_debris.push_back({piece, piece->Find<Body>(), m_nearPhysicsShell->PointToLocal(piece->Position())});
        piece->SetActive(false);
    }
}

// --- Life

void TruckController::OnEnable() {
    if (const Level* level = Game::Level()) m_environmentType = EnumName(level->m_environmentType);
}

void TruckController::OnStart() {
    if (!m_previewMode) {
        ConnectToCamera();
        // IsPlayer is true only once the player's Truck holds this controller, so that link must
        // be made before OnStart, or the player's driver would be dressed as an opponent. Where
        // the game offers no opponent mesh or material, the template's own stays.
        if (m_character && !IsPlayer() && Game::Exists() && !m_dizedovOrUzuzarTruck) {
            m_characterMesh = m_character->FindInChildren<SkinnedMeshRenderer>();
            if (m_characterMesh) {
                if (const auto mesh = Game::OpponentMesh()) m_characterMesh->SetMesh(mesh);
                if (const auto material = Game::OpponentMaterial()) m_characterMesh->SetSharedMaterial(material);
            }
        }
    }
    // Loaded in preview mode as well; OnDestroy releases both again.
    LoadWheelEffects();
    LoadDeathEffect();
}

void TruckController::OnDestroy() {
    UnloadWheelEffects();
    UnloadDeathEffect();
}

bool TruckController::IsPlayer() const {
    // Asked anew each time rather than stored, so the answer changes as soon as the player loads
    // another truck. With no player or no loaded truck it is false.
    const Player* player = Game::Player();
    const Truck* truck = player ? player->LoadedTruck() : nullptr;
    return truck && truck->TruckController() == this;
}

void TruckController::SetInPreviewMode(bool) {
    m_previewMode = true;
    DisableAllPhysics();
}

// Visits the shells, the wheels, the antenna sections and the driver's parts, skipping what is
// absent. Debris is not included, so switching physics or interpolation through here leaves the
// pieces as they are.
void TruckController::EachBody(const std::function<void(Body&)>& call) const {
    const auto tell = [&](Body* body) {
        if (body) call(*body);
    };
    tell(m_rigidbodyNear.Get());
    tell(m_rigidbodyFar.Get());
    for (const Ref<WheelJoint>& joint : m_wheelJoints) tell(joint ? joint->Connected() : nullptr);
    for (const Ref<AntennaSection>& section : m_antennaSections) tell(section ? section->Rigidbody() : nullptr);
    for (const DriverPart& part : m_characterParts) tell(part.body.Get());
}

void TruckController::DisableAllPhysics() {
    EachBody([](Body& body) { body.SetEnabled(false); });
}

void TruckController::SetRBInterpolation(bool doInterpolation) {
    EachBody([&](Body& body) { body.SetInterpolated(doInterpolation); });
}

void TruckController::ConnectToCamera() {
    const GameCamera* camera = Game::GameCamera();
    if (!camera) return;
    m_touchLook = camera->GetObject().FindInChildren<TouchLook>();
    if (!m_touchLook) return;
    (IsPlayer() ? m_touchLook->m_truckControllerPlayer : m_touchLook->m_truckControllerOpponent) = this;
}

void TruckController::SetCollisionLayers(PlayerType playerType) {
    // Swaps the side within the layer's name and keeps the rest: "PlayerWheel" would become
    // "OpponentWheel". Every type other than Opponent is treated as the player.
    const std::string from = playerType == PlayerType::Opponent ? "Player" : "Opponent";
    const std::string to = playerType == PlayerType::Opponent ? "Opponent" : "Player";
    // Inactive colliders are included, so debris switched off during the build changes sides with
    // the rest.
    for (const Collider* collider : GetObject().FindAllInChildren<Collider>(Inactive::Include)) {
        Object& object = collider->GetObject();
        std::string layer = LayerName(object.Layer());
        const size_t at = layer.find(from);
        // Layers that do not name the other side are left alone, which makes a second call with
        // the same type harmless.
        if (at == layer.npos) continue;
        object.SetLayer(LayerNumber(layer.replace(at, from.size(), to)));
    }
}

// --- Tuning

void TruckController::SetWheelFriction(float friction) {
    // Stored as well as applied, because TakeWheel reads it when it makes the wheels' materials. A
    // call before the joints are collected therefore still counts.
    m_wheelFriction = friction;
    for (const Ref<WheelJoint>& joint : m_wheelJoints) {
        auto* collider = joint && joint->Connected() ? joint->Connected()->Find<Collider>() : nullptr;
        if (!collider || !collider->Material()) continue;
        const auto material = collider->Material();
        material->m_friction = friction;
        collider->SetMaterial(material);
    }
}

void TruckController::SetCentreOfMassOffset(Vec2 offset) {
    // TakeShells reads the stored value, so an offset set before the shells are taken is not lost.
    m_centreOfMassOffset = offset;
    if (m_rigidbodyNear) m_rigidbodyNear->SetCentreOfMass(offset);
    if (m_rigidbodyFar) m_rigidbodyFar->SetCentreOfMass(offset);
}

void TruckController::SetSuspensionStiffness(float hertz) {
    m_suspensionStiffness = hertz;
    UpdateSuspensionStiffness();
}
void TruckController::SetSuspensionStiffnessSki(float hertz) {
    m_suspensionStiffnessSki = hertz;
    UpdateSuspensionStiffness();
}
void TruckController::SetSuspensionDamping(float ratio) {
    m_suspensionDamping = ratio;
    UpdateSuspensionDamping();
}
void TruckController::SetSuspensionDampingSki(float ratio) {
    m_suspensionDampingSki = ratio;
    UpdateSuspensionDamping();
}

template <class F>
static void ChangeSuspensions(const std::vector<Ref<WheelJoint>>& joints, const F& change) {
    // Reads the whole suspension, lets the caller alter it and writes it back, so fields the
    // caller does not touch, such as the angle from TakeWheel, survive. Joints without a wheel are
    // skipped.
    for (const Ref<WheelJoint>& joint : joints) {
        if (!joint || !joint->Connected()) continue;
        WheelJoint::Suspension suspension = joint->GetSuspension();
        change(*joint->Connected(), suspension);
        joint->SetSuspension(suspension);
    }
}

void TruckController::UpdateSuspensionStiffness() {
    ChangeSuspensions(m_wheelJoints, [&](const Body& wheel, WheelJoint::Suspension& suspension) {
        const WheelKind kind = KindOf(wheel);
        // Runners ignore both tuned values. The first stiffness change moves them from the 10000
        // set in TakeWheel to 1000, whatever number was asked for.
        suspension.m_frequency = IsRunner(kind)           ? k_runnerStiffness
                                 : kind == WheelKind::Ski ? m_suspensionStiffnessSki
                                                          : m_suspensionStiffness;
    });
}
void TruckController::UpdateSuspensionDamping() {
    ChangeSuspensions(m_wheelJoints, [&](const Body& wheel, WheelJoint::Suspension& suspension) {
        const WheelKind kind = KindOf(wheel);
        // As with stiffness, runners take a constant, here 100, while skis and the other wheels
        // follow their own tuned ratios.
        suspension.m_dampingRatio = IsRunner(kind)           ? k_runnerDamping
                                    : kind == WheelKind::Ski ? m_suspensionDampingSki
                                                             : m_suspensionDamping;
    });
}

void TruckController::SetWheelMass(float kilograms) {
    m_wheelMass = kilograms;
    for (const Ref<WheelJoint>& joint : m_wheelJoints) {
        // Goes through MassOf, so runners keep their share of the shell's mass and only the other
        // wheels, skis included, take the new value.
        if (joint && joint->Connected()) joint->Connected()->SetMass(MassOf(*joint->Connected()));
    }
}
