#pragma once

#include "engine/scene/Component.h"

// Lets the player race from the keyboard where the race screen is missing:
// right and left arrow or D and A drive, R or Space starts anew. Steps aside
// for any screen that is open.
class KeyboardRace : public Component {
public:
    static constexpr int k_frameOrder = -100;  // pedals are down before the truck looks

    void OnFrame() override;

private:
    double m_deadSince = 0;  // real time; 0 while the truck is alive
};
