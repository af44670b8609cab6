#pragma once

#include "engine/base/Enum.h"

ENUM(AgeGroup, None = -1, AgeGroup0, AgeGroup1, AgeGroup2, AgeGroup3)  // 0-12, 13-15, 16-17, 18 and over

// What players of an age may be asked, and what follows from it.
struct IAgeRestrictions {
    const char* name;
    bool canConsentToAtt;  // to being followed into other apps
    bool canConsentToCmp;  // sees the consent dialog
    bool canConsentToAnyTracking;
    bool canConsentToPersonalizedAds;
    bool isAgeRestricted;  // the laws for children apply: no adverts at all

    static const IAgeRestrictions& Of(AgeGroup group);
};
