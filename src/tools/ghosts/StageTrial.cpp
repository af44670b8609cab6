/*
 * Races scripted drivers over stages and prints a line for each drive. Both entry points end in
 * Drive, which runs one driver from the line until he finishes, runs out of time or has died too
 * often, and sums it up as a Trial. TryStage loads one stage for each wanted truck and sends the
 * whole list of drivers over it; Career goes through the stages in order and races for the goals
 * that open stages and trucks. The level and truck in use belong to Racing, so a Load has to come
 * before a Drive, and drives share that level one after the other.
 */
#include "tools/ghosts/StageTrial.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <vector>

#include "engine/base/Enum.h"
#include "engine/base/Log.h"
#include "engine/base/TextForms.h"
#include "engine/render/Camera.h"
#include "engine/render/Gfx.h"
#include "engine/render/Graphics.h"
#include "engine/render/Window.h"
#include "engine/scene/Template.h"
#include "game/ghosts/ReplayManager.h"
#include "game/ghosts/StageDriver.h"
#include "game/presentation/Scenery.h"
#include "game/progression/SetLibrary.h"
#include "game/progression/StageInfo.h"
#include "game/shell/Game.h"
#include "game/shell/Player.h"
#include "game/track/Level.h"
#include "game/track/props/PropObject.h"
#include "game/vehicle/Truck.h"
#include "game/vehicle/TruckController.h"
#include "game/vehicle/TruckLibrary.h"
#include "tools/ghosts/Racing.h"

