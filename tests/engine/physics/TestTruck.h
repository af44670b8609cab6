#pragma once

#include "engine/physics/Body.h"
#include "engine/physics/Joint.h"
#include "engine/scene/Template.h"

// Whether its body touched something solid in the last step.
class TouchSensor : public Component {
public:
    static constexpr int k_stepOrder = 10;  // clears after the drivers have read it
    bool m_isTouching = false;
    void OnStep() override { m_isTouching = false; }
    void OnContact(const Contact&) override { m_isTouching = true; }
    FIELDS_AFTER(Component)
};

// Turns two pedals into motor commands, as the game's trucks do.
class TestDriver : public Component {
public:
    Ref<Body> m_near, m_far, m_mascot;
    FIELDS_AFTER(Component, m_near, m_far, m_mascot)

    bool m_gas = false, m_brake = false;
    bool m_hasBellyTouched = false, m_hasMascotTouched = false;
    float m_deepestCompression = 0;

    void OnWake() override;
    void OnStep() override;
    bool AreWheelsGrounded() const;
    void PutAt(Vec2 position, float degrees = 0);  // the whole truck, at rest

private:
    struct Part {
        Ref<Body> body;
        Vec2 position;  // in the near shell's frame
    };
    std::vector<WheelJoint*> m_wheels;
    std::vector<Part> m_parts;
    float m_torque = 0;
};

constexpr float k_spawnHeight = 1.03f;  // metres above the ground at which the truck rests

Object& MakeTestTruck(Vec2 position = {0, k_spawnHeight});
Object& MakeGround(std::vector<Vec2> points, const char* layer = "Hill Player", float friction = 1);  // left to right
