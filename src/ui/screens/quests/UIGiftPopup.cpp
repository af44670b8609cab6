/*
 * Shows the current gift, lets the player double it by watching an advert, and has it paid out.
 * The flag m_isWatching spans the time of the advert, m_isDoubled keeps the earned doubling
 * through failed attempts, and m_isTaken carries the success over to the end of closing. A watched
 * advert leads by itself to collecting; an advert that ends without reward only brings the popup
 * back.
 */
#include "ui/screens/quests/UIGiftPopup.h"

#include "engine/base/TextForms.h"
#include "game/presentation/SoundEvents.h"
#include "game/progression/adverts/AdsManager.h"
#include "game/progression/gifts/GiftManager.h"
#include "game/progression/money/Currency.h"
#include "game/shell/Game.h"
#include "game/shell/GamePlatform.h"
#include "game/shell/Player.h"
#include "platform/ads/VorlaAds.h"
#include "platform/analytics/VorlaAnalytics.h"
#include "ui/framework/PopupData.h"
#include "ui/framework/VorlaScreenManager.h"
#include "ui/screens/dialogs/UILoadingOverlay.h"

COMPONENT(UIGiftPopup)

void UIGiftPopup::OnWillTransitionIn() {
    VorlaScreenBase::OnWillTransitionIn();
    if (!Game::Player()) return;
    const LootBundle* gift = Game::Player()->GiftManager()->CurrentGift();
    m_rewardAmount = gift ? gift->Quantity(Currency::k_premium) : 0;
    m_rewardText->SetText(std::to_string(m_rewardAmount));
    // Cleared on each opening, or the doubling of the last gift would count for this one as well.
    m_isDoubled = false;
    EventRouter::Global().RouteEvent(AudioEventCode::GiftOpens);
    m_doubleButton->GetObject().SetActive(Game::AdsManager()->IsRewardedAdReadyToPlay());

    VorlaAds* ads = VorlaAds::Existing();
    if (!ads) return;  // on a television
    SubscribeToEvent(ads->IncentivePerformed, [this](const std::string& reward, int) { OnIncentivePerformed(reward); });
    SubscribeToEvent(ads->AdClosed, [this] { EndAdvert(); });
    SubscribeToEvent(ads->ErrorOccured,
                     [this](VorlaAds::ShowAdResult, const VorlaAds::ErrorDescription&) { EndAdvert(); });
}

void UIGiftPopup::OnWillTransitionOut() {
    // Closing in the middle of an advert would otherwise leave the game paused and the loading
    // overlay up.
    EndAdvert();
    VorlaScreenBase::OnWillTransitionOut();
}

void UIGiftPopup::OnHasTransitionedOut() {
    VorlaScreenBase::OnHasTransitionedOut();
    // Not on top of the thanks for watching: then the next gift asks.
    if (!m_isTaken || Game::ScreenManager()->IsAnyPopupOpen()) return;
    m_isTaken = false;
    GamePlatform::AskForNotifications();
}

// --- Twice as much

void UIGiftPopup::OnDoubleClicked() {
    // Already earned, but the payout failed before: only the collecting is tried again, without
    // another advert.
    if (m_isDoubled) return OnCollectClicked();
    // Set before the call, as the advert's events may come while it still runs. EndAdvert then
    // clears the flag, and the check below keeps the game from being paused with nothing left to
    // wake it.
    m_isWatching = true;
    if (!Game::AdsManager()->ShowAdIfRequired(AdsManager::ZoneType::GiftDoubler, true)) {
        m_isWatching = false;
        return;
    }
    if (!m_isWatching) return;  // it is over already, as in a developer's editor
    UILoadingOverlay::Show();
    EnableCanvas(false);
    Game::Pause();
}

void UIGiftPopup::OnIncentivePerformed(const std::string& reward) {
    // Rewards of other advert zones arrive here too, and a second report for the same advert must
    // not double again: 10 gems become 20, not 40.
    if (AdsManager::StringToZoneType(reward) != AdsManager::ZoneType::GiftDoubler || m_isDoubled) return;
    EndAdvert();
    m_isDoubled = true;
    m_rewardAmount *= 2;
    m_rewardText->SetText(std::to_string(m_rewardAmount));
    OnCollectClicked();
}

// However it ends: without a reward the gift still waits.
void UIGiftPopup::EndAdvert() {
    // Reward, close, error and the popup's closing all lead here; the first one ends the advert
    // and the rest find nothing to do.
    if (!m_isWatching) return;
    m_isWatching = false;
    UILoadingOverlay::Hide();
    Game::Unpause();
    EnableCanvas(true);
}

// --- Taking it

void UIGiftPopup::OnCollectClicked() {
    Game::Player()->GiftManager()->RedeemGiftOffline(m_isDoubled, [this](bool isDone) { OnAwarded(isDone); });
}

void UIGiftPopup::OnAwarded(bool isDone) {
    UILoadingOverlay::Hide();
    // Amount and doubling stay as they are, so a retry asks for the same gift. Giving up closes
    // with m_isTaken still false, and then nobody is asked about notifications.
    if (!isDone) {
        UIConfirmPopupData question(
            LocalisationKeys::CONNECTION_ERROR_TITLE, LocalisationKeys::CONNECTION_TO_SERVER_FAILED,
            [this] { OnCollectClicked(); }, [this] { OnGiveUp(); });
        question.m_confirmButtonText = LocalisationKeys::BUTTON_RETRY;
        question.m_cancelButtonText = LocalisationKeys::GIVE_UP;
        VorlaScreenManager::OpenPopup(PopupNames::ConfirmPopup, question);
        return;
    }
    VorlaAnalytics::LogCurrencyGiven(std::string(Currency::k_premium), m_rewardAmount,
                                     FormatText("GIFT_PREMIUM_{0}", {m_rewardAmount}), 0);
    EventRouter::Global().RouteEvent(AudioEventCode::GiftCoins);
    // Has to be set before Close, since OnHasTransitionedOut reads it.
    m_isTaken = true;
    Close();
}