namespace {

constexpr float k_patience = 600;  // s on the clock; whoever needs longer is stuck
constexpr size_t k_mostDeaths = 25;
constexpr int k_longWait = 300;  // steps without getting ahead
constexpr int k_hop = 20;        // steps; who is longer in the air flies

constexpr int k_hesitant = 6;  // drivers who hesitate; together they stop every 4 m

std::vector<StageDriver::Style> Drivers() {
    using Manner = StageDriver::Manner;
    std::vector<StageDriver::Style> drivers{{.manner = Manner::GasHeld}, {.manner = Manner::GasOnGround}, {}};
    for (int who = 1; who <= k_hesitant; ++who) drivers.push_back({.hesitation = who});
    return drivers;
}

std::string NameOf(const StageDriver::Style& style) {
    // Hesitation goes before manner, so the third of them is called Hesitant3 whatever his manner.
    return style.hesitation ? "Hesitant" + std::to_string(style.hesitation) : EnumName(style.manner);
}

bool IsCareful(const StageDriver::Style& style) {
    return !style.hesitation && style.manner == StageDriver::Manner::Careful;
}

struct Trial {
    bool hasFinished = false;
    float time = 0, emptiest = 1;  // s; part of a full tank
    float seen = 0;                // part of the time that the ghost was in the picture
    int coins = 0;
    int calmSteps = 0;   // the longest stretch of nothing but road,
    float calmFrom = 0;  // and where it began, in m
    std::string deaths;
    bool hasHung = false;  // neither pedal brought the truck on
    // Deaths don't spoil a trial as long as he arrives, but one hang does, even if he finishes
    // after it.
    bool IsGood() const { return hasFinished && !hasHung; }
};

// Whether there is anything to do or to see but the road.
bool IsEventful(const TruckController& truck, const Level& level) {
    constexpr float k_near = 8;  // metres
    const float x = truck.PlayerPosition();
    for (const LevelSection& section : level.m_levelSections) {
        const bool isPlain = section.m_type == LevelSection::LevelSectionType::Hill ||
                             section.m_type == LevelSection::LevelSectionType::Checkpoint;
        // Counts from 8 m before the section to its end: one from 100 to 130 m is eventful for x
        // over 92 and under 130.
        if (!isPlain && x > section.m_startPos.x - k_near && x < section.m_endPos.x) return true;
    }
    return truck.IsInWater() || std::ranges::any_of(level.m_props, [x](const Ref<PropObject>& prop) {
               return prop && prop->m_master && std::abs(prop->m_master->Position().x - x) < k_near;
           });
}

bool IsInPicture(const TruckController* truck) {
    const Camera* camera = Camera::Main();
    if (!truck || !camera) return false;
    const Vec3 place = camera->WorldToViewport({truck->PlayerPosition(), truck->PlayerHeight(), 0});
    return place.x > 0 && place.x < 1 && place.y > 0 && place.y < 1;
}

// Leaves a picture of every second second.
class Photographer {
public:
    Photographer(Racing& racing, std::string name) : m_racing(&racing), m_name(std::move(name)) {}
    void Step() {
        constexpr int k_every = 100;
        Graphics& graphics = m_racing->GetWorld().Service<Graphics>();
        // The count goes up first, so steps 1 to 98 stay undrawn, step 99 draws, and step 100
        // draws and is saved.
        const int step = ++m_steps % k_every;
        graphics.m_isOn = step == 0 || step == k_every - 1;  // the one before draws what lies in textures
        m_racing->Step();
        if (step == 0)
            Gfx::Screen()->SaveImage(m_name + FormatNumber(m_racing->Truck().PlayerPosition(), "0000") + ".png");
        graphics.m_isOn = false;
    }

private:
    Racing* m_racing;
    std::string m_name;
    int m_steps = 0;
};

// Where a truck hangs.
void TakePicture(Racing& racing) {
    const char* folder = std::getenv("PICTURES");
    if (!folder) return;
    Graphics& graphics = racing.GetWorld().Service<Graphics>();
    graphics.m_isOn = true;
    for (int i = 0; i < 2; ++i) racing.Step();  // the first draws what lies in textures
    graphics.m_isOn = false;
    const std::string place = FormatNumber(racing.Truck().PlayerPosition(), "0000");
    Gfx::Screen()->SaveImage(std::string(folder) + "/" + racing.GetLevel().GetObject().Name() + "-" + place + "-" +
                             Game::Player()->TruckName() + "-hangs.png");
}

Trial Drive(Racing& racing, const StageDriver::Style& style, Photographer* photographer, int upgrades = 0) {
    Level& level = racing.GetLevel();
    level.StageInfo()->ClearPlayerLeaderboardEntry();  // a newcomer, who meets the first ghost
    racing.PutOnTheLine(upgrades);
    TruckController& truck = racing.Truck();
    StageDriver driver(style);
    Trial trial;
    int steps = 0, seenSteps = 0, waiting = 0, calmSteps = 0, flightSteps = 0;
    float furthest = 0, calmFrom = 0;
    size_t deaths = 0;
    // Set on each drive, true or false, because the player stays the same and would keep what the
    // driver before had.
    Game::Player()->SetIsUnlimitedFuel(style.hesitation > 0);  // so that whoever hangs is found before he is dead
    level.StartRace();
    while (!level.PlayerHasFinished() && level.RaceTime() < k_patience && deaths < k_mostDeaths) {
        // A hang is handled like a death: it counts towards the limit, goes on the list with its
        // place, as in 120 m HANGS, and the race starts again.
        if (truck.IsDead() || driver.HasGivenUp()) {
            ++deaths;
            trial.deaths += (deaths > 1 ? ", " : "") + FormatNumber(truck.PlayerPosition(), "0") + " m " +
                            (truck.IsDead() ? EnumName(truck.CauseOfDeath()) : "HANGS");
            if (!truck.IsDead()) {
                trial.hasHung = true;
                TakePicture(racing);
            }
            driver.LearnFrom(truck.PlayerPosition());
            level.Reset(level.CanRespawn());
            for (int i = 0; i < 25; ++i) racing.Step();
            // The reset leaves the level either waiting for a respawn or ready for a new race, and
            // each wants its own start.
            if (level.IsWaitingForRespawnStart())
                level.RespawnStart();
            else
                level.StartRace();
        }
        if (truck.FuelLevel() <= 0) truck.TriggerOutOfFuelDeath();  // as the race screen does
        const bool isAhead = truck.PlayerPosition() > furthest;
        // The mark lies 1 m ahead of the truck, so creeping doesn't count: at 50 m it moves to 51,
        // and the wait runs on until the truck is past that. It isn't taken back on a respawn, so
        // the way made up again counts as waiting too.
        if (isAhead) furthest = truck.PlayerPosition() + 1;
        waiting = isAhead ? 0 : waiting + 1;
        // Equal and not more, so the driver is told once per wait and not on each step after it.
        if (waiting == k_longWait) driver.LearnFrom(truck.PlayerPosition());  // gas alone doesn't help here
        driver.Drive(truck, level);
        if (photographer)
            photographer->Step();
        else
            racing.Step();
        flightSteps = truck.AreWheelsGrounded() ? 0 : flightSteps + 1;
        // Twenty steps in the air still pass for road; the 21st ends the stretch, and the count
        // starts from 0 after the landing.
        const bool isCalm = flightSteps <= k_hop && !IsEventful(truck, level);
        calmSteps = isCalm ? calmSteps + 1 : 0;
        if (calmSteps == 1) calmFrom = truck.PlayerPosition();
        // Compared on each step, so a stretch that lasts to the end of the drive counts as well.
        if (calmSteps > trial.calmSteps) {
            trial.calmSteps = calmSteps;
            trial.calmFrom = calmFrom;
        }
        trial.emptiest = std::min(trial.emptiest, truck.FuelLevel());
        ++steps;
        seenSteps += IsInPicture(level.OpponentTruckController());
    }
    trial.hasFinished = level.PlayerHasFinished();
    trial.time = level.RaceTime();
    trial.coins = level.NormalCurrencyCollected();
    // At least 1, so a race that is over before its first step doesn't divide by 0.
    trial.seen = static_cast<float>(seenSteps) / static_cast<float>(std::max(steps, 1));
    return trial;
}

}  // namespace

