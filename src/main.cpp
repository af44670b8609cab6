// The program: opens the window, steps the world, and ends it in good order.

#include <fcntl.h>
#include <malloc.h>
#include <sys/file.h>

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <optional>
#include <string>
#include <thread>

#include "engine/audio/Audio.h"
#include "engine/base/Log.h"
#include "engine/base/Random.h"
#include "engine/device/HostInfo.h"
#include "engine/input/Input.h"
#include "engine/physics/Physics.h"
#include "engine/render/Gfx.h"
#include "engine/render/Graphics.h"
#include "engine/render/Window.h"
#include "engine/scene/Layers.h"
#include "engine/scene/Template.h"
#include "engine/ui/UISystem.h"
#include "game/shell/OtherSave.h"
#include "phone/Phone.h"
#include "platform/core/DeletedAccount.h"
#include "tools/automation/GameFacts.h"
#include "tools/automation/Server.h"
#include "tools/automation/VorlaAppium.h"
#include "tools/capture/Screenshot.h"
#include "tools/debug/DebugTools.h"
#include "tools/ghosts/GhostBaker.h"
#include "tools/ghosts/StageTrial.h"
#include "tools/screens/ScreenPreview.h"
#include "tools/tournaments/TournamentService.h"
#include "ui/framework/Sticky.h"

namespace {

constexpr const char* k_help = R"(Usage: ./play [options]
  --headless         without a window
  --frames N         end after N frames; without a window they run as fast as they can
  --picture FILE     save the last frame as a PNG picture
  --scene NAME       start in another scene than "Boot"
  --phone=FILE       how the simulated phone answers: see src/phone/Phone.h
  --automation       let programs on this machine play: see docs/automation.md
  --test-screens     instead of the game, a screen for each service of the phone, to try it by hand
  --debug-panel      a panel over the game, with a section for each of its managers
  --capture          keys for pictures and films: see src/tools/capture/Screenshot.h
  --tournaments      race in seasons against others, whom the phone's server plays:
                     see docs/tournaments.md
  --bake-ghosts      record the ghosts that come with the game anew, and end;
                     the name of a stage or of a ghost behind it means only those
  --try-stage NAME   drive a stage with every truck, from clumsily to carefully, and
                     tell how it went; a truck's name behind it means only that one,
                     and PICTURES=FOLDER leaves there what was seen
  --try-career       drive all stages in their order, with the trucks won on the way
  --screen NAME      open a screen, popup or overlay with sample values, and show each
                     change of its files at once; with --picture FILE it draws that
                     in three shapes of the screen and ends, also without a display
  -reset             forget all progress and settings
  -skiptutorial      leave out the introduction
  -unlockAll         open all trucks and stages
  -language CODE     EN, DE, FR, ES, PT-BR, RU
)";

constexpr int k_usualRate = 60;  // frames a second while nobody asked for another
constexpr double k_hurriedRate = 30;
constexpr auto k_pausedSleep = std::chrono::milliseconds(200);  // often enough to hear that the game is back

struct Options {
    bool isHeadless = false;
    bool isAutomated = false;
    bool hasTournaments = false;
    bool areTestScreens = false;
    bool hasDebugPanel = false;
    bool hasCaptureKeys = false;
    long frames = 0;  // 0: until somebody quits
    std::string picture;
    std::string scene = "Boot";
    std::optional<std::string> ghosts;   // by name; empty: all
    std::string stageToTry, truckToTry;  // no truck: all
    bool isCareerTried = false;
    std::string screen;  // to look at
};

// What begins with a single dash is left to the game: see Game::Platform.
std::optional<Options> ReadOptions(const std::vector<std::string>& arguments) {
    Options options;
    for (size_t i = 0; i < arguments.size(); ++i) {
        const std::string& name = arguments[i];
        const bool hasValue = i + 1 < arguments.size();
        if (name == "--headless") {
            options.isHeadless = true;
        } else if (name == "--automation") {
            options.isAutomated = true;
        } else if (name == "--tournaments") {
            options.hasTournaments = true;
        } else if (name == "--test-screens") {
            options.areTestScreens = true;
            options.scene = "VorlaPlatformBoot";
        } else if (name == "--debug-panel") {
            options.hasDebugPanel = true;
        } else if (name == "--capture") {
            options.hasCaptureKeys = true;
        } else if (name == "--frames" && hasValue && std::atol(arguments[i + 1].c_str()) > 0) {
            options.frames = std::atol(arguments[++i].c_str());
        } else if (name == "--picture" && hasValue) {
            options.picture = arguments[++i];
        } else if (name == "--scene" && hasValue) {
            options.scene = arguments[++i];
        } else if (name == "--try-career") {
            options.isCareerTried = true;
        } else if (name == "--screen" && hasValue) {
            options.screen = arguments[++i];
        } else if (name == "--bake-ghosts") {
            options.ghosts = hasValue ? arguments[++i] : "";
        } else if (name == "--try-stage" && hasValue) {
            options.stageToTry = arguments[++i];
            if (i + 1 < arguments.size()) options.truckToTry = arguments[++i];
        } else if (name.starts_with("--") && !name.starts_with("--host=") && !name.starts_with("--phone=")) {
            if (name != "--help") std::fprintf(stderr, "'%s' can't be understood.\n", name.c_str());
            return std::nullopt;
        }
    }
    return options;
}

