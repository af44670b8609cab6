// How long a player looks at the old screen after a press: until the end of the
// frame that first shows the new one, each opened for the first time. And what
// the truck on its plinth costs while the garage is open.
#include <malloc.h>
#include <sys/resource.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>

#include "engine/base/Log.h"
#include "engine/device/HostInfo.h"
#include "engine/render/Gfx.h"
#include "engine/render/Graphics.h"
#include "engine/render/Window.h"
#include "engine/scene/Template.h"
#include "engine/ui/EventSystem.h"
#include "engine/ui/UISystem.h"
#include "foundation/EventRouter.h"
#include "game/presentation/RenderTextureArea.h"
#include "game/shell/Game.h"
#include "game/shell/Player.h"
#include "game/vehicle/Truck.h"
#include "ui/framework/VorlaScreenManager.h"

namespace {

constexpr double k_frame = 1.0 / 30;

// One press: key is searched in the tree below the object named place, and goal is the screen or
// popup that must show afterwards.
struct Step {
    const char *place, *key;
    EnumValue goal;
};
// The order matters, as each press starts from where the one before it led. Store is a popup, so
// closing it has the screen beneath as its goal.
const Step k_road[] = {{"MainScreen", "optionsButton", ScreenNames::Options},
                       {"Options", "accountManagementButton", ScreenNames::AccountScreen},
                       {"AccountScreen", "backButton", ScreenNames::Options},
                       {"Options", "backButton", ScreenNames::MainScreen},
                       {"TopBar", "shopButton", PopupNames::Store},
                       {"Store", "closeButton", ScreenNames::MainScreen},
                       {"TopBar", "levelsButton", ScreenNames::LevelSelect},
                       {"LevelSelect", "backButton", ScreenNames::MainScreen},
                       {"TopBar", "vehiclesButton", ScreenNames::VehicleSelect},
                       {"VehicleSelect", "backButton", ScreenNames::MainScreen}};

// False as long as there is no manager or no current screen, so it can be asked from the first
// frame on.
bool IsAt(EnumValue place) {
    const VorlaScreenManager* screens = Game::ScreenManager();
    if (!screens || !screens->CurrentScreen()) return false;
    // The number means something only within its own enum, so the type is compared before the
    // cast.
    if (place.type == &EnumTypeOf(PopupNames{})) return screens->IsPopupOpen(static_cast<PopupNames>(place.number));
    // A popup still open means the screen is not reached yet. Without this test the step that
    // closes the store would be over at once if MainScreen stays current beneath it.
    return screens->CurrentScreen()->ScreenName() == place && !screens->IsAnyPopupOpen();
}

// A frame as the player has it: no shorter than the screen's.
double SecondsOfFrame(World& world) {
    const auto from = std::chrono::steady_clock::now();
    world.Frame(k_frame);
    Gfx::Finish();
    // A frame that took 5 ms still counts as 33.3 ms, one of 50 ms counts in full.
    return std::max(k_frame, std::chrono::duration<double>(std::chrono::steady_clock::now() - from).count());
}

// Of all threads.
double ProcessorSeconds() {
    rusage used{};
    getrusage(RUSAGE_SELF, &used);
    const auto seconds = [](const timeval& time) {
        return static_cast<double>(time.tv_sec) + 1e-6 * static_cast<double>(time.tv_usec);
    };
    // Time in the program and in the kernel, summed over the threads: two of them busy for 10 ms
    // each give 20 ms.
    return seconds(used.ru_utime) + seconds(used.ru_stime);
}

struct FrameCost {
    // The start values are far above a real frame, so the first one measured replaces them. The
    // two minima are kept apart and may come from different frames.
    double time = 1e9, processor = 1e9;  // of the quickest frame, ms
    // Goes on from the minima of earlier calls, so six rounds of 40 frames yield the best of 240.
    void Measure(World& world, int frames) {
        for (int i = 0; i < frames; ++i) {
            const auto from = std::chrono::steady_clock::now();
            const double before = ProcessorSeconds();
            world.Frame(k_frame);
            Gfx::Finish();
            processor = std::min(processor, 1000 * (ProcessorSeconds() - before));
            time = std::min(time,
                            std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - from).count());
        }
    }
};

