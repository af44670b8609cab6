/*
 * Handles the popups a player meets around a run: being led to the road, the rules, a roadblock
 * and the prizes. The popups keep hardly any state. They read the run through Run() and the
 * manager through Highway(), and they answer with routed events or with the ConfirmAction that
 * their opener put into the data. The two popups that need the server share one way out,
 * OfferRetry, which a missing connection and a failed sync both reach. The prize popups only
 * display what the run and the customisation manager already hold; they award nothing themselves.
 */
#include "ui/screens/highway/HighwayPopups.h"

#include <algorithm>
#include <stdexcept>

#include "engine/ui/UIImage.h"
#include "engine/ui/UILayout.h"
#include "game/progression/SetLibrary.h"
#include "game/progression/StageInfo.h"
#include "game/progression/highway/HighwayEventCode.h"
#include "game/progression/highway/HighwayManager.h"
#include "game/progression/looks/CustomisationData.h"
#include "game/progression/looks/CustomisationManager.h"
#include "game/progression/money/Currency.h"
#include "game/shell/Game.h"
#include "game/shell/Player.h"
#include "game/shell/Save.h"
#include "game/vehicle/Truck.h"
#include "game/vehicle/TruckLibrary.h"
#include "platform/backend/LoginManager.h"
#include "platform/backend/VorlaBackend.h"
#include "platform/consent/ConsentManager.h"
#include "platform/save/VorlaSaveManager.h"
#include "platform/support/VorlaSupport.h"
#include "ui/framework/UIUtils.h"
#include "ui/framework/VorlaScreenManager.h"
#include "ui/screens/dialogs/UILoadingOverlay.h"
#include "ui/screens/dialogs/UINotEnoughPopup.h"
#include "ui/screens/highway/Highway.h"
#include "ui/screens/highway/HighwayCards.h"

COMPONENT(UIHighwayUnlockFeaturePopup)
COMPONENT(UIHighwayParentalUnlockPopup)
COMPONENT(UIHighwayUnlockCriteriaPopup)
COMPONENT(UIHighwayHelpPopup)
COMPONENT(UIHighwayContinuePopup)
COMPONENT(UIHighwayRewardsPopup)
COMPONENT(UIHighwaySetCompletionPopup)
COMPONENT(UIHighwayRequestRetryPopup)

namespace {

using Category = CustomisationItem::Category;

EventRouter& Events() { return EventRouter::Global(); }

// Whoever opened it goes away when the player gives up.
void OfferRetry(VorlaScreenBase& popup) {
    // The unlock popup's Confirm may have put up the loading overlay, so it is taken down before
    // the question is asked.
    UILoadingOverlay::Hide();
    // The answer comes later, so the callback holds a Ref and tests it instead of relying on the
    // reference that was passed in.
    const Ref<VorlaScreenBase> self(&popup);
    VorlaScreenManager::OpenPopup(PopupNames::Popup_NoNetwork, UINoNetworkPopupData(LocalisationKeys::BUTTON_RETRY,
                                                                                    LocalisationKeys::None, {}, [self] {
                                                                                        if (self) self->Close();
                                                                                    }));
}

}  // namespace

// --- The way there

void UIHighwayUnlockFeaturePopup::OnWake() {
    UIConfirmPopup::OnWake();
    // The subscription is made on waking, not on opening, so a failed sync can be reported while
    // this popup is closed. Without the IsOpen test it would then ask about the network for no
    // visible reason.
    SubscribeTo(*this, GameEventCode::Network_BootSyncFailed, [this] {
        if (IsOpen()) NoNetwork();
    });
}

void UIHighwayUnlockFeaturePopup::RefreshContent(const Value& payload) {
    UIConfirmPopup::RefreshContent({});  // its words are those of its file
    // A payload of true takes the close button away. The back button does nothing in this class
    // either, so the player has to follow.
    if (m_closeButton) m_closeButton->GetObject().SetActive(!payload.AsBool());
    if (Game::HighwayManager()) Highway().ResetAndGetState();
}

// Three cases in order: no connection asks for a retry, a finished sync leads on at once, and
// otherwise a sync is started behind the loading overlay. If that sync fails, the handler from
// OnWake takes over.
void UIHighwayUnlockFeaturePopup::Confirm(Object*) {
    if (!VorlaBackend::IsConnected()) return NoNetwork();
    if (Game::LoginManager()->HasSynced()) return GoToHighway();
    Game::LoginManager()->SyncServer();
    UILoadingOverlay::Show();
}

void UIHighwayUnlockFeaturePopup::GoToHighway() {
    UILoadingOverlay::Hide();
    Close();
    // It points at a key of the main menu's bar.
    if (!Game::ScreenManager()->IsOverlayOpen(OverlayNames::TopBar))
        Events().RouteEvent(VorlaUIEventCode::GoToScreen, ScreenNames::MainScreen);
    // This overlay is closed again by the highway button as soon as it is pressed, whether the
    // button is enabled or not.
    Events().RouteEvent(VorlaUIEventCode::OpenOverlay, ValueList{OverlayNames::FTUE_HTW, Value()});
}

