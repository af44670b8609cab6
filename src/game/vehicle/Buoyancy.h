// Nothing in the game uses this yet: for boats and buoys beside a stage.
#pragma once

#include <vector>

#include "engine/base/Maths.h"
#include "engine/scene/Component.h"

class Body3D;

// Keeps scenery afloat: one point below it, or four of a boat, are pushed up
// the harder the deeper they are.
class Buoyancy : public Component {
public:
    float m_fWaterLevelOffset = 1;  // height of the water in the world
    float m_fBuoyancy = 5;          // m/s² for each metre of depth
    float m_fBuoyancyDamping = 0.3f;
    bool m_bLockToParent = false;  // goes where its parent goes and only bobs
    bool m_bAffectedByWaves = false;
    bool m_bIsBoat = false;
    float m_fBoatWidth = 3, m_fBoatLength = 8;
    bool m_bIsDrivable = false;  // banks and pitches with its speed
    float m_fBankingAmount = 0.5f, m_fPitchAmount = 0.5f;
    float m_fAngVelDamping = 0.5f;  // part of its spin lost in each step while it lies on its side
    float m_fTopSpeedMPS = 60;      // there it is pushed twice as hard
    float m_fBuoyancyAidsHeight = 0.4f;
    float m_fSingleBuoyancyAidOffset = 1;
    FIELDS_AFTER(Component, m_fWaterLevelOffset, m_fBuoyancy, m_fBuoyancyDamping, m_bLockToParent, m_bAffectedByWaves,
                 m_bIsBoat, m_fBoatWidth, m_fBoatLength, m_bIsDrivable, m_fBankingAmount, m_fPitchAmount,
                 m_fAngVelDamping, m_fTopSpeedMPS, m_fBuoyancyAidsHeight, m_fSingleBuoyancyAidOffset)

    float CalculateWaveHeight(Vec3 worldPosition) const;
    float CurrentSpeed() const { return m_fCurrentSpeedMPS; }  // m/s

    void OnWake() override;
    void OnStep() override;

private:
    static constexpr float k_fBodyRollDotLimit = 0.35f;
    enum Aid { Front, Right, Back, Left };
    void LeanWithSpeed(Vec3 velocity);
    void SetAidHeight(size_t aid, float height);

    Ref<Body3D> m_rigidbody, m_rigidbodyForVelocity;
    float m_fCurrentSpeedMPS = 0;
    std::vector<Ref<Object>> m_tBuoyancyAids;
    std::vector<float> m_fPosition;  // height of each in the last step
};
