// The whole game, day after day: what it gives once a day comes once a day.
#include <gmock/gmock.h>

#include <cmath>

#include "engine/base/Clock.h"
#include "engine/base/Json.h"
#include "engine/base/TextForms.h"
#include "engine/device/Device.h"
#include "engine/net/Http.h"
#include "engine/scene/Template.h"
#include "foundation/EventCodes.h"
#include "foundation/EventSubscriptions.h"
#include "foundation/TimeUtils.h"
#include "game/progression/adverts/AdsManager.h"
#include "game/progression/gifts/GiftManager.h"
#include "game/progression/highway/HighwayManager.h"
#include "game/progression/money/Currency.h"
#include "game/progression/offers/PlayerOffers.h"
#include "game/progression/quests/QuestManager.h"
#include "game/shell/Game.h"
#include "game/shell/GameSettings.h"
#include "game/shell/Player.h"
#include "game/track/stunts/StuntTracker.h"
#include "phone/Phone.h"
#include "phone/PhoneServer.h"
#include "platform/TestPhone.h"
#include "platform/analytics/VorlaAnalytics.h"
#include "platform/prefs/VorlaPlayerPrefs.h"
#include "platform/save/VorlaSaveManager.h"

using testing::Each;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::Pair;
using testing::SizeIs;

namespace {

// Plays the booted game through days of simulated time. A session is one run of the game on the
// test's clock; the phone outlives it, so a later session finds what an earlier one saved. Tests
// advance through Frame, which moves clock and world together, or shift the clock alone, as when
// the device sleeps or somebody sets it. What was paid is read as a difference in gems. The clock
// is held by reference and must outlive the session.
struct Session {
    TestClock& clock;
    World world;
    bool hasStarted = false;
    // Declared last and so destroyed first: its callback writes to hasStarted and must not outlive
    // it.
    RouterSubscription onStarted;

    explicit Session(TestClock& itsClock, bool hasServer = false) : clock(itsClock) {
        // Subscribed before the scene is loaded, or the event could pass unheard.
        onStarted = Subscribe(
            EventRouter::Global(), [this] { hasStarted = true; }, std::vector<EnumValue>{BootCodes::BOOT_GameStarted});
        // A frame may last an hour here: the server's time would be old when it arrives.
        if (!hasServer) world.Service<Http>().AnswerAll([](const HttpRequest&) { return Http::Answer{.status = 0}; });
        LoadSceneFile("Boot");
        // Waits at most 600 frames, 20 s of game time, for both the start and the A/B data. These
        // seconds pass on the test's clock too, so later checks allow for them.
        for (int i = 0; i < 600 && !(hasStarted && VorlaAnalytics::HasReceivedABTestData()); ++i) Frame(1 / 30.0);
        EXPECT_TRUE(hasStarted);
    }
    void Frame(double seconds) {
        // The clock goes first, so that the world's frame already sees the new time.
        clock.Advance(seconds);
        world.Frame(seconds);
    }
    static int Gems() { return Game::Currency()->GetBalance(Currency::k_premium); }
    static QuestManager& Quests() { return *Game::QuestManager(); }
    static GiftManager& Gifts() { return *Game::Player()->GiftManager(); }

