/*
 * Holds the small helpers that the obstacle sections share. PoseCache takes down the local poses
 * of loose parts, usually on waking, and Restore puts them back when a section is switched on
 * again, so remembering must come first. The other functions keep no state: they answer questions
 * about colliders, buttons and the camera, or switch tiles and effects on and off.
 */
#include "game/track/obstacles/Obstacles.h"

#include "engine/physics/Body.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Joint.h"
#include "engine/render/Camera.h"
#include "engine/render/ParticleSystem.h"
#include "foundation/ResourceManager.h"

namespace {
constexpr float k_pressedBelow = -0.15f;  // metres in the button's holder
}

void PoseCache::RememberBodies(const Object& section, Inactive inactive) {
    for (const Body* body : section.FindAllInChildren<Body>(inactive)) {
        // Restoring the section's own pose would drag it back to where it stood on waking, after
        // the level had moved it.
        if (&body->GetObject() != &section) Remember(body->GetObject());
    }
}

void PoseCache::RememberHinges(const Object& section) {
    for (const HingeJoint* hinge : section.FindAllInChildren<HingeJoint>()) Remember(hinge->GetObject());
}

// Adds one entry to the three lists, which share an index and must grow together.
void PoseCache::Remember(Object& part) {
    m_parts.push_back(&part);
    m_positions.push_back(part.LocalPosition());
    m_rotations.push_back(part.LocalRotation());
}

void PoseCache::Restore() const {
    for (size_t i = 0; i < m_parts.size(); ++i) {
        Object* part = m_parts[i].Get();
        // A part destroyed since leaves an empty reference; its entry stays, so that the indices
        // still match.
        if (!part) continue;
        part->SetLocalPosition(m_positions[i]);
        part->SetLocalRotation(m_rotations[i]);
        if (Body* body = part->Find<Body>()) {
            // Without this a part would go on from its old place with the speed it had.
            body->Stop();
        }
    }
}

bool IsTruck(const Collider& collider) {
    const std::string& tag = collider.GetObject().Tag();
    return tag == "TruckCollider" || tag == "Runner";  // the Tank's foremost wheels
}

// Strictly below: at -0.2 the button counts as pressed, at -0.15 it doesn't yet.
bool IsPressed(const Object* button) { return button && button->LocalPosition().y < k_pressedBelow; }

void ShowTileOf(int surface, const std::array<Ref<Object>, 5>& tiles) {
    for (size_t i = 0; i < tiles.size(); ++i) {
        // A number outside 0 to 4 matches no index and so hides all tiles.
        if (tiles[i]) tiles[i]->SetActive(static_cast<int>(i) == surface);
    }
}

std::optional<float> SquaredDistanceToCamera(const Object& object) {
    const Camera* camera = Camera::Main();
    if (!camera) return std::nullopt;
    const Vec3 way = object.Position() - camera->GetObject().Position();
    return glm::dot(way, way);
}

ParticleSystem* MakeEffect(const std::string& name, Object* parent, Vec3 position, const Quat& rotation) {
    const Object* source = name.empty() ? nullptr : ResourceManager::LoadResource<Object>(name);
    if (!source) return nullptr;
    Object& made = Clone(*source, {.parent = parent, .position = position, .rotation = rotation});
    made.SetTag("LevelAsset");
    made.SetActive(false);
    // The clone was just switched off, so the search has to include inactive objects.
    return made.FindInChildren<ParticleSystem>(Inactive::Include);
}

void PlayEffect(ParticleSystem* effect) {
    if (!effect) return;
    effect->GetObject().SetActive(true);
    // Clears what an earlier play left, so that a second call starts afresh.
    effect->Clear();
    effect->Play();
}

void StopEffect(ParticleSystem* effect) {
    if (!effect) return;
    effect->Stop();
    effect->Clear();
    effect->GetObject().SetActive(false);
}
