/*
 * Draws two debug panels and works them in two ways: by the names of their controls, and by
 * touches and keys. The panels register a draw callback in OnWake, and a control reports its press
 * as the return value of its call inside that callback. The tests therefore run frames after a
 * press before they look at the panel's fields.
 */
#include <gmock/gmock.h>

#include <cstdlib>
#include <stdexcept>

#include "engine/input/Input.h"
#include "engine/render/Gfx.h"
#include "engine/render/Texture.h"
#include "engine/render/Window.h"
#include "engine/scene/World.h"
#include "engine/ui/DebugGui.h"

using testing::Contains;
using testing::ElementsAre;

namespace {

class CoinPanel : public Component {
public:
    void OnWake() override {
        auto& gui = GetWorld().Service<DebugGui>();
        // The callback is tied to this component: once the panel is disabled, the next frame shows
        // no texts.
        gui.OnDraw(*this, [this, &gui] {
            gui.BeginArea({20, 20, 400, 300}, {.back = {0.1f, 0.1f, 0.2f, 0.9f}});
            gui.BeginFrame({.back = {0.2f, 0.2f, 0.4f, 1}});
            gui.Label("Coins: <b>" + std::to_string(m_coins) + "</b>");
            gui.BeginRow();
            if (gui.Button("100 more")) m_coins += 100;
            if (gui.Button("None", {.isEnabled = m_coins > 9000})) m_coins = 0;
            // Shares its label with the first button, so it is listed and pressed as "100 more
            // #2".
            if (gui.Button("100 more", {.width = 150})) m_coins += 1000;
            gui.EndRow();
            gui.End();
            gui.Try(
                [&gui] {
                    gui.BeginRow();
                    gui.BeginFrame({});
                    // Leaves a row and a frame open. Try has to close them before the second
                    // callback shows the message, or the controls below would land inside them.
                    throw std::runtime_error("of a kind");
                },
                [&gui](const std::exception& error) { gui.Label(error.what()); });
            m_isFree = gui.Toggle("Free", m_isFree);
            m_share = gui.Slider("Share", m_share, 0, 5);
            gui.TextField("name", m_name, 200);
            gui.BeginScroll("lines", 0);
            for (int i = 0; i < 20; ++i) gui.Label("Line " + std::to_string(i));
            // Closes the scroll; the next call closes the area opened at the top.
            gui.End();
            gui.End();
        });
    }
    int m_coins = 5;
    bool m_isFree = false;
    float m_share = 2;
    std::string m_name = "Zo";
};
COMPONENT(CoinPanel)

TEST(DebugGui, APanelIsReadPressedAndGoneWithItsOwner) {
    Window::OpenOffscreen(640, 360);
    World world;
    auto& panel = Object::Create("panel").Add<CoinPanel>();
    auto& gui = world.Service<DebugGui>();
    world.Frame(0.02);
    EXPECT_THAT(gui.Texts(), Contains("Coins: 5"));
    EXPECT_THAT(gui.Texts(), Contains("of a kind"));
    EXPECT_THAT(gui.Controls(), ElementsAre("100 more", "100 more #2", "Free", "Share"))
        << "what is disabled can't be pressed";

    for (const auto& control : {"100 more", "100 more #2", "Free", "Share"}) {
        EXPECT_TRUE(gui.Press(control)) << control;
        // The fields change while the panel is drawn, so a press needs a frame to count. The two
        // buttons add 100 and 1000 to the 5 coins: 1105.
        world.Frame(0.02);
    }
    EXPECT_FALSE(gui.Press("None"));
    EXPECT_EQ(panel.m_coins, 1105);
    EXPECT_TRUE(panel.m_isFree);
    EXPECT_EQ(panel.m_share, 5);
    // Saves a picture to look at if the variable names a folder; the checks don't depend on it.
    if (const char* folder = std::getenv("PICTURES")) {
        ASSERT_TRUE(Gfx::Screen()->SaveImage(std::string(folder) + "/debug-gui.png"));
    }

    panel.SetEnabled(false);
    world.Frame(0.02);
    EXPECT_TRUE(gui.Texts().empty());
}

class NamePanel : public Component {
public:
    void OnWake() override {
        auto& gui = GetWorld().Service<DebugGui>();
        gui.OnDraw(*this, [this, &gui] {
            gui.TextField("name", m_name, 200);
            if (gui.ButtonAt({0, 100, 100, 50}, "Thank", {})) ++m_thanks;
        });
    }
    // The last letter takes two bytes in UTF-8, so Backspace has to remove both for the "o" to
    // give "Zoo".
    std::string m_name = "Zoë";
    int m_thanks = 0;
};
COMPONENT(NamePanel)

TEST(DebugGui, HandsPressAndType) {
    World world;
    auto& panel = Object::Create("panel").Add<NamePanel>();
    auto& input = world.Service<Input>();
    const auto run = [&] {
        for (int i = 0; i < 3; ++i) world.Frame(0.02);
    };
    const auto press = [&](Vec2 units) {
        // Turns panel units, counted from the top, into pixels, counted from the bottom, at the
        // scale of 2 set below: (50, 125) is 100 to the right and 250 below the upper edge.
        const int finger = input.HoldTouch({units.x * 2, static_cast<float>(Gfx::ScreenHeight()) - units.y * 2});
        run();
        input.ReleaseTouch(finger);
        run();
    };
    world.Service<DebugGui>().SetScale(2);
    run();
    press({50, 125});
    EXPECT_EQ(panel.m_thanks, 1);

    press({150, 14});  // behind the last letter
    input.Press(Key::Backspace);
    run();
    input.Release(Key::Backspace);
    input.Type("o");
    input.Press(Key::D);
    run();
    EXPECT_EQ(panel.m_name, "Zoo");
    EXPECT_FALSE(input.IsDown(Key::D)) << "nobody drives meanwhile";
    // A press outside the field ends the typing. D was not released, so it reads as down again.
    press({50, 125});
    EXPECT_TRUE(input.IsDown(Key::D));
}

}  // namespace
