/*
 * Keeps the latest tokens and push message in one shared state and passes new ones to the enabled
 * handlers. Each setter stores first, then tells the handlers, then logs, so a listener that asks
 * the static getters already sees the new value.
 */
#include "platform/notifications/PushNotificationHandler.h"

#include "platform/core/VorlaCore.h"

COMPONENT(PushNotificationHandler)

void PushNotificationHandler::OnEnable() { g_state->listeners.emplace_back(this); }
// Compares the objects themselves, so only this handler's entry leaves the list.
void PushNotificationHandler::OnDisable() {
    std::erase_if(g_state->listeners, [this](const auto& listener) { return listener.Get() == this; });
}

// "abcdefghijkl" becomes "…ijkl"; with eight characters or fewer, none are shown.
std::string PushNotificationHandler::ForLog(const std::string& token) {
    return token.size() > 8 ? "…" + token.substr(token.size() - 4) : "…";
}

template <class F>
void PushNotificationHandler::EachHandler(const F& tell) {
    const auto listeners = g_state->listeners;  // they may come and go meanwhile
    for (const auto& listener : listeners) {
        // A handler destroyed by an earlier listener in this round is skipped.
        if (listener) tell(*listener);
    }
}

void PushNotificationHandler::SetFcmPushNotificationToken(const std::string& token) {
    g_state->pushToken = token;
    EachHandler([&](auto& handler) { handler.OnFCMPushTokenReceived(token); });
    VorlaCore::Log("VorlaNotifications:: FCM PushToken Updated. Your Push token has been updated - Value: " +
                   ForLog(token));
}

void PushNotificationHandler::SetIosDeviceToken(const std::string& token) {
    g_state->iosDeviceToken = token;
    EachHandler([&](auto& handler) { handler.OnIOSDeviceTokenReceived(token); });
    VorlaCore::Log("VorlaNotifications:: PushToken Updated. IOS Device Token received - Value: " + ForLog(token));
}

void PushNotificationHandler::SetFcmPushNotificationMessage(const PushMessage& message) {
    g_state->message = message;
    // Tells a received message apart from the blank one the state starts with.
    g_state->hasMessage = true;
    EachHandler([&](auto& handler) {
        handler.OnFCMPushNotificationReceived(message);
        handler.OnFCMPushNotificationReceivedAsData(message.Data);
    });
    VorlaCore::Log("VorlaNotifications:: FCM Remote Message Received.");
}
