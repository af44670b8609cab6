// The parts of the shell one by one.
#include <gmock/gmock.h>

#include "engine/audio/Audio.h"
#include "engine/base/Clock.h"
#include "engine/base/Json.h"
#include "foundation/EventCodes.h"
#include "foundation/EventRouter.h"
#include "game/shell/AnalyticsCollector.h"
#include "game/shell/Game.h"
#include "game/shell/GameSettings.h"
#include "game/shell/Player.h"
#include "game/shell/Save.h"
#include "game/shell/Tuning.h"
#include "platform/TestPhone.h"
#include "platform/prefs/VorlaPlayerPrefs.h"

using testing::Contains;
using testing::HasSubstr;

namespace {

// Each test gets these three afresh. They are made in the order written and destroyed in reverse,
// so the world goes while the phone and the clock are still there.
struct Shell : testing::Test {
    TestPhone phone;
    TestClock clock;
    World world;
};

TEST_F(Shell, SaveHasItsBytes) {
    Save save;
    save._deviceId = "id";
    save.m_ironsourceABGroup = "ABgroup1";
    save.m_uiCohort = 7;
    // Asking for a stage or a truck that the save doesn't hold yet makes it, so the lookups here
    // put the entries 12 and Tank into the text below.
    auto stage = save.GetDataForStage(12);
    stage->m_isUnlocked = true;
    auto record = std::make_shared<StageVehicleRecord>();
    record->m_distance = 230;
    stage->m_records["Micro1"] = record;
    save.GetDataForTruck(VehicleType::Tank)->m_upgradeLevels[1] = 3;
    save.m_currencyBalances["Premium"] = 40;

    // The text is compared whole, so a field that is added, renamed, moved or given another
    // default fails here. Stage numbers become string keys, and a best vehicle that was never set
    // is the largest signed 32-bit number.
    EXPECT_EQ(
        ToJson(ToValue(save)),
        R"({"_version":0,"_force":false,"_resolved":false,"_deviceId":"id","_paid":"","m_stageData":{"12":{"m_records":{"Micro1":)"
        R"({"m_distance":230,"m_time":99999.0,"m_numRuns":0,"IsFinished":false}},"m_bestVehicle":2147483647,)"
        R"("m_bestVehiclePrestigeLevel":0,"m_isUnlocked":true,"m_hasShownUnlock":false,"m_lbRank":0,"m_totalRuns":0}},)"
        R"("m_truckData":{"Tank":{"m_isUnlocked":false,"m_unlockedPrestige":0,"m_selectedPrestige":0,)"
        R"("m_upgradeLevels":[0,3,0,0,0],"m_gtUpgradeLevels":[0,0,0,0,0],"m_sxUpgradeLevels":[0,0,0,0,0],)"
        R"("m_currentMascotID":null,"m_currentHubsID":null,"m_currentPaintJobID":null}},)"
        R"("m_currencyBalances":{"Premium":40},"m_seenMascotWarning":false,"m_hasSeenCustomisationFtue":false,)"
        R"("m_hasSeenHtwFtue":false,"m_hasFlippedLatestHtwCard":false,"m_rateAppProcessViewed":false,)"
        R"("m_racesWithoutUpgrading":0,"m_metresTravelled":0,"m_numProductsPurchased":0,"m_firstLevelCohort":0,)"
        R"("m_starterPackCohort":0,"m_offerProductId":null,"m_offerExpiry":"9999-12-31T23:59:59.9999999",)"
        R"("m_hasSeenGDPR":false,"m_gdprConsent":4,"m_onboardingStep":0,"m_coinsCollectedThisRun":0,"m_uiCohort":7,)"
        R"("m_ironsourceABGroup":"ABgroup1","m_multiplayerSave":{"m_unlockedAnalyticsSent":false,)"
        R"("m_unlockedPopupShown":false,"m_tutorialShown":false,"m_updateMultiplayerStatusTimer":null}})");

    // This compares one writing with the next, so a field that is never written would go unnoticed
    // here. The full text above is what catches that.
    const Save read = FromJson<Save>(ToJson(ToValue(save)));
    EXPECT_EQ(ToJson(ToValue(read)), ToJson(ToValue(save)));
}

// Two things rule out a conflict: equal versions, whichever device saved them, or a server copy
// exactly one version ahead from the same device. In the second case ConflictCheck also moves the
// local version up, from 5 to 6; in a conflict it leaves it at 5.
TEST_F(Shell, CopiesOfTheSaveConflict) {
    struct Case {
        uint32_t local, server;
        const char *localDevice, *serverDevice;
        bool isConflict;
        uint32_t localAfter;
    };
    // The last case wraps around: one more than 4294967295 is 0 in 32 unsigned bits, so a server
    // at 0 is one step ahead and not far behind.
    for (const Case& c :
         {Case{5, 5, "a", "b", false, 5}, Case{5, 6, "a", "a", false, 6}, Case{5, 6, "a", "b", true, 5},
          Case{5, 7, "a", "a", true, 5}, Case{5, 4, "a", "a", true, 5}, Case{4294967295u, 0, "a", "a", false, 0}}) {
        Save local, server;
        local._version = c.local;
        server._version = c.server;
        local._deviceId = c.localDevice;
        server._deviceId = c.serverDevice;
        EXPECT_EQ(Save::ConflictCheck(local, server), c.isConflict) << c.local << " and " << c.server;
        EXPECT_EQ(local._version, c.localAfter);
    }
}

TEST_F(Shell, ManagersGetTheirNumbersFromTheEconomy) {
    Object& object = Object::Create("Game");
    const Game& game = object.AddDisabled<Game>();
    // Turns the outcome into text, either the exception's message or the word "read", so that good
    // and bad economies can be checked alike.
    const auto read = [&](std::string_view economy) -> std::string {
        phone.Write("economy.json", economy);
        try {
            ReadTuning(object, phone.File("economy.json"));
        } catch (const std::exception& error) {
            return error.what();
        }
        return "read";
    };
    // The section remoteConfiguration passes although no such component was added to the object,
    // while the unknown Gaem below is refused.
    EXPECT_EQ(read(R"({ "remoteConfiguration": { "LockHighway": false },
                        "Game": { "respawnCosts": [1, 2], "overtakeFriendReward": 7 } })"),
              "read");
    EXPECT_EQ(game.m_respawnCosts, (std::vector<int32_t>{1, 2}));
    EXPECT_EQ(game.m_overtakeFriendReward, 7);