// Two games that save into one folder would undo each other's progress. The
// folder is ours until the program ends, however it ends.
bool TakeDataFolder() {
    const std::string& folder = TheHost().dataFolder;
    std::error_code ignored;  // without a folder nothing is saved, which the log tells
    std::filesystem::create_directories(folder, ignored);
    const int file = open((folder + "/lock").c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
    if (file < 0) return true;
    const auto isOurs = [file] { return flock(file, LOCK_EX | LOCK_NB) == 0 || errno != EWOULDBLOCK; };
    constexpr int k_tries = 50;  // for one that is just ending
    for (int i = 0; i < k_tries; ++i) {
        if (isOurs()) return true;
        std::this_thread::sleep_for(std::chrono::milliseconds(100));
    }
    return false;
}

// A headless game can still draw when somebody may ask for a picture.
void OpenWindow(const Options& options) {
    if (options.isHeadless) {
        setenv("SDL_VIDEODRIVER", "offscreen", 1);
        setenv("SDL_AUDIODRIVER", "dummy", 1);
        if (options.picture.empty() && !options.isAutomated) return;
    }
    Window::Open({.isVisible = !options.isHeadless});

    HostInfo& host = TheHost();
    const Gfx::Card card = Gfx::GetCard();
    host.gpu = card.name;
    host.gpuMaker = card.maker;
    host.graphicsApi = card.api;
    host.screenWidth = Gfx::ScreenWidth();
    host.screenHeight = Gfx::ScreenHeight();
}

RXW::Server* StartAutomation(World& world) {
    Object& object = Object::Create("Automation");
    world.KeepAcrossScenes(object);
    object.Add<RXW::Sticky>([](RXW::Sticky& sticky) { sticky.m_sUniqueGuid = "7a0f2f0e-6e0c-4c57-9f0e-0a3f5f5d5c11"; });
    object.Add<GameFacts>();
    VorlaAppium::Create();
    RXW::Server& server = object.Add<RXW::Server>();
    if (!server.Start()) return nullptr;
    std::printf("automation http://127.0.0.1:%d token %s\n", server.Port(), server.Token().c_str());
    std::fflush(stdout);
    return &server;
}

void Run(World& world, const Options& options, RXW::Server* automation) {
    using Clock = std::chrono::steady_clock;
    Input& input = world.Service<Input>();
    Graphics& graphics = world.Service<Graphics>();
    graphics.m_isOn = !options.isHeadless;  // else only pictures asked for are drawn
    auto last = Clock::now(), due = last;

    for (long frame = 0; !world.IsQuitAsked() && (options.frames == 0 || frame < options.frames); ++frame) {
        if (input.IsPaused()) {  // the race waits, and so does all else that lives in frames
            std::this_thread::sleep_for(k_pausedSleep);
            input.Poll();
            continue;
        }
        const double length = 1.0 / (world.FrameRate() > 0 ? world.FrameRate() : k_usualRate);

        if (!options.picture.empty() && frame + 1 == options.frames) graphics.m_isOn = true;
        // Nobody watches: time may pass as fast as the machine can.
        const bool isHurried = options.isHeadless && (automation ? automation->IsHurrying() : options.frames > 0);
        const double filmed = graphics.m_captureRate > 0 ? 1.0 / graphics.m_captureRate : 0;
        if (isHurried) {
            world.Frame(filmed > 0 ? filmed : 1 / k_hurriedRate);
            last = due = Clock::now();
            continue;
        }
        const auto now = Clock::now();
        // When nobody watches, frames are all alike, and of no length between what clients ask for: what a
        // client does twice happens twice.
        const double ownLength = automation && automation->OwnsTime() ? 0 : length;
        const double passed = filmed > 0 ? filmed : std::chrono::duration<double>(now - last).count();
        world.Frame(options.isHeadless ? ownLength : passed);
        last = now;
        // Behind by more than a frame, the game goes on from here instead of hurrying after it; and frames that
        // clients asked for in between put off the next one by no more than its length.
        const auto step = std::chrono::duration_cast<Clock::duration>(std::chrono::duration<double>(length));
        due = std::clamp(due + step, now, now + step);
        if (graphics.IsNextFrameLarge()) continue;
        if (options.isHeadless && automation)
            automation->SleepUntil(due);
        else
            std::this_thread::sleep_until(due);
    }
}

// One game, from its first scene to its end; another may follow. False when it failed, or the picture asked for is
// missing.
bool Play(World& world, const Options& options) {
    world.Service<Input>();
    world.Service<Audio>();
    world.Service<Physics>();
    world.Service<Graphics>();
    world.Service<UISystem>();
    world.Service<Phone>();
    if (options.hasTournaments) OpenTournaments(world);
    if (options.hasDebugPanel) OpenDebugPanel();
    if (options.hasCaptureKeys) Screenshot::AddKeys();
    LoadSceneFile(options.scene);

    Run(world, options, options.isAutomated ? StartAutomation(world) : nullptr);
    bool isDone = true;
    if (!options.picture.empty() && !OtherSave::StartsAnew()) {
        const auto picture = world.Service<Graphics>().Capture();
        isDone = picture && picture->SaveImage(options.picture);
        if (!isDone) LogError("No picture in " + options.picture);
    }
    world.Quit();
    return isDone && !world.HasFailed();
}

}  // namespace

