/*
 * Starts a game in a data folder of its own and puts one truck on one stage, for a driver that is
 * a script. The constructor reads trucks, stages and tuning; Load builds a level, PutOnTheLine
 * makes the run ready, and from there the caller sets the pedals and calls Step once per physics
 * step. PutOnTheLine works on the truck and level that Load left behind, so Load has to come
 * first.
 */
#include "tools/ghosts/Racing.h"

#include <unistd.h>

#include <array>
#include <filesystem>
#include <stdexcept>

#include "engine/base/Files.h"
#include "engine/base/Random.h"
#include "engine/device/HostInfo.h"
#include "engine/input/Input.h"
#include "engine/scene/Template.h"
#include "game/progression/SetLibrary.h"
#include "game/shell/Game.h"
#include "game/shell/Player.h"
#include "game/shell/Save.h"
#include "game/shell/Tuning.h"
#include "game/track/Level.h"
#include "game/track/StageFile.h"
#include "game/vehicle/Truck.h"
#include "game/vehicle/TruckController.h"
#include "game/vehicle/TruckLibrary.h"
#include "platform/prefs/VorlaPlayerPrefs.h"

Racing::DataFolder::DataFolder() {
    // The process number keeps two runs at the same time out of each other's folder.
    TheHost().dataFolder = std::filesystem::temp_directory_path() / ("racing" + std::to_string(getpid()));
}

Racing::DataFolder::~DataFolder() {
    // What is still being written has to land first, or a late file could escape the removal.
    FinishWriting();
    std::filesystem::remove_all(TheHost().dataFolder);
}

Racing::Racing() : m_game(Object::Create("Game")) {
    m_world.Service<Input>();  // hears of Ctrl+C
    m_world.KeepAcrossScenes(m_game);
    VorlaPlayerPrefs::Get();
    VorlaSaveManager::Create<SaveManager>();
    SaveManager::ResetLocal("save", false);
    m_game.Add(*ComponentType::Find("Game"), {}, false);
    m_trucks = &m_game.Add<TruckLibrary>();
    m_stages = &m_game.Add<SetLibrary>();
    m_player = &m_game.Add<Player>();
    if (m_trucks->Trucks().empty() || m_stages->Stages().empty())
        throw std::runtime_error("Without trucks and stages there is no race");  // what is wrong was told before
    ReadTuning(m_game);
    m_trucks->Init();
    m_stages->Init();
}

std::vector<Ref<StageInfo>> Racing::Stages() const {
    // A copy, so adding the variants leaves the library's own list as it was.
    std::vector<Ref<StageInfo>> stages = m_stages->Stages();
    for (const Ref<StageInfo>& variant : {m_stages->m_level1B, m_stages->m_level1C}) stages.push_back(variant);
    return stages;
}

TruckController& Racing::Truck() { return *m_player->LoadedTruck()->TruckController(); }

bool Racing::Load(StageInfo& stage, const std::string& truck, const std::string& track) {
    const Object* file = FindStage(track.empty() ? stage.m_levelName : track);
    if (!file) return false;
    // As the game does. Of a stage that is only destroyed, ravines would stay and kill whoever is there later.
    const auto scene = LoadSceneFile("Environment");
    while (!scene->isDone) Step();
    m_player->LoadTruck(truck, false);
    m_level = Clone(*file).Find<Level>();
    Game::SetLevel(m_level);
    m_level->SetStageInfo(&stage);
    m_level->CreateInitializeTasks().ExecuteNow();
    m_level->CreateStartTasks().ExecuteNow();
    for (int i = 0; i < 50; ++i) Step();
    return m_level->IsBuilt();
}

void Racing::Step() {
    m_world.Frame(World::k_step);
    // Thrown and not returned, so that it also gets out of loops such as the one in Load that
    // waits for the scene.
    if (m_world.IsQuitAsked()) throw std::runtime_error("Stopped");
}

void Racing::PutOnTheLine(int upgrades) {
    // The same seed before each run gives the same chance events, so drives can be compared.
    TheRandom().Seed(1);
    ::Truck& truck = *m_player->LoadedTruck();
    std::array<int, ::Truck::k_numParts> levels{};
    levels.fill(upgrades);
    truck.ApplyUpgrades(&levels);
    truck.UpdatePerTruckValues();
    m_level->Reset(false);
    for (int i = 0; i < 25; ++i) Step();
}
