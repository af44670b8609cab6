// The whole game, from the first scene to the first screen, without a window.
#include <gmock/gmock.h>
#include <unistd.h>

#include "engine/base/Json.h"
#include "engine/base/TextForms.h"
#include "engine/input/Input.h"
#include "engine/scene/Template.h"
#include "foundation/DelayableScheduler.h"
#include "foundation/EventCodes.h"
#include "foundation/EventSubscriptions.h"
#include "game/progression/SetLibrary.h"
#include "game/progression/highway/HighwayManager.h"
#include "game/shell/AnalyticsCollector.h"
#include "game/shell/Game.h"
#include "game/shell/GameSettings.h"
#include "game/shell/Player.h"
#include "game/shell/Save.h"
#include "game/shell/UISplashScreen.h"
#include "game/track/Level.h"
#include "game/vehicle/Truck.h"
#include "game/vehicle/TruckLibrary.h"
#include "phone/Phone.h"
#include "platform/TestPhone.h"
#include "platform/analytics/VorlaAnalytics.h"
#include "platform/core/DeletedAccount.h"
#include "platform/localisation/Language.h"
#include "platform/prefs/EnginePrefs.h"
#include "platform/prefs/VorlaPlayerPrefs.h"
#include "ui/framework/ScreenNames.h"

using testing::Contains;
using testing::Each;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsSupersetOf;
using testing::Not;
using testing::StartsWith;

namespace {

// One run of the game. The data folder is the phone's and outlives it.
struct GameRun {
    // Built before the constructor's body runs, so the scene loads into it.
    World world;
    std::vector<std::string> heard;  // boot events and commands for screens, in order
    // They stand last and are destroyed first. Their handler writes to heard through this, so
    // nothing that the world sends during its own end may reach it, and a run must not be moved to
    // another address.
    RouterSubscription onBoot, onScreen;

