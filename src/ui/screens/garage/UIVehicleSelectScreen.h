#pragma once

#include "game/progression/looks/CustomisationItem.h"
#include "ui/framework/VorlaButton.h"
#include "ui/framework/VorlaScreenBase.h"
#include "ui/framework/VorlaScrollRect.h"
#include "ui/framework/VorlaText.h"
#include "ui/framework/VorlaToggle.h"
#include "ui/screens/garage/GarageItems.h"
#include "ui/screens/garage/UIUpgrade.h"
#include "ui/screens/widgets/UITimerRewardButton.h"

class RenderTextureArea;
class Truck;
class UIImage;
class UIMultiplayerCooldownPanel;
class UIRawImage;

// The garage. Three trucks of the player matter here: the loaded one stands on
// the track, the selected one was chosen last among those that he owns and will
// race, and the previewed one is on the plinth, locked or not. All panels show
// the previewed one.
//
// GarageTabs.cpp has what happens on the tabs: upgrades, looks, crown.
class UIVehicleSelectScreen : public VorlaScreenBase {
public:
    using Category = CustomisationItem::Category;

    void RefreshContent(const Value& payload) override;
    void OnWillTransitionIn() override;
    void OnWillTransitionOut() override;
    void OnHasTransitionedOut() override;
    void OnOverlaysRefreshed() override;
    void OnBackButton() override;
    void OnFrame() override;
    void OnPause(bool isPaused) override;
    void OnQuit() override;
    void Next(Object* source) override;
    void Prev(Object* source) override;
    void Select(int index, Object* source) override;
    Value CreateScreenPayload(ScreenNames target, Object* source) override;

    void OnRaceButton();
    void OnVehicleDrag(float units);
    void OnW2EButtonClicked();
    void ReturnToMainMenu();
    void OnCustomisationHelp();
    void SetVehicleButtonHighlight();
    void ChangedLanguage(std::string code);

    // --- Tabs
    void OnUpgradesTab(bool isOn);
    void OnPaintsTab(bool isOn);
    void OnHubsTab(bool isOn);
    void OnMascotsTab(bool isOn);
    void SwitchTab(Category category);  // None: upgrades
    void OnSelectedItem(const CustomisationItem& item);
    void BuySelectedCustomisationItem();
    void OnImport();

