#include "tools/ghosts/GhostBaker.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <limits>
#include <regex>
#include <utility>

#include "engine/base/Files.h"
#include "engine/base/TextForms.h"
#include "game/ghosts/RaceRecorder.h"
#include "game/ghosts/ReplayDescription.h"
#include "game/ghosts/StageDriver.h"
#include "game/progression/StageInfo.h"
#include "game/track/Level.h"
#include "game/vehicle/TruckController.h"
#include "tools/ghosts/Racing.h"

namespace {

// s. Closer takes minutes on lively stages, and nothing is lost: the record follows the run.
constexpr float k_exact = 0.12f;
constexpr int k_stepsBehindTheLine = 20;

struct Run {
    bool isDone = false;  // alive where it was meant to end
    bool isDead = false;
    float time = 0;    // s
    int distance = 0;  // m
    std::string ghost;
};

struct End {
    int distance = std::numeric_limits<int>::max();  // m, or else the finish
    float time = 100;                                // s; whoever needs longer is stuck
};

// The recorder notes each place with the clock of the step after it, but for the finish. These ghosts shall be on time.
std::string InTime(const std::string& ghost) {
    const auto run = RaceRecorder::ExtractData(ghost, true);
    if (!run) return ghost;
    const int32_t step = RaceData::Sample::QuantizeTime(World::k_step);
    int32_t last = 0;
    for (RaceData::Sample& sample : run->m_samples) {
        const int32_t since = sample.m_quantizedTime - std::exchange(last, sample.m_quantizedTime);
        if (since >= RaceData::Sample::k_quantizedSamplePeriod) sample.m_quantizedTime -= step;
    }
    return run->Write();
}

Run Race(Racing& racing, const StageDriver::Style& style, int upgrades, const End& end) {
    racing.PutOnTheLine(upgrades);
    StageDriver driver(style);
    Level& level = racing.GetLevel();
    TruckController& truck = racing.Truck();
    level.StartRace();
    const auto isThere = [&] {
        return level.PlayerHasFinished() || truck.CourseDistance() >= static_cast<float>(end.distance);
    };
    while (!isThere() && !truck.IsDead() && level.RaceTime() < end.time) {
        driver.Drive(truck, level);
        racing.Step();
    }
    RaceRecorder& recorder = *level.PlayerRaceRecorder();
    const bool isDead = truck.IsDead();
    const bool isDone = isThere() && !isDead;
    if (isDone && level.PlayerHasFinished()) {
        // Of a recording the last 0.2 s are left to physics, which would bring the ghost late over the line.
        recorder.SetEnabled(true);
        for (int i = 0; i < k_stepsBehindTheLine; ++i) racing.Step();
    }
    recorder.SetEnabled(false);
    return {isDone, isDead, recorder.RaceTime(), recorder.RaceDistance(), InTime(recorder.Data())};
}

// The smallest value within the range, to `step`, that makes it too slow; the end of the range if none does.
template <class F>
float FindLimit(float good, float slow, float step, const F& isTooSlow) {
    while (std::abs(slow - good) > step) {
        const float middle = (good + slow) / 2;
        (isTooSlow(middle) ? slow : good) = middle;
    }
    return slow;
}

// Who drives as newcomers do, so that they see him nearly all the way: at full speed, until he
// stops where his mark is, or rolls out before the finish.
Run MeetFirstMark(Racing& racing, const StageInfo::Ghost& mark) {
    Run best;
    for (const float speed : {100.0f, 14.0f, 13.0f, 12.0f, 11.0f, 10.0f, 9.0f, 8.0f, 7.0f, 6.0f}) {
        if (!mark.m_completedStage) {
            best = Race(racing, {.topSpeed = speed}, 0, {.distance = mark.m_distance});
        } else {
            constexpr float k_longestRollOut = 90;
            FindLimit(0, k_longestRollOut, 1, [&](float metres) {
                const Run run = Race(racing, {speed, metres}, 0, {});
                if (run.isDone) best = run;
                return !run.isDone || run.time > mark.m_time;
            });
        }
        if (best.isDone) break;
    }
    return best;
}

// Who comes in at the mark: in the weakest truck that can, held back as much as it takes.
Run MeetMark(Racing& racing, const StageInfo::Ghost& mark) {
    Run best;
    for (const int upgrades : {0, 1, 3, 6, 9}) {
        // Whoever crashes drives too fast, whoever gets stuck too slowly.
        const auto isTooSlow = [&](const StageDriver::Style& style) {
            const Run run = Race(racing, style, upgrades, {.time = mark.m_time * 1.2f});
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

bool BakeGhosts(std::string_view name) {
    setenv("SDL_AUDIODRIVER", "dummy", 1);  // as fast as it can, so there is nothing to hear
    SetLogConsole(true, LogKind::Error);
    Racing racing;
    bool areAllThere = true, isAnyMeant = false;
    std::printf("%-14s %-12s %8s %8s\n", "stage", "truck", "mark", "driven");
    for (const Ref<StageInfo>& stage : racing.Stages()) {
        if (name.empty() && !stage->IsAvailableInCurrentGameState()) continue;  // has none, such as the Playground
        for (size_t i = 0; i < stage->m_ghosts.size(); ++i) {
            StageInfo::Ghost record = stage->m_ghosts[i];
            if (!name.empty() && stage->m_name != name && record.m_resourceName != name) continue;
            isAnyMeant = true;
            if (!racing.Load(*stage, record.m_truckType)) {
                areAllThere = false;
                continue;
            }
            const Run run = i == 0 ? MeetFirstMark(racing, record) : MeetMark(racing, record);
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
    if (!isAnyMeant) LogError("There is no stage and no ghost '" + std::string(name) + "'");
    return areAllThere && isAnyMeant;
}
