/*
 * Declares the timed video offer and the data its opener hands over. The opener passes a callback
 * inside UITimedOfferPopupData; the popup picks one OfferOption from its list, counts down from
 * m_offerTime and calls back on closing. The drawn offer, the clock and the handler are private
 * and not among the listed fields.
 */
#pragma once

#include <functional>

#include "ui/framework/LocalisationKeys.h"
#include "ui/framework/VorlaButton.h"
#include "ui/framework/VorlaScreenBase.h"
#include "ui/framework/VorlaText.h"
#include "ui/framework/VorlaToggle.h"

class UIImage;

struct UITimedOfferPopupData : VorlaPopupData {
    using Action = std::function<void()>;

    UITimedOfferPopupData() = default;
    // Explicit, so a bare function does not turn into popup data unnoticed.
    explicit UITimedOfferPopupData(Action onTimedOfferComplete)
        : VorlaPopupData(LocalisationKeys::None, LocalisationKeys::None),  // it says what its file says
          OnTimedOfferComplete(std::move(onTimedOfferComplete)) {}

    Action OnTimedOfferComplete;  // it has closed, whatever came of it; may be none
    FIELDS_AFTER(VorlaPopupData)
};

// Offers a crate for a video after a race, and leaves by itself after a while.
class UITimedOfferPopup : public VorlaPopupBase<UITimedOfferPopupData> {
public:
    using Data = UITimedOfferPopupData;
    struct OfferOption {
        int32_t m_carCurrency = 0;
        float m_chance = 0;  // of 1 in all
        FIELDS(m_carCurrency, m_chance)
    };

    void RefreshContent(const Value& payload) override;
    void OnHasTransitionedIn() override;
    void Close() override;
    void OnFrame() override;
    void OnVideoIncentiveClicked();
    OfferOption ChooseOffer() const;

    // ChooseOffer adds up the chances in this order; an option with chance 0 is never drawn.
    std::vector<OfferOption> m_offerList;
    // Has to be above 0, as ShowTime divides by it.
    float m_offerTime = 0;  // s
    Ref<Object> m_disableAdsPanel;
    Ref<VorlaToggle> m_disableAdsToggle;
    Ref<VorlaButton> m_closeButton;
    Ref<VorlaText> m_timeRemainingText, m_premiumCurrencyText, m_vehicleCurrencyText;
    Ref<UIImage> m_vehicleCurrencyIcon, m_fillBarImage, m_vehicleCurrencyCrateIcon, m_vehicleCurrencyCrateIconBG;
    FIELDS_AFTER(VorlaPopupBase, m_offerList, m_offerTime, m_disableAdsPanel, m_disableAdsToggle, m_closeButton,
                 m_timeRemainingText, m_premiumCurrencyText, m_vehicleCurrencyText, m_vehicleCurrencyIcon,
                 m_fillBarImage, m_vehicleCurrencyCrateIcon, m_vehicleCurrencyCrateIconBG)
    METHODS(OnVideoIncentiveClicked)

private:
    void OnAdWatched();
    void ShowTime();

    // Kept from the draw to the payout, so the vehicle currency claimed is the amount that was
    // shown.
    OfferOption m_chosenOffer;
    float m_timeRemaining = 0;  // s
    bool m_watchedAd = false;
    // Handler of IncentivePerformed while one is registered, else 0.
    int m_onAdWatched = 0;
};
