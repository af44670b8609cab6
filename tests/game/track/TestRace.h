/*
 * Boots the whole game inside a test and drives a truck through a stage, one fixed step at a time.
 * The constructor runs the Boot scene until the game reports its start; Load then brings in a
 * truck and a stage through the game's own loading, and LoadText goes on from there to swap the
 * level for one parsed from JSON. One of the two must have run before the level or the truck is
 * asked for. Drive picks the pedals from the truck's state and hands them to Step, which is where
 * the world advances during a race.
 */
#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <memory>
#include <string>
#include <vector>

#include "engine/device/HostInfo.h"
#include "engine/physics/Body.h"
#include "engine/render/Gfx.h"
#include "engine/render/Graphics.h"
#include "engine/render/Material.h"
#include "engine/render/Model.h"
#include "engine/render/Sprite.h"
#include "engine/render/Window.h"
#include "engine/scene/Template.h"
#include "foundation/EventCodes.h"
#include "foundation/EventSubscriptions.h"
#include "game/progression/SetLibrary.h"
#include "game/shell/Game.h"
#include "game/shell/Player.h"
#include "game/track/Level.h"
#include "game/track/StageFile.h"
#include "game/vehicle/Truck.h"
#include "game/vehicle/TruckController.h"
#include "platform/TestPhone.h"

// The whole game, started and ready to race, with somebody at the pedals.
class TestRace {
public:
    // With PICTURES=folder it leaves one there for each second of the race.
    TestRace() {
        if (std::getenv("PICTURES")) Window::OpenOffscreen(1280, 720);
        TheHost().arguments.clear();
        bool hasStarted = false;
        // Subscribed before the scene is loaded, so that the event cannot slip by. The handler
        // writes to a local variable, and the subscription ends with the constructor, as that
        // variable does.
        const RouterSubscription onStart(EventRouter::Global(), [&] { hasStarted = true; }, {BootCodes::BOOT_GameStarted});
        LoadSceneFile("Boot");
        // Gives up after 600 frames of 1/30 s, which is 20 s of game time, so a boot that hangs
        // fails the check below and does not block the run.
        for (int i = 0; i < 600 && !hasStarted; ++i) m_world.Frame(1 / 30.0);
        EXPECT_TRUE(hasStarted);
    }

    void Load(const std::string& stage, const std::string& truck) {
        m_slowAt.clear();
        m_deaths = 0;
        Game::Player()->LoadTruck(truck, false);
        bool isLoaded = false;
        const auto token = Game::OnLevelLoaded().Add([&](bool) { isLoaded = true; });
        // The record is used without a check, so stage must be a name that the set library knows.
        StageInfo* record = Game::SetLibrary()->FindStageByName(stage);
        record->m_levelName = stage;
        Game::Get()->LoadStage(record, false, true);
        for (int i = 0; i < 300 && !isLoaded; ++i) m_world.Frame(1 / 30.0);
        // The handler refers to the local isLoaded and must be gone before this method returns.
        Game::OnLevelLoaded().Remove(token);
        EXPECT_TRUE(isLoaded) << stage;
        m_world.Frame(1 / 30.0);
    }

    // A stage of a test's own, in place of the one that is loaded.
    void LoadText(const std::string& json, const std::string& truck) {
        // An ordinary load comes first because the new level needs what it leaves behind: a loaded
        // truck and a StageInfo record. The record is fetched before the old level is destroyed,
        // as Level() is the way to it.
        Load("Tropical01", truck);
        StageInfo* record = Level().StageInfo();
        DestroyNow(&Level().GetObject());
        m_stage = ParseStage(json, "Test.json");
        // The word class is needed here, since inside TestRace the plain name Level means the
        // method.
        class Level& level = *Clone(*m_stage).Find<class Level>();
        Game::SetLevel(&level);
        level.SetStageInfo(record);
        level.CreateInitializeTasks().ExecuteNow();
        for (int i = 0; i < 10; ++i) m_world.Frame(World::k_step);
        level.CreateStartTasks().ExecuteNow();
        for (int i = 0; i < 10; ++i) m_world.Frame(World::k_step);
        EXPECT_TRUE(level.IsInitiated());
    }

    World& GetWorld() { return m_world; }
    class Level& Level() { return *Game::Level(); }
    TruckController& Truck() { return *Game::Player()->LoadedTruck()->TruckController(); }
    float X() { return Truck().PlayerPosition(); }

