#pragma once

#include <vector>

#include "engine/scene/Component.h"

class AreaEffector;

// Pushes trucks forward.
class BoosterSection : public Component {
public:
    float m_boostForce = 5;  // newtons on each body
    Ref<AreaEffector> m_areaEffector;
    std::vector<Ref<Object>> m_wheelsClockwise, m_wheelsAntiClockwise;  // turn for show
    FIELDS_AFTER(Component, m_boostForce, m_areaEffector, m_wheelsClockwise, m_wheelsAntiClockwise)

    float BoostForce() const { return m_boostForce; }
    void SetBoostForce(float force);
    void SetBoostForceScale(float scale);  // of the player's truck

    void OnWake() override { UpdateForce(); }
    void OnFrame() override;

private:
    void UpdateForce() const;
    float m_boostForceScale = 1;
};
