#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "engine/base/Enum.h"

// Why a purchase, or the way to the store, came to nothing.
ENUM(PurchaseFailure, Unknown, UserCancelled, PaymentDeclined, ProductUnavailable, AlreadyOwned, AlreadyBuying,
     NetworkUnavailable, PurchasingUnavailable, NoProductsAvailable)

// What the game answers for a paid product. Whatever isn't answered with Complete
// is the player's money without goods: it comes again at every start.
ENUM(PurchaseAnswer, Complete, Pending)

struct StoreItem {
    struct Words {
        std::string title, description, priceText;  // in the phone's language, as its country writes prices
        std::string currencyCode, price;            // "EUR", "0.99"
    };
    std::string id;
    std::optional<Words> words;  // none: the store doesn't know it
    bool isAvailable = false, isOwned = false;
    bool isAwaitingPayment = false;      // ordered, but a parent hasn't answered yet
    std::string transactionId, receipt;  // of the purchase, if there is one; the receipt is a JSON text
    std::string account;                 // that has ordered it, if Buy was told
};

// Who talks to the game's side of a purchase: all of it comes on the main thread, in a later frame.
class PurchaseStore;
class PurchaseExtensions;
class PurchaseListener {
public:
    virtual ~PurchaseListener() = default;
    virtual void OnInitialized(PurchaseStore* store, PurchaseExtensions* extensions) = 0;
    virtual void OnInitializeFailed(PurchaseFailure reason, const std::string& message) = 0;
    virtual PurchaseAnswer OnPurchase(const StoreItem& item) = 0;  // new ones, and those from before
    virtual void OnPurchaseFailed(const StoreItem& item, PurchaseFailure reason) = 0;  // or a parent has said no
};

class PurchaseStore {
public:
    virtual ~PurchaseStore() = default;
    virtual std::vector<StoreItem> Items() const = 0;
    // What was bought on this phone and completed, as far as the store still knows: many forget what was used up.
    virtual std::vector<StoreItem> History() const = 0;
    virtual void Buy(const std::string& productId, const std::string& account) = 0;
    virtual bool IsAskingPlayer() const = 0;  // its sheet lies over the game
};

// What only one of the two kinds of phones has; both are always there to be asked.
class PurchaseExtensions {
public:
    using OnDeferred = std::function<void(const std::string& productId)>;
    virtual ~PurchaseExtensions() = default;
    virtual bool IsDeferred(const StoreItem& item) const = 0;        // Android: bought, but not paid yet
    virtual void SetAppleDeferredListener(OnDeferred listener) = 0;  // the other one
};

// The phone's store for goods within an app. Here the player pays at a sheet that
// says that nothing is charged. Prices stand in assets/phone/store/catalogue.json,
// what was bought in Store.json of the phone's folder, which a reset of the game
// leaves alone.
//
// What can be owned once is sold once, and isn't ordered again while a parent
// thinks about it.
//
// By the phone's script "Store.Connect" may fail with a PurchaseFailure, and
// "Store.Buy" with one or with AskParent. Then "Store.AskParent" says what the
// parent answers and when, also while the game is closed.
class PurchaseFramework {
public:
    struct Product {
        std::string id;
        bool isConsumable = true;  // can be bought again
    };
    struct Configuration {
        std::vector<Product> products;
        PurchaseExtensions::OnDeferred onAndroidDeferred;
    };
    virtual ~PurchaseFramework() = default;
    // A second time takes the place of the first.
    virtual void Initialize(std::weak_ptr<PurchaseListener> listener, Configuration configuration) = 0;
};
