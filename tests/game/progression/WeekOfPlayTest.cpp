// The whole game, day after day: what it gives once a day comes once a day.
#include <gmock/gmock.h>

#include <cmath>

#include "engine/base/Clock.h"
#include "engine/base/Json.h"
#include "engine/net/Http.h"
#include "engine/scene/Template.h"
#include "foundation/EventCodes.h"
#include "foundation/EventSubscriptions.h"
#include "game/progression/adverts/AdsManager.h"
#include "game/progression/gifts/GiftManager.h"
#include "game/progression/money/Currency.h"
#include "game/progression/quests/QuestManager.h"
#include "game/shell/Game.h"
#include "game/shell/GameSettings.h"
#include "game/shell/Player.h"
#include "phone/Phone.h"
#include "platform/TestPhone.h"
#include "platform/analytics/VorlaAnalytics.h"
#include "platform/prefs/VorlaPlayerPrefs.h"

using testing::Each;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::Pair;
using testing::SizeIs;

namespace {

struct Session {
    TestClock& clock;
    World world;
    bool hasStarted = false;
    RouterSubscription onStarted;

    explicit Session(TestClock& itsClock) : clock(itsClock) {
        onStarted = Subscribe(EventRouter::Global(), [this] { hasStarted = true; },
                              std::vector<EnumValue>{BootCodes::BOOT_GameStarted});
        // A frame may last an hour here: the server's time would be old when it arrives.
        world.Service<Http>().AnswerAll([](const HttpRequest&) { return Http::Answer{.status = 0}; });
        LoadSceneFile("Boot");
        for (int i = 0; i < 600 && !(hasStarted && VorlaAnalytics::HasReceivedABTestData()); ++i) Frame(1 / 30.0);
        EXPECT_TRUE(hasStarted);
    }
    void Frame(double seconds) {
        clock.Advance(seconds);
        world.Frame(seconds);
    }
    static int Gems() { return Game::Currency()->GetBalance(Currency::k_premium); }
    static QuestManager& Quests() { return *Game::QuestManager(); }
    static GiftManager& Gifts() { return *Game::Player()->GiftManager(); }

