// What a frame costs before the game does anything in it.
#include <benchmark/benchmark.h>

#include "engine/scene/Component.h"
#include "engine/scene/Object.h"
#include "engine/scene/World.h"

namespace {

// Overrides nothing, so what Ticking takes beyond this is the price of 1000 OnFrame calls.
class Idle : public Component {};
COMPONENT(Idle)

class Ticking : public Component {
public:
    int m_frames = 0;
    void OnFrame() override { ++m_frames; }
};
COMPONENT(Ticking)

template <class T>
void FrameOf1000(benchmark::State& state) {
    World world;
    for (int i = 0; i < 1000; ++i) Object::Create("Thing").Add<T>();
    // Work that new objects cause only in their first frame is done here, before the clock runs.
    world.Frame(World::k_step);
    for (auto _ : state) world.Frame(World::k_step);
}

}  // namespace

BENCHMARK(FrameOf1000<Idle>)->Unit(benchmark::kMicrosecond);
BENCHMARK(FrameOf1000<Ticking>)->Unit(benchmark::kMicrosecond);
