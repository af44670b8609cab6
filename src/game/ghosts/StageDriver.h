#pragma once

#include <array>
#include <cstddef>
#include <optional>
#include <vector>

#include "engine/base/Enum.h"
#include "engine/base/Maths.h"

class Level;
class TruckController;
class LevelSection;

// Drives a truck over a stage. The careful one lifts off when the nose rises,
// turns in the air to the slope where it will land and knows the obstacles that
// want more than gas; the others press on, as beginners do. All rock free when
// stuck, and where they died before they try it in another way: with care, slowly,
// at full gas. Any of them may hesitate: then he stops every 24 m, whatever stands there.
// The same run again is the same drive.
class StageDriver {
public:
    MEMBER_ENUM(Manner, Careful, GasHeld, GasOnGround)
    struct Style {
        float topSpeed = 100;  // m/s; lifts off above it
        float rollOut = 0;     // the last metres before the finish, without gas
        Manner manner = Manner::Careful;
        int hesitation = 0;  // where: 1 begins at 4 m, 2 at 8 m, and so on; 0: never
    };
    explicit StageDriver(const Style& style)
        : m_style(style), m_nextStop(4.0f * static_cast<float>(style.hesitation)) {}

    void Drive(TruckController& truck, const Level& level);  // before each physics step
    void LearnFrom(float deathAtX);
    // Who hesitates tries gas and brake when he doesn't get on. If neither helps, the truck hangs.
    bool HasGivenUp() const;

private:
    struct Pedals {
        bool gas = false, brake = false;
    };
    Pedals Want(const TruckController& truck, const Level& level);
    std::optional<Pedals> Hesitate(const TruckController& truck);
    int DeathsAround(float x) const;
    Style StyleAfter(int deaths) const;
    bool IsStuck(float speed);
    Pedals RockFree() const;
    Pedals PassSwitchback(Vec2 at, float speed, float nose);
    static Pedals PassSeeSawSmash(Vec2 at, float speed, const Level& level);

    Style m_style;
    enum class Way { In, Back, Out } m_way = Way::In;  // of a switchback,
    const LevelSection* m_switchback = nullptr;        // the last one
    std::array<Pedals, 11> m_wanted{};                 // of the last 0.2 s: nobody reacts at once
    size_t m_step = 0;
    int m_stillSteps = 0;
    std::vector<float> m_deaths;  // their places

    float m_nextStop;                  // x, of who hesitates
    int m_stopSteps = 0;               // left of this one; he brakes first, then stands
    std::optional<float> m_stoppedAt;  // since he last died
    int m_stepsInAir = 0;
    float m_furthest = 0;   // x
    int m_stepsBehind = 0;  // without getting further
};