    // Takes all that can be had, and tries everything twice.
    int TakeGifts() {
        const int before = Gems();
        for (int i = 0; i < 2; ++i) {
            if (Gifts().IsGiftAvailable()) Gifts().RedeemGiftOffline(false, {});
        }
        return Gems() - before;
    }
    int DoQuests() {
        const int before = Gems();
        Quests().RefreshIfDue();
        for (int i = 0; i < 2; ++i) {
            Quests().ApplyCoinsCollected(1000);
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
        if (hour % 29 == 0) {
            session.reset();
            session = std::make_unique<Session>(clock);
        }
        // Both come at midnight by UTC clocks.
        const DateTime day = UtcNow().Date();
        questGems[day] += session->DoQuests();
        if (const int gems = session->TakeGifts()) gifts[day].push_back(gems);
        session->Frame(3600);
    }
    EXPECT_THAT(questGems, SizeIs(8));
    EXPECT_THAT(questGems, Each(Pair(testing::_, 60 + 100 + 160)));
    EXPECT_THAT(gifts, SizeIs(8));
    for (const auto& [day, given] : gifts) {
        EXPECT_EQ(std::ranges::count(given, 250), 1);
        EXPECT_LE(std::ranges::count(given, 60), 5);  // every four hours
        EXPECT_EQ(given.front(), 250);
    }
}

TEST_P(WeekOfPlay, OneVisitADayIsEnough) {
    for (const double hour : {3, 22}) {
        TestPhone phone;
        TestClock clock;
        clock.m_zone = TimeSpan::FromHours(GetParam());
        clock.m_utc = clock.m_utc.Date() + TimeSpan::FromHours(hour);
        for (int day = 0; day < 4; ++day) {
            Session session(clock);
            EXPECT_EQ(session.TakeGifts(), 250) << "day " << day << " at " << hour;
            EXPECT_EQ(session.DoQuests(), 60 + 100 + 160) << "day " << day << " at " << hour;
            session.world.Quit();
            clock.Advance(86400);
        }
    }
}

INSTANTIATE_TEST_SUITE_P(InTheZones, WeekOfPlay, testing::Values(-8, 9),
                         [](const auto& row) { return row.param < 0 ? "West" : "East"; });

struct Days : testing::Test {
    TestPhone phone;
    TestClock clock;
};

TEST_F(Days, QuestsWaitForTheirFirstConfigurationAndKeepTheDayWithoutOne) {
    phone.Write("phone/remote-values.json", R"({"QuestManagerConfig": "later"})");
    {
        Session session(clock);
        EXPECT_THAT(Session::Quests().CurrentQuests(), IsEmpty());
        EXPECT_FALSE(VorlaPlayerPrefs::HasKey("Quests")) << "an empty day would last for ever";
    }
    phone.Write("phone/remote-values.json", "{}");
    DateTime due;
    {
        Session session(clock);
        EXPECT_THAT(Session::Quests().CurrentQuests(), SizeIs(3));
        Session::Quests().ApplyCoinsCollected(150);
        due = Session::Quests().RefreshTime();
        session.world.Quit();
    }
    phone.Write("phone/remote-values.json", R"({"QuestManagerConfig": ""})");
    clock.Advance(86400);
    Session session(clock);
    EXPECT_THAT(Session::Quests().CurrentQuests(), SizeIs(3));
    EXPECT_TRUE(Session::Quests().IsAnyQuestClaimable()) << "yesterday's can still be collected";
    EXPECT_EQ(Session::Quests().RefreshTime(), due);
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
        if (quest->data.questId == "coins1") quest->questType = QuestManager::QuestType::Store;
    }
    const auto states = [&] {
        std::string text;
        for (const auto& quest : quests.CurrentQuests()) text += EnumName(quests.GetQuestState(*quest)) + " ";
        return text;
    };
    quests.RefreshQuests();
    ASSERT_THAT(quests.CurrentQuests(), SizeIs(2)) << "the one that leads to the store ends the list";
    EXPECT_EQ(quests.CurrentQuests()[1]->actualGoal, 50);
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
    claim("coins2");
    EXPECT_EQ(states(), "Complete Claimed ");
    EXPECT_EQ(Session::Gems() - before, 7);
    EXPECT_EQ(numClaims, 1);
    EXPECT_TRUE(quests.IsAnyQuestClaimable());
    EXPECT_FALSE(quests.AreQuestsAllClaimed());
    quests.SyncQuests();  // as the next run reads it
    EXPECT_EQ(states(), "Complete Claimed ");
    claim("cards");
    EXPECT_EQ(Session::Gems() - before, 12);
    EXPECT_TRUE(quests.AreQuestsAllClaimed());
}

TEST_F(Days, TheNextGiftNeverComesLaterThanTheDailyOne) {
    clock.m_utc = DateTime::From({.year = 2026, .month = 7, .day = 1, .hour = 17}, DateTime::Kind::Utc);
    Session session(clock);
    EXPECT_EQ(session.TakeGifts(), 250);
    const auto hoursLeft = [] { return std::round(Session::Gifts().TimeToNextConsecutiveGift().TotalHours()); };
    EXPECT_EQ(hoursLeft(), 4);
    EXPECT_EQ(Session::Gifts().CurrentGift(), nullptr);
    session.Frame(5 * 3600);
    const int before = Session::Gems();
    Session::Gifts().RedeemGiftOffline(true, {});
    EXPECT_EQ(Session::Gems() - before, 2 * 60);
    EXPECT_EQ(hoursLeft(), 2);
}

TEST_F(Days, AClockSetBackGivesNothingAgainAndShowsNoWeeks) {
    {
        Session session(clock);
        EXPECT_GT(session.TakeGifts(), 0);
        EXPECT_GT(session.DoQuests(), 0);
    }
    clock.m_utc = clock.m_utc - TimeSpan::FromDays(30);
    Session session(clock);
    EXPECT_EQ(session.TakeGifts(), 0);
    EXPECT_EQ(session.DoQuests(), 0);
    EXPECT_LT(session.Gifts().TimeToNextConsecutiveGift().TotalDays(), 1);
    EXPECT_LT(Game::AdsManager()->TimeToNextAd().TotalDays(), 1);
}

TEST_F(Days, LeavingTheGameSchedulesWhatWillBeReady) {
    Session session(clock);
    session.TakeGifts();
    const auto schedule = [&] {
        std::vector<double> seconds;
        const Value entries = session.world.Service<Phone>().Load("Notifications").At("entries");
        for (const Value& entry : *entries.List())
            seconds.push_back((entry["content"]["fireTime"].AsDateTime().ToUtc() - UtcNow()).TotalSeconds());
        return seconds;
    };
    for (const double wait : {90.7, 3600.2}) {
        Session::Gifts().SetTimeNextGiftAvailable(Game::ServerTime() + TimeSpan::FromSeconds(wait));
        session.world.Pause(true);
        EXPECT_THAT(schedule(), ElementsAre(testing::DoubleNear(std::floor(wait), 0.001)));
        session.world.Pause(false);
    }
    Game::Settings()->SetEnableNotifications(false);
    Session::Gifts().SetTimeNextGiftAvailable(Game::ServerTime() + TimeSpan::FromSeconds(500));
    session.world.Pause(true);
    EXPECT_THAT(schedule(), IsEmpty()) << "not even the old one";
}

}  // namespace
