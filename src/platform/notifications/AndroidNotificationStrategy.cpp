/*
 * Schedules, cancels and reports local reminders on Android, and passes push tokens and messages
 * on to PushNotificationHandler and VorlaNotifications. Init must run before the first reminder is
 * added, because it loads the saved names and ids into m_notifications; AddLocalNotification looks
 * there to decide between reusing an id and asking the phone for a new one. Extra data travels
 * with a reminder as one string and is turned back into a dictionary when the reminder is received
 * or pressed. The listeners set here hold a pointer to this object, so Shutdown has to clear them
 * before it goes away.
 */
#include "platform/notifications/AndroidNotificationStrategy.h"

#include <sstream>

#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/base/TextForms.h"
#include "engine/device/HostInfo.h"
#include "engine/scene/World.h"
#include "phone/Notifications.h"
#include "phone/Phone.h"
#include "platform/core/VorlaCore.h"
#include "platform/notifications/VorlaNotifications.h"
#include "platform/prefs/EnginePrefs.h"

namespace {

// Holds how many numbered entries are saved. Entries run from 0 to this count minus one, so the
// count is also the number of the next free entry.
constexpr const char* k_numLiveNotifications = "NumLiveNotifications";
constexpr const char* k_liveNotificationName = "LiveNotificationName";  // and the number of the entry
constexpr const char* k_liveNotificationId = "LiveNotificationID";

// Systems below this version count as permitted from the start; from this version on, the user's
// answer decides.
constexpr float k_firstSystemThatAsks = 13;

// Builds the key of one saved entry: LiveNotificationName and 2 give LiveNotificationName2.
// Reading and writing both go through here, so the keys stay the same on either side.
std::string EntryKey(const char* key, int entry) { return key + std::to_string(entry); }

// A null dictionary and a missing key both give an empty string, so callers need only one test for
// "nothing there".
std::string ValueOf(const INotificationsStrategy::Texts* texts, const char* key) {
    const std::string* text = texts ? texts->Find(key) : nullptr;
    return text ? *text : std::string();
}

// Local and push notifications share this path once pressed. A press that arrives while there is
// no VorlaNotifications is dropped, not kept for later.
void TellPressed(const INotificationsStrategy::Texts& data) {
    if (VorlaNotifications::Exists()) VorlaNotifications::Get()->NotificationPressed(data);
}

}  // namespace

// Looked up afresh on each call through the current World, so no reference to the service is kept
// here.
Notifications& AndroidNotificationStrategy::Service() { return World::Current().Service<Phone>().Get<Notifications>(); }

// The saved ids are loaded last, but still before Init returns. A reminder added earlier would not
// find its old id, would get a new one and would leave a second saved entry under the same name.
void AndroidNotificationStrategy::Init() {
    SubscribeToListeners();
    CreateChannel(VorlaNotifications::k_defaultNotificationChannelName, "Generic Notifications",
                  static_cast<int>(VorlaNotifications::Priority::Default),
                  VorlaNotifications::k_defaultNotificationChannelId);
    GetNotificationsFromSave();
}

// Both callbacks capture this, which ties them to the life of the strategy until Shutdown replaces
// them with empty ones. A pressed reminder without extra data is still reported, with an empty
// dictionary; a received one is filtered in ProcessReceivedNotifications.
void AndroidNotificationStrategy::SubscribeToListeners() {
    Service().SetOnReceived([this](const PhoneNotification& received) { ProcessReceivedNotifications(received); });
    Service().SetOnPressed([this](const PhoneNotification& pressed) { TellPressed(StringToDict(pressed.extraData)); });
}

// The customId becomes the channel's id, and that is what AddLocalNotification has to pass as
// channelId; the name is only a label.
void AndroidNotificationStrategy::CreateChannel(const std::string& name, const std::string& description, int importance,
                                                const std::string& customId) {
    Service().RegisterChannel({.id = customId, .name = name, .description = description, .importance = importance});
    LogInfo("Channel Made: " + name);
}

// --- Permission

