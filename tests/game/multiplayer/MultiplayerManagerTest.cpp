/*
 * Drives the tournament manager against a faked service and checks what it believes afterwards.
 * The fixture clones the managers from a small template, and Open hands the manager a network
 * interface whose transport looks each request up in a table of canned answers. A test therefore
 * prepares an answer, asks, lets frames run until the callback has come, and then reads the
 * manager's state. Later tests replace the transport with ones that fail, hold an answer back or
 * record headers, or use the mock's made-up answers, to pin down retries, request ids and races
 * waiting to be sent.
 */
#include <gmock/gmock.h>

#include <limits>

#include "engine/base/Clock.h"
#include "engine/base/Json.h"
#include "engine/base/TextForms.h"
#include "engine/scene/Template.h"
#include "foundation/EventSubscriptions.h"
#include "foundation/ResponseHelper.h"
#include "game/ghosts/ReplayManager.h"
#include "game/multiplayer/MockMPNetworkInterface.h"
#include "game/multiplayer/MultiplayerManager.h"
#include "game/multiplayer/RestMPNetworkInterface.h"
#include "game/progression/SetLibrary.h"
#include "game/progression/money/Currency.h"
#include "game/shell/AnalyticsCollector.h"
#include "game/shell/Game.h"
#include "game/shell/Player.h"
#include "game/shell/Save.h"
#include "game/vehicle/TruckLibrary.h"
#include "platform/TestPhone.h"
#include "platform/backend/VorlaBackend.h"
#include "platform/backend/VorlaBackend_SERVERLESS.h"
#include "platform/prefs/VorlaPlayerPrefs.h"

using testing::ElementsAre;

namespace {

// The managers without stage and screens, and a service that says what a test wants.
struct Tournament : testing::Test {
    TestPhone phone;
    TestClock clock;
    World world;
    std::map<std::string, ValueMap> answers;  // by the end of the path; others fail with 500
    std::vector<std::string> asked;           // path and payload
    std::vector<PopupNames> popups;
    std::shared_ptr<UIConfirmPopupData> question;  // the last one
    RouterSubscription onPopup;

    // Preferences, backend and a fresh local save are set up before the managers are cloned, so
    // that these start against them. Both libraries get their Init before a truck is looked up by
    // name. Micro becomes the selected truck, which is why the requests further down name it.
    Tournament() {
        VorlaPlayerPrefs::Get();
        VorlaBackend::Create()->Init(std::make_unique<VorlaBackend_SERVERLESS>(VorlaBackend::HostType::Prod));
        VorlaSaveManager::Create<SaveManager>();
        SaveManager::ResetLocal("save", false);
        world.KeepAcrossScenes(Clone(*ParseTemplate(R"(
            <object name="Game">
              <Game enabled="false"/> <Player/> <Currency/> <TruckLibrary/> <SetLibrary/> <ReplayManager/>
              <MultiplayerManager/> <CustomisationManager/>
            </object>)",
                                                    "TournamentTest.xml")));
        Game::TruckLibrary()->Init();
        Game::SetLibrary()->Init();
        Game::Player()->SetLastValidSelectedTruck(Game::TruckLibrary()->GetTruck("Micro"));
        onPopup = RouterSubscription(
            EventRouter::Global(),
            [this](const EnumValue&, const Value& parameter) {
                // The event carries either a bare popup name or a list of name and data. Both are
                // counted, but only the list form replaces the remembered question.
                popups.push_back((parameter.IsList() ? parameter[0] : parameter).AsEnum(PopupNames::None));
                if (parameter.IsList()) question = PayloadAs<UIConfirmPopupData>(parameter[1]);
            },
            {VorlaUIEventCode::OpenPopup});
    }

