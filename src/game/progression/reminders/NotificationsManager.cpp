/*
 * Schedules the phone's local reminders when the player leaves the game and withdraws those no
 * longer due. BOOT_GameInitialized turns the text keys of m_localNotifications into finished
 * texts, in place. After BOOT_GameStarted, a pause sends the reminders through Schedule, which
 * asks SecondsUntilReady for the wait, moves it into the day with SecondsUntilDaytime and hands
 * the reminder to VorlaNotifications.
 */
#include "game/progression/reminders/NotificationsManager.h"

#include <cmath>

#include "engine/base/Clock.h"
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

namespace {

// Gifts are ready at midnight UTC, which is the middle of the night for many. No phone rings for us before the
// morning of the player's own clock.
double SecondsUntilDaytime(double seconds) {
    constexpr int k_morning = 9, k_evening = 20;  // hours
    // Judged by the hour at which the thing is ready, not by the present one. At 22:30 with 3600
    // seconds to go that hour is 23, so the result is 9:00 the next day, 37800 seconds away.
    const DateTime ready = (UtcNow() + TimeSpan::FromSeconds(seconds)).ToLocal();
    const int hour = ready.ToFields().hour;
    if (hour >= k_morning && hour < k_evening) return seconds;
    // Before 9:00 the same date's morning is meant; from 20:00 on it is the next one, 24 + 9 = 33
    // hours after midnight.
    const DateTime morning = ready.Date() + TimeSpan::FromHours(hour < k_morning ? k_morning : 24 + k_morning);
    // Rounded up, so that the cut to whole seconds in Schedule can't bring it before 9:00.
    return std::ceil((morning.ToUtc() - UtcNow()).TotalSeconds());
}

}  // namespace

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
    // SecondsUntilReady goes straight through the player and the highway manager, so pauses during
    // boot are passed over.
    if (m_hasGameStarted) OnScheduledApplicationPause(isPaused);
}

void NotificationsManager::OnScheduledApplicationPause(bool isPaused) {
    if (!isPaused) return;
    for (VorlaNotifications::VorlaDefinition& reminder : m_localNotifications) Schedule(reminder);
    if (Prefs* prefs = VorlaPlayerPrefs::LocalPrefs()) prefs->Save(true);
}

void NotificationsManager::Schedule(VorlaNotifications::VorlaDefinition& reminder) {
    // Switched-off notifications count as 0 seconds and so take the same way out as what is ready:
    // the waiting reminder is removed.
    const double seconds = Game::Settings()->EnableNotifications() ? SecondsUntilReady(reminder.m_notificationName) : 0;
    // What is ready he knows, for he is just leaving. An earlier reminder of it may still be waiting for the morning.
    if (seconds <= 0) return VorlaNotifications::Get()->RemoveLocalScheduledNotification(reminder.m_notificationName);
    reminder.m_fireSecondsFromNow = static_cast<int32_t>(SecondsUntilDaytime(seconds));
    VorlaNotifications::Get()->AddLocalNotification(reminder);
}

double NotificationsManager::SecondsUntilReady(const std::string& name) {
    if (name == k_giftNotification) return std::trunc(Game::Player()->GiftManager()->TimeToNextGift().TotalSeconds());
    if (name == k_stuntNotification)
        return std::nearbyint(Game::Player()->StuntTracker()->SecondsUntilNextStuntChest());
    if (name == k_highwayNotification) return std::nearbyint(Game::HighwayManager()->TimeToNextH2W().TotalSeconds());
    // A name without a rule here gives 0, which makes Schedule remove that reminder instead of
    // adding it.
    return 0;
}
