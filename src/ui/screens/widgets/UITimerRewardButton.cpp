/*
 * Turns what the caller reports into one of three states and shows a clock, an amount or no label.
 * The clock is written on each call while it counts down; the rest is touched when the state or
 * the amount changes.
 */
#include "ui/screens/widgets/UITimerRewardButton.h"

#include <cstdio>

#include "ui/framework/UIUtils.h"

COMPONENT(UITimerRewardButton)

namespace {

std::string AsClock(TimeSpan time) {  // "01:03:07"; whole days are left out
    char text[16];
    std::snprintf(text, sizeof text, "%02d:%02d:%02d", time.Hours(), time.Minutes(), time.Seconds());
    return text;
}

}  // namespace

void UITimerRewardButton::ShowLabel(bool isShown, bool hasReward) {
    SetShown(m_noConnectionObject, false);
    SetShown(m_labelObject, isShown);
    SetShown(m_rewardPlus, hasReward);
    SetShown(m_rewardIcon, hasReward);
}

void UITimerRewardButton::UpdateStatus(int rewardAmount, TimeSpan timeRemaining, bool isLocked, bool isInCooldown) {
    // A cooldown with no time left already counts as available.
    const bool isCountingDown = !isLocked && isInCooldown && timeRemaining > TimeSpan();
    const State state = isLocked ? State::Locked : isCountingDown ? State::Cooldown : State::Available;
    if (isCountingDown && m_labelText) m_labelText->SetText(AsClock(timeRemaining));
    // The clock is set above, since state and amount stay the same from second to second. The
    // initial None lets the first call through.
    if (state == m_state && rewardAmount == m_rewardAmount) return;
    m_state = state;
    m_rewardAmount = rewardAmount;
    // An amount of 0 hides the label, but the button can still be pressed.
    const bool hasReward = state == State::Available && rewardAmount != 0;
    if (hasReward && m_labelText) m_labelText->SetText(std::to_string(rewardAmount));
    ShowLabel(isCountingDown || hasReward, hasReward);
    SetInteractable(state == State::Available);
}
