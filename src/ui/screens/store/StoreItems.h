#pragma once

#include <vector>

#include "game/presentation/RenderTextureArea.h"
#include "game/progression/offers/PlayerOffers.h"
#include "platform/store/VorlaStore.h"
#include "ui/framework/ScreenTransitionListener.h"
#include "ui/framework/VorlaButton.h"
#include "ui/framework/VorlaScrollerItem.h"
#include "ui/framework/VorlaText.h"
#include "ui/screens/store/PurchaseWait.h"

class UIImage;
class UIRawImage;

PlayerOffers* Offers();  // null without a player

// Gems, or a game without adverts for those who have never paid.
class UIStoreScrollerItem : public VorlaScrollerItem {
public:
    // What the shelf shows to this player, in order.
    static std::vector<const VorlaStore::Product*> Products();

    void OnIndexChanged(int index) override;
    void OnButtonClicked();

    Ref<VorlaText> m_priceText, m_amountText, m_gemsText, m_noAdsText;
    Ref<UIImage> m_image, m_gemIcon;
    std::vector<std::shared_ptr<Sprite>> m_premiumImageList;  // a pack each
    std::shared_ptr<Sprite> m_noAdsImage;
    FIELDS_AFTER(VorlaScrollerItem, m_priceText, m_amountText, m_gemsText, m_noAdsText, m_image, m_gemIcon,
                 m_premiumImageList, m_noAdsImage)
    METHODS(OnButtonClicked)

private:
    const VorlaStore::Product* m_product = nullptr;  // the purchase manager's
    PurchaseWait m_wait;
};

// A truck, something to wear or money: one thing of a box.
class UIBundleItem : public ScreenTransitionListener {
public:
    using RenderTarget = RenderTextureArea::RenderTarget;
    void SetItem(const OfferBundle::BundleItem& item, RenderTarget target);
    void EnableRawImage(bool isEnabled);

    Ref<VorlaText> m_title, m_subtitle, m_multiplier;
    Ref<VorlaText> m_coins;  // the word behind their number: below stands whose they are
    Ref<UIImage> m_itemImage, m_truckIcon;
    Ref<UIRawImage> m_itemRawImage;  // turns a truck
    FIELDS_AFTER(ScreenTransitionListener, m_title, m_subtitle, m_multiplier, m_coins, m_itemImage, m_truckIcon,
                 m_itemRawImage)
    MARKS({"m_itemRawImage", FieldMark::Optional})

private:
    void ShowVehicle(const std::string& name, RenderTarget target);
    void ShowCustomisation(const std::string& guid);
    void ShowCurrency(const std::string& name, int quantity);
};

// One offer with all that is in it, how long it lasts, and its price.
class UIOfferPanel : public ScreenTransitionListener {
public:
    void SetOffer(const PlayerOffers::Offer& offer, RenderTextureArea::RenderTarget target);
    void OnBuyClicked();
    void OnFrame() override;

    Ref<VorlaText> m_title, m_body, m_price, m_bonus, m_offerEnds;
    Ref<VorlaButton> m_buyButton;
    std::vector<Ref<UIBundleItem>> m_items;
    FIELDS_AFTER(ScreenTransitionListener, m_title, m_body, m_price, m_bonus, m_offerEnds, m_buyButton, m_items)
    METHODS(OnBuyClicked)

private:
    void SetWords(const OfferBundle* bundle);
    void ShowTimeLeft();
    void OnTruckUnlocked(const Value& truck);
    void OnClaimFinishedSuccess();
    void OnClaimFinished();

    PlayerOffers::Offer m_offer;
    PurchaseWait m_wait;
    std::vector<RouterSubscription> m_eventSubscriptions;  // during a purchase
    int64_t m_secondShown = -1;
    bool m_truckUnlocked = false;
};

class UIOfferScrollerItem : public VorlaScrollerItem {
public:
    void OnWake() override;
    void OnIndexChanged(int index) override;
    FIELDS_AFTER(VorlaScrollerItem)

private:
    Ref<UIOfferPanel> m_offerPanel;
};
