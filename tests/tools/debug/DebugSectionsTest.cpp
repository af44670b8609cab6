// Presses everything on the developers' panel, over a running game.
#include <gmock/gmock.h>

#include <algorithm>
#include <csignal>
#include <set>

#include "engine/scene/Template.h"
#include "engine/scene/World.h"
#include "foundation/EventCodes.h"
#include "foundation/EventSubscriptions.h"
#include "game/progression/money/Currency.h"
#include "game/shell/AnalyticsCollector.h"
#include "game/shell/Game.h"
#include "game/shell/Save.h"
#include "game/track/Level.h"
#include "game/vehicle/Truck.h"
#include "game/vehicle/TruckLibrary.h"
#include "platform/TestPhone.h"
#include "platform/debug/DebugPanel.h"
#include "platform/debug/Diagnostics.h"
#include "platform/localisation/Language.h"
#include "platform/prefs/EnginePrefs.h"
#include "platform/prefs/VorlaPlayerPrefs.h"
#include "tools/debug/DebugTools.h"
#include "tools/tournaments/TournamentService.h"

using testing::IsEmpty;

namespace {

struct DebugSections : testing::Test {
    TestPhone phone;
    World world;
    DebugGui& gui = world.Service<DebugGui>();
    std::vector<std::string> errors;
    LogListener listener{[this](const LogLine& line) {
        if (line.kind == LogKind::Error || line.kind == LogKind::Exception) errors.push_back(line.text);
    }};

