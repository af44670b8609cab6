/*
 * Lets a test race on a stage written as JSON, either pedal by pedal through Step or with the
 * built-in driver of DriveOn. The base class first loads an ordinary stage, whose StageInfo record
 * Play passes on to the level that it puts in place of the old one. DriveOn is to be called once
 * per step: it looks at the truck, chooses the pedals and ends in Step, except after a death, when
 * it resets the level and leaves the world where it is.
 */
#pragma once

#include <cstdlib>
#include <memory>
#include <vector>

#include "engine/render/Gfx.h"
#include "engine/render/Graphics.h"
#include "engine/render/Window.h"
#include "game/TestRace.h"

// A race on a stage of a test's own, pedal by pedal, with second chances.
// With PICTURES=folder it leaves one there for each second.
class TrackRace : public TestRace {
public:
    TrackRace(const std::string& json, const std::string& truck) : TestRace("Tropical01", truck) {
        if (std::getenv("PICTURES")) Window::OpenOffscreen(1280, 720);
        Play(json);
    }

    // Can be called again for another stage. The deaths and the places to be careful at carry over
    // from the stage before.
    void Play(const std::string& json) {
        StageInfo* record = GetLevel().StageInfo();
        DestroyNow(&GetLevel().GetObject());
        m_stage = ParseStage(json, "Test.json");
        Level& level = *Clone(*m_stage).Find<Level>();
        Game::SetLevel(&level);
        level.SetStageInfo(record);
        level.CreateInitializeTasks().ExecuteNow();
        // Frames run between the initialize tasks and the start tasks, and again before the check,
        // so each group is followed by ten steps of the world.
        for (int i = 0; i < 10; ++i) GetWorld().Frame(World::k_step);
        level.CreateStartTasks().ExecuteNow();
        for (int i = 0; i < 10; ++i) GetWorld().Frame(World::k_step);
        EXPECT_TRUE(level.IsInitiated());
    }
    float X() { return Truck().PlayerPosition(); }

    void Step(bool gas, bool brake) {
        if (gas || brake) {  // as the race screen does
            if (!GetLevel().HasRaceStarted()) GetLevel().StartRace();
            if (GetLevel().IsWaitingForRespawnStart()) GetLevel().RespawnStart();
        }
        Truck().SetRightInput(gas);
        Truck().SetLeftInput(brake);
        GetWorld().Frame(World::k_step);
        TakePicture();
    }
    // A child with some practice: full gas, level in the air, back off when
    // stuck, and slower where it went wrong before.
    void DriveOn() {
        const float x = X();
        if (GetLevel().PlayerIsDead()) {
            // The place of death is noted before the reset moves the truck. A death at x 100 makes
            // the driver keep to about 6 m/s from 80 to 105 on later tries.
            m_slowAt.push_back(x);
            ++m_deaths;
            GetLevel().Reset(GetLevel().CanRespawn());
            return;
        }
        m_stuck = std::abs(x - m_lastX) < 0.02f ? m_stuck + 1 : 0;
        m_lastX = x;
        using Type = LevelSection::LevelSectionType;
        // Comes before the rules for tilt and speed, because a truck that hangs upside down in a
        // loop must keep its gas and not try to level itself.
        if (On(Type::Loop)) return Step(true, false);
        if (const LevelSection* section = On(Type::SeeSawSmash)) return PassSeeSawSmash(section->m_startPos);
        if (m_stuck > 100) {
            m_reversing = 75;
            m_stuck = 0;
            m_slowAt.clear();  // being careful didn't help
        }
        if (m_reversing > 0 && --m_reversing > 0) return Step(false, true);

        const float tilt = std::remainder(Truck().RigidBodyNear()->Angle(), 360.0f);
        if (!Truck().AreWheelsGrounded() && std::abs(tilt) > 12) return Step(tilt < 0, tilt > 0);
        const float wanted = std::ranges::any_of(m_slowAt, [&](float at) { return at - 20 < x && x < at + 5; }) ? 6.0f : 50.0f;
        const float speed = Truck().RigidBodyNear()->Velocity().x;
        // Between wanted and wanted + 1.5 neither pedal is pressed, so the truck rolls and does
        // not switch between gas and brake at each step: near a bad place that is from 6 to 7.5
        // m/s.
        Step(speed < wanted, speed > wanted + 1.5f);
    }
    int Deaths() const { return m_deaths; }

private:
    const LevelSection* On(LevelSection::LevelSectionType type) {
        for (const LevelSection& section : GetLevel().m_levelSections) {
            // Both ends are excluded, so a truck exactly on a border belongs to neither section.
            // The pointer leads into the level's own list and is good only while that list stays
            // as it is.
            if (section.m_type == type && X() > section.m_startPos.x && X() < section.m_endPos.x) return &section;
        }
        return nullptr;
    }
    // Waits on the lift until the gate opens, then on the button until the arm lies.
    void PassSeeSawSmash(Vec3 start) {
        const auto angle = [&](const char* part) { return GetWorld().FindObject(part)->Find<Body>()->Angle(); };
        const float x = X() - start.x, y = Truck().PlayerHeight() - start.y;
        if (x < 14 && (y > -23.2f || angle("GatePlayer") < 80)) StopAt(start.x + 6.5f);
        else if (x < 54 && angle("ArmPlayer") < 28) StopAt(start.x + 49);
        else Step(true, false);
    }
    void StopAt(float x) {
        const float left = x - X(), now = Truck().RigidBodyNear()->Velocity().x;
        // The speed follows a steady slowing of 3 m/s², by v² = 2 · 3 · left: 9 m/s from 13.5 m
        // away, 3 m/s at 1.5 m. Below half a metre, or past the mark, it is 0, which also keeps
        // the root from a negative number.
        const float wanted = left < 0.5f ? 0 : std::min(9.0f, std::sqrt(6 * left));
        Step(now < wanted - 0.2f, now > wanted + 0.3f);
    }

    void TakePicture() {
        const char* folder = std::getenv("PICTURES");
        if (!folder) return;
        const bool isDue = ++m_steps % 50 == 0;
        GetWorld().Service<Graphics>().m_isOn = isDue || m_steps % 50 == 49;
        if (isDue) Gfx::Screen()->SaveImage(std::string(folder) + "/" + Game::Player()->TruckName() + std::to_string(1000 + m_steps / 50) + ".png");
    }

    std::unique_ptr<Object> m_stage;
    float m_lastX = 0;
    int m_stuck = 0, m_reversing = 0, m_deaths = 0, m_steps = 0;
    std::vector<float> m_slowAt;
};