    MultiplayerManager& Manager() { return *Game::MultiplayerManager(); }
    void Open() {
        Manager().Open(std::make_unique<RestMPNetworkInterface>(
            [this](const auto& request, const auto& onSuccess, const auto& onFailure) {
                // The key is the last part of the path. Without a slash rfind gives npos, and
                // adding one wraps to 0, so the whole path becomes the key.
                const std::string name = request.path.substr(request.path.rfind('/') + 1);
                asked.push_back(name + (request.payload ? " " + ToJson(Value(*request.payload)) : ""));
                // The table is read when the request arrives, so a test can change an answer
                // between two calls without opening the manager again. An entry that is empty
                // still counts as success; only a missing one fails.
                const auto answer = answers.find(name);
                answer == answers.end() ? onFailure(500, "no idea") : onSuccess(answer->second);
            }));
    }
    std::string In(double hours) { return FormatServerDate(UtcNow() + TimeSpan::FromHours(hours)); }
    // The smallest answer for a season under way: state 3, which the manager reads as OK, and an
    // end 24 hours ahead of the test's clock.
    ValueMap Running() {
        return {{"currentSeason", ValueMap{{"status", 3}, {"seasonId", k_season}, {"endTime", In(24)}}}};
    }
    // Whether it succeeded; fails the test when nobody is told, or twice.
    bool Ask(const std::function<void(MultiplayerManager::Done)>& call) {
        // All 100 frames of 0.02 s are run even after the callback has come, two seconds of game
        // time, so that a second call is noticed as well as a missing one. The callback writes to
        // this local, so it has to come within those frames.
        std::vector<bool> told;
        call([&](bool success) { told.push_back(success); });
        for (int i = 0; i < 100; ++i) world.Frame(0.02);
        EXPECT_EQ(told.size(), 1u);
        return !told.empty() && told.front();
    }
    bool SyncStatus() {
        return Ask([&](auto done) { Manager().SyncStatus(done); });
    }
    bool Sync() {
        return Ask([&](auto done) { Manager().Sync(done); });
    }

    static constexpr const char* k_season = "00112233-4455-6677-8899-aabbccddeeff";
};

// Flags, cooldown and status are all set before there is a network interface, and every query must
// still say no. The same queries turn true after Open without being set again, which shows that
// the state was kept and merely masked.
TEST_F(Tournament, IsClosedWhateverItsFlagsSay) {
    MultiplayerManager& manager = Manager();
    manager.SetIsInMultiplayer(true);
    manager.SetIsInChallenge(true);
    manager.SetVehicleCooldown("Micro", 0, std::nullopt);
    manager.SetStatusFromServer(ResponseHelper(Running()));
    // An hour goes by before the checks. The rest that nullopt stands for has to be longer than
    // that, because Micro must still be resting after Open.
    clock.Advance(3600);
    EXPECT_FALSE(manager.IsInMultiplayer() || manager.IsInChallenge() || manager.ShowTutorial() ||
                 manager.ShowPVPUnlocked() || manager.AllowTutorial() || manager.CanRefreshStatus() ||
                 manager.HasCooldown("Micro", 0) || manager.HasAnyVehiclesInCooldown());
    Open();
    EXPECT_TRUE(manager.IsInMultiplayer() && manager.IsInChallenge() && manager.AllowTutorial() &&
                manager.CanRefreshStatus() && manager.HasCooldown("Micro", 0) && manager.HasAnyVehiclesInCooldown());
}

TEST_F(Tournament, FollowsTheSeason) {
    Open();
    using Status = MultiplayerManager::Status;
    EXPECT_TRUE(Manager().HasTournamentEnded()) << "nobody has said a word yet";
    // States 3, 2 and 1 have a status of their own; the others tried here, 4, 7 and the negative
    // one, fall back to Cooldown. Cooldown doesn't count as ended, while Seeding and Awarding do,
    // as does having no status at all.
    for (const auto& [state, status, isOver] : {std::tuple(3, Status::OK, false),
                                                {2, Status::Seeding, true},
                                                {1, Status::Awarding, true},
                                                {4, Status::Cooldown, false},
                                                {7, Status::Cooldown, false},
                                                {-1, Status::Cooldown, false}}) {
        // The answer is built afresh for each state, and the state is then written into the nested
        // map in place.
        answers["tournamentStatus"] = Running();
        (*answers["tournamentStatus"]["currentSeason"].Map())["status"] = state;
        EXPECT_TRUE(SyncStatus());
        EXPECT_EQ(Manager().CurrentStatus(), status) << state;
        EXPECT_EQ(Manager().HasTournamentEnded(), isOver) << state;
    }
    answers["tournamentStatus"] = Running();
    // Rank 2 becomes a silver medal. The answer that follows has no prizes, and the reward must
    // survive it, since a status without prizes doesn't mean that the earlier one was claimed.
    answers["tournamentStatus"]["prizes"] = ValueMap{{"rank", 2}, {"premiumCurrency", 300}};
    SyncStatus();
    answers["tournamentStatus"] = Running();
    SyncStatus();
    EXPECT_EQ(Manager().m_status.m_reward->m_medal, Medals::Silver) << "it waits to be claimed";
    // The season ends 24 hours after the last answer was made, so 25 hours put the clock an hour
    // past it.
    clock.Advance(25 * 3600);
    EXPECT_FALSE(Manager().HasTimeRemaining());
}

