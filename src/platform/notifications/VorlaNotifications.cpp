/*
 * Puts one notification strategy behind a singleton component and passes the game's calls on to
 * it. Initialize creates that strategy and hands it the push handler it adds to the same object;
 * the calls that schedule, remove or list reminders use the strategy unchecked, so they need
 * Initialize first. Permission comes back through a callback, and only a granted one starts
 * Firebase. The two static calls about the phone's settings go to the Phone service instead and
 * don't need the strategy.
 */
#include "platform/notifications/VorlaNotifications.h"

#include <cassert>

#include "engine/scene/World.h"
#include "phone/Notifications.h"
#include "phone/Phone.h"
#include "platform/core/VorlaCore.h"
#include "platform/notifications/AndroidNotificationStrategy.h"

COMPONENT(VorlaNotifications)

void VorlaNotifications::Initialize() {
    m_notificationStrategy = std::make_unique<AndroidNotificationStrategy>();
    m_notificationStrategy->Init();
    m_vorlaNotificationsComponent = &GetObject();
    m_notificationStrategy->SetPushNotificationHandler(&GetObject().Add<PushNotificationHandler>());
}

void VorlaNotifications::OnDestroy() {
    // The component may be destroyed without Initialize ever having run; then there is no strategy
    // to shut down.
    if (m_notificationStrategy) m_notificationStrategy->Shutdown();
}

// The strategy returns a routine, which runs on this component, so the answer may come many frames
// later. The caller's callback is moved into the lambda because the argument itself is gone by
// then.
void VorlaNotifications::RequestAuthorization(INotificationsStrategy::Completion onComplete) {
    StartRoutine(
        m_notificationStrategy->RequestAuthorization([this, onComplete = std::move(onComplete)](bool isGranted) {
            const std::string attempt = "VorlaNotifications::Request Authorization. ";
            if (isGranted) {
                VorlaCore::Log(attempt + "Local and Push Tokens will be enabled");
                // Comes before onComplete, so a caller told of a granted permission finds
                // Firebase's start already requested. After a refusal it isn't requested here.
                InitializeFirebase();
            } else {
                VorlaCore::Log(attempt + "Authorization not given - Local and Remote Notifications wont work");
            }
            // The callback is optional: calling an empty std::function would throw.
            if (onComplete) onComplete(isGranted);
        }));
}

void VorlaNotifications::InitializeFirebase() { m_notificationStrategy->InitializeFirebase(); }

void VorlaNotifications::CreateChannel(const std::string& name, const std::string& description, int importance,
                                       const std::string& channelId) {
    m_notificationStrategy->CreateChannel(name, description, importance, channelId);
}

void VorlaNotifications::AddLocalNotification(const VorlaDefinition& definition) {
    m_notificationStrategy->AddLocalNotification(definition);
}
void VorlaNotifications::AddLocalNotification(const std::string& name, const std::string& title,
                                              const std::string& body, TimeSpan delay, const std::string& channelId,
                                              const Parameters* extraData, int badgeNumber) {
    // This overload has no icons to offer and passes null for them; the one below takes them.
    m_notificationStrategy->AddLocalNotification(name, title, body, delay, channelId, extraData, badgeNumber, nullptr);
}
void VorlaNotifications::AddLocalNotification(const std::string& name, const std::string& title,
                                              const std::string& body, int64_t fireIn, const std::string& channelId,
                                              const Parameters* extraData, int badgeNumber,
                                              const INotificationIconInterface* icons) {
    // The strategy wants a TimeSpan, which counts ticks, while fireIn is in seconds: 90 becomes 90
    // * k_ticksPerSecond ticks.
    m_notificationStrategy->AddLocalNotification(name, title, body, TimeSpan{fireIn * TimeSpan::k_ticksPerSecond},
                                                 channelId, extraData, badgeNumber, icons);
}

void VorlaNotifications::RemoveLocalDeliveredNotification(const std::string& name) {
    m_notificationStrategy->RemoveLocalDeliveredNotification(name);
}
void VorlaNotifications::RemoveLocalScheduledNotification(const std::string& name) {
    m_notificationStrategy->RemoveLocalScheduledNotification(name);
}
void VorlaNotifications::RemoveAllLocalDeliveredNotifications() {
    m_notificationStrategy->RemoveAllLocalDeliveredNotifications();
}
void VorlaNotifications::RemoveAllLocalScheduledNotifications() {
    m_notificationStrategy->RemoveAllLocalScheduledNotifications();
}
void VorlaNotifications::RemoveAllLocalNotifications() { m_notificationStrategy->RemoveAllLocalNotifications(); }

INotificationsStrategy::Ids VorlaNotifications::GetAndroidNotifications() {
    return m_notificationStrategy->ReturnAndroidNotificationList();
}
VorlaNotifications::Parameters VorlaNotifications::GetNotifications() {
    Parameters texts;
    // Turns each number into decimal text under the same name, so an id of 7 becomes "7".
    for (const auto& [name, id] : GetAndroidNotifications()) texts[name] = std::to_string(id);
    return texts;
}
VorlaNotifications::Parameters VorlaNotifications::GetIosNotifications() {
    return m_notificationStrategy->ReturnIosNotificationList();
}

void VorlaNotifications::OpenDeviceSettings(std::function<void(bool)> onClosed) {
    World::Current().Service<Phone>().Get<Notifications>().OpenSettings(std::move(onClosed));
}
bool VorlaNotifications::IsDeviceNotificationsEnabled() {
    return World::Current().Service<Phone>().Get<Notifications>().AreEnabled();
}
