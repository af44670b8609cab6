#pragma once

#include <functional>
#include <string>
#include <utility>
#include <vector>

#include "foundation/Multicast.h"
#include "foundation/VorlaSingleton.h"

// Reminders on the phone's own screen. They may be shown, but there are none yet.
class VorlaNotifications : public VorlaSingleton<VorlaNotifications> {
public:
    using Parameters = std::vector<std::pair<std::string, std::string>>;  // what a reminder carries along
    Multicast<const Parameters&> NotificationReceived;

    void Initialize() {}
    void RequestAuthorization(const std::function<void(bool isGranted)>& onComplete) { onComplete(true); }
    static bool IsDeviceNotificationsEnabled() { return false; }
};
