#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/scene/Component.h"
#include "platform/store/VorlaStore.h"

// What is paid with real money. Nothing is on sale yet.
class IAPManager : public Component {
public:
    bool IsPayingCustomer() const { return false; }
    std::vector<const VorlaStore::Product*> GetProductsForItem(std::string_view /*item*/) const { return {}; }
    void StartPurchase(const std::string& /*productId*/) {}
    void RestorePurchases() {}
};
