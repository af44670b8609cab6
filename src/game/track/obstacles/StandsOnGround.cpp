#include "game/track/obstacles/StandsOnGround.h"

#include <cmath>

#include "engine/scene/World.h"
#include "game/track/Level.h"

COMPONENT(StandsOnGround)

void StandsOnGround::Stand() {
    const Level* level = GetWorld().Find<Level>();
    if (!level || level->HillCurveCombined().Keys().empty()) return;
    Vec3 at = GetObject().Position();
    const float ground = level->HillCurveCombined().At(at.x);
    if (std::abs(at.y - ground) < 0.01f) return;
    at.y = ground;
    GetObject().SetPosition(at);
}
