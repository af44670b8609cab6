#include "game/track/build/TrackPool.h"

#include <algorithm>

#include "game/track/Level.h"

bool TrackPool::IsStreamed() const { return m_sections.size() > 3 && !m_level.m_preBuildTrackOn; }

int TrackPool::SlotCount() const { return IsStreamed() ? 3 : static_cast<int>(m_sections.size()); }

void TrackPool::PlaceAll() {
    for (int slot = 0; slot < SlotCount(); ++slot) Place(slot, m_sections[static_cast<size_t>(slot)]);
    Placed();
}

void TrackPool::Stream(bool isForced) {
    if (!IsStreamed() && (!isForced || m_sections.empty())) return;
    if (!IsStreamed()) return PlaceAll();

    const int count = static_cast<int>(m_sections.size());
    const int middle = std::clamp(m_level.GetCurrentSection(m_level.m_playerPosition, m_sections), 1, count - 2);
    const int moved = middle - m_middle;
    if (moved == 0 && !isForced) return;

    const auto place = [&](int slot, int at) { Place(slot, m_sections[static_cast<size_t>(at)]); };
    if (m_middle < 0 || moved < -1 || moved > 1 || isForced) {
        for (int slot = 0; slot < 3; ++slot) place(slot, middle - 1 + slot);
    } else if (moved == 1) {
        place(0, middle + 1);
        Rotate(1);
    } else {
        place(2, middle - 1);
        Rotate(-1);
    }
    m_middle = middle;
    Placed();
}
