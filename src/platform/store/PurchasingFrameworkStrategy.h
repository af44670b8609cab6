#pragma once

#include <functional>

#include "phone/PurchaseFramework.h"
#include "platform/store/IStoreStrategy.h"

// What the phone's store talks to; passes each call on to whoever wants it.
class PurchasingFrameworkListener final : public PurchaseListener {
public:
    std::function<void(PurchaseStore*, PurchaseExtensions*)> Initialized;
    std::function<void(PurchaseFailure)> InitializeFailed;
    std::function<PurchaseAnswer(const StoreItem&)> ProcessPurchase;
    std::function<void(const StoreItem&, PurchaseFailure)> PurchaseFailed;

    void OnInitialized(PurchaseStore* store, PurchaseExtensions* extensions) override {
        if (Initialized) Initialized(store, extensions);
    }
    void OnInitializeFailed(PurchaseFailure reason, const std::string& /*message*/) override {
        if (InitializeFailed) InitializeFailed(reason);
    }
    PurchaseAnswer OnPurchase(const StoreItem& item) override {
        return ProcessPurchase ? ProcessPurchase(item) : PurchaseAnswer::Pending;
    }
    void OnPurchaseFailed(const StoreItem& item, PurchaseFailure reason) override {
        if (PurchaseFailed) PurchaseFailed(item, reason);
    }
};

// Sells through the phone's store.
//
// A payment is answered "complete" only when what it bought lies on the disk,
// together with the id of the transaction. Until then the store brings it again
// at each start, and that id keeps it from being given twice.
class PurchasingFrameworkStrategy final : public IStoreStrategy {
public:
    std::string CurrencyCode() override;
    void Init(const VorlaStore::StoreConfiguration& configuration) override;
    void Destroy() override {}
    bool StartPurchase(const std::string& productId) override;
    void RestorePurchases() override;
    void FinishPendingTransactions() override;
    void FinalisePendingPurchase(const std::string&) override { IsWaitingForPurchaseToComplete = false; }
    void RequestProducts(bool force) override;
    void RemoveAllProducts() override;

private:
    void OnInitialized(PurchaseStore* store, PurchaseExtensions* extensions);
    void TakeOver(const StoreItem& item);
    void SetPaymentPending(const std::string& productId, bool isPending);
    void OnInitializeFailed(PurchaseFailure reason);
    void ProductListRequestFailed(const std::string& reason);
    Routine RestoreTransactionsFinished();
    void RestoreTransactionsFailed(const std::string& reason);
    PurchaseAnswer OnPurchase(const StoreItem& item);
    void Give(const StoreItem& item);
    void OnPurchaseFailed(const StoreItem& item, PurchaseFailure reason);
    void Fail(const std::string& productId, PurchaseFailure reason);
    void EndWaitingFor(const std::string& productId);
    PurchaseExtensions::OnDeferred HearOfDeferred();
    Routine GiveUpOnList(int request);
    Routine GiveUpOnPurchase(int purchase);
    void Log(std::string_view format, const std::vector<Value>& arguments) const;

    VorlaStore* m_storeParent = nullptr;
    bool m_verboseLogging = false;
    std::string m_sCurrencyCode;
    std::shared_ptr<PurchasingFrameworkListener> m_storeListener = std::make_shared<PurchasingFrameworkListener>();
    PurchaseStore* m_controller = nullptr;
    PurchaseExtensions* m_extensions = nullptr;
    std::string m_purchase;                     // the product that is being waited for
    int m_numRequests = 0, m_numPurchases = 0;  // tell an old wait from the present one
    bool m_isConnecting = false;
};