    // A misspelt field, a value of the wrong type and a misspelt component are refused with file
    // and line. Lines count from 1: in the first text the field comes after two line breaks, hence
    // 3.
    const char* k_refused[][2] = {
        {"{\n\"Game\": {\n\"respawnCost\": [5] } }", "economy.json:3: Game.respawnCost: no such field"},
        {"{\n\"Game\": {\n\"respawnCosts\": \"dear\" } }", "economy.json:3: Game.respawnCosts"},
        {"{\n\"Gaem\": { \"respawnCosts\": [5] } }", "economy.json:2: Gaem: there is no such component"}};
    for (const auto& [economy, problem] : k_refused) EXPECT_THAT(read(economy), HasSubstr(problem));
}

// Without the flag only the time of day leaves the name, SnowSunsetSky to SnowSky. With it the
// place becomes Tropical as well. MoonSky comes back unchanged either way.
TEST_F(Shell, PathsOfVariantsFallBack) {
    const char* k_cases[][3] = {{"TropicalNightWheelEffectMud", "TropicalWheelEffectMud", "TropicalWheelEffectMud"},
                                {"SnowSunsetSky", "SnowSky", "TropicalSky"},
                                {"CanyonSky", "CanyonSky", "TropicalSky"},
                                {"MoonSky", "MoonSky", "MoonSky"}};
    for (const auto& [path, base, byDefault] : k_cases) {
        EXPECT_EQ(Game::GetFallbackPath(path, false), base);
        EXPECT_EQ(Game::GetFallbackPath(path, true), byDefault);
    }
}

