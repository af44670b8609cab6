#pragma once

#include <functional>

#include "engine/base/Enum.h"

// Some phones ask for each app whether it may follow its users into others.
// This one asks nothing.
class AppTrackingAuthorization {
public:
    MEMBER_ENUM(Status, NotDetermined, Restricted, Denied, Authorized)

    static bool IsAppTrackingPermissionRequired() { return false; }
    static bool HasAppTrackingDecisionBeenMade() { return false; }
    static void RequestAppTrackingAuthorization(const std::function<void(Status)>& /*onComplete*/) {}
};
