/*
 * Declares the widgets for annuities: a panel that shows one, a popup that fills its panels
 * whenever it opens and can claim, and a shelf item that sells one. Panel and popup belong
 * together, while the shelf item works alone and carries its own purchase wait.
 */
#pragma once

#include <vector>

#include "game/progression/purchases/AnnuityManager.h"
#include "ui/framework/VorlaButton.h"
#include "ui/framework/VorlaScreenBase.h"
#include "ui/framework/VorlaScrollerItem.h"
#include "ui/framework/VorlaText.h"
#include "ui/screens/store/PurchaseWait.h"

class UIImage;

// One pass in the popup that pays the day's gems: what it costs, or how long it lasts.
class UIAnnuityPanel : public UIComponent {
public:
    void Setup(const AnnuityManager::Annuity* annuity);

    // The popup looks up the annuity to show by this, so panels in one popup should differ in it.
    AnnuityManager::AnnuityType annuityType = AnnuityManager::AnnuityType::WEEKLY;
    // With an annuity set, exactly one of these two is active: the first when it is owned, the
    // second when not.
    Ref<Object> m_activeObject, m_inactiveObject;
    Ref<VorlaText> m_daysLeftString, m_activeAmountText, m_inactiveAmountText;
    FIELDS_AFTER(UIComponent, annuityType, m_activeObject, m_inactiveObject, m_daysLeftString, m_activeAmountText,
                 m_inactiveAmountText)
};

class UIAnnuityPopup : public VorlaScreenBase {
public:
    void OnWillTransitionIn() override;
    void OnClaimClick();
    void ClaimFinishedSuccessfully();
    void ClaimFailed();

    std::vector<Ref<UIAnnuityPanel>> m_panels;
    FIELDS_AFTER(VorlaScreenBase, m_panels)
    METHODS(OnClaimClick)
};

// A pass on the store's shelf.
class UIAnnuityStoreScrollerItem : public VorlaScrollerItem {
public:
    void OnIndexChanged(int index) override;
    void OnButtonClicked();

    Ref<VorlaText> m_title, m_body, m_percentOffText, m_priceText, m_amountText, m_daysLeftText;
    Ref<UIImage> m_image;
    std::vector<std::shared_ptr<Sprite>> m_imageList;  // by the place in the list
    FIELDS_AFTER(VorlaScrollerItem, m_title, m_body, m_percentOffText, m_priceText, m_amountText, m_daysLeftText,
                 m_image, m_imageList)
    METHODS(OnButtonClicked)

private:
    // Written by OnIndexChanged and read on a press, so the purchase is for what the item shows.
    std::string m_productId;
    PurchaseWait m_wait;
};
