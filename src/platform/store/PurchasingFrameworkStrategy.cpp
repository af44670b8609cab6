/*
 * Connects VorlaStore to the purchasing framework: it sends the catalogue to the store, copies
 * prices and ownership back into the products, and turns the store's answers into the facade's
 * events. Init sets the listener's callbacks and must come before RequestProducts, whose answer
 * brings the controller that StartPurchase needs. Restoring and finishing open purchases are no
 * requests of their own but go through the same setup of the store. Since the store may stay
 * silent, a numbered routine watches over each list request and each purchase. Goods are given in
 * OnPurchase, whether or not anybody still waits for them.
 */
#include "platform/store/PurchasingFrameworkStrategy.h"

#include "engine/base/Files.h"
#include "engine/base/Json.h"
#include "engine/base/TextForms.h"
#include "engine/device/HostInfo.h"
#include "phone/Phone.h"
#include "platform/backend/ICloudProfileManager.h"
#include "platform/core/VorlaCore.h"
#include "platform/save/PaidPurchases.h"
#include "platform/save/VorlaSaveManager.h"

namespace {

// Real seconds that a purchase may take. What the store asks the player meanwhile takes as long as it takes.
constexpr double k_longestSilence = 30;

// "€1,99" -> "€", "1,99 €" -> " €"; the fallback where the price is only a number.
std::string SymbolOf(const std::string& price, const std::string& fallback) {
    constexpr const char* k_digits = "0123456789";
    if (price.empty()) return fallback;
    const size_t first = price.find_first_of(k_digits), last = price.find_last_of(k_digits);
    // A price without digits comes here too, as first is then npos: "Free" is returned whole. With
    // "4.99" first is 0 and nothing follows the last digit, so the fallback is used.
    if (first != 0) return price.substr(0, first);
    return last + 1 < price.size() ? price.substr(last + 1) : fallback;
}

struct ReceiptData {
    std::string data, signature;
};
// The receipt is JSON within JSON: Payload is a text that has to be parsed again to get at the
// signed data and its signature. Receipts of other stores give two empty strings, as does one that
// can't be read.
ReceiptData ReadReceipt(const std::string& text) {
    if (text.empty()) return {};
    try {
        const Value receipt = ParseJson(text);
        if (receipt["Store"].AsText() != "GooglePlay") return {};
        const Value payload = ParseJson(receipt["Payload"].AsText());
        return {payload["json"].AsText(), payload["signature"].AsText()};
    } catch (const std::exception& error) {
        LogWarning(std::string("The receipt of a purchase can't be read: ") + error.what());
        return {};  // the payment counts all the same
    }
}

}  // namespace

void PurchasingFrameworkStrategy::Log(std::string_view format, const std::vector<Value>& arguments) const {
    if (m_verboseLogging) LogInfo("VorlaStore[Shopwire]: " + FormatText(format, arguments));
}

// --- The list of products

void PurchasingFrameworkStrategy::Init(const VorlaStore::StoreConfiguration& configuration) {
    m_storeParent = configuration.Parent;
    m_verboseLogging = configuration.VerboseLogging;
    // The callbacks hold a bare this, so the strategy has to live as long as the listener may call
    // them.
    m_storeListener->Initialized = [this](auto* store, auto* extensions) { OnInitialized(store, extensions); };
    m_storeListener->InitializeFailed = [this](PurchaseFailure reason) { OnInitializeFailed(reason); };
    m_storeListener->ProcessPurchase = [this](const StoreItem& item) { return OnPurchase(item); };
    m_storeListener->PurchaseFailed = [this](const StoreItem& item, auto reason) { OnPurchaseFailed(item, reason); };
}

void PurchasingFrameworkStrategy::RequestProducts(bool force) {
    // With force a new attempt starts even while one is running. Without it a second call is
    // dropped, and the answer to the first serves both.
    if (force) WaitingForProductList = HasProductList = m_isConnecting = false;
    if (m_isConnecting) return;
    m_isConnecting = true;

    PurchaseFramework::Configuration configuration;
    for (const auto& [id, product] : m_storeProducts) configuration.products.push_back({id, product->m_bIsConsumable});
    // Android takes this listener with the configuration; Apple's can be set only through the
    // extensions, in OnInitialized.
    configuration.onAndroidDeferred = HearOfDeferred();
    m_storeParent->GetWorld().Service<Phone>().Get<PurchaseFramework>().Initialize(m_storeListener, configuration);
    m_storeParent->StartRoutine(GiveUpOnList(++m_numRequests));
}

