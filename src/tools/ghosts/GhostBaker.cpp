#include "tools/ghosts/GhostBaker.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <filesystem>
#include <limits>
#include <regex>

#include "engine/base/Files.h"
#include "engine/base/Random.h"
#include "engine/base/TextForms.h"
#include "engine/device/HostInfo.h"
#include "engine/scene/World.h"
#include "game/ghosts/RaceRecorder.h"
#include "game/ghosts/ReplayDescription.h"
#include "game/progression/SetLibrary.h"
#include "game/shell/Game.h"
#include "game/shell/Player.h"
#include "game/shell/Save.h"
#include "game/track/Level.h"
#include "game/track/StageFile.h"
#include "game/vehicle/Truck.h"
#include "game/vehicle/TruckController.h"
#include "game/vehicle/TruckLibrary.h"
#include "platform/prefs/VorlaPlayerPrefs.h"
#include "tools/ghosts/StageDriver.h"

namespace {

// s. Closer takes minutes on lively stages, and nothing is lost: the record follows the run.
constexpr float k_exact = 0.12f;

struct Run {
    bool isDone = false;  // alive where it was meant to end
    bool isDead = false;
    float time = 0;    // s
    int distance = 0;  // m
    std::string ghost;
};

// A game with just what a race needs, and nothing of the player's.
class Racing {
public:
    Racing() {
        TheHost().dataFolder = std::filesystem::temp_directory_path() / ("ghosts" + std::to_string(getpid()));
        VorlaPlayerPrefs::Get();
        VorlaSaveManager::Create<SaveManager>();
        SaveManager::ResetLocal("save", false);
        m_game.Add(*ComponentType::Find("Game"), {}, false);
        m_trucks = &m_game.Add<TruckLibrary>();
        m_stages = &m_game.Add<SetLibrary>();
        m_player = &m_game.Add<Player>();
        m_trucks->Init();
        m_stages->Init();
    }
    ~Racing() {
        FinishWriting();
        std::filesystem::remove_all(TheHost().dataFolder);
    }

    const std::vector<Ref<StageInfo>>& Stages() const { return m_stages->Stages(); }

    void Load(StageInfo& stage, const std::string& truck) {
        if (m_level) DestroyNow(&m_level->GetObject());
        m_player->LoadTruck(truck, false);
        m_level = Clone(*FindStage(stage.m_levelName)).Find<Level>();
        Game::SetLevel(m_level);
        m_level->SetStageInfo(&stage);
        m_level->CreateInitializeTasks().ExecuteNow();
        m_level->CreateStartTasks().ExecuteNow();
        for (int i = 0; i < 50; ++i) m_world.Frame(World::k_step);
    }

