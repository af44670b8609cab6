// The whole game with a server of its own, which the phone's plays here.
#include <gmock/gmock.h>

#include "engine/base/Clock.h"
#include "engine/base/Codes.h"
#include "engine/base/Json.h"
#include "engine/base/TextForms.h"
#include "engine/scene/Template.h"
#include "foundation/EventCodes.h"
#include "foundation/EventSubscriptions.h"
#include "game/multiplayer/MultiplayerManager.h"
#include "game/multiplayer/RestMPNetworkInterface.h"
#include "game/progression/adverts/AdsManager.h"
#include "game/progression/gifts/GiftManager.h"
#include "game/progression/money/Currency.h"
#include "game/progression/offers/OfferRequests.h"
#include "game/progression/quests/QuestManager.h"
#include "game/shell/Game.h"
#include "game/shell/Player.h"
#include "game/shell/Save.h"
#include "phone/Phone.h"
#include "phone/PhoneServer.h"
#include "platform/TestPhone.h"
#include "platform/backend/VorlaBackend.h"
#include "platform/core/AppSettings.h"

using testing::Contains;

namespace {

// Plays the server for a game that can be started several times in one test. Gems, answers,
// refusals and requests live here and not in the world, so they survive a new start just as the
// phone's files do, and a test can compare both sides.
struct GameServer : testing::Test {
    using Request = PhoneServer::Request;
    TestPhone phone;
    // A pointer, so that Start can throw the old game away and build another.
    std::unique_ptr<World> world;
    RouterSubscription onStarted;
    bool hasStarted = false;

    // claimed is the sum of all that was ever claimed, not the last claim.
    int32_t gems = 100, claimed = 0;       // as the server has them
    std::map<std::string, Value> answers;  // by path; without one it is an empty object
    std::map<std::string, int> refusals;   // how often it still fails
    std::vector<std::string> asked;        // "api/user/ads {…}"

    // Built anew for each answer, so it shows the gems as they are after the request.
    Value Profile() const {
        return ValueMap{{"vorlaId", "ada"},   {"hardCurrency1", gems}, {"hardCurrency2", 0},
                        {"hardCurrency3", 0}, {"hardCurrency4", 0},    {"offlineCurrencyClaimed", claimed}};
    }
    // It never says that the player's accounts are linked.
    static std::string Token() {
        // Has the form of a JSON Web Token: three parts with dots between, the middle one the
        // claims in base64. That form has no padding, so the "=" signs at the end are removed.
        std::string claims = ToBase64(R"({"userId": "ada", "tokenType": "device"})");
        while (claims.ends_with('=')) claims.pop_back();
        return "head." + claims + ".signature";
    }
    PhoneServer::Response Answer(const Request& request) {
        const std::string path = request.path.substr(1);
        // Noted before anything is refused, so asked holds the failed tries as well.
        asked.push_back(path + " " + request.body);
        // Refuses with 400 and counts down. It comes before the cases below, so a refused request
        // changes no gems.
        if (refusals[path] > 0) return --refusals[path], PhoneServer::Response{400, "{}"};
        if (path == "reg/factory") return {200, ToJson(ValueMap{{"registrationToken", Token()}})};
        if (path == "api/game/register") return {200, ToJson(ValueMap{{"loginToken", Token()}})};
        if (path == "api/game/associate") return {200, ToJson(ValueMap{{"accessToken", Token()}})};
        if (path == "api/game/login_v2") return {200, ToJson(ValueMap{{"accessToken", Token()}, {"user", Profile()}})};
        if (path == "api/user/claimofflinecurrency") {
            const int32_t all = ParseJson(request.body)["currency"].AsInt();
            // The request carries the total, and only what is new in it is added. With 100 gems
            // and nothing claimed, a total of 250 gives 350, and the same request once more adds
            // 250 - 250 = 0.
            gems += all - std::exchange(claimed, all);
            return {200, ToJson(ValueMap{{"user", Profile()}})};
        }
        if (path == "api/user/spendofflinecurrency") {
            // Here the request carries an amount, and each one that arrives is taken off. A spend
            // that was sent twice would show in gems.
            gems -= ParseJson(request.body)["currency"].AsInt();
            return {200, ToJson(ValueMap{{"user", Profile()}})};
        }
        return {200, ToJson(answers.contains(path) ? answers[path] : Value(ValueMap()))};
    }

