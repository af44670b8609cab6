#include "game/track/obstacles/StandsOnGround.h"

#include "engine/scene/World.h"
#include "game/track/Level.h"

COMPONENT(StandsOnGround)

namespace {

float BesideCheckpoints(const Level& level, float x) {
    constexpr float k_before = 2, k_behind = 15.5f;  // metres from a checkpoint's start that a sign keeps clear
    for (const LevelSection& section : level.m_levelSections) {
        if (section.m_type != LevelSection::LevelSectionType::Checkpoint) continue;
        const float from = section.m_startPos.x - k_before, to = section.m_startPos.x + k_behind;
        if (x > from && x < to) return x - from < to - x ? from : to;
    }
    return x;
}

}  // namespace

void StandsOnGround::OnWake() { m_place = GetObject().LocalPosition(); }

void StandsOnGround::Stand() {
    const Level* level = GetWorld().Find<Level>();
    if (!level || level->HillCurveCombined().Keys().empty()) return;
    const Object* obstacle = GetObject().Parent();
    Vec3 at = obstacle ? obstacle->PointToWorld(m_place) : GetObject().Position();
    at.x = BesideCheckpoints(*level, at.x);
    at.y = level->HillCurveCombined().At(at.x);
    if (glm::distance(at, GetObject().Position()) > 0.01f) GetObject().SetPosition(at);
}
