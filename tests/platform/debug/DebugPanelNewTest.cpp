#include <gmock/gmock.h>

#include "engine/scene/Template.h"
#include "engine/scene/World.h"
#include "platform/debug/DebugPanelNew.h"

namespace {

TEST(DebugPanelNew, MakesAButtonForEachSection) {
    World world;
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
    EXPECT_THAT(buttons, testing::ElementsAre("Game", "Trucks", "Ads"));
    panel.Show(false);
    EXPECT_FALSE(DebugPanelNew::IsOpen());
    EXPECT_THAT(heard, testing::ElementsAre(true, false, true, false));
}

}  // namespace