// By turns, so that a busy machine slows both alike.
void MeasurePreview(World& world) {
    // Needs the area and a last previewed truck to exist. main calls this after the step that
    // leads to VehicleSelect.
    RenderTextureArea& plinth = *Game::RenderTextureArea();
    const std::string truck = Game::Player()->LastPreviewedTruck()->Name();
    FrameCost with, without;
    for (int round = 0; round < 6; ++round) {
        // Shown anew in each round, because the round before ended with Hide.
        plinth.ShowVehicle(truck, 0, "", "", "", false, RenderTextureArea::RenderTarget::Player);
        plinth.ShowBackground("Tropical");
        with.Measure(world, 40);
        plinth.Hide();
        without.Measure(world, 40);
    }
    // The truck's share is the difference of the two minima: 9 ms with it and 7 ms without print
    // as 2.0 ms.
    std::printf("truck in the garage: %.1f ms a frame, %.1f ms of all cores\n", with.time - without.time,
                with.processor - without.processor);
    std::printf("garage without it: %.1f ms a frame, %.1f ms of all cores\n", without.time, without.processor);
}

}  // namespace

int main() {
    // Blocks from 256 KiB up get a mapping of their own, and the heap is trimmed once 32 MiB lie
    // free at its top. Setting these also stops glibc from adjusting the threshold by itself.
    mallopt(M_MMAP_THRESHOLD, 1 << 18);  // as the program does
    mallopt(M_TRIM_THRESHOLD, 1 << 25);
    mallopt(M_ARENA_MAX, 2);
    SetLogConsole(false);
    // Set before the world is made and Boot is loaded, so that the start already finds them.
    TheHost().arguments = {"-skiptutorial", "-unlockAll"};
    Window::OpenOffscreen(1280, 720);
    TheHost().gpu = Gfx::GetCard().name;  // the quality level follows from it
    World world;
    world.Service<Graphics>();
    world.Service<UISystem>();
    LoadSceneFile("Boot");
    // Gives up after 1000 frames, about 33 seconds of game time.
    for (int i = 0; !IsAt(ScreenNames::MainScreen); ++i) {
        if (i == 1000) return std::puts("menus: the game never got there"), EXIT_FAILURE;
        if (IsAt(PopupNames::TermsOfServicePopup)) {
            Game::Get()->AcceptTermsOfService(false, false, "");
            EventRouter::Global().RouteEvent(VorlaUIEventCode::ClosePopup, PopupNames::TermsOfServicePopup);
        }
        world.Frame(k_frame);
    }
    for (const Step& step : k_road) {
        // Two seconds of game time let the last change of screen settle, so that its work is not
        // counted to the next press.
        for (int i = 0; i < 60; ++i) SecondsOfFrame(world);
        Object* place = world.FindObject(step.place);
        Object* key = place ? place->FindInTree(step.key) : nullptr;
        if (!key) return std::printf("menus: there is no %s on %s\n", step.key, step.place), EXIT_FAILURE;
        PointerEvent press;
        EventSystem::Send(*key, UIEventKind::PointerClick, press);
        double seconds = 0;
        // At least one frame runs, as the press shows nothing before it. Three quick frames print
        // as 100 ms, and the waiting ends after three seconds in any case.
        do seconds += SecondsOfFrame(world);
        while (!IsAt(step.goal) && seconds < 3);
        std::printf("%s of %s to the next screen: %.0f ms\n", step.key, step.place, 1000 * seconds);
        if (step.goal == EnumValue(ScreenNames::VehicleSelect)) MeasurePreview(world);
    }
}
