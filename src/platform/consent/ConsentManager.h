#pragma once

#include <functional>

#include "engine/base/Enum.h"
#include "foundation/VorlaSingleton.h"

ENUM(AgeGroup, None = -1, AgeGroup0, AgeGroup1, AgeGroup2, AgeGroup3)  // 0-12, 13-15, 16-17, 18 and over

// What the player allows. Nobody has been asked yet: no age, no restriction.
class ConsentManager : public VorlaSingleton<ConsentManager> {
public:
    static bool HasAge() { return false; }
    static AgeGroup GetAgeGroup() { return AgeGroup::None; }
    static void SetAgeGroup(AgeGroup) {}
    static bool IsAgeRestricted() { return false; }
    static bool CanConsentToAnyTracking() { return true; }
    static void DisplayCMPDialog(const std::function<void(bool hasChanged)>& onComplete, bool /*allowBackButton*/) {
        onComplete(false);
    }
};

// The law of California: less data for who asked for it.
struct CCPAConsent {
    static void LimitDataUse() {}
};
