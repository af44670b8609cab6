/*
 * Sets up a level, a truck and the main camera in a world of their own, so that tests can drive
 * and look at the result. The constructor brings the level to its initiated state before it clones
 * the truck and the camera, then joins the camera to both. After that Drive feeds the pedals and
 * advances the world, and the accessors hand out the live parts for measuring or changing.
 */
#pragma once

#include <cstdlib>
#include <memory>
#include <string>

#include "engine/physics/Body.h"
#include "engine/physics/Physics.h"
#include "engine/render/Camera.h"
#include "engine/render/Gfx.h"
#include "engine/scene/Template.h"
#include "game/presentation/TouchLook.h"
#include "game/track/Level.h"
#include "game/track/StageFile.h"
#include "game/vehicle/TruckController.h"

// A truck on a stage, seen by the race's camera. No game runs, so the camera
// stands where it does once the race has got going.
class RaceView {
public:
    static constexpr const char* k_hills = R"({ "environmentType": "Tropical", "sections": [
        { "surfaceType": "Sand", "hill": [[0,0], [20,2], [36,0], [55,2.5], [70,0], [85,3.2,0.28], [87,3.6,0.15,-0.1], [110,0], [400,0]] },
        { "type": "FinishLine" } ] })";

    explicit RaceView(const std::string& stage = k_hills, Vec2 start = {5, 1.5f}) {
        // A text that begins with a brace is parsed as a stage, and other text is looked up as a
        // stage's name. It must not be empty, because front() needs a character.
        if (stage.front() == '{') m_template = ParseStage(stage, "Test.json");
        m_level = Clone(m_template ? *m_template : *FindStage(stage)).Find<Level>();
        m_level->CreateInitializeTasks().ExecuteNow();
        m_level->CreateStartTasks().ExecuteNow();
        // The level may need several frames until it is initiated. The limit of 100 keeps a level
        // that doesn't get there from hanging the test.
        for (int i = 0; i < 100 && !m_level->IsInitiated(); ++i) m_world.Frame(World::k_step);
        m_truck = Clone(*FindTemplate("MicroTruck"), {.position = Vec3(start, -3.9f)}).Find<TruckController>();
        m_look = Clone(*FindTemplate("MainCamera")).Find<TouchLook>();
        m_look->m_truckControllerPlayer = m_truck;
        m_look->m_resetSpring = true;
        m_look->SetCombinedHillCurve(m_level->HillCurveCombined());
    }

    void Drive(double seconds, int framesASecond = 60) {
        const double frame = 1.0 / framesASecond;
        // The small margin stops rounding from adding a frame. A time that is no multiple of the
        // frame is rounded up: 0.04 s at 60 frames a second runs three.
        for (double passed = 0; passed < seconds - 1e-6; passed += frame) {
            m_truck->SetRightInput(m_gas);
            m_truck->SetLeftInput(m_brake);
            m_world.Frame(frame);
        }
    }

    float GroundAt(float x) {
        // The ray starts at height 50 and reaches down to -50, so a miss gives the same height as
        // the ray's lower end. Ground above 50 isn't found.
        const auto hit =
            m_world.Service<Physics>().RayCast({x, 50}, {0, -1}, 100, LayerBit(LayerNumber("Hill Player")));
        return hit ? hit->point.y : -50;
    }

    World& GetWorld() { return m_world; }
    Level& GetLevel() { return *m_level; }
    TruckController& Truck() { return *m_truck; }
    TouchLook& Look() { return *m_look; }
    Camera& Eye() { return *m_look->Find<Camera>(); }
    bool m_gas = true, m_brake = false;

private:
    // Declared first and so destroyed last, after the template and the references to things that
    // live in it.
    World m_world;
    std::unique_ptr<Object> m_template;
    Ref<Level> m_level;
    Ref<TruckController> m_truck;
    Ref<TouchLook> m_look;
};