    explicit GameRun(std::vector<std::string> arguments = {}) {
        // Replaces the whole list, so a run without switches doesn't inherit those of the run
        // before. It has to happen before the scene loads.
        TheHost().arguments = std::move(arguments);
        const auto hear = [this](const EnumValue& event, const Value& parameter) {
            if (event == VorlaUIEventCode::ScreenOpened) return;
            const Value& first = parameter.IsList() ? parameter[0] : parameter;
            const auto payload = PayloadAs<EventPayloadGoToScreen>(parameter);
            // Gives the event's name, then the screen of a payload or else the name of an
            // enumeration value, if there is one. So entries read "GoToScreen RaceScreen" or just
            // "BOOT_GameStarted".
            heard.push_back(event.type->TextOf(event.number) + (payload ? " " + EnumName(payload->m_target)
                                                                : first.Enumeration() ? " " + first.AsText()
                                                                                      : ""));
        };
        // Both subscriptions come before the scene is loaded, or the first boot events could pass
        // unheard.
        onBoot = RouterSubscription(EventRouter::Global(), hear, EnumTypeOf(BootCodes{}));
        onScreen = RouterSubscription(EventRouter::Global(), hear,
                                      {VorlaUIEventCode::GoToScreen, VorlaUIEventCode::OpenPopup});
        LoadSceneFile("Boot");
    }
    // Counts the game's time in steps of a thirtieth of a second, not real time: 20 seconds are
    // about 600 frames, however fast they run. The condition is asked before each frame, so one
    // that already holds costs none, and once more at the end, so the last frame counts too. It is
    // therefore asked again after it came true and must not change anything that matters.
    bool Wait(double seconds, const std::function<bool()>& isOver) {
        for (double time = 0; time < seconds && !isOver(); time += 1 / 30.0) world.Frame(1 / 30.0);
        return isOver();
    }
    bool Start() {
        // The event has to be the last one heard when a frame is over. Something published after
        // it in the same frame would hide it, and the wait would run to its end and fail.
        return Wait(20, [&] { return !heard.empty() && heard.back() == "BOOT_GameStarted"; });
    }
};

struct Boot : testing::Test {
    // Belongs to the fixture and not to the run, so several runs within one test find the same
    // files, while the next test gets a phone of its own.
    TestPhone phone;
};

TEST_F(Boot, FirstStartEndsInARace) {
    // The answer is held back longer than the 20 seconds that Start waits, so the game has to come
    // up without remote values and with the numbers of its own files.
    phone.Write("phone/outcomes.json", R"({"RemoteValues.Fetch": "after 30 succeed"})");
    GameRun run;
    ASSERT_TRUE(run.Start());
    // The list is exact: the race screen and the popup are both asked for before the game says
    // that it has started.
    EXPECT_THAT(run.heard, ElementsAre("BOOT_PlatformInitialized", "BOOT_GameInitialized", "GoToScreen RaceScreen",
                                       "OpenPopup TermsOfServicePopup", "BOOT_GameStarted"));
    const Save& save = *SaveManager::Current();
    EXPECT_EQ(save.m_onboardingStep, OnBoardingStep::Upgrade);
    EXPECT_TRUE(Game::TruckLibrary()->GetTruck("Micro")->IsUnlocked());
    EXPECT_EQ(save.CountNumTrucksUnlocked(), 1);
    ASSERT_TRUE(Game::Level());
    EXPECT_EQ(Game::Level()->StageInfo(), Game::LastLoadedStage());
    EXPECT_EQ(Game::Player()->LoadedTruck()->Name(), "Micro");
    EXPECT_EQ(Game::Player()->SelectedStage(), Game::SelectedStage());
    EXPECT_EQ(run.world.FrameRate(), 30);
    EXPECT_EQ(Game::CoinValues().size(), 3u) << "what economy.json says";

    // The template keeps the number as it is in the scene's file, so it can differ from the one
    // that stands after this run. Up to 10 either way is accepted.
    const int expected = FindTemplate<UISplashScreen>("SplashScreen")->m_data.AssumedBootTaskCount;
    EXPECT_NEAR(SplashScreenData::Current->AssumedBootTaskCount, expected, 10) << "the bar would jump or stand still";
    EXPECT_TRUE(run.Wait(1, [&] { return !run.world.Find<UISplashScreen>(); })) << "it fades away";
}

TEST_F(Boot, TermsThatWereAcceptedBeforeTheirNumberCameAreNotAskedForAgain) {
    // No remote values come in, so they can't mix with the versions set by hand below.
    phone.Write("phone/outcomes.json", R"({"RemoteValues.Fetch": "silent"})");
    GameRun run;
    ASSERT_TRUE(run.Start());
    Game& game = *Game::Get();
    game.AcceptTermsOfService(false, false, "");
    // The first number to come after the acceptance, here 5, is taken as the accepted one and no
    // popup is due. 6 is then a real change, and the player is asked again.
    game.UpdateTermsOfServiceVersion(5);
    EXPECT_FALSE(game.ShouldShowTermsOfServicePopup());
    game.UpdateTermsOfServiceVersion(6);
    EXPECT_TRUE(game.ShouldShowTermsOfServicePopup());
}

TEST_F(Boot, WhoseFilesCantBeReachedPlaysAndIsTold) {
    const std::string folder = TheHost().dataFolder;
    // The folder has to go first, because a link can't be made where something already stands. A
    // link to itself then fails to resolve for whoever opens a path through it.
    std::filesystem::remove_all(folder);
    std::filesystem::create_symlink(folder, folder);  // nobody can enter it, not even root
    GameRun run;
    // Other tests put the age into a file, which this folder can't hold. So it is set in memory,
    // after the scene has loaded but before Start runs the first frame.
    EnginePrefs::Get().SetInt("PlayerAgeGroup", 3);
    ASSERT_TRUE(run.Start());
    // The popup comes after the event that ends Start, so it gets up to a second more.
    EXPECT_TRUE(run.Wait(1, [&] { return run.heard.back() == "OpenPopup ConfirmPopup"; }));
    EXPECT_THAT(phone.Logged(), Not(Contains(HasSubstr("filesystem error"))));
}

TEST_F(Boot, KeyboardDrives) {
    GameRun run;
    ASSERT_TRUE(run.Start());
    run.world.Service<Input>().Press(Key::Right);
    EXPECT_TRUE(run.Wait(8, [] { return Game::Level()->m_playerPosition > 30; }));
    EXPECT_TRUE(Game::Level()->HasRaceStarted());
    // Nothing here reports the race as finished, and yet it counts: a run is counted from its
    // beginning.
    EXPECT_EQ(AnalyticsCollector::RunsToday(), 1);
}

TEST_F(Boot, ServicesHearOfARaceWhenItIsOverAndWriteNothingMeanwhile) {
    const auto countBytes = [&] {
        // Writes may still be pending, and without this they would land between two counts and
        // look like new ones. Only regular files add to the sum.
        FinishWriting();
        uintmax_t bytes = 0;
        for (const auto& file : std::filesystem::recursive_directory_iterator(phone.File("")))
            bytes += file.is_regular_file() ? file.file_size() : 0;
        return bytes;
    };
    GameRun run;
    ASSERT_TRUE(run.Start());
    run.world.Service<Input>().Press(Key::Right);
    ASSERT_TRUE(run.Wait(8, [] { return Game::Level()->HasRaceStarted(); }));
    // Gives what the beginning of the race sets off half a second to happen before the first
    // count.
    run.Wait(0.5, [] { return false; });
    run.world.Service<Phone>().Logged("AppAnalytics");  // all until now is written
    const uintmax_t before = countBytes();
    // This event must stay in memory: the number of bytes is the same five seconds later, and the
    // event shows up in the log only after the race is reported as finished.
    VorlaAnalytics::Log("Wheelie");
    run.Wait(5, [] { return false; });
    EXPECT_EQ(countBytes(), before);

    AnalyticsCollector::Get()->RaceFinished(CauseOfDeath::Restart);
    std::vector<std::string> events;
    for (const Value& line : run.world.Service<Phone>().Logged("AppAnalytics")) {
        if (!line["event"].IsNone()) events.push_back(line["event"].AsText());
    }
    // A superset, because the services hear of other events too, and their order doesn't matter
    // here.
    EXPECT_THAT(events, IsSupersetOf({"FlowAgeGateComplete", "Wheelie", "FlowLevelFinished", "RaceFinished"}));
}

// What the services on the phone have really been told.
TEST_F(Boot, ServicesKnowThePhoneOnlyOfWhoAllowsIt) {
    struct Case {
        const char* name;
        int age;
        const char* answer;  // to the consent platform
        // isKnown means that the advertising id may reach the services, and isChild that they are
        // told of a child. The two are separate: in "upTo15" the id is withheld though the player
        // isn't marked as a child, and a grown-up's refusal withholds it as well.
        bool isKnown, isChild;
    };
    for (const Case& c : {Case{"upTo12", 0, "succeed", false, true}, Case{"upTo15", 1, "succeed", false, false},
                          Case{"upTo17", 2, "succeed", true, false}, Case{"grownUp", 3, "succeed", true, false},
                          Case{"grownUpWhoRefuses", 3, "succeed none", false, false}}) {
        SCOPED_TRACE(c.name);
        // Clears the phone's folder between cases, so an id that was allowed in one can't be found
        // in the next. The files needed are written anew below, before the run begins.
        std::filesystem::remove_all(phone.File("phone"));
        const std::string id = "5e1f0a7c-93b2-4d68-a0c7-e41d00000000";
        phone.Write("phone/advertising-id", id);
        phone.Write("phone/outcomes.json", ToJson(ValueMap{{"ConsentPlatform.Ask", c.answer}}));
        phone.Write("engine.json", "{\"PlayerAgeGroup\": " + std::to_string(c.age) + "}");
        GameRun run;
        ASSERT_TRUE(run.Start());
        // Joins all lines of a service into one text, so the searches below find the id or the
        // flag in whichever line carries it.
        const auto told = [&](const char* service) {
            std::string all;
            for (const Value& line : run.world.Service<Phone>().Logged(service)) all += ToJson(line) + "\n";
            return all;
        };
        // The end of a race is when the services are handed what was kept back, as the test above
        // shows.
        AnalyticsCollector::Get()->RaceFinished(CauseOfDeath::Restart);
        for (int i = 0; i < 10000 && told("CampaignServer").empty(); ++i) {  // it has a thread of its own
            run.world.Frame(1 / 30.0);
            // Frames pass the game's time but not the real time that another thread needs. A
            // millisecond for each of up to 10000 rounds leaves it at least 10 seconds, and the
            // loop ends at its first line.
            usleep(1000);
        }
        // Compared in both directions: the id must be there where it is allowed and must be
        // missing where it isn't.
        for (const char* service : {"ProductAnalytics", "AppAnalytics", "CampaignServer"})
            EXPECT_EQ(told(service).find(id) != std::string::npos, c.isKnown) << service;
        for (const char* service : {"ProductAnalytics", "AppAnalytics", "InstallAttribution"})
            EXPECT_NE(told(service).find(c.isChild ? R"("child":true)" : R"("child":false)"), std::string::npos)
                << service;
        EXPECT_EQ(told("Support").find("fullPrivacy") != std::string::npos, c.isChild) << "he reads, but doesn't write";
    }
}

TEST_F(Boot, AParentsYesLastsAsLongAsTheChildIsAChild) {
    // Returns the permission that the run found when it started, and only then grants it for the
    // next one. The order matters, as reading after the grant would give true each time.
    const auto startAs = [&](int age) {
        phone.Write("engine.json", "{\"PlayerAgeGroup\": " + std::to_string(age) + "}");
        GameRun run;
        EXPECT_TRUE(run.Start());
        const bool isPermitted = Game::HighwayManager()->HasParentalPermission();
        Game::HighwayManager()->SetHasParentalPermission(true);
        // The pause saves the grant before the run is destroyed at the end of the lambda.
        run.world.Pause(true);
        return isPermitted;
    };
    // In turn: nobody has agreed yet, so false; the grant of the first run is kept for the same
    // age, so true; age group 3 is true as well. That run grants it again, but the change to group
    // 0 drops it, so false.
    EXPECT_FALSE(startAs(1));
    EXPECT_TRUE(startAs(1));
    EXPECT_TRUE(startAs(3)) << "who needs none";
    EXPECT_FALSE(startAs(0)) << "somebody else plays";
}

TEST_F(Boot, RemoteValuesCountWheneverTheyArrive) {
    // While the game still starts, and long after.
    for (const auto& [answer, value] : {std::pair("after 0 succeed", "0.5"), {"after 8 succeed", "0.25"}}) {
        phone.Write("phone/outcomes.json", std::string(R"({"RemoteValues.Fetch": ")") + answer + "\"}");
        // One name points at a member of the game object and the other is a plain value, so both
        // ways are tried. The multiplier differs between the rounds, so 0.5 left over from the
        // first can't pass for the 0.25 of the second.
        phone.Write("phone/remote-values.json",
                    std::string(R"({"Game.Game.m_overtakeFriendReward": 77, "UpgradeCostMultiplier": )") + value + "}");
        GameRun run;
        ASSERT_TRUE(run.Start());
        // Compared as text, in the form in which the value was written into the answer. The late
        // answer may come after Start has returned, hence the wait.
        EXPECT_TRUE(run.Wait(10, [&] { return FormatFloat(Game::UpgradeCostMultiplyer()) == value; })) << answer;
        EXPECT_EQ(Game::Get()->m_overtakeFriendReward, 77) << "a field of a living object";
    }
}

TEST_F(Boot, SecondStartFindsWhatTheFirstLeft) {
    {
        // The inner block destroys the first run completely before the second is built, so what
        // the second knows must come from the files.
        GameRun run;
        ASSERT_TRUE(run.Start());
        Game::Settings()->SetMusicVolume(0.25f);
        VorlaPlayerPrefs::SetString("PlayerName", "Zest");
        // Decides the first screen of the next run: a player who has finished the onboarding gets
        // the main screen, where a new one gets a race.
        SaveManager::Current()->m_onboardingStep = OnBoardingStep::Complete;
        SaveManager::Current()->m_metresTravelled = 1234;
        run.world.Pause(true);  // what a phone does before it ends an app
        run.world.Frame(0.1);
    }
    GameRun run;
    ASSERT_TRUE(run.Start());
    EXPECT_THAT(run.heard, Contains("GoToScreen MainScreen"));
    EXPECT_EQ(AnalyticsCollector::NumSessions(), 2);
    EXPECT_EQ(Game::Settings()->MusicVolume(), 0.25f);
    EXPECT_EQ(Player::Name(), "Zest");
    EXPECT_EQ(SaveManager::Current()->m_metresTravelled, 1234);
}

TEST_F(Boot, WhoEndedTheGameOnHisResultsFindsTheStageThatHeHasWon) {
    {
        GameRun run({"-skiptutorial"});
        ASSERT_TRUE(run.Start());
        StageInfo& first = *Game::SetLibrary()->Stages().front();
        const auto record = std::make_shared<StageInfo::VehicleRecord>();
        record->m_distance = 240;
        record->m_time = 1;
        const auto save = SaveManager::Current()->GetDataForStage(first.m_id);
        // Written straight into the save, as if a race had just ended, so the unlock that it earns
        // is still pending when the run ends.
        save->m_records["Micro"] = record;
        save->m_bestVehicle = VehicleType::Micro;
        // Without a pending unlock the second run would have no reason to open the level
        // selection, and its failure would point at the wrong place.
        ASSERT_TRUE(Game::SetLibrary()->GetPendingStageUnlock());
        run.world.Pause(true);
        run.world.Frame(0.1);
    }
    // Has no switches, since the skipped tutorial is already in the save.
    GameRun run;
    ASSERT_TRUE(run.Start());
    EXPECT_THAT(run.heard, Contains("GoToScreen LevelSelect"));
}

TEST_F(Boot, SwitchesOfTheCommandLine) {
    // "-language" takes the argument after it as its value; the other two stand alone.
    GameRun run({"-skiptutorial", "-unlockAll", "-language", "DE"});
    ASSERT_TRUE(run.Start());
    EXPECT_EQ(SaveManager::Current()->m_onboardingStep, OnBoardingStep::Complete);
    EXPECT_EQ(SaveManager::Current()->CountNumTrucksUnlocked(), 10);
    EXPECT_GT(SaveManager::Current()->CountNumLevelsUnlocked(), 30);
    EXPECT_EQ(Language::CurrentLanguage(), LanguageCode::DE);
}

TEST_F(Boot, ResetForgetsEverything) {
    {
        GameRun run({"-skiptutorial"});
        ASSERT_TRUE(run.Start());
        VorlaPlayerPrefs::SetString("PlayerName", "Zest");
        SaveManager::Current()->m_metresTravelled = 987654;
        Game::HighwayManager()->GetState();
        // Gives the reset something of the highway to forget: below, the time to the next one must
        // be zero or less.
        Game::HighwayManager()->Abandon();
        run.world.Pause(true);
    }
    DeletedAccount::Mark();  // as main does
    DeletedAccount::Finish();
    phone.Write("engine.json", R"({"PlayerAgeGroup": 3})");  // it is asked again
    // The second round has no "-reset" and must still find nothing of the old data. So forgetting
    // has to reach the files and not only the memory of one run.
    for (const char* argument : {"-reset", "-none"}) {       // and at the next start
        GameRun run({argument});
        ASSERT_TRUE(run.Start());
        EXPECT_THAT(run.heard, Contains("GoToScreen RaceScreen"));
        EXPECT_EQ(SaveManager::Current()->m_onboardingStep, OnBoardingStep::Upgrade);
        EXPECT_EQ(SaveManager::Current()->m_metresTravelled, 0);
        EXPECT_FALSE(VorlaPlayerPrefs::HasKey("PlayerName"));
        // The age comes from the file written above, and the reset of the first round must leave
        // it alone.
        EXPECT_FALSE(Player::IsChild());
        EXPECT_FALSE(Game::HighwayManager()->IsUnderAge());
        EXPECT_LE(Game::HighwayManager()->TimeToNextH2W(), TimeSpan());
        run.world.Pause(true);
    }
}

TEST_F(Boot, MarkerTellsWhetherARunEndedInTheForeground) {
    // Reads the file anew at each call, so it sees what a killed process would leave behind at
    // that moment.
    const auto marker = [&] { return phone.Read("039JSKBYBEE"); };
    {
        GameRun run;
        ASSERT_TRUE(run.Start());
        EXPECT_EQ(marker(), R"({"AbnormalEndLastSession":true})");
        run.world.Pause(true);
        EXPECT_EQ(marker(), R"({"AbnormalEndLastSession":false})");
        run.world.Pause(false);
        EXPECT_EQ(marker(), R"({"AbnormalEndLastSession":true})");
    }
    // Leaving the block ends the run in an orderly way, and that writes false although the game
    // was in the foreground. Only a run that is cut off there leaves true.
    EXPECT_EQ(marker(), R"({"AbnormalEndLastSession":false})");
}

TEST_F(Boot, WithoutItsStageThePlayerGetsAnotherOrTheMenu) {
    // With stage 1 damaged the player gets another stage and a race. With stage 0 damaged none is
    // loaded and the menu opens.
    for (const size_t broken : {1u, 0u}) {
        GameRun run;
        const auto damage = [&] {
            StageInfo* stage = Game::SetLibrary()->Stages()[broken].Get();
            stage->m_levelName = "NoSuchStage";
            Game::SetLastLoadedStage(stage);
        };
        // At this event the library is filled but no race has been asked for, so the damage lands
        // just between the two. The subscription has to be kept in a variable until the start is
        // over.
        const auto onReady =
            Subscribe(EventRouter::Global(), damage, std::vector{EnumValue(BootCodes::BOOT_GameInitialized)});
        ASSERT_TRUE(run.Start());
        const bool hasStage = broken == 1;
        EXPECT_EQ(Game::Level() != nullptr, hasStage);
        EXPECT_THAT(run.heard, Contains(hasStage ? "GoToScreen RaceScreen" : "GoToScreen MainScreen"));
        EXPECT_THAT(run.heard, Not(Contains(hasStage ? "GoToScreen MainScreen" : "GoToScreen RaceScreen")));
    }
}

TEST_F(Boot, WithoutTrucksOrStagesTheGameEndsAndTellsWhatIsWrong) {
    const std::string usualAssets = AssetFolder(), assets = phone.File("assets");
    // Makes real folders full of symbolic links, so single files can be replaced while the usual
    // assets stay untouched.
    ASSERT_EQ(std::system(("cp -rs '" + usualAssets + "' '" + assets + "'").c_str()), 0);
    SetAssetFolder(assets);
    // Each text holds its mistake on the second line, so the expected "2:" shows that lines are
    // counted. The path in the message counts from 0: trucks[1] is the second truck.
    for (const auto& [name, text, error] :
         {std::tuple("trucks.json", "{\"trucks\": [{\"name\": \"Micro\"},\n{\"base\": {\"forwardSped\": 1}}]}",
                     "trucks.json:2: trucks[1].base.forwardSped: no such field"),
          {"trucks.json", "{\"trucks\": [\n{\"name\": \"Micro\", \"type\": \"Mikro\"}]}",
           "trucks.json:2: trucks[0].type: \"Mikro\" is no VehicleType"},
          {"trucks.json", "{\"trucks\": [\n{\"name\": \"Mikro\"}]}", "trucks.json:2: trucks[0].name: there is no"},
          {"stages.json", "{\"sets\":\nabc}", "stages.json:2: "}}) {
        // The usual text is read through the link before the next line replaces it.
        const std::string file = assets + "/data/" + name, usual = ReadFile(file).value();
        WriteFile(file, text);  // takes the place of the link
        GameRun run;
        EXPECT_TRUE(run.Wait(20, [&] { return run.world.IsQuitAsked(); })) << error;
        EXPECT_TRUE(run.world.HasFailed());
        EXPECT_THAT(phone.Logged(), Contains(HasSubstr(error)));
        // Put back so that the next case has one damaged file and its message can't come from this
        // one.
        WriteFile(file, usual);
    }
    // The folder is set for the whole process, and later tests need the usual one.
    SetAssetFolder(usualAssets);
}

TEST_F(Boot, StagesLoadOnDemand) {
    GameRun run;
    ASSERT_TRUE(run.Start());
    std::vector<bool> loaded;
    Game::OnLevelLoaded().Add([&](bool isNew) { loaded.push_back(isNew); });
    Game& game = *Game::Get();
    StageInfo* first = Game::SelectedStage();
    StageInfo* second = Game::SetLibrary()->Stages()[1].Get();
    // Remembers how many loads were reported before and waits for one more, so an earlier report
    // can't end the wait. The scheduler must be empty too, or delayed work of this stage could run
    // into the next step.
    const auto load = [&](StageInfo* stage) {
        const size_t before = loaded.size();
        game.LoadStage(stage, true, false);
        return run.Wait(10, [&] { return loaded.size() > before && DelayableScheduler::Global().TaskCount() == 0; });
    };

    ASSERT_TRUE(load(first));
    ASSERT_TRUE(load(second));
    // The selected stage was already there, so loading it again is reported with false; the second
    // one is new and gives true.
    EXPECT_THAT(loaded, ElementsAre(false, true));
    EXPECT_EQ(Game::Level()->StageInfo(), second);
    EXPECT_EQ(Game::LastLoadedStage(), second);
    EXPECT_EQ(run.world.FindAll<Level>().size(), 1u) << "the old stage is gone";

    ASSERT_TRUE(load(Game::SetLibrary()->FindStageByName("Canyon08")));
    std::vector<std::string> ground;
    run.world.Service<ResourceStore>().EachLoaded([&](std::type_index, const std::string& name, const auto&) {
        if (name.find("Tile") != name.npos) ground.push_back(name);
    });
    EXPECT_THAT(ground, Each(StartsWith("Canyon"))) << "and its pictures with it";
    // The check above also passes for an empty list, so this one shows that tiles were found at
    // all.
    EXPECT_FALSE(ground.empty());

    second->m_levelName = "NoSuchStage";
    // What was heard before is dropped, so the exact list below holds only what the failed load
    // causes.
    run.heard.clear();
    game.LoadStage(second, true, true);
    EXPECT_TRUE(run.Wait(10, [&] { return !run.heard.empty(); }));
    EXPECT_THAT(run.heard, ElementsAre("GoToScreen MainScreen"));
    ASSERT_TRUE(Game::Level());
    // After the failure the level, and with it the selected stage, is the last one that loaded,
    // not the broken one.
    EXPECT_EQ(Game::Level()->StageInfo()->m_name, "Canyon08") << "the stage before";
    EXPECT_EQ(Game::Player()->SelectedStage(), Game::Level()->StageInfo());
    ASSERT_TRUE(load(first)) << "and the game goes on";
    EXPECT_EQ(Game::Level()->StageInfo(), first);
}

}  // namespace
