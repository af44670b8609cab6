/*
 * Finds the restrictions that go with an age group, and keeps the player's group as a number in
 * the preferences.
 */
#include "platform/consent/Age.h"

#include "platform/prefs/EnginePrefs.h"

namespace {

//                                              Att    Cmp    any    personal  restricted
constexpr IAgeRestrictions k_ofGroup[] = {{"ZeroToTwelveStrategy", false, false, false, false, true},
                                          {"ThirteenToFifteenStrategy", false, false, false, false, false},
                                          {"SixteenToSeventeenStrategy", false, true, true, false, false},
                                          {"EighteenAndAboveStrategy", true, true, true, true, false}};
// The same flags as for the youngest group.
constexpr IAgeRestrictions k_ofUnknown = {"AgeGroupDefaultStrategy", false, false, false, false, true};

}  // namespace

const IAgeRestrictions& IAgeRestrictions::Of(AgeGroup group) {
    // The group's number is the row, so the rows must keep the order of the enum: 2 gives
    // "SixteenToSeventeenStrategy", and -1 gives k_ofUnknown.
    return group >= AgeGroup::AgeGroup0 && group <= AgeGroup::AgeGroup3 ? k_ofGroup[static_cast<int>(group)]
                                                                        : k_ofUnknown;
}

// Whatever number lies there counts as an age, and one that is no group as a child's.
AgeGroup AgeLocalStorageStrategy::GetAgeGroup() const {
    return static_cast<AgeGroup>(EnginePrefs::Get().GetInt(k_ageGroupKey, -1));
}
void AgeLocalStorageStrategy::SetAgeGroup(AgeGroup group) {
    // The bare number is stored, so renumbering the enum would change earlier answers.
    EnginePrefs::Get().SetInt(k_ageGroupKey, static_cast<int32_t>(group));
}
