/*
 * Drives the debug panel by the words on its controls: press, let frames pass, read the texts.
 * Sections come from direct registration or from a component's own declaration, and the tests
 * follow their order, their lifetime and what an exception in one does to the others. While the
 * panel is open it also stops the scene's event system, which closing starts again.
 */
#include <gmock/gmock.h>

#include <stdexcept>

#include "engine/scene/World.h"
#include "foundation/EventCodes.h"
#include "foundation/EventRouter.h"
#include "platform/TestPhone.h"
#include "platform/debug/DebugPanel.h"

using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::Not;

namespace {

class Mechanic : public Component {
public:
    void RenderDebug() { GetWorld().Service<DebugGui>().Label("Wrenches: 3"); }
};
COMPONENT(Mechanic)
DEBUG_SECTION(Mechanic, "Mechanic", 80, &Mechanic::RenderDebug)

struct Panel : testing::Test {
    TestPhone phone;
    World world;
    DebugGui& gui = world.Service<DebugGui>();

    static std::vector<std::string> Names() {
        std::vector<std::string> names;
        for (const auto& section : DebugPanel::Get()->Sections()) names.push_back(section.sName);
        return names;
    }
    void Press(const std::string& control) {
        gui.Press(control);
        world.Frame(0.5);
        world.Frame(0.5);  // what it opened is seen in the next
    }
    void Open() {
        DebugPanel::Create()->SetEnabled(true);
        world.Frame(0.02);
        Press("Open Debug");
    }
};

TEST_F(Panel, IsNeverSeenUnlessSomebodyAsksForIt) {
    DebugPanel::RegisterSection("Early", 90, [] {});
    EXPECT_FALSE(DebugPanel::Exists()) << "nobody makes one by registering";
    DebugPanel::Create();
    DebugPanel::RegisterSection("Game", 90, [] {});
    EventRouter::Global().RoutePersistentEvent(BootCodes::BOOT_DebugPanelInitialized);
    // The panel was created but never enabled, so there is no button to press and nothing opens.
    Press("Open Debug");
    EXPECT_FALSE(DebugPanel::IsOpen());
    EXPECT_THAT(gui.Texts(), IsEmpty());
    EXPECT_THAT(Names(), ElementsAre("Game"));
}

TEST_F(Panel, ListsItsSectionsInOrder) {
    // In order of priority 90 comes before 99 and 100, and Game stands before Memory Info at the
    // same 90 although it is registered later.
    const std::pair<DebugPanel::SortOrder, std::vector<std::string>> cases[] = {
        {DebugPanel::SortOrder::Priority, {"Game", "Memory Info", "ConsentManager", "Ads"}},
        {DebugPanel::SortOrder::InitOrder, {"Memory Info", "Ads", "ConsentManager", "Game"}},
        {DebugPanel::SortOrder::Title, {"Ads", "ConsentManager", "Game", "Memory Info"}}};
    for (const auto& [order, names] : cases) {
        DebugPanel::Create()->m_sortOrder = order;
        for (const auto& [name, priority] :
             {std::pair{"Memory Info", 90}, {"Ads", 100}, {"ConsentManager", 99}, {"Game", 90}})
            DebugPanel::RegisterSection(name, priority, [] {});
        EXPECT_EQ(Names(), names);
        // Empties the list for the next order, as the panel itself lives on.
        for (const std::string& name : names) DebugPanel::UnregisterSection(name);
        EXPECT_THAT(Names(), IsEmpty());
    }
}

TEST_F(Panel, OpensClosesAndGrows) {
    std::vector<bool> heard;
    DebugPanel::VisibilityChanged().Add([&](bool isVisible) { heard.push_back(isVisible); });
    EventSystem& events = Object::Create("events").Add<EventSystem>();
    DebugPanel::Close();
    Open();
    EXPECT_TRUE(DebugPanel::IsOpen());
    EXPECT_FALSE(events.IsRunning()) << "what lies below can't be pressed";
    // Each Chunkier press takes a quarter off the width: 1024, 768, 576, 432. Slimmer divides by
    // the same three quarters, so 1024 gives 1365.33, kept as 1365.
    for (const int width : {768, 576, 432}) {
        DebugPanel::Get()->m_screenWidth = width == 768 ? 1024 : DebugPanel::Get()->m_screenWidth;
        Press("Chunkier");
        EXPECT_EQ(DebugPanel::Get()->m_screenWidth, width);
    }
    DebugPanel::Get()->m_screenWidth = 1024;
    Press("Slimmer");
    EXPECT_EQ(DebugPanel::Get()->m_screenWidth, 1365);
    Press("Close Debug");
    // Closing a closed panel reports nothing, neither here nor before the first opening.
    DebugPanel::Close();
    EXPECT_TRUE(events.IsRunning());
    // Hides only the look of the button; pressing it still opens the panel, hence the last true.
    DebugPanel::Get()->m_shouldDebugButtonBeVisible = false;
    world.Frame(0.02);
    EXPECT_THAT(gui.Texts(), IsEmpty());
    Press("Open Debug");
    EXPECT_THAT(heard, ElementsAre(true, false, true));
}

TEST_F(Panel, CoversAGameThatWasStillLoading) {
    Open();
    EventSystem& events = Object::Create("events").Add<EventSystem>();
    world.Frame(0.02);
    EXPECT_FALSE(events.IsRunning());
    Press("Close Debug");
    EXPECT_TRUE(events.IsRunning());
}

TEST_F(Panel, NeverGrowsBeyondItsOwnButtons) {
    Open();
    DebugPanel& panel = *DebugPanel::Get();
    // Unbounded, sixty steps of one third would turn 1024 into more than 30 billion, beyond an
    // int32_t.
    for (int i = 0; i < 60; ++i) Press("Slimmer");
    EXPECT_GT(panel.m_screenWidth, 1024);
    for (int i = 0; i < 60; ++i) Press("Chunkier");
    // Room for two buttons is left, so Slimmer can still be pressed and leads back out.
    EXPECT_GE(static_cast<float>(panel.m_screenWidth), 2 * panel.m_buttonSize.x);
    const int32_t narrowest = panel.m_screenWidth;
    Press("Slimmer");
    EXPECT_GT(panel.m_screenWidth, narrowest);
}

TEST_F(Panel, SurvivesASectionThatThrows) {
    Open();
    // Throws with a row still open, which must not keep the sections after it from being drawn.
    DebugPanel::RegisterSection("Broken", 1, [this] {
        gui.BeginRow();
        throw std::runtime_error("no fuel");
    });
    DebugPanel::RegisterSection("Whole", 2, [this] { gui.Label("still there"); });
    world.Frame(0.02);  // only what is seen can be pressed
    Press("Broken");
    // Empties the log, so the "no fuel" found at the end is from a later frame: Broken stays open
    // and throws again.
    phone.Logged();
    Press("Whole");
    for (const char* text : {"Error in the code! See console!", "no fuel", "still there"})
        EXPECT_THAT(gui.Texts(), Contains(text));
    EXPECT_THAT(phone.Logged(), Contains(testing::HasSubstr("no fuel")));
}

TEST_F(Panel, ManagersHaveASectionForAsLongAsTheyLive) {
    Open();
    auto& manager = Object::Create("manager").Add<Mechanic>();
    world.Frame(0.02);
    EXPECT_THAT(Names(), Not(Contains("Mechanic"))) << "nobody has announced the panel yet";
    // A declared section is registered only once this event has been sent; destroying the
    // component takes it away again.
    EventRouter::Global().RoutePersistentEvent(BootCodes::BOOT_DebugPanelInitialized);
    world.Frame(0.02);
    world.Frame(0.02);
    Press("Mechanic");
    EXPECT_THAT(gui.Texts(), Contains("Wrenches: 3"));
    Destroy(&manager.GetObject());
    world.Frame(0.02);
    EXPECT_THAT(Names(), Not(Contains("Mechanic")));
}

}  // namespace