Routine AndroidNotificationStrategy::RequestAuthorization(Completion onComplete) {
    const std::string attempt = "VorlaNotifications::RequestAuthorization";
    // Version 12 gives 12 < 13, so permission starts out true and the switch below is skipped.
    // Version 13 gives false, and only Allowed can turn it to true.
    bool hasPermission = VorlaCore::ParseOSVersion(TheHost().system) < k_firstSystemThatAsks;
    LogInfo(attempt + " Has notifications permissions? " + (hasPermission ? "True" : "False"));
    // Asked for on older systems too, where the answer is awaited but does not change the result.
    const auto request = Service().RequestPermission();
    // Suspends the routine until the user has answered. The lambda may hold request by reference
    // because the local lives in the coroutine's frame, which survives the suspension.
    co_await Until([&request] { return request->Status != PermissionStatus::RequestPending; });

    if (!hasPermission) {
        switch (request->Status) {
            // The only status that grants permission here; the other cases differ just in what
            // they log and leave hasPermission false.
            case PermissionStatus::Allowed:
                VorlaCore::Log(attempt +
                               ". Notifications Permission granted by the user, enabling push token request.");
                hasPermission = true;
                break;
            case PermissionStatus::Denied:
                VorlaCore::Log(
                    attempt +
                    ". Notifications Permissions were Denied. Local and Push Notifications will not function");
                break;
            case PermissionStatus::DeniedDontAskAgain:
                VorlaCore::Log(attempt + ". Notifications Denied with dont ask again enabled");
                break;
            case PermissionStatus::NotificationsBlockedForApp:
                VorlaCore::Log(attempt + ". Notifications have been blocked for the application");
                break;
            case PermissionStatus::NotRequested:
                VorlaCore::Log(attempt +
                               ". Notification Permissions were not requested. This may be because they were accepted "
                               "or denied in the past. hasNotificationPermission = False");
                break;
            default: VorlaCore::Log(attempt + ". Default switch case reached. Somethings gone wrong");
        }
    }
    // Reached for every answer, refusals included, so a caller waiting on the completion hears
    // about a denial as well.
    onComplete(hasPermission);
}

// Asks the phone each time instead of remembering the answer of RequestAuthorization, since the
// user can change the setting outside the game.
bool AndroidNotificationStrategy::ReturnDeviceNotificationSettings() const { return Service().AreEnabled(); }

// --- Push messages

void AndroidNotificationStrategy::SetPushNotificationHandler(PushNotificationHandler* handler) {
    // Null is accepted and leaves no handler assigned; the log then says "none".
    m_pushNotificationHandler = handler;
    VorlaCore::Log("VorlaNotifications:: Assign Push Handler. Push Notification Handler assigned - " +
                   (handler ? handler->GetObject().Name() : "none"));
}

void AndroidNotificationStrategy::InitializeFirebase() {
    PushMessages& messages = World::Current().Service<Phone>().Get<PushMessages>();
    // Ends the earlier subscription first, so that calling this again leaves one listener and a
    // token or message is not handled twice.
    messages.StopListening(m_pushListener);
    m_pushListener = messages.Listen(
        {.OnToken =
             [](const std::string& sender, const std::string& token) {
                 // The token is shortened by ForLog before it is logged; the full one goes only to
                 // the handler's shared state.
                 VorlaCore::Log("VorlaNotifications::PushTokenReceived. Registration token " +
                                PushNotificationHandler::ForLog(token) + " received fromm sender " + sender);
                 PushNotificationHandler::SetFcmPushNotificationToken(token);
             },
         .OnMessage =
             [](const std::string& sender, const PushMessage& message) {
                 VorlaCore::Log("VorlaNotifications::MessageReceived. Message From " + message.From +
                                " received from sender " + sender);
                 PushNotificationHandler::SetFcmPushNotificationMessage(message);
             },
         .OnPressed =
             [](const PushMessage& message) {
                 // The message data is copied entry by entry into the ordered dictionary that
                 // VorlaNotifications takes, so a pressed push looks the same to it as a pressed
                 // reminder.
                 Texts data;
                 for (const auto& [key, value] : message.Data) data[key] = value;
                 TellPressed(data);
             }});
}

// Undoes both SubscribeToListeners and InitializeFirebase. Without the first two lines the phone
// would go on calling lambdas that point to a destroyed strategy.
void AndroidNotificationStrategy::Shutdown() {
    Service().SetOnReceived({});
    Service().SetOnPressed({});
    World::Current().Service<Phone>().Get<PushMessages>().StopListening(m_pushListener);
}

// --- Which name has which id

