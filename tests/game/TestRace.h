/*
 * Sets up a whole game without screens and lets a driver steer one truck over one stage, in frames
 * of 0.02 s. The constructor resets the save, clones a game object from an inline template, sets
 * up the libraries, loads the truck and then the stage, and runs frames until the level is ready.
 * Drive starts the race and gives the driver's input ahead of each frame. The accessors look up
 * level and truck anew at each call, so nothing here holds on to an old one.
 */
#pragma once

#include <gtest/gtest.h>

#include <string>

#include "engine/physics/Body.h"
#include "engine/scene/Template.h"
#include "game/ghosts/StageDriver.h"
#include "game/progression/SetLibrary.h"
#include "game/shell/Game.h"
#include "game/shell/Player.h"
#include "game/shell/Save.h"
#include "game/track/Level.h"
#include "game/track/StageFile.h"
#include "game/vehicle/Truck.h"
#include "game/vehicle/TruckController.h"
#include "game/vehicle/TruckLibrary.h"
#include "platform/TestPhone.h"
#include "platform/prefs/VorlaPlayerPrefs.h"

// The game without its screens: a fresh save, and any truck on any stage.
//
//   TestRace race("Tropical01", "Micro");
//   EXPECT_TRUE(race.Drive(60)) << race.HowItEnded();
class TestRace {
public:
    TestRace(const std::string& stage, const std::string& truck) {
        VorlaPlayerPrefs::Get();
        VorlaSaveManager::Create<SaveManager>();
        SaveManager::ResetLocal("save", false);
        // Set after the reset and before the stage is looked up: "Tropical01B" gives 1,
        // "Tropical01C" gives 2, any other stage 0.
        SaveManager::Current()->m_firstLevelCohort = stage == "Tropical01B" ? 1 : stage == "Tropical01C" ? 2 : 0;
        const auto game = ParseTemplate(R"(
            <object name="Game">
              <Game enabled="false" coinValues="5 10 20"/> <Player/> <Currency/> <TruckLibrary/> <SetLibrary/>
              <ReplayManager/> <QuestManager/> <MultiplayerManager/> <CustomisationManager/> <AchievementManager/>
            </object>)",
                                        "TestRace.xml");
        m_world.KeepAcrossScenes(Clone(*game));
        Game::TruckLibrary()->Init();
        Game::SetLibrary()->Init();
        Game::Player()->LoadTruck(truck, false);

        StageInfo* info = Game::SetLibrary()->FindStageByName(stage);
        Game::Get()->LoadStage(info, false, true);
        // The level may take many frames to come up, so this waits for up to 500 of them, 10 s of
        // game time. Level() is tested for null first, as there may be none yet.
        for (int i = 0; i < 500 && !(Game::Level() && Game::Level()->IsInitiated()); ++i) m_world.Frame(0.02);
        EXPECT_TRUE(Game::Level() && Game::Level()->IsInitiated()) << stage;
        Game::Level()->Reset(false);
        // Another second of game time passes after the reset before a test gets the truck.
        for (int i = 0; i < 50; ++i) m_world.Frame(0.02);
    }

    World& GetWorld() { return m_world; }
    Level& GetLevel() { return *Game::Level(); }
    TruckController& Truck() { return *GetLevel().PlayerTruckController(); }
    Vec2 Position() { return Truck().RigidBodyNear()->Position(); }

    // Drives as somebody who knows the game. False when the truck died or time is up.
    bool Drive(float seconds) {
        StageDriver driver({});
        GetLevel().StartRace();
        // The finish is tested before death, so a truck that has done both counts as finished. 60
        // seconds make about 3000 frames.
        for (float time = 0; time < seconds; time += 0.02f) {
            if (GetLevel().PlayerHasFinished()) return true;
            if (Truck().IsDead()) return false;
            if (m_eachStep) m_eachStep();
            driver.Drive(Truck(), GetLevel());
            m_world.Frame(0.02);
        }
        return false;
    }
    std::string HowItEnded() {
        return Truck().GetObject().Name() + " at " + std::to_string(Truck().PlayerPosition()) + " m after " +
               std::to_string(GetLevel().RaceTime()) + " s: " + EnumName(Truck().CauseOfDeath());
    }

    // Runs before the driver's input and the frame, so it sees what the last frame left. It may
    // stay empty.
    std::function<void()> m_eachStep;

private:
    // Stays above the world: members are destroyed in reverse order, so the phone outlives it.
    TestPhone m_phone;
    World m_world;
};
