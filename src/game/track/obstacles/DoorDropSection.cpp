/*
 * Raises and lowers a door in each of two lanes by moving its spring's anchor, and breaks the door
 * when its joints strain too much. OnWake gathers door, debris and their meshes, and OnEnable
 * makes the doors whole and lowers them. Each step moves the anchor according to the button, then
 * compares the joints' forces with the limit. Break swaps the door for its debris, and that lane
 * rests until the next OnEnable.
 */
#include "game/track/obstacles/DoorDropSection.h"

#include <algorithm>

#include "engine/base/Random.h"
#include "engine/physics/Joint.h"
#include "engine/render/ParticleSystem.h"
#include "engine/scene/World.h"

COMPONENT(DoorDropSection)

namespace {
// Share of the force that broke the door which each piece gets.
constexpr float k_debrisForceShare = 0.1f;
}  // namespace

void DoorDropSection::OnWake() {
    // Inactive objects are included here and for the debris below, so pieces that are switched off
    // at this time are found too.
    m_parts.RememberBodies(GetObject(), Inactive::Include);
    const auto take = [&](const Ref<Object>& door, const Ref<Object>& button, const Ref<Object>& debris, Lane& lane) {
        lane.button = button;
        if (!door) return;
        lane.door = door->Find<Body>();
        lane.spring = door->Find<SpringJoint>();
        lane.slider = door->Find<SliderJoint>();
        for (Renderer* renderer : door->FindAllInChildren<Renderer>()) lane.doorMeshes.push_back(renderer);
        lane.breakParticles = MakeEffect(m_breakParticles, door.Get(), door->Position(), door->Rotation());
        if (!debris) return;
        for (Body* piece : debris->FindAllInChildren<Body>(Inactive::Include)) lane.debris.push_back(piece);
        for (Renderer* renderer : debris->FindAllInChildren<Renderer>(Inactive::Include))
            lane.debrisMeshes.push_back(renderer);
    };
    take(m_doorPlayer, m_buttonPlayer, m_debrisGroupPlayer, m_lanes[0]);
    take(m_doorOpponent, m_buttonOpponent, m_debrisGroupOpponent, m_lanes[1]);
}

void DoorDropSection::OnEnable() {
    m_parts.Restore();
    for (Lane& lane : m_lanes) {
        lane.isBroken = false;
        // A lane without a door has no meshes, debris or springs to put back.
        if (!lane.door) continue;
        lane.door->SetEnabled(true);
        // Hidden pieces must not be simulated, or they would move about before the door breaks.
        for (const Ref<Body>& piece : lane.debris) piece->SetEnabled(false);
        Show(lane, true);
        if (lane.slider) lane.slider->SetEnabled(true);
        if (lane.spring) {
            // Puts the aim back at the bottom; otherwise the spring would pull the restored door
            // to its last height.
            lane.spring->SetConnectedAnchor({lane.spring->ConnectedAnchor().x, k_doorHeightMin});
            lane.spring->SetEnabled(true);
        }
        StopEffect(lane.breakParticles.Get());
    }
}

void DoorDropSection::Show(const Lane& lane, bool isWhole) const {
    for (const Ref<Renderer>& mesh : lane.doorMeshes) mesh->SetEnabled(isWhole);
    for (const Ref<Renderer>& mesh : lane.debrisMeshes) mesh->SetEnabled(!isWhole);
}

void DoorDropSection::OnStep() {
    for (size_t i = 0; i < m_lanes.size(); ++i) {
        Lane& lane = m_lanes[i];
        if (!lane.button || !lane.door || !lane.spring || lane.isBroken) continue;

        const float speed = IsPressed(lane.button.Get()) ? m_doorRaiseSpeed : m_doorDropSpeed;
        Vec2 aim = lane.spring->ConnectedAnchor();
        // Only the aim moves here and the spring draws the door after it. The clamp stops it at
        // either end, however long the button is held or left.
        aim.y = std::clamp(aim.y + speed * static_cast<float>(World::k_step), k_doorHeightMin, m_doorHeightMax);
        lane.spring->SetConnectedAnchor(aim);

        const float scale = i == 0 ? m_breakForceScalePlayer : m_breakForceScaleOpponent;
        const auto isTooMuchFor = [&](const Joint* joint) {
            if (!joint || !joint->IsEnabled()) return false;
            const Vec2 force = joint->ReactionForce();
            // Compares squares, which spares a root. The scale multiplies the squared limit, so a
            // scale of 4 doubles the force that the door bears.
            return glm::dot(force, force) > m_breakForce * m_breakForce * scale;
        };
        // Either joint alone can break the door; a missing or disabled one never does.
        if (isTooMuchFor(lane.spring.Get()) || isTooMuchFor(lane.slider.Get())) Break(lane);
    }
}

void DoorDropSection::Break(Lane& lane) const {
    // Read before the door's body is switched off. Only the slider's force counts, so without a
    // slider the pieces get no push and simply fall.
    const float force = lane.slider ? glm::length(lane.slider->ReactionForce()) * k_debrisForceShare : 0;
    const Vec2 at = lane.door->Position() + m_forceOffset;
    lane.isBroken = true;
    lane.door->SetEnabled(false);
    Show(lane, false);
    for (const Ref<Body>& piece : lane.debris) {
        // The piece must be simulated again before the force is applied to it.
        piece->SetEnabled(true);
        // Drawn separately for each piece and axis, so that they scatter. A slider force of 1000
        // leaves 100, and each axis gets 50 to 150 before m_forceDir is applied.
        const float x = force * TheRandom().Float(0.5f, 1.5f), y = force * TheRandom().Float(0.5f, 1.5f);
        piece->AddForceAt({x * m_forceDir.x, y * m_forceDir.y}, at);
    }
    PlayEffect(lane.breakParticles.Get());
}
