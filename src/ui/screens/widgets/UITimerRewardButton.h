#pragma once

#include "engine/base/DateTime.h"
#include "ui/framework/VorlaButton.h"
#include "ui/framework/VorlaText.h"

// A key that gives something every now and then: says how much, or how long it
// still takes. Its screen tells it every second how things stand.
class UITimerRewardButton : public VorlaButton {
public:
    MEMBER_ENUM(State, Locked, WaitingForServer, Cooldown, Available, None)

    void UpdateStatus(int rewardAmount, TimeSpan timeRemaining, bool isLocked, bool isInCooldown);

    Ref<Object> m_labelObject, m_rewardPlus, m_rewardIcon, m_noConnectionObject;  // each may be absent
    Ref<VorlaText> m_labelText;
    FIELDS_AFTER(VorlaButton, m_labelObject, m_rewardPlus, m_rewardIcon, m_noConnectionObject, m_labelText)
    MARKS({"m_noConnectionObject", FieldMark::Optional})

private:
    void ShowLabel(bool isShown, bool hasReward);
    State m_state = State::None;
    int m_rewardAmount = 0;  // as it was told last
};