void UIHighwayUnlockFeaturePopup::Later() {
    // The highway screen sets the same flag when it comes in, so putting the introduction off and
    // actually going there both count as having seen it. It is written to the local save at once.
    SaveManager::Current()->m_hasSeenHtwFtue = true;
    VorlaSaveManager::SaveLocal();
    Close();
}

void UIHighwayUnlockFeaturePopup::NoNetwork() { OfferRetry(*this); }

void UIHighwayParentalUnlockPopup::OnWake() {
    UIConfirmPopup::OnWake();
    SubscribeTo(*this, GameEventCode::Network_BootSyncFailed, [this] {
        if (IsOpen()) NoNetwork();
    });
}

// With no connection the popup stays open under the retry question. With one it closes in either
// case, whether or not there is a run to go to.
void UIHighwayParentalUnlockPopup::Confirm(Object*) {
    if (!VorlaBackend::IsConnected()) return NoNetwork();
    if (Highway().HasRunToPlay()) Highway().GoToHighway();  // else the key at home tells when
    Close();
}

void UIHighwayParentalUnlockPopup::NoNetwork() { OfferRetry(*this); }

void UIHighwayUnlockCriteriaPopup::Confirm(Object* source) {
    VorlaPopupBase::Confirm(source);
    constexpr int k_stageThatOpensIt = 2;
    const auto& stages = Game::SetLibrary()->Stages();
    // The stage is looked up by its id, not by its place in the list, so reordering the stages
    // does no harm. If no stage has that id, nothing is routed and the player stays where he is.
    const auto stage = std::ranges::find(stages, k_stageThatOpensIt, [](const Ref<StageInfo>& s) { return s->m_id; });
    if (stage == stages.end()) return;
    Events().RouteEvent(VorlaUIEventCode::GoToScreen, ValueList{ScreenNames::LevelSelect, Value(stage->Get())});
}

// --- The rules

void UIHighwayHelpPopup::Confirm(Object* source) {
    // The data is copied before the base class confirms, so the action can still be called
    // whatever the base does with m_data. The action runs last, when the base has finished with
    // this popup. The two prize popups below do the same.
    const auto data = m_data;
    VorlaPopupBase::Confirm(source);
    if (data && data->ConfirmAction) data->ConfirmAction();
}

void UIHighwayHelpPopup::OnHelp() { VorlaSupport::ShowFAQQuestion("506"); }

// --- A roadblock

void UIHighwayContinuePopup::RefreshContent(const Value& payload) {
    const Player* player = Game::Player();
    // The flag only decides whether the explaining overlay opens. The price, and with it the words
    // on the button, comes from the run's nextRetryCost alone.
    const bool isFree = player && !player->HasProfileFlag(Player::ProfileFlags::ClaimedFreeH2WRetry);
    if (isFree) Events().RouteEvent(VorlaUIEventCode::OpenOverlay, ValueList{OverlayNames::FTUE_HTW_Bomb, Value()});
    if (Game::HighwayManager()) ShowPrice(Run().nextRetryCost);
    VorlaScreenBase::RefreshContent(payload);
}

// "Try again", a gem, "120"; or "Free retry".
void UIHighwayContinuePopup::ShowPrice(int gems) {
    m_retryAmount->SetText(std::to_string(gems));
    m_retryText->SetLocalisationKey(gems > 0 ? LocalisationKeys::BUTTON_RETRY : LocalisationKeys::FREE_RETRY);
    SetShown(m_retryAmount, gems > 0);
    // The gem picture belongs to the key around the amount, so it is looked up from there and
    // shown or hidden together with the number. A cost of 0 leaves only the words for a free
    // retry.
    SetShown(m_retryAmount->GetObject().FindInParents<UIKey>()->m_icon, gems > 0);
}

void UIHighwayContinuePopup::OnWillTransitionIn() {
    VorlaScreenBase::OnWillTransitionIn();
    PopupTexts::PlayOpening();
}

void UIHighwayContinuePopup::OnWillTransitionOut() {
    VorlaScreenBase::OnWillTransitionOut();
    // Closed on every way out, since paying and losing through the back button don't pass through
    // CheckForLose, which closes it too.
    Events().RouteEvent(VorlaUIEventCode::CloseOverlay, OverlayNames::FTUE_HTW_Bomb);
}

void UIHighwayContinuePopup::Pay() {
    // With a cost of 120 and a balance of 50, 70 gems are missing. With a balance of exactly 120
    // nothing is missing and the retry goes ahead, as does a free one with an empty purse.
    const int missing = Run().nextRetryCost - Game::Currency()->GetBalance(Currency::k_premium);
    if (missing > 0) {
        // An age-restricted player is told how many gems are missing; others are sent to the
        // store. Either way this popup stays open, so he can press again once he has enough.
        if (ConsentManager::Get()->AgeRestrictions().isAgeRestricted) return UINotEnoughPopup::OpenForGems(missing);
        return VorlaScreenManager::OpenPopup(PopupNames::Store);
    }
    // No gems are taken here. The event only asks for the mile to be dealt again.
    Events().RouteEvent(HighwayEventCode::RetryMile);
    Close();
}