    // Takes all that can be had, and tries everything twice.
    int TakeGifts() {
        const int before = Gems();
        // Availability is asked anew in each round; a second gift paid at the same moment would
        // show in the sum.
        for (int i = 0; i < 2; ++i) {
            if (Gifts().IsGiftAvailable()) Gifts().RedeemGiftOffline(false, {});
        }
        return Gems() - before;
    }
    int DoQuests() {
        const int before = Gems();
        // A new day's quests must be in place before coins are counted, or the coins would go to
        // yesterday's.
        Quests().RefreshIfDue();
        for (int i = 0; i < 2; ++i) {
            Quests().ApplyCoinsCollected(1000);
            // Claims every quest, finished or not, so one that pays too early or twice would show
            // in the sum as well.
            for (const auto& quest : QuestManager::Quests(Quests().CurrentQuests()))
                Quests().ClaimReward(quest->data.questId, {});
        }
        return Gems() - before;
    }
};

class WeekOfPlay : public testing::TestWithParam<int> {};  // hours east of UTC

TEST_P(WeekOfPlay, PaysEachGiftAndQuestOnceADay) {
    TestPhone phone;
    TestClock clock;
    clock.m_zone = TimeSpan::FromHours(GetParam());
    std::map<DateTime, int> questGems;
    std::map<DateTime, std::vector<int>> gifts;
    std::unique_ptr<Session> session;
    for (int hour = 0; hour < 7 * 24; ++hour) {
        // Hour 0 makes the first session. As 29 isn't a multiple of 24, the restarts drift through
        // the day: 0, 5, 10, 15, 20 and 1 hours after the time of the first.
        if (hour % 29 == 0) {
            // The old game must be gone before the new one is built; the assignment alone would
            // build the new one first.
            session.reset();
            session = std::make_unique<Session>(clock);
        }
        // Both come at midnight by UTC clocks.
        const DateTime day = UtcNow().Date();
        // Adds even when nothing is paid, so each day visited gets an entry, and a second payment
        // would spoil its sum.
        questGems[day] += session->DoQuests();
        if (const int gems = session->TakeGifts()) gifts[day].push_back(gems);
        session->Frame(3600);
    }
    // 168 hours that begin in the middle of a day touch eight dates.
    EXPECT_THAT(questGems, SizeIs(8));
    // The coin quests give 320 in all. The cards quest isn't played here and adds nothing.
    EXPECT_THAT(questGems, Each(Pair(testing::_, 60 + 100 + 160)));
    EXPECT_THAT(gifts, SizeIs(8));
    for (const auto& [day, given] : gifts) {
        EXPECT_EQ(std::ranges::count(given, 250), 1);
        // After the daily gift at midnight there is room for five more, at 4, 8, 12, 16 and 20
        // o'clock.
        EXPECT_LE(std::ranges::count(given, 60), 5);  // every four hours
        EXPECT_EQ(given.front(), 250);
    }
}

TEST_P(WeekOfPlay, OneVisitADayIsEnough) {
    for (const double hour : {3, 22}) {
        TestPhone phone;
        TestClock clock;
        clock.m_zone = TimeSpan::FromHours(GetParam());
        // Sets the hour by UTC, so 3 and 22 lie near either end of the day that counts for gifts,
        // whatever the zone.
        clock.m_utc = clock.m_utc.Date() + TimeSpan::FromHours(hour);
        for (int day = 0; day < 4; ++day) {
            Session session(clock);
            // Exactly the daily gift: the second try in the same visit must add nothing.
            EXPECT_EQ(session.TakeGifts(), 250) << "day " << day << " at " << hour;
            EXPECT_EQ(session.DoQuests(), 60 + 100 + 160) << "day " << day << " at " << hour;
            session.world.Quit();
            clock.Advance(86400);
        }
    }
}

// Test names may not contain a minus sign, so the zones get words.
INSTANTIATE_TEST_SUITE_P(InTheZones, WeekOfPlay, testing::Values(-8, 9),
                         [](const auto& row) { return row.param < 0 ? "West" : "East"; });

// One phone and one clock for all sessions of a test, which is how progress and time carry over
// from one to the next.
struct Days : testing::Test {
    TestPhone phone;
    TestClock clock;
};

TEST_F(Days, QuestsStayWhereTheNewDayHasNone) {
    DateTime due;
    {
        Session session(clock);
        EXPECT_THAT(Session::Quests().CurrentQuests(), SizeIs(4));
        // Finishes a quest without claiming it, so that something is left to collect the next day.
        Session::Quests().ApplyCoinsCollected(150);
        due = Session::Quests().RefreshTime();
        session.world.Quit();
    }
    phone.Write("phone/remote-values.json", R"({"QuestManagerConfig": ""})");
    clock.Advance(86400);
    Session session(clock);
    EXPECT_THAT(Session::Quests().CurrentQuests(), SizeIs(4));
    EXPECT_TRUE(Session::Quests().IsAnyQuestClaimable()) << "yesterday's can still be collected";
    // The due time hasn't moved on, so the refresh is still owed and not counted as done.
    EXPECT_EQ(Session::Quests().RefreshTime(), due);
}

TEST_F(Days, TheNewDayHasTheQuestsOfItsOwnConfiguration) {
    // Replaces the whole remote configuration with a day of a single quest, and must be called
    // before the game fetches its values.
    const auto configure = [&](const std::string& quest) {
        phone.Write("phone/remote-values.json", R"({"QuestManagerConfig": {"quests": [{"questId": ")" + quest +
                                                    R"(", "metadata": {"numCoins": 50}}]}})");
    };
    const auto quests = [] {
        std::string ids;
        for (const auto& quest : Session::Quests().CurrentQuests()) ids += quest->data.questId;
        return ids;
    };
    {
        Session first(clock);
        EXPECT_EQ(quests(), "coins1coins2coins3cards") << "those that the game brings along";
        first.world.Quit();
        clock.Advance(86400);
    }
    // The middle one is an id that this game doesn't know: it leaves the day empty, and the day
    // after must still get its quest.
    for (const char* quest : {"coins1", "ofANewerVersion", "coins2"}) {
        configure(quest);
        // The home bar is there before the values.
        phone.Write("phone/outcomes.json", R"({"RemoteValues.Fetch": "after 5 succeed"})");
        Session session(clock);
        // 300 frames are 10 s. RefreshIfDue is called before each of them, so it also runs while
        // the values are still on their way and mustn't settle the day too early.
        for (int i = 0; i < 300; ++i) {
            Session::Quests().RefreshIfDue();
            session.Frame(1 / 30.0);
        }
        // One side is made a string so that the text is compared and not two pointers.
        EXPECT_EQ(quests(), quest == std::string("ofANewerVersion") ? "" : quest);
        session.world.Quit();
        clock.Advance(86400);
    }
    // While the game runs on into the next day
    Session session(clock);
    EXPECT_EQ(quests(), "coins2");
    configure("coins3");
    // One frame a whole day long: the session lives on, so the change of day must be noticed
    // without a boot.
    session.Frame(86400);
    for (int i = 0; i < 300; ++i) {
        Session::Quests().RefreshIfDue();
        session.Frame(1 / 30.0);
    }
    EXPECT_EQ(quests(), "coins3");
}

