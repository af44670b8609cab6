#pragma once

#include <functional>

#include "ui/framework/VorlaButton.h"
#include "ui/framework/VorlaScreenBase.h"
#include "ui/framework/VorlaText.h"

class Animator;
class StageInfo;
class Truck;
class UIImage;
class UIRawImage;
struct Sprite;

// Gives a truck that was won by driving, with the whole ceremony and without a gem.
void GiveEarnedTruck(Truck& truck);
void ReportTruckUnlock(const Truck& truck, bool purchased);

// What was won: a truck on the plinth, or the picture of a stage.
class UIUnlockPopup : public VorlaScreenBase {
public:
    void RefreshContent(const Value& payload) override;
    void OnWillTransitionIn() override;
    void OnWillTransitionOut() override;

    Ref<Animator> m_popupAnim;
    Ref<UIRawImage> m_image;
    Ref<VorlaText> m_bodyText;
    FIELDS_AFTER(VorlaScreenBase, m_popupAnim, m_image, m_bodyText)

private:
    Ref<StageInfo> m_unlockedStage;
    Ref<Truck> m_unlockedTruck;
};

// A truck that the same run has won follows it.
class UILevelUnlockPopup : public VorlaScreenBase {
public:
    void RefreshContent(const Value& payload) override;
    void OnWillTransitionIn() override;
    void OnWillTransitionOut() override;

    Ref<Animator> m_panelAnim;
    Ref<UIImage> m_image;
    Ref<VorlaText> m_levelNum1, m_levelNum2, m_levelNameText;
    Ref<Object> m_levelTypeObject;
    Ref<VorlaText> m_levelTypeText;
    std::vector<Ref<UIImage>> m_logos;
    Ref<UIImage> m_logoSubtitle;  // lies over the logo, which shows the country by day
    Ref<Object> m_nightLevelSubTitleObject, m_sunsetLevelSubTitleObject;
    std::shared_ptr<Sprite> m_arcticLogo, m_canyonLogo, m_tropicalLogo;
    FIELDS_AFTER(VorlaScreenBase, m_panelAnim, m_image, m_levelNum1, m_levelNum2, m_levelNameText, m_levelTypeObject,
                 m_levelTypeText, m_logos, m_logoSubtitle, m_nightLevelSubTitleObject, m_sunsetLevelSubTitleObject,
                 m_arcticLogo, m_canyonLogo, m_tropicalLogo)

private:
    Routine GoOn();

    Ref<StageInfo> m_unlockedStage;
};

// Recommends a truck to a player who is stuck.
class UIVehicleSignpostPopup : public VorlaScreenBase {
public:
    void RefreshContent(const Value& payload) override;
    void Confirm(Object* source) override;
    void OnWillTransitionIn() override;
    void OnWillTransitionOut() override;

    Ref<UIRawImage> m_image;
    Ref<VorlaText> m_nameText, m_unlockText, m_detailsText;
    FIELDS_AFTER(VorlaScreenBase, m_image, m_nameText, m_unlockText, m_detailsText)

private:
    Ref<Truck> m_truck;
};

struct UIPrestigePopupData : VorlaPopupData {
    std::function<void()> OnPrestigeComplete;
    FIELDS_AFTER(VorlaPopupData)
};

// The previewed truck as built, as GT or as SX.
class UIPrestigeVehicle : public UIComponent {
public:
    void Setup(Truck& truck);

    int m_level = 0;
    Ref<Animator> m_animator;
    Ref<VorlaText> m_name, m_upgradeCap, m_nitroNumber, m_bodyText, m_upgradeRatio, m_cost;
    Ref<UIRawImage> m_truckImage;
    Ref<Object> m_lock;
    Ref<UIImage> m_upgradeBar;
    Ref<VorlaButton> m_button;
    FIELDS_AFTER(UIComponent, m_level, m_animator, m_name, m_upgradeCap, m_nitroNumber, m_bodyText, m_upgradeRatio,
                 m_cost, m_truckImage, m_lock, m_upgradeBar, m_button)

private:
    void ShowProgress(const Truck& truck);
};

// Crowns a truck that has all upgrades: it starts again with more to come.
class UIPrestigePopup : public VorlaPopupBase<UIPrestigePopupData> {
public:
    using Data = UIPrestigePopupData;

    void RefreshContent(const Value& payload) override;
    void OnWillTransitionIn() override;
    void OnImport();
    void OnHelp();

    std::vector<Ref<UIPrestigeVehicle>> m_prestigeVehicles;
    Ref<VorlaText> m_currency;
    FIELDS_AFTER(VorlaPopupBase, m_prestigeVehicles, m_currency)
    METHODS(OnImport, OnHelp)

private:
    void SetUpVehicles();
    Routine OnPrestige(std::function<void(bool success)> onComplete);
    void OnPrestigeComplete(bool success);
    int m_coinsCollected = 0;  // by the truck, until it started again
};
