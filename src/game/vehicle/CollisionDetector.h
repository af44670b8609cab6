#pragma once

#include <string>

#include "engine/base/Maths.h"
#include "engine/scene/Component.h"
#include "foundation/Multicast.h"

// Records the collisions of its body in this physics step: with what carries one
// of two tags, or with everything. Set it up right after adding it.
class CollisionDetector : public Component {
public:
    static constexpr int k_stepOrder = 0;  // after props, signs and trucks have read it

    std::string m_tag = "TruckCollider", m_tagAlt = "Ski";  // empty: no tag
    bool m_allowAllCollisions = false;
    bool m_updateImpactPosition = false;  // the contact point in place of the own position
    FIELDS_AFTER(Component, m_tag, m_tagAlt, m_allowAllCollisions, m_updateImpactPosition)

    Multicast<CollisionDetector&> OnCollision;  // for each accepted report

    bool HasContact() const { return m_contact; }
    void SetContact(bool hasContact) { m_contact = hasContact; }
    // Squared speed, weighted by how squarely it met the surface; 0 when moving apart.
    float ImpactForceSquared() const { return m_impactForceSquared; }
    Vec2 ImpactRelativeVelocity() const { return m_impactRelativeVelocity; }
    Vec2 ImpactNormal() const { return m_impactNormal; }
    Vec3 ImpactPosition() const { return m_impactPosition; }
    Vec3 ColliderPosition() const { return m_colliderPosition; }  // of what it touched last

    void OnStep() override { Clear(); }
    void OnDisable() override { Clear(); }
    void OnContact(const Contact& contact) override;

private:
    void Clear();

    bool m_contact = false;
    float m_impactForceSquared = 0;
    Vec2 m_impactRelativeVelocity{0}, m_impactNormal{1, 0};
    Vec3 m_impactPosition{0}, m_colliderPosition{0};
};