TEST_F(Days, ADayReadsAsItsConfigurationSays) {
    phone.Write("phone/remote-values.json", R"({"QuestManagerConfig": {"quests": [
        {"questId": "cards", "reward": {"hardCurrency1": 5}, "metadata": {"numRuns": 1}},
        {"questId": "unknown"},
        {"questId": "coins2", "reward": {"hardCurrency1": 7}, "metadata": {"numCoins": 50}, "progress": {"coinsCollected": 40}},
        {"questId": "coins1"}, {"questId": "coins3"}]}})");
    Session session(clock);
    QuestManager& quests = Session::Quests();
    for (const auto& quest : quests.m_masterQuestList) {
        // Changed in the master list after the boot, hence the RefreshQuests below, which builds
        // the day's list again.
        if (quest->data.questId == "coins1") quest->questType = QuestManager::QuestType::Store;
    }
    const auto states = [&] {
        std::string text;
        for (const auto& quest : quests.CurrentQuests()) text += EnumName(quests.GetQuestState(*quest)) + " ";
        return text;
    };
    quests.RefreshQuests();
    // "unknown" is skipped, and "coins1", now of the store's kind, ends the list before "coins3".
    // That leaves "cards" and "coins2".
    ASSERT_THAT(quests.CurrentQuests(), SizeIs(2)) << "the one that leads to the store ends the list";
    EXPECT_EQ(quests.CurrentQuests()[1]->actualGoal, 50);
    // The configuration brings 40 coins of progress: 40 + 9 = 49 stays below the goal of 50, and
    // the single coin further down completes it.
    quests.ApplyCoinsCollected(9);
    EXPECT_EQ(states(), "Active Active ");
    quests.ApplyH2WPlayed();
    quests.ApplyH2WPlayed();
    quests.ApplyCoinsCollected(1);
    EXPECT_EQ(states(), "Complete Complete ");

    int numClaims = 0;
    const auto claim = [&](const char* id) { quests.ClaimReward(id, [&] { ++numClaims; }); };
    const int before = Session::Gems();
    claim("coins2");
    // The second claim neither pays nor calls back: the gems stay at 7 and the count at 1.
    claim("coins2");
    EXPECT_EQ(states(), "Complete Claimed ");
    EXPECT_EQ(Session::Gems() - before, 7);
    EXPECT_EQ(numClaims, 1);
    EXPECT_TRUE(quests.IsAnyQuestClaimable());
    EXPECT_FALSE(quests.AreQuestsAllClaimed());
    quests.SyncQuests();  // as the next run reads it
    EXPECT_EQ(states(), "Complete Claimed ");
    claim("cards");
    // 7 for the coins and 5 for the cards.
    EXPECT_EQ(Session::Gems() - before, 12);
    EXPECT_TRUE(quests.AreQuestsAllClaimed());
}

