/*
 * Runs the store screen and the popup for a single offer. Events about balances, offers and the
 * store lead to RefreshContent, which counts the shelves, brings offers and balances up to date,
 * and guards against being called from within itself. Offers that are triggered during a refresh
 * set m_hasNewOffer, and OnFrame refreshes once more to show them. Tab changes by press or by code
 * meet in SelectTab, which also reports the offers as shown.
 */
#include "ui/screens/store/UIStore.h"

#include "engine/animation/Animator.h"
#include "engine/render/Sprite.h"
#include "engine/ui/UIImage.h"
#include "game/progression/money/Currency.h"
#include "game/progression/offers/PlayerOffers.h"
#include "game/progression/purchases/AnnuityManager.h"
#include "game/shell/AnalyticsCollector.h"
#include "game/shell/Game.h"
#include "game/shell/Player.h"
#include "game/vehicle/Truck.h"
#include "platform/core/VorlaCore.h"
#include "platform/store/VorlaCurrency.h"
#include "ui/framework/PopupData.h"
#include "ui/framework/VorlaScreenManager.h"
#include "ui/screens/store/StoreItems.h"

COMPONENT(UIStore)
COMPONENT(UIOfferPopup)

namespace {

// The place of the offers in both m_tabs and m_tabButtons, which must keep the same order.
constexpr int k_offersTab = 2;

}  // namespace

void UIStore::Enter() {
    // Enter hands itself over as the retry, so the store opens by itself once the connection is
    // there.
    if (Game::CheckConnection(true, UINoNetworkPopupData::k_defaultTimeout, &UIStore::Enter, {}))
        VorlaScreenManager::OpenPopup(PopupNames::Store);
}

void UIStore::OnWillTransitionIn() {
    EventRouter::Global().RouteEvent(VorlaAudioEventCode::PlayOneShotSound, SoundClipNames::StoreOpen);
    SubscribeToEvent(VorlaCurrency::Get()->CurrencyBalanceChanged,
                     [this](const std::string& name, int32_t, int32_t change) { OnBalanceChanged(name, change); });
    SubscribeToEvent(Events::ChangeTruckCurrency, [this] { RefreshContent({}); });
    SubscribeToEvent(GameEventCode::PlayerOffers_OfferTriggered, [this] { RefreshContent({}); });
    SubscribeToEvent(VorlaStore::Get()->StoreSetup, [this] { RefreshContent({}); });
    SubscribeToEvent(VorlaStore::Get()->StoreSetupFailed, [this] { LeaveWithoutGoods(); });
    // Comes after the two setup subscriptions, so that an answer to it is heard whether the store
    // gets ready or fails.
    Player::GotoShop();  // for prices, after a start without a net
    // Who has paid for anything needs no freedom from adverts any more.
    SubscribeToEvent(VorlaStore::Get()->PurchaseConfirmed,
                     [this](const std::string&, bool, const std::string&) { RefreshContent({}); });
    VorlaScreenBaseOf::OnWillTransitionIn();
    ShowOffers();  // some begin only now that the store is open
    SelectTab(0);
}

void UIStore::LeaveWithoutGoods() {
    if (VorlaStore::IsStoreSetup()) return;  // it was only asked once more
    // Closed before the popup opens. The popup's retry goes through Enter, which opens the store
    // afresh.
    Close();
    const auto none = LocalisationKeys::None;
    VorlaScreenManager::OpenPopup(PopupNames::Popup_NoNetwork, UINoNetworkPopupData(none, none, &UIStore::Enter, {}));
}

// A name that is neither premium nor workshop is taken for a truck's money. A change of 0 renews
// the numbers but plays no animation.
void UIStore::OnBalanceChanged(const std::string& name, int change) {
    RefreshContent({});
    const Ref<Animator>& balance = name == Currency::k_premium    ? m_premiumAnim
                                   : name == Currency::k_workshop ? m_workshopAnim
                                                                  : m_truckAnim;
    if (change != 0) balance->SetTrigger(change > 0 ? "Add" : "Remove");
}

void UIStore::OnFrame() {
    // The flag is cleared before the refresh, because ShowOffers inside it sets it anew and may
    // ask for another round.
    if (std::exchange(m_hasNewOffer, false)) RefreshContent({});
}

void UIStore::RefreshContent(const Value& payload) {
    // Triggering offers in ShowOffers can raise PlayerOffers_OfferTriggered, which is subscribed
    // to this very method. Without the flag the refresh would start again inside itself.
    if (std::exchange(m_isRefreshing, true)) return;  // an offer that it has triggered itself
    m_scrollRect->SetItemCount(static_cast<int>(UIStoreScrollerItem::Products().size()));
    m_scrollRect->RefreshContent();
    m_annuityScrollRect->SetItemCount(Game::AnnuityManager() ? Game::AnnuityManager()->AnnuityCount() : 0);
    ShowOffers();
    ShowBalances();
    VorlaScreenBaseOf::RefreshContent(payload);
    m_isRefreshing = false;
}

