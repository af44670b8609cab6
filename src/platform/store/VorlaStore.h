#pragma once

#include <map>
#include <string>
#include <string_view>

#include "foundation/Multicast.h"
#include "foundation/VorlaSingleton.h"

// In-app purchases. Without a store there are no products.
class VorlaStore : public VorlaSingleton<VorlaStore> {
public:
    struct Product {
        std::string m_sProductIdentifier, m_sReferencePrice, m_sFormattedPrice, m_sGameItem;
        int m_nQuantity = 0;
    };

    Multicast<> StoreSetup, StoreSetupFailed;
    Multicast<const std::string& /*productId*/> PurchaseStart;
    Multicast<const std::string& /*productId*/, bool /*isActualSale*/> PurchaseComplete;
    Multicast<const std::string& /*productId*/> PurchaseHasFailed, PurchaseIsCancelled;

    static bool IsStoreSetup() { return false; }
    static void RequestProductList(bool /*force*/) {}
    static const Product* GetProduct(std::string_view /*productId*/) { return nullptr; }
    static std::map<std::string, Product> GetProductList() { return {}; }
};