TEST_F(Tournament, AnswersThatMakeNoSenseChangeNothing) {
    Open();
    answers["tournamentStatus"] = Running();
    ASSERT_TRUE(SyncStatus());
    // A sound answer sets the values that must outlast the bad ones: stage 4 and league 3, which
    // is Silver.
    const ValueMap good{{"seasonId", k_season},
                        {"score", 70},
                        {"roundStatus", ValueMap{{"stageId", 4}}},
                        {"playerMultiplayerStatus", ValueMap{{"league", 3}}}};
    answers["sync"] = good;
    ASSERT_TRUE(Sync());

    // Each round spoils one field in its own way: an id that isn't one, a date that can't be read,
    // a list in place of a number, and a score of thirteen digits, which doesn't fit into 32 bits.
    for (const auto& [key, value] :
         ValueMap{{"seasonId", "season 3"},
                  {"vehicleCooldowns", ValueList{ValueMap{{"cooldown", "tomorrow"}}}},
                  {"score", ValueList{1, 2}},
                  {"leaderboard", ValueMap{{"players", ValueList{ValueMap{{"score", "9999999999999"}}}}}}}) {
        answers["sync"] = good;
        // The stage is valid but different, so an answer that was applied in part before the bad
        // field was found would show up as stage 9 instead of 4.
        answers["sync"]["roundStatus"] = ValueMap{{"stageId", 9}};
        answers["sync"][key] = value;
        EXPECT_FALSE(Sync()) << key;
        EXPECT_EQ(Manager().m_stageId, 4) << key;
        EXPECT_EQ(Manager().m_league, League::Silver) << key;
    }
    // Without an entry the transport fails with 500, so this covers a failed request rather than
    // an unreadable answer.
    answers.erase("sync");
    EXPECT_FALSE(Sync());
    // State 1 alone would have meant Awarding. Because the end time can't be read, the whole
    // answer is refused and the status stays OK.
    answers["tournamentStatus"] = {{"currentSeason", ValueMap{{"status", 1}, {"endTime", "soon"}}}};
    EXPECT_FALSE(SyncStatus());
    EXPECT_EQ(Manager().CurrentStatus(), MultiplayerManager::Status::OK);
}

