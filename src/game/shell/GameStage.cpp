// Loading stages, as an ordered list of tasks. Between the old stage's end and
// the new one's first task there is no level: Game::Level is none.

#include <algorithm>
#include <utility>

#include "engine/scene/Template.h"
#include "foundation/EventCodes.h"
#include "foundation/EventRouter.h"
#include "game/multiplayer/MultiplayerManager.h"
#include "game/progression/SetLibrary.h"
#include "game/progression/StageInfo.h"
#include "game/shell/Game.h"
#include "game/shell/Player.h"
#include "game/shell/StageLoading.h"
#include "game/track/Level.h"
#include "game/track/StageFile.h"
#include "game/vehicle/Truck.h"
#include "platform/core/VorlaCore.h"
#include "platform/logging/VorlaLoggingController.h"
#include "platform/prefs/VorlaPlayerPrefs.h"
#include "ui/framework/ScreenNames.h"
#include "ui/framework/UIUtils.h"

namespace {

// Holds the m_name of the stage, by which LastLoadedStage finds it again.
constexpr const char* k_lastLoadedStage = "LastLoadedStage";

void UpdateTruck() {
    const Player* player = Game::Player();
    if (Truck* truck = player ? player->LoadedTruck() : nullptr) truck->UpdatePerTruckValues();
}

}  // namespace

// Its listeners get true when a stage was really loaded, and false when the one asked for was
// already there.
Multicast<bool>& Game::OnLevelLoaded() {
    static constexpr PerRun<Multicast<bool>, struct OnLevelLoadedTag> g_onLevelLoaded{};
    return g_onLevelLoaded.Get();
}

// Only queues the work. Whoever has to go on afterwards uses LoadStageThen or listens to
// OnLevelLoaded.
void Game::LoadStage(StageInfo* stage, bool saveAsLastLoadedStage, bool forceLoad) {
    CreateLoadStageTasks(stage, saveAsLastLoadedStage, forceLoad).QueueExecution();
}

void LoadStageThen(StageInfo* stage, bool saveAsLastLoadedStage, bool forceLoad, std::function<void(bool isNew)> goOn) {
    ShowLoadingOverlay(true);
    // Has to be worked out before the queue runs, since by its end the level is the wanted one in
    // any case.
    const bool isNew = forceLoad || !Game::Level() || stage != Game::Level()->StageInfo();
    DelayableScheduler::TaskQueue queue = Game::Get()->CreateLoadStageTasks(stage, saveAsLastLoadedStage, forceLoad);
    queue.AppendTask([isNew, goOn = std::move(goOn)] {
        ShowLoadingOverlay(false);
        goOn(isNew);
    });
    queue.QueueExecution();
}

DelayableScheduler::TaskQueue Game::CreateLoadStageTasks(StageInfo* stage, bool saveAsLastLoadedStage, bool forceLoad) {
    DelayableScheduler::TaskQueue queue;
    // The stage is already there, so the listeners are told and the truck and the selection are
    // refreshed, but nothing is loaded. This is decided when the queue is built, not when it runs.
    if (!forceLoad && stage == m_loadedStageInfo) {
        queue.AppendTask([] {
            OnLevelLoaded()(false);
            UpdateTruck();
        });
        queue.AppendTask([stage] { Game::Player()->SetSelectedStage(stage); });
        return queue;
    }

    queue.AppendTask([stage] {
        if (stage->Initialized()) return;
        VorlaLoggingController::LogError(
            "[Game/StageInfo] Error: StageInfo does not appear to be initialied!  Doublecheck SetLibrary");
        stage->Init(0);
    });
    // From here on the new stage counts as the loaded one although its level isn't there yet. The
    // old one is kept for OnStageFailed to go back to.
    queue.AppendTask([this, stage] { m_stageBefore = std::exchange(m_loadedStageInfo, stage); });
    queue.AppendTask([this] { return LoadEnvironmentAsync(); });
    queue.AppendTask([this, stage, saveAsLastLoadedStage] {
        m_levelToLoad = stage->m_levelName;
        // There is no level from here until LoadLevelAsync has cloned the new one.
        m_level = nullptr;
        m_saveAsLastLoadedStage = saveAsLastLoadedStage;
    });
    queue.AppendTask([this] { return LoadLevelAsync(); });
    queue.AppendTask([this] {
        // The level has to know its stage before its own tasks are made and run below.
        m_level->SetStageInfo(m_loadedStageInfo);
        if (m_saveAsLastLoadedStage) SetLastLoadedStage(m_loadedStageInfo);
        m_levelToLoad.clear();
        m_selectedStageInfo = m_loadedStageInfo;
        if (const Object* camera = FindTemplate("MainCamera")) Clone(*camera);
    });
    // Made inside the task because m_level is still none, or the old level, while the queue is
    // being built. All of the initialising is done before the first start task.
    queue.AppendTask([this] { m_level->CreateInitializeTasks().ExecuteNow(); });
    queue.AppendTask([this] { m_level->CreateStartTasks().ExecuteNow(); });
    queue.AppendTask([] {
        OnLevelLoaded()(true);
        UpdateTruck();
    });
    queue.AppendTask([stage] { Game::Player()->SetSelectedStage(stage); });
    queue.AppendTask([this] { GetWorld().Service<ResourceStore>().UnloadUnused(); });  // of the stage before
    queue.OnFailure([this] { OnStageFailed(); });
    return queue;
}

