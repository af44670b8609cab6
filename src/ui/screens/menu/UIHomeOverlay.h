#pragma once

#include "platform/notifications/VorlaNotifications.h"
#include "ui/screens/menu/CurrencyOverlays.h"
#include "ui/screens/widgets/UITimerRewardButton.h"

// The bar along the bottom of the main menu: a reward for an advert, the gift of
// the hour, the tasks of the day and the inbox. Once a second it looks what is due.
class UIHomeOverlay : public UIStandardOverlay {
public:
    void OnWake() override;
    void RefreshContent(const Value& payload) override;
    void OnWillTransitionIn() override;
    void OnWillTransitionOut() override;

    void OnInboxButtonClicked();
    void OnW2EButtonClicked();  // watch to earn
    void OnGiftButtonClicked();
    void OnQuestClicked();
    void OnAppleClicked();
    void OnFacebookClicked();

    Ref<UITimerRewardButton> m_adButton, m_giftButton, m_fbButton, m_appleButton;
    Ref<Animator> m_giftAnimator;
    Ref<VorlaButton> m_campaignbutton, m_questButton;
    Ref<Object> m_messageNotification, m_questNotification;
    FIELDS_AFTER(UIStandardOverlay, m_adButton, m_giftButton, m_fbButton, m_appleButton, m_giftAnimator,
                 m_campaignbutton, m_questButton, m_messageNotification, m_questNotification)
    MARKS({"m_fbButton", FieldMark::Optional}, {"m_appleButton", FieldMark::Optional})
    METHODS(OnInboxButtonClicked, OnW2EButtonClicked, OnGiftButtonClicked, OnQuestClicked, OnAppleClicked,
            OnFacebookClicked)

private:
    void ShowButtons();
    void ShowQuests();
    void ShowCampaigns();
    Routine LookEverySecond();
    void ShowRewards();
    void Rock(bool isReady);
    void PresentOffer();
    void OpenWhatReminds(const VorlaNotifications::Parameters& data);

    RoutineId m_timer = 0;
    bool m_isClaimingGift = false, m_isRocking = false;
    std::vector<RouterSubscription> m_inbox;  // heard while the bar is closed, too
};
