// Presses everything on the developers' panel, over a running game.
#include <gmock/gmock.h>

#include <algorithm>
#include <csignal>
#include <set>

#include "engine/base/Clock.h"
#include "engine/scene/Template.h"
#include "engine/scene/World.h"
#include "foundation/EventCodes.h"
#include "foundation/EventSubscriptions.h"
#include "game/multiplayer/MultiplayerManager.h"
#include "game/progression/SetLibrary.h"
#include "game/progression/StageInfo.h"
#include "game/progression/adverts/AdsManager.h"
#include "game/progression/gifts/GiftManager.h"
#include "game/progression/looks/CustomisationData.h"
#include "game/progression/looks/CustomisationManager.h"
#include "game/progression/money/Currency.h"
#include "game/progression/offers/PlayerOffers.h"
#include "game/progression/purchases/IAPManager.h"
#include "game/shell/AnalyticsCollector.h"
#include "game/shell/Game.h"
#include "game/shell/Player.h"
#include "game/shell/PlayerLevel.h"
#include "game/shell/Save.h"
#include "game/track/Level.h"
#include "game/track/stunts/StuntTracker.h"
#include "game/vehicle/Truck.h"
#include "game/vehicle/TruckLibrary.h"
#include "platform/TestPhone.h"
#include "platform/ads/VorlaBillboards.h"
#include "platform/core/DeletedAccount.h"
#include "platform/debug/DebugPanel.h"
#include "platform/debug/Diagnostics.h"
#include "platform/localisation/Language.h"
#include "platform/notifications/VorlaNotifications.h"
#include "platform/prefs/EnginePrefs.h"
#include "platform/prefs/VorlaPlayerPrefs.h"
#include "tools/automation/VorlaAppium.h"
#include "tools/debug/DebugTools.h"
#include "tools/tournaments/TournamentService.h"
#include "ui/framework/VorlaScreenManager.h"

using testing::IsEmpty;

namespace {

// Boots the real game with the panel open and presses controls by their text. The errors logged on
// the way are gathered in a list that the tests look at and empty.
struct DebugSections : testing::Test {
    TestPhone phone;
    TestClock clock;  // the machine's would run ahead of slow frames, and what is unlocked "now" stay locked
    World world;
    DebugGui& gui = world.Service<DebugGui>();
    std::vector<std::string> errors;
    // Declared after the list it fills and after the world, so it is gone before both: what the
    // world logs while it is taken down is not gathered.
    LogListener listener{[this](const LogLine& line) {
        if (line.kind == LogKind::Error || line.kind == LogKind::Exception) errors.push_back(line.text);
    }};

