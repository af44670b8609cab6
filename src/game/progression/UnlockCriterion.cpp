/*
 * Tests one unlock condition against a stage's results, ranks two conditions by how hard they are,
 * and builds the localised texts for them. A vehicle of None switches each step to its any-truck
 * form: the test reads the stage's overall results, and the text keys go without their _VEHICLE
 * ending. Nothing here changes the criterion or the stage.
 */
#include "game/progression/UnlockCriterion.h"

#include <array>
#include <cmath>

#include "engine/base/TextForms.h"
#include "game/progression/StageInfo.h"
#include "game/shell/Game.h"
#include "game/vehicle/Truck.h"
#include "game/vehicle/TruckLibrary.h"
#include "platform/core/VorlaCore.h"

namespace {

// By CriterionType.
constexpr std::array kCriterionStrings{"UNLOCK_TIME", "UNLOCK_DISTANCE", "UNLOCK_COMPLETE"};

// For 65.25 seconds, 65 / 60 gives 1 minute and fmod leaves 5.25, which the pattern pads to 05.25.
std::string TimeText(float seconds) {  // "1:05.25"
    return FormatText("{0}:{1:00.00}", {static_cast<int>(seconds) / 60, std::fmod(seconds, 60.0f)});
}

// Gives an empty name for None, for a missing library and for a type the library doesn't find.
std::string TruckNameOf(VehicleType type) {
    const TruckLibrary* library = Game::TruckLibrary();
    const Truck* truck = library && type != VehicleType::None ? library->GetTruckByType(type) : nullptr;
    return truck ? truck->LocalisedName() : std::string();
}

template <class T>
int Compare(T a, T b) {
    return a < b ? -1 : b < a ? 1 : 0;
}

}  // namespace

bool UnlockCriterion::IsSatisfied() const {
    const StageInfo* stage = m_stage.Get();
    // A criterion without a stage is never satisfied.
    if (!stage) return false;

    const bool isAnyTruck = m_vehicle == VehicleType::None;
    switch (m_criterionType) {
        case CriterionType::Completed:
            return isAnyTruck ? stage->IsCompleted() : stage->IsCompletedInVehicleAnyPrestige(m_vehicle);
        case CriterionType::Time:
            // A lower time is better, so this test runs opposite to the one for distance; hitting
            // the target exactly counts in both.
            return (isAnyTruck ? stage->BestTime() : stage->GetVehicleBestTimeAnyPrestige(m_vehicle)) <= m_targetValue;
        case CriterionType::Distance:
            return static_cast<float>(isAnyTruck
                                          ? stage->BestDistance()
                                          : stage->GetVehicleBestDistanceAnyPrestige(m_vehicle)) >= m_targetValue;
    }
    return false;
}

int UnlockCriterion::CompareUnlockDifficulty(const IUnlockable& a, const IUnlockable& b) {
    const UnlockCriterion* first = a.FirstUnlockCriterion();
    const UnlockCriterion* second = b.FirstUnlockCriterion();
    if (!first || !second || first->Stage() != second->Stage()) return 0;

    if (first->m_criterionType != second->m_criterionType) {
        // Indexed by the enum's value, so a new or moved CriterionType needs its rank here.
        // Distance against Time compares 0 with 2 and gives -1.
        constexpr std::array ranks{2, 0, 1};  // Time, Distance, Completed
        return Compare(ranks[static_cast<size_t>(first->m_criterionType)],
                       ranks[static_cast<size_t>(second->m_criterionType)]);
    }
    switch (first->m_criterionType) {
        case CriterionType::Distance: return Compare(first->m_targetValue, second->m_targetValue);
        // Swapped, because more time is easier: 60 s against 50 s gives Compare(50, 60), -1, and
        // the 60 s goal comes first.
        case CriterionType::Time: return Compare(second->m_targetValue, first->m_targetValue);
        case CriterionType::Completed: return 0;
    }
    return 0;
}

std::string UnlockCriterion::ToString() const {
    std::string key = kCriterionStrings[static_cast<size_t>(m_criterionType)];
    if (m_vehicle != VehicleType::None) key += "_VEHICLE";
    const StageInfo* stage = m_stage.Get();
    const Value target = m_criterionType == CriterionType::Time ? Value(TimeText(m_targetValue)) : Value(m_targetValue);
    // All three parameters are passed even when empty, so their positions stay the same for each
    // key.
    return VorlaCore::LocaliseFormat(key, {stage ? stage->LocalisedName() : "", target, TruckNameOf(m_vehicle)});
}

std::string UnlockCriterion::GoalString(std::string_view rewardText) const {
    if (m_criterionType == CriterionType::Distance) return {};

    const bool isTime = m_criterionType == CriterionType::Time;
    std::string key = isTime ? "GOAL_TIME_LEVEL" : "GOAL_COMPLETE_LEVEL";
    std::vector<Value> parameters;
    if (isTime) parameters.push_back(TimeText(m_targetValue));
    // The reward is the second parameter for a time goal but the first for a completion goal.
    parameters.push_back(rewardText);
    if (m_vehicle != VehicleType::None) {
        key += "_VEHICLE";
        parameters.push_back(TruckNameOf(m_vehicle));
    }
    return VorlaCore::LocaliseFormat(key, parameters);
}
