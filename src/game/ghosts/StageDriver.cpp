#include "game/ghosts/StageDriver.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>
#include <utility>

#include "engine/physics/Body.h"
#include "engine/physics/Joint.h"
#include "engine/scene/World.h"
#include "game/track/Level.h"
#include "game/track/obstacles/SeeSawSmashSection.h"
#include "game/vehicle/TruckController.h"

namespace {

using SectionType = LevelSection::LevelSectionType;

constexpr float k_gravity = 9.81f;
constexpr float k_boldestLean = 25;   // degrees of nose above the ground
constexpr float k_foresight = 25;     // metres before an obstacle that wants patience
constexpr float k_slow = 7;           // m/s, where somebody died
constexpr float k_runUp = 60;         // metres before a loop, which slow trucks fall out of
constexpr float k_betweenStops = 24;  // metres, for who hesitates

// Steps without getting further: some obstacles take their time. Then he tries gas and brake in turn, the second
// time with a longer run-up. A tank lasts no more.
constexpr int k_patience = 500;
constexpr std::array k_tries = {400, 250, 400, 400, 400};

float SlopeAt(const Level& level, float x) {
    const Curve& ground = level.HillCurveCombined();
    return glm::degrees(std::atan(ground.At(x + 0.5f) - ground.At(x - 0.5f)));
}

// That the truck is in, or comes to within so many metres.
const LevelSection* FindSection(const Level& level, LevelSection::LevelSectionType type, float x, float before = 0) {
    for (const LevelSection& section : level.m_levelSections) {
        if (section.m_type == type && x > section.m_startPos.x - before && x < section.m_endPos.x) return &section;
    }
    return nullptr;
}

}  // namespace

void StageDriver::Drive(TruckController& truck, const Level& level) {
    const auto hesitation = m_style.hesitation ? Hesitate(truck) : std::nullopt;
    m_wanted[m_step % m_wanted.size()] = hesitation ? *hesitation : Want(truck, level);
    const Pedals pedals = ++m_step < m_wanted.size() ? Pedals{.gas = true} : m_wanted[m_step % m_wanted.size()];
    truck.SetRightInput(pedals.gas);
    truck.SetLeftInput(pedals.brake);
}

StageDriver::Pedals StageDriver::Want(const TruckController& truck, const Level& level) {
    const Body& shell = *truck.RigidBodyNear();
    const Vec2 at = shell.Position(), speed = shell.Velocity();
    const int deaths = DeathsAround(at.x);
    const Style style = StyleAfter(deaths);
    const auto pressOn = [&] {
        if (IsStuck(speed.x)) return RockFree();
        return Pedals{.gas = style.manner == Manner::GasHeld || truck.AreWheelsGrounded()};
    };
    if (style.manner != Manner::Careful && deaths == 0) return pressOn();
    const auto from = [&](const LevelSection& section) { return at - Vec2(section.m_startPos); };
    const float nose = std::remainder(shell.Angle(), 360.0f);  // a loop adds a whole turn
    if (const LevelSection* section = FindSection(level, SectionType::Switchback, at.x, k_foresight)) {
        if (std::exchange(m_switchback, section) != section) m_way = Way::In;
        return PassSwitchback(from(*section), speed.x, nose);
    }
    if (const LevelSection* section = FindSection(level, SectionType::SeeSawSmash, at.x, k_foresight)) {
        return PassSeeSawSmash(from(*section), speed.x, level);
    }
    if (style.manner != Manner::Careful) return pressOn();
    if (IsStuck(speed.x)) return RockFree();
    if (FindSection(level, SectionType::Loop, at.x)) return {.gas = true};
    if (truck.AreWheelsGrounded() || truck.IsInWater()) {
        const float slope = truck.AreWheelsGrounded() ? SlopeAt(level, at.x) : 0;
        const bool isRollingOut = at.x > level.GetLevelDistance() - style.rollOut;
        const float topSpeed = FindSection(level, SectionType::Loop, at.x, k_runUp) ? m_style.topSpeed : style.topSpeed;
        return {.gas = speed.x < topSpeed && nose - slope < k_boldestLean && !isRollingOut,
                .brake = topSpeed < m_style.topSpeed && speed.x > topSpeed + 1.5f};
    }
    const auto isAboveGround = [&](float t) {
        constexpr float k_hullHeight = 0.8f;
        const float height = at.y + speed.y * t - k_gravity / 2 * t * t;
        return height > level.HillCurveCombined().At(at.x + speed.x * t) + k_hullHeight;
    };
    float landing = 0;  // seconds ahead
    while (landing < 4 && isAboveGround(landing)) landing += 0.05f;
    if (landing < 0.3f) return {true, false};  // a hop; lifting off would start the engine's push from 0 again
    const float foreseen = nose + shell.AngularVelocity() * std::min(landing, 0.4f);
    const float off = SlopeAt(level, at.x + speed.x * landing) - foreseen;
    return {off > 8, off < -8};
}

