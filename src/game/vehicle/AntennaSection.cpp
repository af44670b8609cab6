/*
 * Runs one antenna link from contact through fuse to break and back again, and swaps the objects
 * shown in the mascot's place. Contacts only set a flag; OnFrame weighs it against the hinge's
 * force, lights the fuse, counts it down and breaks the link by switching both joints off. Reset
 * returns the link to the place OnWake stored and leaves the rejoining to the next OnFrame. The
 * mascot methods clone stored objects at the pose of the child "Mascot", and ShowMascot picks
 * between them by m_supercharged.
 */
#include "game/vehicle/AntennaSection.h"

#include <cmath>
#include <glm/geometric.hpp>
#include <stdexcept>

#include "engine/physics/Body.h"
#include "engine/physics/Joint.h"
#include "engine/physics/Physics.h"
#include "engine/render/ParticleSystem.h"
#include "engine/render/Renderer.h"
#include "engine/render/TrailRenderer.h"
#include "engine/scene/Layers.h"
#include "foundation/ResourceManager.h"
#include "platform/logging/VorlaLoggingController.h"

COMPONENT(AntennaSection)

namespace {

// A stored object at the pose of another, as a child of `parent`.
Object* Place(const std::string& name, const Object& at, Object& parent) {
    const Object* stored = ResourceManager::LoadResource<Object>(name);
    return stored ? &Clone(*stored, {.parent = &parent, .position = at.Position(), .rotation = at.Rotation()})
                  : nullptr;
}

// Null when nothing is stored under the name or it holds no particle system, so callers test the
// result. It is stopped at once and stays quiet until PlayFlashParticles starts it.
ParticleSystem* PlaceStopped(const std::string& name, const Object& at, Object& parent) {
    Object* placed = Place(name, at, parent);
    auto* particles = placed ? placed->FindInChildren<ParticleSystem>() : nullptr;
    if (particles) particles->Stop();
    return particles;
}

}  // namespace

Body* AntennaSection::Rigidbody() const { return Find<Body>(); }

void AntennaSection::OnWake() {
    m_hingeJoint = Find<HingeJoint>();
    m_springJoint = Find<SpringJoint>();
    if (!IsWhole() || !m_rootTransform) return;

    Object& section = GetObject();
    // Kept relative to the root, so that Reset can put the link back wherever the root is by then.
    m_startPosition = m_rootTransform->PointToLocal(section.Position());
    m_startRotation = RotationBetween(section.Forward(), m_rootTransform->Forward());
    if (const Object* pole = section.Parent() ? section.Parent()->FindChild("Pole1") : nullptr) {
        // A pole at 1.5 with the default offset of -0.1 gives a threshold of 1.4. Without a pole
        // it stays 0.
        m_breakThresholdOffsetY = pole->LocalPosition().y + m_breakThresholdOffset;
    }
    for (Object* child : std::vector<Object*>(section.Children())) {
        if (child->Name() != "Mascot") continue;
        m_mascot = child;
        m_flashParticles = PlaceStopped("MascotFlash", *child, *child);
    }
}

void AntennaSection::OnEnable() {
    m_broken = false;
    m_breakTimer = -1;
    m_firstFrame = true;
}

float AntennaSection::HeightInRoot() const {
    return m_rootTransform ? m_rootTransform->PointToLocal(GetObject().Position()).y : 0;
}

// Judged by the height of the link itself, not of the contact point.
void AntennaSection::OnContact(const Contact&) { m_touchingGround = HeightInRoot() > m_breakThresholdOffsetY; }

void AntennaSection::OnFrame() {
    if (!IsWhole()) return;
    // Reset relies on this: it only sets the flag, and switching the joints on here is what
    // rejoins a link that Break let go.
    if (m_firstFrame) {
        m_firstFrame = false;
        SetJointsEnabled(false);
        SetJointsEnabled(true);
    }
    if (m_touchingGround && !m_broken && !m_invincible && m_breakTimer < 0) {
        const Vec2 force = m_hingeJoint->ReactionForce();
        // Squares are compared to spare a root: a force of (0.008, 0.008) gives 0.000128, above
        // 0.0001, and lights the fuse.
        if (glm::dot(force, force) > k_breakForce * k_breakForce) SetPrimed(true);
    }
    // The fuse burns on after the contact has ended. With frames of 0.2 s it reads 0.3, 0.1 and
    // -0.1, and the link breaks in the third.
    if (m_breakTimer > 0) {
        m_breakTimer -= static_cast<float>(GetWorld().Time().delta);
        if (m_breakTimer < 0) Break();
    }
    // A contact must be reported again to count in the next frame.
    m_touchingGround = false;
}

void AntennaSection::SetPrimed(bool isPrimed) {
    if (!isPrimed || m_breakTimer >= 0) return;
    m_breakTimer = k_breakDelay;
    PlayFlashParticles(true);
}

void AntennaSection::ForceBreak() {
    // SetPrimed doesn't look at m_broken, so a broken link can have a burning fuse; Break then
    // still has to run to put it out and stop the flash.
    const bool isAllOver = m_broken && !IsPrimed();
    if (!m_invincible && !isAllOver) Break();
}

