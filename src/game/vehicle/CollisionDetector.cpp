/*
 * Filters contact reports by tag, records the impact and passes each accepted one on to the
 * listeners of OnCollision. A later report overwrites an earlier one until OnStep or OnDisable
 * clears the record.
 */
#include "game/vehicle/CollisionDetector.h"

#include <algorithm>
#include <glm/geometric.hpp>

#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"

COMPONENT(CollisionDetector)

void CollisionDetector::Clear() {
    m_contact = false;
    m_impactForceSquared = 0;
    m_impactNormal = {1, 0};
    m_impactPosition = GetObject().Position();
}

void CollisionDetector::OnContact(const Contact& contact) {
    const Object& other = contact.other.GetObject();
    const bool isTanksNose = other.Tag() == "Runner";  // its foremost wheels
    const auto carries = [&](const std::string& tag) {
        // An empty filter must not match objects without a tag.
        return !tag.empty() && (other.Tag() == tag || (isTanksNose && tag == "TruckCollider"));
    };
    if (!carries(m_tag) && !carries(m_tagAlt) && !m_allowAllCollisions) return;

    m_contact = true;
    m_impactRelativeVelocity = contact.relativeVelocity;
    const float speed = glm::length(contact.relativeVelocity);
    // A velocity of (3, 4) against a normal of (0, 1) gives 5 * 4 = 20; head-on it would be 25.
    m_impactForceSquared =
        speed > 0.00001f ? std::max(0.0f, speed * glm::dot(contact.relativeVelocity, contact.normal)) : 0;
    m_impactNormal = contact.normal;
    if (m_updateImpactPosition) m_impactPosition = Vec3(contact.point, other.Position().z);
    m_colliderPosition = other.Position();
    OnCollision(*this);
}
