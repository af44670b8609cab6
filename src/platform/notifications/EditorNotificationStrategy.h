// Nothing in the game uses this yet: for trying reminders where there is no phone.
#pragma once

#include "platform/notifications/INotificationsStrategy.h"

// For hosts that are no phone: says what it would do, and does nothing.
class EditorNotificationStrategy final : public INotificationsStrategy {
public:
    // A compile-time constant of the class, so it can be read without creating a strategy.
    static constexpr const char* PushNotificationToken = "XYZ789";

    void Init() override;
    // Calls onComplete with true without waiting in between.
    Routine RequestAuthorization(Completion onComplete) override;
    // Registers no push listener, which is why Shutdown has none to remove.
    void InitializeFirebase() override {}
    Ids ReturnAndroidNotificationList() override;
    // Empty like the Android list: neither kind of phone is imitated more closely than the other.
    Texts ReturnIosNotificationList() override;
    std::string DictToString(const Texts& dictionary) const override;
    Texts StringToDict(const std::string& extraData) const override;
    void GetNotificationsFromSave() override;
    void CreateChannel(const std::string&, const std::string&, int, const std::string&) override;
    void AddLocalNotification(const VorlaNotificationDefinition& definition) override;
    // The unnamed parameters are ignored by the implementation; only name, title, body and delay
    // reach the log.
    void AddLocalNotification(const std::string& name, const std::string& title, const std::string& body,
                              TimeSpan delay, const std::string&, const Texts*, int,
                              const INotificationIconInterface*) override;
    void RemoveLocalDeliveredNotification(const std::string& name) override;
    void RemoveLocalScheduledNotification(const std::string& name) override;
    void RemoveAllLocalDeliveredNotifications() override;
    void RemoveAllLocalScheduledNotifications() override;
    void RemoveAllLocalNotifications() override;
    void ProcessReceivedNotifications(const PhoneNotification&) override;
    void SetPushNotificationHandler(PushNotificationHandler* handler) override;
    void SubscribeToListeners() override;
    bool ReturnDeviceNotificationSettings() const override;
    // Empty means no picture. The argument is not read, so it may be null.
    std::string GetSmallIcon(const INotificationIconInterface*) const override { return {}; }
    std::string GetLargeIcon(const INotificationIconInterface*) const override { return {}; }
    void Shutdown() override;

private:
    // Set by SetPushNotificationHandler and not otherwise touched by the methods of this class.
    Ref<PushNotificationHandler> m_pushNotificationHandler;
};