TEST_F(Days, TheNextGiftNeverComesLaterThanTheDailyOne) {
    // The hour matters: at 17:00 the next gift is due at 21:00, still before midnight.
    clock.m_utc = DateTime::From({.year = 2026, .month = 7, .day = 1, .hour = 17}, DateTime::Kind::Utc);
    Session session(clock);
    EXPECT_EQ(session.TakeGifts(), 250);
    // Rounded, because the frames of the boot have used up a few seconds.
    const auto hoursLeft = [] { return std::round(Session::Gifts().TimeToNextConsecutiveGift().TotalHours()); };
    EXPECT_EQ(hoursLeft(), 4);
    EXPECT_EQ(Session::Gifts().CurrentGift(), nullptr);
    session.Frame(5 * 3600);
    const int before = Session::Gems();
    // With true as the first argument the gift counts double.
    Session::Gifts().RedeemGiftOffline(true, {});
    EXPECT_EQ(Session::Gems() - before, 2 * 60);
    // It is now past 22:00. Four hours more would end at 2:00, so the wait is cut to the two hours
    // until the daily gift.
    EXPECT_EQ(hoursLeft(), 2);
}

TEST_F(Days, AClockSetBackGivesNothingAgainAndShowsNoWeeks) {
    {
        Session session(clock);
        EXPECT_GT(session.TakeGifts(), 0);
        EXPECT_GT(session.DoQuests(), 0);
    }
    // The save now holds times about 30 days ahead of the clock.
    clock.m_utc = clock.m_utc - TimeSpan::FromDays(30);
    Session session(clock);
    EXPECT_EQ(session.TakeGifts(), 0);
    EXPECT_EQ(session.DoQuests(), 0);
    // The stored time lies weeks ahead, but the wait shown must stay within a day.
    EXPECT_LT(session.Gifts().TimeToNextConsecutiveGift().TotalDays(), 1);
    EXPECT_LT(Game::AdsManager()->TimeToNextAd().TotalDays(), 1);
}

