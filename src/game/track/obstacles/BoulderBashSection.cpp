/*
 * Puts boulders and remembered bodies back on each enabling, and fits the far side and the death
 * trigger to the stage's gap.
 */
#include "game/track/obstacles/BoulderBashSection.h"

#include "engine/physics/Collider.h"
#include "game/track/props/PropObject.h"

COMPONENT(BoulderBashSection)

void BoulderBashSection::OnEnable() {
    m_parts.Restore();
    for (PropObject* boulder : GetObject().FindAllInChildren<PropObject>()) {
        if (boulder->HasStarted()) boulder->ResetProp();
    }
}

void BoulderBashSection::SetRavineWidth(float width) {
    constexpr float k_lip = 10, k_deathHeight = -10;  // where the gap starts; how deep a truck falls
    if (m_end) m_end->SetLocalPosition({width, 0, 0});
    // A width of 20 puts the trigger from x 10 to 30, at y -10.
    if (m_ravineDeathTrigger) m_ravineDeathTrigger->SetPoints({{k_lip, k_deathHeight}, {width + k_lip, k_deathHeight}});
}
