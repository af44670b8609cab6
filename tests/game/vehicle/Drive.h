/*
 * Runs one of the game's real trucks on a line of ground in a world of its own. The constructor
 * lays the ground and clones the truck's template; after that a test sets the two pedals, directly
 * or through Gas and Brake, and lets time pass. All time goes through Step, which hands the pedals
 * to the truck before each frame.
 */
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "engine/physics/Body.h"
#include "engine/physics/Collider.h"
#include "engine/scene/Layers.h"
#include "engine/scene/Template.h"
#include "engine/scene/World.h"
#include "game/vehicle/TruckController.h"

inline void MakeGround(std::vector<Vec2> points, float friction) {
    Object& line = Object::Create("Ground");
    line.SetLayer(LayerNumber("Hill Player"));
    line.Add<EdgeCollider>([&](EdgeCollider& edge) {
        edge.SetPoints(std::move(points));
        edge.SetMaterial(std::make_shared<PhysicsMaterial>(PhysicsMaterial{friction}));
    });
}

// A truck on a line of ground, driven by script. Nobody's truck: no game runs.
class Drive {
public:
    // m_world is a member and therefore already exists when this body makes the ground and the
    // truck. The truck starts at its own spawn height over x 0, so a custom ground should be at
    // height 0 there if it is to stand at once.
    explicit Drive(const std::string& truck, std::vector<Vec2> ground = {{-50, 0}, {2000, 0}}, float friction = 1) {
        MakeGround(std::move(ground), friction);
        const Object* stored = FindTemplate(truck + "Truck");
        // A misspelled name ends the test with a message instead of a null pointer in the next
        // line.
        if (!stored) throw std::runtime_error("no template for " + truck);
        m_truck = Clone(*stored, {.position = Vec3(0, stored->Find<TruckController>()->m_spawnHeight, -3.9f)})
                      .Find<TruckController>();
    }

    TruckController& Truck() { return *m_truck; }
    Vec2 Position() const { return m_truck->RigidBodyNear()->Position(); }
    Vec2 Velocity() const { return m_truck->RigidBodyNear()->Velocity(); }
    float Tilt() const { return m_truck->RigidBodyNear()->Angle(); }

    void Step(double seconds) {
        // Adding a half rounds to the nearest number of steps; plain truncation could lose one
        // when the division comes out just below a whole number.
        for (int i = 0, steps = static_cast<int>(seconds / World::k_step + 0.5); i < steps; ++i) {
            m_truck->SetRightInput(m_gas);
            m_truck->SetLeftInput(m_brake);
            m_world.Frame(World::k_step);
        }
    }
    // Releases the pedals afterwards, unlike setting m_gas and calling Step, which keeps them
    // held.
    void Gas(double seconds) { Hold(true, false, seconds); }
    void Brake(double seconds) { Hold(false, true, seconds); }
    // Seconds until it holds, or the longest time.
    double Until(double longest, const std::function<bool()>& isSo) {
        double seconds = 0;
        for (; seconds < longest && !isSo(); seconds += World::k_step) Step(World::k_step);
        return seconds;
    }
    // Gas, but in the air the pedal that brings the wheels down first.
    void Carefully(double longest, const std::function<bool()>& isDone) {
        // The condition doubles as the driver: it sets the pedals before each step. The lean looks
        // a quarter of a second ahead, so a tilt of 10 with a spin of -20 counts as 5 and needs no
        // pedal. On the ground gas is let go from 55 up, before the truck tips over backwards.
        Until(longest, [&] {
            const float lean = Tilt() + 0.25f * m_truck->RigidBodyNear()->AngularVelocity();
            const bool isFlying = !m_truck->AreWheelsGrounded();
            m_gas = isFlying ? lean < -8 : lean < 55;
            m_brake = isFlying && lean > 8;
            return isDone() || m_truck->IsDead();
        });
        m_gas = m_brake = false;
    }
    void Put(Vec2 position, float angle = 0) { m_truck->ResetPosition(false, position, angle, {0, 0}, 0); }

    World& GetWorld() { return m_world; }
    bool m_gas = false, m_brake = false;

private:
    void Hold(bool gas, bool brake, double seconds) {
        m_gas = gas;
        m_brake = brake;
        Step(seconds);
        m_gas = m_brake = false;
    }

    World m_world;
    TruckController* m_truck = nullptr;
};
