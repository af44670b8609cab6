/*
 * Switches each lane between two sets of objects whenever one of its trucks touches the trigger.
 * The layer name of what touched it picks the lane, and a timer for each lane, run down in
 * OnFrame, blocks further changes for a while.
 */
#include "game/track/obstacles/LoopSection.h"

#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "engine/scene/Layers.h"
#include "game/track/obstacles/Obstacles.h"

COMPONENT(LoopSection)

void LoopSection::OnWake() { SetState(m_startState); }

void LoopSection::SetState(State state) {
    SetState(true, state);
    SetState(false, state);
}

void LoopSection::SetState(bool player, State state) {
    Object* a = player ? m_playerStateA.Get() : m_opponentStateA.Get();
    Object* b = player ? m_playerStateB.Get() : m_opponentStateB.Get();
    // Either object may be missing; the state is recorded all the same.
    if (a) a->SetActive(state == State::A);
    if (b) b->SetActive(state == State::B);
    (player ? m_playerState : m_opponentState) = state;
}

void LoopSection::OnTrigger(const Trigger& trigger) {
    if (!IsTruck(trigger.other)) return;
    const std::string& layer = LayerName(trigger.other.GetObject().Layer());
    const bool isPlayer = layer.find("Player") != layer.npos;
    if (!isPlayer && layer.find("Opponent") == layer.npos) return;
    float& timer = isPlayer ? m_playerTimer : m_opponentTimer;
    // A truck can touch the trigger more than once in one pass, and a second change would bring
    // back the old path. With 1.5 seconds, contacts within that time are ignored.
    if (timer > 0) return;
    SetState(isPlayer, GetState(isPlayer) == State::A ? State::B : State::A);
    timer = m_resetTime;
}

void LoopSection::OnFrame() {
    const float seconds = static_cast<float>(GetWorld().Time().delta);
    for (float* timer : {&m_playerTimer, &m_opponentTimer}) {
        if (*timer > 0) *timer -= seconds;
    }
}
