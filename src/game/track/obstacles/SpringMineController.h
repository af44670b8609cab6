#pragma once

#include <vector>

#include "engine/scene/Component.h"

class ParticleSystem;
class SpringJoint;

// Flashes when touched, then throws up what stands on it, then arms itself again.
class SpringMineController : public Component {
public:
    float m_deployDelay = 2, m_resetDelay = 5;  // seconds
    std::vector<Ref<ParticleSystem>> m_flashingLights;
    FIELDS_AFTER(Component, m_deployDelay, m_resetDelay, m_flashingLights)

    void ResetSpringMine();
    bool IsPrimed() const { return m_primed; }
    bool IsDeployed() const { return m_deployed; }

    void OnWake() override;
    void OnFrame() override;
    void OnTrigger(const Trigger& trigger) override;

private:
    void Flash(bool isOn) const;

    Ref<SpringJoint> m_springJoint;
    float m_time = -1, m_resetTime = -1;
    bool m_primed = false, m_deployed = false;
};
