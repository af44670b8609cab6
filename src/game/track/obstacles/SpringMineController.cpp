/*
 * Takes a spring mine through a cycle: armed, primed by a truck's touch, deployed, and armed
 * again. OnTrigger only starts the cycle; OnFrame counts both delays and makes the later changes.
 * The spring joint is disabled except while the mine is deployed.
 */
#include "game/track/obstacles/SpringMineController.h"

#include <algorithm>

#include "engine/physics/Joint.h"
#include "engine/physics/Physics.h"
#include "engine/render/ParticleSystem.h"
#include "game/track/obstacles/Obstacles.h"

COMPONENT(SpringMineController)

void SpringMineController::OnWake() {
    m_springJoint = GetObject().FindInChildren<SpringJoint>();
    if (m_springJoint)
        ResetSpringMine();
    else
        SetEnabled(false);
}

void SpringMineController::ResetSpringMine() {
    m_springJoint->SetEnabled(false);
    m_time = m_resetTime = -1;
    m_primed = m_deployed = false;
    Flash(false);
}

void SpringMineController::OnTrigger(const Trigger& trigger) {
    // Further touches during a cycle are ignored, so a second wheel doesn't start the delay again.
    if (!IsTruck(trigger.other) || m_deployed || m_primed || !m_springJoint) return;
    m_primed = true;
    // A negative delay counts as 0: the mine then goes off in the next OnFrame, without flashing.
    m_time = std::max(m_deployDelay, 0.0f);
}

void SpringMineController::OnFrame() {
    const float seconds = static_cast<float>(GetWorld().Time().delta);
    if (m_primed && m_time > 0) {
        Flash(true);
        m_time -= seconds;
    } else if (m_primed) {
        Flash(false);
        m_springJoint->SetEnabled(true);
        // The spring stays enabled for this long; at 0 or less the next frame resets it.
        m_resetTime = m_resetDelay;
        m_primed = false;
        m_deployed = true;
    } else if (m_deployed && m_resetTime > 0) {
        m_resetTime -= seconds;
    } else if (m_deployed) {
        ResetSpringMine();
    }
}

void SpringMineController::Flash(bool isOn) const {
    for (const Ref<ParticleSystem>& light : m_flashingLights) {
        if (light) light->m_isEmitting = isOn;
    }
}
