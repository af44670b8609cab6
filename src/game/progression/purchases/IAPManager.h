#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/EventSubscriptions.h"
#include "foundation/Multicast.h"
#include "platform/store/VorlaStore.h"

// What is paid with real money: `Game::IAPManager()`. It says what the store
// sells, and buys one thing at a time.
//
//   if (!Game::IAPManager()->StartPurchase("gems.pocket")) …   // refused: nothing will be heard of it
//
// What waits for a parent's yes isn't sold again, and the player is told so.
// Screens hear how it ended from VorlaStore. A purchase that the player never
// started here may come as well: it was deferred, or the game ended meanwhile.
class IAPManager : public EventSubscriber {
public:
    static constexpr std::string_view k_noAdsProductName = "NoAds";

    std::vector<std::shared_ptr<VorlaStore::Product>> m_products;  // all that is on sale
    FIELDS_AFTER(Component, m_products)

    bool StartPurchase(const std::string& productId);
    // Those that give that game item, and aren't cheaper than Game::MinimumIAPUSDPrice.
    std::vector<const VorlaStore::Product*> GetProductsForItem(std::string_view itemName) const;
    bool HasProduct(std::string_view productId) const;
    void RestorePurchases();  // and tells the player how it has ended

    bool IsPayingCustomer() const;  // has bought anything, ever, as far as save, profile or store know
    int NumProductsPurchased() const;
    void SetNumProductsPurchased(int count);

    Multicast<const std::string& /*productId*/> PurchaseSucceeded, PurchaseFailed, PurchaseCancelled;

    void OnFocus(bool hasFocus) override;

protected:
    void Subscribe() override;

private:
    void OnPlatformInitialized();
    void OnGameInitialized();
    bool StartStorePurchase();
    void OnStoreSetup();
    void OnPurchaseComplete(const std::string& productId, bool isActualSale);
    void OnPurchaseFailed();
    void EndPurchase(Multicast<const std::string&>& event, const char* how);
    void OnRestoreFinished();
    bool OwnsAnything() const;

    std::string m_purchaseProductId;             // in progress; empty: none
    bool m_hasStarted = false;                   // the store knows of it
    bool m_purchasePossiblyInterrupted = false;  // the player has left the game meanwhile
    bool m_isRestoreAsked = false;               // by the player, who waits for its outcome
};