    float m_dragGain = 3;                // how far a finger turns the truck
    int m_upgradeReminderFrequency = 3;  // races without an upgrade, after which the race button reminds of them
    Ref<VorlaScrollRect> m_vehicleScrollRect;
    Ref<Object> m_detailsPanelCanvasGroup;
    Ref<VorlaText> m_nameText, m_costText, m_unlockText, m_descriptionText;
    Ref<Object> m_lockedPanel, m_buyButtonText, m_continueButtonIcon;
    Ref<VorlaButton> m_raceButton;
    Ref<UIMultiplayerCooldownPanel> m_cooldownPanel;
    Ref<UIRawImage> m_backgroundImage, m_truckPicture;
    std::vector<Ref<Object>> m_terrainIcons;  // tarmac, sand, ice, snow, mud, water
    Ref<UITimerRewardButton> m_adButton;
    Ref<VorlaTab> m_defaultTab, m_paintsTab, m_hubsTab, m_mascotsTab;
    Ref<Object> m_upgradesPanel;
    std::vector<Ref<UIUpgrade>> m_upgradeUIs;
    Ref<UIUpgrade> m_boostUpgradeBar;
    Ref<UICustomisationPanel> m_paintjobsPanel, m_hubsPanel, m_mascotsPanel;
    Ref<Object> m_lockedPanelObject;  // the price of what is only tried on
    Ref<Object> m_lockedPanelHelp;    // where nuts come from
    Ref<VorlaButton> m_lockedPanelButton;
    Ref<VorlaText> m_lockedPanelButtonPrice, m_lockedPanelItemName;
    Ref<UIImage> m_lockedPanelItemIcon;
    Ref<VorlaText> m_multiplierHub, m_multiplierMascot, m_multiplierPaintJob, m_multiplierSet, m_multiplierTotal;
    Ref<Object> m_importBar, m_importNotification;
    Ref<VorlaText> m_importText;
    Ref<RectTransform> m_importBarBackground, m_importBarFill;
    FIELDS_AFTER(VorlaScreenBase, m_dragGain, m_upgradeReminderFrequency, m_vehicleScrollRect,
                 m_detailsPanelCanvasGroup, m_nameText, m_costText, m_unlockText, m_descriptionText, m_lockedPanel,
                 m_buyButtonText, m_continueButtonIcon, m_raceButton, m_cooldownPanel, m_backgroundImage,
                 m_truckPicture, m_terrainIcons, m_adButton, m_defaultTab, m_paintsTab, m_hubsTab, m_mascotsTab,
                 m_upgradesPanel, m_upgradeUIs, m_boostUpgradeBar, m_paintjobsPanel, m_hubsPanel, m_mascotsPanel,
                 m_lockedPanelObject, m_lockedPanelHelp, m_lockedPanelButton, m_lockedPanelButtonPrice,
                 m_lockedPanelItemName, m_lockedPanelItemIcon, m_multiplierHub, m_multiplierMascot,
                 m_multiplierPaintJob, m_multiplierSet, m_multiplierTotal, m_importBar, m_importNotification,
                 m_importText, m_importBarBackground, m_importBarFill)
    MARKS({"m_multiplierHub", FieldMark::Optional}, {"m_multiplierMascot", FieldMark::Optional},
          {"m_multiplierPaintJob", FieldMark::Optional}, {"m_multiplierSet", FieldMark::Optional},
          {"m_multiplierTotal", FieldMark::Optional})
    METHODS(OnRaceButton, OnW2EButtonClicked, ReturnToMainMenu, OnCustomisationHelp, ChangedLanguage, OnUpgradesTab,
            OnPaintsTab, OnHubsTab, OnMascotsTab, BuySelectedCustomisationItem, OnImport)

private:
    static int GetIndex(const Truck* truck);  // in the carousel
    void SetVehicle(const Truck& truck);      // on the plinth
    void ShowCorrectPanel();
    void FitTruckPicture();
    void SpreadUpgrades();
    void SelectEntry(int index);
    void TryUnlockSelected();
    void UnlockPreviewed();
    void StartLesson();
    void ReturnToLoadedTruck();
    void SendChangesThen(void (UIVehicleSelectScreen::*next)());
    void KeepChosenLooks() const;
    void ForgetPreviewed() const;
    void StartRace();
    void OnTopBarTab();
    void OnLevelLoaded();
    bool IsUpgradeReminderDue() const;
    void UpdateAdButton();
    Routine UpdateAdButtonEverySecond();

    Category ActiveCategory() const;
    UICustomisationPanel* PanelOf(Category category) const;
    VorlaTab* TabOf(Category category) const;
    void OnCustomisationTab(bool isOn, Category category);
    void SwitchCustomisationCategory(Category category);
    void PutBackWhatIsNotOwned();
    void UpdateLockedPanel(const CustomisationItem* item);
    void UpdateMultipliers();
    void UpdateSignPosts();
    void BuyItem();
    void SetW2EUpgradeUI();
    void OfferUpgradeOn(int panel);  // -1: on none
    void UpdateImportUI();
    void OnPrestiged();
    void OnUpgradeComplete();

    Ref<Truck> m_pendingTruckUnlock;  // earned: it is given when the screen opens
    Ref<Truck> m_truckWithW2EActive;
    int m_upgradeIndexWithW2EActive = -1;
    Category m_lastCategory = Category::None;
    RoutineId m_adButtonTimer = 0;
};

// Lies over the truck's picture: a finger turns it, also with some swing left when it lets go.
class UITurntable : public UIComponent, public DragHandler {
public:
    void OnDrag(PointerEvent& event) override;
    void OnFrame() override;
    FIELDS_AFTER(UIComponent)

private:
    void Turn(float units);
    float m_swing = 0;     // units a second
    int m_idleFrames = 0;  // since the last drag; a resting finger sends none
};
