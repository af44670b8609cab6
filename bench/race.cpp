// The whole game as a player has it: from its start over the first press to the
// end of a race, first seen and then unseen.
#include <malloc.h>
#include <sys/resource.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <functional>
#include <new>
#include <thread>

#include "engine/base/Log.h"
#include "engine/device/HostInfo.h"
#include "engine/render/Gfx.h"
#include "engine/render/Graphics.h"
#include "engine/render/Window.h"
#include "engine/scene/Template.h"
#include "engine/ui/UISystem.h"
#include "foundation/EventRouter.h"
#include "game/progression/SetLibrary.h"
#include "game/progression/StageInfo.h"
#include "game/shell/Game.h"
#include "game/shell/Player.h"
#include "game/track/Level.h"
#include "game/vehicle/TruckController.h"
#include "tools/capture/Screenshot.h"
#include "ui/framework/VorlaScreenManager.h"

// Atomic because operator new runs on all threads. It counts from the start of the program, static
// initialisers included, so only differences between two readings mean something. Direct calls of
// malloc are not in it.
static std::atomic<long> g_allocations = 0;

// Out of line, or the compiler sees free() meet a `new` and warns.
[[gnu::noinline]] void* operator new(size_t size) {
    ++g_allocations;
    if (void* memory = std::malloc(size)) return memory;
    throw std::bad_alloc();
}
// Must match the malloc in operator new above.
[[gnu::noinline]] void operator delete(void* memory) noexcept { std::free(memory); }
[[gnu::noinline]] void operator delete(void* memory, size_t) noexcept { std::free(memory); }

namespace {

constexpr double k_frame = 1.0 / 30;

double Seconds(const std::function<void()>& run) {
    const auto from = std::chrono::steady_clock::now();
    run();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - from).count();
}

// Of all threads together: what else the machine does meanwhile hardly counts.
double ProcessorSeconds(const std::function<void()>& run) {
    // A thread that sleeps or waits adds nothing here, unlike in Seconds.
    const std::clock_t from = std::clock();
    run();
    return static_cast<double>(std::clock() - from) / CLOCKS_PER_SEC;
}

// Asks before each frame, so a condition that already holds costs none. The limit is about 100
// seconds of game time, which pass as fast as the frames can be worked out.
void FramesUntil(World& world, const std::function<bool()>& isThere) {
    for (int i = 0; !isThere(); ++i) {
        if (i > 3000) {
            std::printf("race: the game never got there\n");
            std::exit(EXIT_FAILURE);
        }
        world.Frame(k_frame);
    }
}

// Each pointer is tested before the next call follows it, so the order of the terms must stay.
// During the start some of them may still be null.
bool IsOnTheLine() {
    const VorlaScreenManager* screens = Game::ScreenManager();
    return screens && screens->CurrentScreen() && screens->CurrentScreen()->ScreenName() == ScreenNames::RaceScreen &&
           Game::Level() && Game::Level()->IsInRace();
}

// Needs a level with a truck controller. The wait for Tropical04 in main ends only when both are
// there.
void HoldGas() { Game::Level()->PlayerTruckController()->SetRightInput(true); }

}  // namespace

int main() {
    mallopt(M_MMAP_THRESHOLD, 1 << 18);  // as the program does
    mallopt(M_TRIM_THRESHOLD, 1 << 25);
    mallopt(M_ARENA_MAX, 2);
    SetLogConsole(false);
    Window::OpenOffscreen(1280, 720);
    TheHost().gpu = Gfx::GetCard().name;  // the quality level follows from it
    World world;
    Graphics& graphics = world.Service<Graphics>();
    world.Service<UISystem>();

    // Off for the start, the loading and the first part of the race. Those numbers hold no
    // drawing.
    graphics.m_isOn = false;
    const double start = Seconds([&] {
        LoadSceneFile("Boot");
        FramesUntil(world, [] {
            const VorlaScreenManager* screens = Game::ScreenManager();
            return screens && screens->CurrentScreen();
        });
    });
    std::printf("start to the first screen: %.2f s\n", start);
    Game::Get()->AcceptTermsOfService(false, false, "");
    EventRouter::Global().RouteEvent(VorlaUIEventCode::ClosePopup, PopupNames::TermsOfServicePopup);
    // No stage has been asked for up to here: once the terms are accepted, the game gets to its
    // first race by itself.
    FramesUntil(world, IsOnTheLine);

    const double load = Seconds([&] {
        Game::Get()->LoadStage(Game::SetLibrary()->FindStageByName("Tropical04"), false, true);
        FramesUntil(world, [] {
            const Level* level = Game::Level();
            // The level from before may still be the current one and be initiated, so the name is
            // compared too.
            return level && level->IsInitiated() && level->StageInfo()->m_name == "Tropical04" &&
                   level->PlayerTruckController();
        });
    });
    std::printf("stage chosen to truck on the line: %.2f s\n", load);

    Game::Level()->SetupRace();
    world.Frame(k_frame);
    Game::Level()->StartRace();
    // Sets the gas before each frame, so the truck is driven through all measurements that follow.
    const auto drive = [&](int frames) {
        for (int i = 0; i < frames; ++i) {
            HoldGas();
            world.Frame(k_frame);
        }
    };
    drive(60);                                                    // everything has been seen once
    std::this_thread::sleep_for(std::chrono::milliseconds(500));  // other threads still read pictures
    const double unseen = ProcessorSeconds([&] { drive(150); });
    // 150 frames are 5 seconds of race. If they take 0.5 seconds of processor time, this prints
    // 10.
    std::printf("race without drawing: %.0f times real time\n", 150 * k_frame / unseen);

    graphics.m_isOn = true;
    // The first drawn frames may load and build what later ones reuse, so they stay out of the
    // count.
    drive(10);
    const long before = g_allocations;
    const double seen = Seconds([&] {
        drive(60);
        // Waits once for all 60 pictures, so the average includes drawing still under way after
        // the last frame.
        Gfx::Finish();
    });
    std::printf("frame at 1280 x 720 with the interface: %.1f ms\n", 1000 * seen / 60);
    std::printf("allocations a frame: %.1f\n", static_cast<double>(g_allocations - before) / 60);

    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    // Linux gives ru_maxrss in KiB, so 204800 prints as 200 MB. It is the highest value since the
    // process began, loading included.
    std::printf("peak memory in a race: %ld MB\n", usage.ru_maxrss / 1024);

    Screenshot::AddKeys();
    graphics.CaptureFrame(2, {});  // as while the stage loads
    drive(10);
    double longest = 0;
    for (int i = 0; i < 30; ++i) {
        // Asked for at the eleventh of 30 frames, so that work which the screenshot leaves to
        // later frames is caught as well.
        if (i == 10) world.Find<Screenshot>()->screenGrab = true;
        // Each frame is finished by itself here, or its drawing could be charged to the next one.
        longest = std::max(longest, Seconds([&] {
                               drive(1);
                               Gfx::Finish();
                           }));
    }
    std::printf("longest frame around a screenshot of twice the size: %.0f ms\n", 1000 * longest);
    // Gets the numbers out before the world is torn down at the end of main. Into a pipe they
    // would otherwise go only at exit.
    std::fflush(stdout);
}
