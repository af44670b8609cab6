/*
 * Plays the game's notifications on a simulated phone with a clock that the tests move. A Run
 * stands for one launch of the game: it starts the services, asks for permission and collects what
 * arrives, while the phone and the clock belong to the fixture, so a second Run meets what the
 * first left behind. Time passes through Wait, which runs frames as it goes, or through the clock
 * alone, as when the game is closed or asleep. The last test registers a device for push messages
 * without a Run.
 */
#include <gmock/gmock.h>

#include "engine/base/Clock.h"
#include "engine/scene/World.h"
#include "foundation/EventCodes.h"
#include "foundation/EventRouter.h"
#include "phone/Notifications.h"
#include "phone/Phone.h"
#include "platform/TestPhone.h"
#include "platform/backend/IBackend.h"
#include "platform/logging/VorlaLog.h"
#include "platform/notifications/PushNotificationManager.h"
#include "platform/notifications/VorlaNotifications.h"
#include "platform/prefs/EnginePrefs.h"
#include "platform/prefs/VorlaPlayerPrefs.h"

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;
using testing::Pair;

namespace {

void WriteLog() { VorlaLog::Create()->EnableProvider(std::make_shared<EngineLogsStrategy>(), LoggingThreshold::Info); }

// The phone and its clock outlive each run of the game.
class NotificationsTest : public testing::Test {
protected:
    struct Run {
        // The answer must be queued before RequestAuthorization. The second of frames at the end
        // lets it come back, so granted is filled when the constructor returns. The callbacks keep
        // this, so a Run has to stay where it was built.
        explicit Run(TestClock& clock, const std::string& answer = "succeed") : clock(clock) {
            WriteLog();
            VorlaPlayerPrefs::Get();
            world.Service<Phone>().SetNext("Notifications.Ask", answer);
            notifications = VorlaNotifications::Create();
            notifications->Initialize();
            notifications->RequestAuthorization([this](bool isGranted) { granted.push_back(isGranted); });
            // Notes the value of the first parameter, so the data must not be empty. The tests
            // count on that being the text given as what, not the icon.
            notifications->NotificationReceived.Add(
                [this](const VorlaNotifications::Parameters& data) { received.push_back(data.begin()->second); });
            Wait(1);
        }
        // Steps of a tenth of a second, the clock before the frame, so that a frame sees what has
        // just fallen due. Part steps round up: 0.5 gives 5 frames, 0.25 would give 3.
        void Wait(double seconds) {
            for (int i = 0; i < seconds * 10; ++i) {
                clock.Advance(0.1);
                world.Frame(0.1);
            }
        }
        void Remind(const std::string& name, int seconds, const std::string& what) {
            notifications->AddLocalNotification({.m_notificationName = name,
                                                 .m_title = "Zest",
                                                 .m_fireSecondsFromNow = seconds,
                                                 .m_parameters = {{"what", what}, {"largeIcon", "large_icon"}}});
        }
        NotificationStatus StatusOf(const std::string& name) {
            return world.Service<Phone>().Get<Notifications>().StatusOf(
                notifications->GetAndroidNotifications().At(name));
        }

        TestClock& clock;
        World world;
        VorlaNotifications* notifications = nullptr;
        std::vector<bool> granted;
        std::vector<std::string> received;
    };

