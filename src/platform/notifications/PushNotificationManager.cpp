/*
 * Registers the device for push once the game has started and reports the outcome through events.
 * Results from the phone enter through the static Platform functions, which find the manager in
 * ms_mgr and pass them on. The device token kept from there, together with a login, is what allows
 * registering with the game's server.
 */
#include "platform/notifications/PushNotificationManager.h"

#include "foundation/EventCodes.h"
#include "foundation/EventSubscriptions.h"
#include "foundation/PerRun.h"
#include "platform/backend/VorlaBackend.h"
#include "platform/core/VorlaCore.h"
#include "platform/notifications/PushNotificationHandler.h"
#include "platform/prefs/VorlaPlayerPrefs.h"

COMPONENT(PushNotificationManager)

namespace {

// The manager that the static Platform functions talk to, set by Platform::Init. While it is
// empty, results from the phone are logged and otherwise dropped.
constexpr PerRun<Ref<PushNotificationManager>, PushNotificationManager> ms_mgr{};

}  // namespace

void PushNotificationManager::OnWake() {
    // Waits for the boot event instead of registering right away.
    SubscribeTo(*this, BootCodes::BOOT_GameInitialized, [this] { OnGameInitialized(); });
}

void PushNotificationManager::OnGameInitialized() {
    // Has to come before Register, which reads the sender id through ms_mgr.
    Platform::Init(this);
    // A player who never touched the setting counts as wanting notifications.
    if (VorlaPlayerPrefs::GetBool("ShowNotifications", true)) Platform::Register();
    RegisterForSupportNotifications();
}

void PushNotificationManager::RegisterForSupportNotifications() {
    VorlaCore::Log("PushNotificationManager: registering VorlaSupport for push");
}

// --- The device

void PushNotificationManager::OnDeviceRegistered(const std::string& token, const std::string& bytes) {
    VorlaCore::Log("Push: Device registered token=" + PushNotificationHandler::ForLog(token));
    // Stored before the event is raised, so a listener can call RegisterWithBackend straight away
    // and pass CanSubmit.
    m_deviceToken = token;
    DeviceRegistrationSucceeded(token, bytes);
    RegisterForSupportNotifications();
}

void PushNotificationManager::OnDeviceRegistrationFail() {
    VorlaCore::Log("Push: Device registration fail");
    // Without a token CanSubmit is false, so nothing is submitted until a registration succeeds.
    m_deviceToken.clear();
    DeviceRegistrationFailed();
}

void PushNotificationManager::OnDeviceUnregistered() {
    VorlaCore::Log("Push: Device unregistered");
    DeviceUnregistrationSucceeded();
}

// --- The game's server

bool PushNotificationManager::CanSubmit() const { return VorlaBackend::IsLoggedIn() && !m_deviceToken.empty(); }

// True means that the submission was started, not that it succeeded; the result comes through the
// two events. False means no login or no token, and then neither event follows.
bool PushNotificationManager::RegisterWithBackend() {
    if (!CanSubmit()) return false;
    VorlaCore::Log("Push: Register with backend");
    StartRoutine(Submit(BackendRegistrationSucceeded, BackendRegistrationFailed));
    return true;
}

bool PushNotificationManager::UnregisterWithBackend() {
    if (!CanSubmit()) return false;
    VorlaCore::Log("Push: Unregister with backend");
    StartRoutine(Submit(BackendUnregistrationSucceeded, BackendUnregistrationFailed));
    return true;
}

// Takes the events by reference, so they must outlive the routine.
Routine PushNotificationManager::Submit(Multicast<>& onSuccess, Multicast<>& onFailure) {
    // Clears the previous result first; otherwise the wait below would end at once with an old
    // answer.
    m_submission.reset();
    co_await Until([this] { return m_submission.has_value(); });
    (*m_submission ? onSuccess : onFailure)();
}

// --- What the phone does

void PushNotificationManager::Platform::Init(PushNotificationManager* manager) { ms_mgr.Get() = manager; }

void PushNotificationManager::Platform::Register() {
    // Without a manager the sender id is logged as empty.
    VorlaCore::Log("Push[Android]: Register for " + (*ms_mgr ? (*ms_mgr)->m_gcmSenderId : std::string()));
}
void PushNotificationManager::Platform::Unregister() { VorlaCore::Log("Push[Android]: Unregister"); }

void PushNotificationManager::Platform::OnRegistered(const std::string& registrationId) {
    VorlaCore::Log("Push[Android]: Device registered id=" + PushNotificationHandler::ForLog(registrationId));
    // The second argument, the token as bytes, is left empty on this path; the registration id
    // serves as the token.
    if (*ms_mgr) (*ms_mgr)->OnDeviceRegistered(registrationId, {});
}
void PushNotificationManager::Platform::OnRegisterFailed(const std::string& error) {
    VorlaCore::Log("Push[Android]: Register failed, error=" + error);
    if (*ms_mgr) (*ms_mgr)->OnDeviceRegistrationFail();
}
void PushNotificationManager::Platform::OnUnregistered() {
    VorlaCore::Log("Push[Android]: Unregistered");
    if (*ms_mgr) (*ms_mgr)->OnDeviceUnregistered();
}
void PushNotificationManager::Platform::OnUnregisterFailed(const std::string& error) {
    VorlaCore::Log("Push[Android]: Unregister failed, error=" + error);
    if (*ms_mgr) (*ms_mgr)->OnDeviceUnregistrationFail();
}