TEST_F(Tournament, ReadsChallengeAndTable) {
    Open();
    answers["tournamentStatus"] = Running();
    SyncStatus();
    const auto player = [](const char* name, int score, bool isPlayer) {
        return ValueMap{{"name", name}, {"score", score}, {"isPlayer", isPlayer}};
    };
    // One answer with every part filled in. The time is in hundredths of a second, so 4567 becomes
    // 45.67. Of the upgrades "3,1,0,x" the unreadable x counts as 0, and so does the fifth, which
    // isn't named. The players come unsorted on purpose.
    answers["sync"] = {
        {"seasonId", k_season},
        {"roundStatus", ValueMap{{"stageId", 2}}},
        {"opponent", ValueMap{{"name", "Kate"},
                              {"vehicleName", "Monster"},
                              {"upgradeLevel", "3,1,0,x"},
                              {"time", 4567},
                              {"ghostRegion", "eu"}}},
        {"vehicleCooldowns", ValueList{ValueMap{{"vehicleName", "Micro"}, {"prestigeLevel", 1}, {"cooldown", In(1)}}}},
        {"leaderboard",
         ValueMap{{"rewards", ValueList{ValueMap{{"rank", 0}, {"premiumReward", 50}}}},
                  {"players", ValueList{player("Ann", 10, false), player("Bob", 30, false), player("", 20, true)}}}}};
    ASSERT_TRUE(Sync());
    EXPECT_FLOAT_EQ(Manager().m_opponentTime, 45.67f);
    EXPECT_THAT(Manager().m_opponentUpgrades, ElementsAre(3, 1, 0, 0, 0));
    EXPECT_FALSE(Manager().IsVorlaGhost());
    EXPECT_TRUE(Manager().HasCooldown("Micro", 1));
    // Sorted by score the table reads Bob 30, the player 20, Ann 10, so the player's place is 2
    // when counted from one. GetLeaderboardEntry counts from zero and takes an index past the end,
    // such as 40, as the last entry.
    EXPECT_EQ(Manager().m_playerLeaderboardIndex, 2);
    EXPECT_EQ(Manager().LeaderboardPosition(), 2);
    EXPECT_EQ(Manager().GetLeaderboardEntry(0)->m_name, "Bob");
    EXPECT_EQ(Manager().GetLeaderboardEntry(0)->m_premiumCurrency, 50);
    EXPECT_EQ(Manager().GetLeaderboardEntry(40)->m_name, "Ann");
    EXPECT_EQ(Manager().GetLeaderboardEntry(2)->m_premiumCurrency, 0) << "there are fewer prizes than players";

    // The first call isn't waited for, so both answers are worked through while Ask runs its
    // frames. The table has to be replaced rather than added to, or it would hold six entries.
    Manager().Sync([](bool) {});
    ASSERT_TRUE(Sync());
    EXPECT_EQ(Manager().NumLeaderboardEntries(), 3) << "two answers at once are one table";

    // Without a rival, somebody who came with the stage.
    Game::ReplayManager()->LoadReplays(2);
    // Only the opponent is replaced, so the answer still names stage 2. With nothing but a name to
    // go by, the manager takes the last ghost of that stage, along with its truck and its time.
    answers["sync"]["opponent"] = ValueMap{{"name", "Somebody"}};
    ASSERT_TRUE(Sync());
    const StageInfo::Ghost& hardest = Game::SetLibrary()->FindStageById(2)->m_ghosts.back();
    EXPECT_TRUE(Manager().IsVorlaGhost());
    EXPECT_EQ(Manager().m_opponentVehicle, hardest.m_truckType);
    EXPECT_NEAR(Manager().m_opponentTime, hardest.m_time, 0.02);
}

TEST_F(Tournament, OpensWithItsStages) {
    MultiplayerManager& manager = Manager();
    SetLibrary& stages = *Game::SetLibrary();
    Game::Player()->LoadTruck("Micro", false);
    // A stage is both unlocked and completed here.
    const auto finish = [&](int id) {
        stages.FindStageById(id)->SetIsUnlocked(true);
        stages.FindStageById(id)->DebugSetCompleted(true);
    };
    EXPECT_FALSE(manager.IsUnlocked());
    // Stages 2 to 5 are enough with the default setting; stage 1 is left unfinished to show that
    // it isn't needed.
    for (int id = 2; id <= 5; ++id) finish(id);
    EXPECT_TRUE(manager.IsUnlocked()) << "the first stage isn't asked for";
    // The largest 32-bit value asks for more stages than there are. It must come down to all the
    // stages that exist, and one more than it would overflow, so a loop or sum that reaches past
    // it goes wrong.
    manager.m_status.m_unlockedMultiplayerLevelIndex = std::numeric_limits<int32_t>::max();
    EXPECT_FALSE(manager.IsUnlocked());
    for (const Ref<StageInfo>& stage : stages.Stages()) finish(stage->m_id);
    EXPECT_TRUE(manager.IsUnlocked());
}

// One row of the price table: the hours left, the lowest price, the step to round up to, and the
// price expected.
struct Rest {
    const char* name;
    double hours;
    int minimum, step, price;
};
struct WakingATruck : Tournament, testing::WithParamInterface<Rest> {};

// The rows fit 1000 for each hour left, moved up to the next step above. Two hours make 2000 and
// cost 2500, since a price already on a step still moves on; one minute makes about 17 and costs
// 500. A step of 0 works like a step of 1, so 1000 becomes 1001. A minimum of 300 changes nothing
// for an hour, and a truck that is awake costs nothing.
TEST_P(WakingATruck, CostsByTheTimeLeft) {
    const Rest& rest = GetParam();
    Manager().m_minimumCooldownPremiumCost = rest.minimum;
    Manager().m_cooldownPremiumCostRoundUpValue = rest.step;
    // The price is asked for without letting the clock move, because a moment less than two hours
    // would fall short of 2000 and so land on a lower step.
    Manager().SetVehicleCooldown("Micro", 0, Game::ServerTime() + TimeSpan::FromHours(rest.hours));
    EXPECT_EQ(Manager().GetCooldownPremiumCost("Micro", 0), rest.price);
}