TEST_F(Shell, ServerClockRunsOnWhateverTheDeviceSays) {
    Game& game = Object::Create("Game").AddDisabled<Game>();
    EXPECT_EQ(Game::ServerTime(), clock.UtcNow()) << "the device's, before the server answered";
    game.ParseResponseForServerTime(ParseJson(R"({"serverTime": "2026-03-01T00:00:00.000Z"})"));
    // 605 frames of 0.1 seconds make 60.5 seconds, so midnight becomes 00:01:00.5. The tolerance
    // below takes up the rounding of so many small steps.
    for (int i = 0; i < 605; ++i) world.Frame(0.1);
    const DateTime expected = DateTime::From({.year = 2026, .month = 3, .minute = 1}) + TimeSpan::FromSeconds(0.5);
    EXPECT_NEAR((Game::ServerTime() - expected).TotalSeconds(), 0, 0.001);

    // No frame passes in this loop, so the expected time stays the same. A null, a text that is no
    // date, a missing field and an answer that isn't a map must all leave the running clock alone.
    for (const char* bad : {R"({"serverTime": null})", R"({"serverTime": "soon"})", R"({})", "[]"}) {
        game.ParseResponseForServerTime(ParseJson(bad));
        EXPECT_NEAR((Game::ServerTime() - expected).TotalSeconds(), 0, 0.001) << bad;
    }
}

// An id becomes a file name in the FacebookPics folder. Digits, letters, underscore and hyphen go
// through as they are, but ../save would name something outside that folder.
TEST_F(Shell, AccountIdsAreNoPaths) {
    EXPECT_EQ(Game::GetFacebookPicPath("12_a-B"), phone.File("FacebookPics/12_a-B.png"));
    EXPECT_EQ(Game::GetFacebookPicPath("../save"), "");
    EXPECT_EQ(Game::GetFacebookPicPath(""), "");
}

TEST_F(Shell, VolumesReachTheMixerOnceTheGameIsThere) {
    const AudioMixer& mixer = world.Service<Audio>().Mixer();
    // The curve is a straight line from -60 at volume 0 to 0 at volume 1, so a volume of 0.7 gives
    // -60 + 0.7 * 60 = -18.
    GameSettings& settings = Object::Create("Game").Add<GameSettings>(
        [](GameSettings& made) { made.m_musicVolumeCurve = made.m_sfxVolumeCurve = Curve::Straight(0, -60, 1, 0); });
    EXPECT_EQ(mixer.Parameter("MusicVolume"), -80);
    EventRouter::Global().RoutePersistentEvent(BootCodes::BOOT_GameInitialized);
    EXPECT_NEAR(mixer.Parameter("MusicVolume"), -18, 0.01) << "a first run plays at 0.7";
    EXPECT_TRUE(settings.EnableNotifications());

    // Volume 0 gives -80, below the -60 where the curve ends, so silence is a case of its own.
    settings.SetSfxVolume(0);
    EXPECT_EQ(mixer.Parameter("SfxVolume"), -80);
    // Muting changes the mixer but not the chosen volumes: the music comes back at -18, and the
    // effects keep their 0.
    settings.MuteAllSounds(true);
    EXPECT_EQ(mixer.Parameter("MusicVolume"), -80);
    settings.MuteAllSounds(false);
    EXPECT_NEAR(mixer.Parameter("MusicVolume"), -18, 0.01);
    EXPECT_EQ(settings.SfxVolume(), 0);
}

TEST_F(Shell, CountsSessionsDaysAndRaces) {
    // Stands for a new launch: the old collector is gone before the next is made, so the counts
    // have to outlive the object.
    const auto start = [this] {
        world.Frame(0.1);
        AnalyticsCollector::Destroy();
        return AnalyticsCollector::Create();
    };
    start();
    start()->RaceStarted();
    EXPECT_EQ(AnalyticsCollector::NumSessions(), 2);
    EXPECT_EQ(AnalyticsCollector::NumDaysActive(), 1);
    clock.Advance(20 * 3600);  // not a whole day, but over midnight
    AnalyticsCollector& collector = *start();
    EXPECT_EQ(AnalyticsCollector::NumDaysActive(), 2);
    collector.RaceStarted();
    collector.RaceStarted();
    // Three races were started in all, but the first was before midnight and no longer counts for
    // today.
    EXPECT_EQ(AnalyticsCollector::RunsToday(), 2);
    EXPECT_EQ(AnalyticsCollector::GetIntStat("DaysPlaying"), 2);
    EXPECT_EQ(collector.RunsThisSession(), 2);
}

