/*
 * Declares a row of the league table and the component that drives the list. The component sets
 * only the count and the position, and a row finds its own entry by index.
 */
#pragma once

#include "ui/framework/VorlaScrollRect.h"
#include "ui/framework/VorlaScrollerItem.h"
#include "ui/framework/VorlaText.h"

class UIImage;
class UIRawImage;

// A row of the league table.
class UIMultiplayerLeaderboardScrollerItem : public VorlaScrollerItem {
public:
    UIMultiplayerLeaderboardScrollerItem() { m_itemTextFormat = "{0}"; }  // the place alone
    void OnIndexChanged(int index) override;

    Ref<VorlaText> m_nameText, m_scoreText;
    // A currency has a text, an icon and an object here, and the object is switched off when the
    // entry's amount is 0.
    Ref<VorlaText> m_premiumCurrencyText, m_workshopCurrencyText, m_prestigeCurrencyText;
    Ref<UIRawImage> m_profileImage;
    Ref<UIImage> m_medalImage, m_playerHighlight, m_promotionIcon, m_demotionIcon, m_rewardsObject;
    Ref<UIImage> m_premiumRewardIcon, m_workshopRewardIcon, m_prestigeRewardIcon;
    Ref<Object> m_medalObject, m_premiumCurrencyObject, m_workshopCurrencyObject, m_prestigeCurrencyObject;
    FIELDS_AFTER(VorlaScrollerItem, m_nameText, m_scoreText, m_premiumCurrencyText, m_workshopCurrencyText,
                 m_prestigeCurrencyText, m_profileImage, m_medalImage, m_playerHighlight, m_promotionIcon,
                 m_demotionIcon, m_rewardsObject, m_premiumRewardIcon, m_workshopRewardIcon, m_prestigeRewardIcon,
                 m_medalObject, m_premiumCurrencyObject, m_workshopCurrencyObject, m_prestigeCurrencyObject)
};

// The league table, beside the list that shows it.
class UIMultiplayerLeaderboard : public UIComponent {
public:
    // Has to be called whenever the manager's entries have changed, as nothing here watches them.
    void RefreshEntries();
    void RemoveEntries();
    FIELDS_AFTER(UIComponent)
};