INSTANTIATE_TEST_SUITE_P(Tournament, WakingATruck,
                         testing::Values(Rest{"JustRaced", 2, 0, 500, 2500},  // a price on a step gains a whole one
                                         Rest{"HalfAwake", 1, 0, 500, 1500}, Rest{"AlmostAwake", 1 / 60.0, 0, 500, 500},
                                         Rest{"Awake", 0, 0, 500, 0}, Rest{"LongerThanUsual", 2.5, 0, 500, 3000},
                                         Rest{"NeverForLess", 1, 300, 500, 1500}, Rest{"WithoutSteps", 1, 0, 0, 1001}),
                         [](const auto& row) { return row.param.name; });

TEST_F(Tournament, TellsHowLongATruckRests) {
    // Part seconds round up, so 59.2 s shows as a full minute. 3903 s are 3600 + 300 + 3, an hour,
    // five minutes and three seconds. Zero and less are both ready.
    for (const auto& [seconds, text] :
         {std::pair(59.2, "01:00"), {3903.0, "01:05:03"}, {0.0, "READY"}, {-5.0, "READY"}}) {
        Manager().SetVehicleCooldown("Micro", 0, Game::ServerTime() + TimeSpan::FromSeconds(seconds));
        EXPECT_EQ(Manager().GetCooldownAsString("Micro", 0), text);
    }
}

TEST_F(Tournament, ForgetsWhichTrucksRested) {
    Open();
    answers["tournamentStatus"] = Running();
    SyncStatus();
    MultiplayerManager& manager = Manager();
    // With no cooldown at all the last time is the default date, not the present.
    EXPECT_EQ(manager.GetLastCooldownTime(), DateTime());
    const DateTime evening = Game::ServerTime() + TimeSpan::FromHours(5);
    // A cooldown is set either to a point in time or to a span from now, and each prestige level
    // of a truck has its own. The latest is neither the first by level nor the last one set.
    manager.SetVehicleCooldown("Micro", 1, evening);
    manager.SetVehicleCooldown("Micro", 0, TimeSpan::FromHours(1));
    manager.SetVehicleCooldown("Buggy", 0, TimeSpan::FromHours(-1));
    EXPECT_EQ(manager.GetLastCooldownTime(), evening);
    EXPECT_EQ(manager.GetCooldownTimeAsString("Micro", 1), FormatServerDate(evening));
    // Only Buggy's cooldown lies in the past, so it alone is dropped, and its text becomes empty.
    manager.RemoveAllExpiredCooldowns();
    EXPECT_EQ(manager.GetCooldownTimeAsString("Buggy", 0), "");
    EXPECT_TRUE(manager.HasCooldown("Micro", 0) && manager.HasCooldown("Micro", 1));
    // ClientOnly clears what hasn't run out yet as well, and it does so without putting a question
    // to the player.
    manager.RemoveAllCooldowns(MultiplayerManager::RemoveCooldownType::ClientOnly);
    EXPECT_FALSE(manager.HasAnyVehiclesInCooldown());
    EXPECT_TRUE(popups.empty() && !question);
}

TEST_F(Tournament, WakesATruckForFuelOnceThePlayerAgrees) {
    Open();
    answers["tournamentStatus"] = Running();
    SyncStatus();
    Game::Currency()->AddCurrency(Currency::k_stamina);
    Game::Currency()->SetBalance(Currency::k_stamina, 1);
    Manager().SetVehicleCooldown("Micro", 0, Game::ServerTime() + TimeSpan::FromHours(1));
    // Removing a cooldown for fuel first opens a popup, which the fixture catches. Nothing goes on
    // until its ConfirmAction is called, as the player would by agreeing.
    const auto wake = [&](MultiplayerManager::Done done) {
        Manager().RemoveVehicleCooldown("Micro", 0, MultiplayerManager::RemoveCooldownType::Stamina,
                                        [done](bool success, bool) { done(success); });
        ASSERT_TRUE(question);
        question->ConfirmAction();
    };
    // There is no answer for this request yet, so the service fails it, and the truck has to go on
    // resting.
    EXPECT_FALSE(Ask(wake)) << "the service has no time";
    EXPECT_TRUE(Manager().HasCooldown("Micro", 0));
    answers["removevehiclecooldown"] = {};
    // The record is emptied so that the last check sees exactly one request, made by the second
    // attempt.
    asked.clear();
    EXPECT_TRUE(Ask(wake));
    EXPECT_FALSE(Manager().HasCooldown("Micro", 0));
    EXPECT_THAT(asked, ElementsAre(std::string("removevehiclecooldown ") + R"({"seasonId":")" + k_season +
                                   R"(","vehicleName":"Micro","prestigeLevel":0,"removeType":1})"));
}

