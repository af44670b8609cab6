#include "game/progression/purchases/IAPManager.h"

#include <algorithm>

#include "engine/base/TextForms.h"
#include "foundation/EventCodes.h"
#include "game/progression/adverts/AdsManager.h"
#include "game/progression/offers/PlayerOffers.h"
#include "game/shell/Game.h"
#include "game/shell/Player.h"
#include "game/shell/Save.h"
#include "platform/analytics/VorlaAnalytics.h"
#include "platform/core/VorlaCore.h"

COMPONENT(IAPManager)

namespace {

void TellThatStoreIsUnavailable() {
    VorlaCore::ShowSystemDialog("", VorlaCore::Localise("APP_STORE_UNAVAILABLE_BODY"), VorlaCore::Localise("BUTTON_OK"),
                                "", [](bool) {});
}

void RestoreTrucks() {
    PlayerOffers* offers = Game::Player() ? Game::Player()->PlayerOffers() : nullptr;
    if (offers) offers->RestorePurchasedOffers();
}

}  // namespace

// --- Life

void IAPManager::Subscribe() {
    SubscribeTo(BootCodes::BOOT_PlatformInitialized, [this] { OnPlatformInitialized(); });
    SubscribeTo(BootCodes::BOOT_GameInitialized, [this] { OnGameInitialized(); });
}

void IAPManager::OnPlatformInitialized() {
    VorlaStore& store = *VorlaStore::Get();
    store.StoreSetup.Add(this, [this] {
        VorlaCore::Log("IAPManager: store has been setup.");
        // Whoever waits for it hears of a refusal as of any other failure.
        if (!m_purchaseProductId.empty() && !StartStorePurchase()) VorlaStore::Get()->PurchaseHasFailed();
    });
    store.StoreSetupFailed.Add(this, [this] { EndPurchase(PurchaseFailed, "failed"); });
    store.PurchaseStart.Add(
        this, [](const std::string& id) { VorlaCore::Log("IAPManager: purchase " + id + " started."); });
    store.PurchaseComplete.Add(this, [this](const std::string& id, bool isSale) { OnPurchaseComplete(id, isSale); });
    store.PurchaseIsCancelled.Add(this, [this] { EndPurchase(PurchaseCancelled, "cancelled"); });
    store.PurchaseHasFailed.Add(this, [this] { EndPurchase(PurchaseFailed, "failed"); });
    store.PurchaseDeferred.Add(this, [this](const std::string& id) {
        if (id == m_purchaseProductId) m_purchaseProductId.clear();  // it comes when it has been paid
    });
    store.PurchaseConfirmed.Add(this, [](const std::string& id, bool, const std::string&) {
        EventRouter::Global().RouteEvent(GameEventCode::Products_StorePurchaseConfirmed, id);
    });
    store.PurchaseRefused.Add(this, [](const std::string& id, bool, const std::string& answer, int) {
        EventRouter::Global().RouteEvent(GameEventCode::Products_StorePurchaseRefused, ValueList{id, answer});
    });
    store.RestoreFailed.Add(this, &TellThatStoreIsUnavailable);
    store.RestoreFinished.Add(this, &RestoreTrucks);
}

void IAPManager::OnGameInitialized() {
    for (const auto& product : m_products) VorlaStore::AddProduct(product);
    VorlaStore::RequestProductList(false);
}

void IAPManager::OnFocus(bool hasFocus) {
    VorlaCore::Log(std::string("IAPManager: application has focus: ") + (hasFocus ? "TRUE" : "FALSE"));
    if (hasFocus) return;
    VorlaCore::Log(std::string("Currency: purchase interrupted? ") + (m_purchaseProductId.empty() ? "FALSE" : "TRUE"));
}

// --- Buying

bool IAPManager::StartPurchase(const std::string& productId) {
    const std::string pending = m_purchaseProductId.empty() ? "NONE" : m_purchaseProductId;
    VorlaCore::Log("IAPManager: start purchase " + productId + " (m_purchaseProductId=" + pending + ")");
    if (!m_purchaseProductId.empty()) return false;
    VorlaCore::Log("IAPManager: starting purchase of " + productId);
    m_purchaseProductId = productId;
    m_hasStarted = false;
    if (!VorlaStore::IsStoreSetup()) {
        VorlaStore::RequestProductList(false);
        return true;
    }
    const bool hasStarted = StartStorePurchase();
    if (!hasStarted) m_purchaseProductId.clear();  // free for the next one
    return hasStarted;
}

// False when the store refuses.
bool IAPManager::StartStorePurchase() {
    if (std::exchange(m_hasStarted, true)) return true;  // the store was set up twice
    return VorlaStore::StartPurchaseStoreProduct(m_purchaseProductId);
}

void IAPManager::OnPurchaseComplete(const std::string& productId, bool isActualSale) {
    VorlaCore::Log("IAPManager: purchase " + productId + " completed (isActualSale == " +
                   (isActualSale ? "TRUE" : "FALSE") + ").");
    if (isActualSale) PurchaseSucceeded(productId);
    SetNumProductsPurchased(NumProductsPurchased() + 1);
    if (Game::Player()) Game::Player()->SetPlayerAsSpender();
    if (Game::AdsManager()) Game::AdsManager()->SuppressAdZone(AdsManager::ZoneType::AfterRace, 1);
    if (productId == m_purchaseProductId) m_purchaseProductId.clear();
}

void IAPManager::EndPurchase(Multicast<const std::string&>& event, const char* how) {
    if (m_purchaseProductId.empty()) return;
    const std::string productId = std::exchange(m_purchaseProductId, {});
    VorlaCore::Log("IAPManager: purchase " + productId + " " + how + "!");
    event(productId);
}

void IAPManager::RestorePurchases() {
    if (VorlaCore::IsInternetAvailable())
        RestoreTrucks();
    else
        TellThatStoreIsUnavailable();
}

// --- What is on sale, and to whom

std::vector<const VorlaStore::Product*> IAPManager::GetProductsForItem(std::string_view itemName) const {
    const float minimum = VorlaAnalytics::Exists() ? Game::MinimumIAPUSDPrice() : 0;
    std::vector<const VorlaStore::Product*> products;
    for (const auto& product : m_products) {
        const auto price = ParseDouble(product->m_sReferencePrice);
        const bool isTooCheap = price && static_cast<float>(*price) < minimum && product->m_sGameItem != k_noAdsProductName;
        if (!isTooCheap && product->m_sGameItem == itemName) products.push_back(product.get());
    }
    return products;
}

bool IAPManager::HasProduct(std::string_view productId) const {
    return std::ranges::any_of(m_products, [&](const auto& each) { return each->m_sProductIdentifier == productId; });
}

bool IAPManager::IsPayingCustomer() const {
    return NumProductsPurchased() != 0 ||
           (Game::Player() && Game::Player()->HasProfileFlag(Player::ProfileFlags::Spender));
}

int IAPManager::NumProductsPurchased() const {
    const Save* save = SaveManager::Current();
    return save ? save->m_numProductsPurchased : 0;
}
void IAPManager::SetNumProductsPurchased(int count) {
    if (Save* save = SaveManager::Current()) save->m_numProductsPurchased = count;
}