    struct End {
        int distance = std::numeric_limits<int>::max();  // m, or else the finish
        float time = 100;                                // s; whoever needs longer is stuck
    };
    Run Race(const StageDriver::Style& style, int upgrades, const End& end) {
        TheRandom().Seed(1);
        Truck& truck = *m_player->LoadedTruck();
        std::array<int, Truck::k_numParts> levels{};
        levels.fill(upgrades);
        truck.ApplyUpgrades(&levels);
        truck.UpdatePerTruckValues();
        m_level->Reset(false);
        for (int i = 0; i < 25; ++i) m_world.Frame(World::k_step);

        StageDriver driver(style);
        TruckController& controller = *truck.TruckController();
        m_level->StartRace();
        const auto isThere = [&] {
            return m_level->PlayerHasFinished() || controller.CourseDistance() >= static_cast<float>(end.distance);
        };
        while (!isThere() && !controller.IsDead() && m_level->RaceTime() < end.time) {
            driver.Drive(controller, *m_level);
            m_world.Frame(World::k_step);
        }
        RaceRecorder& recorder = *m_level->PlayerRaceRecorder();
        const bool isDead = controller.IsDead();
        const bool isDone = isThere() && !isDead;
        recorder.SetEnabled(false);
        return {isDone, isDead, recorder.RaceTime(), recorder.RaceDistance(), recorder.Data()};
    }

private:
    World m_world;
    Object& m_game = Object::Create("Game");
    TruckLibrary* m_trucks;
    SetLibrary* m_stages;
    Player* m_player;
    Ref<Level> m_level;
};

// The smallest value within the range, to `step`, that makes it too slow; the end of the range if none does.
template <class F>
float FindLimit(float good, float slow, float step, const F& isTooSlow) {
    while (std::abs(slow - good) > step) {
        const float middle = (good + slow) / 2;
        (isTooSlow(middle) ? slow : good) = middle;
    }
    return slow;
}

// The driver who comes in at the mark: in the weakest truck that can, held back as much as it takes.
Run MeetMark(Racing& racing, const StageInfo::Ghost& mark) {
    if (!mark.m_completedStage) {
        Run run;
        for (const float speed : {12.5f, 12.0f, 11.0f, 13.5f, 15.0f, 10.0f, 9.0f, 8.0f, 7.0f, 6.0f, 5.0f}) {
            run = racing.Race({.topSpeed = speed}, 0, {.distance = mark.m_distance});
            if (run.isDone) break;
        }
        return run;
    }
    Run best;
    for (const int upgrades : {0, 1, 3, 6, 9}) {
        // Whoever crashes drives too fast, whoever gets stuck too slowly.
        const auto isTooSlow = [&](const StageDriver::Style& style) {
            const Run run = racing.Race(style, upgrades, {.time = mark.m_time * 1.2f});
            const auto miss = [&](const Run& of) { return std::abs(of.time - mark.m_time); };
            if (run.isDone && (!best.isDone || miss(run) < miss(best))) best = run;
            return !run.isDead && run.time > mark.m_time + k_exact;
        };
        constexpr float k_fastest = 30, k_slowest = 3, k_longestRollOut = 60;
        if (isTooSlow({.topSpeed = k_fastest})) continue;
        float speed =
            FindLimit(k_fastest, k_slowest, 0.1f, [&](float limit) { return isTooSlow({.topSpeed = limit}); });
        for (int i = 0; i < 25 && std::abs(best.time - mark.m_time) > k_exact; ++i) {
            speed += 0.07f;
            FindLimit(0, k_longestRollOut, 0.2f, [&](float metres) { return isTooSlow({speed, metres}); });
        }
        if (best.isDone) return best;
    }
    return best;
}

void SaveGhost(const StageInfo& stage, const StageInfo::Ghost& record, const Run& run) {
    ReplayDescription replay;
    replay.m_distanceCovered = record.m_distance;
    replay.m_timeTaken = record.m_time;
    replay.m_replayType = ReplayType::Vorla;
    replay.m_trackVersion = stage.m_version;
    replay.m_ghostData = run.ghost;
    replay.Serialise(true, AssetFolder() + "/ghosts/" + record.m_resourceName + ".ghost");
}

// In the text, so that comments and layout of the list stay.
void SaveRecord(const StageInfo::Ghost& record) {
    const std::string file = AssetFolder() + "/data/stages.json";
    const std::regex entry(R"(("distance": *)[0-9]+(, *"time": *)[0-9.]+([^{}]*"resourceName": *")" +
                           record.m_resourceName + "\")");
    const std::string now =
        "$01" + std::to_string(record.m_distance) + "$02" + FormatNumber(record.m_time, "0.0#") + "$03";
    WriteFile(file, std::regex_replace(ReadText(file), entry, now));
}

}  // namespace

bool BakeGhosts(std::string_view stageName) {
    setenv("SDL_AUDIODRIVER", "dummy", 1);  // as fast as it can, so there is nothing to hear
    SetLogConsole(true, LogKind::Error);
    Racing racing;
    bool areAllThere = true;
    std::printf("%-14s %-12s %8s %8s\n", "stage", "truck", "mark", "driven");
    for (const Ref<StageInfo>& stage : racing.Stages()) {
        if ((!stageName.empty() && stage->m_name != stageName) || !FindStage(stage->m_levelName)) continue;
        for (StageInfo::Ghost record : stage->m_ghosts) {
            racing.Load(*stage, record.m_truckType);
            const Run run = MeetMark(racing, record);
            std::printf("%-14s %-12s %8.2f %8.2f %s\n", stage->m_name.c_str(), record.m_truckType.c_str(),
                        record.m_time, run.time, run.isDone ? "" : "nobody came through");
            std::fflush(stdout);
            areAllThere &= run.isDone;
            if (!run.isDone) continue;
            record.m_distance = run.distance;
            if (record.m_completedStage) record.m_time = std::round(run.time * 100) / 100;
            SaveGhost(*stage, record, run);
            SaveRecord(record);
        }
    }
    return areAllThere;
}
