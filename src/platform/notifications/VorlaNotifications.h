#pragma once

#include <functional>
#include <memory>

#include "foundation/Multicast.h"
#include "foundation/VorlaSingleton.h"
#include "platform/notifications/INotificationsStrategy.h"
#include "platform/notifications/PushNotificationHandler.h"

// Reminders on the phone's own screen. Each has a name, and a new one replaces
// the old one of its name, also that of an earlier run: nobody gets one twice.
//
//   VorlaNotifications::Get()->AddLocalNotification(definition);
//
// Initialize comes before all else. Messages that servers push come to the
// PushNotificationHandler on the same object, once the player has agreed.
class VorlaNotifications : public VorlaSingleton<VorlaNotifications> {
public:
    using VorlaDefinition = VorlaNotificationDefinition;
    using VorlaHashEntryDef = ::VorlaHashEntryDef;
    using Parameters = INotificationsStrategy::Texts;  // what a reminder carries along
    MEMBER_ENUM(Priority, None = 0, Low = 2, Default = 3, High = 4)

    static constexpr const char* k_defaultNotificationChannelName = "Vorla Notification Channel";
    static constexpr const char* k_defaultNotificationChannelId = "0000";

    Multicast<const Parameters&> NotificationReceived;  // one came while the game runs
    Multicast<const Parameters&> NotificationPressed;   // also one that a server has pushed

    void Initialize();
    void RequestAuthorization(INotificationsStrategy::Completion onComplete);  // may take many frames
    void InitializeFirebase();
    void CreateChannel(const std::string& name, const std::string& description, int importance,
                       const std::string& channelId);

    void AddLocalNotification(const VorlaDefinition& definition);
    void AddLocalNotification(const std::string& name, const std::string& title, const std::string& body,
                              TimeSpan delay, const std::string& channelId, const Parameters* extraData,
                              int badgeNumber);
    void AddLocalNotification(const std::string& name, const std::string& title, const std::string& body,
                              int64_t fireIn /*s*/, const std::string& channelId, const Parameters* extraData,
                              int badgeNumber, const INotificationIconInterface* icons);

    void RemoveLocalDeliveredNotification(const std::string& name);
    void RemoveLocalScheduledNotification(const std::string& name);
    void RemoveAllLocalDeliveredNotifications();
    void RemoveAllLocalScheduledNotifications();
    void RemoveAllLocalNotifications();

    INotificationsStrategy::Ids GetAndroidNotifications();  // the phone's ids by name, of all ever scheduled
    Parameters GetNotifications();                          // the same, as texts
    Parameters GetIosNotifications();
    static bool IsDeviceNotificationsEnabled();
    static void OpenDeviceSettings(std::function<void(bool areEnabled)> onClosed);  // where the player allows them

    void OnDestroy() override;

private:
    std::unique_ptr<INotificationsStrategy> m_notificationStrategy;
    Ref<Object> m_vorlaNotificationsComponent;
};
