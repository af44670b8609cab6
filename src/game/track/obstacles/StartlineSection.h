#pragma once

#include "engine/scene/Component.h"

// The ground at the start, in the looks of each surface.
class StartlineSection : public Component {
public:
    Ref<Object> m_tarmacTile, m_sandTile, m_iceTile, m_snowTile, m_mudTile;
    FIELDS_AFTER(Component, m_tarmacTile, m_sandTile, m_iceTile, m_snowTile, m_mudTile)

    void SetSurfaceType(int surface);  // a LevelSection::SurfaceType; others show no tile
};
