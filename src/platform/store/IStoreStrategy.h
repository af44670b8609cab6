#pragma once

#include "platform/store/VorlaStore.h"

// How VorlaStore gets its goods: from the phone's store, or from nowhere in a
// run without one. It keeps the catalogue and raises the facade's events.
class IStoreStrategy {
public:
    virtual ~IStoreStrategy() = default;

    bool WaitingForProductList = false;
    bool HasProductList = false;
    bool IsWaitingForPurchaseToComplete = false;
    bool IsRestoringPurchases = false;
    bool IsFinishingPendingTransactions = false;
    virtual std::string CurrencyCode() = 0;

    virtual void Init(const VorlaStore::StoreConfiguration& configuration) = 0;
    virtual void Destroy() = 0;
    virtual bool StartPurchase(const std::string& productId) = 0;
    virtual void RestorePurchases() = 0;
    virtual void FinishPendingTransactions() = 0;
    virtual void FinalisePendingPurchase(const std::string& productId) = 0;
    virtual void RequestProducts(bool force) = 0;

    // --- The catalogue is the same for all
    virtual bool AddProduct(std::shared_ptr<VorlaStore::Product> product);
    virtual VorlaStore::Product* GetProduct(std::string_view productId);
    const VorlaStore::Catalogue& GetProductList() const { return m_storeProducts; }
    bool RemoveProduct(const std::string& productId) { return m_storeProducts.Remove(productId); }
    virtual void RemoveAllProducts() { m_storeProducts.Clear(); }
    virtual void ProductPurchased(const std::string& productId);
    bool IsPurchaseActualSale(const std::string& productId) const;

protected:
    VorlaStore::Catalogue m_storeProducts;
};
