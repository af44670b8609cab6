#include "game/track/obstacles/BoulderBashSection.h"

#include "engine/physics/Collider.h"

COMPONENT(BoulderBashSection)

void BoulderBashSection::SetRavineWidth(float width) {
    constexpr float k_lip = 10, k_deathHeight = -10;  // where the gap starts; how deep a truck falls
    if (m_end) m_end->SetLocalPosition({width, 0, 0});
    if (m_ravineDeathTrigger) m_ravineDeathTrigger->SetPoints({{k_lip, k_deathHeight}, {width + k_lip, k_deathHeight}});
}
