/*
 * Runs a popup that offers a reward for watching a video and closes when its time is up.
 * RefreshContent draws an offer by chance and restarts the clock, which OnFrame counts down. A
 * press on the video button registers a handler and asks for the video; once that is watched, the
 * handler claims the reward. Timeout and payout both end in Close, which drops the handler, stores
 * the opt-out, logs the outcome and calls the opener back.
 */
#include "ui/screens/results/UITimedOfferPopup.h"

#include <cmath>

#include "engine/base/Random.h"
#include "engine/base/Text.h"
#include "engine/base/TextForms.h"
#include "engine/render/Sprite.h"
#include "engine/ui/UIImage.h"
#include "game/progression/adverts/AdsManager.h"
#include "game/progression/purchases/IAPManager.h"
#include "game/shell/Game.h"
#include "game/shell/GameSettings.h"
#include "game/shell/Player.h"
#include "game/vehicle/Truck.h"
#include "platform/ads/VorlaAds.h"
#include "platform/analytics/VorlaAnalytics.h"
#include "platform/core/VorlaCore.h"

COMPONENT(UITimedOfferPopup)

void UITimedOfferPopup::RefreshContent(const Value& payload) {
    VorlaPopupBase::RefreshContent(payload);
    // The same popup can be refreshed again, so the clock starts anew each time.
    m_timeRemaining = m_offerTime;
    ShowTime();
    // What it said last time may have been taken back in the options.
    if (const GameSettings* settings = Game::Settings()) m_disableAdsToggle->SetIsOn(settings->DisableRewardPopup());
    AdsManager* ads = Game::AdsManager();
    const Truck* truck = Game::Player() ? Game::Player()->LoadedTruck() : nullptr;
    if (!ads || !truck) return;
    if (HasData()) ads->IncrementRewardPopupsShown();  // else it is only made ahead of time
    m_chosenOffer = ChooseOffer();
    m_premiumCurrencyText->SetText(std::to_string(ads->m_gemsAwarded));
    m_vehicleCurrencyText->SetText(std::to_string(m_chosenOffer.m_carCurrency));
    m_vehicleCurrencyIcon->SetSprite(truck->CurrencyIcon());
    m_vehicleCurrencyCrateIcon->SetSprite(truck->RewardPopupCrateIcon());
    m_vehicleCurrencyCrateIconBG->SetColour(truck->GetColour());
    // Close reads the toggle even when its panel is hidden, so it must hold the stored setting by
    // then, as set above.
    if (!Game::IAPManager()->IsPayingCustomer()) m_disableAdsPanel->SetActive(false);
}

// Walks the list with a running sum of chances. With chances 0.5, 0.3 and 0.2, a draw of 0.6 is
// past the first sum, 0.5, but below the second, 0.8, so the second option wins.
UITimedOfferPopup::OfferOption UITimedOfferPopup::ChooseOffer() const {
    const float drawn = TheRandom().Float();
    float sum = 0;
    for (const OfferOption& option : m_offerList) {
        sum += option.m_chance;
        if (drawn < sum) return option;
    }
    // Reached with an empty list, or when the chances add up to no more than the draw. This option
    // is worth 0.
    return {};
}

void UITimedOfferPopup::OnFrame() {
    if (!IsOpen() || AdsManager::IsAdShowing()) return;  // a video may last longer than the offer
    m_timeRemaining -= static_cast<float>(GetWorld().Time().delta);
    // Closing before ShowTime keeps a negative time off the screen.
    if (m_timeRemaining < 0) return Close();
    ShowTime();
}

void UITimedOfferPopup::ShowTime() {
    // The bar fills as time runs out: with 4 of 10 s left it stands at 1 - 0.4 = 0.6.
    m_fillBarImage->SetFillAmount(1 - m_timeRemaining / m_offerTime);
    // Whole seconds lose their decimal: 10 is shown as "10", 9.5 as "9.5".
    const bool isWhole = m_timeRemaining == std::floor(m_timeRemaining);
    m_timeRemainingText->SetText(FormatNumber(m_timeRemaining, isWhole ? "F0" : "F1") + " " +
                                 UpperCase(VorlaText::Localise("TIME_S")));
}

void UITimedOfferPopup::OnVideoIncentiveClicked() {
    if (!VorlaCore::IsInternetAvailable() || !VorlaAds::Exists()) return;
    // Registered once however often the button is pressed, or one video would pay several times.
    if (!m_onAdWatched)
        m_onAdWatched =
            VorlaAds::Get()->IncentivePerformed.Add(this, [this](const std::string&, int) { OnAdWatched(); });
    Game::AdsManager()->ShowAdIfRequired(AdsManager::ZoneType::RewardPopup, true);
}

void UITimedOfferPopup::OnAdWatched() {
    AdsManager* ads = Game::AdsManager();
    ads->ClaimRewardPopupOffline(ads->m_gemsAwarded, m_chosenOffer.m_carCurrency);
    // Must come before Close, which logs the flag and clears it for the next showing.
    m_watchedAd = true;
    Close();
}

// Return was for the results, so a second one leads on instead of to a video.
void UITimedOfferPopup::OnHasTransitionedIn() {
    m_closeButton->Select();
    VorlaPopupBase::OnHasTransitionedIn();
}

void UITimedOfferPopup::Close() {
    // A popup that is not open must not be logged or call its opener back once more.
    if (!IsOpen()) return;
    // Taken before the base class closes, so the callback at the end does not depend on what that
    // does to m_data.
    const auto data = m_data;
    VorlaPopupBase::Close();
    AdsManager* ads = Game::AdsManager();
    if (!ads) return;
    // Or the next video, somewhere else, paid for this offer as well.
    if (m_onAdWatched) VorlaAds::Get()->IncentivePerformed.Remove(std::exchange(m_onAdWatched, 0));
    ads->OnRewardedAdPopupClosed();
    const bool isDisabled = m_disableAdsToggle->IsOn();
    Game::Settings()->SetDisableRewardPopup(isDisabled);
    const auto answer = [](bool isYes) { return isYes ? "yes" : "no"; };
    VorlaAnalytics::Log("EasyMoneyAd", ValueMap{{"WatchedAd", answer(std::exchange(m_watchedAd, false))},
                                                {"DisabledAds", answer(isDisabled)}});
    // Comes last, so whatever the opener does next finds the choice stored and the result logged.
    if (data && data->OnTimedOfferComplete) data->OnTimedOfferComplete();
}