TEST_F(Days, OneStartWithTheClockAYearAheadLocksNothingForLonger) {
    const auto hours = [](TimeSpan wait) { return wait.TotalHours(); };
    // Collects the waits in hours under the names that pauses uses. An upgrade without a cooldown
    // counts as 0.
    const auto waits = [&] {
        const DateTime now = UtcNow();
        const auto upgrade = Game::Player()->W2UpgradeCooldownTime();
        const PlayerOffers& offers = *Game::Player()->PlayerOffers();
        return std::map<std::string, double>{
            {"gift", hours(Session::Gifts().TimeToNextConsecutiveGift())},
            {"daily gift", hours(Session::Gifts().TimeToNextGift())},
            {"video", hours(Game::AdsManager()->TimeToNextAd())},
            {"upgrade for a video", upgrade ? hours(*upgrade - now) : 0},
            {"offer of a video", Game::AdsManager()->SecondsUntilNextRewardPopup() / 3600},
            {"card road", hours(Game::HighwayManager()->TimeToNextH2W())},
            {"quests", hours(Session::Quests().RefreshTime() - now)},
            {"stunts", Game::Player()->StuntTracker()->SecondsUntilNextStuntChest() / 3600},
            {"end of an offer", hours(offers.GetOfferExpiryDateTime(*offers.StarterOffer()) - now)}};
    };
    // The full length of each pause in hours. The daily gift and the quests have 12 because the
    // test's clock starts at noon by UTC.
    const std::map<std::string, double> pauses{
        {"gift", 4},       {"daily gift", 12}, {"video", 4},   {"upgrade for a video", 1}, {"offer of a video", 24},
        {"card road", 24}, {"quests", 12},     {"stunts", 24}, {"end of an offer", 168}};
    const DateTime today = clock.m_utc;
    clock.m_utc = today + TimeSpan::FromDays(365);
    {
        Session session(clock);
        session.TakeGifts();
        // As many views as it takes to start the pause; one fewer would leave nothing to check for
        // videos.
        for (int i = 0; i < Game::AdsManager()->m_w2eNumberOfAdsBeforeCooldown; ++i) Game::AdsManager()->CountW2EView();
        Game::AdsManager()->OnRewardedAdPopupClosed();
        Game::Player()->ResetCooldownTime();
        Game::HighwayManager()->GetState();
        Game::HighwayManager()->Abandon();
        Game::Player()->StuntTracker()->IssueReward();
        session.Frame(1);
        EXPECT_TRUE(Game::Player()->PlayerOffers()->TriggerOfferIfNew(Game::Player()->PlayerOffers()->StarterOffer()));
        session.world.Quit();
    }
    for (const double hoursLater : {0.0, 0.25}) {  // stored anew, they go on
        clock.m_utc = today + TimeSpan::FromHours(hoursLater);
        Session session(clock);
        session.Frame(1);
        // The second visit expects a quarter of an hour less, 3.75 instead of 4 for the gift.
        // Pauses that began anew at each start would fail here. The tolerance of 0.05 is three
        // minutes, enough for the boot.
        for (const auto& [what, wait] : waits()) EXPECT_NEAR(wait, pauses.at(what) - hoursLater, 0.05) << what;
        session.world.Quit();
    }
}

TEST_F(Days, AfterTheDeviceHasSleptTheServerIsAskedAgain) {
    // With a server, so the requests aren't all answered with status 0.
    Session session(clock, true);
    session.world.Service<Phone>().Server().Answer("/api/cmp/time", [](const PhoneServer::Request&) {
        const DateTime now = UtcNow() + TimeSpan::FromHours(100);  // the device's clock is wrong
        return PhoneServer::Response{200, R"({"serverTime": ")" + FormatServerDate(now) + "\"}"};
    });
    // Right means within 0.01 hours, or 36 s, of the server's 100 hours ahead.
    const auto isRight = [&] { return std::abs((Game::ServerTime() - UtcNow()).TotalHours() - 100) < 0.01; };
    const auto becomesRight = [&] {
        // Up to 3000 short frames are 10 s of game time, while the sleep gives the server at least
        // 3 s of real time to answer.
        for (int i = 0; i < 3000 && !isRight(); ++i) {
            session.Frame(1 / 300.0);
            usleep(1000);  // for the server
        }
        return isRight();
    };
    clock.m_utc = clock.m_utc + TimeSpan::FromHours(8);  // no second of ours has passed
    EXPECT_TRUE(becomesRight());

    // The network must be gone before the clock jumps, or the new time could be fetched before the
    // check below.
    session.world.Service<Device>().SetReachability(Reachability::None);
    clock.m_utc = clock.m_utc + TimeSpan::FromHours(8);
    session.Frame(2);
    EXPECT_FALSE(isRight());
    session.world.Service<Device>().SetReachability(Reachability::Wifi);
    EXPECT_TRUE(becomesRight()) << "as soon as there is a network again";
}

