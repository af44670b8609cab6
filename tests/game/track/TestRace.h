#pragma once

#include <gtest/gtest.h>

#include <string>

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
        const RouterSubscription onStart(EventRouter::Global(), [&] { hasStarted = true; }, {BootCodes::BOOT_GameStarted});
        LoadSceneFile("Boot");
        for (int i = 0; i < 600 && !hasStarted; ++i) m_world.Frame(1 / 30.0);
        EXPECT_TRUE(hasStarted);
    }

    void Load(const std::string& stage, const std::string& truck) {
        Game::Player()->LoadTruck(truck, false);
        bool isLoaded = false;
        const auto token = Game::OnLevelLoaded().Add([&](bool) { isLoaded = true; });
        StageInfo* record = Game::SetLibrary()->FindStageByName(stage);
        record->m_levelName = stage;
        Game::Get()->LoadStage(record, false, true);
        for (int i = 0; i < 300 && !isLoaded; ++i) m_world.Frame(1 / 30.0);
        Game::OnLevelLoaded().Remove(token);
        EXPECT_TRUE(isLoaded) << stage;
        m_world.Frame(1 / 30.0);
    }

    World& GetWorld() { return m_world; }
    class Level& Level() { return *Game::Level(); }
    TruckController& Truck() { return *Game::Player()->LoadedTruck()->TruckController(); }
    float X() { return Truck().PlayerPosition(); }
    float Tilt() { return Truck().RigidBodyNear()->Angle(); }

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
    // A child with some practice: full gas, level in the air, back off and on again when stuck.
    void Drive() {
        const float tilt = std::remainder(Tilt(), 360.0f);
        const bool isFlying = !Truck().AreWheelsGrounded();
        m_stuck = std::abs(X() - m_lastX) < 0.02f ? m_stuck + 1 : 0;
        m_lastX = X();
        if (m_stuck > 100) m_reversing = 75, m_stuck = 0;
        if (m_reversing > 0 && --m_reversing > 0) return Step(false, true);
        if (isFlying && std::abs(tilt) > 12) return Step(tilt < 0, tilt > 0);
        Step(true, false);
    }

private:
    void TakePicture() {
        const char* folder = std::getenv("PICTURES");
        if (!folder) return;
        const bool isDue = ++m_steps % 50 == 0;
        m_world.Service<Graphics>().m_isOn = isDue || m_steps % 50 == 49;
        if (!isDue) return;
        const std::string name = Level().StageInfo()->m_name + Game::Player()->TruckName() + std::to_string(1000 + m_steps / 50);
        Gfx::Screen()->SaveImage(std::string(folder) + "/" + name + ".png");
    }

    int m_steps = 0;
    TestPhone m_phone;
    World m_world;
    float m_lastX = 0;
    int m_stuck = 0, m_reversing = 0;
};
