/*
 * Works out what an upgrade costs and finds upgrades by part and level, with null for what isn't
 * there.
 */
#include "game/vehicle/UpgradeData.h"

#include <cmath>

#include "engine/base/Numbers.h"
#include "game/shell/Game.h"

// The multiplier adds a share of the cost, in steps of 50 coins.
int UpgradeItem::Cost() const {
    const float steps = Game::UpgradeCostMultiplyer() * static_cast<float>(m_cost) / 50;
    // A multiplier of 0.3 on a cost of 500 makes 3 steps, so 650.
    return std::isfinite(steps) ? m_cost + 50 * RoundToInt(steps) : m_cost;
}

const UpgradeItem* UpgradeList::GetUpgradeItemAtSpecifiedLevel(int level) const {
    return level >= 0 && static_cast<size_t>(level) < m_items.size() ? &m_items[static_cast<size_t>(level)] : nullptr;
}

const UpgradeList* UpgradeData::GetList(UpgradePart part) const {
    for (const UpgradeList& list : m_upgradeLists) {
        if (list.m_upgradePart == part) return &list;
    }
    return nullptr;
}
