#pragma once

#include "engine/base/Maths.h"
#include "engine/scene/Component.h"

// A loop in a flat world: its way in and its way out would block each other. So
// each lane has two lines, path A and path B, and only one is there at a time. A
// truck that passes the trigger at the top changes its lane's path. The level
// moves trucks sideways in depth while they are inside.
class LoopSection : public Component {
public:
    MEMBER_ENUM(State, A, B)

    Ref<Object> m_playerStateA, m_playerStateB, m_opponentStateA, m_opponentStateB;
    float m_offsetStateA = 1.95f, m_offsetStateB = 1.95f, m_offsetTop = 0;  // depth, metres
    float m_blendStartEnd = 15, m_blendTop = 15;  // metres over which the depth changes: from the ends, upwards
    State m_startState = State::A, m_endState = State::B;
    float m_resetTime = 1.5f;  // seconds before a lane may change again
    float m_reach = 9;         // metres from its middle within which trucks turn
    float m_lift = 0;          // metres that its middle lies above the way from start to end
    FIELDS_AFTER(Component, m_playerStateA, m_playerStateB, m_opponentStateA, m_opponentStateB, m_offsetStateA,
                 m_offsetStateB, m_offsetTop, m_blendStartEnd, m_blendTop, m_startState, m_endState, m_resetTime,
                 m_reach, m_lift)

    Vec3 m_startPos{0}, m_endPos{40, 0, 0};  // in the world; the level sets them

    Vec3 Foot() const { return (m_startPos + m_endPos) / 2.0f + Vec3(0, m_lift, 0); }  // its middle, on the ground

    void SetState(bool player, State state);
    void SetState(State state);
    State GetState(bool isPlayer) const { return isPlayer ? m_playerState : m_opponentState; }

    void OnWake() override;
    void OnFrame() override;
    void OnTrigger(const Trigger& trigger) override;

private:
    State m_playerState = State::A, m_opponentState = State::A;
    float m_playerTimer = -1, m_opponentTimer = -1;
};
