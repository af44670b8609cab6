// Presses everything on the developers' panel, over a running game.
#include <gmock/gmock.h>

#include <csignal>
#include <map>
#include <set>

#include "engine/scene/Template.h"
#include "engine/scene/World.h"
#include "foundation/EventCodes.h"
#include "foundation/EventSubscriptions.h"
#include "game/shell/Game.h"
#include "game/shell/Save.h"
#include "platform/TestPhone.h"
#include "platform/debug/DebugPanel.h"
#include "platform/prefs/EnginePrefs.h"
#include "platform/prefs/VorlaPlayerPrefs.h"
#include "tools/debug/DebugTools.h"

using testing::Contains;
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
        const auto start = Subscribe(EventRouter::Global(), [&] { hasStarted = true; },
                                     std::vector<EnumValue>{BootCodes::BOOT_GameStarted});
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
    std::vector<std::string> Texts() const { return gui.Texts(); }
};

TEST_F(DebugSections, DoWhatTheirButtonsSay) {
    // Those that end the game or break it have tests of their own.
    const std::set<std::string> left = {"Force Crash - Access Violation", "Access Violation", "Clear Cloud Profile & Local Save"};
    // What they are for, or what this phone can't do.
    const std::map<std::string, const char*> expected = {
        {"Throw Invalid Operation Exception", "Uncaught exception created from Debug Panel."},
        {"Throw Thread Exception", "Exception on a thread created from Debug Panel"},
        {"Throw Non Fatal Exception", "Test General Non Fatal Exception from Debug Panel"},
        {"Throw Null Reference Exception", "The reference is none"},
        {"Non-fatal Exception", "Test Exception"}};

    Start();
    std::vector<std::string> sections;
    for (const auto& section : DebugPanel::Get()->Sections()) sections.push_back(section.sName);
    const std::set<std::string> frame = Controls();
    for (const std::string& section : sections) {
        if (section == "Save Game") continue;
        Press(section);
        std::set<std::string> pressed = frame;
        for (int i = 0; i < 400; ++i) {
            const std::set<std::string> all = Controls();
            const auto next = std::ranges::find_if(all, [&](const auto& each) { return !pressed.contains(each) && !left.contains(each); });
            if (next == all.end()) break;
            pressed.insert(*next);
            errors.clear();
            const std::string control = *next;
            Press(control);
            if (!DebugPanel::IsOpen()) Press("Open Debug");
            if (const auto known = expected.find(control); known != expected.end()) {
                EXPECT_THAT(errors, Contains(testing::HasSubstr(known->second))) << control;
            } else {
                EXPECT_THAT(errors, IsEmpty()) << section << ": " << control;
            }
        }
        Press(section);
    }
}

}  // namespace
