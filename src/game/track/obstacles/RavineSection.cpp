/*
 * Shows the rim's tile for a surface, whose number is its index in the list.
 */
#include "game/track/obstacles/RavineSection.h"

#include "game/track/obstacles/Obstacles.h"

COMPONENT(RavineSection)

void RavineSection::SetSurfaceType(int surface) {
    ShowTileOf(surface == -1 ? 0 : surface, {m_tarmac, m_sand, m_ice, m_snow, m_mud});
}
