/*
 * Keeps the notifications that the game schedules, saves them from run to run and shows each when
 * its time comes. Send and SendWithId add entries to m_state, ShowWhatIsDue looks through them in
 * each Scenes phase and marks those that are due, and Deliver logs, shows and reports them.
 * Messages that the script lets arrive go straight to Deliver and never become entries. Whatever
 * changes m_state while the app runs must call Save, or the next start won't know of it.
 */
#include "phone/Notifications.h"

#include <algorithm>

#include "engine/base/Clock.h"
#include "engine/base/Files.h"
#include "engine/base/Guard.h"
#include "engine/base/Json.h"
#include "engine/base/Log.h"
#include "engine/device/HostInfo.h"
#include "engine/scene/World.h"
#include "phone/PhoneMessages.h"
#include "phone/PhoneWindow.h"

namespace {

// Fails with the name of a PermissionStatus. "succeed gift" as an event shows that one of notifications.json.
const PhoneOperation k_askToNotify{"Notifications.Ask"}, k_settings{"Notifications.Settings"},
    k_showNotification{"Notifications.Show"};
const PhoneEvent k_arrive{"Notifications.Arrive"};

// Names the state file, which the constructor loads and Save writes, and also the log.
constexpr const char* k_file = "Notifications";

// What is found later than that fell due while nobody played.
constexpr TimeSpan k_longestFrame = TimeSpan::FromSeconds(5);

struct Entry {
    int id = 0;
    std::string channel;
    bool isShown = false;
    PhoneNotification content;
    FIELDS(id, channel, isShown, content)
};
struct State {
    PermissionStatus permission = PermissionStatus::NotRequested;
    // Saved with the entries, so that Send doesn't hand out an old id again after a restart.
    int lastId = 0;
    std::vector<Entry> entries;
    FIELDS(permission, lastId, entries)
};

class SimulatedNotifications final : public Notifications {
public:
    explicit SimulatedNotifications(Phone& phone) : m_phone(phone) {
        Guarded("the phone's notifications", nullptr, [&] { FromValue(m_state, phone.Load(k_file)); });
        // What fell due while the app was closed counts as shown, without a toast or a callback.
        // This needs no Save, as the next start would conclude the same from fireTime.
        for (Entry& entry : m_state.entries) entry.isShown |= entry.content.fireTime <= UtcNow();
        phone.On(k_arrive, [this](const Outcome& outcome) {
            const PhoneMessage message = ReadPhoneMessage("local", outcome);
            PhoneNotification content{.title = message.title, .text = message.body, .largeIcon = message.picture};
            // Joins the data into one text of pairs: gift with 3 and id with 7 become
            // "gift=3,id=7".
            for (const auto& [key, value] : message.data)
                content.extraData += (content.extraData.empty() ? "" : ",") + key + "=" + value;
            Deliver(content);
        });
        phone.GetWorld().OnPhase(Phase::Scenes, 1, [this] { ShowWhatIsDue(); });
    }

    // --- Permission

    std::shared_ptr<const PermissionRequest> RequestPermission() override {
        // The caller gets this object at once and watches its Status, which stays RequestPending
        // until the answer fills it in. The callback shares ownership, so the object lasts until
        // then even if the caller lets go of it.
        auto request = std::make_shared<PermissionRequest>();
        if (m_state.permission != PermissionStatus::NotRequested) {
            request->Status = m_state.permission;
            return request;
        }
        m_phone.Begin(k_askToNotify, {.window = "PhonePermission"}, [this, request](const Outcome& outcome) {
            // "fail DeniedDontAskAgain" stores just that status; a code that names none, as after
            // a plain "cancel", becomes Denied.
            m_state.permission = outcome.result == PhoneResult::Succeed
                                     ? PermissionStatus::Allowed
                                     : EnumFromName<PermissionStatus>(outcome.code).value_or(PermissionStatus::Denied);
            request->Status = m_state.permission;
            Save();
        });
        return request;
    }
    void OpenSettings(std::function<void(bool)> onClosed) override {
        m_phone.Begin(k_settings, {.window = "PhonePermission"}, [this, onClosed](const Outcome& outcome) {
            // Leaving the page by cancel changes nothing, but onClosed still hears how things
            // stand.
            if (outcome.result != PhoneResult::Cancel) {
                const bool isAllowed = outcome.result == PhoneResult::Succeed;
                m_state.permission = isAllowed ? PermissionStatus::Allowed : PermissionStatus::Denied;
                Save();
            }
            onClosed(AreEnabled());
        });
    }
    bool AreEnabled() const override {
        // Not having been asked counts as enabled here, whereas Deliver shows nothing until the
        // permission is Allowed.
        return m_state.permission == PermissionStatus::Allowed || m_state.permission == PermissionStatus::NotRequested;
    }

