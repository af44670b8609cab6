/*
 * Declares the popup for a gift, which can be collected as it is or doubled first by an advert.
 */
#pragma once

#include "ui/framework/VorlaButton.h"
#include "ui/framework/VorlaScreenBase.h"
#include "ui/framework/VorlaText.h"

// The gift that is due. For an advert it is twice as big.
class UIGiftPopup : public VorlaScreenBase {
public:
    void OnWillTransitionIn() override;
    void OnWillTransitionOut() override;
    void OnHasTransitionedOut() override;

    void OnCollectClicked();
    void OnDoubleClicked();
    // Leaves without redeeming anything.
    void OnGiveUp() { Close(); }

    Ref<VorlaText> m_rewardText;
    Ref<VorlaButton> m_doubleButton;
    FIELDS_AFTER(VorlaScreenBase, m_rewardText, m_doubleButton)
    METHODS(OnCollectClicked, OnDoubleClicked)

private:
    void OnIncentivePerformed(const std::string& reward);
    void OnAwarded(bool isDone);
    void EndAdvert();

    // What is shown and logged; already twice as much once m_isDoubled is set.
    int m_rewardAmount = 0;  // gems
    bool m_isDoubled = false, m_isWatching = false, m_isTaken = false;
};