void AndroidNotificationStrategy::GetNotificationsFromSave() {
    // Starts from nothing, so names that are no longer in the save do not linger and calling this
    // repeatedly gives the same result.
    m_notifications.Clear();
    const EnginePrefs& prefs = EnginePrefs::Get();
    const int count = prefs.GetInt(k_numLiveNotifications);
    for (int i = 0; i < count; ++i) {
        const std::string name = prefs.GetString(EntryKey(k_liveNotificationName, i));
        // An entry without a saved id reads as -1.
        const int32_t id = prefs.GetInt(EntryKey(k_liveNotificationId, i), -1);
        VorlaCore::Log("Notification with Name: " + name + " and ID of: " + std::to_string(id) +
                       " was found in the save data and added to the dictionary");
        // Entries without a name are skipped, and of two entries with the same name the one with
        // the lower number wins.
        if (!name.empty() && !m_notifications.Has(name)) m_notifications[name] = id;
    }
}

// Reads the save again before answering, so the returned copy reflects what is stored and not just
// what this session has added.
INotificationsStrategy::Ids AndroidNotificationStrategy::ReturnAndroidNotificationList() {
    GetNotificationsFromSave();
    return m_notifications;
}

// --- Scheduling

void AndroidNotificationStrategy::AddLocalNotification(const VorlaNotificationDefinition& definition) {
    Texts extraData;
    for (const VorlaHashEntryDef& entry : definition.m_parameters) extraData[entry.Key] = entry.Value;
    AddLocalNotification(definition.m_notificationName, definition.m_title, definition.m_body, definition.TriggerTime(),
                         definition.m_androidChannelId, &extraData, definition.m_badgeNumber, nullptr);
}

void AndroidNotificationStrategy::AddLocalNotification(const std::string& name, const std::string& title,
                                                       const std::string& body, TimeSpan delay,
                                                       const std::string& channelId, const Texts* extraData,
                                                       int badgeNumber,  // this kind of phone counts itself
                                                       const INotificationIconInterface* icons) {
    LogInfo("AddLocalNotification " + name + ", " + title + ", " + body + ", " + FormatSpan(delay) + ", " + channelId +
            ", " + (extraData ? DictToString(*extraData) : "no data") + ", badge " + std::to_string(badgeNumber) +
            (icons ? ", with icons" : ", no icons"));
    // The name is the key for replacing and removing, so a reminder without one could not be found
    // again and is not scheduled.
    if (name.empty()) {
        VorlaCore::Log("Name is empty or null - Notification not scheduled - Exit");
        return;
    }
    // The delay becomes a point in time in UTC: 300 seconds at 12:00:00 gives 12:05:00.
    PhoneNotification notification{.title = title, .text = body, .fireTime = UtcNow() + delay};
    if (extraData) notification.extraData = DictToString(*extraData);
    // The icons object comes first; the extra data is used only when that object is null or
    // returns an empty path. The same order holds for the large icon.
    notification.smallIcon = GetSmallIcon(icons);
    if (notification.smallIcon.empty()) notification.smallIcon = ValueOf(extraData, "smallIcon");
    notification.largeIcon = GetLargeIcon(icons);
    if (notification.largeIcon.empty()) notification.largeIcon = ValueOf(extraData, "largeIcon");

    // A known name keeps its number. If "daily" has id 41, the old 41 is cancelled and the new
    // reminder is sent as 41, so there is one "daily" and the save needs no change.
    if (const int32_t* id = m_notifications.Find(name)) {
        m_vorlaNotificationId = *id;
        VorlaCore::Log("Notification of name " + name + " already exists. Cancelling existing notification with ID " +
                       std::to_string(*id));
        Service().Cancel(*id);
        Service().SendWithId(*id, notification, channelId);
    } else {
        VorlaCore::Log("Notification of name " + name + " does not exist. Adding to Dictionary");
        // The phone picks the number for a new name. It must be recorded both in m_notifications
        // and in the save, or the next reminder of this name could not replace this one.
        m_vorlaNotificationId = Service().Send(notification, channelId);
        m_notifications[name] = m_vorlaNotificationId;
        EnginePrefs& prefs = EnginePrefs::Get();
        const int count = prefs.GetInt(k_numLiveNotifications);
        // With two entries saved, count is 2: the id and name go under number 2, and the count
        // then becomes 3. The count is raised last, so it does not cover an entry before that
        // entry is written.
        prefs.SetInt(EntryKey(k_liveNotificationId, count), m_vorlaNotificationId);
        prefs.SetString(EntryKey(k_liveNotificationName, count), name);
        prefs.SetInt(k_numLiveNotifications, count + 1);
    }
    for (const auto& [known, id] : m_notifications) {
        VorlaCore::Log("Notification Name: " + known + " Notification Value: " + std::to_string(id) +
                       " now exists in the m_notifications dictionary");
    }
    const EnginePrefs& prefs = EnginePrefs::Get();
    // Logs the save beside the dictionary above, which makes it visible when the two disagree.
    for (int i = 0; i < prefs.GetInt(k_numLiveNotifications); ++i) {
        VorlaCore::Log("SAVE FILE: Notification Name = " + prefs.GetString(EntryKey(k_liveNotificationName, i)) +
                       " exists with a matching Notification ID = " +
                       std::to_string(prefs.GetInt(EntryKey(k_liveNotificationId, i))));
    }
    VorlaCore::Log("VorlaNotifications: Scheduled local notification: " + title + " : " + body + " in " +
                   FormatSpan(delay) + " seconds. EXTRADATA: " + notification.extraData);
}

