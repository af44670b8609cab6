#pragma once

#include <functional>
#include <memory>
#include <string>

#include "engine/base/Maths.h"
#include "engine/base/Types.h"

ENUM(NotificationStatus, Unavailable = -1, Unknown, Scheduled, Delivered)
ENUM(PermissionStatus, NotRequested, Allowed, Denied, DeniedDontAskAgain, RequestPending, NotificationsBlockedForApp)

struct NotificationChannel {
    std::string id, name, description;
    int importance = 3;  // 0 none, 2 low, 3 usual, 4 high
};

struct PhoneNotification {
    std::string title, text;
    std::string smallIcon = {}, largeIcon = {};  // pictures by name; empty: the app's own
    DateTime fireTime = {};                      // by any clock whose kind is given
    std::string extraData = {};                  // comes back to the app with it
    Colour colour{0, 0, 0, 1};
    FIELDS(title, text, smallIcon, largeIcon, fireTime, extraData, colour)
};

// The phone's own notifications. It keeps them, so they outlive the app: what
// falls due while the app is closed or asleep has been shown by the time it
// comes back. What falls due while it runs is shown over it, and told to it.
class Notifications {
public:
    virtual ~Notifications() = default;

    // Asks the player, once for ever: afterwards the answer is known.
    struct PermissionRequest {
        PermissionStatus Status = PermissionStatus::RequestPending;
    };
    virtual std::shared_ptr<const PermissionRequest> RequestPermission() = 0;
    virtual bool AreEnabled() const = 0;  // whether the player has nothing against them
    // The phone's own page where he can change that, also after he has said no.
    virtual void OpenSettings(std::function<void(bool areEnabled)> onClosed) = 0;

    virtual void RegisterChannel(const NotificationChannel& channel) = 0;
    virtual int Send(const PhoneNotification& notification, const std::string& channel) = 0;  // its new id
    virtual void SendWithId(int id, const PhoneNotification& notification, const std::string& channel) = 0;
    virtual NotificationStatus StatusOf(int id) const = 0;

    enum Which { Scheduled = 1, Shown = 2, All = 3 };
    virtual void Cancel(int id, Which which = All) = 0;
    virtual void CancelAll(Which which = All) = 0;

    virtual void SetOnReceived(std::function<void(const PhoneNotification&)> onReceived) = 0;
    virtual void SetOnPressed(std::function<void(const PhoneNotification&)> onPressed) = 0;
};