Routine PurchasingFrameworkStrategy::GiveUpOnList(int request) {
    co_await RealSeconds(VorlaStore::k_fProductListWaitTime);
    // The number keeps an old timer from ending a newer attempt: if request 2 was forced while 1
    // was running, the timer of 1 finds m_numRequests at 2 and does nothing.
    if (m_isConnecting && request == m_numRequests) ProductListRequestFailed("no answer");
}

void PurchasingFrameworkStrategy::OnInitialized(PurchaseStore* store, PurchaseExtensions* extensions) {
    m_controller = store;
    m_extensions = extensions;
    if (!store || !extensions) return ProductListRequestFailed("no store");

    // Prices and ownership are taken over before StoreSetup, so that its listeners see products
    // that are filled in.
    for (const StoreItem& item : store->Items()) TakeOver(item);
    extensions->SetAppleDeferredListener(HearOfDeferred());
    m_isConnecting = false;
    // StartPurchase clears IsRestoringPurchases, and a listener of StoreSetup may call it. The
    // copy sees to it that RestoreFinished still follows RestoreStarted.
    const bool isRestoring = IsRestoringPurchases;  // a purchase that begins now ends that
    m_storeParent->StoreSetup();
    WaitingForProductList = false;
    HasProductList = true;
    if (isRestoring) m_storeParent->StartRoutine(RestoreTransactionsFinished());

    std::vector<PaidPurchases::Purchase> history;
    for (const StoreItem& item : store->History()) history.push_back({item.transactionId, item.id, item.account});
    PaidPurchases::HearOfStore(history);
    // Comes last, because what is owed can be given only once the products are known.
    VorlaStore::GiveOwed();
}

void PurchasingFrameworkStrategy::TakeOver(const StoreItem& item) {
    VorlaStore::Product* product = GetProduct(item.id);
    if (!product) return;
    using Availability = VorlaStore::Product::Availability;
    // An item without a title or a price text can't be shown for sale. It gets no ProductSetup,
    // and texts from an earlier answer stay as they were.
    if (!item.words || item.words->title.empty() || item.words->priceText.empty()) {
        product->m_available = Availability::k_eUnavailable;
        return;
    }
    const StoreItem::Words& words = *item.words;
    product->m_available = item.isAvailable ? Availability::k_eAvailable : Availability::k_eUnavailable;
    product->m_sTitle = words.title;
    product->m_sDescription = words.description;
    product->m_sPrice = words.price;
    product->m_sCurrencyCode = words.currencyCode;
    product->m_sFormattedPrice = words.priceText;
    product->m_sCurrencySymbol = SymbolOf(words.priceText, words.currencyCode);
    product->m_bHasBeenPurchased = item.isOwned;
    product->m_bIsPaymentPending = item.isAwaitingPayment;
    // Raised after the fields are set, since whoever hears it will read them from the product.
    m_storeParent->ProductSetup(item.id);
}

void PurchasingFrameworkStrategy::OnInitializeFailed(PurchaseFailure reason) {
    LogError("VorlaStore[Shopwire]: Initialize Failed error = " + EnumName(reason));
    ProductListRequestFailed(EnumName(reason));
}

void PurchasingFrameworkStrategy::ProductListRequestFailed(const std::string& reason) {
    VorlaCore::Log("VorlaStore: ProductListRequestFailed");
    m_isConnecting = false;
    m_storeParent->StoreSetupFailed();
    WaitingForProductList = false;
    // A restore hangs on the list request, so it fails along with it; otherwise it would stay open
    // for good.
    if (IsRestoringPurchases) RestoreTransactionsFailed(reason);
}

void PurchasingFrameworkStrategy::FinishPendingTransactions() {
    IsFinishingPendingTransactions = true;
    // The flag is set even when the catalogue is empty, but then there is nothing to ask the store
    // about.
    if (m_storeProducts.IsEmpty()) return;
    WaitingForProductList = true;
    HasProductList = false;
    RequestProducts(false);
}

