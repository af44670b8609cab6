/*
 * Feeds the area effector with boost times scale whenever either changes, and spins the two sets
 * of wheels in opposite directions each frame.
 */
#include "game/track/obstacles/BoosterSection.h"

#include "engine/physics/Effector.h"
#include "engine/scene/World.h"

COMPONENT(BoosterSection)

void BoosterSection::SetBoostForce(float force) {
    m_boostForce = force;
    UpdateForce();
}

void BoosterSection::SetBoostForceScale(float scale) {
    m_boostForceScale = scale;
    UpdateForce();
}

void BoosterSection::UpdateForce() const {
    if (m_areaEffector) m_areaEffector->m_force = m_boostForceScale * m_boostForce;
}

void BoosterSection::OnFrame() {
    // Degrees for this frame: the default boost of 5 gives 50 a second. The truck's scale has no
    // part in it.
    const float turn = static_cast<float>(GetWorld().Time().delta) * m_boostForce * 10;
    const auto spin = [](const std::vector<Ref<Object>>& wheels, float degrees) {
        for (const Ref<Object>& wheel : wheels) {
            if (wheel) wheel->SetLocalRotation(wheel->LocalRotation() * FromEuler({0, degrees, 0}));
        }
    };
    spin(m_wheelsClockwise, turn);
    spin(m_wheelsAntiClockwise, -turn);
}