// The pedals of somebody who stops just now, or who doesn't get on.
std::optional<StageDriver::Pedals> StageDriver::Hesitate(const TruckController& truck) {
    const float x = truck.PlayerPosition();
    const bool isAhead = x > m_furthest;
    if (isAhead) m_furthest = x + 1;
    m_stepsBehind = isAhead ? 0 : m_stepsBehind + 1;
    if (int tried = m_stepsBehind - k_patience; tried > 0) {
        size_t turn = 0;
        while (turn + 1 < k_tries.size() && tried > k_tries[turn]) tried -= k_tries[turn++];
        return Pedals{.gas = turn % 2 == 0, .brake = turn % 2 == 1};
    }
    constexpr int k_longestBraking = 200, k_standing = 35, k_hop = 20;  // steps
    const bool isOnGround = truck.AreWheelsGrounded() || truck.IsInWater();
    m_stepsInAir = isOnGround ? 0 : m_stepsInAir + 1;
    if (x > m_nextStop && isOnGround) {
        while (m_nextStop < x) m_nextStop += k_betweenStops;
        m_stopSteps = k_longestBraking + k_standing;
        m_stoppedAt = x;
    }
    if (m_stopSteps <= 0 || m_stepsInAir > k_hop) return std::nullopt;  // in a longer flight he looks where he lands
    if (truck.RigidBodyNear()->Velocity().x < 0.4f) m_stopSteps = std::min(m_stopSteps, k_standing);
    return Pedals{.brake = --m_stopSteps >= k_standing};
}

bool StageDriver::HasGivenUp() const {
    return m_stepsBehind > std::accumulate(k_tries.begin(), k_tries.end(), k_patience);
}

void StageDriver::LearnFrom(float deathAtX) {
    constexpr float k_reach = 40;  // metres in which a stop may cost a life
    const bool isOwnFault = m_stoppedAt && std::abs(deathAtX - *m_stoppedAt) < k_reach;
    if (!isOwnFault) m_deaths.push_back(deathAtX);
    m_stoppedAt.reset();
    m_furthest = std::numeric_limits<float>::lowest();  // he goes on from further back
    m_stepsBehind = m_stopSteps = 0;
}

// Whoever died tries it with care, then slowly, then at full gas, then with none in the air, and so on.
StageDriver::Style StageDriver::StyleAfter(int deaths) const {
    Style style = m_style;
    if (deaths == 0) return style;
    const int already = m_style.manner == Manner::Careful ? 1 : 0;
    switch ((deaths - 1 + already) % 4) {
        case 0: style.manner = Manner::Careful; break;
        case 1:
            style.manner = Manner::Careful;
            style.topSpeed = k_slow;
            break;
        case 2: style.manner = Manner::GasHeld; break;
        default: style.manner = Manner::GasOnGround;
    }
    return style;
}

int StageDriver::DeathsAround(float x) const {
    constexpr float k_before = 40, k_behind = 10;  // metres
    return static_cast<int>(
        std::ranges::count_if(m_deaths, [x](float place) { return place - k_before < x && x < place + k_behind; }));
}

bool StageDriver::IsStuck(float speed) {
    m_stillSteps = std::abs(speed) < 1 ? m_stillSteps + 1 : std::max(m_stillSteps - 5, 0);
    return m_stillSteps > 100;
}

StageDriver::Pedals StageDriver::RockFree() const {
    const bool isBackwards = m_stillSteps / 75 % 2 == 1;
    return {!isBackwards, isBackwards};
}

// Over the upper shelf, back down the lower one, and out at the bottom. Places are
// metres from the section's start.
StageDriver::Pedals StageDriver::PassSwitchback(Vec2 at, float speed, float nose) {
    constexpr float k_rearing = 8;                      // degrees; the way out falls away under short trucks
    constexpr float k_shelves = -7.5f;                  // y; whoever is further down fell off
    constexpr float k_turnBack = 19.5f, k_turnOut = 7;  // x
    const auto hold = [&](float wanted, float most) { return Pedals{speed<wanted, speed> most}; };
    if (at.x < 0) m_way = Way::In;
    if (m_way == Way::In && at.x > k_turnBack) m_way = Way::Back;
    if (m_way == Way::In && at.y < k_shelves) m_way = Way::Out;
    if (m_way == Way::Back && at.x < k_turnOut && speed > -0.3f) m_way = Way::Out;
    switch (m_way) {
        case Way::In: {
            const float wanted = at.x < 0 ? std::sqrt(25 - 8 * at.x) : 5;  // so that 5 m/s are left at the edge
            return hold(wanted, wanted + 1);
        }
        case Way::Back: return {.gas = speed<-5, .brake = speed> - 4};
        case Way::Out: break;
    }
    return nose > k_rearing ? Pedals{.brake = true} : hold(7, 9);  // the way out falls steeply
}

// Waits on the lift until the gate opens, then on the button until the arm lies as a ramp.
StageDriver::Pedals StageDriver::PassSeeSawSmash(Vec2 at, float speed, const Level& level) {
    const auto* obstacle = level.GetWorld().Find<SeeSawSmashSection>();
    const auto place = obstacle ? obstacle->PlaceToWait(at) : std::nullopt;
    if (!place) return {.gas = true};
    const float left = *place - at.x;
    const float wanted = left < 0.5f ? 0 : std::min(9.0f, std::sqrt(6 * left));
    return {speed<wanted - 0.2f, speed> wanted + 0.3f};
}
