// What the ground of the game costs: an event that five parts hear, and the
// core with its texts, which the start waits for.
#include <benchmark/benchmark.h>
#include <unistd.h>

#include <filesystem>

#include "engine/base/Files.h"
#include "engine/base/Log.h"
#include "engine/device/HostInfo.h"
#include "foundation/EventCodes.h"
#include "foundation/EventSubscriptions.h"
#include "platform/core/VorlaCore.h"

namespace {

void EventToFiveHandlers(benchmark::State& state) {
    World world;
    EventRouter& router = EventRouter::Global();
    int heard = 0;
    // Declared after the counter and so destroyed before it: the handlers write to heard by
    // reference.
    std::vector<RouterSubscription> subscriptions;
    for (int i = 0; i < 5; ++i) {
        subscriptions.emplace_back(
            router, [&] { ++heard; }, std::vector<EnumValue>{GameEventCode::Level_Reset});
    }
    for (auto _ : state) router.RouteEvent(GameEventCode::Level_Reset, 1);
    // Makes the count a used result, or the compiler might drop the increments.
    benchmark::DoNotOptimize(heard);
}
BENCHMARK(EventToFiveHandlers);

void CoreAndTexts(benchmark::State& state) {
    // The process id keeps two runs at the same time from sharing a folder that each deletes at
    // its end.
    const std::filesystem::path folder = std::filesystem::temp_directory_path() / ("bench" + std::to_string(getpid()));
    TheHost().dataFolder = folder.string();
    SetLogConsole(false);
    for (auto _ : state) {
        // Made inside the timed loop, so building and tearing down the world count as well.
        World world;
        VorlaCore::Create();
        benchmark::DoNotOptimize(VorlaCore::Localise("BUTTON_OK"));
    }
    // Has to come before the removal: a write still under way could meet a missing folder.
    FinishWriting();
    std::filesystem::remove_all(folder);
}
BENCHMARK(CoreAndTexts)->Unit(benchmark::kMillisecond);

}  // namespace
