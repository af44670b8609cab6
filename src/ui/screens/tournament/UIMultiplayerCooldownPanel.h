#pragma once

#include "ui/framework/ScreenTransitionListener.h"
#include "ui/framework/VorlaButton.h"
#include "ui/framework/VorlaText.h"

class Truck;
class UIImage;

// In the garage during a tournament, over a truck that rests after its race: how
// long, and what it costs to wake it.
class UIMultiplayerCooldownPanel : public ScreenTransitionListener {
public:
    static bool IsResting(const Truck& truck);  // outside of tournaments none is

    void OnFrame() override;
    void OnSpendStamina();
    void OnSpendPremium();

    Ref<VorlaText> m_availableFuelText, m_timerText, m_premiumCostText;
    Ref<VorlaButton> m_staminaButton, m_askFriendsButton;
    Ref<UIImage> m_fuelBar;
    Colour m_fuelFullColour{0, 1, 0, 1}, m_fuelEmptyColour{1, 0, 0, 1};
    FIELDS_AFTER(ScreenTransitionListener, m_availableFuelText, m_timerText, m_premiumCostText, m_staminaButton,
                 m_askFriendsButton, m_fuelBar, m_fuelFullColour, m_fuelEmptyColour)
    MARKS({"m_askFriendsButton", FieldMark::Optional})
    METHODS(OnSpendStamina, OnSpendPremium)

private:
    void Wake(bool withGems);
};
