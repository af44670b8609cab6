#pragma once

#include <functional>

#include "foundation/VorlaSingleton.h"

// Reminders on the phone's own screen. None are allowed yet.
class VorlaNotifications : public VorlaSingleton<VorlaNotifications> {
public:
    void Initialize() {}
    void RequestAuthorization(const std::function<void(bool isGranted)>& onComplete) { onComplete(false); }
    static bool IsDeviceNotificationsEnabled() { return false; }
};