TEST_F(Shell, LedgerKeepsTheNewestPurchaseOnTop) {
    AnalyticsCollector& collector = *AnalyticsCollector::Create();
    EXPECT_EQ(collector.SumLedgerPurchases().purchases, 0);
    constexpr double k_day = 86400;
    for (const float price : {9.99f, 2.5f, 4.99f}) {  // 40, 10 and 0 days ago
        collector.AddPurchaseToLedger(price);
        // The clock moves on after a purchase, so its age is the sum of the waits that follow: 30
        // + 10 days for the first.
        clock.Advance(price == 9.99f ? 30 * k_day : price == 2.5f ? 10 * k_day : 0);
    }
    // The times are in seconds: the lower two lines lie 2592000 apart, which is 30 days, and the
    // upper two 864000, which is 10.
    EXPECT_EQ(phone.Read("ledger.dat"), "334756800,4.99\n333892800,2.5\n331300800,9.99\n");
    const auto sums = collector.SumLedgerPurchases();
    // Only today's purchase is counted, while the 30-day sum also takes in the one from 10 days
    // ago: 4.99 + 2.5 = 7.49.
    EXPECT_EQ(sums.purchases, 1);
    EXPECT_FLOAT_EQ(sums.spend7, 4.99f);
    EXPECT_FLOAT_EQ(sums.spend30, 7.49f);

    // Both good lines bear the present time, so reading on past the bad one would give 2.
    phone.Write("ledger.dat", "334756800,1\nnonsense\n334756800,1\n");
    EXPECT_EQ(collector.SumLedgerPurchases().purchases, 1) << "a damaged line ends the reading";
}

TEST_F(Shell, CooldownSurvivesButNotTampering) {
    VorlaPlayerPrefs::Create();
    Player& player = Object::Create("Player").Add<Player>();
    EXPECT_FALSE(player.W2UpgradeCooldownTime());
    player.ResetCooldownTime();
    EXPECT_EQ(player.W2UpgradeCooldownTime(), clock.UtcNow() + TimeSpan::FromSeconds(30 * 60));

    VorlaPlayerPrefs::SetString("W2EUpgradeCooldownTime", "c29vbg==");  // "soon"
    phone.Logged();
    // The order of these checks matters, because reading has effects. The first read of the bad
    // entry logs the problem and gives a blank time; the next already finds a cooldown that ends
    // in the future.
    EXPECT_EQ(player.W2UpgradeCooldownTime(), DateTime()) << "none runs, this once";
    EXPECT_THAT(phone.Logged(), Contains(HasSubstr("'soon' is not a valid date time value")));
    EXPECT_GT(player.W2UpgradeCooldownTime(), clock.UtcNow());
    Player::StopCooldownNow();
    EXPECT_FALSE(player.W2UpgradeCooldownTime());
}

TEST_F(Shell, CountdownsStartAnew) {
    VorlaPlayerPrefs::Create();
    Player& player = Object::Create("Player").Add<Player>();
    EXPECT_EQ(player.NumRacesUntilNextUpsell(), 5);
    // Setting -1 begins a new countdown. For the upsell that is 30, though a new player starts
    // with 5; for the upgrade prompt it is 3.
    player.SetNumRacesUntilNextUpsell(-1);
    EXPECT_EQ(player.NumRacesUntilNextUpsell(), 30);
    player.SetNumRacesUntilUpgradePrompt(-1);
    EXPECT_EQ(player.NumRacesUntilUpgradePrompt(), 3);
    Player::SetFriendAlias("Ann", "Annie");
    EXPECT_EQ(Player::GetFriendAlias("Ann"), "Annie");
    Player::SetFriendAlias("Ann", "");
    EXPECT_EQ(Player::GetFriendAlias("Ann"), "Ann");
}

}  // namespace
