/*
 * Defines what a reminder consists of and the interface behind which each kind of phone schedules,
 * cancels and reports them. Content can give a VorlaNotificationDefinition, or code can pass the
 * same values one by one with an icons object. Init comes first and Shutdown last; permission is
 * answered later, through a callback.
 */
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#include "engine/base/DateTime.h"
#include "engine/base/OrderedMap.h"
#include "engine/base/Types.h"
#include "engine/scene/Routine.h"

// Declared only, since they are used here just by pointer and reference; this keeps the headers of
// the phone out of every strategy's users.
class PushNotificationHandler;
struct PhoneNotification;

// One entry of what a reminder carries along.
struct VorlaHashEntryDef {
    // Android copies the entries into a dictionary in order, so a later entry with the same key
    // replaces an earlier one.
    std::string Key, Value;
    FIELDS(Key, Value)
};

// A reminder as the game's content describes it.
struct VorlaNotificationDefinition {
    std::string m_notificationName = {};  // a later one of the same name replaces it
    std::string m_title = {}, m_body = {};
    std::string m_androidChannelId = "0000";
    // A delay counted from the moment of scheduling, not a time of day; the default 300 is five
    // minutes.
    int32_t m_fireSecondsFromNow = 300;
    int32_t m_badgeNumber = 1;
    // Becomes the extra data. On Android the keys smallIcon and largeIcon also name the pictures.
    std::vector<VorlaHashEntryDef> m_parameters = {};
    FIELDS(m_notificationName, m_title, m_body, m_androidChannelId, m_fireSecondsFromNow, m_badgeNumber, m_parameters)

    TimeSpan TriggerTime() const { return TimeSpan::FromSeconds(m_fireSecondsFromNow); }
};

// Names of pictures on the phone.
class INotificationIconInterface {
public:
    virtual ~INotificationIconInterface() = default;
    // On Android an empty path falls back to the extra data.
    virtual std::string GetSmallIconPath() const = 0;
    virtual std::string GetLargeIconPath() const = 0;
};

// How one kind of phone does what VorlaNotifications offers.
class INotificationsStrategy {
public:
    using Texts = OrderedMap<std::string, std::string>;
    using Ids = OrderedMap<std::string, int32_t>;
    using Completion = std::function<void(bool isGranted)>;

    virtual ~INotificationsStrategy() = default;
    virtual void Init() = 0;
    // The answer comes through onComplete, possibly many frames later, so callers must not expect
    // it on return.
    virtual Routine RequestAuthorization(Completion onComplete) = 0;
    virtual void InitializeFirebase() = 0;
    virtual Ids ReturnAndroidNotificationList() = 0;
    virtual Texts ReturnIosNotificationList() = 0;
    // Meant as a pair with StringToDict, for carrying a dictionary inside a single string.
    virtual std::string DictToString(const Texts& dictionary) const = 0;
    virtual Texts StringToDict(const std::string& extraData) const = 0;
    virtual void GetNotificationsFromSave() = 0;
    virtual void CreateChannel(const std::string& name, const std::string& description, int importance,
                               const std::string& customId) = 0;
    virtual void AddLocalNotification(const VorlaNotificationDefinition& definition) = 0;
    // extraData and icons may be null.
    virtual void AddLocalNotification(const std::string& name, const std::string& title, const std::string& body,
                                      TimeSpan delay, const std::string& channelId, const Texts* extraData,
                                      int badgeNumber, const INotificationIconInterface* icons) = 0;
    // Delivered means already shown to the user; scheduled means still waiting for its time.
    virtual void RemoveLocalDeliveredNotification(const std::string& name) = 0;
    virtual void RemoveLocalScheduledNotification(const std::string& name) = 0;
    virtual void RemoveAllLocalDeliveredNotifications() = 0;
    virtual void RemoveAllLocalScheduledNotifications() = 0;
    virtual void RemoveAllLocalNotifications() = 0;
    virtual void ProcessReceivedNotifications(const PhoneNotification& received) = 0;
    virtual void SetPushNotificationHandler(PushNotificationHandler* handler) = 0;
    virtual void SubscribeToListeners() = 0;
    virtual bool ReturnDeviceNotificationSettings() const = 0;
    virtual std::string GetSmallIcon(const INotificationIconInterface* icons) const = 0;
    virtual std::string GetLargeIcon(const INotificationIconInterface* icons) const = 0;
    // To be called before the strategy is destroyed, as listeners may still point to it.
    virtual void Shutdown() = 0;
};