    // --- Schedule

    void RegisterChannel(const NotificationChannel& channel) override { m_channels[channel.id] = channel; }

    int Send(const PhoneNotification& notification, const std::string& channel) override {
        SendWithId(++m_state.lastId, notification, channel);
        return m_state.lastId;
    }
    void SendWithId(int id, const PhoneNotification& notification, const std::string& channel) override {
        // Channels aren't part of the saved state, so each run must register them before it sends.
        if (!m_channels.Has(channel)) {
            LogError("The phone shows no notification on the unknown channel '" + channel + "'");
            return;
        }
        m_state.lastId = std::max(m_state.lastId, id);  // an installation that came from another phone brings its ids
        // An id stands for one entry at most: sending it again replaces the old one, and the new
        // entry starts as not shown, even if the old one had been.
        std::erase_if(m_state.entries, [&](const Entry& entry) { return entry.id == id; });
        m_state.entries.push_back({.id = id, .channel = channel, .content = notification});
        // Kept in UTC because it is compared with UtcNow, here and after a restart.
        m_state.entries.back().content.fireTime = notification.fireTime.ToUtc();
        Save();
    }
    NotificationStatus StatusOf(int id) const override {
        const auto entry = std::ranges::find(m_state.entries, id, &Entry::id);
        if (entry == m_state.entries.end()) return NotificationStatus::Unknown;
        return entry->isShown ? NotificationStatus::Delivered : NotificationStatus::Scheduled;
    }
    void Cancel(int id, Which which) override {
        Remove([&](const Entry& entry) { return entry.id == id && Is(entry, which); });
    }
    void CancelAll(Which which) override {
        Remove([&](const Entry& entry) { return Is(entry, which); });
    }
    void SetOnReceived(std::function<void(const PhoneNotification&)> onReceived) override {
        m_onReceived = std::move(onReceived);
    }
    void SetOnPressed(std::function<void(const PhoneNotification&)> onPressed) override {
        m_onPressed = std::move(onPressed);
    }

private:
    // Each entry is either Shown (2) or Scheduled (1), tested as a bit of `which`: All (3) & 2 is
    // 2, so it matches, while Scheduled (1) & 2 is 0.
    static bool Is(const Entry& entry, Which which) { return (which & (entry.isShown ? Shown : Scheduled)) != 0; }

    void Remove(const std::function<bool(const Entry&)>& isGone) {
        if (std::erase_if(m_state.entries, isGone) > 0) Save();
    }
    void Save() const {  // perhaps in the middle of a race
        const std::string file = TheHost().phoneFolder + "/" + k_file + ".json";
        // The text is made now, so the later write doesn't touch m_state, which may have changed
        // by then.
        WriteLater(file, [file, text = ToJson(ToValue(m_state))] { WriteFile(file, text); });
    }

    // Works in two passes: first it marks and copies what is due, then it delivers the copies. The
    // game's callback may send or cancel notifications, which would change m_state.entries in the
    // middle of the loop.
    void ShowWhatIsDue() {
        const DateTime now = UtcNow();
        std::vector<PhoneNotification> due;
        bool hasChanged = false;
        for (Entry& entry : m_state.entries) {
            if (entry.isShown || entry.content.fireTime > now) continue;
            entry.isShown = hasChanged = true;
            // One that is 3 s late is delivered; one that is 60 s late, say after a sleep, is only
            // marked as shown.
            if (now - entry.content.fireTime <= k_longestFrame) due.push_back(entry.content);
        }
        if (hasChanged) Save();
        for (const PhoneNotification& content : due) Deliver(content);
    }

    void Deliver(const PhoneNotification& content) {
        m_phone.Log(k_file, {{"shown", content.title}, {"extraData", content.extraData}});
        // Without permission the log still has its line, but there is neither a toast nor a call
        // of m_onReceived.
        if (m_state.permission != PermissionStatus::Allowed) return;
        // The content is copied into the callback, since the press comes later, when the entry may
        // be gone.
        ShowToast(m_phone, k_showNotification, content.title, content.text, content.largeIcon, [this, content] {
            if (m_onPressed) m_onPressed(content);
        });
        if (m_onReceived) m_onReceived(content);
    }

    Phone& m_phone;
    State m_state;
    OrderedMap<std::string, NotificationChannel> m_channels;
    std::function<void(const PhoneNotification&)> m_onReceived, m_onPressed;
};

PHONE_SERVICE(Notifications, SimulatedNotifications)

}  // namespace
