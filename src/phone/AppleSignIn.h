#pragma once

#include <functional>
#include <string>

#include "engine/base/Enum.h"

ENUM(AppleCredentialState, Revoked, Authorized, NotFound)

// Signing in with Apple, which only that maker's devices bring along. Here it is
// played for tests alone: an Android phone never asks for it.
class AppleSignIn {
public:
    struct Answer {
        std::string error;                                     // empty is success
        std::string userId, identityToken, authorizationCode;  // the last two are secrets
    };
    virtual ~AppleSignIn() = default;
    // Answers may come on any thread.
    virtual void LogIn(std::function<void(const Answer&)> onAnswer) = 0;
    virtual void GetCredentialState(const std::string& userId, std::function<void(AppleCredentialState)> onAnswer) = 0;
};
