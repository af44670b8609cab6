/*
 * Each frame it turns the object a little further about its own axes, by real time.
 */
#include "foundation/SimpleRotate.h"

#include "engine/scene/World.h"

COMPONENT(SimpleRotate)

void SimpleRotate::OnFrame() {
    const Vec3 turn = m_speed * static_cast<float>(GetWorld().Time().realDelta);
    GetObject().SetLocalRotation(GetObject().LocalRotation() * FromEuler(turn));
}