    void Start() {
        OpenDebugPanel();
        bool hasStarted = false;
        // Subscribed before the scene is loaded, so that the event counts even if it is raised
        // during loading. The handler writes to a local variable and must not outlive this method.
        const auto start = Subscribe(
            EventRouter::Global(), [&] { hasStarted = true; }, std::vector<EnumValue>{BootCodes::BOOT_GameStarted});
        LoadSceneFile("Boot");
        // At most 20 seconds of game time: 600 frames of a thirtieth.
        for (int i = 0; i < 600 && !hasStarted; ++i) world.Frame(1 / 30.0);
        ASSERT_TRUE(hasStarted);
        Press("Open Debug");
        errors.clear();  // there was no save yet
    }
    // Presses the control with this text. A missing one fails the test but does not stop it. The
    // three frames afterwards give the press time to take effect and the panel time to list its
    // new controls.
    void Press(const std::string& control) {
        EXPECT_TRUE(gui.Press(control)) << "There is no '" << control << "'";
        for (int i = 0; i < 3; ++i) world.Frame(1 / 30.0);
    }
    std::set<std::string> Controls() const { return {gui.Controls().begin(), gui.Controls().end()}; }
};

// Boots without OpenDebugPanel, unlike the fixture. ServiceIfMade is used at the end because
// Service would itself make the DebugGui that must not be there.
TEST(DebugPanel, CostsNothingUnlessItIsAskedFor) {
    TestPhone phone;
    World world;
    LoadSceneFile("Boot");
    for (int i = 0; i < 300 && !Game::Level(); ++i) world.Frame(1 / 30.0);
    ASSERT_TRUE(Game::Level());
    EXPECT_FALSE(DebugPanel::Exists());
    EXPECT_FALSE(Diagnostics::Get()->Counter()->IsShowing()) << "it only counts, for the report of a race";
    EXPECT_FALSE(world.ServiceIfMade<DebugGui>());
}

// What they are for, or what this game says where it has no server.
bool IsExpected(const std::string& error) {
    // An error is excused as soon as it contains one of these pieces, wherever it stands in the
    // text. Keep them long enough not to excuse others.
    constexpr const char* k_expected[] = {"from Debug Panel",
                                          "The reference is none",
                                          "Test Exception",
                                          "in SERVERLESS mode",
                                          "not logged in",
                                          "Playback does not exist",
                                          "so no analytics event was logged"};
    return std::ranges::any_of(k_expected, [&](const char* text) { return error.find(text) != error.npos; });
}

// What ends the game has tests of its own.
bool EndsTheGame(const std::string& control) {
    // Compared as whole texts, not as pieces. EachSection counts these controls as tried without
    // pressing them.
    constexpr const char* k_ends[] = {"Force Crash - Access Violation", "Access Violation",
                                      "Clear Cloud Profile & Local Save"};
    return std::ranges::count(k_ends, control) > 0;
}

// Serves twice: each title is a run of EachSection, and AreListedInOrder compares the whole list
// with the panel. A new section has to be entered here at the place where the panel shows it.
constexpr const char* k_sections[] = {  // in the order in which they are listed
    "A/B Testing",
    "Age Gate",
    "Analytics",
    "Anzu",
    "Appium",
    "Currency",
    "Customisation",
    "Daily Quests",
    "Diagnostics",
    "Dizedov or Uzuzar",
    "FB Test User",
    "Game",
    "Gifts",
    "IAP",
    "Language",
    "Level",
    "Memory Info",
    "Multiplayer",
    "Network Manager",
    "PlayerLevel",
    "PlayerOffers",
    "Save Game",
    "Social Manager",
    "Stages",
    "Stunts",
    "Trucks",
    "VorlaUI",
    "ConsentManager",
    "Ads",
    "Serverless"};

// These have nothing to press even when open. The others must show at least one control, or
// BearsEveryPress would pass without having pressed anything.
constexpr std::string_view k_plainSections[] = {"Gifts", "Network Manager", "Social Manager", "VorlaUI"};

class EachSection : public DebugSections, public testing::WithParamInterface<const char*> {
protected:
    // What can be pressed between its title and the next one: nothing while it is closed.
    std::vector<std::string> Controls() {
        // The gui gives one flat list of texts, titles and controls mixed, so the section's part
        // has to be cut out of it. The panel's own list tells which title comes next: for "Gifts"
        // it is "IAP", and what lies between the two belongs to "Gifts". The last section ends at
        // "Close Debug".
        const auto& sections = DebugPanel::Get()->Sections();
        const auto section = std::ranges::find(sections, GetParam(), &DebugPanel::DebugSection::sName);
        const auto& all = gui.Controls();
        const auto title = std::ranges::find(all, GetParam());
        if (section == sections.end() || title == all.end()) return {};
        const std::string end = section + 1 == sections.end() ? "Close Debug" : (section + 1)->sName;
        // A copy, since a press may change the gui's list while the caller still works with this
        // one.
        return {title + 1, std::find(title + 1, all.end(), end)};
    }
    // Presses one control, then brings the panel back to where the next press can follow. The name
    // is noted first, so that a control which is left out counts as done too and the search for
    // new names comes to an end.
    void Try(const std::string& control) {
        m_tried.insert(control);
        if (EndsTheGame(control)) return;
        Press(control);
        if (!DebugPanel::IsOpen()) Press("Open Debug");
        // Presses the title until the section shows controls again, for 100 rounds of three
        // frames, or 10 seconds, at most. It calls the gui directly because the title may be
        // missing for a while, which Press would report as a failure.
        for (int i = 0; i < 100 && Controls().empty(); ++i) {  // another stage has a new section
            gui.Press(GetParam());
            for (int frame = 0; frame < 3; ++frame) world.Frame(1 / 30.0);
        }
        CheckErrors(control);
    }
    // Drops the expected errors, reports the rest under the name of the control, and empties the
    // list so that the next control is not blamed for them.
    void CheckErrors(const std::string& control) {
        std::erase_if(errors, IsExpected);
        EXPECT_THAT(errors, IsEmpty()) << control;
        errors.clear();
    }

