#pragma once

#include "game/vehicle/UpgradeData.h"
#include "ui/framework/LocalisationKeys.h"
#include "ui/framework/ScreenTransitionListener.h"
#include "ui/framework/VorlaButton.h"
#include "ui/framework/VorlaText.h"
#include "ui/framework/VorlaToggle.h"

class UIImage;
struct Sprite;

// One part of the previewed truck in the garage: how good it is, and the key that makes it better.
class UIUpgrade : public ScreenTransitionListener {
public:
    static constexpr const char* k_upgradeComplete = "UpgradeComplete";  // on the bus after each

    void RefreshContent(const Value& payload) override;
    void OnWillTransitionIn() override;
    void UpdateUI();
    void RefreshPips();

    bool WatchToEarnActive() const;  // whether a film pays for the next level
    void SetWatchToEarnActive(bool isActive);
    bool DontShowUpgradePrompt() const;
    void SetDontShowUpgradePrompt(bool dontShow);
    bool IsEligibleForWatchToEarn() const;

    void OnUpgradeClicked();
    void CheckCanAfford();
    void Upgrade();
    void OnUpgradeFromW2EConfirmed();

    int m_maxUpgradeForW2E = 4;  // highest level at which a film is offered
    UpgradePart m_upgradePart = UpgradePart::Speed;
    Ref<VorlaText> m_upgradeName, m_levelText;
    Ref<VorlaButton> m_button;
    Ref<Object> m_pipContainer;
    Ref<VorlaText> m_upgradeCost;
    Ref<UIImage> m_truckCurrencyIcon;
    Ref<Object> m_watchToEarnLabel;
    std::shared_ptr<Sprite> m_pipAvailableSprite, m_pipUnavailableSprite;
    Colour m_pipFilledColour{0, 0.89f, 0.95f, 1}, m_pipUnfilledColour{0, 0.45f, 0.48f, 1},
        m_pipUnavailableColor{0.828125f, 0.828125f, 0.828125f, 1};
    FIELDS_AFTER(ScreenTransitionListener, m_maxUpgradeForW2E, m_upgradePart, m_upgradeName, m_levelText, m_button,
                 m_pipContainer, m_upgradeCost, m_truckCurrencyIcon, m_watchToEarnLabel, m_pipAvailableSprite,
                 m_pipUnavailableSprite, m_pipFilledColour, m_pipUnfilledColour, m_pipUnavailableColor)
    METHODS(OnUpgradeClicked)

private:
    void FinishOnboarding();
    std::vector<Ref<UIImage>> m_pips;
};

struct UIUpgradePopupData : VorlaPopupData {
    UIUpgradePopupData() = default;
    explicit UIUpgradePopupData(UIUpgrade& panel)
        : VorlaPopupData(LocalisationKeys::None, LocalisationKeys::None), m_uiUpgrade(&panel) {}
    Ref<UIUpgrade> m_uiUpgrade;
    FIELDS_AFTER(VorlaPopupData, m_uiUpgrade)
};

// Tells what an upgrade does before it is bought. In the first lesson it can't be left without buying.
class UIUpgradePopup : public VorlaPopupBase<UIUpgradePopupData> {
public:
    using Data = UIUpgradePopupData;

    void RefreshContent(const Value& payload) override;
    void OnDataReceived(Data& data) override;
    void Confirm(Object* source) override;
    void Cancel(Object* source) override;
    void Close() override;
    void OnWillTransitionIn() override;
    void OnWatchAdvertClicked();
    void OnToggleDontShowAgain(bool value);

    Ref<VorlaText> m_title, m_body, m_cost;
    Ref<UIImage> m_truckCoinIcon;
    Ref<VorlaButton> m_watchAdToUpgradeButton;
    Ref<VorlaToggle> m_dontShowToggle;
    Ref<Object> m_ftueHand, m_closeButton;
    FIELDS_AFTER(VorlaPopupBase, m_title, m_body, m_cost, m_truckCoinIcon, m_watchAdToUpgradeButton, m_dontShowToggle,
                 m_ftueHand, m_closeButton)
    METHODS(OnWatchAdvertClicked, OnToggleDontShowAgain)

private:
    void ShowCost();
    bool MayLeave() const;
    bool m_clickedFTUEConfirm = false;  // once is enough for the whole run
    Ref<UIUpgrade> m_uiUpgrade;
    int m_onAdWatched = 0;
};
