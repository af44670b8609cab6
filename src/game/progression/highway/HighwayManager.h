#pragma once

#include "engine/base/DateTime.h"
#include "engine/scene/Component.h"

// The card game on the road. Its gate is still closed.
class HighwayManager : public Component {
public:
    bool m_isUnderAge = false, m_hasParentalPermission = true, m_isPlayingHtw = false;
    bool IsUnlocked() const { return false; }
    bool EnableABTest = false;  // children may play without being allowed to
    TimeSpan TimeToNextH2W() const { return {}; }
    bool ShowUnlocked() const { return false; }  // whether to tell that the gate has opened
    bool IsUnderAge() const { return m_isUnderAge; }
    void SetIsUnderAge(bool isUnderAge) {
        m_isUnderAge = isUnderAge;
        m_hasParentalPermission = !isUnderAge;
    }
    void ApplyLatestABTestData() {}
    void RenderDebug() {}
};
