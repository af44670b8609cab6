/*
 * Decides which sections the slots stand on, and on each Stream moves just those slots that the
 * player's progress has left behind, unless he jumped too far or placing is forced.
 */
#include "game/track/build/TrackPool.h"

#include <algorithm>
#include <cstdlib>

#include "game/track/Level.h"

bool TrackPool::IsStreamed() const { return m_sections.size() > 3 && !m_level.m_preBuildTrackOn; }

int TrackPool::SlotCount() const {
    const auto count = static_cast<int>(m_sections.size());
    return IsStreamed() ? std::min(StreamedSlots(), count) : count;
}

void TrackPool::PlaceFrom(int first) {
    for (int slot = 0; slot < SlotCount(); ++slot) Place(slot, m_sections[static_cast<size_t>(first + slot)]);
    m_first = first;
    Placed();
}

void TrackPool::Stream(bool isForced) {
    if (m_sections.empty() || (!IsStreamed() && !isForced)) return;
    const int slots = SlotCount(), last = static_cast<int>(m_sections.size()) - slots;
    const int first = std::clamp(FirstFor(m_level.GetCurrentSection(m_level.m_playerPosition, m_sections)), 0, last);
    if (m_first < 0 || std::abs(first - m_first) >= slots || isForced) return PlaceFrom(first);
    if (first == m_first) return;
    // Going from 4 to 5 with three slots, slot 0 leaves section 4 for 7 and is then rotated to the
    // end, so slot i again stands for m_first + i.
    for (; m_first < first; ++m_first) {
        Place(0, m_sections[static_cast<size_t>(m_first + slots)]);
        Rotate(1);
    }
    for (; m_first > first; --m_first) {
        Place(slots - 1, m_sections[static_cast<size_t>(m_first - 1)]);
        Rotate(-1);
    }
    Placed();
}
