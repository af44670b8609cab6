#include "game/track/obstacles/WreckingBallSection.h"

#include "engine/physics/Body.h"
#include "game/shell/Game.h"
#include "game/track/Level.h"

COMPONENT(WreckingBallSection)

namespace {
constexpr float k_heldAngle = 85;  // degrees: almost level
}

void WreckingBallSection::OnEnable() {
    m_parts.Restore();
    for (const Ref<Body>& ball : {m_wreckingBallPlayer, m_wreckingBallOpponent}) {
        if (!ball) continue;
        ball->SetKinematic(true);
        ball->SetAngle(k_heldAngle);
    }
    m_triggeredPlayer = m_triggeredOpponent = false;
    m_firstFrame = true;
    m_playerPos = m_opponentPos = 0;
}

void WreckingBallSection::OnStep() {
    if (std::exchange(m_firstFrame, false)) return;
    if (const Level* level = Game::Level()) {
        m_playerPos = level->m_playerPosition;
        m_opponentPos = level->m_opponentPosition;
    }
    const float line = GetObject().Position().x + m_triggerDistance;
    const auto letGo = [line](Body* ball, float truck, bool& isTriggered) {
        if (isTriggered || !ball || truck <= line) return;
        ball->SetKinematic(false);
        isTriggered = true;
    };
    letGo(m_wreckingBallPlayer.Get(), m_playerPos, m_triggeredPlayer);
    letGo(m_wreckingBallOpponent.Get(), m_opponentPos, m_triggeredOpponent);
}
