#pragma once

#include "engine/scene/Object.h"
#include "platform/consent/AgeGate.h"

// What the law wants asked comes first: how old the player is and, where his
// age allows it, what his data may be used for. Nothing of the game is there
// before, so that nobody is told anything too early.
class ConsentFlow : public Component {
public:
    Ref<BasicAgeGateStrategy> m_ageGateObject;
    Ref<Object> m_main;       // inactive, below this object: the game, which begins when all is answered
    Ref<Object> m_questions;  // what is seen until then
    // What the player's region wants. All regions that the game knows want both.
    bool m_mustHaveAgeGate = true, m_mustHaveCmp = true;
    bool m_alwaysDisplayAgeGate = false;  // at every start, and keeps no answer
    FIELDS_AFTER(Component, m_ageGateObject, m_main, m_questions, m_mustHaveAgeGate, m_mustHaveCmp,
                 m_alwaysDisplayAgeGate)
    MARKS({"m_ageGateObject", FieldMark::Required}, {"m_main", FieldMark::Required},
          {"m_questions", FieldMark::Required})

    void OnWake() override;
    void OnStart() override;
    void Reset();
    METHODS(Reset)

private:
    void GoOn();
};
