// Where everything on the track lies, and what others ask about it.

#include <algorithm>
#include <cmath>
#include <limits>

#include "engine/base/Noise.h"
#include "game/track/Level.h"
#include "game/track/build/Hills.h"

namespace {

using Surface = LevelSection::SurfaceType;
using SectionType = LevelSection::LevelSectionType;

// Obstacles over a gap: the camera looks for the ground this far below their profile.
constexpr float k_gapDepth = 10;
// Tells BuildCombinedHillCurve() which sections to lower. Types are listed without a default, so
// that a compiler can point out a new one.
bool HasGap(SectionType type) {
    switch (type) {
        case SectionType::Ravine:
        case SectionType::Drawbridge:
        case SectionType::FlipFlaps:
        case SectionType::SeeSaw:
        case SectionType::SeeSawSmash:
        case SectionType::Catapult: return true;
        case SectionType::Hill:
        case SectionType::FinishLine:
        case SectionType::CarCrushing:
        case SectionType::Loop:
        case SectionType::Booster:
        case SectionType::Switchback:
        case SectionType::PowerPulley:
        case SectionType::BoulderBash:
        case SectionType::WreckingBall:
        case SectionType::DoorDrop:
        case SectionType::Checkpoint: break;
    }
    return false;
}

}  // namespace

// Null outside the track, which lets callers ask for the neighbours of the first and last section.
// The pointer goes stale when m_levelSections grows or shrinks.
const LevelSection* Level::FindSection(int section) const {
    const bool isOnTrack = section >= 0 && section < static_cast<int>(m_levelSections.size());
    return isOnTrack ? &m_levelSections[static_cast<size_t>(section)] : nullptr;
}

// Needed after sections are added, removed or reshaped: the pools hold indices into
// m_levelSections, and each position builds on the ones before.
void Level::UpdateLayout() {
    UpdateLevelSectionFilters();
    UpdateLevelSectionPositions();
    UpdateWaterPoolValues();
}

// Each pool decides for itself what it takes. Its indices come out in track order, which
// GetCurrentSection() with a filter relies on.
void Level::UpdateLevelSectionFilters() {
    const auto fill = [&](TrackPool& pool) {
        pool.m_sections.clear();
        for (size_t i = 0; i < m_levelSections.size(); ++i) {
            if (pool.Takes(m_levelSections[i])) pool.m_sections.push_back(static_cast<int>(i));
        }
    };
    fill(*m_hills);
    for (const auto& pool : m_pools) fill(*pool);
}

// Chains the sections from the origin, each starting where the last one ends. Spans of 50 and 30
// with height changes of 2 and -1 put the second from (50, 2) to (80, 1).
void Level::UpdateLevelSectionPositions() {
    Vec3 end(0);
    for (LevelSection& section : m_levelSections) {
        section.ProfileChanged();
        section.m_startPos = end;
        section.m_endPos = end += Vec3(section.Span(), section.HeightChange(), 0);
    }
}

void Level::UpdateWaterPoolValues() {
    for (LevelSection& section : m_levelSections) {
        if (section.m_waterPool) section.CalculateWaterPoolValues();
    }
}

// The ground as its neighbours see it: -1 for a ravine, 0 for tarmac, for obstacles and behind the
// last section, otherwise the surface's number. An index below 0 means the start line.
int Level::GetSurfaceTypeID(int index) const {
    if (index < 0) return static_cast<int>(m_startlineSurfaceType);
    const LevelSection* section = FindSection(index);
    if (!section) return 0;
    if (section->m_type == SectionType::Ravine) return -1;
    const bool hasSurface = section->m_type == SectionType::Hill || section->m_type == SectionType::Checkpoint;
    return hasSurface ? static_cast<int>(section->m_surfaceType) : 0;
}