    std::set<std::string> m_tried;
};

TEST_P(EachSection, BearsEveryPress) {
    OpenTournaments(world);
    Start();
    if (GetParam() == std::string("Save Game")) return;  // has a test of its own
    Press(GetParam());
    // Both sides are true for a plain section and false for another one, so this also fails when a
    // plain section gains its first control.
    EXPECT_EQ(Controls().empty(), std::ranges::count(k_plainSections, GetParam()) > 0);
    // From above to below, for names change: the second "Unlock" is the first one when that has become a "Lock".
    for (size_t i = 0; i < Controls().size();) {
        // If the list is shorter after the press, the index stays. With three controls, when
        // pressing the first removes it, two are left and index 0 is now the former second one.
        const size_t count = Controls().size();
        Try(Controls()[i]);
        if (Controls().size() >= count) ++i;  // else another one has taken its place
    }
    // Picks up names that appeared at places already passed, such as the "Lock" that an "Unlock"
    // has turned into. It goes by name and each round notes one more, so it ends when every name
    // on show has been tried.
    const auto isNew = [this](const std::string& control) { return !m_tried.contains(control); };
    for (auto all = Controls(); std::ranges::any_of(all, isNew); all = Controls())
        Try(*std::ranges::find_if(all, isNew));
    for (int i = 0; i < 100; ++i) world.Frame(1 / 30.0);
    CheckErrors("a late answer");
}
// GoogleTest wants plain letters and digits in a test's name, so "A/B Testing" becomes
// "ABTesting". Two titles must not become the same name this way.
INSTANTIATE_TEST_SUITE_P(Panel, EachSection, testing::ValuesIn(k_sections), [](const auto& each) {
    std::string name = each.param;
    std::erase_if(name, [](unsigned char letter) { return !std::isalnum(letter); });
    return name;
});

TEST_F(DebugSections, AreListedInOrder) {
    OpenTournaments(world);
    Start();
    std::vector<std::string> names;
    for (const auto& section : DebugPanel::Get()->Sections()) names.push_back(section.sName);
    EXPECT_THAT(names, testing::ElementsAreArray(k_sections)) << "each is pressed by the test above";
}

// A screen that has not been made yet counts as not shown, so this can be asked before the button
// that opens it is pressed.
bool IsShown(EnumValue screen) {
    const VorlaScreenBase* found = Game::ScreenManager()->FindScreen(screen);
    return found && found->IsOpen();
}
int FirstBalance() { return Game::Currency()->GetBalance(Game::Currency()->Currencies()[0]->m_sName); }
int Gems() { return Game::Currency()->GetBalance("Premium"); }
// Counts from 1, as the stage names do: Stage(30) is at index 29. A 0 would wrap round to a huge
// index.
StageInfo& Stage(size_t number) { return *Game::SetLibrary()->Stages()[number - 1]; }
Truck& Tank() { return *Game::TruckLibrary()->GetTruck("Tank"); }

// What the game says before and after the presses.
struct Effect {
    const char* section;
    // Pressed in this order, after the section's title has opened it.
    std::vector<const char*> presses;
    // A function, because it is asked again after each frame until the answer fits. Both answers
    // are compared as text.
    std::function<Value()> fact;
    Value before, after;
};

// The rows share one running game and build on each other: "Reset" expects the 10 that "+" has
// left, and "Unlock Now" the lock set by the row before it. Moving or removing a row can break a
// later one.
TEST_F(DebugSections, DoWhatTheirButtonsSay) {
    const Effect effects[] = {
        {"Age Gate", {"Open Age Gate Popup"}, [] { return IsShown(PopupNames::AgeGatePopup); }, false, true},
        {"Anzu", {"Disable Anzu Billboards?"}, [] { return VorlaBillboards::Get()->AnzuIsInitialized(); }, true, false},
        {"Appium", {"Start Recording", "Close Debug"}, [] { return VorlaAppium::IsRecording(); }, false, true},
        {"Currency", {"+"}, FirstBalance, 0, 10},
        {"Currency", {"Reset"}, FirstBalance, 10, 0},
        {"Customisation",
         {"Hub #2"},
         [] {
             const auto& looks = *Game::CustomisationManager();
             // Items count from 0, so index 1 is the "Hub #2" of the button.
             return looks.IsItemUnlocked(
                 looks.Data().CustomisationLists()[0].Items()[1].GetItem(CustomisationItem::Category::Hubs));
         },
         false,
         true},
        {"Diagnostics", {"Toggle FPS"}, [] { return Diagnostics::Get()->Counter()->IsShowing(); }, false, true},
        {"Game", {"Nitro: OFF"}, [] { return Game::Player()->IsTurboEnabled(); }, false, true},
        {"Game",
         {"Test Notification"},
         [] { return VorlaNotifications::Get()->GetAndroidNotifications().Size() > 0; },
         false,
         true},
        {"Gifts",
         {"Unlock now"},
         [] { return Game::Player()->GiftManager()->TimeToNextConsecutiveGift() > TimeSpan(); },
         true,
         false},
        {"IAP", {"+"}, [] { return World::Current().Find<IAPManager>()->NumProductsPurchased(); }, 0, 1},
        {"IAP", {"gems.pocket"}, Gems, 0, 2000},
        {"Language", {"DE"}, [] { return EnumName(Language::CurrentLanguage()); }, "EN", "DE"},
        {"Language", {"EN"}, [] { return EnumName(Language::CurrentLanguage()); }, "DE", "EN"},
        {"Level", {"Finish Stage"}, [] { return IsShown(ScreenNames::ResultsSP2); }, false, true},
        {"Multiplayer",
         {"Add Tournament Reward"},
         [] { return Game::MultiplayerManager()->HasEndOfTournamentRewards(); },
         false,
         true},
        {"PlayerLevel", {"+1"}, [] { return World::Current().Find<PlayerLevel>()->Level(); }, 5, 6},
        {"PlayerOffers",
         {"Starter box", "Trigger Now"},
         [] { return Game::Player()->PlayerOffers()->HasTriggeredStarterOffer(); },
         false,
         true},
        {"Stages", {"Unlock all"}, [] { return Stage(30).IsUnlocked(); }, false, true},
        {"Stages", {"Reset Locks"}, [] { return Stage(30).IsUnlocked(); }, true, false},
        {"Stages", {"LEVEL 2 Crate Bay: ", "Not Completed: "}, [] { return Stage(2).IsCompleted(); }, false, true},
        {"Stunts", {"Lock now"}, [] { return Game::Player()->StuntTracker()->IsLocked(); }, false, true},
        {"Stunts", {"Unlock Now"}, [] { return Game::Player()->StuntTracker()->IsLocked(); }, true, false},
        {"Trucks", {"Tank", "Unlock"}, [] { return Tank().IsUnlocked(); }, false, true},
        {"Trucks", {"Speed"}, [] { return Tank().IsMaxUpgraded(UpgradePart::Speed); }, false, true},  // its slider
        {"Ads", {"Start Cooldown"}, [] { return Game::AdsManager()->TimeToNextAd() > TimeSpan(); }, false, true},
        {"Ads", {"Unlock now"}, [] { return Game::AdsManager()->TimeToNextAd() > TimeSpan(); }, true, false},
        {"Ads",
         {"Show/Hide Banner"},
         [] { return World::Current().FindObject("PhoneBanner") != nullptr; },
         false,
         true},
        {"A/B Testing", {"B", "Save & Quit"}, [] { return EnginePrefs::Get().GetInt("UIABTestGroup"); }, 0, 2},
    };
    OpenTournaments(world);
    Start();
    // Puts the next gift an hour ahead, so that the row "Unlock now" finds a waiting time to end.
    // It has to come after Start, since there is no player before.
    Game::Player()->GiftManager()->SetTimeNextConsecutiveGiftAvailable(Game::ServerTime() +
                                                                       TimeSpan::FromSeconds(3600));
    for (const Effect& effect : effects) {
        const std::string about = std::string(effect.section) + ": " + effect.presses.back();
        EXPECT_EQ(effect.fact().AsText(), effect.before.AsText()) << about;
        Press(effect.section);
        for (const char* press : effect.presses) Press(press);
        // Some effects take a while, so the fact has up to 90 frames, or 3 seconds, to change. The
        // loop ends as soon as it has.
        for (int i = 0; i < 90 && effect.fact().AsText() != effect.after.AsText(); ++i) world.Frame(1 / 30.0);
        EXPECT_EQ(effect.fact().AsText(), effect.after.AsText()) << about;
        if (!DebugPanel::IsOpen()) Press("Open Debug");
        // Closes the section again. Several sections use the same texts, such as "+" in "Currency"
        // and "IAP", and a press has to find the one that is meant.
        Press(effect.section);
    }
}

TEST_F(DebugSections, ShowLiveValues) {
    Start();
    Press("Currency");
    // The section is already open when the balance changes, so the text must follow within one
    // frame and not just when the section opens.
    Game::Currency()->AddToBalance({"Premium", 123}, false);
    world.Frame(1 / 30.0);
    EXPECT_THAT(gui.Texts(), testing::Contains("Premium: 123"));
}

TEST_F(DebugSections, ARecordedScriptNamesTheScreens) {
    Start();
    Press("Appium");
    Press("Start Recording");
    Press("Close Debug");
    world.Frame(1 / 30.0);
    EventRouter::Global().RouteEvent(VorlaUIEventCode::GoToScreen, ScreenNames::LevelSelect);
    for (int i = 0; i < 60; ++i) world.Frame(1 / 30.0);
    EXPECT_THAT(VorlaAppium::TestScript(), testing::HasSubstr("# LevelSelect screen"));
}

TEST_F(DebugSections, ResetLeavesNothingBehind) {
    Start();
    // Gives both stores of preferences and the save something to lose.
    VorlaPlayerPrefs::SetInt("Dents", 3);
    EnginePrefs::Get().SetInt("Dents", 3);
    SaveManager::Current()->m_metresTravelled = 500;
    Press("Save Game");
    Press("Reset");
    for (int i = 0; i < 300 && !world.IsQuitAsked(); ++i) world.Frame(1 / 30.0);
    EXPECT_TRUE(world.IsQuitAsked());
    // The world only notes that it was asked to quit, so the test ends it itself. The files are
    // looked for after Quit and Finish, when both have done their part.
    world.Quit();
    DeletedAccount::Finish();
    for (const char* file : {"save.dat", "save_previous.dat", "user.dat", "stats.dat", "engine.json", "Leaderboards"})
        EXPECT_FALSE(phone.Has(file)) << file;
}

TEST_F(DebugSections, ClearingTheCloudEndsTheGame) {
    Start();
    Press("Serverless");
    Press("Clear Cloud Profile & Local Save");
    for (int i = 0; i < 300 && !world.IsQuitAsked(); ++i) world.Frame(1 / 30.0);
    EXPECT_TRUE(world.IsQuitAsked());
}

TEST_F(DebugSections, CrashForTheReports) {
    // In this style the child process runs the test program anew up to the crash instead of going
    // on from a fork, which is unreliable once there are threads.
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    const auto crash = [this](const char* section, const char* button) {
        // Called inside EXPECT_DEATH, so the game boots in the child alone, and each of the two
        // crashes gets a fresh one.
        Start();
        Press(section);
        Press(button);
    };
    EXPECT_DEATH(crash("Game", "Force Crash - Access Violation"),
                 "");  // by a signal, or by a sanitizer that tells of it
    EXPECT_DEATH(crash("Analytics", "Access Violation"), "");
}

}  // namespace