    void Start() {
        OpenDebugPanel();
        bool hasStarted = false;
        const auto start = Subscribe(
            EventRouter::Global(), [&] { hasStarted = true; }, std::vector<EnumValue>{BootCodes::BOOT_GameStarted});
        LoadSceneFile("Boot");
        for (int i = 0; i < 600 && !hasStarted; ++i) world.Frame(1 / 30.0);
        ASSERT_TRUE(hasStarted);
        Press("Open Debug");
    }
    void Press(const std::string& control) {
        gui.Press(control);
        for (int i = 0; i < 3; ++i) world.Frame(1 / 30.0);
    }
    std::set<std::string> Controls() const { return {gui.Controls().begin(), gui.Controls().end()}; }
};

TEST(DebugPanel, CostsNothingUnlessItIsAskedFor) {
    TestPhone phone;
    World world;
    LoadSceneFile("Boot");
    for (int i = 0; i < 300 && !Game::Level(); ++i) world.Frame(1 / 30.0);
    ASSERT_TRUE(Game::Level());
    EXPECT_FALSE(DebugPanel::Exists());
    EXPECT_FALSE(Diagnostics::Exists());
    EXPECT_FALSE(world.ServiceIfMade<DebugGui>());
}

// What they are for, or what this game says where it has no server.
bool IsExpected(const std::string& error) {
    constexpr const char* k_expected[] = {"from Debug Panel",
                                          "The reference is none",
                                          "Test Exception",
                                          "in SERVERLESS mode",
                                          "not logged in",
                                          "Playback does not exist",
                                          "so no analytics event was logged"};
    return std::ranges::any_of(k_expected, [&](const char* text) { return error.find(text) != error.npos; });
}

// "Reset #7": the first few of a kind tell enough.
bool IsOneOfMany(const std::string& control) {
    const size_t number = control.rfind(" #");
    return number != control.npos && std::stoi(control.substr(number + 2)) > 3;
}

TEST_F(DebugSections, DoWhatTheirButtonsSay) {
    const std::set<std::string> endTheGame = {"Force Crash - Access Violation", "Access Violation",
                                              "Clear Cloud Profile & Local Save"};
    OpenTournaments(world);
    Start();
    std::vector<std::string> sections;
    for (const auto& section : DebugPanel::Get()->Sections()) sections.push_back(section.sName);
    EXPECT_GE(sections.size(), 28u);
    EXPECT_THAT(sections, testing::Contains("Multiplayer"));
    const std::set<std::string> frame = Controls();
    for (const std::string& section : sections) {
        if (section == "Save Game") continue;
        Press(section);
        std::set<std::string> pressed = frame;
        pressed.insert(endTheGame.begin(), endTheGame.end());
        while (true) {
            const std::set<std::string> all = Controls();
            const auto next = std::ranges::find_if(
                all, [&](const std::string& each) { return !pressed.contains(each) && !IsOneOfMany(each); });
            if (next == all.end()) break;
            const std::string control = *pressed.insert(*next).first;
            errors.clear();
            Press(control);
            if (!DebugPanel::IsOpen()) Press("Open Debug");
            std::erase_if(errors, IsExpected);
            EXPECT_THAT(errors, IsEmpty()) << section << ": " << control;
        }
        EXPECT_TRUE(pressed.size() > frame.size() + endTheGame.size() || section.ends_with("Manager") ||
                    section == "VorlaUI" || section == "Analytics" || section == "Serverless" || section == "Gifts")
            << section << " has nothing to press";
        Press(section);
    }
}

TEST_F(DebugSections, ChangeTheGame) {
    Start();
    Press("Currency");
    const int32_t gems = Game::Currency()->GetBalance("Premium");
    const auto& names = gui.Texts();
    const auto at = std::ranges::find(names, "Premium: " + std::to_string(gems));
    ASSERT_NE(at, names.end()) << "live values";
    const auto plus = std::count(names.begin(), at, "+") + 1;
    Press("+" + (plus > 1 ? " #" + std::to_string(plus) : ""));
    EXPECT_EQ(Game::Currency()->GetBalance("Premium"), gems + 10);
    Press("Currency");

    Press("Trucks");
    Press("Tank");
    Press("Unlock");
    EXPECT_TRUE(Game::TruckLibrary()->GetTruck("Tank")->IsUnlocked());
    Press("Speed");  // its slider
    EXPECT_TRUE(Game::TruckLibrary()->GetTruck("Tank")->IsMaxUpgraded(UpgradePart::Speed));
    Press("Trucks");

    EXPECT_FALSE(Diagnostics::Get()->Counter()->IsShowing());
    Press("Diagnostics");
    Press("Toggle FPS");
    EXPECT_TRUE(Diagnostics::Get()->Counter()->IsShowing());
    Press("Diagnostics");

    Press("Language");
    Press("DE");
    EXPECT_EQ(Language::CurrentLanguage(), LanguageCode::DE);
}

TEST_F(DebugSections, ResetLeavesNothingBehind) {
    Start();
    VorlaPlayerPrefs::SetInt("Dents", 3);
    EnginePrefs::Get().SetInt("Dents", 3);
    SaveManager::Current()->m_metresTravelled = 500;
    Press("Save Game");
    Press("Reset");
    EXPECT_TRUE(world.IsQuitAsked());
    EXPECT_FALSE(VorlaPlayerPrefs::HasKey("Dents"));
    EXPECT_FALSE(EnginePrefs::Get().HasKey("Dents"));
    EXPECT_EQ(SaveManager::Current()->m_metresTravelled, 0);
    EXPECT_EQ(AnalyticsCollector::NumSessions(), 0);
}

TEST_F(DebugSections, ClearingTheCloudEndsTheGame) {
    Start();
    Press("Serverless");
    Press("Clear Cloud Profile & Local Save");
    for (int i = 0; i < 300 && !world.IsQuitAsked(); ++i) world.Frame(1 / 30.0);
    EXPECT_TRUE(world.IsQuitAsked());
}

TEST_F(DebugSections, CrashForTheReports) {
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    const auto crash = [this](const char* section, const char* button) {
        Start();
        Press(section);
        Press(button);
    };
    EXPECT_DEATH(crash("Game", "Force Crash - Access Violation"), "");  // by a signal, or by a sanitizer that tells of it
    EXPECT_DEATH(crash("Analytics", "Access Violation"), "");
}

}  // namespace
