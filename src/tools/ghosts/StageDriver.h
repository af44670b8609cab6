#pragma once

#include <array>
#include <cstddef>

#include "engine/base/Maths.h"

class Level;
class TruckController;
class LevelSection;

// Drives a truck over a stage as a careful player would: lifts off when the
// nose rises, turns in the air to the slope where it will land, rocks free
// when stuck, and knows the obstacles that want more than gas. The same run
// again is the same drive.
class StageDriver {
public:
    struct Style {
        float topSpeed = 100;  // m/s; lifts off above it
        float rollOut = 0;     // the last metres before the finish, without gas
    };
    explicit StageDriver(const Style& style) : m_style(style) {}

    void Drive(TruckController& truck, const Level& level);  // before each physics step

private:
    struct Pedals {
        bool gas = false, brake = false;
    };
    Pedals Want(const TruckController& truck, const Level& level);
    Pedals PassSwitchback(Vec2 at, float speed);
    static Pedals PassSeeSawSmash(Vec2 at, float speed, const Level& level);

    Style m_style;
    enum class Way { In, Back, Out } m_way = Way::In;  // of a switchback
    std::array<Pedals, 11> m_wanted{};  // of the last 0.2 s: nobody reacts at once
    size_t m_step = 0;
    int m_stillSteps = 0;
};
