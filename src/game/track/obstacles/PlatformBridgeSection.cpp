#include "game/track/obstacles/PlatformBridgeSection.h"

#include "engine/physics/Collider.h"
#include "engine/scene/Object.h"

COMPONENT(PlatformBridgeSection)

void PlatformBridgeSection::SetLength(float length) {
    constexpr float k_wallDepth = 100;  // nothing gets under it
    m_length = length;
    if (m_start) m_start->SetLocalPosition({m_offset, 0, 0});
    if (m_end) m_end->SetLocalPosition({length - m_offset, 0, 0});
    if (m_middle) {
        m_middle->SetLocalPosition({m_offset, 0, 0});
        m_middle->SetLocalScale({length - 2 * m_offset, 1, 1});
    }
    // On the object itself, and below it for the ghost's lane.
    for (EdgeCollider* line : GetObject().FindAllInChildren<EdgeCollider>(Inactive::Include)) {
        line->SetPoints({{0, -k_wallDepth}, {0, 0}, {length, 0}, {length, -k_wallDepth}});
    }
}
