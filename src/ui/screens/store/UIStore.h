#pragma once

#include <functional>
#include <vector>

#include "ui/framework/VorlaButton.h"
#include "ui/framework/VorlaScreenBase.h"
#include "ui/framework/VorlaScrollRect.h"
#include "ui/framework/VorlaText.h"
#include "ui/framework/VorlaToggle.h"

class Animator;
class UIImage;

struct UIStoreData : VorlaPopupData {
    UIStoreData() = default;
    template <class Title, class Body>
    UIStoreData(Title title, Body body, std::function<void()> closeAction)
        : VorlaPopupData(std::move(title), std::move(body)), CloseAction(std::move(closeAction)) {}

    std::function<void()> CloseAction;  // runs after the store has closed
    FIELDS_AFTER(VorlaPopupData)
};

// Real money against gems and offers.
class UIStore : public VorlaScreenBaseOf<UIStoreData> {
public:
    using Data = UIStoreData;
    MEMBER_ENUM(Events, ChangeTruckCurrency)

    // For keys that lead here. Without a network they lead to the popup that says so, and that leads here.
    static void Enter();

    void RefreshContent(const Value& payload) override;
    void OnWillTransitionIn() override;
    void Close() override;
    void OnFrame() override;
    void OnTabSelected(int tab);

    Ref<VorlaScrollRect> m_scrollRect, m_offersScrollRect, m_annuityScrollRect;
    std::vector<Ref<VorlaTab>> m_tabButtons;  // gems, passes, offers
    std::vector<Ref<Object>> m_tabs;          // likewise
    Ref<Object> m_tabRoot, m_workshopObject;
    Ref<VorlaText> m_workshopText, m_purchaseTurnOffText, m_coinText, m_premiumText;
    Ref<UIImage> m_truckCurrencyIcon;
    Ref<Animator> m_workshopAnim, m_truckAnim, m_premiumAnim;
    FIELDS_AFTER(VorlaScreenBaseOf<UIStoreData>, m_scrollRect, m_offersScrollRect, m_annuityScrollRect, m_tabButtons,
                 m_tabs, m_tabRoot, m_workshopObject, m_workshopText, m_purchaseTurnOffText, m_coinText, m_premiumText,
                 m_truckCurrencyIcon, m_workshopAnim, m_truckAnim, m_premiumAnim)
    METHODS(OnTabSelected)

private:
    void LeaveWithoutGoods();
    void ShowOffers();
    void ShowBalances();
    void SelectTab(int tab);
    void OnBalanceChanged(const std::string& name, int change);
    bool m_isRefreshing = false, m_isSelecting = false, m_hasNewOffer = false;
};

// The offer that was triggered last, by itself.
class UIOfferPopup : public VorlaScreenBase {
public:
    void OnWillTransitionIn() override;
    void OnHasTransitionedIn() override;

    Ref<VorlaButton> m_closeButton;
    FIELDS_AFTER(VorlaScreenBase, m_closeButton)
};
