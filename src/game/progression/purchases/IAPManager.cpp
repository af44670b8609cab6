/*
 * Carries a purchase from the player's request to the store's answer, and brings back what was
 * bought before. One purchase runs at a time, named by m_purchaseProductId, which is empty when
 * there is none. StartPurchase hands it to the store at once or, while the store isn't set up,
 * leaves it for OnStoreSetup. The store's events then end it as complete, failed, cancelled or
 * deferred. A completed purchase, or one found in the store's books, also cuts down the adverts.
 */
#include "game/progression/purchases/IAPManager.h"

#include <algorithm>

#include "engine/base/TextForms.h"
#include "engine/device/Device.h"
#include "foundation/EventCodes.h"
#include "game/progression/adverts/AdsManager.h"
#include "game/progression/offers/PlayerOffers.h"
#include "game/shell/Game.h"
#include "game/shell/Player.h"
#include "game/shell/Save.h"
#include "phone/PurchaseFramework.h"
#include "platform/ads/VorlaAds.h"
#include "platform/analytics/VorlaAnalytics.h"
#include "platform/core/VorlaCore.h"
#include "ui/framework/PopupData.h"
#include "ui/framework/UIUtils.h"
#include "ui/framework/VorlaScreenManager.h"

COMPONENT(IAPManager)

namespace {

void TellThatStoreIsUnavailable() {
    VorlaCore::ShowSystemDialog("", VorlaCore::Localise("APP_STORE_UNAVAILABLE_BODY"), VorlaCore::Localise("BUTTON_OK"),
                                "", [](bool) {});
}

// Who has paid sees no advert that nobody asked for.
void BeginToSpare() {
    // This can run at store setup, after a purchase and after a restore, so neither the player nor
    // the adverts manager is taken for granted.
    if (Game::Player()) Game::Player()->SetPlayerAsSpender();
    if (Game::AdsManager()) Game::AdsManager()->SuppressAdZone(AdsManager::ZoneType::AfterRace, 1);
    VorlaAds::HideBanner();
}

}  // namespace

// --- Life

void IAPManager::Subscribe() {
    SubscribeTo(BootCodes::BOOT_PlatformInitialized, [this] { OnPlatformInitialized(); });
    SubscribeTo(BootCodes::BOOT_GameInitialized, [this] { OnGameInitialized(); });
}

// Only binds handlers; the product list is asked for in OnGameInitialized. A handler bound after
// that request could miss the store's answer.
void IAPManager::OnPlatformInitialized() {
    VorlaStore& store = *VorlaStore::Get();
    store.StoreSetup.Add(this, [this] { OnStoreSetup(); });
    store.StoreSetupFailed.Add(this, [this] {
        // A purchase that was waiting for the setup ends here, or m_purchaseProductId would block
        // every later one.
        EndPurchase(PurchaseFailed, "failed");
        Device& device = GetWorld().Service<Device>();
        if (!device.IsOnline()) device.OnceOnline([] { VorlaStore::RequestProductList(false); });
    });
    store.PurchaseStart.Add(this,
                            [](const std::string& id) { VorlaCore::Log("IAPManager: purchase " + id + " started."); });
    store.PurchaseComplete.Add(this, [this](const std::string& id, bool isSale) { OnPurchaseComplete(id, isSale); });
    store.PurchaseIsCancelled.Add(this, [this] { EndPurchase(PurchaseCancelled, "cancelled"); });
    store.PurchaseHasFailed.Add(this, [this] { OnPurchaseFailed(); });
    store.PurchaseDeferred.Add(this, [this](const std::string& id) {
        if (id == m_purchaseProductId) m_purchaseProductId.clear();  // it comes when it has been paid
    });
    store.PurchaseConfirmed.Add(this, [](const std::string& id, bool, const std::string&) {
        EventRouter::Global().RouteEvent(GameEventCode::Products_StorePurchaseConfirmed, id);
    });
    store.PurchaseRefused.Add(this, [](const std::string& id, bool, const std::string& answer, int) {
        EventRouter::Global().RouteEvent(GameEventCode::Products_StorePurchaseRefused, ValueList{id, answer});
        // The phone says itself why it refuses, but not that it is silent.
        if (answer == EnumName(PurchaseFailure::Unknown)) TellThatStoreIsUnavailable();
    });
    store.RestoreFailed.Add(this, [this] {
        // A restore can also come from OnPurchaseFailed, which shows no overlay, so it is taken
        // down only if the player asked.
        if (std::exchange(m_isRestoreAsked, false)) ShowLoadingOverlay(false);
        TellThatStoreIsUnavailable();
    });
    store.RestoreFinished.Add(this, [this] { OnRestoreFinished(); });
}

