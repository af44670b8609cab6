/*
 * Floats a Body3D by pushing it up at one or four child points that OnWake creates. Each OnStep
 * measures the speed, shifts the points of a drivable boat, and turns the depth and rise of each
 * point into a force there. A body locked to its parent is then moved along with it. LeanWithSpeed
 * reaches the points by index, so they must be created in the order of the enum Aid.
 */
#include "game/vehicle/Buoyancy.h"

#include <algorithm>
#include <glm/geometric.hpp>

#include "engine/base/Noise.h"
#include "engine/physics/Body3D.h"
#include "platform/logging/VorlaLoggingController.h"

COMPONENT(Buoyancy)

void Buoyancy::OnWake() {
    Object& object = GetObject();
    m_rigidbody = Find<Body3D>();
    if (!m_rigidbody) {
        VorlaLoggingController::LogWarning("'" + object.Name() + "' needs a rigid body to float");
        SetEnabled(false);
        return;
    }
    m_rigidbodyForVelocity = m_rigidbody;
    // A locked object is placed by its parent, so a boat takes its speed from the parent's body.
    if (m_bLockToParent) {
        Body3D* ofParent = object.Parent() ? object.Parent()->Find<Body3D>() : nullptr;
        if (ofParent) {
            m_rigidbodyForVelocity = ofParent;
        } else {
            VorlaLoggingController::LogWarning("No parent rigidbody found for " + object.Name() +
                                               ". Reverting to own rigidbody");
            // OnStep reads this too and then leaves the position to the physics.
            m_bLockToParent = false;
        }
    }

    const float h = m_fBuoyancyAidsHeight, w = 0.5f * m_fBoatWidth, l = 0.5f * m_fBoatLength;
    // With the default sizes a boat's points lie 4 ahead and behind and 1.5 to each side, at
    // height 0.4; a single one lies at 1.4.
    const std::vector<Vec3> places = m_bIsBoat ? std::vector<Vec3>{{0, h, l}, {w, h, 0}, {0, h, -l}, {-w, h, 0}}
                                               : std::vector<Vec3>{{0, h + m_fSingleBuoyancyAidOffset, 0}};
    for (const Vec3 place : places) {
        Object& aid = Object::Create("BuoyancyAid" + std::to_string(m_tBuoyancyAids.size() + 1), {.parent = &object});
        m_fPosition.push_back(aid.Position().y);
        aid.SetLocalPosition(place);
        m_tBuoyancyAids.push_back(&aid);
    }
}

float Buoyancy::CalculateWaveHeight(Vec3 worldPosition) const {
    const auto seconds = static_cast<float>(GetWorld().Time().game);
    return PerlinNoise(worldPosition.x * seconds, worldPosition.z * seconds);
}

void Buoyancy::SetAidHeight(size_t aid, float height) {
    Vec3 place = m_tBuoyancyAids[aid]->LocalPosition();
    place.y = height;
    m_tBuoyancyAids[aid]->SetLocalPosition(place);
}

void Buoyancy::LeanWithSpeed(Vec3 velocity) {
    const float h = m_fBuoyancyAidsHeight;
    const auto near = [h](float height, float range) { return std::clamp(height, h - range / 2, h + range / 2); };
    // Moving right at 2 m/s gives 0.1 with the defaults: the right point drops to 0.3 and the left
    // rises to 0.5. The lower one gets deeper and is pushed harder, which lifts that side.
    const float bank = glm::dot(velocity, GetObject().Right()) * 0.1f * m_fBankingAmount;
    SetAidHeight(Right, near(h - bank, m_fBankingAmount));
    SetAidHeight(Left, near(h + bank, m_fBankingAmount));
    // The front point sinks with speed and so lifts the bow. With the defaults it stops at 0.15,
    // reached at 15 m/s.
    SetAidHeight(Front, near(h - glm::length(velocity) / 30 * m_fPitchAmount, m_fPitchAmount));
}

void Buoyancy::OnStep() {
    Body3D* body = m_rigidbody.Get();
    if (!body) return;
    const auto seconds = static_cast<float>(GetWorld().Time().delta);
    body->m_centreOfMass = Vec3(0);
    const Body3D* moving = m_bIsBoat && m_rigidbodyForVelocity ? m_rigidbodyForVelocity.Get() : body;
    m_fCurrentSpeedMPS = glm::length(moving->Velocity());
    if (m_bIsBoat && m_bIsDrivable) LeanWithSpeed(moving->Velocity());

    for (size_t i = 0; i < m_tBuoyancyAids.size(); ++i) {
        const Vec3 place = m_tBuoyancyAids[i]->Position();
        const float risen = place.y - m_fPosition[i];
        // Updated above water too, so that a point going under is damped by its movement in the
        // last step alone.
        m_fPosition[i] = place.y;
        float depth = m_fWaterLevelOffset - place.y;
        // Takes back the offset OnWake added to the single point.
        if (!m_bIsBoat) depth += m_fSingleBuoyancyAidOffset;
        if (m_bAffectedByWaves) depth += CalculateWaveHeight(place);
        if (depth <= 0) continue;
        // At a depth of 0.5, rising at 1 m/s and moving at 30 m/s, the defaults give (2.5 - 0.3) *
        // 1.5 = 3.3, which is then multiplied by the mass.
        const float push =
            (depth * m_fBuoyancy - risen / seconds * m_fBuoyancyDamping) * (m_fCurrentSpeedMPS / m_fTopSpeedMPS + 1);
        // Damping may cancel the push but not pull the body down.
        body->AddForceAt({0, std::max(push, 0.0f) * body->m_mass, 0}, place);
    }

    Object& object = GetObject();
    // An Up().y below 0.35 is a tilt of about 70 degrees or more.
    if (object.Up().y < k_fBodyRollDotLimit) body->SetAngularVelocity(body->AngularVelocity() * (1 - m_fAngVelDamping));
    if (m_bLockToParent && object.Parent()) {
        const Vec3 parent = object.Parent()->Position(), angles = object.Angles();
        object.SetPosition({parent.x, object.Position().y, parent.z});
        object.SetAngles({angles.x, object.Parent()->Angles().y, angles.z});
    }
}
