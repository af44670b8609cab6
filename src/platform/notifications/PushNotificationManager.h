// Nothing in the game uses this yet: for push messages from our own server.
#pragma once

#include <optional>
#include <string>

#include "engine/scene/Component.h"
#include "foundation/Multicast.h"

// Registers this device for push messages, and its token with the game's server.
// Runs in a scene that holds one. `Platform` only notes what it was asked for,
// and is told the outcome.
class PushNotificationManager : public Component {
public:
    class Platform {
    public:
        static void Init(PushNotificationManager* manager);
        static void Register();
        static void Unregister();
        // --- For the phone
        static void OnRegistered(const std::string& registrationId);
        static void OnRegisterFailed(const std::string& error);
        static void OnUnregistered();
        static void OnUnregisterFailed(const std::string& error);
    };

    std::string m_gcmSenderId;
    FIELDS_AFTER(Component, m_gcmSenderId)

    Multicast<const std::string& /*token*/, const std::string& /*its bytes*/> DeviceRegistrationSucceeded;
    Multicast<> DeviceRegistrationFailed, DeviceUnregistrationSucceeded, DeviceUnregistrationFailed;
    Multicast<> BackendRegistrationSucceeded, BackendRegistrationFailed;
    Multicast<> BackendUnregistrationSucceeded, BackendUnregistrationFailed;

    void RegisterDevice() { Platform::Register(); }
    void UnregisterDevice() { Platform::Unregister(); }
    void RegisterForSupportNotifications();
    bool RegisterWithBackend();  // false where nobody is logged in or there is no token
    bool UnregisterWithBackend();
    void EndSubmission(bool hasSucceeded) { m_submission = hasSucceeded; }  // the server's answer to either

    void OnDeviceRegistered(const std::string& token, const std::string& bytes);
    void OnDeviceRegistrationFail();
    void OnDeviceUnregistered();
    void OnDeviceUnregistrationFail() { DeviceUnregistrationFailed(); }

    void OnWake() override;

private:
    void OnGameInitialized();
    bool CanSubmit() const;
    Routine Submit(Multicast<>& onSuccess, Multicast<>& onFailure);

    std::string m_deviceToken;         // of the last registration; none after a failed one
    std::optional<bool> m_submission;  // how it ended; none while it is on its way
};
