#include "game/track/obstacles/WreckingBallSection.h"

#include "engine/physics/Body.h"
#include "game/shell/Game.h"
#include "game/track/Level.h"
#include "game/vehicle/TruckController.h"

COMPONENT(WreckingBallSection)

namespace {
constexpr float k_heldAngle = 85;  // degrees: almost level

// Seconds from the ball's start until it has swung through and is up on the other side. Whoever is
// that far away when it falls passes below it, however fast.
constexpr float k_swing = 3.8f;

constexpr float k_creeping = 2;  // m/s; who goes no faster has time to watch it swing

float SpeedOf(const TruckController* truck) {
    return truck && truck->RigidBodyNear() ? truck->RigidBodyNear()->Velocity().x : 0;
}
}  // namespace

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
        m_playerSpeed = SpeedOf(level->PlayerTruckController());
        m_opponentSpeed = SpeedOf(level->OpponentTruckController());
    }
    const float line = GetObject().Position().x + m_triggerDistance;
    const bool isBefore = m_triggerDistance < 0;  // beyond the start it is meant to fall behind the truck
    const auto letGo = [=](Body* ball, float truck, float speed, bool& isTriggered) {
        if (isTriggered || !ball) return;
        const bool isTimed = isBefore && speed > k_creeping;
        if (isTimed ? ball->Position().x - truck > speed * k_swing : truck <= line) return;
        ball->SetKinematic(false);
        isTriggered = true;
    };
    letGo(m_wreckingBallPlayer.Get(), m_playerPos, m_playerSpeed, m_triggeredPlayer);
    letGo(m_wreckingBallOpponent.Get(), m_opponentPos, m_opponentSpeed, m_triggeredOpponent);
}
