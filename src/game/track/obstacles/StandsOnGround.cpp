/*
 * Sets an object on the ground whenever it is enabled or moved. Stand begins from the place
 * remembered on waking, moves x clear of the boards, and only then reads the ground's height at
 * that x.
 */
#include "game/track/obstacles/StandsOnGround.h"

#include "engine/scene/World.h"
#include "game/track/Level.h"
#include "game/track/obstacles/StartlineSection.h"

COMPONENT(StandsOnGround)

namespace {

float BesideBoards(const Level& level, float x) {
    constexpr float k_startsBoard = 7.5f, k_behindIt = 17.5f;
    constexpr float k_before = 2, k_behind = 15.5f;  // metres from a checkpoint's start that a sign keeps clear
    // The start's boards only push forwards: x 10 becomes 17.5, while 7.5 stays.
    if (x > k_startsBoard && x < k_behindIt) x = k_behindIt;
    for (const LevelSection& section : level.m_levelSections) {
        if (section.m_type != LevelSection::LevelSectionType::Checkpoint) continue;
        const float from = section.m_startPos.x - k_before, to = section.m_startPos.x + k_behind;
        // Takes the nearer edge: for a checkpoint at 100, kept clear from 98 to 115.5, x 103 goes
        // to 98 and 110 to 115.5.
        if (x > from && x < to) return x - from < to - x ? from : to;
    }
    return x;
}

// The ground as a whole falls 10 m at each gap, but begins to well before it: there the road itself counts.
float GroundAt(const Level& level, float x) {
    constexpr float k_inGap = 5;  // metres below the road
    const float ground = level.HillCurveCombined().At(x);
    for (const LevelSection& section : level.m_levelSections) {
        if (section.m_type != LevelSection::LevelSectionType::Hill) continue;
        if (x < section.m_startPos.x || x > section.m_endPos.x) continue;
        // The section's curve has its own time axis, so x becomes the distance from the section's
        // start, counted from the curve's first time.
        const float time = section.FirstTime() + x - section.m_startPos.x;
        const float road = section.ToWorld({time, section.HillCurve().At(time), 0}).y;
        // With the road at 2, a ground of -1 gives the road, and one of -8 gives the ground.
        return road - ground < k_inGap ? road : ground;
    }
    return ground;
}

}  // namespace

void StandsOnGround::OnWake() { m_place = GetObject().LocalPosition(); }

void StandsOnGround::Stand() {
    const Level* level = GetWorld().Find<Level>();
    if (!level || level->HillCurveCombined().Keys().empty()) return;
    const Object* obstacle = GetObject().Parent();
    // Begins from the remembered place, not the present one, so that earlier shifts don't add up.
    Vec3 at = obstacle ? obstacle->PointToWorld(m_place) : GetObject().Position();
    if (!obstacle || !obstacle->Find<StartlineSection>()) at.x = BesideBoards(*level, at.x);
    at.y = GroundAt(*level, at.x);
    // Leaves an object alone that already stands within 1 cm of its place.
    if (glm::distance(at, GetObject().Position()) > 0.01f) GetObject().SetPosition(at);
}
