#pragma once

#include <string>
#include <string_view>

#include "engine/base/Enum.h"
#include "engine/base/Ref.h"
#include "engine/base/Types.h"
#include "game/vehicle/VehicleType.h"

class IUnlockable;
class StageInfo;

// One thing to do on a stage, which opens something else.
struct UnlockCriterion {
    MEMBER_ENUM(CriterionType, Time, Distance, Completed)

    Ref<StageInfo> m_stage;
    float m_targetValue = 0;  // seconds for Time, metres for Distance
    CriterionType m_criterionType = CriterionType::Distance;
    VehicleType m_vehicle = VehicleType::None;  // None: in any truck
    FIELDS(m_stage, m_targetValue, m_criterionType, m_vehicle)

    CriterionType Type() const { return m_criterionType; }
    StageInfo* Stage() const { return m_stage.Get(); }
    bool IsSatisfied() const;

    std::string ToString() const;  // what is to be done, for a locked stage or truck
    std::string GoalString(std::string_view rewardText) const;

    // Sorts what one stage opens, the easiest first: distances, then finishing, then times.
    // Below 0 when `a` comes first.
    static int CompareUnlockDifficulty(const IUnlockable& a, const IUnlockable& b);
};