bool TryStage(const std::string& name, const std::string& onlyTruck) {
    setenv("SDL_AUDIODRIVER", "dummy", 1);
    SetLogConsole(true, LogKind::Error);
    const char* pictures = std::getenv("PICTURES");
    if (pictures) Window::OpenOffscreen(1280, 720);

    Racing racing;
    if (!onlyTruck.empty() && Game::TruckLibrary()->GetTruckID(onlyTruck) < 0) {
        LogError("There is no truck '" + onlyTruck + "'");
        return false;
    }
    racing.GetWorld().Service<Graphics>().m_isOn = false;  // but for a picture now and then
    ReplayManager& ghosts = racing.GetGame().Add<ReplayManager>();
    const std::vector<Ref<StageInfo>> stages = racing.Stages();
    const auto listed = std::ranges::find(stages, name, [](const Ref<StageInfo>& stage) { return stage->m_levelName; });
    // A file that isn't in the list borrows the record of the first stage; Load gets the file's
    // name separately and builds the level from that.
    StageInfo& stage = listed == stages.end() ? *stages.front() : **listed;
    if (!stage.Leaderboard()) stage.Reset();  // a first stage that this player doesn't have
    // A borrowed record belongs to another course, so its replays are left out.
    if (listed != stages.end()) ghosts.LoadReplays(stage.m_id);

    bool haveAllArrived = true;
    std::printf("%-17s %-12s %-12s %7s %6s %5s %6s %14s  %s\n", "stage", "truck", "driver", "time", "coins", "fuel",
                "ghost", "only road", "deaths");
    for (int type = 0; type < static_cast<int>(VehicleType::NumVehicleTypes); ++type) {
        const std::string truck = EnumName(static_cast<VehicleType>(type));
        if (!onlyTruck.empty() && truck != onlyTruck) continue;
        // Made before the first Load and kept through the scene that each Load brings in.
        if (!Camera::Main()) racing.GetWorld().KeepAcrossScenes(Clone(*FindTemplate("MainCamera")));
        if (!racing.Load(stage, truck, name)) return false;
        for (auto* air : racing.GetWorld().FindAll<EnvironmentParticleColour>())
            air->OnStart();  // the camera is older than the stage
        for (const StageDriver::Style& style : Drivers()) {
            const std::string shown = onlyTruck.empty() ? EnumName(stage.m_recommendedVehicle) : onlyTruck;
            const bool isShown = pictures && IsCareful(style) && truck == shown;
            Photographer photographer(racing, std::string(pictures ? pictures : "") + "/" + name + "-");
            const Trial trial = Drive(racing, style, isShown ? &photographer : nullptr);
            std::printf("%-17s %-12s %-12s %7.2f %6d %3.0f %% %4.0f %% %4.1f s at %4.0f m  %s%s\n", name.c_str(),
                        truck.c_str(), NameOf(style).c_str(), trial.time, trial.coins, 100 * trial.emptiest,
                        100 * trial.seen, trial.calmSteps * World::k_step, trial.calmFrom,
                        trial.hasFinished ? "" : "NEVER ARRIVED ", trial.deaths.c_str());
            std::fflush(stdout);
            // One bad trial makes the result false for good, but the remaining drivers still get
            // their turn.
            haveAllArrived &= trial.IsGood();
        }
    }
    return haveAllArrived;
}