void UIStore::ShowOffers() {
    PlayerOffers* offers = Offers();
    if (offers) offers->CheckForAvailableOffers();  // one may have been sold just now
    const bool hasAny = offers && offers->HasAnyAvailableOffers();
    // The offers tab is about to be hidden, so the player is taken off it first.
    if (!hasAny) SelectTab(0);
    m_hasNewOffer = hasAny && offers->TriggerAnyNewOffers();  // which has its place a frame later
    // While new offers wait for their frame the tab stays hidden, though the list already has its
    // count.
    const bool isShown = hasAny && !m_hasNewOffer;
    m_offersScrollRect->SetItemCount(hasAny ? static_cast<int>(offers->AvailableOffers().size()) : 0);
    m_offersScrollRect->RefreshContent();
    m_tabRoot->SetActive(isShown);
    m_tabButtons[1]->GetObject().SetActive(false);
    m_tabButtons[k_offersTab]->GetObject().SetActive(isShown);
    if (!isShown && offers) offers->SetHasShownOfferThisSession(true);
}

void UIStore::ShowBalances() {
    const Currency* currency = Game::Currency();
    if (!currency) return;
    const Player* player = Game::Player();
    const Truck* truck = player ? player->LastPreviewedTruck() : nullptr;
    if (!truck && player) truck = player->LoadedTruck();  // nobody has looked at another one yet
    if (truck) {
        m_truckCurrencyIcon->SetSprite(truck->CurrencyIcon());
        // A truck with all its upgrades has no more use for its coins, so the word stands in place
        // of the balance.
        m_coinText->SetText(truck->IsAtMaxUpgrades() ? VorlaCore::Localise("MAX")
                                                     : std::to_string(currency->GetBalance(truck->CurrencyName())));
    }
    m_premiumText->SetText(std::to_string(currency->GetBalance(Currency::k_premium)));
    // Shown only once workshop money has been earned, going by the collector's count and not by
    // the balance.
    m_workshopObject->SetActive(AnalyticsCollector::WorkshopCurrencyEarnt() > 0);
    m_workshopText->SetText(std::to_string(currency->GetBalance(Currency::k_workshop)));
}

// Tabs tell when they go off as well.
void UIStore::OnTabSelected(int tab) {
    if (!m_isSelecting && m_tabButtons.at(static_cast<size_t>(tab))->IsOn()) SelectTab(tab);
}

void UIStore::SelectTab(int tab) {
    // Setting the buttons below makes them report to OnTabSelected, which would call back in here
    // for the one that goes on.
    m_isSelecting = true;
    for (size_t i = 0; i < m_tabs.size(); ++i) {
        const bool isSelected = static_cast<int>(i) == tab;
        m_tabButtons[i]->SetIsOn(isSelected);
        // The chosen tab can't be pressed, so a second press doesn't switch it off and leave none
        // chosen.
        m_tabButtons[i]->SetInteractable(!isSelected);
        m_tabs[i]->SetActive(isSelected);
    }
    m_isSelecting = false;
    PlayerOffers* offers = Offers();
    // Offers count as shown when their tab is opened, not when the store is. All the available
    // ones are reported, including those still to be scrolled to.
    if (tab != k_offersTab || !offers) return;
    offers->SetHasShownOfferThisSession(true);
    for (const auto& offer : offers->AvailableOffers()) offers->ReportShown(*offer);
}

void UIStore::Close() {
    // Taken before the base closes the screen, so that the action can run last without reading
    // m_data again.
    const auto data = m_data;
    VorlaScreenBaseOf::Close();
    if (data && data->CloseAction) data->CloseAction();
}

void UIOfferPopup::OnWillTransitionIn() {
    VorlaScreenBase::OnWillTransitionIn();
    const PlayerOffers::Offer offer = Offers() ? Offers()->MostRecentOffer() : nullptr;
    // A null offer is handed over as well, which leaves the panel with nothing to count down or
    // buy. The return below then skips the report and the subscription.
    Find<UIOfferPanel>()->SetOffer(offer, RenderTextureArea::RenderTarget::Opponent);
    if (!offer) return;
    Offers()->ReportShown(*offer);
    // Paid for, or a parent is asked: it isn't to be had twice. One whose time is over says so and stays.
    SubscribeToEvent(GameEventCode::PlayerOffers_OfferExpired, [this, offer](const EnumValue&, const Value& gone) {
        if (gone.AsRecord<PlayerOffers::OfferData>() == offer && Offers()->TimeLeft(*offer) > TimeSpan()) Close();
    });
}

// Nobody asked for it, so a stray Return closes it instead of buying.
void UIOfferPopup::OnHasTransitionedIn() {
    m_closeButton->Select();
    VorlaScreenBase::OnHasTransitionedIn();
}
