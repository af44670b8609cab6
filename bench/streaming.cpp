// A race along 3 km of hills and checkpoints, without drawing. What counts is
// the slowest frame: it lays out ground ahead, and no player may feel it.

#include <benchmark/benchmark.h>

#include <ctime>

#include "engine/scene/World.h"
#include "game/track/Level.h"
#include "game/track/StageFile.h"

namespace {

std::string LongStage() {
    std::string sections;
    const char* surfaces[] = {"Sand", "Tarmac", "Mud", "Ice", "Snow"};
    for (int i = 0; i < 30; ++i) {
        sections += std::string(R"({ "hill": [[0,0],[20,4],[45,-2],[70,3],[90,0]], "surfaceType": ")") +
                    surfaces[i % 5] + R"(" }, { "type": "Checkpoint" },)";
    }
    return R"({ "addNoise": true, "sections": [)" + sections + R"({ "type": "FinishLine" } ] })";
}

// Of this thread: others may hold the processor, and pictures are read beside the game.
double OwnSeconds() {
    timespec time{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return static_cast<double>(time.tv_sec) + 1e-9 * static_cast<double>(time.tv_nsec);
}

void Streaming(benchmark::State& state) {
    double slowest = 0;
    for (auto _ : state) {
        World world;
        const std::unique_ptr<Object> stage = ParseStage(LongStage(), "Long.json");
        Level& level = *Clone(*stage).Find<Level>();
        level.CreateInitializeTasks().ExecuteNow();
        level.CreateStartTasks().QueueExecution();
        while (!level.IsInitiated()) world.Frame(0.02);
        world.Frame(0.02);
        for (float x = 0; x < level.GetLevelDistance(); x += 0.3f) {  // 18 m/s
            level.m_playerPosition = x;
            const double before = OwnSeconds();
            world.Frame(1.0 / 60);
            slowest = std::max(slowest, 1000 * (OwnSeconds() - before));
        }
    }
    state.counters["slowest_frame_ms"] = slowest;
}
BENCHMARK(Streaming)->Unit(benchmark::kMillisecond);

}  // namespace
