#pragma once

#include <map>
#include <string>
#include <vector>

#include "engine/scene/Component.h"
#include "foundation/Multicast.h"
#include "foundation/PerRun.h"
#include "phone/PushMessages.h"

// Messages pushed to this phone, and the token that they are addressed with.
// Both are kept for whoever comes later; every enabled handler tells its
// listeners when a new one arrives.
class PushNotificationHandler : public Component {
public:
    using Data = std::map<std::string, std::string>;

    static const std::string& IosDeviceToken() { return g_state->iosDeviceToken; }
    static void SetIosDeviceToken(const std::string& token);
    static const std::string& FcmPushNotificationToken() { return g_state->pushToken; }
    static void SetFcmPushNotificationToken(const std::string& token);
    static const PushMessage& FcmPushNotificationMessage() { return g_state->message; }  // the last one
    static void SetFcmPushNotificationMessage(const PushMessage& message);
    static bool HasDeviceToken() { return !IosDeviceToken().empty(); }
    static bool HasPushToken() { return !FcmPushNotificationToken().empty(); }
    static bool HasPushMessage() { return g_state->hasMessage; }

    Multicast<const std::string&> OnIOSDeviceTokenReceived;
    Multicast<const std::string&> OnFCMPushTokenReceived;
    Multicast<const PushMessage&> OnFCMPushNotificationReceived;
    Multicast<const Data&> OnFCMPushNotificationReceivedAsData;

    void OnEnable() override;
    void OnDisable() override;

    // Enough to tell tokens apart in a log, too little to send anything to one.
    static std::string ForLog(const std::string& token);

private:
    struct State {
        std::string iosDeviceToken, pushToken;
        PushMessage message;
        bool hasMessage = false;
        std::vector<Ref<PushNotificationHandler>> listeners;  // in the order they were enabled
    };
    static constexpr PerRun<State, PushNotificationHandler> g_state{};
    template <class F>
    static void EachHandler(const F& tell);
};