Routine Game::LoadEnvironmentAsync() {
    const auto scene = LoadSceneFile("Environment");
    co_await Until([&] { return scene->isDone; });
}

Routine Game::LoadLevelAsync() {
    co_await NextFrame();  // the loading screen draws meanwhile
    const Object* stage = FindStage(m_levelToLoad);
    if (!stage) {
        VorlaCore::LogError("Failed to load level: " + m_levelToLoad);
        // Makes the task fail, so that OnStageFailed takes over and the tasks below don't work on
        // a missing level.
        throw std::runtime_error("there is no stage " + m_levelToLoad);
    }
    m_level = Clone(*stage).Find<class Level>();
}

// The stage before comes back, for the main menu needs one behind it. Should that fail, too, nothing
// is loaded, and the next try must not take any stage for loaded.
void Game::OnStageFailed() {
    // Both are emptied, so that the next request isn't taken for a stage already loaded. Say A was
    // loaded and B fails: A is loaded again, with nothing noted as the stage before it. If A fails
    // too, `before` is null and the way leads straight home.
    const StageInfo* failed = std::exchange(m_loadedStageInfo, nullptr);
    StageInfo* before = std::exchange(m_stageBefore, nullptr);
    m_levelToLoad.clear();
    if (class MultiplayerManager* tournaments = MultiplayerManager()) {  // or it would be set up for one
        tournaments->ClearMultiplayerInfo();
        tournaments->SetLastPlayedSinglePlayerLevel(nullptr);
    }
    const auto goHome = [] {
        Player()->ForgetChosenStage();
        ShowLoadingOverlay(false);
        EventRouter::Global().RouteEvent(VorlaUIEventCode::GoToScreen, ScreenNames::MainScreen);
    };
    // The two are the same if a loaded stage was forced to load again; trying it once more would
    // hardly help.
    if (!before || before == failed) return goHome();
    // Needs no force, as m_loadedStageInfo is null by now and the whole list of tasks is run.
    LoadStageThen(before, false, false, [goHome](bool) { goHome(); });
}

void Game::LoadIntroStage() {
    Player()->LoadTruck("Supercar", true);
    // Not stored as the last one loaded, so LastLoadedStage() still names the stage from before.
    LoadStage(IntroStage(), false, false);
}

void Game::LoadHighestUnlockedStage() { LoadStage(SetLibrary()->GetLastUnlockedStage(), true, true); }

void Game::LoadSelectedStage(bool saveAsLastLoadedStage, bool forceLoad) {
    LoadStage(m_selectedStageInfo, saveAsLastLoadedStage, forceLoad);
}

StageInfo* Game::IntroStage() const { return SetLibrary()->FindStageByName(m_introStage); }

StageInfo* Game::LastLoadedStage() {
    const class SetLibrary* stages = SetLibrary();
    // Checked before front() is called below, which an empty list doesn't allow.
    if (!stages || stages->Stages().empty()) return nullptr;
    const std::string first = stages->Stages().front()->m_name;
    return stages->FindStageByName(VorlaPlayerPrefs::GetString(k_lastLoadedStage, first));
}

void Game::SetLastLoadedStage(const StageInfo* stage) {
    if (stage) VorlaPlayerPrefs::SetString(k_lastLoadedStage, stage->m_name);
}

std::string Game::GetFallbackPath(const std::string& path, bool getDefault) {
    const auto& environments = EnumTypeOf(EnvironmentType::Tropical).Members();
    std::string_view longest;
    // The longest name wins, since one may begin with another. If there are both "Tropical" and
    // "TropicalNight", the path "TropicalNight/Sky" must match the second, or "Night" would be
    // left in the rest.
    for (const auto& [name, number] : environments) {
        if (path.starts_with(name) && name.size() > longest.size()) longest = name;
    }
    if (longest.empty()) return path;
    std::string_view instead = environments.front().first;
    if (!getDefault) {
        instead = longest;
        for (const std::string_view variant : {"Night", "Sunset"}) {
            // Cuts the variant off, so "TropicalNight/Sky" becomes "Tropical/Sky". A name without
            // a variant stays whole and the path comes back unchanged. With getDefault the first
            // environment's name is put in its place instead.
            if (longest.ends_with(variant)) instead.remove_suffix(variant.size());
        }
    }
    return std::string(instead).append(path, longest.size());
}