int main(int argc, char** argv) {
    // Pictures and sounds pass through large blocks while they load. Left alone, the C library soon
    // keeps such blocks for later instead of giving them back.
    mallopt(M_MMAP_THRESHOLD, 1 << 18);
    // The software rasteriser takes and frees megabytes in each frame. Given back to the system every
    // time, they cost as much as the frame itself.
    mallopt(M_TRIM_THRESHOLD, 1 << 25);
    // Else each thread keeps a heap of its own, though they hardly ever ask at the same time.
    mallopt(M_ARENA_MAX, 2);
    SetLaunchArguments({argv + 1, argv + argc});
    const std::optional<Options> options = ReadOptions(TheHost().arguments);
    if (!options) {
        const bool isAsked = std::ranges::count(TheHost().arguments, "--help") > 0;
        std::fputs(k_help, isAsked ? stdout : stderr);
        return isAsked ? EXIT_SUCCESS : EXIT_FAILURE;
    }
    try {
        LayerName(0);  // reads layers.json, without which nothing can be built
        if (options->isCareerTried) return TryCareer() ? EXIT_SUCCESS : EXIT_FAILURE;
        if (!options->stageToTry.empty())
            return TryStage(options->stageToTry, options->truckToTry) ? EXIT_SUCCESS : EXIT_FAILURE;
        if (options->ghosts) return BakeGhosts(*options->ghosts) ? EXIT_SUCCESS : EXIT_FAILURE;
        if (!options->screen.empty())
            return PreviewScreen(options->screen, options->picture) ? EXIT_SUCCESS : EXIT_FAILURE;
    } catch (const std::exception& error) {  // no window, no room, no trucks
        LogError(error.what());
        return EXIT_FAILURE;
    }
    TheRandom().Seed(static_cast<int32_t>(std::chrono::system_clock::now().time_since_epoch().count()));

    if (FindAssetFile("scenes/" + options->scene, ".xml").empty()) {
        LogError("There is no scene '" + options->scene + "' in " + AssetFolder());
        return EXIT_FAILURE;
    }
    if (options->areTestScreens) {  // what is bought and stored there isn't the player's
        TheHost().dataFolder += "/test-screens";
        TheHost().phoneFolder = TheHost().dataFolder + "/phone";
    }
    if (!TakeDataFolder()) {
        LogError("Another game already plays with " + TheHost().dataFolder + "; GAME_DATA can name another folder");
        return EXIT_FAILURE;
    }
    if (std::ranges::count(TheHost().arguments, "-reset") > 0) DeletedAccount::Mark();
    DeletedAccount::Finish();
    try {
        OpenWindow(*options);
    } catch (const std::exception& error) {
        LogError(error.what());
        return EXIT_FAILURE;
    }
    bool isDone = true, startsAnew = true;
    while (startsAnew) {
        {
            World world;
            isDone = Play(world, *options);
            startsAnew = OtherSave::StartsAnew();
        }
        DeletedAccount::Finish();
        std::erase(TheHost().arguments, "-reset");  // that is done
    }
    Window::Close();
    return isDone ? EXIT_SUCCESS : EXIT_FAILURE;
}
