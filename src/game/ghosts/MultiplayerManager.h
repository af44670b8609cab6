#pragma once

#include <string>

#include "engine/scene/Component.h"

struct MultiplayerSaveData;

// The tournaments. They are switched off, so every race is a race alone.
class MultiplayerManager : public Component {
public:
    using SaveData = MultiplayerSaveData;
    MEMBER_ENUM(League, Wood, Stone, Bronze, Silver, Gold, Platinum, Ruby, Diamond)

    void Init();  // once the save is there

    bool IsInMultiplayer() const { return false; }
    bool IsInChallenge() const { return false; }
    bool ShowTutorial() const { return false; }
    bool ShowPVPUnlocked() const { return false; }
    bool CanRefreshStatus() const { return false; }
    bool HasCooldown(const std::string& /*truckName*/) const { return false; }
    bool HasAnyVehiclesInCooldown() const { return false; }

    League m_league = League::Wood;
    std::string m_opponentId;
    int CurrentScore() const { return 0; }
    int LeaderboardPosition() const { return 0; }
};