void UIHighwayContinuePopup::CheckForLose() {
    Events().RouteEvent(VorlaUIEventCode::CloseOverlay, OverlayNames::FTUE_HTW_Bomb);  // it would lie over the question
    const Ref<UIHighwayContinuePopup> self(this);
    UIConfirmPopupData data(LocalisationKeys::ARE_YOU_SURE, LocalisationKeys::HTW_ARE_YOU_SURE_SUBTITLE, [self] {
        if (self) self->Lose();
    });
    data.m_isOnPurpose = true;
    VorlaScreenManager::OpenPopup(PopupNames::ConfirmPopup, data);
}

// Reached from the question in CheckForLose and also straight from the back button, which doesn't
// ask. The playing flag is cleared before others hear that the run was abandoned.
void UIHighwayContinuePopup::Lose() {
    Highway().m_isPlayingHtw = false;
    Events().RouteEvent(HighwayEventCode::Abandon);
    PlaySound(SoundClipNames::HtwAbandon);
    Close();
}

// --- What was won

void UIHighwayRewardsPopup::RefreshContent(const Value& payload) {
    VorlaPopupBase::RefreshContent(payload);
    if (!Game::HighwayManager()) return;
    PlaySound(SoundClipNames::HtwGetReward);
    const HighwayManager::HighwayPrize& bank = Run().cumulativePreviousPrizes;
    // Fills one line of the list. A line that the layout doesn't have is skipped, and one with an
    // amount of 0 is hidden, so a bank of 50 gems and two looks shows only the first and the fifth
    // line.
    const auto show = [&](size_t line, const std::shared_ptr<Sprite>& icon, int amount) {
        if (line >= m_rewards.size()) return;
        UIHighwayRewardIcon& reward = *m_rewards[line];
        reward.m_icon->SetSprite(icon);
        reward.m_amount->SetText(std::to_string(amount));
        reward.GetObject().SetActive(amount > 0);
    };
    size_t line = 0;
    // This order must match the order of m_rewards in the layout, because the lines are found by
    // number only. Looks come last and show how many there are, not which.
    for (const auto currency : {Currency::k_premium, Currency::k_prestige, Currency::k_workshop, Currency::k_stamina})
        show(line++, Highway().SpriteOf(currency), bank.Amount(currency));
    show(line, Highway().customisationSprite, static_cast<int>(bank.customisationItems.size()));
}

void UIHighwayRewardsPopup::Confirm(Object* source) {
    const auto data = m_data;
    VorlaPopupBase::Confirm(source);
    if (data && data->ConfirmAction) data->ConfirmAction();
}

void UIHighwaySetCompletionPopup::OnDataReceived(Data& data) {
    VorlaPopupBase::OnDataReceived(data);
    const CustomisationItem& won = data.item;
    CustomisationManager& looks = *Game::CustomisationManager();
    const CustomisationSet* set = looks.Data().GetSet(won.m_setGUID);
    m_textObj->SetActive(false);
    // Without a set there is nothing to compare with, so the names, cards and total keep what they
    // had.
    if (!set) return;
    const std::string truckName = looks.GetTruckName(won.m_itemGUID);
    const Truck* truck = Game::TruckLibrary()->GetTruck(truckName);
    m_setName->SetText(set->GetHub().LocalisedName());
    // A truck that the library doesn't know is shown by its raw name, and the icon is left alone.
    // For a known one the name is that of prestige level 0, while the picture follows the level
    // the player has selected.
    m_carName->SetText(truck ? truck->LocalisedNameForPrestigeLevel(0) : truckName);
    if (truck) m_carIcon->SetSprite(truck->GetThumbnail(truck->SelectedPrestigeLevel()));

    int owned = 0;
    for (const auto& [category, card] :
         {std::pair(Category::Hubs, m_hubCard), std::pair(Category::Mascots, m_mascotCard),
          std::pair(Category::PaintJobs, m_paintCard)}) {
        const CustomisationItem item = set->GetItem(category);
        // The cards are used again for each look that was won, so the animation is reset before
        // the new item is set up. Only the card whose category matches the won item is marked as
        // being awarded.
        card->ResetAnimation();
        card->Setup(item, category == won.m_category);
        // The won item counts only if the manager already has it unlocked. With hub and paint job
        // owned and the mascot missing, the total reads "2 / 3" and the checkmark stays hidden.
        owned += looks.IsItemUnlocked(item);
    }
    m_totalNum->SetText(std::to_string(owned) + " / 3");
    m_checkmark->GetObject().SetActive(owned == 3);
}

void UIHighwaySetCompletionPopup::Confirm(Object* source) {
    const auto data = m_data;
    VorlaPopupBase::Confirm(source);
    if (data && data->ConfirmAction) data->ConfirmAction();
}
