// Nothing in the game uses this yet: a range to pick from, as a field of a template.
#pragma once

#include "engine/base/Types.h"

// From a lowest to a highest value, as a field. Nobody checks that they are in order.
struct MinMaxRange {
    float m_fMinimumValue = 0, m_fMaximumValue = 0;
    FIELDS(m_fMinimumValue, m_fMaximumValue)

    static MinMaxRange Create(float min, float max) { return {min, max}; }
    float MinValue() const { return m_fMinimumValue; }
    float MaxValue() const { return m_fMaximumValue; }
    void SetMinValue(float value) { m_fMinimumValue = value; }
    void SetMaxValue(float value) { m_fMaximumValue = value; }
};
