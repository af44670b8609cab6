#pragma once

#include <string>

#include "foundation/Multicast.h"
#include "foundation/VorlaSingleton.h"

ENUM(KwsState, NONE, SUCCESS, EMAIL_NOT_MATCH_ERROR, INVALID_EMAIL_ERROR, EMAIL_USED_ERROR, PARENT_VERIFIED_ERROR)

// Asks parents, through the age-verification service.
class VorlaBackend_KWS : public VorlaSingleton<VorlaBackend_KWS> {
public:
    Multicast<KwsState> OnKwsProcessFinished;

    static void CheckKwsPermissions(bool /*isOnBoot*/) {}
    static void SendEmail(const std::string& /*parentEmail*/) {}
};
