#pragma once

#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/Multicast.h"
#include "foundation/VorlaSingleton.h"

class IStoreStrategy;

// In-app purchases. The game says what is on sale and asks for the list; the
// phone's store adds prices and words. What then happens is told by events, on
// the main thread, whoever started it: a payment may arrive days later.
//
//   store.PurchaseComplete.Add(this, [this](const std::string& id, bool isActualSale) { … });
//
// Whoever hears PurchaseComplete or PurchaseConfirmed gives the player what was
// paid for. All of it is saved together with the purchase itself, so give it
// inside the call and not a frame later.
class VorlaStore : public VorlaSingleton<VorlaStore> {
public:
    struct Product {
        MEMBER_ENUM(Availability, k_eUnknown = -1, k_eUnavailable, k_eAvailable)
        std::string m_sProductIdentifier;
        int32_t m_nQuantity = 1;
        std::string m_sGameItem;  // what it gives: a currency, a bundle or something of the game
        bool m_bIsConsumable = false;
        std::string m_sReferencePrice;  // "0.99", in ReferenceCurrencyCode
        // As the store has them
        Availability m_available = Availability::k_eUnknown;
        std::string m_sTitle, m_sDescription;
        std::string m_sPrice, m_sCurrencySymbol, m_sCurrencyCode, m_sFormattedPrice;  // "1.99", "€", "EUR", "1,99 €"
        bool m_bHasBeenPurchased = false;
        bool m_bIsPaymentPending = false;  // a parent is asked; nobody should order it again meanwhile
        std::map<std::string, Value> m_extraData;
        FIELDS(m_sProductIdentifier, m_nQuantity, m_sGameItem, m_bIsConsumable, m_sReferencePrice, m_available,
               m_sTitle, m_sDescription, m_sPrice, m_sCurrencySymbol, m_sCurrencyCode, m_sFormattedPrice,
               m_bHasBeenPurchased, m_bIsPaymentPending)
    };
    using Catalogue = OrderedMap<std::string, std::shared_ptr<Product>>;  // by id; the game's own records

    struct Receipt {
        std::string m_sProductID, m_sTransactionID;
        std::string m_sData, m_rawData, m_sSignature;
        bool m_bSuccessful = false, m_bActualPurchase = false;
    };
    struct CurrencyAmount {
        std::string m_sName;
        int32_t m_nQuantity = 0;
        FIELDS(m_sName, m_nQuantity)
    };
    // One product that gives several currencies.
    struct Bundle {
        std::string m_sName;
        std::vector<CurrencyAmount> m_currencyAmounts;
    };
    struct StoreConfiguration {
        VorlaStore* Parent = nullptr;
        bool VerboseLogging = false;
    };

    // --- The catalogue
    Multicast<const std::string& /*productId*/> ProductSetup;
    Multicast<> StoreSetup, StoreSetupFailed;

    // --- Purchases. Confirmed follows complete, refused follows failed; a cancelled one has neither.
    Multicast<const std::string& /*productId*/> PurchaseStart, PurchaseDeferred, PurchaseRefund;
    Multicast<const Receipt&> PurchaseReceiptReceived;
    Multicast<const std::string& /*productId*/, bool /*isActualSale*/> PurchaseComplete;
    Multicast<const std::string& /*productId*/, bool /*isActualSale*/, const std::string& /*answer*/> PurchaseConfirmed;
    Multicast<> PurchaseHasFailed, PurchaseIsCancelled;
    Multicast<const std::string& /*productId*/, bool /*isActualSale*/, const std::string& /*answer*/, int /*error*/>
        PurchaseRefused;
    Multicast<> RestoreStarted, RestoreFailed, RestoreFinished;  // by then the catalogue says what is owned

    bool VerboseLogging = false;
    bool m_currencyLogs = false;
    std::string ReferenceCurrencyCode = "USD";
    FIELDS_AFTER(Component, VerboseLogging, m_currencyLogs, ReferenceCurrencyCode)

    static constexpr double k_fProductListWaitTime = 30;  // s

    // --- Answered by the strategy. Without a store they change nothing and answer false or none.
    static std::string CurrencyCode();
    static bool IsStoreSetup();
    static void RequestProductList(bool force);
    static bool StartPurchaseStoreProduct(const std::string& productId);  // whether one has started
    static void RestorePurchases();
    static void FinishPendingTransactions();
    static bool AddProduct(std::shared_ptr<Product> product);  // false when its id is there already
    static bool AddProduct(const Product& product) { return AddProduct(std::make_shared<Product>(product)); }
    static bool AddProduct(const std::string& productId, int32_t quantity, bool isConsumable);
    static const Product* GetProduct(std::string_view productId);
    static bool RemoveProduct(const std::string& productId);
    static void RemoveAllProducts();
    static const Catalogue& GetProductList();
    static bool IsPurchaseActualSale(const std::string& productId);
    static bool IsProductAvailableInStore(std::string_view productId);
    static int32_t GetProductQuantity(std::string_view productId, int32_t def);

    // Where the player pays, by the store's currency and, where several countries share that, the phone's.
    const std::string& CountryCode();

    // For the strategy: a purchase went through.
    void TransactionComplete(const std::string& productId, const std::string& transactionId,
                             const std::string& purchaseData, const std::string& signature, bool isActualSale,
                             bool succeeded);

    static void GiveOwed();  // what was paid for on another phone: PaidPurchases

    bool AddBundle(const Bundle& bundle);
    bool AddBundle(const std::string& name) { return AddBundle(Bundle{name, {}}); }
    const Bundle* GetBundle(std::string_view name) const;
    bool AddBundleCurrency(std::string_view bundleName, const std::string& currency, int32_t quantity);
    bool SetBundleCurrencyQuantity(std::string_view bundleName, std::string_view currency, int32_t quantity);

    void CurrencyLog(std::string_view format, const std::vector<Value>& arguments) const;

    VorlaStore();
    ~VorlaStore() override;
    void OnWake() override;
    void OnDestroy() override;

private:
    static IStoreStrategy* Strategy();
    std::string FindCountry() const;
    void BundlePurchaseComplete(const std::string& productId);

    std::string m_countryCode;
    std::unique_ptr<IStoreStrategy> m_storeStrategy;
    std::map<std::string, Bundle, std::less<>> m_bundles;
};
