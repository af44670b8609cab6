#include <gmock/gmock.h>

#include <filesystem>

#include "engine/input/Input.h"
#include "engine/render/Gfx.h"
#include "engine/render/Texture.h"
#include "engine/render/Window.h"
#include "engine/scene/World.h"
#include "engine/ui/DebugGui.h"

using testing::ElementsAre;

namespace {

class CoinPanel : public Component {
public:
    void OnWake() override {
        auto& gui = GetWorld().Service<DebugGui>();
        gui.OnDraw(*this, [this, &gui] {
            gui.Box({10, 10, 300, 300});
            gui.BeginArea({20, 20, 280, 280});
            gui.Label("Coins: " + std::to_string(m_coins));
            gui.BeginRow();
            if (gui.Button("100 more")) m_coins += 100;
            if (gui.Button("None", {.back = {0.8f, 0.2f, 0.2f, 1}})) m_coins = 0;
            gui.EndRow();
            m_isFree = gui.Toggle("Free", m_isFree);
            gui.TextField("name", m_name, 200);
            gui.BeginScroll(100, m_scroll);
            for (int i = 0; i < 20; ++i) gui.Label("Line " + std::to_string(i));
            gui.EndScroll();
            gui.EndArea();
        });
    }
    int m_coins = 5;
    bool m_isFree = false;
    std::string m_name = "Zoë";
    float m_scroll = 0;
};

TEST(DebugGui, APanelIsReadPressedAndGoneWithItsOwner) {
    Window::OpenOffscreen(640, 360);
    World world;
    auto& panel = Object::Create("panel").Add<CoinPanel>();
    auto& gui = world.Service<DebugGui>();
    world.Frame(0.02);
    EXPECT_THAT(std::vector(gui.Texts().begin(), gui.Texts().begin() + 3), ElementsAre("Coins: 5", "100 more", "None"));
    gui.Press("100 more");
    world.Frame(0.02);
    EXPECT_EQ(panel.m_coins, 105);

    auto& input = world.Service<Input>();
    const int finger = input.HoldTouch({60, 360 - 75});  // from the bottom left
    world.Frame(0.02);
    world.Frame(0.02);
    EXPECT_EQ(panel.m_coins, 205);

    input.ReleaseTouch(finger);
    gui.Press("[  ] Free");
    input.MoveMouse({60, 360 - 165});  // the text field
    input.Press(MouseButton::Left);
    world.Frame(0.02);
    input.Release(MouseButton::Left);
    input.Press(Key::Backspace);
    world.Frame(0.02);
    input.Release(Key::Backspace);
    input.Type("o");
    input.MoveMouse({60, 360 - 230});  // the scrolling view
    input.TurnWheel(-1);
    world.Frame(0.02);
    EXPECT_TRUE(panel.m_isFree);
    EXPECT_EQ(panel.m_name, "Zoo");
    EXPECT_EQ(panel.m_scroll, 60);
    world.Frame(0.02);

    std::filesystem::create_directories("/tmp/pictures");
    EXPECT_TRUE(Gfx::Screen()->SaveImage("/tmp/pictures/debug-gui.png"));
    panel.SetEnabled(false);
    world.Frame(0.02);
    EXPECT_TRUE(gui.Texts().empty());
}

}  // namespace
