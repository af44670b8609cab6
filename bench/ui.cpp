// The interface of a race: texts that change every frame, two held pedals.
// Loading holds the parts, the atlas and the letters of the first picture.
#include <benchmark/benchmark.h>

#include <atomic>
#include <cstdio>
#include <cstdlib>
#include <new>

#include "engine/input/Input.h"
#include "engine/render/Gfx.h"
#include "engine/render/Graphics.h"
#include "engine/render/Window.h"
#include "engine/scene/Template.h"
#include "engine/ui/EventSystem.h"
#include "engine/ui/UIImage.h"
#include "engine/ui/UIText.h"

// Counts the calls of operator new on all threads, so work done beside the frame is in it too.
static std::atomic<int64_t> g_allocations = 0;

// Out of line, or the compiler sees free() meet a `new` and warns.
[[gnu::noinline]] void* operator new(size_t size) {
    ++g_allocations;
    if (void* memory = std::malloc(size)) return memory;
    throw std::bad_alloc();
}
// Both forms of delete give back what malloc supplied in operator new.
[[gnu::noinline]] void operator delete(void* memory) noexcept { std::free(memory); }
[[gnu::noinline]] void operator delete(void* memory, size_t) noexcept { std::free(memory); }

// RaceInterface looks up time, distance and fuel by name and uses what it finds directly, so these
// names must stay as they are.
static constexpr const char* k_screen = R"(<screen>
  <use part="coral" at="tl 23 -19 68 71" icon="pause"/> <use part="pill" at="tl 116 -25 262 52" icon="fuel"/>
  <use part="bar" name="fuel" at="tl 176 -36 190 30"/> <use part="pill" at="t 0 -25 388 52" icon="flag"/>
  <text name="distance" at="t 0 -82 260 48" style="white40"/> <use part="pill" name="time" at="tr -222 -25 158 52" icon="time"/>
  <use part="pill" at="tr -28 -25 160 52" icon="coin" text="1,350"/> <use part="boost" at="br -185 39 118 118" amount="0.7"/>
  <use part="pedal" at="bl 31 25 160 166" look="coral" edge="brick" text="BRAKE"/> <use part="pedal" at="br -31 25 142 206" text="GAS"/>
</screen>)";

static void RaceInterface(benchmark::State& state) {
    // The same frames run with 0 and with 1. The difference between the two results is what
    // drawing costs.
    const bool isDrawn = state.range(0) != 0;
    Window::OpenOffscreen(1280, 720);
    World world;
    Object::Create("Events").Add<EventSystem>();
    const auto screen = ParseTemplate(k_screen, "race");
    Object& object = Clone(*screen);
    // The element called time is a part whose text lies beneath it, while distance is a text
    // itself. Hence the two ways of searching.
    UIText &time = *object.FindInTree("time")->FindInChildren<UIText>(),
           &distance = *object.FindInTree("distance")->Find<UIText>();
    UIImage& fuel = *object.FindInTree("fuel")->FindInTree("value")->Find<UIImage>();
    world.Service<Graphics>().m_isOn = isDrawn;
    // The touches lie near the lower left and lower right corners, where the two pedals are, and
    // are held through all frames.
    world.Service<Input>().HoldTouch({100, 100});
    world.Service<Input>().HoldTouch({1200, 100});
    int number = 0;
    const auto frame = [&] {
        // Starts over after 5999, which reads "1:39.9" and "999 m". The last digit of the time
        // changes with each frame, the distance with every sixth.
        number = (number + 1) % 6000;
        char text[32];
        std::snprintf(text, sizeof text, "%d:%02d.%d", number / 3600, number / 60 % 60, number % 10);
        time.SetText(text);
        std::snprintf(text, sizeof text, "%d m", number / 6);
        distance.SetText(text);
        // Runs from full to almost empty over the 6000 numbers and then jumps back to full.
        fuel.SetFillAmount(1 - static_cast<float>(number) / 6000);
        world.Frame(1 / 60.0);
        if (isDrawn) Gfx::Finish();  // or the picture would still be in the making
    };
    for (int i = 0; i < 120; ++i) frame();
    // Read after the 120 frames of warming up, so what is allocated only once at the beginning is
    // left out of the average.
    const int64_t before = g_allocations;
    for (auto _ : state) frame();
    state.counters["allocations"] =
        static_cast<double>(g_allocations - before) / static_cast<double>(state.iterations());
}
BENCHMARK(RaceInterface)->ArgName("drawn")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond)->UseRealTime();

static void LoadAndFirstPicture(benchmark::State& state) {
    Window::OpenOffscreen(1280, 720);
    for (auto _ : state) {
        // A new world for each iteration, so its making and its end are timed along with the
        // loading. The window is opened once, outside the clock.
        World world;
        const auto screen = ParseTemplate(k_screen, "race");
        Clone(*screen);
        // No game time passes, but the frame still brings up the first picture.
        world.Frame(0);
        Gfx::Finish();
    }
}
BENCHMARK(LoadAndFirstPicture)->Unit(benchmark::kMillisecond)->UseRealTime();