void PurchasingFrameworkStrategy::RemoveAllProducts() {
    IStoreStrategy::RemoveAllProducts();
    WaitingForProductList = HasProductList = false;
}

std::string PurchasingFrameworkStrategy::CurrencyCode() {
    // The first product speaks for the whole catalogue. Until the store has filled in its code the
    // result is empty, and the next call tries again; once found, it is kept.
    if (m_sCurrencyCode.empty() && !m_storeProducts.IsEmpty())
        m_sCurrencyCode = m_storeProducts.begin()->second->m_sCurrencyCode;
    return m_sCurrencyCode;
}

// --- What was bought on another phone, or before a reset

// The store says what is owned whenever it is set up, so it is asked once more.
void PurchasingFrameworkStrategy::RestorePurchases() {
    // Set before the request, because both outcomes of it look at this flag to close the restore.
    // If a connection is already under way, its answer closes it.
    IsRestoringPurchases = true;
    m_storeParent->RestoreStarted();
    RequestProducts(false);
}

Routine PurchasingFrameworkStrategy::RestoreTransactionsFinished() {
    co_await NextFrame();  // what is paid, but not given yet, comes first
    VorlaCore::Log("VorlaStore: RestoreTransactionsFinished");
    IsRestoringPurchases = false;
    m_storeParent->RestoreFinished();
}

void PurchasingFrameworkStrategy::RestoreTransactionsFailed(const std::string& reason) {
    VorlaCore::Log("VorlaStore: RestoreTransactionsFailed: " + reason);
    IsRestoringPurchases = false;
    m_storeParent->RestoreFailed();
}

// --- Buying

bool PurchasingFrameworkStrategy::StartPurchase(const std::string& productId) {
    // A purchase ends a running restore, so a list that fails later raises no RestoreFailed any
    // more.
    IsRestoringPurchases = false;
    if (!GetProduct(productId)) {
        LogError("Product " + productId + " isn't available in the store. Call AddProduct to add it.");
        return false;
    }
    if (!m_controller) {
        LogError("Product " + productId + " can't be bought before the store is set up");
        return false;
    }
    // The two refusals above are only logged and returned as false; this one also raises the
    // events of a failed purchase.
    if (PaidPurchases::IsSomebodyElses()) {
        Fail(productId, PurchaseFailure::Unknown);
        return false;
    }
    VorlaCore::Log("VorlaStore: Start purchase of product: " + productId);
    m_controller->Buy(productId, PaidPurchases::Account());
    IsWaitingForPurchaseToComplete = true;
    m_purchase = productId;
    m_storeParent->StartRoutine(GiveUpOnPurchase(++m_numPurchases));
    m_storeParent->PurchaseStart(productId);
    return true;
}

// A store that says nothing would hold up every later purchase. A late payment is still welcome.
Routine PurchasingFrameworkStrategy::GiveUpOnPurchase(int purchase) {
    // Counts seconds of silence, not of the whole purchase. While the store is asking the player,
    // -1 becomes 0 with the next ++, so after the last question there are again 30 full seconds.
    for (double silence = 0; silence < k_longestSilence; ++silence) {
        co_await RealSeconds(1);
        // Ends when the answer is there or a newer purchase has begun, which has a routine of its
        // own.
        if (!IsWaitingForPurchaseToComplete || purchase != m_numPurchases) co_return;
        if (m_controller->IsAskingPlayer()) silence = -1;
    }
    LogWarning("VorlaStore: no answer to the purchase of " + m_purchase);
    // This ends only the waiting. OnPurchase doesn't ask whether anybody waits, so a payment that
    // arrives later is still given.
    Fail(m_purchase, PurchaseFailure::Unknown);
}

void PurchasingFrameworkStrategy::EndWaitingFor(const std::string& productId) {
    // While gems.chest is being bought, a late answer for gems.pocket leaves the flag alone.
    if (productId == m_purchase) IsWaitingForPurchaseToComplete = false;  // and not for what comes late
}

PurchaseExtensions::OnDeferred PurchasingFrameworkStrategy::HearOfDeferred() {
    // The store may call this long after it was handed over, so it holds a Ref to VorlaStore and
    // tests that before it touches this.
    return [this, store = Ref<VorlaStore>(m_storeParent)](const std::string& id) {
        if (!store) return;  // nor is this one
        SetPaymentPending(id, true);
        EndWaitingFor(id);
        store->PurchaseDeferred(id);
    };
}