    TestPhone m_phone;
    TestClock m_clock;
};

// Gift must keep one number over three schedulings and two runs, for it is by the number that the
// phone replaces the earlier reminder.
TEST_F(NotificationsTest, AReminderReplacesItsEarlierSelfAlsoThatOfAnotherRun) {
    int id = 0;
    {
        Run run(m_clock);
        run.Remind("Gift", 20, "first");
        run.Remind("Race", 60, "race");
        run.Remind("Gift", 30, "second");
        id = run.notifications->GetAndroidNotifications().At("Gift");
        run.world.Quit();
    }
    Run run(m_clock);
    run.Remind("Gift", 10, "third");
    EXPECT_EQ(run.notifications->GetAndroidNotifications().At("Gift"), id);
    EXPECT_EQ(EnginePrefs::Get().GetInt("NumLiveNotifications"), 2);
    // Long enough for the reminders of 20 and 30 seconds as well, had they outlived their
    // replacement.
    run.Wait(90);
    EXPECT_THAT(run.received, ElementsAre("third", "race"));

    run.Remind("Gift", 10, "fourth");
    run.notifications->RemoveLocalScheduledNotification("Gift");
    run.Wait(20);
    EXPECT_EQ(run.received.size(), 2u);
}

TEST_F(NotificationsTest, WhatFallsDueWhileNobodyPlaysHasComeAndComesNotAgain) {
    {
        Run run(m_clock);
        run.Remind("Gift", 3600, "gift");
        run.Remind("Race", 7200, "race");
        run.world.Quit();
    }
    m_clock.Advance(5000);
    Run run(m_clock);
    EXPECT_EQ(run.StatusOf("Gift"), NotificationStatus::Delivered);
    EXPECT_EQ(run.StatusOf("Race"), NotificationStatus::Scheduled);
    // The jumps now make 10000 seconds, past Race's 7200, and no frame runs meanwhile. What the
    // phone delivered in that time must not be reported to the game afterwards.
    m_clock.Advance(5000);  // asleep
    run.Wait(10);
    EXPECT_EQ(run.StatusOf("Race"), NotificationStatus::Delivered);
    EXPECT_THAT(run.received, IsEmpty());
}

// That clock in a place where summer time begins or ends an hour from now.
class AnHourBeforeTheChange final : public Clock {
public:
    // Takes the place of the global clock for as long as it lives. The destructor puts the
    // TestClock back, which must therefore outlive it.
    AnHourBeforeTheChange(const TestClock& clock, bool isSummerNext) : m_clock(clock), m_isSummerNext(isSummerNext) {
        SetClock(this);
    }
    ~AnHourBeforeTheChange() override { SetClock(&m_clock); }
    DateTime UtcNow() const override { return m_clock.UtcNow(); }
    TimeSpan ZoneOffset(DateTime utc) const override {
        // Two hours in summer, one in winter. With summer next, the time before the change gives
        // true == false and so 1, and after it 2; with winter next, false == false gives 2 first
        // and 1 afterwards.
        return TimeSpan::FromHours(m_isSummerNext == (utc >= m_change) ? 2 : 1);
    }
    double RealSeconds() const override { return m_clock.RealSeconds(); }

private:
    const TestClock& m_clock;
    bool m_isSummerNext;
    DateTime m_change = m_clock.UtcNow() + TimeSpan::FromHours(1);
};

TEST_F(NotificationsTest, SummerTimeMovesNoReminder) {
    for (const bool isSummerNext : {true, false}) {
        const AnHourBeforeTheChange clock(m_clock, isSummerNext);
        Run run(m_clock);
        run.Remind("Gift", 8 * 3600, "gift");
        // Eight hours are 28800 seconds. The check at 28799 catches a reminder that the change
        // made an hour early, the one at 28801 a reminder made an hour late.
        m_clock.Advance(8 * 3600 - 2);
        run.Wait(1);
        EXPECT_EQ(run.StatusOf("Gift"), NotificationStatus::Scheduled) << "the gift is still locked";
        run.Wait(2);
        EXPECT_THAT(run.received, ElementsAre("gift"));
    }
}

// isGranted is what the game is told, isShown below whether the phone lets notifications through.
// They part in the last case: before Android 13 there is no question to refuse, so permission
// counts as granted although nothing will be shown.
TEST_F(NotificationsTest, OnlyPhonesThatAskCanBeRefusedAndTheyAskOnce) {
    struct Case {
        const char *system, *answer;
        bool isGranted;
    };
    for (const Case& c :
         {Case{"Android OS 13 / API-33", "succeed", true}, Case{"Android OS 13 / API-33", "fail", false},
          Case{"Android OS 13 / API-33", "fail NotificationsBlockedForApp", false},
          Case{"Android OS 12 / API-31", "fail", true}}) {
        TestPhone phone;
        TheHost().system = c.system;
        EXPECT_THAT(Run(m_clock, c.answer).granted, ElementsAre(c.isGranted)) << c.system << ", " << c.answer;
        // The opposite answer waits here, so asking a second time would turn the result round.
        Run again(m_clock, c.isGranted ? "fail" : "succeed");
        EXPECT_THAT(again.granted, ElementsAre(c.isGranted)) << "asked again";
        const bool isShown = std::string(c.answer) == "succeed";
        EXPECT_EQ(VorlaNotifications::IsDeviceNotificationsEnabled(), isShown);
        again.Remind("Gift", 5, "gift");
        again.Wait(10);
        EXPECT_EQ(again.received.size(), isShown ? 1u : 0u);
    }
}

TEST_F(NotificationsTest, PushMessagesReachEveryEnabledHandlerAndTokensStaySecret) {
    Run run(m_clock);
    // Asserted, because an empty token would be found in every line of the log and spoil the last
    // check.
    ASSERT_TRUE(PushNotificationHandler::HasPushToken());
    EXPECT_FALSE(PushNotificationHandler::HasPushMessage());
    const std::string token = PushNotificationHandler::FcmPushNotificationToken();

    std::vector<std::string> heard;
    const auto listen = [&](PushNotificationHandler& handler, const std::string& name) {
        handler.OnFCMPushNotificationReceivedAsData.Add(
            [&heard, name](const auto& data) { heard.push_back(name + " " + data.at("origin")); });
    };
    auto& second = Object::Create("Second").Add<PushNotificationHandler>();
    listen(second, "second");
    // Subscribed after second yet expected first: the order follows the handlers, not the
    // subscriptions.
    listen(*run.notifications->Find<PushNotificationHandler>(), "first");
    run.world.Service<Phone>().SetNext("Push.Arrive", "succeed support");
    run.Wait(0.5);
    second.SetEnabled(false);
    run.world.Service<Phone>().SetNext("Push.Arrive", R"(succeed {"data": {"origin": "Zest"}})");
    run.Wait(0.5);
    EXPECT_THAT(heard, ElementsAre("first Helpshift", "second Helpshift", "first Zest"));
    EXPECT_THAT(PushNotificationHandler::FcmPushNotificationMessage().Data, ElementsAre(Pair("origin", "Zest")));
    const std::vector<std::string> log = m_phone.Logged();
    EXPECT_THAT(log, Contains(HasSubstr("PushTokenReceived")));
    EXPECT_THAT(log, Not(Contains(HasSubstr(token))));
}

struct LoggedInBackend final : VorlaBackend::IBackend {
    void Init(VorlaBackend&) override {}
    bool IsLoggedIn() const override { return true; }
};

TEST_F(NotificationsTest, ADeviceThatIsRegisteredCanBeToldToTheServer) {
    World world;
    WriteLog();
    VorlaPlayerPrefs::Get();
    auto& manager = Object::Create("Push").Add<PushNotificationManager>();
    manager.m_gcmSenderId = "42";
    std::vector<std::string> heard;
    manager.DeviceRegistrationSucceeded.Add(
        [&](const std::string& token, const std::string&) { heard.push_back(token); });
    manager.DeviceRegistrationFailed.Add([&] { heard.emplace_back("no device"); });
    manager.BackendRegistrationSucceeded.Add([&] { heard.emplace_back("told"); });
    manager.BackendUnregistrationFailed.Add([&] { heard.emplace_back("not forgotten"); });
    // The start of the game sets off the registration, so the sender id must be set before it.
    EventRouter::Global().RouteEvent(BootCodes::BOOT_GameInitialized);
    world.Frame(0.1);
    EXPECT_THAT(m_phone.Logged(), Contains(HasSubstr("Push[Android]: Register for 42")));

    using Platform = PushNotificationManager::Platform;
    Platform::OnRegistered("secret-token");
    EXPECT_THAT(m_phone.Logged(), Not(Contains(HasSubstr("secret"))));
    EXPECT_FALSE(manager.RegisterWithBackend()) << "nobody is logged in";
    VorlaBackend::Get()->Init(std::make_unique<LoggedInBackend>());
    EXPECT_TRUE(manager.RegisterWithBackend());
    world.Frame(0.1);
    EXPECT_THAT(heard, ElementsAre("secret-token"));
    // EndSubmission is told only of success or failure. Which event follows depends on the request
    // under way, here registration and further down unregistration.
    manager.EndSubmission(true);
    world.Frame(0.1);
    EXPECT_TRUE(manager.UnregisterWithBackend());
    manager.EndSubmission(false);
    world.Frame(0.1);
    // A failure takes the earlier token away, so the next attempt is refused although the player
    // is logged in. No frame follows, so the event has to come without one.
    Platform::OnRegisterFailed("no network");
    EXPECT_FALSE(manager.RegisterWithBackend()) << "there is no token";
    EXPECT_THAT(heard, ElementsAre("secret-token", "told", "not forgotten", "no device"));
}

}  // namespace
