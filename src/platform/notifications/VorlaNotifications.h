#pragma once

#include <functional>
#include <map>
#include <string>
#include <utility>
#include <vector>

#include "foundation/Multicast.h"
#include "foundation/VorlaSingleton.h"

// Messages pushed to this phone, and the token that they are addressed with.
// None come yet.
class PushNotificationHandler : public Component {
public:
    using Data = std::map<std::string, std::string>;
    static bool HasPushToken() { return false; }
    static std::string FcmPushNotificationToken() { return {}; }
    static bool HasPushMessage() { return false; }  // one opened the app
    static Data FcmPushNotificationData() { return {}; }

    Multicast<const std::string&> OnFCMPushTokenReceived;
    Multicast<const Data&> OnFCMPushNotificationReceivedAsData;
};

// Reminders on the phone's own screen. They may be shown, but there are none yet.
class VorlaNotifications : public VorlaSingleton<VorlaNotifications> {
public:
    using Parameters = std::vector<std::pair<std::string, std::string>>;  // what a reminder carries along
    Multicast<const Parameters&> NotificationReceived;

    void Initialize() { GetObject().Add<PushNotificationHandler>(); }
    void RequestAuthorization(const std::function<void(bool isGranted)>& onComplete) { onComplete(true); }
    static bool IsDeviceNotificationsEnabled() { return false; }
};
