#pragma once

#include "game/shell/Player.h"

// The player's level and the experience on the way to the next one. The game
// gives none yet, so it comes with the developers' panel, which can.
class PlayerLevel : public PlayerComponent {
public:
    int32_t m_defaultLevel = 5, m_defaultXP = 0;  // at the start; nobody sinks below that level
    int32_t m_defaultWinMatchXP = 200, m_defaultLoseMatchXP = 100, m_defaultDrawMatchXP = 150;
    int32_t m_defaultNextLevelXP = 1000;  // that a level takes
    FIELDS_AFTER(Component, m_defaultLevel, m_defaultXP, m_defaultWinMatchXP, m_defaultLoseMatchXP,
                 m_defaultDrawMatchXP, m_defaultNextLevelXP)

    int32_t Level() const { return m_level; }
    void SetLevel(int32_t level);
    int32_t XP() const { return m_XP; }
    void SetXP(int32_t xp);  // what is enough for a level becomes one
    int32_t DefaultWinMatchXP() const { return m_defaultWinMatchXP; }
    int32_t DefaultLoseMatchXP() const { return m_defaultLoseMatchXP; }
    int32_t DefaultDrawMatchXP() const { return m_defaultDrawMatchXP; }
    int32_t DefaultNextLevelXP() const { return m_defaultNextLevelXP; }

    void LoadFromPrefs() override;
    void ClearFromPrefs() override;
    void OnWake() override;
    void CheckFields() const override;
    void RenderDebug();

private:
    int32_t m_level = 0, m_XP = 0;
};
