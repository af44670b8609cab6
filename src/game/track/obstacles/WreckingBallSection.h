#pragma once

#include "engine/scene/Component.h"
#include "game/track/obstacles/Obstacles.h"

// A ball on a rope for each lane, let go in time for that lane's truck to pass below it.
class WreckingBallSection : public Component {
public:
    Ref<Body> m_wreckingBallPlayer, m_wreckingBallOpponent;
    // Metres from the section's start to where creeping trucks let it go; above 0 all do. The stage sets it.
    float m_triggerDistance = -20;
    FIELDS_AFTER(Component, m_wreckingBallPlayer, m_wreckingBallOpponent, m_triggerDistance)

    void OnWake() override { m_parts.RememberBodies(GetObject()); }
    void OnEnable() override;
    void OnStep() override;

private:
    PoseCache m_parts;
    float m_playerPos = 0, m_opponentPos = 0, m_playerSpeed = 0, m_opponentSpeed = 0;
    bool m_triggeredPlayer = false, m_triggeredOpponent = false;
    bool m_firstFrame = true;  // the level may still know where the trucks were before the reset
};
