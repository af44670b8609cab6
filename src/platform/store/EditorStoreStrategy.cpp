/*
 * Plays the part of a phone's store without any payment: it sells what is in the catalogue and
 * answers after a short delay. Init makes an object with a helper component, and requests,
 * purchases and restores run as routines on it, so Init has to come first. Their outcome reaches
 * the game through the events of the VorlaStore that was given to Init, not through return values.
 */
#include "platform/store/EditorStoreStrategy.h"

#include <stdexcept>

#include "engine/base/Log.h"
#include "engine/base/Random.h"
#include "engine/device/HostInfo.h"
#include "engine/scene/Object.h"

namespace {

class EditorStoreHelper : public Component {};
COMPONENT(EditorStoreHelper)

// Whole seconds, without the last.
auto Wait(int from, int to) { return Seconds(TheRandom().Int(from, to)); }

}  // namespace

void EditorStoreStrategy::Log(const std::string& message) const {
    if (m_verboseLogging && TheHost().kind == HostKind::Editor) LogInfo("VorlaStore[Editor] " + message);
}

void EditorStoreStrategy::Init(const VorlaStore::StoreConfiguration& configuration) {
    m_storeParent = configuration.Parent;
    m_verboseLogging = configuration.VerboseLogging;
    // The object outlives a change of scene, and its routines with it; otherwise a purchase begun
    // in one scene would get no answer in the next.
    Object& object = Object::Create("EditorStore");
    object.GetWorld().KeepAcrossScenes(object);
    m_helper = &object.Add<EditorStoreHelper>();
}

void EditorStoreStrategy::Destroy() {
    if (m_helper) ::Destroy(&m_helper->GetObject());
}

// --- Products

bool EditorStoreStrategy::AddProduct(std::shared_ptr<VorlaStore::Product> product) {
    // Copied before the move below, after which product is empty.
    const std::string id = product->m_sProductIdentifier;
    Log("Attempting to add product " + id);
    if (!IStoreStrategy::AddProduct(std::move(product))) return false;
    m_storeParent->ProductSetup(id);
    return true;
}

VorlaStore::Product* EditorStoreStrategy::GetProduct(std::string_view productId) {
    Log("Getting product " + std::string(productId));
    VorlaStore::Product* product = IStoreStrategy::GetProduct(productId);
    if (!product) Log("Product " + std::string(productId) + " doesn't exist. Call AddProduct first.");
    return product;
}

void EditorStoreStrategy::ProductPurchased(const std::string& productId) {
    // An unknown id is only logged here and still goes on to the base.
    if (!m_storeProducts.Has(productId)) Log("Can't find product " + productId);
    IStoreStrategy::ProductPurchased(productId);
}

void EditorStoreStrategy::RequestProducts(bool) {
    Log("Requesting products");
    m_helper->StartRoutine(ListProducts());
}

// Takes 1 or 2 seconds, since the 3 is left out. The flags change before StoreSetup, so that a
// listener already finds the list ready.
Routine EditorStoreStrategy::ListProducts() {
    WaitingForProductList = true;
    co_await Wait(1, 3);
    for (const auto& [id, product] : m_storeProducts)
        product->m_available = VorlaStore::Product::Availability::k_eAvailable;
    WaitingForProductList = false;
    HasProductList = true;
    m_storeParent->StoreSetup();
}

// --- Purchases

bool EditorStoreStrategy::StartPurchase(const std::string& productId) {
    m_helper->StartRoutine(Sell(productId));
    return true;
}

// The id is taken by value, because the routine goes on when the caller's string may be gone.
Routine EditorStoreStrategy::Sell(std::string productId) {
    Log("Starting purchase for product " + productId);
    m_storeParent->PurchaseStart(productId);
    co_await Wait(0, 2);
    // Looked up after the wait, so a product that was removed meanwhile fails, although
    // StartPurchase has already returned true.
    if (m_storeProducts.Has(productId)) {
        ProductPurchased(productId);
        m_storeParent->PurchaseComplete(productId, true);
    } else {
        Log("Purchase failed. Product " + productId + " doesn't exist.");
        m_storeParent->PurchaseHasFailed();
    }
}

void EditorStoreStrategy::RestorePurchases() { m_helper->StartRoutine(Restore()); }

Routine EditorStoreStrategy::Restore() {
    m_storeParent->RestoreStarted();
    co_await Seconds(1);
    bool hasAny = false;
    const VorlaStore::Catalogue products = m_storeProducts;  // whoever hears of one may add others
    for (const auto& [id, product] : products) {
        if (product->m_bIsConsumable) continue;
        hasAny = true;
        Log("Restoring IAP " + id);
        // The false marks this as no actual sale, unlike the true in Sell.
        m_storeParent->PurchaseComplete(id, false);
    }
    if (!hasAny) Log("There aren't any non-consumable IAPs to restore.");
}

void EditorStoreStrategy::FinishPendingTransactions() { throw std::logic_error("The method is not implemented."); }
void EditorStoreStrategy::FinalisePendingPurchase(const std::string&) {
    throw std::logic_error("The method is not implemented.");
}