void PurchasingFrameworkStrategy::SetPaymentPending(const std::string& productId, bool isPending) {
    if (VorlaStore::Product* product = GetProduct(productId)) product->m_bIsPaymentPending = isPending;
}

// Hears of new purchases, late ones and those the store repeats. Complete lets the store close the
// purchase; Pending leaves it open, so that the store brings it again. Each check that can't be
// met yet therefore answers Pending, before anything is given.
PurchaseAnswer PurchasingFrameworkStrategy::OnPurchase(const StoreItem& item) {
    SetPaymentPending(item.id, item.isAwaitingPayment);
    // Not paid yet, so nothing is given, but the wait ends, as the approval may take days.
    if (TheHost().isAndroid && m_extensions && m_extensions->IsDeferred(item)) {
        EndWaitingFor(item.id);
        return PurchaseAnswer::Pending;
    }
    const PaidPurchases::Purchase purchase{item.transactionId, item.id, item.account};
    if (!PaidPurchases::IsOurs(purchase)) return PurchaseAnswer::Pending;  // until its player is back
    if (ICloudProfileManager::Exists() && ICloudProfileManager::Get()->IsCopyOfDeletedAccount())
        return PurchaseAnswer::Pending;  // until he has begun anew
    // The store repeats a transaction that was answered with Pending. If it is already entered,
    // its goods aren't given twice, and only the check of the disk is made again.
    if (!PaidPurchases::Has(item.transactionId)) {
        // Goods and transaction belong in one save: with only the first, a repeat would give them
        // twice, with only the second, never. The block closes before IsOnDisk looks at the file.
        const SavedAsOne together;
        Give(item);
        PaidPurchases::Add(purchase);
    }
    EndWaitingFor(item.id);
    // Complete must wait for the disk. If the store closed the purchase earlier, a crash before
    // the write would lose what was paid for.
    if (PaidPurchases::IsOnDisk(item.transactionId)) return PurchaseAnswer::Complete;
    LogError("VorlaStore: the purchase " + item.transactionId + " isn't saved yet; the store keeps it until it is");
    return PurchaseAnswer::Pending;
}

void PurchasingFrameworkStrategy::Give(const StoreItem& item) {
    // Asked once before the events, so that all three report the same, whatever their listeners
    // change.
    const bool isActualSale = IsPurchaseActualSale(item.id);
    const ReceiptData receipt = ReadReceipt(item.receipt);
    m_storeParent->TransactionComplete(item.id, item.transactionId, receipt.data, receipt.signature, isActualSale,
                                       true);
    m_storeParent->PurchaseComplete(item.id, isActualSale);
    m_storeParent->PurchaseConfirmed(item.id, isActualSale, receipt.data);
}

void PurchasingFrameworkStrategy::OnPurchaseFailed(const StoreItem& item, PurchaseFailure reason) {
    Log("Purchase Failed error = {0}", {EnumName(reason)});
    // Updated before the return below, since the state of the payment counts even if nobody waits
    // for this purchase.
    SetPaymentPending(item.id, item.isAwaitingPayment);
    // Nobody waits for a parent's no, or for one that was given up long ago.
    if (!IsWaitingForPurchaseToComplete || item.id != m_purchase) return;
    // A player who changes his mind is no failure: he gets PurchaseIsCancelled, without
    // PurchaseHasFailed or PurchaseRefused.
    if (reason != PurchaseFailure::UserCancelled) return Fail(item.id, reason);
    VorlaCore::Log("VorlaStore: PurchaseCancelled: " + EnumName(reason));
    EndWaitingFor(item.id);
    m_storeParent->PurchaseIsCancelled();
}

void PurchasingFrameworkStrategy::Fail(const std::string& productId, PurchaseFailure reason) {
    VorlaCore::Log("VorlaStore: PurchaseFailed: " + EnumName(reason));
    // Before the events, so that their listeners no longer find this purchase open. A wait for
    // another product goes on.
    EndWaitingFor(productId);
    m_storeParent->PurchaseHasFailed();
    m_storeParent->PurchaseRefused(productId, IsPurchaseActualSale(productId), EnumName(reason),
                                   static_cast<int>(reason));
}
