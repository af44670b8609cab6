/*
 * Drives a test truck by script through a world that the caller owns, one fixed time step at a
 * time. The pedal functions only set gas and brake; Step runs the frame that acts on them, and the
 * functions for time repeat Step until a condition holds or the time is up. The world is kept by
 * reference and must outlive the scene. When PICTURES is set, the scene also makes a camera and a
 * visible model, and Step saves a picture at regular intervals.
 */
#pragma once

#include <gtest/gtest.h>

#include <cmath>
#include <cstdlib>
#include <functional>
#include <string>

#include "engine/physics/TestTruck.h"
#include "engine/render/Camera.h"
#include "engine/render/Gfx.h"
#include "engine/render/Graphics.h"
#include "engine/render/Model.h"
#include "engine/render/Window.h"

// Opens the window that pictures need, before anything is loaded.
struct PictureWindow {
    PictureWindow() {
        if (std::getenv("PICTURES")) Window::OpenOffscreen(1280, 720);
    }
};

// A truck that is driven by script through whatever the world holds.
// PICTURES=folder keeps two pictures a second.
class TruckScene {
public:
    // The truck is made in any case. Without PICTURES the constructor ends early and m_camera
    // stays empty, which is what Step checks before it touches graphics.
    TruckScene(World& world, std::string name, float x) : m_truckWorld(world), m_name(std::move(name)) {
        m_driver = MakeTestTruck({x, k_spawnHeight}).Find<TestDriver>();
        if (!std::getenv("PICTURES")) return;
        Object& eye = Object::Create("Camera");
        eye.SetTag("MainCamera");
        m_camera = &eye.Add<Camera>([](Camera& made) { made.m_fieldOfView = 27; });
        LoadResource<Model>("MicroTruckModel")->BuildInto(m_driver->m_near->GetObject());
    }

    TestDriver& Driver() { return *m_driver; }
    float X() const { return m_driver->m_near->Position().x; }
    float m_highest = 0;  // that the truck came since it was last put somewhere
    void PutTruckAt(float x) {
        m_driver->PutAt({x, k_spawnHeight});
        Press(false, false);
        m_highest = 0;
    }

    // --- Pedals
    void Press(bool gas, bool brake) {
        m_driver->m_gas = gas;
        m_driver->m_brake = brake;
    }
    // Keeps a speed, and in the air a slope.
    void Cruise(float speed, float slope = 0) {
        // Speed is measured along the truck's own forward axis, so it holds on slopes too. For a
        // speed of 7 it gives gas below 7, brakes above 8.5 and rolls in between, which keeps the
        // pedals from flickering.
        const Body& shell = *m_driver->m_near;
        if (m_driver->AreWheelsGrounded()) {
            const float forward = glm::dot(shell.Velocity(), shell.DirectionToWorld({1, 0}));
            Press(forward<speed, forward> speed + 1.5f);
        } else {
            // Looks 0.35 seconds ahead, so the correction ends before the truck overshoots. With
            // slope 0, angle -20 and a spin of 40 degrees a second the error is 20 - 14 = 6, and
            // neither pedal is pressed.
            const float error = slope - shell.Angle() - 0.35f * shell.AngularVelocity();
            Press(error > 8, error < -8);
        }
    }
    // Stops at x.
    void Toward(float x, float speed) {
        const float left = x - X(), now = m_driver->m_near->Velocity().x;
        // The root is the speed from which a steady 3 m/s² stops within the metres left: 6 m/s at
        // 6 m. The last half metre asks for 0, which also keeps a negative distance out of the
        // root.
        const float wanted = left < 0.5f ? 0 : std::min(speed, std::sqrt(6 * left));
        Press(now<wanted - 0.2f, now> wanted + 0.3f);
    }

    // --- Time. Until it is over; false when that takes too long.
    bool Until(double seconds, const std::function<bool()>& isOver, const std::function<void()>& drive) {
        // The condition is checked before each step, and once more after the last one, so a goal
        // reached in the final step still counts.
        for (int i = 0; i < std::lround(seconds / World::k_step); ++i) {
            if (isOver()) return true;
            drive();
            Step();
        }
        return isOver();
    }
    bool DriveTo(float x, float speed, double patience = 20) {
        return Until(
            patience, [&] { return X() >= x; }, [&] { Cruise(speed); });
    }
    // Leaves the pedals as they are; a truck that was cruising keeps its last input.
    void Wait(double seconds) {
        for (int i = 0; i < std::lround(seconds / World::k_step); ++i) Step();
    }
    void Step() {
        // Drawing is switched on only for every 25th step, and the camera is placed before the
        // frame that draws it.
        const bool isSeen = m_camera && m_steps % 25 == 0;
        if (m_camera) m_truckWorld.Service<Graphics>().m_isOn = isSeen;
        if (isSeen) {
            const Vec2 at = m_driver->m_near->Position();
            m_camera->GetObject().SetPosition({at.x + 3, at.y + 6, -34});
            m_camera->GetObject().LookAt({at.x + 3, at.y + 1.5f, -3.9f});
        }
        m_truckWorld.Frame(World::k_step);
        // Numbers are padded to three digits by cutting off the leading 1: step 50 gives 1002 and
        // then "002", so the files sort in order of time.
        if (isSeen)
            Gfx::Screen()->SaveImage(std::getenv("PICTURES") + ("/" + m_name) +
                                     std::to_string(1000 + m_steps / 25).substr(1) + ".png");
        ++m_steps;
        m_highest = std::max(m_highest, m_driver->m_near->Position().y);
    }

private:
    World& m_truckWorld;
    std::string m_name;
    Ref<TestDriver> m_driver;
    Ref<Camera> m_camera;
    int m_steps = 0;
};
