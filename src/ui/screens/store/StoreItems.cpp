/*
 * Fills and sells the store's goods: gem packs and the no-adverts product in UIStoreScrollerItem,
 * offers in UIOfferPanel. An offer enters through SetOffer, which spreads the things of its bundle
 * over UIBundleItem slots, picks the words and starts the countdown that OnFrame keeps going. Both
 * kinds of purchase cover the screen with a PurchaseWait, but shelf goods call the IAPManager
 * directly, while an offer routes Offer_Claim and listens for the outcome. Those listeners must be
 * in place before the claim goes out, and OnClaimFinished is where they are dropped.
 */
#include "ui/screens/store/StoreItems.h"

#include <algorithm>

#include "engine/base/TextForms.h"
#include "engine/render/Sprite.h"
#include "engine/ui/UIImage.h"
#include "foundation/TimeUtils.h"
#include "game/progression/looks/CustomisationData.h"
#include "game/progression/looks/CustomisationManager.h"
#include "game/progression/money/Currency.h"
#include "game/progression/purchases/IAPManager.h"
#include "game/shell/Game.h"
#include "game/shell/Player.h"
#include "game/vehicle/Truck.h"
#include "game/vehicle/TruckLibrary.h"
#include "platform/consent/ConsentManager.h"
#include "platform/core/VorlaCore.h"
#include "platform/logging/VorlaLoggingController.h"
#include "ui/framework/PopupData.h"
#include "ui/framework/UIUtils.h"
#include "ui/framework/VorlaScreenManager.h"
#include "ui/screens/store/UIStore.h"
#include "ui/screens/tournament/TournamentPopups.h"

COMPONENT(UIStoreScrollerItem)
COMPONENT(UIBundleItem)
COMPONENT(UIOfferPanel)
COMPONENT(UIOfferScrollerItem)

PlayerOffers* Offers() { return Game::Player() ? Game::Player()->PlayerOffers() : nullptr; }

namespace {

constexpr std::string_view k_leagueMark = "league";
// Counted from zero: "offer.pvpleague." has 16 characters, so the digit stands at 16. Another
// prefix in the product ids would need another number here.
constexpr size_t k_leagueDigit = 16;  // its place in "offer.pvpleague.3"

// The id is asked first, as a name that the library doesn't know has a negative one. Callers must
// cope with null, which also comes when there is no library.
Truck* FindTruck(const std::string& name) {
    const TruckLibrary* trucks = Game::TruckLibrary();
    return trucks && trucks->GetTruckID(name) >= 0 ? trucks->GetTruck(name) : nullptr;
}

// The name of the league whose number the product bears; empty for others.
std::string LeagueOf(const std::string& productId) {
    // The length is tested as well as the word, so that reading the digit below can't run past the
    // end.
    if (productId.find(k_leagueMark) == productId.npos || productId.size() <= k_leagueDigit) return {};
    // The ids count from 1 and the enum from 0: '3' gives 2, while '0' gives -1 and so no name. A
    // digit beyond Diamond gives none either.
    const int league = productId[k_leagueDigit] - '1';
    return league < 0 || league > static_cast<int>(League::Diamond) ? "" : LeagueName(static_cast<League>(league));
}

}  // namespace

// --- Gems, and no adverts

std::vector<const VorlaStore::Product*> UIStoreScrollerItem::Products() {
    // The index of a shelf item is a place in this list, and UIStore takes its item count from it
    // too, so both must see the same order: no adverts first, then the gem packs.
    const IAPManager* manager = Game::IAPManager();
    if (!manager) return {};
    std::vector<const VorlaStore::Product*> products;
    // Whoever has paid for anything, or is age restricted, isn't offered the no-adverts product.
    // The shelf then begins with the packs.
    if (!manager->IsPayingCustomer() && !ConsentManager::Get()->AgeRestrictions().isAgeRestricted)
        products = manager->GetProductsForItem(IAPManager::k_noAdsProductName);
    for (const VorlaStore::Product* pack : manager->GetProductsForItem(Currency::k_premium)) products.push_back(pack);
    return products;
}