namespace {

// Somebody who goes through the career and has one race after the other for it.
class Career {
public:
    bool Play() {
        m_racing.GetWorld().Service<Graphics>().m_isOn = false;
        m_trucks.DefaultTruck()->SetIsUnlocked(true);  // what the start of the game gives
        std::printf("%-17s %-12s %8s %7s  %s\n", "stage", "truck", "upgrades", "time", "deaths");
        bool isWhole = true;
        for (StageInfo* stage : m_stages.AvailableStages()) {
            if (!stage->IsUnlocked()) {
                for (const UnlockCriterion& goal : stage->m_unlockCriteria) Reach(goal);
                if (stage->CanUnlock()) stage->SetIsUnlocked(true);
            }
            // The order matters: a closed stage isn't raced at all, and Has may run races on other
            // stages to win the truck, so Race loads this one afterwards.
            const bool isDone = stage->IsUnlocked() && Has(stage->m_recommendedVehicle) &&
                                Race(*stage, *m_trucks.GetTruckByType(stage->m_recommendedVehicle), 0);
            if (!isDone) std::printf("%s stays %s\n", stage->m_name.c_str(), stage->IsUnlocked() ? "undone" : "closed");
            isWhole &= isDone;
        }
        // m_hasHung also stands for drives that never arrived, the tries for goals and the
        // hesitant ones included.
        return isWhole && !m_hasHung;
    }

private:
    // Reach and Has call each other: a goal may need a truck that has to be won through a goal of
    // its own. That ends as long as no chain of goals leads back to a truck it started with.
    void Reach(const UnlockCriterion& goal) {
        constexpr int k_mostUpgrades = 4;  // of each part; more isn't paid for by then
        StageInfo& stage = *goal.Stage();
        const VehicleType type = goal.m_vehicle == VehicleType::None ? stage.m_recommendedVehicle : goal.m_vehicle;
        if (!stage.IsUnlocked() || !Has(type)) return;
        // Up to five races, from a truck as bought to level 4. It stops at the first that
        // satisfies the goal, and a goal already satisfied costs none.
        for (int upgrades = 0; upgrades <= k_mostUpgrades && !goal.IsSatisfied(); ++upgrades) {
            Race(stage, *m_trucks.GetTruckByType(type), upgrades);
        }
    }

    // Wins it first, if need be.
    bool Has(VehicleType type) {
        const Truck& truck = *m_trucks.GetTruckByType(type);
        if (!truck.IsUnlocked() && truck.m_unlockCriterion) Reach(*truck.m_unlockCriterion);
        // Asked again and not remembered from above, since a race in Reach may have unlocked the
        // truck meanwhile.
        return truck.IsUnlocked();
    }

    // In a truck as bought those who hesitate go first, for the last drive counts.
    bool Race(StageInfo& stage, const Truck& truck, int upgrades) {
        if (!m_racing.Load(stage, truck.Name())) return false;
        for (int who = 1; upgrades == 0 && who <= k_hesitant; ++who) DriveAndTell(stage, truck, upgrades, who);
        // Drive clears the player's entry before it starts, so what the hesitant ones left there
        // is gone when this one sets off.
        const bool isDone = DriveAndTell(stage, truck, upgrades, 0);
        while (Truck* won = m_trucks.GetPendingTruckUnlock()) {
            won->Unlock();
            std::printf("  wins the %s\n", won->Name().c_str());
        }
        std::fflush(stdout);
        return isDone;
    }

    bool DriveAndTell(const StageInfo& stage, const Truck& truck, int upgrades, int hesitation) {
        const Trial trial = Drive(m_racing, {.hesitation = hesitation}, nullptr, upgrades);
        std::printf("%-17s %-12s %8d %7.2f  %s%s%s\n", stage.m_name.c_str(), truck.Name().c_str(), upgrades, trial.time,
                    hesitation ? "hesitates: " : "", trial.hasFinished ? "" : "NEVER ARRIVED ", trial.deaths.c_str());
        // Arriving after a hang still makes the stage done, but the career as a whole then fails.
        m_hasHung |= !trial.IsGood();
        return trial.hasFinished;
    }

    // Has to be declared before the two libraries, which are fetched from the game that it makes.
    Racing m_racing;
    bool m_hasHung = false;
    SetLibrary& m_stages = *Game::SetLibrary();
    TruckLibrary& m_trucks = *Game::TruckLibrary();
};

}  // namespace

bool TryCareer() {
    // Set before Career is built, since its Racing member starts the game at once.
    setenv("SDL_AUDIODRIVER", "dummy", 1);
    SetLogConsole(true, LogKind::Error);
    return Career().Play();
}
