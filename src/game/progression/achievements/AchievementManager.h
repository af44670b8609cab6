#pragma once

#include <string>

#include "engine/scene/Component.h"

// Counts what a player has done and tells the social service what that is worth.
class AchievementManager : public Component {
public:
    static constexpr const char* k_levelsCompleteKey = "LevelsComplete";
    static constexpr const char* k_vorlaGhostsBeatenKey = "VorlaGhostsBeaten";

    void LevelComplete();
    void VorlaGhostBeaten();  // one that came with the game
    void RefuelWhenEmpty();

private:
    static void Report(const std::string& achievement);
};
