/*
 * Gives each privacy rule its own function as a thin way into PrivacyConsent, which holds the
 * state; nothing is kept here.
 */
#pragma once

#include "platform/consent/PrivacyConsent.h"

// Sets privacy switches, for one service or for all advert networks.
struct Privacy {
    static void SetGDPREnabled(const std::string& name, bool isEnabled);
    static void SetCoppaEnabled(const std::string& name, bool isEnabled);
    static void SetCCPAEnabled(const std::string& name, bool isEnabled);
    static void EnableFullPrivacyForDataProcessor(const std::string& name, bool isEnabled);
    static void SetLimitTrackingEnabled(const std::string& name, bool isEnabled);

    static void EnableCoppa(bool isEnabled);
    static void EnableFullPrivacy(bool isEnabled);
    static void EnableCCPA(bool isEnabled);
    // Takes no flag because it only switches on; a granted consent lifts the switch again for one
    // network at a time.
    static void EnableLimitTracking();
};
