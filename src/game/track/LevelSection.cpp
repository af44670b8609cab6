/*
 * Gives a section of track its shape and measures it. Profile turns the section's type and sizes
 * into a curve of height over distance, while a hill brings a curve of its own. HillCurve hands
 * out one or the other and keeps the worked-out one; length, height change, tiles, world positions
 * and the water pool are all read from it. Whoever changes a size that Profile uses must call
 * ProfileChanged, or the old shape stays in use. The curve needs at least one key, for its first
 * and last are read unchecked.
 */
#include "game/track/LevelSection.h"

#include <algorithm>
#include <cmath>
#include <optional>

namespace {

using SectionType = LevelSection::LevelSectionType;

Curve Flat(float length) { return Curve({{0, 0, 0, 0}, {length, 0, 0, 0}}); }

// Straight down behind the rim, then level.
Curve Drop(float depth, float length) { return Curve({{0, 0, 0, 0}, {0.01f, -depth, 0, 0}, {length, -depth, 0, 0}}); }

// A quarter circle down, then level: where a split loop lets its trucks out.
Curve QuarterCircle() {
    constexpr float radius = 8;
    std::vector<Curve::Key> keys;
    for (int i = 0; i <= 8; ++i) {
        // Steps of 11 degrees from -180 to -92. The first key is at (0, 0), the fourth step at
        // about (2.2, -5.6) and the last at about (7.7, -8), from where the level piece runs on to
        // 15.
        const float angle = static_cast<float>(11 * i - 180) * k_radians;
        keys.push_back({radius * std::cos(angle) + radius, radius * std::sin(angle), 0, 0});
    }
    keys.push_back({15, -radius, 0, 0});
    for (size_t i = 0; i + 1 < keys.size(); ++i) {
        // Both ends of a piece get the slope of the straight line between them, so the arc is made
        // of straight chords. The first drops at about -10.4. The last key keeps an incoming slope
        // of 0 and ends level.
        const float slope = (keys[i + 1].value - keys[i].value) / (keys[i + 1].time - keys[i].time);
        keys[i].out = slope;
        if (i + 2 < keys.size()) keys[i + 1].in = slope;
    }
    return Curve(std::move(keys));
}

float BridgeLength(DrawBridgeLength length) {
    return length == DrawBridgeLength::Medium ? 17.5f : length == DrawBridgeLength::Long ? 25 : 10;
}

}  // namespace

Vec3 LevelSection::Prop::HandleOffset() const {
    return m_type == PropType::Trailer || m_type == PropType::TrailerB ? Vec3(0.08f, 1.52f, 0) : Vec3(0);
}

// Takes over the design of a section but not its place in a stage. What isn't listed here keeps
// the constructor's value, so a new field that generated stages need has to be added.
LevelSection LevelSection::ForGeneratedStage(const LevelSection& from) {
    LevelSection made(from.m_type);
    made.m_hillCurve = from.m_hillCurve;
    made.m_equaliseCurve = from.m_equaliseCurve;
    made.m_surfaceType = from.m_surfaceType;
    made.m_noiseOverride = from.m_noiseOverride;
    made.m_noiseAmplitude = from.m_noiseAmplitude;
    made.m_coins = from.m_coins;
    made.m_fuel = from.m_fuel;
    made.m_props = from.m_props;
    for (Prop& prop : made.m_props) {
        // The copied props would otherwise still point to the objects made for the section they
        // came from.
        prop.m_propID = -1;
        prop.m_propInstancePlayer = prop.m_propInstanceOpponent = nullptr;
    }
    made.m_ravineWidth = from.m_ravineWidth;
    made.m_ravineOffset = from.m_ravineOffset;
    made.m_crumbleDelay = from.m_crumbleDelay;
    made.m_platformOffset = from.m_platformOffset;
    made.m_bridgeType = from.m_bridgeType;
    made.m_drawbridgeLength = from.m_drawbridgeLength;
    made.m_openingTime = from.m_openingTime;
    made.m_openTime = from.m_openTime;
    made.m_closingTime = from.m_closingTime;
    made.m_closedTime = from.m_closedTime;
    made.m_openAngle = from.m_openAngle;
    made.m_triggerDistance = from.m_triggerDistance;
    made.m_hingeFromRight = from.m_hingeFromRight;
    made.m_startOpen = from.m_startOpen;
    made.m_waitForTrigger = from.m_waitForTrigger;
    made.m_instantRotate = from.m_instantRotate;
    made.m_breakForce = from.m_breakForce;
    made.m_boulderBashRavineWidth = from.m_boulderBashRavineWidth;
    made.m_wreckingBallTriggerDistance = from.m_wreckingBallTriggerDistance;
    made.m_catapultChargeRate = from.m_catapultChargeRate;
    made.m_catapultLaunchForceMin = from.m_catapultLaunchForceMin;
    made.m_catapultLaunchForceMax = from.m_catapultLaunchForceMax;
    made.m_catapultLaunchAngle = from.m_catapultLaunchAngle;
    made.m_loopType = from.m_loopType;
    return made;
}

