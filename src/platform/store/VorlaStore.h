#pragma once

#include <map>
#include <string>
#include <string_view>

#include "foundation/Multicast.h"
#include "foundation/VorlaSingleton.h"

// In-app purchases. Without a store there are no products but those that the game adds itself.
class VorlaStore : public VorlaSingleton<VorlaStore> {
public:
    struct Product {
        std::string m_sProductIdentifier, m_sReferencePrice, m_sFormattedPrice, m_sGameItem;
        std::string m_sPrice, m_sCurrencyCode;  // as the store has them
        int m_nQuantity = 1;
        bool m_bIsConsumable = false;
    };
    struct CurrencyAmount {
        std::string m_sName;
        int32_t m_nQuantity = 0;
        FIELDS(m_sName, m_nQuantity)
    };

    struct Receipt {
        std::string m_sProductID, m_sTransactionID;
        std::string m_sData, m_rawData, m_sSignature;
        bool m_bSuccessful = false, m_bActualPurchase = false;
    };
    std::string ReferenceCurrencyCode = "USD";

    Multicast<> StoreSetup, StoreSetupFailed;
    Multicast<const Receipt&> PurchaseReceiptReceived;
    Multicast<const std::string& /*productId*/> PurchaseStart;
    Multicast<const std::string& /*productId*/, bool /*isActualSale*/> PurchaseComplete;
    Multicast<const std::string& /*productId*/> PurchaseHasFailed, PurchaseIsCancelled;

    static bool IsStoreSetup() { return false; }
    std::string CountryCode() { return {}; }  // of the player's account with the store
    static void RequestProductList(bool /*force*/) {}
    bool AddProduct(const Product& product) {  // false when its id is there already
        return m_products.emplace(product.m_sProductIdentifier, product).second;
    }
    static const Product* GetProduct(std::string_view productId) {
        if (!Exists()) return nullptr;
        const auto found = Get()->m_products.find(productId);
        return found == Get()->m_products.end() ? nullptr : &found->second;
    }
    static std::map<std::string, Product, std::less<>> GetProductList() {
        return Exists() ? Get()->m_products : std::map<std::string, Product, std::less<>>();
    }

private:
    std::map<std::string, Product, std::less<>> m_products;
};