// Tarmac ends in a cap wherever another ground begins; all others fade into each
// other, and towards ravines and checkpoints.
void Level::UpdateSurfaceTypesCapsAndBlends() {
    // Checkpoints come first, because the hills below read the surface given to them here.
    for (size_t i = 0; i < m_levelSections.size(); ++i) {
        LevelSection& section = m_levelSections[i];
        if (section.m_type != SectionType::Checkpoint) continue;
        const int before = GetSurfaceTypeID(static_cast<int>(i) - 1), after = GetSurfaceTypeID(static_cast<int>(i) + 1);
        // A checkpoint takes over the ground before it, or the ground after it if a ravine lies
        // before. Where tarmac is on either side it becomes tarmac, with a cap towards the other
        // ground. So 2 and 3 give 2, -1 and 3 give 3, and 2 and 0 give 0 with a start cap.
        const int surface = before > 0 && after != 0 ? before : before < 0 && after > 0 ? after : 0;
        section.m_surfaceType = static_cast<Surface>(surface);
        section.m_startCap = before > 0 && after == 0;
        section.m_endCap = before == 0 && after > 0;
    }
    const auto isCheckpoint = [&](int index) {
        const LevelSection* section = FindSection(index);
        return section && section->m_type == SectionType::Checkpoint;
    };
    for (size_t i = 0; i < m_levelSections.size(); ++i) {
        LevelSection& section = m_levelSections[i];
        if (section.m_type != SectionType::Hill) continue;
        const int own = static_cast<int>(section.m_surfaceType);
        const auto meet = [&](int neighbour, bool isMarker, bool& cap, bool& blend) {
            // A cap needs tarmac on exactly one side and no ravine. Own 0 beside 2 gets a cap; 2
            // beside 3 blends, and so does 0 beside -1. Equal grounds get neither, unless a marker
            // stands between them. Cap and blend exclude each other.
            cap = neighbour >= 0 && (neighbour == 0) != (own == 0);
            blend = !cap && (neighbour != own || isMarker);
        };
        const int at = static_cast<int>(i);
        // The first hill has the start line as its neighbour, which counts as a marker when it is
        // mud.
        meet(GetSurfaceTypeID(at - 1), at == 0 ? m_startlineSurfaceType == Surface::Mud : isCheckpoint(at - 1),
             section.m_startCap, section.m_startBlend);
        meet(GetSurfaceTypeID(at + 1), isCheckpoint(at + 1), section.m_endCap, section.m_endBlend);
    }
}

// Rises from 0 at both ends of a section, so that neighbours meet without a step.
float Level::NoiseAt(const LevelSection& section, float x) const {
    const bool isSoft = section.m_surfaceType == Surface::Snow || section.m_surfaceType == Surface::Mud;
    if (!m_addNoise || isSoft) return 0;
    // Fades in over the first 10 m and out over the last 10. At 5 m this is 0.5 and the smooth
    // step below gives 0.25 * 2 = 0.5; at 2 m it gives 0.04 * 2.6 = 0.104. Outside the section it
    // is 0.
    const float toEnd = std::clamp(std::min(x - section.m_startPos.x, section.m_endPos.x - x) * 0.1f, 0.0f, 1.0f);
    const float amplitude = section.m_noiseOverride ? section.m_noiseAmplitude : m_noiseAmplitude;
    const float at = m_noiseFrequency * x;
    return toEnd * toEnd * (3 - 2 * toEnd) * amplitude * PerlinNoise(at - m_noiseSeed, at + m_noiseSeed);
}

float Level::LowestGround(const Window& of) const {
    constexpr float k_none = std::numeric_limits<float>::max();
    float lowest = k_none;
    for (const LevelSection& section : m_levelSections) {
        // A section that merely touches the window counts with its whole length.
        if (section.m_endPos.x < of.from || section.m_startPos.x > of.to) continue;
        if (section.m_type == SectionType::Ravine) {
            // Ravines go by a fixed depth below their two edges, not by their curve.
            const float depth = section.m_bridgeType == LevelSection::BridgeType::Off ? 10 : 15;
            lowest = std::min({lowest, section.m_startPos.y - depth, section.m_endPos.y - depth});
            continue;
        }
        const Curve& ground = section.HillCurve();
        for (float time = section.FirstTime(); time < section.LastTime() - 1; ++time) {
            // Curve heights count from the first key, so its value is taken off before the
            // section's start height is added.
            lowest = std::min(lowest, section.m_startPos.y + ground.At(time) - ground.Keys().front().value);
        }
    }
    // Nothing in the window gives 0, not the huge start value.
    return lowest == k_none ? 0 : lowest;
}

// Joins the profiles of all sections into one curve in world coordinates, with gaps lowered.
// Section positions must be up to date, so UpdateLayout() comes first.
void Level::BuildCombinedHillCurve() {
    std::vector<Curve::Key> keys;
    float dropBefore = 0;
    for (const LevelSection& section : m_levelSections) {
        const float drop = HasGap(section.m_type) ? k_gapDepth : 0;
        const std::vector<Curve::Key>& own = section.HillCurve().Keys();
        for (size_t i = 0; i < own.size(); ++i) {
            if (i > 0 || keys.empty()) {
                const Vec3 at = section.ToWorld({own[i].time, own[i].value, 0});
                keys.push_back({at.x, at.y - drop, own[i].in, own[i].out});
                continue;
            }
            // Where two sections meet there is one key.
            Curve::Key& join = keys.back();
            // The key keeps its incoming slope from the section before and takes the outgoing one
            // from this section. Going from a hill into a gap lowers it by 10; from a gap into a
            // hill or another gap it stays, being low already. A ravine sets the height anew from
            // its lower edge.
            join.out = own[0].out;
            if (section.m_type == SectionType::Ravine)
                join.value = std::min(section.m_startPos.y, section.m_endPos.y) - k_gapDepth;
            else
                join.value -= std::max(drop - dropBefore, 0.0f);
        }
        dropBefore = drop;
    }
    m_hillCurveCombined = Curve(std::move(keys));
}