void UIStoreScrollerItem::OnIndexChanged(int index) {
    VorlaScrollerItem::OnIndexChanged(index);
    const auto products = Products();
    if (index < 0 || index >= static_cast<int>(products.size())) return;
    // The list was built only for this call, but the products in it belong to the manager, so the
    // pointer may be kept for the press.
    m_product = products[static_cast<size_t>(index)];
    GetObject().SetName(m_product->m_sProductIdentifier);
    const bool isPack = m_product->m_sGameItem != IAPManager::k_noAdsProductName;
    // Number, word and icon make sense for gems alone. Items are used again for other indices, so
    // they are switched both ways.
    for (const Component* part : {static_cast<Component*>(m_amountText.Get()),
                                  static_cast<Component*>(m_gemsText.Get()), static_cast<Component*>(m_gemIcon.Get())})
        SetShown(part, isPack);
    SetShown(m_noAdsText, !isPack);
    m_priceText->SetText(m_product->m_sFormattedPrice);
    // Set for packs too, as what they show when there are no pack pictures.
    m_image->SetSprite(m_noAdsImage);
    if (!isPack) return;

    m_amountText->SetText(std::to_string(m_product->m_nQuantity));
    const auto packs = Game::IAPManager()->GetProductsForItem(Currency::k_premium);
    // The place among the packs, not on the shelf: with one no-adverts product in front, shelf
    // index 2 is pack 1. Packs beyond the last picture share it, so with 4 pictures pack 5 shows
    // picture 3.
    const size_t place = static_cast<size_t>(std::ranges::find(packs, m_product) - packs.begin());
    if (!m_premiumImageList.empty())
        m_image->SetSprite(m_premiumImageList[std::min(place, m_premiumImageList.size() - 1)]);
}

void UIStoreScrollerItem::OnButtonClicked() {
    // There is no product until a valid index has come, and a second press during a purchase is
    // ignored.
    if (!m_product || m_wait.IsWaiting()) return;
    if (!VorlaCore::IsInternetAvailable()) return VorlaScreenManager::OpenPopup(PopupNames::Popup_NoNetwork);
    m_wait.Begin(m_product->m_sProductIdentifier, {});  // the store deals its shelf anew by itself
    if (!Game::IAPManager()->StartPurchase(m_product->m_sProductIdentifier)) m_wait.End();
}

// --- What is in a box

void UIBundleItem::EnableRawImage(bool isEnabled) {
    // The two pictures lie in the same slot: the raw one takes the rendered truck, the other a
    // sprite. Just one of them may show.
    SetShown(m_itemImage, !isEnabled);
    SetShown(m_itemRawImage, isEnabled);
}

void UIBundleItem::SetItem(const OfferBundle::BundleItem& item, RenderTarget target) {
    using Type = OfferBundle::ItemType;
    EnableRawImage(item.m_type == Type::Vehicle);
    // A slot may have held another kind of thing before, so the extras go off first, and the Show
    // methods turn on again what they need.
    if (Object* multiplier = m_multiplier->GetObject().Parent()) multiplier->SetActive(false);
    SetShown(m_truckIcon, false);
    SetShown(m_coins, false);
    SetShown(m_subtitle, item.m_type != Type::Vehicle);
    switch (item.m_type) {
        case Type::Vehicle: return ShowVehicle(item.m_name, target);
        case Type::Customisation: return ShowCustomisation(item.m_name);
        case Type::Currency: return ShowCurrency(item.m_name, item.m_quantity);
    }
}

void UIBundleItem::ShowVehicle(const std::string& name, RenderTarget target) {
    const Truck* truck = FindTruck(name);
    if (!truck) return;
    m_title->SetText(truck->LocalisedNameForPrestigeLevel(0));
    m_truckIcon->SetSprite(truck->GetThumbnail(0));
    // The raw image is an optional field, so a slot may lack it. The title is set by then, and
    // only the turning truck is left out.
    if (!m_itemRawImage)
        return VorlaLoggingController::LogError("UIBundleItem: Cannot display truck image without RawImage component");
    RenderTextureArea* plinth = Game::RenderTextureArea();
    if (!plinth) return;
    // The texture must be that of the same target that ShowVehicle draws into below, or the slot
    // would show another slot's truck.
    m_itemRawImage->SetTexture(target == RenderTarget::Player     ? plinth->PlayerRenderTexture()
                               : target == RenderTarget::Opponent ? plinth->OpponentRenderTexture()
                                                                  : plinth->PrestigeRenderTexture());
    plinth->ShowVehicle(name, 0, "", "", "", true, target);
}

void UIBundleItem::ShowCustomisation(const std::string& guid) {
    const CustomisationManager& looks = *Game::CustomisationManager();
    const auto item = looks.Data().GetItem(guid);
    if (!item) return;
    // The subtitle says whose item it is. Without a known truck, the item's own name and picture
    // are still shown.
    if (const Truck* truck = FindTruck(looks.GetTruckName(guid))) {
        m_subtitle->SetText(truck->LocalisedName());
        m_truckIcon->SetSprite(truck->GetThumbnail(0));
        SetShown(m_truckIcon, true);
    }
    m_title->SetText(item->LocalisedName());
    m_itemImage->SetSprite(item->Thumbnail());
}

