#pragma once

#include "engine/scene/Component.h"

// Nothing is achieved yet.
class AchievementManager : public Component {
public:
    void RefuelWhenEmpty() {}
};
