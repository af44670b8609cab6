/*
 * Gives a test its own world, fills it from template text, steps it and finds its objects by name.
 */
#pragma once

#include <gmock/gmock.h>

#include <cmath>

#include "engine/physics/Body.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Effector.h"
#include "engine/physics/Joint.h"
#include "engine/physics/Physics.h"
#include "engine/scene/Template.h"

// Small scenes for the solver, written as templates. All on the layer Default.
class PhysicsScene : public testing::Test {
protected:
    Object& Make(const std::string& xml) {
        return Clone(*ParseTemplate("<object name='Scene'>" + xml + "</object>", "test.xml"));
    }
    template <class T>
    T& Get(std::string_view name) {
        return *m_world.FindObject(name)->Find<T>();
    }
    Body& GetBody(std::string_view name) { return Get<Body>(name); }
    void Run(double seconds) {
        // Rounds to whole steps, so a time shorter than half a step runs none.
        for (int i = 0; i < std::lround(seconds / World::k_step); ++i) m_world.Frame(World::k_step);
    }

    // Has to be declared before m_physics, whose initialiser already asks it for the service.
    World m_world;
    Physics& m_physics = m_world.Service<Physics>();
};
