#include "game/progression/reminders/NotificationsManager.h"

#include <cmath>

#include "engine/base/TextForms.h"
#include "foundation/EventCodes.h"
#include "foundation/EventSubscriptions.h"
#include "game/progression/gifts/GiftManager.h"
#include "game/progression/highway/HighwayManager.h"
#include "game/shell/Game.h"
#include "game/shell/GameSettings.h"
#include "game/shell/Player.h"
#include "game/track/stunts/StuntTracker.h"
#include "platform/core/VorlaCore.h"
#include "platform/prefs/VorlaPlayerPrefs.h"

COMPONENT(NotificationsManager)

void NotificationsManager::OnWake() {
    SubscribeTo(*this, BootCodes::BOOT_GameInitialized, [this] { OnGameInitialized(); });
    SubscribeTo(*this, BootCodes::BOOT_GameStarted, [this] { m_hasGameStarted = true; });
}

void NotificationsManager::OnGameInitialized() {
    for (VorlaNotifications::VorlaDefinition& reminder : m_localNotifications) {
        reminder.m_title = VorlaCore::Localise(reminder.m_title);
        reminder.m_body = VorlaCore::Localise(reminder.m_body);
        // Places for the parameters stay empty.
        const std::vector<Value> nothing(reminder.m_parameters.size(), "");
        if (!nothing.empty()) reminder.m_body = FormatText(reminder.m_body, nothing);
    }
}

void NotificationsManager::OnPause(bool isPaused) {
    if (m_hasGameStarted) OnScheduledApplicationPause(isPaused);
}

void NotificationsManager::OnScheduledApplicationPause(bool isPaused) {
    if (!isPaused) return;
    for (VorlaNotifications::VorlaDefinition& reminder : m_localNotifications) {
        if (Game::Settings()->EnableNotifications())
            Schedule(reminder);
        else  // also those of earlier times
            VorlaNotifications::Get()->RemoveLocalScheduledNotification(reminder.m_notificationName);
    }
    if (Prefs* prefs = VorlaPlayerPrefs::LocalPrefs()) prefs->Save(true);
}

void NotificationsManager::Schedule(VorlaNotifications::VorlaDefinition& reminder) {
    double seconds = 0;
    if (reminder.m_notificationName == k_giftNotification) {
        seconds = std::trunc(Game::Player()->GiftManager()->TimeToNextGift().TotalSeconds());
    } else if (reminder.m_notificationName == k_stuntNotification) {
        seconds = std::nearbyint(Game::Player()->StuntTracker()->SecondsUntilNextStuntChest());
    } else if (reminder.m_notificationName == k_highwayNotification) {
        seconds = std::nearbyint(Game::HighwayManager()->TimeToNextH2W().TotalSeconds());
    }
    if (seconds <= 0) return;  // it is ready now
    reminder.m_fireSecondsFromNow = static_cast<int32_t>(seconds);
    VorlaNotifications::Get()->AddLocalNotification(reminder);
}
