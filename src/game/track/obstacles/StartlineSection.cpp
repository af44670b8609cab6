/*
 * Shows the start's tile for a surface; here -1 shows none.
 */
#include "game/track/obstacles/StartlineSection.h"

#include "game/track/obstacles/Obstacles.h"

COMPONENT(StartlineSection)

void StartlineSection::SetSurfaceType(int surface) {
    ShowTileOf(surface, {m_tarmacTile, m_sandTile, m_iceTile, m_snowTile, m_mudTile});
}