TEST_F(Days, LeavingTheGameSchedulesWhatWillBeReady) {
    Session session(clock);
    session.TakeGifts();
    const auto schedule = [&] {
        std::vector<double> seconds;
        const Value entries = session.world.Service<Phone>().Load("Notifications").At("entries");
        // Gives the seconds from now until each stored reminder. The clock stands still between
        // frames, so the numbers come out exact.
        for (const Value& entry : *entries.List())
            seconds.push_back((entry["content"]["fireTime"].AsDateTime().ToUtc() - UtcNow()).TotalSeconds());
        return seconds;
    };
    for (const double wait : {90.7, 3600.2}) {
        Session::Gifts().SetTimeNextGiftAvailable(Game::ServerTime() + TimeSpan::FromSeconds(wait));
        session.world.Pause(true);
        // Fire times are whole seconds, rounded down: 90.7 becomes 90. Just one entry in the
        // second round means that the old reminder was replaced.
        EXPECT_THAT(schedule(), ElementsAre(testing::DoubleNear(std::floor(wait), 0.001)));
        session.world.Pause(false);
    }
    Game::Settings()->SetEnableNotifications(false);
    Session::Gifts().SetTimeNextGiftAvailable(Game::ServerTime() + TimeSpan::FromSeconds(500));
    session.world.Pause(true);
    EXPECT_THAT(schedule(), IsEmpty()) << "not even the old one";
}

// What is ready at midnight by UTC clocks is told when nobody sleeps.
TEST_F(Days, NoReminderRingsAtNight) {
    // Midnight by UTC is 16:00 and 9:00 local time in zones -8 and 9, which is allowed. In zones 0
    // and 1 it is 0:00 and 1:00, so the reminder must wait until morning there.
    for (const double zone : {-8, 0, 1, 9}) {
        clock.m_zone = TimeSpan::FromHours(zone);
        Session session(clock);
        session.TakeGifts();
        session.world.Pause(true);
        const Value entries = session.world.Service<Phone>().Load("Notifications").At("entries");
        ASSERT_EQ(entries.Size(), 1u);
        const DateTime rings = entries[0]["content"]["fireTime"].AsDateTime().ToUtc();
        // The added second makes up for fire times being rounded down, which may put them just
        // before midnight.
        EXPECT_GE(rings + TimeSpan::FromSeconds(1), TimeUtils::NextDay(UtcNow()));
        EXPECT_THAT(rings.ToLocal().ToFields().hour, testing::AllOf(testing::Ge(9), testing::Lt(20))) << zone;
    }
}

TEST_F(Days, FilmsPauseAlsoForWhoEndsTheGameBetweenThem) {
    // The first start is over and two days past before any film is watched.
    Session(clock).world.Quit();
    clock.Advance(2 * 86400);
    // One film for each run of the game, so the count towards the pause must survive in the save.
    const auto watch = [&] {
        Session session(clock);
        const int before = Session::Gems();
        if (Game::AdsManager()->IsW2EAvailable()) Game::AdsManager()->OnIncentivePerformed("RainbowReward", 1);
        session.world.Quit();
        return Session::Gems() - before;
    };
    // Three films pay, and the fourth visit finds none available.
    for (const int gems : {80, 80, 80, 0}) EXPECT_EQ(watch(), gems);
    clock.Advance(4 * 3600);
    EXPECT_EQ(watch(), 80);
}

// Earning ends at a limit, but nobody loses what he has paid for.
TEST_F(Days, BoughtGemsStayAboveTheLimit) {
    constexpr int k_many = 30'000'000;
    {
        Session session(clock);
        VorlaCurrency::Get()->SetBalance("Premium", k_many);  // as the store does
        // The balance was set outside a purchase, so it is saved by hand for the next session to
        // load.
        VorlaSaveManager::SaveLocal();
        session.world.Quit();
    }
    Session session(clock);
    EXPECT_EQ(Session::Gems(), k_many);
    // Reading the save once more mustn't cut the balance down to the limit either.
    Game::Currency()->TakeBalancesFromSave();
    EXPECT_EQ(Session::Gems(), k_many);
    Game::Currency()->AddWhole({"Premium", 2000}, false);
    // The whole 2000 arrive, although the balance was already above the limit.
    EXPECT_EQ(Session::Gems(), k_many + 2000) << "of a box";
}

}  // namespace