// The price of a retry comes from the answer to the start before it. The first attempt is free
// whatever that answer says, the paid retry then costs the 50 it announced, and the one earned by
// watching costs nothing again.
TEST_F(Tournament, RetriesCostWhatTheLastStartSaid) {
    Open();
    answers["tournamentStatus"] = Running();
    SyncStatus();
    answers["startrace"] = {{"raceToken", k_season}, {"nextRetryCost", 50}, {"watchToEarnRetryAvailable", true}};
    using Retry = MultiplayerManager::RetryType;
    // No start reports -1, so a callback that never sets the price can't pass for a free one.
    int cost = -1;
    const auto start = [&](Retry type) {
        return Ask([&](auto done) {
            Manager().UseRetry(type, [&cost, done](bool success, int price) {
                cost = price;
                done(success);
            });
        });
    };
    EXPECT_TRUE(start(Retry::FirstAttempt));
    EXPECT_EQ(cost, 0);
    EXPECT_TRUE(start(Retry::PremiumRetry));
    EXPECT_EQ(cost, 50);
    EXPECT_TRUE(start(Retry::WatchToEarnRetry));
    EXPECT_EQ(cost, 0);
    EXPECT_TRUE(asked.back().ends_with(R"("vehicleName":"Micro","retryType":1,"prestigeLevel":0})")) << asked.back();
    // A race token that isn't an id makes the start fail although the service answered.
    answers["startrace"]["raceToken"] = "none";
    EXPECT_FALSE(start(Retry::FirstAttempt));
}

// --- The clients themselves

struct Caller : Component {
    Routine Call(RestMPNetworkInterface& to, ValueMap& answer) { co_await to.endRace({}, answer); }
};
COMPONENT(Caller)

TEST_F(Tournament, ErrorsTakeThePlaceOfAnAnswer) {
    RestMPNetworkInterface service([](const auto&, const auto&, const auto& onFailure) { onFailure(500, "tired"); });
    ValueMap response;
    auto& caller = Object::Create("Caller").Add<Caller>();
    // Reading the log here takes away what the setup wrote, so that the last check finds only the
    // line of this failure.
    phone.Logged();
    caller.StartRoutine(caller.Call(service, response));
    for (int i = 0; i < 5; ++i) world.Frame(0.02);
    EXPECT_EQ(Value(response), Value(ValueMap{{"errorCode", 500}, {"errormessage", "tired"}}));
    EXPECT_THAT(phone.Logged(), ElementsAre("Error ending race on server 500: tired"));
}