void UIBundleItem::ShowCurrency(const std::string& name, int quantity) {
    m_title->SetText(std::to_string(quantity));
    m_itemImage->SetSprite(Currency::GetCurrencyIcon(name));
    // A name that ends in k_coins is a truck's own money, and what stands before the ending is the
    // truck's name. Other currencies are named by their localisation key, or by their raw name if
    // they have none.
    if (!name.ends_with(Currency::k_coins)) {
        const std::string key(Currency::LocalisationKey(name));
        m_subtitle->SetText(key.empty() ? name : VorlaText::Localise(key));
        return;
    }
    const Truck* truck = FindTruck(name.substr(0, name.size() - Currency::k_coins.size()));
    if (!truck) return;
    m_subtitle->SetText(truck->LocalisedName());
    SetShown(m_coins, true);
    SetShown(m_truckIcon, true);
    m_truckIcon->SetSprite(truck->GetThumbnail(0));
    // Replaces the icon that was set from the currency's name above, now that the truck is known.
    m_itemImage->SetSprite(truck->CurrencyIcon());
}

// --- An offer

void UIOfferPanel::SetOffer(const PlayerOffers::Offer& offer, RenderTextureArea::RenderTarget target) {
    // Kept even when it is null, so that OnFrame and OnBuyClicked then leave the panel alone.
    m_offer = offer;
    if (!offer) return;
    const OfferBundle* bundle = Offers()->GetOfferBundleByGuid(offer->m_guid);
    // Runs over the slots, not the things: with 3 slots and 2 things the third slot is hidden, and
    // things beyond the last slot aren't shown.
    for (size_t i = 0; i < m_items.size(); ++i) {
        const bool isThere = bundle && i < bundle->m_items.size();
        SetShown(m_items[i], isThere);
        if (isThere) m_items[i]->SetItem(bundle->m_items[i], target);
    }
    m_bonus->SetText(bundle ? bundle->m_bonus : "");
    const VorlaStore::Product* product = VorlaStore::GetProduct(offer->m_productId);
    m_price->SetText(product ? product->m_sFormattedPrice : "");
    SetWords(bundle);
    // Forgets the second of the offer before, which might be the same as this one's and would keep
    // the old text standing.
    m_secondShown = -1;
    // Must come before ShowTimeLeft, which turns the button off again for an offer that has run
    // out.
    m_buyButton->SetInteractable(true);
    ShowTimeLeft();
}

// The first case that fits wins, so a starter offer with a truck in it still gets the starter
// words. After it come seasonal, truck and league, and then the plain title.
void UIOfferPanel::SetWords(const OfferBundle* bundle) {
    const PlayerOffers& offers = *Offers();
    const auto say = [this](const std::string& title, const char* body) {
        m_title->SetText(title);
        m_body->SetText(VorlaText::Localise(body));
    };
    // Only the first thing in the box counts here. A truck further back doesn't make it a vehicle
    // offer.
    const bool isTruck =
        bundle && !bundle->m_items.empty() && bundle->m_items[0].m_type == OfferBundle::ItemType::Vehicle;
    const Truck* truck = isTruck ? FindTruck(bundle->m_items[0].m_name) : nullptr;
    if (m_offer == offers.StarterOffer()) return say(VorlaText::Localise("STARTER_OFFER_TITLE"), "STARTER_OFFER_BODY");
    if (offers.IsSeasonalOffer(*m_offer))
        return say(VorlaText::Localise("SPECIAL_OFFER_SEASONAL_TITLE"), "SEASONAL_OFFER_BODY");
    if (truck)
        return say(VorlaText::Localise("SPECIAL_OFFER_VEHICLE_TITLE", truck->LocalisedNameForPrestigeLevel(0)),
                   "SPECIAL_OFFER_BODY");
    const std::string league = LeagueOf(m_offer->m_productId);
    say(league.empty() ? VorlaText::Localise("SPECIAL_OFFER_TITLE")
                       : VorlaText::Localise("SPECIAL_OFFER_LEAGUE_TITLE", league),
        "SPECIAL_OFFER_BODY");
}

void UIOfferPanel::OnFrame() {
    if (m_offer) ShowTimeLeft();
}

void UIOfferPanel::ShowTimeLeft() {
    const TimeSpan left = Offers()->TimeLeft(*m_offer);
    const auto second = static_cast<int64_t>(left.TotalSeconds());
    // Called every frame, but the text is built anew only when the whole second changes: 61.9 and
    // 61.2 seconds both count as 61.
    if (std::exchange(m_secondShown, second) == second) return;
    if (left > TimeSpan()) {
        const auto label = [](const char* key) { return VorlaText::Localise(key); };
        m_offerEnds->SetText(VorlaText::Localise(
            "UPSELL_OFFER_ENDS",
            TimeUtils::BuildTimeString(left, label("TIME_D"), label("TIME_H"), label("TIME_M"), label("TIME_S"))));
        return;
    }
    m_offerEnds->SetText(VorlaText::Localise("OFFER_EXPIRED"));
    m_buyButton->SetInteractable(false);
}