void AntennaSection::Break() {
    // The joints are disabled and not destroyed, as Reset needs them again.
    SetJointsEnabled(false);
    m_broken = true;
    m_breakTimer = -1;
    PlayFlashParticles(false);
}

void AntennaSection::SetJointsEnabled(bool areEnabled) {
    if (m_hingeJoint) m_hingeJoint->SetEnabled(areEnabled);
    if (m_springJoint) m_springJoint->SetEnabled(areEnabled);
}

void AntennaSection::Reset(Vec2 velocity, float angularVelocity) {
    if (!IsWhole() || !m_rootTransform) return;
    GetObject().SetPose(m_rootTransform->PointToWorld(m_startPosition), m_rootTransform->Rotation() * m_startRotation);
    if (Body* body = Rigidbody()) {
        // Read after SetPose and brought into -180 to 180: 725 becomes 5, and 350 becomes -10.
        body->SetAngle(
            std::remainder(GetObject().Angles().z, 360.0f));  // without the turns it made while it flew about
        body->SetVelocity(velocity);
        body->SetAngularVelocity(angularVelocity);
    }
    m_broken = m_invincible = false;
    // Has OnFrame switch the joints on again, by which time the link is back in place.
    m_firstFrame = true;
    m_breakTimer = -1;
    PlayFlashParticles(false);
    // What trailed behind the link before the jump back is dropped.
    if (m_mascotTrail) m_mascotTrail->Clear();
    for (const Ref<ParticleSystem>& particles : m_mascotParticles) {
        if (particles) particles->Clear();
    }
}

// --- The mascot

void AntennaSection::SetMascot(const std::string& mascotID, bool previewMode) {
    if (mascotID.empty()) throw std::invalid_argument("mascotID");
    Object& section = GetObject();
    // OnWake returns before its own search when a joint or the root is missing, so the child may
    // still have to be found.
    if (!m_mascot) {
        for (Object* child : section.Children()) {
            if (child->Name() == "Mascot") m_mascot = child;
        }
    }
    if (!m_mascot) return;

    // The earlier clone goes first, so repeated calls don't pile up mascots.
    if (m_mascotCustomised) {
        m_mascotCustomised->SetActive(false);
        Destroy(m_mascotCustomised.Get());
    }
    std::string name = mascotID;
    if (!ResourceManager::LoadResource<Object>(name)) {
        VorlaLoggingController::LogWarning("There is no mascot '" + mascotID + "'; MascotDefault takes its place");
        name = "MascotDefault";
    }
    m_mascotCustomised = Place(name, *m_mascot, section);
    if (!m_mascotCustomised) return;
    m_mascotCustomised->SetName(name);
    // Hides the new clone at once if the supercharged one is showing.
    ShowMascot();

    if (previewMode) {
        // Inactive ones are included because ShowMascot may just have hidden the clone.
        for (const MeshRenderer* renderer : m_mascotCustomised->FindAllInChildren<MeshRenderer>(Inactive::Include)) {
            Object& shown = renderer->GetObject();
            const std::string& layer = LayerName(shown.Layer());
            if (layer == "Projected Shadow Caster" || layer == "Antenna Player") shown.SetLayer(LayerNumber("UI 3D"));
        }
    }
    // Only the renderer goes off: the flash particles are children of this object.
    if (auto* placeholder = m_mascot->Find<MeshRenderer>()) placeholder->SetEnabled(false);
}

void AntennaSection::LoadSupercharged() {
    if (!m_mascot || m_mascotSupercharged) return;
    m_mascotSupercharged = Place("MascotSupercharged", *m_mascot, GetObject());
    if (m_mascotSupercharged) {
        m_mascotTrail = m_mascotSupercharged->FindInChildren<TrailRenderer>();
        for (ParticleSystem* particles : m_mascotSupercharged->FindAllInChildren<ParticleSystem>()) {
            m_mascotParticles.push_back(particles);
        }
    }
    m_flashParticlesSupercharged = PlaceStopped("MascotFlashSupercharged", *m_mascot, *m_mascot);
    // A state set by SetSupercharged before this call takes effect here.
    ShowMascot();
}

void AntennaSection::SetSupercharged(bool isSupercharged) {
    if (m_supercharged == isSupercharged) return;
    m_supercharged = isSupercharged;
    ShowMascot();
}

void AntennaSection::ShowMascot() {
    // Without a supercharged object the ordinary mascot stays visible, whatever m_supercharged
    // says.
    if (!m_mascotSupercharged) return;
    m_mascotSupercharged->SetActive(m_supercharged);
    if (m_mascotCustomised) m_mascotCustomised->SetActive(!m_supercharged);
}

void AntennaSection::PlayFlashParticles(bool play) {
    if (play) {
        ParticleSystem* flash = (m_supercharged ? m_flashParticlesSupercharged : m_flashParticles).Get();
        if (flash) flash->Play();
        return;
    }
    // Both are stopped, since m_supercharged may have changed after the flash began.
    if (m_flashParticles) m_flashParticles->Stop();
    if (m_flashParticlesSupercharged) m_flashParticlesSupercharged->Stop();
}