void IAPManager::OnGameInitialized() {
    for (const auto& product : m_products) VorlaStore::AddProduct(product);
    VorlaStore::RequestProductList(false);
}

// Picks up the purchase that StartPurchase left waiting. The store's own failure event is raised
// on refusal, which leads through OnPurchaseFailed to EndPurchase and so frees
// m_purchaseProductId.
void IAPManager::OnStoreSetup() {
    VorlaCore::Log("IAPManager: store has been setup.");
    if (OwnsAnything()) BeginToSpare();  // on a new phone, or after a reset, nobody else knows
    // Whoever waits for it hears of a refusal as of any other failure.
    if (!m_purchaseProductId.empty() && !StartStorePurchase()) VorlaStore::Get()->PurchaseHasFailed();
}

void IAPManager::OnFocus(bool hasFocus) {
    VorlaCore::Log(std::string("IAPManager: application has focus: ") + (hasFocus ? "TRUE" : "FALSE"));
    if (hasFocus) return;
    // Set only when focus is lost, and left alone when it returns, so that OnPurchaseFailed can
    // still see that the player was away during the purchase.
    m_purchasePossiblyInterrupted = !m_purchaseProductId.empty();
    VorlaCore::Log(std::string("Currency: purchase interrupted? ") +
                   (m_purchasePossiblyInterrupted ? "TRUE" : "FALSE"));
}

// --- Buying

bool IAPManager::StartPurchase(const std::string& productId) {
    const std::string pending = m_purchaseProductId.empty() ? "NONE" : m_purchaseProductId;
    VorlaCore::Log("IAPManager: start purchase " + productId + " (m_purchaseProductId=" + pending + ")");
    if (!m_purchaseProductId.empty()) return false;
    if (const VorlaStore::Product* product = VorlaStore::GetProduct(productId);
        product && product->m_bIsPaymentPending) {
        ShowMessage({product->m_sTitle, LocalisationKeys::PURCHASE_DEFERRED});
        return false;
    }
    VorlaCore::Log("IAPManager: starting purchase of " + productId);
    // Must be set before anything is asked of the store: StartStorePurchase and OnStoreSetup both
    // read the product from here.
    m_purchaseProductId = productId;
    m_hasStarted = m_purchasePossiblyInterrupted = false;
    if (!VorlaStore::IsStoreSetup()) {
        VorlaStore::RequestProductList(false);
        // True means accepted, not started: the purchase goes to the store in OnStoreSetup.
        return true;
    }
    const bool hasStarted = StartStorePurchase();
    // No event is sent for this refusal; the caller learns of it from the false result alone.
    if (!hasStarted) m_purchaseProductId.clear();  // free for the next one
    return hasStarted;
}

// False when the store refuses.
bool IAPManager::StartStorePurchase() {
    // The flag goes up with the first attempt, so a second setup during the same purchase doesn't
    // order the product again. StartPurchase lowers it for the next one.
    if (std::exchange(m_hasStarted, true)) return true;  // the store was set up twice
    return VorlaStore::StartPurchaseStoreProduct(m_purchaseProductId);
}

void IAPManager::OnPurchaseComplete(const std::string& productId, bool isActualSale) {
    VorlaCore::Log("IAPManager: purchase " + productId +
                   " completed (isActualSale == " + (isActualSale ? "TRUE" : "FALSE") + ").");
    // Listeners run while m_purchaseProductId is still set, so a StartPurchase from one of them is
    // turned down. Completions that aren't actual sales skip this event but are counted below all
    // the same.
    if (isActualSale) PurchaseSucceeded(productId);
    SetNumProductsPurchased(NumProductsPurchased() + 1);
    BeginToSpare();
    // Another product may complete in the meantime, such as one whose payment was deferred; that
    // must not end the purchase under way.
    if (productId == m_purchaseProductId) m_purchaseProductId.clear();
}

