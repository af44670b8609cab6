// Reminders: what the phone knows of them, and how to make and remove some.
#include "engine/base/Log.h"
#include "engine/scene/World.h"
#include "engine/ui/UIControls.h"
#include "phone/Notifications.h"
#include "phone/Phone.h"
#include "platform/notifications/VorlaNotifications.h"
#include "tools/testapp/TestApp.h"

namespace VorlaPlatform::Testing {

// Adds and removes local notifications through VorlaNotifications and lists the ones it reports,
// with the status the phone gives for each. Typing in one of the four custom fields copies its
// text to a string and decides whether the custom button can be pressed; the custom notification
// is then built from those copies. Adding and removing both end by rebuilding the list, which is a
// snapshot and doesn't follow the phone by itself. OnWake must create the service first, since the
// other methods use it without a null test.
class NotificationTestManager : public Component {
public:
    void OnWake() override {
        // Has to be asked before Create(), which would make the answer useless. Initialize() then
        // runs only if the service is made here, not when an earlier one is found.
        const bool isNew = !VorlaNotifications::Exists();
        VorlaNotifications& service = *VorlaNotifications::Create();
        if (isNew) service.Initialize();
        // The answer is dropped, and neither the list nor the check logged below waits for it.
        service.RequestAuthorization([](bool) {});
        UpdateNotificationList();
        LogInfo("Are Device Notifications Endabled?" +
                Value(VorlaNotifications::IsDeviceNotificationsEnabled()).AsText());
        const Ref<UIInputField> inputs[] = {m_notificationNameInput, m_notificationTitleInput,
                                            m_notificationDescriptionInput, m_notificationChannelInput};
        // i is captured by value, and the order of inputs must match the cases of
        // UpdateNotificationStrings: 2 is the description both here and there.
        for (int i = 0; i < 4; ++i) inputs[i]->m_onValueChanged.Add([this, i] { UpdateNotificationStrings(i); });
        EnableCustomButton();
    }

    void CreateDefaultNotification() {
        VorlaNotifications::Get()->AddLocalNotification({.m_notificationName = "Default Notification",
                                                         .m_title = "Default Notification",
                                                         .m_body = "This is a Default Notification",
                                                         .m_fireSecondsFromNow = k_delay,
                                                         .m_parameters = {{"key1", "value1"}, {"key2", "value2"}}});
        LogInfo("Creating a Default Notification");
        UpdateNotificationList();
    }
    void CreateCustomNotification() {
        // Takes the stored copies, not the fields, and uses the same delay of k_delay seconds as
        // the default notification.
        VorlaNotifications::Get()->AddLocalNotification(m_notificationName, m_notificationTitle,
                                                        m_notificationDescription, TimeSpan::FromSeconds(k_delay),
                                                        m_notificationChannelId, nullptr, 1);
        UpdateNotificationList();
    }

    // Cases 0 and 1 pass on the text of their own input field, 2 to 4 remove whole groups. Other
    // numbers remove nothing, but the list is still rebuilt.
    void RemoveNotifications(int index) {
        VorlaNotifications& service = *VorlaNotifications::Get();
        switch (index) {
            case 0: service.RemoveLocalScheduledNotification(m_removeScheduledNotificationInput->GetText()); break;
            case 1: service.RemoveLocalDeliveredNotification(m_removeDeliveredNotificationInput->GetText()); break;
            case 2: service.RemoveAllLocalScheduledNotifications(); break;
            case 3: service.RemoveAllLocalDeliveredNotifications(); break;
            case 4: service.RemoveAllLocalNotifications(); break;
            default: break;
        }
        UpdateNotificationList();
    }

    void UpdateNotificationStrings(int index) {
        switch (index) {
            case 0: m_notificationName = m_notificationNameInput->GetText(); break;
            case 1: m_notificationTitle = m_notificationTitleInput->GetText(); break;
            case 2: m_notificationDescription = m_notificationDescriptionInput->GetText(); break;
            case 3: m_notificationChannelId = m_notificationChannelInput->GetText(); break;
            default: break;
        }
        // Comes after the copy, so that when the button becomes usable the string it needs is
        // already up to date.
        EnableCustomButton();
    }

    Ref<TaggedText> m_scrollviewTextbox;
    Ref<Object> m_notificationListContent;
    Ref<UIInputField> m_notificationNameInput, m_notificationTitleInput, m_notificationDescriptionInput,
        m_notificationChannelInput, m_removeScheduledNotificationInput, m_removeDeliveredNotificationInput;
    Ref<UIButton> m_customNotificationButton;
    FIELDS_AFTER(Component, m_scrollviewTextbox, m_notificationListContent, m_notificationNameInput,
                 m_notificationTitleInput, m_notificationDescriptionInput, m_notificationChannelInput,
                 m_removeScheduledNotificationInput, m_removeDeliveredNotificationInput, m_customNotificationButton)
    METHODS(CreateDefaultNotification, CreateCustomNotification, RemoveNotifications, UpdateNotificationList)

    void UpdateNotificationList() {
        // Clears the rows of the last rebuild. The template must be spared, or there would be
        // nothing left to clone below.
        for (Object* row : m_notificationListContent->Children()) {
            if (row != &m_scrollviewTextbox->GetObject()) Destroy(row);
        }
        // The names and ids come from the platform service, but the status has to be asked of the
        // phone, id by id.
        const Notifications& phone = GetWorld().Service<Phone>().Get<Notifications>();
        for (const auto& [name, id] : VorlaNotifications::Get()->GetAndroidNotifications()) {
            Object& row = Clone(m_scrollviewTextbox->GetObject(), {.parent = m_notificationListContent.Get()});
            // A clone starts out like its template, so it is switched on in case the template is
            // kept hidden.
            row.SetActive(true);
            row.Find<TaggedText>()->SetText("Notification Name: <color=orange>" + name +
                                            "</color> - Notification Status: <color=orange>" +
                                            EnumName(phone.StatusOf(id)) + "</color> - NotificationID: <color=orange>" +
                                            std::to_string(id) + "</color>");
        }
    }

private:
    static constexpr int k_delay = 5;  // s

    void EnableCustomButton() {
        // Looks at the fields themselves, not at the copies. One empty field of these three is
        // enough to disable the button.
        if (m_notificationNameInput->GetText().empty() || m_notificationTitleInput->GetText().empty() ||
            m_notificationDescriptionInput->GetText().empty())
            m_customNotificationButton->SetInteractable(false);
        else if (!m_notificationChannelInput->GetText().empty())
            m_customNotificationButton->SetInteractable(true);
    }

    // Copies of the four custom fields, each empty until its field reports a change.
    std::string m_notificationName, m_notificationTitle, m_notificationDescription, m_notificationChannelId;
};

COMPONENT(NotificationTestManager)

}  // namespace VorlaPlatform::Testing
