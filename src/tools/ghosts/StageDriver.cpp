/*
 * Chooses gas and brake for a truck from where its body is, how it moves and the shape of the
 * ground. Drive is called once before each physics step: it stores what Want asks for now and
 * presses what Want asked for ten steps ago. Want takes its cases in order: stuck, on the ground
 * or in water, then in the air.
 */
#include "tools/ghosts/StageDriver.h"

#include <algorithm>
#include <cmath>

#include "engine/physics/Body.h"
#include "engine/scene/World.h"
#include "game/track/Level.h"
#include "game/vehicle/TruckController.h"

namespace {

constexpr float k_gravity = 9.81f;
constexpr float k_boldestLean = 25;  // degrees of nose above the ground

float SlopeAt(const Level& level, float x) {
    const Curve& ground = level.HillCurveCombined();
    return glm::degrees(std::atan(ground.At(x + 0.5f) - ground.At(x - 0.5f)));
}

}  // namespace

void StageDriver::Drive(TruckController& truck, const Level& level) {
    m_wanted[m_step % m_wanted.size()] = Want(truck, level);
    // The slot after the newest is the oldest: call 11 writes slot 10 and reads slot 0, from call
    // 1. The ten calls before it press gas.
    const Pedals pedals = ++m_step < m_wanted.size() ? Pedals{.gas = true} : m_wanted[m_step % m_wanted.size()];
    truck.SetRightInput(pedals.gas);
    truck.SetLeftInput(pedals.brake);
}

StageDriver::Pedals StageDriver::Want(const TruckController& truck, const Level& level) {
    const Body& shell = *truck.RigidBodyNear();
    const Vec2 at = shell.Position(), speed = shell.Velocity();
    m_stillSteps = std::abs(speed.x) < 1 ? m_stillSteps + 1 : std::max(m_stillSteps - 5, 0);
    if (m_stillSteps > 100) {
        // Counts 101 to 149 brake, 150 to 224 give gas, 225 to 299 brake again.
        const bool isBackwards = m_stillSteps / 75 % 2 == 1;
        return {!isBackwards, isBackwards};
    }
    if (truck.AreWheelsGrounded() || truck.IsInWater()) {
        const float slope = truck.AreWheelsGrounded() ? SlopeAt(level, at.x) : 0;
        const bool isRollingOut = at.x > level.GetLevelDistance() - m_style.rollOut;
        return {.gas = speed.x < m_style.topSpeed && shell.Angle() - slope < k_boldestLean && !isRollingOut};
    }
    const auto isAboveGround = [&](float t) {
        constexpr float k_hullHeight = 0.8f;
        const float height = at.y + speed.y * t - k_gravity / 2 * t * t;
        return height > level.HillCurveCombined().At(at.x + speed.x * t) + k_hullHeight;
    };
    // From 1 m over flat ground, rising at 5 m/s, the shell is 0.84 m up at 1.05 s but 0.57 m at
    // 1.1 s, so landing is 1.1.
    float landing = 0;  // seconds ahead
    while (landing < 4 && isAboveGround(landing)) landing += 0.05f;
    if (landing < 0.3f) return {true, false};  // a hop; lifting off would start the engine's push from 0 again
    const float foreseen = shell.Angle() + shell.AngularVelocity() * std::min(landing, 0.4f);
    const float off = SlopeAt(level, at.x + speed.x * landing) - foreseen;
    return {off > 8, off < -8};
}