void IAPManager::OnPurchaseFailed() {
    EndPurchase(PurchaseFailed, "failed");
    // Reading the flag also resets it, so one interruption leads to one restore at most.
    if (!std::exchange(m_purchasePossiblyInterrupted, false)) return;
    // It may have been paid all the same, while the player was elsewhere.
    VorlaCore::Log("IAPManager: request product list again as purchase flow interrupted");
    // Goes straight to the store rather than through this class's RestorePurchases, so
    // m_isRestoreAsked isn't set and the player sees no overlay or closing message.
    VorlaStore::RestorePurchases();
}

// Does nothing when no purchase is pending. The product is cleared before the event goes out, so a
// listener may start the next purchase at once.
void IAPManager::EndPurchase(Multicast<const std::string&>& event, const char* how) {
    if (m_purchaseProductId.empty()) return;
    const std::string productId = std::exchange(m_purchaseProductId, {});
    VorlaCore::Log("IAPManager: purchase " + productId + " " + how + "!");
    event(productId);
}

// --- Bringing back

void IAPManager::RestorePurchases() {
    if (!VorlaCore::IsInternetAvailable()) return TellThatStoreIsUnavailable();
    // Set before the store is called, so that an answer arriving during the call already finds it.
    m_isRestoreAsked = true;
    ShowLoadingOverlay(true);
    VorlaStore::RestorePurchases();
}

void IAPManager::OnRestoreFinished() {
    {
        const SavedAsOne together;
        if (OwnsAnything()) BeginToSpare();
        if (PlayerOffers* offers = Game::Player() ? Game::Player()->PlayerOffers() : nullptr)
            offers->RestorePurchasedOffers();
    }
    // Offers are given back after any restore, but only one that the player asked for ends with a
    // message.
    if (!std::exchange(m_isRestoreAsked, false)) return;
    ShowLoadingOverlay(false);
    ShowMessage({LocalisationKeys::STORE_RESTORE,
                 VorlaCore::Localise(OwnsAnything() ? "RESTORE_PURCHASES_MESSAGE" : "RESTORE_PURCHASES_NONE")});
}

// By the store's own books, which outlive the phone. They don't list what can be bought again.
bool IAPManager::OwnsAnything() const {
    return std::ranges::any_of(m_products,
                               [](const auto& each) { return each->m_bHasBeenPurchased && !each->m_bIsConsumable; });
}

// --- What is on sale, and to whom

std::vector<const VorlaStore::Product*> IAPManager::GetProductsForItem(std::string_view itemName) const {
    // With a minimum of 2, a product at "0.99" is left out and one at "4.99" stays. A price that
    // can't be parsed counts as not too cheap, and the no-adverts item is exempt. Without
    // analytics the minimum is 0. The pointers returned belong to m_products.
    const float minimum = VorlaAnalytics::Exists() ? Game::MinimumIAPUSDPrice() : 0;
    std::vector<const VorlaStore::Product*> products;
    for (const auto& product : m_products) {
        const auto price = ParseDouble(product->m_sReferencePrice);
        const bool isTooCheap =
            price && static_cast<float>(*price) < minimum && product->m_sGameItem != k_noAdsProductName;
        if (!isTooCheap && product->m_sGameItem == itemName) products.push_back(product.get());
    }
    return products;
}

bool IAPManager::HasProduct(std::string_view productId) const {
    return std::ranges::any_of(m_products, [&](const auto& each) { return each->m_sProductIdentifier == productId; });
}

// Any one sign is enough. The store's books still answer when the save and the profile know of no
// purchase.
bool IAPManager::IsPayingCustomer() const {
    return NumProductsPurchased() != 0 ||
           (Game::Player() && Game::Player()->HasProfileFlag(Player::ProfileFlags::Spender)) || OwnsAnything();
}

int IAPManager::NumProductsPurchased() const {
    const Save* save = SaveManager::Current();
    return save ? save->m_numProductsPurchased : 0;
}
void IAPManager::SetNumProductsPurchased(int count) {
    // Without a current save the count is dropped, and NumProductsPurchased goes on answering 0.
    if (Save* save = SaveManager::Current()) save->m_numProductsPurchased = count;
}