// Empty means no picture was named, and AddLocalNotification takes that as the sign to look in the
// extra data.
std::string AndroidNotificationStrategy::GetSmallIcon(const INotificationIconInterface* icons) const {
    return icons ? icons->GetSmallIconPath() : std::string();
}
std::string AndroidNotificationStrategy::GetLargeIcon(const INotificationIconInterface* icons) const {
    return icons ? icons->GetLargeIconPath() : std::string();
}

// The comma is put in front of every entry but the first, so there is none at the end.
// StringToDict reverses this as long as keys and values contain neither a comma nor an equals
// sign.
std::string AndroidNotificationStrategy::DictToString(const Texts& dictionary) const {
    std::string text;
    for (const auto& [key, value] : dictionary) text += (text.empty() ? "" : ",") + key + "=" + value;
    return text;
}

// Cuts at commas, then at equals signs: "smallIcon=a,largeIcon=b" gives two entries. A piece
// without an equals sign becomes a key with an empty value, a repeated key keeps its last value,
// and an empty string gives an empty dictionary.
INotificationsStrategy::Texts AndroidNotificationStrategy::StringToDict(const std::string& extraData) const {
    Texts texts;
    std::istringstream pieces(extraData);
    for (std::string piece; std::getline(pieces, piece, ',');) {
        std::istringstream parts(piece);
        std::string key, value;
        std::getline(parts, key, '=');
        std::getline(parts, value, '=');
        texts[key] = value;
    }
    return texts;
}

void AndroidNotificationStrategy::ProcessReceivedNotifications(const PhoneNotification& received) {
    // Reminders without extra data are not reported as received.
    if (received.extraData.empty()) return;
    VorlaCore::Log("VorlaNotifications: Local notification was received: " + received.extraData);
    if (VorlaNotifications::Exists()) VorlaNotifications::Get()->NotificationReceived(StringToDict(received.extraData));
}

// --- Removing. The names keep their ids, for their next reminder.

void AndroidNotificationStrategy::RemoveLocalDeliveredNotification(const std::string& name) {
    // Names known only from earlier sessions are found too, since Init has loaded them. An unknown
    // name is logged and nothing is cancelled.
    const int32_t* id = m_notifications.Find(name);
    if (!id) {
        LogInfo("Delivered Notification of this name does not exist");
        return;
    }
    // Limited to reminders already shown; one that is still waiting under the same id is left to
    // RemoveLocalScheduledNotification.
    Service().Cancel(*id, Notifications::Shown);
    VorlaCore::Log("Status of removed delivered location is: " + EnumName(Service().StatusOf(*id)));
}

void AndroidNotificationStrategy::RemoveLocalScheduledNotification(const std::string& name) {
    const int32_t* id = m_notifications.Find(name);
    if (!id) {
        VorlaCore::Log("Scheduled Notification of this name does not exist in this sessions dictionary");
        return;
    }
    // The counterpart for reminders still waiting; one already on display is not what this asks to
    // cancel.
    Service().Cancel(*id, Notifications::Scheduled);
    VorlaCore::Log("Status of removed scheduled notification is: " + EnumName(Service().StatusOf(*id)));
}

// Like the other two below, this leaves m_notifications and the saved entries alone, so known
// names go on using their ids.
void AndroidNotificationStrategy::RemoveAllLocalDeliveredNotifications() { Service().CancelAll(Notifications::Shown); }
void AndroidNotificationStrategy::RemoveAllLocalScheduledNotifications() {
    Service().CancelAll(Notifications::Scheduled);
}
void AndroidNotificationStrategy::RemoveAllLocalNotifications() { Service().CancelAll(); }
