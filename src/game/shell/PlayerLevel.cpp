/*
 * Keeps the player's level and experience in the preferences and announces changes of either by
 * event. Both are read once the game is initialized. After that SetXP turns surplus experience
 * into levels through SetLevel, and the developers' panel works through the same setters, so what
 * it changes is stored and announced as well.
 */
#include "game/shell/PlayerLevel.h"

#include <algorithm>

#include "engine/base/TextForms.h"
#include "foundation/EventCodes.h"
#include "foundation/EventRouter.h"
#include "foundation/EventSubscriptions.h"
#include "platform/debug/DebugPanel.h"
#include "platform/prefs/VorlaPlayerPrefs.h"

COMPONENT(PlayerLevel)
DEBUG_SECTION(PlayerLevel, "PlayerLevel", 90, &PlayerLevel::RenderDebug)

namespace {
constexpr const char *k_levelKey = "PlayerLevel", *k_xpKey = "PlayerXP";
}

void PlayerLevel::OnWake() {
    SubscribeTo(*this, BootCodes::BOOT_GameInitialized, [this] { LoadFromPrefs(); });
}

void PlayerLevel::SetLevel(int32_t level) {
    // An unchanged level, or one below the default, is dropped without an event or a write.
    if (level == m_level || level < m_defaultLevel) return;
    m_level = level;
    VorlaPlayerPrefs::SetInt(k_levelKey, level);
    EventRouter::Global().RouteEvent(GameEventCode::PlayerLevel_LevelChanged, level);
}

void PlayerLevel::SetXP(int32_t xp) {
    if (xp == m_XP) return;
    m_XP = xp;
    // One call can bring several levels: at level 5 with 1000 XP a level, SetXP(2300) stores level
    // 7 and 300 XP. Each level sends its own event, all of them before the one for XP.
    while (m_XP >= m_defaultNextLevelXP) {
        m_XP -= m_defaultNextLevelXP;
        SetLevel(m_level + 1);
    }
    VorlaPlayerPrefs::SetInt(k_xpKey, m_XP);
    EventRouter::Global().RouteEvent(GameEventCode::PlayerLevel_XPChanged, m_XP);
}

void PlayerLevel::LoadFromPrefs() {
    // Sets the fields directly, so loading neither sends events nor writes the values back.
    m_level = VorlaPlayerPrefs::GetInt(k_levelKey, m_defaultLevel);
    m_XP = VorlaPlayerPrefs::GetInt(k_xpKey, m_defaultXP);
}

void PlayerLevel::ClearFromPrefs() {
    SetLevel(m_defaultLevel);
    SetXP(m_defaultXP);
}

void PlayerLevel::CheckFields() const {
    // With 0 or less the loop in SetXP would never end.
    if (m_defaultNextLevelXP <= 0) throw TypeError("m_defaultNextLevelXP", "must be above 0");
}

void PlayerLevel::RenderDebug() {
    constexpr float k_step = 100;
    auto& gui = GetWorld().Service<DebugGui>();
    if (gui.Button("Reset")) ClearFromPrefs();

    gui.BeginRow();
    if (gui.Button("-1", {.width = k_step}) && m_level > m_defaultLevel) {
        SetLevel(m_level - 1);
        SetXP(0);
    }
    gui.Label(FormatText("Level : {0}  (Next Level: {1}XP)", {m_level, m_defaultNextLevelXP}));
    if (gui.Button("+1", {.width = k_step})) {
        SetLevel(m_level + 1);
        SetXP(0);
    }
    gui.EndRow();

    const int32_t match = std::min(m_defaultWinMatchXP, m_defaultLoseMatchXP);
    gui.BeginRow();
    if (gui.Button(FormatText("-{0}", {match}), {.width = k_step}) && m_level > m_defaultLevel) SetXP(m_XP - match);
    gui.Label(FormatText("XP: {0}", {m_XP}));
    if (gui.Button(FormatText("+{0}", {match}), {.width = k_step})) SetXP(m_XP + match);
    gui.EndRow();
}
