/*
 * Stands in for a phone by logging each request and returning empty or fixed answers. No reminder
 * is scheduled, no channel made and nothing saved, so calls may come in any order and leave no
 * trace beyond the log. The one thing kept is the handler passed to SetPushNotificationHandler.
 * Authorization is reported as granted, while the device settings are reported as off.
 */
#include "platform/notifications/EditorNotificationStrategy.h"

#include "engine/base/TextForms.h"
#include "platform/core/VorlaCore.h"
#include "platform/logging/VorlaLog.h"
#include "platform/notifications/PushNotificationHandler.h"

namespace {

// A free function and not a member, so the const methods can use it as well.
void Say(const std::string& text) { VorlaCore::Log(text); }

}  // namespace

void EditorNotificationStrategy::Init() {
    Say("Editor Strategy has been initialized. Pretending to call Authorization and setting Listeners");
    // Only logs here, but follows the phone strategy in subscribing as part of Init.
    SubscribeToListeners();
}
Routine EditorNotificationStrategy::RequestAuthorization(Completion onComplete) {
    Say("Notifications Authorization has been given");
    // Grants at once, without waiting for anyone, so code that depends on permission can be tried
    // on a desktop.
    onComplete(true);
    // Makes this function a coroutine, which the Routine return type needs, as there is nothing to
    // await.
    co_return;
}
INotificationsStrategy::Ids EditorNotificationStrategy::ReturnAndroidNotificationList() {
    Say("Pretending to Return Android Notifications");
    // Empty even after reminders were added, because AddLocalNotification keeps no record.
    return {};
}
INotificationsStrategy::Texts EditorNotificationStrategy::ReturnIosNotificationList() {
    Say("Pretending to Return IOS Notifications");
    return {};
}
// The text returned is empty whatever goes in, so data does not survive a trip through this and
// StringToDict.
std::string EditorNotificationStrategy::DictToString(const Texts&) const {
    Say("A Dictionary was converted to a String");
    return {};
}
INotificationsStrategy::Texts EditorNotificationStrategy::StringToDict(const std::string&) const {
    Say("A String was converted to a Dictionary");
    return {};
}
void EditorNotificationStrategy::GetNotificationsFromSave() {
    Say("Pretending to return notifications from your save file");
}
void EditorNotificationStrategy::CreateChannel(const std::string&, const std::string&, int, const std::string&) {
    Say("Pretending to Create an Android Channel");
}
// Logs the plain number of seconds and does not call the overload below, so a definition gives one
// log line and not two.
void EditorNotificationStrategy::AddLocalNotification(const VorlaNotificationDefinition& definition) {
    Say("Local Notification with extra Data created with the following parameters - Name: " +
        definition.m_notificationName + " Title: " + definition.m_title + " Description: " + definition.m_body +
        " Seconds to Show: " + std::to_string(definition.m_fireSecondsFromNow));
}
// The unnamed parameters (channel, extra data, badge and icons) are not read, so null is fine for
// the pointers.
void EditorNotificationStrategy::AddLocalNotification(const std::string& name, const std::string& title,
                                                      const std::string& body, TimeSpan delay, const std::string&,
                                                      const Texts*, int, const INotificationIconInterface*) {
    Say("Local Notification Scheduled: Name: " + name + " Title: " + title + " Description: " + body +
        " Seconds to Show: " + FormatSpan(delay));
}
// The name is not checked against anything; a name that was never added gives the same line.
void EditorNotificationStrategy::RemoveLocalDeliveredNotification(const std::string& name) {
    Say("Pretending to remove the delivered notification with name: " + name);
}
void EditorNotificationStrategy::RemoveLocalScheduledNotification(const std::string& name) {
    Say("Pretending to remove the scheduled notification with name: " + name);
}
void EditorNotificationStrategy::RemoveAllLocalDeliveredNotifications() {
    Say("Pretending to remove All Delivered Notifications");
}
void EditorNotificationStrategy::RemoveAllLocalScheduledNotifications() {
    Say("Pretending to remove All Scheduled Notifications");
}
void EditorNotificationStrategy::RemoveAllLocalNotifications() { Say("Pretending to remove All Notifications"); }
// The reminder is not looked at, and VorlaNotifications is not told of it.
void EditorNotificationStrategy::ProcessReceivedNotifications(const PhoneNotification&) {
    Say("Processing Received Notifications");
}
void EditorNotificationStrategy::SetPushNotificationHandler(PushNotificationHandler* handler) {
    // Replaces the handler set before; unlike its neighbours it logs nothing.
    m_pushNotificationHandler = handler;
}
void EditorNotificationStrategy::SubscribeToListeners() { Say("Subscribing to Listeners"); }
bool EditorNotificationStrategy::ReturnDeviceNotificationSettings() const {
    VorlaLog::Get()->Log("System Notifications :: ", "Not Available in Editor, returning false");
    // Independent of RequestAuthorization, which says yes: code that checks both sees permission
    // granted but notifications switched off.
    return false;
}
void EditorNotificationStrategy::Shutdown() { Say("EditNotificationsStrategy was destroyed :("); }
