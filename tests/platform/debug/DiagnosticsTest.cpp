/*
 * Steps worlds at fixed frame lengths and checks the rate that two counters show, the colour of
 * one of them and the extremes kept by the diagnostics, which count even while nothing is shown.
 */
#include <gtest/gtest.h>

#include "engine/render/TextRenderer.h"
#include "engine/scene/World.h"
#include "engine/ui/DebugGui.h"
#include "platform/debug/Diagnostics.h"
#include "platform/debug/VorlaFPSCounter.h"

namespace {

struct FrameRate : testing::Test {
    World world;
    Object& object = Object::Create("Diagnostics");
    TextRenderer& text = Object::Create("FPS", {.parent = &object}).Add<TextRenderer>();
    FPSCounter& counter = text.GetObject().Add<FPSCounter>();
    Diagnostics& diagnostics = object.Add<Diagnostics>();

    void Run(int frames, double length) {
        for (int i = 0; i < frames; ++i) world.Frame(length);
    }
};

TEST_F(FrameRate, IsHiddenUntilItIsWanted) {
    EXPECT_FALSE(counter.IsShowing());
    // These 70 frames last about 1.17 seconds, enough for a rate to be worked out.
    Run(70, 1 / 60.0);
    EXPECT_EQ(text.m_text, "");
    EXPECT_GE(diagnostics.MinFps(), 58) << "it counts all the same";
}

TEST_F(FrameRate, TellsHowManyFramesCameAndTheExtremes) {
    counter.SetIsShowing(true);
    Run(40, 0.0312);  // the first window ends, whatever it says
    diagnostics.ResetFPS();
    Run(40, 1 / 30.0);
    EXPECT_EQ(text.m_text, "FPS: 30");
    EXPECT_EQ(text.m_colour, (Colour{1, 0, 0, 1}));
    Run(120, 1 / 60.0);
    EXPECT_EQ(text.m_text, "FPS: 60");
    EXPECT_EQ(text.m_colour, (Colour{0, 1, 0, 1}));
    // The lowest rate stays at the 30 of the earlier run although the text has moved on to 60.
    EXPECT_EQ(diagnostics.MinFps(), 30);
    EXPECT_EQ(diagnostics.MaxFps(), 60);
}

TEST(VorlaFPSCounterTest, ShowsUpToSixtyOnceTheGameHasSettled) {
    // A rate of 29.2 is shown as 30, and 120 is held at 60. Nothing appears by 2.9 seconds, and by
    // 3.2 the number is there.
    for (const auto& [rate, text] : {std::pair{29.2, "FPS: 30"}, {120.0, "FPS: 60"}}) {
        World world;
        Object::Create("counter").Add<VorlaFPSCounter>();
        const DebugGui& gui = world.Service<DebugGui>();
        while (world.Time().real < 2.9) world.Frame(1 / rate);
        EXPECT_TRUE(gui.Texts().empty());
        while (world.Time().real < 3.2) world.Frame(1 / rate);
        EXPECT_EQ(gui.Texts(), std::vector<std::string>{text});
    }
}

}  // namespace
