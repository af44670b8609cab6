// Two phones of one player: the whole game on each in turn, with a cloud between them.
#include <gmock/gmock.h>
#include <sys/mman.h>

#include <chrono>

#include "engine/base/Clock.h"
#include "engine/base/Json.h"
#include "engine/device/Device.h"
#include "game/progression/adverts/AdsManager.h"
#include "game/progression/highway/HighwayManager.h"
#include "game/progression/purchases/IAPManager.h"
#include "game/shell/PhoneRun.h"
#include "game/shell/Player.h"
#include "phone/CloudStore.h"
#include "phone/Phone.h"
#include "platform/notifications/VorlaNotifications.h"
#include "platform/prefs/VorlaPlayerPrefs.h"

using testing::HasSubstr;
using testing::Not;
using testing::UnorderedElementsAre;

namespace {

// Each test is a row of sessions, and a session lasts as long as its Run object. The braces
// matter: one phone has to be closed before the next opens, since what it saves at the end is what
// the other is to find. A phone is a folder below `folder`, named as the Run is, and all phones
// share folder/cloud.
class TwoPhones : public testing::Test {
protected:
    TestPhone phone;
    // Kept from the start, because KilledTwoPhones points TheHost().dataFolder at one phone after
    // the other and still needs the place above both.
    std::string folder = TheHost().dataFolder;