void UIOfferPanel::OnBuyClicked() {
    if (!m_offer || m_wait.IsWaiting()) return;
    // The retry may come after the panel has gone, so it holds a Ref and tests it before it
    // presses the button again.
    if (!Game::CheckConnection(true, UINoNetworkPopupData::k_defaultTimeout,
                               [self = Ref<UIOfferPanel>(this)] {
                                   if (self) self->OnBuyClicked();
                               },
                               {}))
        return;

    // A truck unlocked in an earlier attempt must not send the player to the truck screen after
    // this one.
    m_truckUnlocked = false;
    // The offer's own events come before this one, unless nobody knows the offer yet.
    m_wait.Begin(m_offer->m_productId, [this] { OnClaimFinished(); });
    const auto hear = [this](GameEventCode event, EventHandler handler) {
        // Kept in the list rather than for the life of the panel, so that OnClaimFinished can drop
        // them all at once.
        m_eventSubscriptions.emplace_back(EventRouter::Global(), std::move(handler), std::vector<EnumValue>{event});
    };
    hear(GameEventCode::Truck_Unlocked, [this](const EnumValue&, const Value& truck) { OnTruckUnlocked(truck); });
    // Another one may have been paid for at last, and have dealt the list anew.
    hear(GameEventCode::PlayerOffers_OfferClaimed, [this, bought = m_offer](const EnumValue&, const Value& claimed) {
        if (claimed[0].AsRecord<PlayerOffers::OfferData>() == bought) OnClaimFinishedSuccess();
    });
    hear(GameEventCode::PlayerOffers_OfferClaimFailed, [this] { OnClaimFinished(); });
    EventRouter::Global().RouteEvent(UIEventCode::Offer_Claim, ValueList{RecordAsValue(m_offer), Value()});
}

void UIOfferPanel::OnTruckUnlocked(const Value& truck) {
    // Makes the new truck the chosen one before OnClaimFinishedSuccess goes to the truck
    // selection.
    Game::Player()->SetLastValidSelectedTruck(truck.AsObject<Truck>());
    m_truckUnlocked = true;
}

// Reached from the end of the wait, from a failed claim and from a successful one. It may run
// twice for one purchase, since ending a finished wait and clearing an empty list do nothing.
void UIOfferPanel::OnClaimFinished() {
    m_wait.End();
    m_eventSubscriptions.clear();
    // The panel also sits in the offer popup, where the cast gives null and there is no shelf to
    // refresh.
    if (auto* store = dynamic_cast<UIStore*>(ParentScreen())) store->RefreshContent({});
}

void UIOfferPanel::OnClaimFinishedSuccess() {
    OnClaimFinished();
    // Read and reset in one step, after the listeners are gone, so that the flag serves this
    // purchase alone.
    const bool hasNewTruck = std::exchange(m_truckUnlocked, false);
    VorlaScreenBase* popup = ParentScreen();
    // The offer popup closes after any success, the store only when there is a new truck to go and
    // see.
    if (popup && (hasNewTruck || popup->PopupName() == PopupNames::SpecialOffer_Popup)) popup->Close();
    if (hasNewTruck) EventRouter::Global().RouteEvent(VorlaUIEventCode::GoToScreen, ScreenNames::VehicleSelect);
}

void UIOfferScrollerItem::OnWake() {
    // Found before the base class wakes, so that the panel is there for whatever the base does.
    // OnIndexChanged looks for it too, in case an index comes first.
    m_offerPanel = Find<UIOfferPanel>();
    VorlaScrollerItem::OnWake();
}

void UIOfferScrollerItem::OnIndexChanged(int index) {
    VorlaScrollerItem::OnIndexChanged(index);
    if (!m_offerPanel) m_offerPanel = Find<UIOfferPanel>();
    const PlayerOffers* offers = Offers();
    if (!offers || index < 0 || index >= static_cast<int>(offers->AvailableOffers().size())) return;
    const PlayerOffers::Offer& offer = offers->AvailableOffers()[static_cast<size_t>(index)];
    GetObject().SetName(offer->m_productId);
    // Neighbours show their trucks in three textures by turns.
    m_offerPanel->SetOffer(offer, static_cast<RenderTextureArea::RenderTarget>(index % 3));
}