// --- Questions

float Level::GetLevelDistance() const {
    if (m_levelSections.empty()) return 0;
    const float length = m_levelSections.back().m_endPos.x - m_levelSections.front().m_startPos.x;
    // The finish is counted 10 m before the end of its section, so a track of 250 m has a distance
    // of 240.
    const float toFinish = m_levelSections.back().m_type == SectionType::FinishLine ? length - 10 : length;
    // Many sections add up to 239.99997 m, which whole metres would make 239.
    return std::round(toFinish * 100) / 100;
}

// The next section takes over after three quarters of this one: from 100 with a span of 40, at x =
// 130. Past the end the last section stays current; without sections the result is -1.
int Level::GetCurrentSection(float x) const {
    for (size_t i = 0; i < m_levelSections.size(); ++i) {
        if (m_levelSections[i].m_startPos.x + 0.75f * m_levelSections[i].Span() > x) return static_cast<int>(i);
    }
    return static_cast<int>(m_levelSections.size()) - 1;
}

// Returns a place in `filter`, not a section number; look it up there to get the section. Between
// filtered sections it names the one ahead. An empty filter gives -1.
int Level::GetCurrentSection(float x, const std::vector<int>& filter) const {
    for (size_t i = 0; i < filter.size(); ++i) {
        const LevelSection& section = m_levelSections[static_cast<size_t>(filter[i])];
        if (section.m_startPos.x + 0.75f * section.Span() > x) return static_cast<int>(i);
    }
    return static_cast<int>(filter.size()) - 1;
}

// Only edges with a cap or blend count, since elsewhere the same ground goes on. On a hill from
// 100 to 160 that blends at its start alone, x = 104 gives 4. Off the hills, and exactly on a
// border, the answer is tarmac and k_far.
LevelSection::SurfaceType Level::GetSurfaceTypeFromPosition(float x, float& distanceToEdge) const {
    constexpr float k_far = 1000;
    distanceToEdge = k_far;
    for (const int index : m_hills->m_sections) {
        const LevelSection& hill = m_levelSections[static_cast<size_t>(index)];
        if (x <= hill.m_startPos.x || x >= hill.m_endPos.x) continue;
        distanceToEdge = std::min(hill.m_startBlend || hill.m_startCap ? x - hill.m_startPos.x : k_far,
                                  hill.m_endBlend || hill.m_endCap ? hill.m_endPos.x - x : k_far);
        return hill.m_surfaceType;
    }
    return Surface::Tarmac;
}

// There is no lower limit: a point deep below the pool's surface counts as in the water too.
bool Level::IsPointInWater(float x, float y) const {
    return std::ranges::any_of(m_levelSections, [&](const LevelSection& section) {
        if (section.m_type != SectionType::Hill || !section.m_waterPool) return false;
        const float left = section.m_startPos.x + section.m_waterPoolStartX;
        return left < x && x < left + section.m_waterPoolLength && y < section.m_startPos.y + section.m_waterPoolHeight;
    });
}

// Searches by ID, as a prop's place in the list may differ from it.
const LevelSection::Prop* Level::GetPropFromID(int levelSectionID, int propID) const {
    const LevelSection* section = FindSection(levelSectionID);
    if (!section) return nullptr;
    const auto found = std::ranges::find(section->m_props, propID, &LevelSection::Prop::m_propID);
    return found == section->m_props.end() ? nullptr : &*found;
}

// Gives a prop its ID when first asked and keeps it from then on, which is why this is not const.
// With m_localID at 4 the next prop gets 5. IDs are unique within a section only, so
// GetPropFromID() needs both numbers.
int Level::GetPropID(int levelSectionID, int arrayIndex) {
    if (!FindSection(levelSectionID)) return -1;
    LevelSection& section = m_levelSections[static_cast<size_t>(levelSectionID)];
    if (arrayIndex < 0 || arrayIndex >= static_cast<int>(section.m_props.size())) return -1;
    LevelSection::Prop& prop = section.m_props[static_cast<size_t>(arrayIndex)];
    if (prop.m_propID < 0) prop.m_propID = ++section.m_localID;
    return prop.m_propID;
}

float Level::GetCoinsTotal() const {
    constexpr std::array<float, 3> k_values{5, 10, 20};
    float total = 0;
    for (const LevelSection& section : m_levelSections) {
        for (const LevelSection::Coin& coin : section.m_coins) {
            // Coin values 1, 2 and 3 are worth 5, 10 and 20. Others are clamped, so 0 counts 5 and
            // 7 counts 20.
            total += k_values[static_cast<size_t>(std::clamp(coin.m_value - 1, 0, 2))];
        }
    }
    return total;
}