    void Start() {
        // Makes a second Start a new log-in: the old game ends before the next one opens the same
        // files.
        End();
        world = std::make_unique<World>();
        // Has to be set before the scene loads, so that the game finds a server when it boots.
        const_cast<AppSettings&>(AppSettings::Get()).m_gameServer = "http://phone/";
        PhoneServer& server = world->Service<Phone>().Server();
        for (const char* below : {"/api/game/", "/api/user/", "/api/cloudsave/", "/reg/", "/debug/"})
            server.Answer(below, [this](const Request& request) { return Answer(request); });
        VorlaBackend::Create()->ServerLogWritten.Add(
            [this](const std::string& line) { isOnItsWay = line.find("Sending request headers") != line.npos; });
        onStarted = Subscribe(
            EventRouter::Global(), [this] { hasStarted = true; }, std::vector<EnumValue>{BootCodes::BOOT_GameStarted});
        LoadSceneFile("Boot");
        // Both are needed, as the game can start before it is logged in. A failed assertion leaves
        // only this method, and the test goes on.
        ASSERT_TRUE(Waits(30, [&] { return hasStarted && VorlaBackend::IsLoggedIn(); }));
        // Lets the requests that follow the log-in run out before a test looks at asked.
        Waits(20, [] { return false; });
    }
    void End() {
        // The subscription goes first, and the flags are cleared so that the next Start waits for
        // its own event. Works without a world too, as at the first Start.
        onStarted = {};
        hasStarted = isOnItsWay = false;
        if (world) world->Quit();
        world.reset();
    }
    // The world stands above the fields that its server's handlers use, so by the usual order of
    // destruction it would outlive them. Ending it here avoids that.
    ~GameServer() override { End(); }
    // Time flies, except while an answer is on its way.
    bool isOnItsWay = false;
    bool Waits(double seconds, const std::function<bool()>& isOver) {
        for (double time = 0; time < seconds && !isOver();) {
            // The answer needs real time, so while it is awaited the game's clock moves by only
            // 0.2 milliseconds a frame and the thread sleeps a little. With full frames the game
            // would run out of patience within a moment.
            const double length = isOnItsWay ? 0.0002 : 1 / 30.0;
            world->Frame(length);
            time += length;
            if (isOnItsWay) usleep(100);
        }
        return isOver();
    }
    static int32_t Gems() { return Game::Currency()->GetBalance(Currency::k_premium); }
};

TEST_F(GameServer, GemsEarnedAndSpentAreStillThereAfterTheNextLogIn) {
    Start();
    EXPECT_EQ(Gems(), 100);
    // Far more refusals than tries in this test, so neither the gift nor the spend gets through.
    refusals = {{"api/user/claimofflinecurrency", 1000}, {"api/user/spendofflinecurrency", 1000}};
    Game::Currency()->AddToBalance({Currency::k_premium, 250}, false);  // a gift
    Game::Currency()->SpendOfflineCurrency({Currency::k_premium, 60}, Currency::PurchaseType::Track, "");
    Waits(10, [] { return false; });
    EXPECT_EQ(gems, 100) << "nothing has reached the server";

    Start();
    // The server still says 100, and the game adds what it has not yet delivered: 100 + 250 - 60 =
    // 290.
    EXPECT_EQ(Gems(), 290);
    refusals.clear();
    Start();
    EXPECT_EQ(Gems(), 290);
    // Now the server has taken both and comes to 290 itself. The game must stop adding its own
    // part at that point, or it would show more than the server has.
    EXPECT_EQ(gems, 290);

    // One spend while the one before is on its way
    for (const int32_t price : {10, 20, 30}) {
        Game::Currency()->SpendOfflineCurrency({Currency::k_premium, price}, Currency::PurchaseType::Track, "");
        Waits(0.1, [] { return false; });
    }
    EXPECT_TRUE(Waits(10, [&] { return gems == 230; })) << gems;
    // 290 - 10 - 20 - 30 = 230 was reached above. The extra seconds would bring out a spend that
    // is sent a second time.
    Waits(5, [] { return false; });
    EXPECT_EQ(Gems(), 230);
    EXPECT_EQ(gems, 230);
}

TEST_F(GameServer, ALinkThatNeverShowsIsTriedOnce) {
    Start();
    Waits(60, [] { return false; });
    // The token never shows the link, so a game that waited for it there would ask again and
    // again. asked also holds what Start caused, so the 1 covers the whole run.
    EXPECT_EQ(std::ranges::count_if(asked, [](const auto& one) { return one.starts_with("api/game/associate"); }), 1);
}

TEST_F(GameServer, ManagersAskItAndTakeItsAnswers) {
    Start();
    const auto gift =
        ParseJson(R"({"dailyGift": {"nextGift": {"hardCurrency1": 77}, "nextConsecutiveGift": {"hardCurrency1": 7}}})");
    answers = {{"api/game/dailygift", gift},
               {"api/user/dailygift", gift},
               {"api/user/ads", ParseJson(R"({"nextReward": 5, "userAd": {"totalAdsWatched": 3}})")},
               {"api/game/rewardedad", ParseJson(R"({"rewardedAd": {"playerdata": {"numAdsWatched": 2}}})")},
               {"debug/api/user/rewardedad/resetcapperiod", ParseJson(R"({"rewardedAd": {"playerdata": {}}})")}};
    AdsManager& ads = *Game::AdsManager();
    GiftManager& gifts = *Game::Player()->GiftManager();
    const auto nextGift = [&] { return gifts.CurrentGift() ? gifts.CurrentGift()->Quantity(Currency::k_premium) : 0; };
    NetworkPlayerOfferRequests offers(*Game::Player()->PlayerOffers());
    int ended = 0;
    // A success adds 1 and a failure 100, so one failed call can't be mistaken for the number
    // expected.
    const auto count = [&](bool isDone) { ended += isDone ? 1 : 100; };
    struct Call {
        std::function<void()> make;
        // The path and the body as Answer notes them. Requests without a body end in the space
        // between the two.
        std::string request;
        std::function<bool()> isTaken;
    };
    // For calls whose answer leaves nothing to look at here; it is enough that the request was
    // made.
    const auto any = [] { return true; };
    // The order counts: ended is 1 after the first call and 2 after the debug change, which is the
    // other one that reports to count.
    for (const Call& call : std::vector<Call>{
             {[&] { gifts.PostGiftShownToServer(true, count); }, R"(api/game/dailygift {"doubled":true})",
              [&] { return ended == 1 && nextGift() == 77; }},
             {[&] { gifts.GetGiftFromServer(); }, "api/user/dailygift ", [&] { return nextGift() == 77; }},
             {[&] { ads.PostAdShownToServer(); }, "api/user/ads {}", [&] { return ads.m_w2eReward == 5; }},
             {[&] { ads.GetAdFromServer(); }, "api/user/ads ", [&] { return ads.m_totalAdsWatched == 3; }},
             {[&] { ads.PostQuestAdShownToServer(); }, "api/game/adquest {}", any},
             {[&] { ads.PostRewardPopupShownToServer(9, 40); }, R"(api/game/rewardedad {"gems":9})",
              [&] { return ads.m_numRewardPopupsShown == 2 && Game::Currency()->GetBalance("MicroCoins") == 40; }},
             {[&] { ads.PostRewardPopupReset(); }, R"(debug/api/user/rewardedad/resetcapperiod {"adType":"gems"})",
              [&] { return ads.m_numRewardPopupsShown == 0; }},
             {[&] { Game::QuestManager()->DebugCompleteQuest("coins1"); },
              R"(debug/api/user/forcecompletequest {"questId":"coins1"})", any},
             {[&] { Game::Currency()->DebugNetworkChangeCurrency(Currency::k_premium, -999, count); },
              R"(debug/api/user/forceupgrade {"stats":["hardCurrency1"],"deltas":[-100]})", [&] { return ended == 2; }},
             {[&] { offers.RequestReceipts(); }, "api/user/offerreceipts ", any}}) {
        // Cleared for each call, so a request from an earlier one can't satisfy the check.
        asked.clear();
        call.make();
        EXPECT_TRUE(Waits(10, [&] { return !asked.empty() && call.isTaken(); })) << call.request;
        EXPECT_THAT(asked, Contains(call.request));
        Waits(1, [] { return false; });
    }
}

TEST_F(GameServer, ItsTimesAreMeantWhereverThePlayerLives) {
    Start();
    // Time and seconds are read before the test clock exists and copied into it, so only the zone
    // changes and no time jumps.
    const DateTime now = UtcNow();
    const double seconds = TheClock().RealSeconds();
    TestClock tokyo;
    tokyo.m_utc = now;
    tokyo.m_seconds = seconds;
    tokyo.m_zone = TimeSpan::FromHours(9);
    const std::string soon = FormatServerDate(Game::ServerTime() + TimeSpan::FromHours(0.5));
    AdsManager& ads = *Game::AdsManager();
    ads.SetAdStateFromServer(ValueMap{{"userAd", ValueMap{{"dateBonusAvailable", soon}}}});
    // Half an hour must stay half an hour. If the date were read as local time, the nine hours of
    // the zone would show in the result.
    EXPECT_NEAR(ads.TimeToNextAd().TotalHours(), 0.5, 0.01);
}

// By the ids of its calls it knows what was asked again, and is paid once, and what the player has given up.
TEST_F(GameServer, ATournamentIsPaidOnceHoweverOftenItIsAsked) {
    Start();
    std::vector<std::string> calls, givenUp;
    int status = 503;
    std::string answer = "<html>Please log in to the hotel's network</html>";
    for (const char* path : {"/api/game/tournament/startrace", "/api/tournament/tournamentStatus"}) {
        // status and answer are taken by reference and read at each request, so the lines below
        // change what the server says without a new handler.
        world->Service<Phone>().Server().Answer(path, [&](const Request& request) {
            calls.push_back(request.header("X-Call"));
            givenUp.push_back(request.header("X-Given-Up"));
            return PhoneServer::Response{status, answer};
        });
    }
    MultiplayerManager& tournaments = *Game::MultiplayerManager();
    tournaments.Open(std::make_unique<RestMPNetworkInterface>());
    const auto startRace = [&] {
        std::optional<bool> hasStarted;
        tournaments.UseRetry(MultiplayerManager::RetryType::PremiumRetry,
                             [&](bool success, int) { hasStarted = success; });
        EXPECT_TRUE(Waits(60, [&] { return hasStarted.has_value(); }));
        // A missing answer counts as a failure here, after the check above has reported it.
        return hasStarted.value_or(false);
    };
    EXPECT_FALSE(startRace());
    status = 200;
    // The status is 200 but the body is a web page, so success needs the race token and not just
    // the status.
    EXPECT_FALSE(startRace()) << "that was somebody else";
    answer = R"({"raceToken": "00112233-4455-6677-8899-aabbccddeeff"})";
    EXPECT_TRUE(startRace());
    // Two for the 503, one for the web page and one that brought the token. All four carry the
    // same id, because after a failure the game can't know whether the server has already taken
    // the payment.
    ASSERT_EQ(calls.size(), 4u) << "the first was tried twice";
    EXPECT_THAT(calls, testing::Each(calls[0]));
    status = 503;
    EXPECT_FALSE(startRace());
    const std::string last = calls.back();
    // The race before was confirmed, so this is a new purchase with an id of its own.
    EXPECT_NE(last, calls[0]);
    tournaments.SyncStatus({});
    // This one was never confirmed, and the next status request names its id as given up.
    EXPECT_TRUE(Waits(60, [&] { return givenUp.back() == last; }));

    status = 426;  // for games that are too old
    EXPECT_FALSE(startRace());
}

TEST_F(GameServer, ItKeepsTheSaveAndBringsItBack) {
    Start();
    answers["api/game/save"] = ValueMap{{"version", 40}};
    SaveManager::Current()->m_metresTravelled = 1234;
    VorlaSaveManager::UpdateServer();
    // The version comes from the server's answer and is taken over into the save in memory.
    EXPECT_TRUE(Waits(10, [] { return SaveManager::Current()->_version == 40; }));
    EXPECT_THAT(asked, Contains(testing::AllOf(testing::StartsWith("api/game/save"), testing::HasSubstr("1234"))));

    // The server hands back the very copy that the phone holds.
    answers["api/cloudsave/load/savegame/mainsave"] = ValueMap{{"data", VorlaSaveManager::LocalCopy("save")}};
    bool isLoaded = false;
    // Added before the load is asked for, so its end can't be missed.
    VorlaSaveManager::CloudLoadComplete().Add([&](bool isDone, bool) { isLoaded = isDone; });
    VorlaSaveManager::LoadServer(ConflictResolution::Auto);
    EXPECT_TRUE(Waits(10, [&] { return isLoaded; }));
}

TEST(NoGameServer, NothingIsSentAndNobodyCalled) {
    TestPhone phone;
    World world;
    bool isCalled = false;
    // The refusal shows only in the return value. Neither callback runs, so a caller that waits
    // for one must look at the result first.
    EXPECT_FALSE(Game::NetworkRequest(
        "api/x", {}, [&](const Value&) { isCalled = true; }, [&](int, const std::string&) { isCalled = true; }));
    EXPECT_FALSE(isCalled);
    EXPECT_THAT(phone.Logged(), Contains(testing::HasSubstr("api/x while in SERVERLESS mode!")));
}

}  // namespace