Curve LevelSection::Profile() const {
    switch (m_type) {
        case SectionType::Hill: return m_hillCurve;
        case SectionType::CarCrushing: return Flat(m_carCrushingLength);
        // The far rim may lie higher or lower than the near one: an offset of -3 over a width of
        // 12 ends 3 below the start.
        case SectionType::Ravine: return Curve({{0, 0, 0, 0}, {m_ravineWidth, m_ravineOffset, 0, 0}});
        case SectionType::Drawbridge: return Flat(BridgeLength(m_drawbridgeLength) + 0.5f);
        case SectionType::Loop: return m_loopType == LoopType::Split ? QuarterCircle() : Flat(40);
        case SectionType::FlipFlaps: return Flat(34);
        case SectionType::Switchback:
        case SectionType::PowerPulley: return Drop(20, 25);
        case SectionType::SeeSaw:
        case SectionType::Catapult: return Flat(25);
        case SectionType::BoulderBash: return Flat(m_boulderBashRavineWidth + 35);
        case SectionType::SeeSawSmash:
            // Falls 25 within a centimetre, runs level and jumps up to -11.6 at the far end, so
            // the next section begins 11.6 lower. The tiny gaps are there because a curve has one
            // height for each point along the way.
            return Curve({{0, 0, 0, 0}, {0.01f, -25, 0, 0}, {79.99f, -25, 0, 0}, {80, -11.6f, 0, 0}});
        case SectionType::WreckingBall: return Flat(20);
        case SectionType::DoorDrop: return Flat(18);
        case SectionType::FinishLine:
        case SectionType::Booster:
        case SectionType::Checkpoint: break;
    }
    return Flat(10);
}

const Curve& LevelSection::HillCurve() const {
    if (m_type == SectionType::Hill) return m_hillCurve;
    // Worked out at the first question and then kept. The reference that is handed out doesn't
    // outlast the next ProfileChanged unaltered.
    if (m_profile.Keys().empty()) m_profile = Profile();
    return m_profile;
}

void LevelSection::ProfileChanged() { m_profile = {}; }

float LevelSection::HeightChange() const { return HillCurve().Keys().back().value - HillCurve().Keys().front().value; }

Vec3 LevelSection::ToWorld(Vec3 point) const {
    const Curve::Key& first = HillCurve().Keys().front();
    // Hill curves needn't begin at 0. With a first key at (2, 1) and a section that starts at
    // (100, 5), the point (7, 3) lands at (105, 7).
    return m_startPos + point - Vec3(first.time, first.value, 0);
}

float LevelSection::GetSectionLength() const {
    const Curve& curve = HillCurve();
    const float last = LastTime();
    Vec2 before(FirstTime(), curve.At(FirstTime()));
    float length = 0;
    const auto walkTo = [&](float time) {
        const Vec2 point(time, curve.At(time));
        length += std::hypot(point.x - before.x, point.y - before.y);
        before = point;
    };
    // Adds up straight pieces between samples, so the result falls slightly short on bends. The
    // sample step must be above 0, or the loop wouldn't end; the rest that is shorter than a step
    // is added after it.
    for (float time = before.x + m_lengthSampleOffset; time < last; time += m_lengthSampleOffset) walkTo(time);
    walkTo(last);
    return length;
}

int LevelSection::GetTiles(float meshLength) const {
    // Rounded down, but at least one: 47 m with a mesh of 10 m gives 4 tiles, 6 m gives 1. A mesh
    // without length gives 1 as well, which also avoids dividing by zero.
    return meshLength > 0 ? std::max(1, static_cast<int>(GetSectionLength() / meshLength)) : 1;
}

// Vertices of the ground are spread by this, so that steep parts get no longer triangles.
void LevelSection::CalculateEqualiseCurve() {
    const float length = GetSectionLength();
    const float first = FirstTime(), last = LastTime();
    std::vector<Curve::Key> keys{{0, 0, 0, 0}};
    Vec2 before(first, m_hillCurve.Keys().front().value);
    float way = 0;
    for (float time = first + m_equaliseSampleOffset; time < last && way < length; time += m_equaliseSampleOffset) {
        const Vec2 point(time, m_hillCurve.At(time));
        way += std::hypot(point.x - before.x, point.y - before.y);
        before = point;
        // Maps a share of the way along the ground to a share of the width. If 5 m of level ground
        // are followed by 15 m of way up a slope equally wide, the key is (0.25, 0.5): the slope
        // gets three quarters of the vertices. Keys must stay below 1, where the closing one
        // stands.
        if (way < length) keys.push_back({way / length, (time - first) / (last - first), 0, 0});
    }
    keys.push_back({1, 1, 0, 0});
    m_equaliseCurve = Curve(std::move(keys));
    for (size_t i = 0; i < m_equaliseCurve.Keys().size(); ++i) m_equaliseCurve.Smooth(i);
}

// The ground must dip below the level after it was above it, and climb out again.
void LevelSection::CalculateWaterPoolValues() {
    const Curve& curve = HillCurve();
    const float first = FirstTime(), last = LastTime();
    // The pool's height counts from the section's first point: -2 under a start at 5 puts the
    // water at 3.
    const float level = m_waterPoolHeight + curve.Keys().front().value;
    const auto crossing = [&](float from, float to) {
        const float a = curve.At(from), b = curve.At(to);
        // A straight line between two samples: if the ground falls from 3.5 at 4 m to 2.5 at 5 m,
        // a level of 3 is met at 4.5.
        return from + (to - from) * std::clamp((level - a) / (b - a), 0.0f, 1.0f);
    };
    std::optional<float> start;
    m_waterPoolLength = -1;
    for (float before = first, time = first + m_lengthSampleOffset; time < last;
         before = time, time += m_lengthSampleOffset) {
        const float a = curve.At(before), b = curve.At(time);
        if (!start && a > level && b < level) start = crossing(before, time);
        // The start is kept from the first dip, while each later climb above the level overwrites
        // the length. With two dips, the pool reaches to the far bank of the second.
        if (start && a < level && b > level) m_waterPoolLength = crossing(before, time) - *start;
    }
    // Counted from the section's beginning, with -1 for ground that doesn't dip. Ground that dips
    // but doesn't climb out has a start and still a length of -1, so the length tells whether
    // there is a pool.
    m_waterPoolStartX = start ? *start - first : -1;
}
