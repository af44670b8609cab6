#pragma once

#include "engine/scene/Component.h"

// One rim of a ravine; the far one is the same, mirrored.
class RavineSection : public Component {
public:
    float m_bridgeOffset = 0.15f;  // metres between a rim and the end of a bridge
    Ref<Object> m_tarmac, m_sand, m_ice, m_snow, m_mud;
    Ref<Object> m_gasSign;  // shown only where one must jump
    FIELDS_AFTER(Component, m_bridgeOffset, m_tarmac, m_sand, m_ice, m_snow, m_mud, m_gasSign)

    void SetSurfaceType(int surface);  // -1, beside no section, counts as tarmac; -2 shows no tile
};
