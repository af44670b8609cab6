#pragma once

#include "ui/framework/VorlaButton.h"
#include "ui/screens/highway/UIHighwayButton.h"
#include "ui/screens/menu/CurrencyOverlays.h"

// The bar above the menus: the ways to the stages, the trucks and the card road,
// the shop, and what the player has. A tab says where it leads, and the current
// screen decides whether and how to go there.
class UITopBar : public UICurrencyOverlay {
public:
    void RefreshContent(const Value& payload) override;
    void OnWillTransitionIn() override;
    void OnWillTransitionOut() override;

    void OnVehicleTabClicked();
    void OnLevelTabClicked();
    void OnStoreClicked();

    Ref<UIHighwayButton> m_highwayButton;
    Ref<VorlaButton> m_shopButton, m_levelsButton, m_vehiclesButton;
    Ref<Object> m_shopNotificationIcon;
    Ref<VorlaText> m_levelNumber;
    Ref<UIImage> m_levelIcon, m_vehicleIcon;
    Ref<UIImage> m_pvpComingSoon;  // as long as tournaments are closed
    FIELDS_AFTER(UICurrencyOverlay, m_highwayButton, m_shopButton, m_levelsButton, m_vehiclesButton,
                 m_shopNotificationIcon, m_levelNumber, m_levelIcon, m_vehicleIcon, m_pvpComingSoon)
    MARKS({"m_highwayButton", FieldMark::Optional}, {"m_shopButton", FieldMark::Optional},
          {"m_levelsButton", FieldMark::Optional}, {"m_vehiclesButton", FieldMark::Optional},
          {"m_shopNotificationIcon", FieldMark::Optional}, {"m_levelNumber", FieldMark::Optional},
          {"m_levelIcon", FieldMark::Optional}, {"m_vehicleIcon", FieldMark::Optional},
          {"m_pvpComingSoon", FieldMark::Optional})
    METHODS(OnVehicleTabClicked, OnLevelTabClicked, OnStoreClicked)

private:
    void OnConnectionStateChanged(bool isConnected);
    void UpdateShopNotification();
    void CheckForForceHTW();
    void UpdateVehicleAndLevelButtons();
    Routine KeepNotificationFresh();
};
