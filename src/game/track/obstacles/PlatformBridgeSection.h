#pragma once

#include "engine/scene/Component.h"

// A rigid deck over a ravine: two ends and a middle that stretches.
class PlatformBridgeSection : public Component {
public:
    Ref<Object> m_start, m_middle, m_end;
    float m_length = 10;
    float m_offset = 0.15f;  // of the ends, inwards
    FIELDS_AFTER(Component, m_start, m_middle, m_end, m_length, m_offset)

    void SetLength(float length);
};
