// A race-like frame at 1280 x 720, and what it allocates. On a machine without
// a graphics card this measures Mesa's software rasteriser, which is the point.
#include <benchmark/benchmark.h>

#include <atomic>
#include <cstdlib>
#include <new>

#include "../tests/engine/render/Beach.h"
#include "engine/render/Graphics.h"
#include "engine/render/Window.h"

static std::atomic<int64_t> g_allocations = 0;

// Out of line, or the compiler sees free() meet a `new` and warns.
[[gnu::noinline]] void* operator new(size_t size) {
    ++g_allocations;
    if (void* memory = std::malloc(size)) return memory;
    throw std::bad_alloc();
}
[[gnu::noinline]] void operator delete(void* memory) noexcept { std::free(memory); }
[[gnu::noinline]] void operator delete(void* memory, size_t) noexcept { std::free(memory); }

static void RaceFrame(benchmark::State& state) {
    Window::OpenOffscreen(1280, 720);
    World world;
    Beach beach(world);
    float x = 0;
    int64_t allocations = 0;
    const auto frame = [&] {
        const int64_t before = g_allocations;
        beach.LookAt(x);
        x = x > 5 ? 0 : x + 0.1f;  // the truck stays in the picture
        world.Frame(1 / 60.0);
        Gfx::Finish();  // or the picture would still be in the making
        allocations += g_allocations - before;
    };
    for (int i = 0; i < 120; ++i) frame();
    allocations = 0;
    for (auto _ : state) frame();
    const auto& counts = world.Service<Graphics>().LastFrame();
    state.counters["draws"] = counts.draws;
    state.counters["triangles"] = counts.triangles;
    state.counters["allocations"] = static_cast<double>(allocations) / static_cast<double>(state.iterations());
}
BENCHMARK(RaceFrame)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->UseRealTime();