// By these ids the service is paid once for what was asked twice, and gives back what the player has given up.
TEST_F(Tournament, NamesWhatIsAskedAgainAndWhatIsGivenUpUntilAnAnswerComes) {
    using Retry = MultiplayerManager::RetryType;
    // Holds the headers of the latest request, as each one overwrites them.
    HttpHeaders headers;
    bool isReached = false;
    std::function<void()> lateStatus;
    Manager().Open(std::make_unique<RestMPNetworkInterface>(
        [&](const RestMPNetworkInterface::Request& request, const auto& onSuccess, const auto& onFailure) {
            // Requests without a payload are status queries. Their answer is held back in
            // lateStatus until the test lets it go; the others fail with code 0 or succeed,
            // depending on isReached.
            headers = request.headers;
            if (!request.payload)
                lateStatus = [onSuccess, this] { onSuccess(Running()); };
            else
                isReached ? onSuccess({{"raceToken", k_season}}) : onFailure(0, "no answer");
        }));
    // The status is set directly, since the transport doesn't answer status queries by itself.
    Manager().SetStatusFromServer(ResponseHelper(Running()));
    const auto start = [&](Retry type) {
        Ask([&](auto done) { Manager().UseRetry(type, [done](bool success, int) { done(success); }); });
        return headers["X-Call"];
    };
    Manager().SyncStatus({});
    // This attempt gets no answer, so the service may or may not have seen it. Asking for the same
    // thing again must carry the same id, even after a status answer has come in between.
    const std::string paid = start(Retry::PremiumRetry);
    lateStatus();  // which was asked before, and so knows nothing of it
    world.Frame(0.02);
    EXPECT_EQ(start(Retry::PremiumRetry), paid);
    EXPECT_FALSE(headers.Has("X-Given-Up"));

    // Choosing another kind of retry gives up the paid one, so its id is named, followed by a
    // space.
    const std::string film = start(Retry::WatchToEarnRetry);
    EXPECT_EQ(headers["X-Given-Up"], paid + " ");
    isReached = true;
    // Once given up, an id isn't used again, so the paid retry gets a new one, while both old ids
    // are handed in. This request succeeds, after which the list is empty and the header is gone
    // from the next one.
    EXPECT_NE(start(Retry::PremiumRetry), paid) << "it may have been given back";
    EXPECT_EQ(headers["X-Given-Up"], paid + " " + film + " ");
    start(Retry::PremiumRetry);
    EXPECT_FALSE(headers.Has("X-Given-Up"));
}

TEST_F(Tournament, ForgetsARaceOnceTheServiceHasTakenItOrNeverWill) {
    // Stores a race waiting to be sent, syncs through the given transport and says whether the
    // race is still stored. Whether the sync itself succeeds doesn't matter here.
    const auto isKept = [&](RestMPNetworkInterface::Line line) {
        Manager().Open(std::make_unique<RestMPNetworkInterface>(std::move(line)));
        Manager().SetStatusFromServer(ResponseHelper(Running()));
        VorlaPlayerPrefs::SetString("TournamentRace", R"({"distance": 240})");
        Sync();
        return VorlaPlayerPrefs::HasKey("TournamentRace");
    };
    const auto failing = [](int code) {
        return [code](const auto&, const auto&, const auto& onFailure) { onFailure(code, ""); };
    };
    // An empty transport stands for nobody being logged in. Nothing can be sent, so nothing may be
    // thrown away.
    EXPECT_TRUE(isKept({})) << "nobody is logged in";
    // After these codes a later try may work, so the race stays. The codes in the next loop are
    // final, and keeping the race would mean sending it again in vain.
    for (const int later : {0, 401, 408, 429, 503}) EXPECT_TRUE(isKept(failing(later))) << later;
    for (const int never : {400, 409, 410}) EXPECT_FALSE(isKept(failing(never))) << never;
    EXPECT_FALSE(isKept([](const auto&, const auto& onSuccess, const auto&) { onSuccess({}); }));
}

TEST_F(Tournament, RunsWithoutAServiceOnMadeUpAnswers) {
    Manager().Open(std::make_unique<MockMPNetworkInterface>());
    Manager().m_status.SetData(ResponseHelper(Running()));
    ASSERT_TRUE(Sync());
    EXPECT_EQ(Manager().m_opponentName, "Test Data Opponent 1");
    EXPECT_TRUE(Manager().IsVorlaGhost());
    AnalyticsCollector::Payload report;
    // The call fills the report and returns it, so the opponent can be read from the same report
    // afterwards.
    EXPECT_EQ(AnalyticsCollector::AddPVPRaceStartedPayload(report)["League"], "Stone");
    EXPECT_EQ(report["Opponent"], Manager().m_opponentId);
    EXPECT_EQ(Manager().NumLeaderboardEntries(), 15);
    EXPECT_EQ(Manager().GetLeaderboardEntry(2)->m_score, 1666);
    EXPECT_EQ(Manager().GetLeaderboardEntry(2)->m_premiumCurrency, 3333);
    // The mock raises the price by 100 with each start: 100 after the first, 200 after the second.
    for (const int next : {100, 200}) {
        EXPECT_TRUE(Ask([&](auto done) {
            Manager().UseRetry(MultiplayerManager::RetryType::FirstAttempt,
                               [done](bool success, int) { done(success); });
        }));
        EXPECT_EQ(Manager().m_retryCost, next);
    }
}

}  // namespace
