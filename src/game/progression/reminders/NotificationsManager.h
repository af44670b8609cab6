#pragma once

#include <vector>

#include "engine/scene/Component.h"
#include "platform/notifications/VorlaNotifications.h"

// Reminds players of what is ready for them. Only when they leave the game does
// it know how long that still takes, so all is scheduled then and by the phone.
class NotificationsManager : public Component {
public:
    static constexpr const char* k_giftNotification = "GiftNotification";
    static constexpr const char* k_stuntNotification = "StuntNotification";
    static constexpr const char* k_highwayNotification = "HighwayNotification";
    static constexpr const char* k_tournamentEndNotification = "TournamentEndNotification";    // not sent yet
    static constexpr const char* k_pvpCooldownEndNotification = "PVPCooldownEndNotification";  // likewise

    std::vector<VorlaNotifications::VorlaDefinition> m_localNotifications;  // title and body are text keys at first
    FIELDS_AFTER(Component, m_localNotifications)

    void OnWake() override;
    void OnPause(bool isPaused) override;

private:
    void OnGameInitialized();
    void OnScheduledApplicationPause(bool isPaused);
    void Schedule(VorlaNotifications::VorlaDefinition& reminder);
    static double SecondsUntilReady(const std::string& name);  // 0 or less: it is, or nobody knows of it

    bool m_hasGameStarted = false;
};
