#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <string>

#include "engine/physics/Body.h"
#include "engine/scene/Template.h"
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
        SaveManager::Current()->m_firstLevelCohort = stage == "Tropical01B" ? 1 : stage == "Tropical01C" ? 2 : 0;
        const auto game = ParseTemplate(R"(
            <object name="Game">
              <Game enabled="false" coinValues="5 10 20"/> <Player/> <Currency/> <TruckLibrary/> <SetLibrary/>
              <ReplayManager/> <QuestManager/> <MultiplayerManager/> <CustomisationManager/> <AchievementManager/>
            </object>)", "TestRace.xml");
        m_world.KeepAcrossScenes(Clone(*game));
        Game::TruckLibrary()->Init();
        Game::SetLibrary()->Init();
        Game::Player()->LoadTruck(truck, false);

        StageInfo* info = Game::SetLibrary()->FindStageByName(stage);
        Game::Get()->LoadStage(info, false, true);
        for (int i = 0; i < 500 && !(Game::Level() && Game::Level()->IsInitiated()); ++i) m_world.Frame(0.02);
        EXPECT_TRUE(Game::Level() && Game::Level()->IsInitiated()) << stage;
        Game::Level()->Reset(false);
        for (int i = 0; i < 50; ++i) m_world.Frame(0.02);
    }

    World& GetWorld() { return m_world; }
    Level& GetLevel() { return *Game::Level(); }
    TruckController& Truck() { return *GetLevel().PlayerTruckController(); }
    Vec2 Position() { return Truck().RigidBodyNear()->Position(); }

    // Drives as somebody who knows the game: gas all the way, and in the air the
    // nose turned to the slope ahead. False when the truck died or time is up.
    bool Drive(float seconds) {
        GetLevel().StartRace();
        for (float time = 0; time < seconds; time += 0.02f) {
            if (GetLevel().PlayerHasFinished()) return true;
            if (Truck().IsDead()) return false;
            if (m_eachStep) m_eachStep();
            Steer();
            m_world.Frame(0.02);
        }
        return false;
    }
    std::string HowItEnded() {
        return Truck().GetObject().Name() + " at " + std::to_string(Truck().PlayerPosition()) + " m after " +
               std::to_string(GetLevel().RaceTime()) + " s: " + EnumName(Truck().CauseOfDeath());
    }

    std::function<void()> m_eachStep;
    bool m_holdsGas = false;  // and nothing else, as a beginner does

private:
    void Steer() {
        bool gas = true, brake = false;
        if (!m_holdsGas && !Truck().AreWheelsGrounded()) {
            const Body& shell = *Truck().RigidBodyNear();
            Vec2 at = shell.Position(), velocity = shell.Velocity();
            float time = 0;
            for (; time < 3 && at.y > GroundAt(at.x) + 0.6f; time += 0.04f) {
                at += 0.04f * velocity;
                velocity.y -= 0.04f * 9.81f;
            }
            const float slope = std::atan2(GroundAt(at.x + 1) - GroundAt(at.x - 1), 2.0f) * 57.3f;
            const float off = std::remainder(shell.Angle() + shell.AngularVelocity() * std::min(time, 0.5f) - slope, 360.0f);
            gas = off < -8;
            brake = off > 8;
        }
        Truck().SetRightInput(gas);
        Truck().SetLeftInput(brake);
    }

    // Ravines count as bridged: nobody aims for their floor.
    float GroundAt(float x) {
        for (const LevelSection& section : GetLevel().m_levelSections) {
            const Vec3 from = section.m_startPos, to = section.m_endPos;
            if (section.m_type == LevelSection::LevelSectionType::Ravine && x > from.x && x < to.x) {
                return from.y + (to.y - from.y) * (x - from.x) / (to.x - from.x);
            }
        }
        return GetLevel().HillCurveCombined().At(x);
    }

    TestPhone m_phone;
    World m_world;
};
