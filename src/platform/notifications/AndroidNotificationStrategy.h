#pragma once

#include "platform/notifications/INotificationsStrategy.h"

class Notifications;

// The phone knows a notification by a number that it hands out itself. Which
// name has which is kept for good with this installation, for other phones have
// other numbers: with a fresh one, an earlier reminder of the same name would
// come as well.
class AndroidNotificationStrategy final : public INotificationsStrategy {
public:
    void Init() override;
    Routine RequestAuthorization(Completion onComplete) override;
    void InitializeFirebase() override;
    Ids ReturnAndroidNotificationList() override;
    Texts ReturnIosNotificationList() override { return {}; }
    std::string DictToString(const Texts& dictionary) const override;  // "smallIcon=small_icon,largeIcon=large_icon"
    Texts StringToDict(const std::string& extraData) const override;
    void GetNotificationsFromSave() override;
    void CreateChannel(const std::string& name, const std::string& description, int importance,
                       const std::string& customId) override;
    void AddLocalNotification(const VorlaNotificationDefinition& definition) override;
    void AddLocalNotification(const std::string& name, const std::string& title, const std::string& body,
                              TimeSpan delay, const std::string& channelId, const Texts* extraData, int badgeNumber,
                              const INotificationIconInterface* icons) override;
    void RemoveLocalDeliveredNotification(const std::string& name) override;
    void RemoveLocalScheduledNotification(const std::string& name) override;
    void RemoveAllLocalDeliveredNotifications() override;
    void RemoveAllLocalScheduledNotifications() override;
    void RemoveAllLocalNotifications() override;
    void ProcessReceivedNotifications(const PhoneNotification& received) override;
    void SetPushNotificationHandler(PushNotificationHandler* handler) override;
    void SubscribeToListeners() override;
    bool ReturnDeviceNotificationSettings() const override;
    std::string GetSmallIcon(const INotificationIconInterface* icons) const override;
    std::string GetLargeIcon(const INotificationIconInterface* icons) const override;
    void Shutdown() override;

private:
    static Notifications& Service();

    Ids m_notifications;                // by name
    int32_t m_vorlaNotificationId = 0;  // of the last one scheduled
    int m_pushListener = 0;
    Ref<PushNotificationHandler> m_pushNotificationHandler;
};
