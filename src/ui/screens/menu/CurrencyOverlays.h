#pragma once

#include <string>
#include <vector>

#include "engine/ui/UISelectable.h"
#include "ui/framework/VorlaScreenBase.h"
#include "ui/framework/VorlaText.h"

class Animator;
class Truck;
class UIImage;

// A bar whose button for a screen is off while that screen is the current one.
class UIStandardOverlay : public VorlaScreenBase {
public:
    struct ScreenSelectableMapping {
        ScreenNamesClass m_screenName;
        Ref<UISelectable> m_target;
        FIELDS(m_screenName, m_target)
    };

    void RefreshContent(const Value& payload) override;

    std::vector<ScreenSelectableMapping> m_mappings;
    FIELDS_AFTER(VorlaScreenBase, m_mappings)
};

// Shows what the player has: gems, nuts, and the coins of the truck in preview.
class UICurrencyOverlay : public UIStandardOverlay {
public:
    MEMBER_ENUM(Events, ChangeTruckCurrency)

    void RefreshContent(const Value& payload) override;
    void OnWillTransitionIn() override;

    Ref<Object> m_workshopObject;
    Ref<Animator> m_workshopAnim, m_truckAnim, m_premiumAnim;
    Ref<VorlaText> m_workshopText, m_coinText, m_premiumText;
    Ref<UIImage> m_truckCurrencyIcon;
    FIELDS_AFTER(UIStandardOverlay, m_workshopObject, m_workshopAnim, m_truckAnim, m_premiumAnim, m_workshopText,
                 m_coinText, m_premiumText, m_truckCurrencyIcon)
    MARKS({"m_workshopObject", FieldMark::Optional}, {"m_workshopAnim", FieldMark::Optional},
          {"m_premiumAnim", FieldMark::Optional}, {"m_workshopText", FieldMark::Optional},
          {"m_premiumText", FieldMark::Optional}, {"m_truckAnim", FieldMark::Optional},
          {"m_coinText", FieldMark::Optional}, {"m_truckCurrencyIcon", FieldMark::Optional})

protected:
    virtual const Truck* TruckOfCoins() const;  // the one looked at

private:
    void OnCurrencyBalanceChanged(const std::string& name, int change);
    void ShowBalances();

    std::string m_truckCurrencyName;
};

// The bar of the race, with the button to pause.
class UIRaceTopBar : public UICurrencyOverlay {
public:
    void OnWillTransitionIn() override;

    Ref<Object> m_pauseButton;  // gone once the race is over
    FIELDS_AFTER(UICurrencyOverlay, m_pauseButton)

protected:
    const Truck* TruckOfCoins() const override;  // the one that collects them
};
