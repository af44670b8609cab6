// Nothing in the game uses this yet: for trying purchases where there is no store.
#pragma once

#include "platform/store/IStoreStrategy.h"

// All is for sale, and every purchase succeeds a moment later.
class EditorStoreStrategy final : public IStoreStrategy {
public:
    std::string CurrencyCode() override { return {}; }
    void Init(const VorlaStore::StoreConfiguration& configuration) override;
    void Destroy() override;
    bool StartPurchase(const std::string& productId) override;  // any id
    void RestorePurchases() override;
    void FinishPendingTransactions() override;  // throws, as does the next
    void FinalisePendingPurchase(const std::string& productId) override;
    void RequestProducts(bool force) override;
    bool AddProduct(std::shared_ptr<VorlaStore::Product> product) override;
    VorlaStore::Product* GetProduct(std::string_view productId) override;
    void ProductPurchased(const std::string& productId) override;

private:
    Routine ListProducts();
    Routine Sell(std::string productId);
    Routine Restore();
    void Log(const std::string& message) const;

    VorlaStore* m_storeParent = nullptr;
    bool m_verboseLogging = false;
    Ref<Component> m_helper;  // runs the routines
};