    void Step(bool gas, bool brake) {
        if (gas || brake) {  // as the race screen does
            if (!Level().HasRaceStarted()) Level().StartRace();
            if (Level().IsWaitingForRespawnStart()) Level().RespawnStart();
        }
        Truck().SetRightInput(gas);
        Truck().SetLeftInput(brake);
        m_world.Frame(World::k_step);
        TakePicture();
    }
    // A child with some practice: full gas, level in the air, back off when
    // stuck, and slower where it went wrong before.
    void Drive() {
        const float x = X();
        if (Level().PlayerIsDead()) {
            m_slowAt.push_back(x);
            ++m_deaths;
            Level().Reset(Level().CanRespawn());
            return;
        }
        // Counts steps in a row that moved the truck less than 2 cm; a single faster step starts
        // the count again. More than 100 of them make the driver back off.
        m_stuck = std::abs(x - m_lastX) < 0.02f ? m_stuck + 1 : 0;
        m_lastX = x;
        using Type = LevelSection::LevelSectionType;
        if (On(Type::Loop)) return Step(true, false);
        if (const LevelSection* section = On(Type::SeeSawSmash)) return PassSeeSawSmash(section->m_startPos);
        if (m_stuck > 100) {
            m_reversing = 75;
            m_stuck = 0;
            m_slowAt.clear();  // being careful didn't help
        }
        // The count is lowered before it is tested, so 75 gives 74 steps of braking, the first of
        // them in the very step that found the truck stuck.
        if (m_reversing > 0 && --m_reversing > 0) return Step(false, true);

        // Brings the angle into the range from -180 to 180, so that 350 degrees counts as a tilt
        // of -10 and whole turns from earlier flips drop out.
        const float tilt = std::remainder(Truck().RigidBodyNear()->Angle(), 360.0f);
        if (!Truck().AreWheelsGrounded() && std::abs(tilt) > 12) return Step(tilt < 0, tilt > 0);
        const float wanted = std::ranges::any_of(m_slowAt, [&](float at) { return at - 20 < x && x < at + 5; }) ? 6.0f : 50.0f;
        const float speed = Truck().RigidBodyNear()->Velocity().x;
        Step(speed < wanted, speed > wanted + 1.5f);
    }
    int Deaths() const { return m_deaths; }

private:
    const LevelSection* On(LevelSection::LevelSectionType type) {
        for (const LevelSection& section : Level().m_levelSections) {
            if (section.m_type == type && X() > section.m_startPos.x && X() < section.m_endPos.x) return &section;
        }
        return nullptr;
    }
    // Waits on the lift until the gate opens, then on the button until the arm lies.
    void PassSeeSawSmash(Vec3 start) {
        const auto angle = [&](const char* part) { return m_world.FindObject(part)->Find<Body>()->Angle(); };
        const float x = X() - start.x, y = Truck().PlayerHeight() - start.y;
        // Both conditions must hold before the truck leaves the lift: it is down at -23.7 or
        // lower, and the gate has turned by 80 degrees. Past 14 m the gate no longer matters, and
        // past 54 m neither does the arm.
        if (x < 14 && (y > -23.7f || angle("GatePlayer") < 80)) StopAt(start.x + 6.5f);
        else if (x < 54 && angle("ArmPlayer") < 28) StopAt(start.x + 49);
        else Step(true, false);
    }
    void StopAt(float x) {
        const float left = x - X(), now = Truck().RigidBodyNear()->Velocity().x;
        const float wanted = left < 0.5f ? 0 : std::min(9.0f, std::sqrt(6 * left));
        Step(now < wanted - 0.2f, now > wanted + 0.3f);
    }

    void TakePicture() {
        const char* folder = std::getenv("PICTURES");
        if (!folder) return;
        const bool isDue = ++m_steps % 50 == 0;
        // Step calls this after its frame, so the switch acts on the next one. Turned on at step
        // 49, it has frame 50 drawn, which is then saved; the other frames but the one after it go
        // undrawn.
        m_world.Service<Graphics>().m_isOn = isDue || m_steps % 50 == 49;
        if (!isDue) return;
        const std::string name = Level().StageInfo()->m_name + Game::Player()->TruckName() + std::to_string(1000 + m_steps / 50);
        Gfx::Screen()->SaveImage(std::string(folder) + "/" + name + ".png");
    }

    int m_steps = 0;
    TestPhone m_phone;
    // Declared ahead of m_stage, so the world is destroyed after the template; the phone, declared
    // earlier still, outlives both.
    World m_world;
    std::unique_ptr<Object> m_stage;
    float m_lastX = 0;
    int m_stuck = 0, m_reversing = 0;
    int m_deaths = 0;
    std::vector<float> m_slowAt;
};