    struct Run : PhoneRun {
        // A session begins in the menu, where news from the cloud are taken over. That is why an
        // otherwise empty block with a Run in it is enough to bring a phone up to date.
        Run(TwoPhones& test, const std::string& name, bool isOnline = true) : PhoneRun(test.folder, name, isOnline) {
            OpenMenu();
        }
        // Returns once the number of purchases has risen, or fails after 5 seconds. The count
        // before is needed because earlier purchases are in it already. A failed ASSERT leaves
        // this method alone, not the test that called it.
        void Buy(const char* product) {
            const int before = Game::IAPManager()->NumProductsPurchased();
            ASSERT_TRUE(Game::IAPManager()->StartPurchase(product));
            ASSERT_TRUE(Waits(5, [&] { return Game::IAPManager()->NumProductsPurchased() > before; }));
        }
        void SignOut() {
            // The frames that follow let the game notice the change before the test goes on.
            GetWorld().Service<Phone>().Get<CloudStore>().SetAccount(CloudAccount::None);
            Wait(0.2);
        }
        // Needs an open question and fails without one. What is kept takes effect over the next
        // frames, so metres and gems are read after the wait.
        void Answer(ConflictResolution choice) {
            ASSERT_TRUE(VorlaSaveManager::IsInConflict());
            VorlaSaveManager::ResolveConflict(choice);
            Wait(2);
        }
    };
    // On all phones: each account has a cloud of its own.
    void SignOutAndIn(const char* before, const char* now) {
        // Call it between sessions. The cloud in use is put aside under the name `before`, and
        // that of `now` is put in its place. An account that has none yet, such as ben after the
        // first ("anna", "ben"), starts without a cloud folder. The rename throws if there is no
        // cloud to put aside.
        std::filesystem::rename(folder + "/cloud", folder + "/" + before);
        if (std::filesystem::exists(folder + "/" + now)) std::filesystem::rename(folder + "/" + now, folder + "/cloud");
    }
    // That the game asks to quit is the sign that the deletion went through. The session is of no
    // more use then, so callers let it end.
    void DeleteAccount(Run& run) {
        ICloudProfileManager::Get()->DeleteCloudAndLocalData();
        EXPECT_TRUE(run.Waits(5, [&] { return run.GetWorld().IsQuitAsked(); }));
    }
    // 100 metres driven on one phone, and known to the other. How many gems the player then has.
    int BeginOnBoth() {
        // Clears the phones and the cloud, so that a loop can call it once per round.
        std::filesystem::remove_all(folder);
        int gems;
        {
            Run a(*this, "a");
            a.Play(100);
            gems = a.Gems();
        }
        { Run b(*this, "b"); }
        return gems;
    }
};

// The phones take turns here, so each is merely behind the cloud and not beside it: 100 metres on
// a, 50 more on b, and a finds 150. A metre driven is worth one gem, hence gems + 50.
TEST_F(TwoPhones, ProgressFollowsThePlayerWithoutAQuestion) {
    int gems;
    {
        Run a(*this, "a");
        a.Play(100);
        gems = a.Gems();
    }
    {
        Run b(*this, "b");
        EXPECT_EQ(b.Metres(), 100);
        EXPECT_EQ(b.Gems(), gems);
        b.Play(50);
    }
    {
        Run a(*this, "a");
        EXPECT_FALSE(VorlaSaveManager::IsInConflict());
        EXPECT_EQ(a.Metres(), 150);
        EXPECT_EQ(a.Gems(), gems + 50);
    }
    { Run b(*this, "b", false); }  // a look without a network changes nothing
    Run b(*this, "b");
    EXPECT_FALSE(VorlaSaveManager::IsInConflict());
    EXPECT_EQ(b.Metres(), 150);
}

// The phones know a reminder by a number, and each counts for itself.
TEST_F(TwoPhones, AReminderReplacesNoOther) {
    // Uses the name for the title as well; what counts in this test is how many reminders the
    // phone holds afterwards.
    const auto plan = [](const char* name) {
        VorlaNotifications::Get()->AddLocalNotification(name, name, "", TimeSpan::FromHours(4), "0000", nullptr, 1);
    };
    {
        const Run a(*this, "a");
        plan("gift");
    }
    // This phone starts with what a left in the cloud, but with no reminder planned on itself.
    // Both of its own have to stand side by side at the end: if road got the number of gift, one
    // entry would be left.
    Run b(*this, "b");
    plan("gift");
    plan("road");
    EXPECT_EQ(b.GetWorld().Service<Phone>().Load("Notifications").At("entries").Size(), 2u);
}

// Both phones know 100 metres. Without a network the first goes on to 110 and the second to 1100,
// and the first is back in the cloud sooner. The second then has to ask: the cloud's save gives
// 110 metres and gems + 10, its own 1100 metres and gems + 1000. Metres of one with gems of the
// other would be a failure.
TEST_F(TwoPhones, WhoPlayedOnBothWithoutANetworkChoosesMoneyAndProgressAtOnce) {
    for (const bool takesCloud : {true, false}) {
        // Each round has phones of its own, as just the cloud is cleared between them. With the
        // same names, saves of the first round would be carried into the second.
        const std::string first = takesCloud ? "a" : "c", second = takesCloud ? "b" : "d";
        std::filesystem::remove_all(folder + "/cloud");
        int gems;
        {
            Run run(*this, first);
            run.Play(100);
            gems = run.Gems();
        }
        { Run run(*this, second); }
        {
            Run run(*this, first, false);
            run.Play(10);
        }
        {
            Run run(*this, second, false);
            run.Play(1000);
            EXPECT_EQ(run.Gems(), gems + 1000);
        }
        { Run run(*this, first); }  // reaches the cloud before the other
        {
            Run run(*this, second);
            ASSERT_TRUE(run.Waits(3, [] { return VorlaSaveManager::IsInConflict(); }));
            // Until the question is answered, the phone goes on showing its own progress.
            EXPECT_EQ(run.Metres(), 1100);
            VorlaSaveManager::ResolveConflict(takesCloud ? ConflictResolution::TakeServer
                                                         : ConflictResolution::TakeLocal);
            // The condition is never true, so this just lets two seconds pass for the answer to
            // take effect.
            run.Waits(2, [] { return false; });
            EXPECT_EQ(run.Metres(), takesCloud ? 110 : 1100);
            EXPECT_EQ(run.Gems(), gems + (takesCloud ? 10 : 1000));
        }
        // The other phone follows the choice without a question of its own, even where its 110
        // metres give way to 1100.
        Run run(*this, first);
        EXPECT_FALSE(VorlaSaveManager::IsInConflict());
        EXPECT_EQ(run.Metres(), takesCloud ? 110 : 1100);
        EXPECT_EQ(run.Gems(), gems + (takesCloud ? 10 : 1000));
    }
}

// News that reach an open game are held until the menu. If nothing was won meanwhile, they are
// taken over silently and 100 metres become 150. If 10 metres were driven, the phone stays at 110
// and asks.
TEST_F(TwoPhones, WhatIsWonWhileNewsWaitForAMenuIsNotGivenUpWithoutAQuestion) {
    const std::string cloud = folder + "/cloud/cloud.json";
    {
        Run a(*this, "a");
        a.Play(100);
    }
    const std::string before = ReadFile(cloud).value();
    // Taken before b plays, so that both rounds have a phone that stands at 100 metres: c for the
    // one without a race, a for the other.
    std::filesystem::copy(folder + "/a", folder + "/c", std::filesystem::copy_options::recursive);
    {
        Run b(*this, "b");
        b.Play(50);
    }
    const std::string after = ReadFile(cloud).value();
    for (const int metres : {0, 10}) {
        // The phone must open on the old state and get the new one while it runs. If the later
        // file were there from the start, it would be taken over on opening and nothing would have
        // to wait.
        WriteFile(cloud, before);
        Run a(*this, metres > 0 ? "a" : "c");
        ASSERT_EQ(a.Metres(), 100);
        WriteFile(cloud, after);
        // Makes the game notice the file that was just exchanged behind its back.
        ICloudProfileManager::Get()->Look();
        a.Wait(1);
        if (metres > 0) a.Play(metres);
        a.OpenMenu();
        EXPECT_EQ(VorlaSaveManager::IsInConflict(), metres > 0);
        EXPECT_EQ(a.Metres(), metres > 0 ? 110 : 150);
    }
}

// Phone a buys 2000 gems and the end of adverts, then drives 10 metres. Phone b drives 1000
// without knowing of it. Whichever save is kept, the purchases are added to it.
TEST_F(TwoPhones, WhatWasPaidForWithRealMoneySurvivesEitherChoice) {
    for (const bool takesCloud : {true, false}) {
        const int gems = BeginOnBoth();
        {
            Run a(*this, "a");
            a.Buy("gems.pocket");
            a.Buy("noads");
            a.Play(10);
        }
        {
            Run b(*this, "b", false);
            b.Play(1000);
        }
        {
            Run b(*this, "b");
            b.Answer(takesCloud ? ConflictResolution::TakeServer : ConflictResolution::TakeLocal);
            EXPECT_EQ(b.Metres(), takesCloud ? 110 : 1100);
            // With the cloud's save this is gems + 10 + 2000, with the phone's own gems + 1000 +
            // 2000. The second case is the harder one, as b's own save has never heard of the
            // pack.
            EXPECT_EQ(b.Gems(), gems + (takesCloud ? 10 : 1000) + 2000);
            EXPECT_EQ(Game::IAPManager()->NumProductsPurchased(), 2);
            EXPECT_TRUE(Game::AdsManager()->IsAdZoneSuppressed(AdsManager::ZoneType::AfterRace));
        }
        // The phone that paid must not get its pack a second time when b's answer comes back to
        // it.
        Run a(*this, "a");  // where it was bought
        EXPECT_FALSE(VorlaSaveManager::IsInConflict());
        EXPECT_EQ(a.Gems(), gems + (takesCloud ? 10 : 1000) + 2000);
    }
}

// The second round has the same product on both phones. It was paid for twice and so counts twice:
// gems + 4000, where the first round ends at gems + 9000. Telling purchases apart by product alone
// would lose one of them.
TEST_F(TwoPhones, WhatBothHaveBoughtWithoutTheCloudIsThereOnceOnBoth) {
    for (const auto& [pack, size] : {std::pair("gems.bag", 7000), std::pair("gems.pocket", 2000)}) {
        const int gems = BeginOnBoth();
        for (const auto& [name, product] : {std::pair("a", pack), std::pair("b", "gems.pocket")}) {
            Run run(*this, name);
            // Signed out before paying, so that neither phone can learn of the other's purchase
            // through the cloud yet.
            run.SignOut();
            run.Buy(product);
        }
        const int due = gems + size + 2000;
        // b comes first and knows just its own pack. a then finds b's in the cloud and has both,
        // and b gets a's on its next visit. The last look at a shows that nothing is added again
        // once all is known.
        for (const auto& [name, expected] :
             {std::pair("b", gems + 2000), std::pair("a", due), std::pair("b", due), std::pair("a", due)}) {
            {
                Run run(*this, name);
                if (VorlaSaveManager::IsInConflict()) run.Answer(ConflictResolution::TakeLocal);
                EXPECT_EQ(run.Gems(), expected) << pack << " on " << name;
            }
            // Sets the phones apart again between visits, so that the next one may have to ask.
            // The metres are raised directly and not by a race, which leaves the gems as they are
            // and `expected` free of them.
            const Run run(*this, name, false);
            SaveManager::Current()->m_metresTravelled += 10;
        }
    }
}

// The bag is bought under the first account while b is offline. In the second account b meets it
// for the first time, in a cloud that a has filled. Keeping b's own save gives its 10 metres and
// the 7000 all the same.
TEST_F(TwoPhones, WhatWasPaidForFollowsItsPlayerToHisNextAccount) {
    const int gems = BeginOnBoth();
    // A Run without a name ends with its statement, so this session is over before the next one
    // starts.
    Run(*this, "a").Buy("gems.bag");
    Run(*this, "b", false).Play(10);
    SignOutAndIn("before", "now");
    { Run a(*this, "a"); }
    {
        Run b(*this, "b");
        b.Answer(ConflictResolution::TakeLocal);
        EXPECT_EQ(b.Gems(), gems + 10 + 7000);
    }
    // a already had the bag and takes over b's 10 gems; a sum with 14000 in it would mean that the
    // bag was counted twice.
    EXPECT_EQ(Run(*this, "a").Gems(), gems + 10 + 7000);
}

// Phone c holds Anna's progress while the account on it changes to Ben's and back. Unlike in the
// test before, the purchases of one must not be carried over to the other.
TEST_F(TwoPhones, AFriendWhoSignsInIsAskedAndGetsWhatIsHis) {
    int annas, bens;
    {
        Run a(*this, "a");
        a.Play(100);
        a.Buy("gems.bag");
        annas = a.Gems();
    }
    { Run(*this, "c"); }  // Anna's next phone, which has it all from her cloud
    SignOutAndIn("anna", "ben");
    {
        Run b(*this, "b");
        b.Play(10);
        b.Buy("gems.pocket");
        bens = b.Gems();
    }
    // Going back and forth twice shows that a change of account adds nothing: a purse that grew
    // with each would pass the first turn at most.
    for (int turn = 0; turn < 2; ++turn) {
        {
            Run c(*this, "c");
            // Before the answer c still shows Anna's gems although Ben is signed in. Purchases are
            // refused in this state, as it is open whose save will be kept.
            EXPECT_EQ(c.Gems(), annas);
            EXPECT_FALSE(Game::IAPManager()->StartPurchase("gems.pocket")) << "Ben would pay into Anna's purse";
            c.Answer(ConflictResolution::TakeServer);
            EXPECT_EQ(c.Gems(), bens);
        }
        SignOutAndIn("ben", "anna");
        {
            Run c(*this, "c");
            c.Answer(ConflictResolution::TakeServer);
            EXPECT_EQ(c.Gems(), annas);
        }
        SignOutAndIn("anna", "ben");
    }
    EXPECT_EQ(Run(*this, "b").Gems(), bens);
}

// Ben goes on with Anna's save under his own account and buys something there. Back in her
// account, the same phone must drop his pack. Where she has bought one on another phone, her purse
// grows by her 2000 alone, also if both chose the same product.
TEST_F(TwoPhones, WhatAFriendAddsToACopyOfHerProgressIsNotHers) {
    for (const auto& [bens, annas] : {std::pair("gems.bag", ""), {"gems.pocket", "gems.pocket"}}) {
        std::filesystem::remove_all(folder);
        int due;
        {
            Run a(*this, "a");
            a.Play(100);
            due = a.Gems();
        }
        SignOutAndIn("anna", "ben");
        Run(*this, "a").Buy(bens);  // he is new, and goes on with what is there
        SignOutAndIn("ben", "anna");
        if (*annas) {
            Run(*this, "b").Buy(annas);
            due += 2000;
        }
        Run a(*this, "a");
        if (VorlaSaveManager::IsInConflict()) a.Answer(ConflictResolution::TakeServer);
        EXPECT_EQ(a.Gems(), due) << "Ben has bought " << bens;
    }
}

// Each round lets the answer be given on the phone whose save will be given up: on b if the
// cloud's is kept, on a if b's own is. The progress comes from one save, 110 or 120 metres, and
// the parent's answer must survive from the other.
TEST_F(TwoPhones, AParentsAnswerHoldsWhicheverSaveIsKept) {
    for (const bool takesCloud : {true, false}) {
        std::filesystem::remove_all(folder);
        for (const char* name : {"a", "b"}) WriteFile(folder + "/" + name + "/engine.json", R"({"PlayerAgeGroup": 1})");
        {
            Run a(*this, "a");
            a.Play(100);
        }
        { Run b(*this, "b"); }
        // Plays without a network, so that neither phone hears of the other and the question is
        // sure to come up.
        const auto play = [&](const char* name, int metres, const auto& hear) {
            Run run(*this, name, false);
            run.Play(metres);
            hear();
        };
        // Leaves three marks, the id, the permission and the accepted terms, each of which is
        // checked by itself at the end.
        const auto hearYes = [] {
            Player::SetKwsUserId("7");
            Game::HighwayManager()->SetHasParentalPermission(true);
            Game::Get()->AcceptTermsOfService(false, false, "");
        };
        // One side has to be spelled out as std::function: two lambdas have different types, and
        // the conditional operator needs a common one.
        play("a", 10, takesCloud ? std::function<void()>([] {}) : hearYes);
        play("b", 20, takesCloud ? hearYes : std::function<void()>([] {}));
        { Run a(*this, "a"); }  // reaches the cloud before the other
        Run b(*this, "b");
        ASSERT_TRUE(VorlaSaveManager::IsInConflict());
        VorlaSaveManager::ResolveConflict(takesCloud ? ConflictResolution::TakeServer : ConflictResolution::TakeLocal);
        b.Wait(2);
        EXPECT_EQ(b.Metres(), takesCloud ? 110 : 120);
        EXPECT_EQ(Player::KwsUserId(), "7");
        EXPECT_TRUE(VorlaPlayerPrefs::GetBool("HasParentalPermission"));
        EXPECT_FALSE(Game::Get()->ShouldShowTermsOfServicePopup());
    }
}

// What both phones have told their player, in memory that outlives them.
struct Shown {
    // metres holds, for each phone, the distance last known to be on its disk. lost and mixed
    // count sessions that began with less than that, or with money that doesn't fit the progress.
    // Both have to stay at 0.
    int metres[2] = {}, lost = 0, mixed = 0, sessions = 0, questions = 0;
    double seconds = 0;  // that the last whole session took
};

// The parameter picks a share of the kills: 0 takes those from 0 to 49, 3 those from 150 to 199.
struct KilledTwoPhones : TwoPhones, testing::WithParamInterface<int> {};

TEST_P(KilledTwoPhones, LoseNothingThatWasShownAsSaved) {
    constexpr int k_kills = 50;
    // Shared pages, so that the numbers written by a process are still there after it was killed.
    // In ordinary memory a forked process would change its own copy.
    auto* shown =
        static_cast<Shown*>(mmap(nullptr, sizeof(Shown), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0));
    *shown = {};
    for (int i = GetParam() * k_kills; i < (GetParam() + 1) * k_kills; ++i) {
        // Three kills on a, then three on b, and so on: 0 to 2 are a's, 3 to 5 are b's. The change
        // makes the phones overtake each other in the cloud.
        const int which = i / 3 % 2;
        TheHost().dataFolder = folder + (which ? "/b" : "/a");
        TheHost().phoneFolder = TheHost().dataFolder + "/phone";
        // In the next session or the one behind it, however slow the machine is.
        const double moment = i * 137 % 20000 / 10000.0 * shown->seconds;
        KillDuring(static_cast<int>(moment * 1e6), [&] {
            const auto start = std::chrono::steady_clock::now();
            World world;
            const auto frames = [&](int count) {
                while (count-- > 0) world.Frame(0.02);
            };
            // The session is started by hand here and not by Run. The cloud comes first, then the
            // prefs that lean on it, then the save, and last the news that the game has started.
            auto& cloud = *ICloudProfileManager::Create();
            VorlaPlayerPrefs::SetCloudPrefsInstance(&cloud);
            cloud.Initialize();
            frames(10);
            VorlaSaveManager::Create<SaveManager>();
            VorlaSaveManager::LoadSave("save");
            EventRouter::Global().RouteEvent(BootCodes::BOOT_GameStarted);
            ++shown->sessions;
            // Less than was shown is a loss, but more is fine: the other phone may have added to
            // it, or the kill came after the save was written and before the number was noted.
            shown->lost += SaveManager::Current()->m_metresTravelled < shown->metres[which];
            // Each race sets Premium to the number of metres, so the two differ only if they come
            // from different saves.
            shown->mixed += SaveManager::Current()->m_metresTravelled != VorlaPlayerPrefs::GetInt("Premium");
            frames(3);
            cloud.Settle();
            if (VorlaSaveManager::IsInConflict()) {  // from here on it is the player's own choice
                ++shown->questions;
                // Either answer may give up metres of either phone, so what was shown before no
                // longer binds. It has to be cleared before the answer is given: a kill in between
                // would otherwise look like a loss.
                shown->metres[0] = shown->metres[1] = 0;
                // Odd sessions take the cloud's save and even ones the phone's, so both ways are
                // met by kills.
                VorlaSaveManager::ResolveConflict(shown->sessions % 2 ? ConflictResolution::TakeServer
                                                                      : ConflictResolution::TakeLocal);
                frames(3);
            }
            for (int race = 0; race < 5; ++race) {
                const int metres = ++SaveManager::Current()->m_metresTravelled;
                VorlaPlayerPrefs::SetInt("Premium", metres);
                VorlaSaveManager::SaveLocal();
                // The order is the point of the test: the distance counts as shown once it is on
                // the disk. Noted any earlier, a kill between the two would be reported as a loss
                // that the player never saw.
                FinishWriting();
                shown->metres[which] = metres;
                // From 0 to 4 frames between races, so that kills meet the upload at different
                // stages.
                frames(race);
            }
            world.Quit();
            // Reached by a session that ran to its end, and so a measure for the moments of the
            // kills that follow.
            shown->seconds = std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
        });
    }
    EXPECT_EQ(shown->lost, 0);
    EXPECT_EQ(shown->mixed, 0) << "one phone's money with the other's progress";
    // More sessions than kills means that at least one round got past its first session. Without
    // this, kills that all came too early would let the test pass without having tested anything.
    EXPECT_GT(shown->sessions, k_kills);
    std::printf("%d sessions, %d questions\n", shown->sessions, shown->questions);
    munmap(shown, sizeof(Shown));
}
INSTANTIATE_TEST_SUITE_P(AtAnyMoment, KilledTwoPhones, testing::Range(0, 4));  // side by side

// What another phone has left there, in words that this game may not understand.
TEST_F(TwoPhones, ACloudThatCantBeReadCostsNothing) {
    // changes replaces single entries of an otherwise good cloud file. isKept marks a save that
    // this game must leave there instead of writing its own over it.
    struct Case {
        const char* name;
        ValueMap changes;
        bool isKept = false;  // for a newer game
    };
    int gems;
    {
        Run a(*this, "a");
        a.Play(100);
        gems = a.Gems();
    }
    const std::string file = folder + "/cloud/cloud.json", newer = R"({"m_truckData":["Submarine"]})";
    int version = 1000;
    // The newer game's save stands last, as it stays in the cloud: a case behind it would no
    // longer start from a file that this game has written.
    for (const Case& c : std::vector<Case>{{"cut off", {{"dat", R"({"m_metresTravelled": 5)"}}},
                                           {"no record", {{"dat", "null"}}},
                                           {"wrong kinds", {{"dat", R"({"m_stageData":7})"}}},
                                           {"money that is none", {{"Premium", "lots"}}},
                                           {"money below nothing", {{"Premium", ValueMap{{"int", -5}}}}},
                                           {"a version from nowhere", {{"version", ValueMap{{"int", -7}}}}},
                                           {"a newer game's", {{"dat", newer}, {"game", "99.0"}}, true}}) {
        ValueMap cloud = *ParseJson(*ReadFile(file)).Map();
        // Each case comes with a higher version than the one before, 2000, 3000 and so on, so that
        // the phone has reason to look at it. The changes come after this, which lets a case bring
        // a version of its own.
        cloud["version"] = ValueMap{{"int", version += 1000}};
        for (const auto& [key, value] : c.changes) cloud[key] = value;
        WriteFile(file, ToJson(cloud));
        {
            Run a(*this, "a");
            EXPECT_FALSE(VorlaSaveManager::IsInConflict()) << c.name;
            EXPECT_EQ(a.Metres(), 100) << c.name;
            EXPECT_EQ(a.Gems(), gems) << c.name;
        }
        // The phone's good save has replaced what couldn't be read. The newer game's text is still
        // there, word for word.
        const std::string left = ParseJson(*ReadFile(file))["dat"].AsText();
        EXPECT_THAT(left, HasSubstr(c.isKept ? newer : "\"m_metresTravelled\":100")) << c.name;
    }
    // Now the file as a whole is bad, and not single entries in it.
    for (const char* text : {"", "[[[", "{\"version\":[]}", "{\"dat\":{\"int\":{}}}"}) {
        WriteFile(file, text);
        Run a(*this, "a");
        EXPECT_EQ(a.Metres(), 100) << text;
    }
}

TEST_F(TwoPhones, ADeletedAccountLeavesNothingButTheDevicesId) {
    {
        Run a(*this, "a");
        // An unusual number, so that a search through all files at the end can find any trace of
        // this player. The files written below carry it for the same reason.
        a.Play(987654);
        // The last three are left of a kill, or of damage.
        for (const char* file : {"a/ledger.dat", "a/RecordedInput/1.json", "a/phone/crash-report.txt",
                                 "a/user.dat.next.new", "a/engine.json.new", "cloud/cloud.json.damaged"})
            WriteFile(folder + "/" + file, "987654");
        WriteFile(folder + "/a/holiday.jpg", "");  // not ours

        // What can't be deleted in the cloud stays here, too.
        World& world = a.GetWorld();
        // True if the failure is reported within 20 seconds and the game hasn't asked to quit.
        // Both count: a game that quits would leave the player thinking that the account is gone.
        const auto isRefused = [&] {
            bool hasFailed = false;
            ICloudProfileManager::Get()->DeleteCloudAndLocalData([&] { hasFailed = true; });
            return a.Waits(20, [&] { return hasFailed; }) && !world.IsQuitAsked();
        };
        world.Service<Device>().SetReachability(Reachability::None);
        EXPECT_TRUE(isRefused());
        world.Service<Device>().SetReachability(Reachability::Wifi);
        world.Service<Phone>().SetNext("CloudStore.Synchronise", "silent");
        EXPECT_TRUE(isRefused()) << "a cloud that never answers";
        CloudStore& cloud = world.Service<Phone>().Get<CloudStore>();
        cloud.SetAccount(CloudAccount::None);
        EXPECT_TRUE(isRefused()) << "who is signed out would have it all back later";
        cloud.SetAccount(CloudAccount::Available);
        // Gives the game time to notice that the account is back, since the deletion below is
        // meant to succeed.
        a.Waits(2, [] { return false; });

        VorlaNotifications::Get()->AddLocalNotification("gift", "", "", TimeSpan::FromHours(4), "0000", nullptr, 1);
        const auto reminders = [&] { return world.Service<Phone>().Load("Notifications").At("entries").Size(); };
        EXPECT_EQ(reminders(), 1u);
        ICloudProfileManager::Get()->DeleteCloudAndLocalData();
        EXPECT_TRUE(a.Waits(5, [&] { return world.IsQuitAsked(); }));
        EXPECT_EQ(reminders(), 0u);
    }
    // The session is over by now. This does the rest of the deletion, which the checks below rely
    // on.
    DeletedAccount::Finish();
    std::vector<std::string> left;
    for (const auto& file : std::filesystem::directory_iterator(folder + "/a")) left.push_back(file.path().filename());
    // The phone's folder stays, but not what the crash report in it said: the search below goes
    // through that folder, too.
    EXPECT_THAT(left, UnorderedElementsAre("deviceid.dat", "phone", "holiday.jpg"));
    for (const char* place : {"/a", "/cloud"}) {
        for (const auto& file : std::filesystem::recursive_directory_iterator(folder + place)) {
            if (!file.is_regular_file()) continue;
            EXPECT_THAT(*ReadFile(file.path()), Not(HasSubstr("987654"))) << file.path();
        }
    }
    Run a(*this, "a");
    EXPECT_EQ(a.Metres(), 0);
    // Whoever starts after a deletion is a new player and gets the introduction again.
    EXPECT_LT(SaveManager::Current()->m_onboardingStep, OnBoardingStep::Complete);
}

// Four phones share an account that is deleted on a. They hear of it in different ways: b while it
// is open, c after another race without a network, and d after two deletions.
TEST_F(TwoPhones, ADeletedAccountIsDeletedOnAllPhonesAndWhoBeginsAnewIsLeftAlone) {
    const std::string cloud = folder + "/cloud/cloud.json";
    const auto deleteOn = [&](const char* name) {
        Run run(*this, name);
        DeleteAccount(run);
    };
    { Run(*this, "a").Play(100); }
    // Each takes over what is there and adds 10, so b stops at 110, c at 120 and d at 130, which
    // is also what the cloud holds.
    for (const char* name : {"b", "c", "d"}) Run(*this, name).Play(10);
    const std::string before = *ReadFile(cloud);
    deleteOn("a");
    const std::string deleted = *ReadFile(cloud);
    {
        // Turns the cloud back to before the deletion, so that b can open as if nothing had
        // happened and get the news while it runs.
        WriteFile(cloud, before);
        Run b(*this, "b");  // is open meanwhile
        EXPECT_EQ(b.Metres(), 130);
        WriteFile(cloud, deleted);
        b.Play(10);
        b.Wait(1);
        EXPECT_EQ(b.Metres(), 140) << "a race isn't cut short";
        // b's race must not be written over the mark of the deletion, or the other phones would
        // never hear of it.
        EXPECT_EQ(*ReadFile(cloud), deleted);
        b.OpenMenu();
        EXPECT_EQ(b.Metres(), 0);
        EXPECT_EQ(b.Restarts(), 1);
    }
    { Run(*this, "a").Play(7); }
    {
        Run(*this, "c", false).Play(10);  // hasn't heard of it yet
        // c has 130 metres of the deleted account and the cloud has 7 of the new one. No question
        // is asked, since the old progress isn't one of the choices.
        Run c(*this, "c");
        EXPECT_FALSE(VorlaSaveManager::IsInConflict());
        EXPECT_EQ(c.Metres(), 7);
    }
    deleteOn("c");
    // a had begun anew with 7 metres, which belong to the second deletion. d hasn't been opened
    // since its race.
    for (const char* name : {"a", "b", "d"}) EXPECT_EQ(Run(*this, name).Metres(), 0) << name;
}

// A purchase that waits for a parent outlives the account in which it was asked for. The progress
// is gone, yet the 7000 gems arrive, and nothing of the 10 metres is among them.
TEST_F(TwoPhones, WhatIsPaidForAfterTheAccountWasDeletedIsThere) {
    TestClock clock;
    {
        Run b(*this, "b");
        b.Play(10);
        Phone& store = b.GetWorld().Service<Phone>();
        // Both replies of the store are laid out before the purchase starts: it first says that a
        // parent must be asked, and the consent follows an hour later, which the clock skips
        // below.
        store.SetNext("Store.Buy", "fail AskParent");
        store.SetNext("Store.AskParent", "after 3600 succeed");
        ASSERT_TRUE(Game::IAPManager()->StartPurchase("gems.bag"));
        b.Wait(2);
    }
    {
        Run a(*this, "a");
        DeleteAccount(a);
    }
    clock.Advance(3600);
    Run b(*this, "b");
    b.Wait(2);
    EXPECT_EQ(b.Metres(), 0);
    EXPECT_EQ(b.Gems(), 7000);
}

// Ben deletes his account twice, the second time on a phone that held Anna's game. Her purchase is
// known to that phone alone, so it has to be kept there through his deletion until she signs in
// again.
TEST_F(TwoPhones, WhoDeletesHisAccountDeletesNobodyElses) {
    {
        Run b(*this, "b");
        b.Play(10);
        DeleteAccount(b);
    }
    SignOutAndIn("ben", "anna");
    int annas;
    {
        Run a(*this, "a");
        a.Play(100);
        // Counts the bag in advance: it is bought after she has signed out, and has to be there at
        // the very end.
        annas = a.Gems() + 7000;
        // Time for the 100 metres to reach her cloud before she signs out.
        a.Wait(1);
        a.SignOut();
        a.Buy("gems.bag");  // which her cloud never hears of
    }
    SignOutAndIn("anna", "ben");
    { Run(*this, "b").Play(10); }
    {
        Run a(*this, "a");
        EXPECT_EQ(a.Metres(), 100) << "Ben was somebody else when he deleted his account";
        // Takes Ben's save first, so that the deletion that follows is of his account and not of
        // her progress.
        a.Answer(ConflictResolution::TakeServer);
        DeleteAccount(a);
    }
    SignOutAndIn("ben", "anna");
    EXPECT_EQ(Run(*this, "a").Gems(), annas);
}

}  // namespace
