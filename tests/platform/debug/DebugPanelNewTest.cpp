/*
 * Takes the debug menu through registering sections, toggling and closing, and checks the buttons
 * it builds and the visibility changes it reports.
 */
#include <gmock/gmock.h>

#include <cstdlib>

#include "engine/render/Gfx.h"
#include "engine/render/Window.h"
#include "engine/scene/World.h"
#include "engine/ui/UISystem.h"
#include "platform/debug/DebugPanelNew.h"

namespace {

TEST(DebugPanelNew, MakesAButtonForEachSection) {
    Window::OpenOffscreen(1280, 720);
    World world;
    world.Service<UISystem>();
    // Registered before there is a panel, so it is dropped: Early is missing from the buttons
    // below.
    DebugPanelNew::RegisterSection("Early", 90, [] {});
    EXPECT_FALSE(DebugPanelNew::Exists());
    DebugPanelNew& panel = *DebugPanelNew::Create();
    EXPECT_FALSE(panel.IsEnabled());
    ASSERT_TRUE(panel.m_panel && panel.m_scrollContent);
    DebugPanelNew::RegisterSection("Trucks", 90, [] {});
    DebugPanelNew::RegisterSection("Ads", 100, [] {});
    DebugPanelNew::RegisterSection("Game", 90, [] {});

    std::vector<bool> heard;
    DebugPanelNew::VisibilityChanged().Add([&](bool isVisible) { heard.push_back(isVisible); });
    // Showing a panel that has not been opened reports nothing. The three toggles then report
    // true, false and true, and hiding it at the end adds the last false.
    panel.Show(true);
    EXPECT_THAT(heard, testing::IsEmpty()) << "only the button opens it";
    panel.OnToggleMenu();
    panel.OnToggleMenu();
    panel.OnToggleMenu();
    EXPECT_TRUE(DebugPanelNew::IsOpen());
    EXPECT_TRUE(panel.m_panel->GetObject().IsActive());
    std::vector<std::string> buttons;
    for (const Object* button : panel.m_scrollContent->Children())
        buttons.push_back(button->FindInChildren<UIText>()->GetText());
    // Lower priorities come first, so Ads with 100 is last.
    EXPECT_THAT(buttons, testing::ElementsAre("Game", "Trucks", "Ads"));
    // Only with PICTURES set is the menu also saved as an image.
    if (const char* folder = std::getenv("PICTURES")) {
        for (int i = 0; i < 3; ++i) world.Frame(0.02);
        ASSERT_TRUE(Gfx::Screen()->SaveImage(std::string(folder) + "/debug-panel-new.png"));
    }
    panel.Show(false);
    EXPECT_FALSE(DebugPanelNew::IsOpen());
    EXPECT_THAT(heard, testing::ElementsAre(true, false, true, false));
}

}  // namespace
