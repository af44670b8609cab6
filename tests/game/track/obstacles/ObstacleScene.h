#pragma once

#include <gtest/gtest.h>

#include <cmath>
#include <cstdlib>
#include <functional>
#include <string>

#include "engine/physics/Collider.h"
#include "engine/physics/TestTruck.h"
#include "engine/render/Camera.h"
#include "engine/render/Gfx.h"
#include "engine/render/Graphics.h"
#include "engine/render/Model.h"
#include "engine/render/Window.h"
#include "engine/scene/Layers.h"
#include "engine/scene/Resources.h"
#include "engine/scene/Template.h"

// An obstacle or prop at x 0 with level road before and behind it, and a truck
// that comes along. PICTURES=folder keeps a picture of every second.
class ObstacleScene {
public:
    explicit ObstacleScene(const std::string& name, float length, float rise = 0) : m_name(name) {
        if (std::getenv("PICTURES")) Window::OpenOffscreen(1280, 720);
        const Object* source = FindTemplate(name);
        if (!source) throw std::runtime_error("there is no template " + name);
        m_obstacle = &Clone(*source, {.position = Vec3(0)});
        for (const char* layer : {"Hill Player", "Hill Props"}) {
            MakeGround({{-80, 0}, {0, 0}}, layer);
            MakeGround({{length, rise}, {length + 200, rise}}, layer);
        }
        m_driver = MakeTestTruck({-15, k_spawnHeight}).Find<TestDriver>();
        if (std::getenv("PICTURES")) MakeCamera();
    }

    Object& Obstacle() { return *m_obstacle; }
    TestDriver& Driver() { return *m_driver; }
    World& GetWorld() { return m_world; }
    Object& Part(const std::string& name) {
        Object* part = m_obstacle->FindInTree(name);
        if (!part) throw std::runtime_error(m_name + " has no " + name);
        return *part;
    }
    float m_highest = 0;  // that the truck came since the last reset
    float X() const { return m_driver->m_near->Position().x; }

    // Level again, as between two races, with the truck at its start.
    void Reset(float x = -15) {
        m_obstacle->SetActive(false);
        m_obstacle->SetActive(true);
        m_driver->PutAt({x, k_spawnHeight});
        Press(false, false);
        m_highest = 0;
    }

    void Wait(double seconds) {
        for (int i = 0; i < std::lround(seconds / World::k_step); ++i) Step();
    }

    // Steps with these pedals until it is over; false when that takes too long.
    bool Until(double seconds, const std::function<bool()>& isOver, const std::function<void()>& drive) {
        for (int i = 0; i < std::lround(seconds / World::k_step); ++i) {
            if (isOver()) return true;
            drive();
            Step();
        }
        return isOver();
    }

    // Keeps a speed, and in the air a slope.
    void Cruise(float speed, float slope = 0) {
        const Body& shell = *m_driver->m_near;
        if (m_driver->AreWheelsGrounded()) {
            const float forward = glm::dot(shell.Velocity(), shell.DirectionToWorld({1, 0}));
            Press(forward < speed, forward > speed + 1.5f);
        } else {
            const float error = slope - shell.Angle() - 0.35f * shell.AngularVelocity();
            Press(error > 8, error < -8);
        }
    }
    // Stops at x.
    void Toward(float x, float speed) {
        const float left = x - X(), now = m_driver->m_near->Velocity().x;
        const float wanted = left < 0.5f ? 0 : std::min(speed, std::sqrt(6 * left));
        Press(now < wanted - 0.2f, now > wanted + 0.3f);
    }
    void Press(bool gas, bool brake) {
        m_driver->m_gas = gas;
        m_driver->m_brake = brake;
    }
    bool DriveTo(float x, float speed, double patience = 20) {
        return Until(patience, [&] { return X() >= x; }, [&] { Cruise(speed); });
    }

    void Step() {
        if (m_camera) Look();
        m_world.Frame(World::k_step);
        if (m_camera && m_steps % 25 == 0) {
            Gfx::Screen()->SaveImage(std::string(std::getenv("PICTURES")) + "/" + m_name + std::to_string(1000 + m_steps / 25).substr(1) + ".png");
        }
        ++m_steps;
        m_highest = std::max(m_highest, m_driver->m_near->Position().y);
    }

private:
    void MakeCamera() {
        if (const Object* lighting = FindTemplate("TropicalLighting")) Clone(*lighting);
        Object& eye = Object::Create("Camera");
        eye.SetTag("MainCamera");
        m_camera = &eye.Add<Camera>([](Camera& made) { made.m_fieldOfView = 27; });
        LoadResource<Model>("MicroTruckModel")->BuildInto(m_driver->m_near->GetObject());
    }
    void Look() {
        const Vec2 at = m_driver->m_near->Position();
        m_camera->GetObject().SetPosition({at.x + 3, at.y + 6, -34});
        m_camera->GetObject().LookAt({at.x + 3, at.y + 1.5f, -3.9f});
        m_world.Service<Graphics>().m_isOn = m_steps % 25 == 0;
    }

    World m_world;
    std::string m_name;
    Ref<Object> m_obstacle;
    Ref<TestDriver> m_driver;
    Ref<Camera> m_camera;
    int m_steps = 0;
};
