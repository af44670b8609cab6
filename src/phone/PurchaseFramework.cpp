/*
 * Plays an app store: it sells the products of a catalogue, keeps the orders on disk and hands
 * paid ones to the game's listener. Initialize leads to Connect, which loads catalogue and orders,
 * gives the listener the store and takes up open orders again. Buy checks the product, shows the
 * sheet and goes on to Pay, AskParent or Fail; Pay and a parent's yes both end in Deliver, where
 * the game's answer may close the order. Ownership is stored nowhere but worked out from the
 * orders by ItemOf.
 */
#include "phone/PurchaseFramework.h"

#include <algorithm>

#include "engine/base/Clock.h"
#include "engine/base/Files.h"
#include "engine/base/Guard.h"
#include "engine/base/Json.h"
#include "engine/device/Device.h"
#include "engine/device/Ids.h"
#include "engine/scene/Resources.h"
#include "phone/PhoneMessages.h"
#include "phone/PhoneWindow.h"

namespace {

const PhoneOperation k_connect{"Store.Connect"}, k_buy{"Store.Buy", 0.5}, k_askParent{"Store.AskParent", 60},
    k_tell{"Store.ShowResult"};

constexpr const char* k_keptOrders = "Store";  // between runs
constexpr double k_secondsToDeliver = 0.1;     // between the payment and the game's hearing of it
constexpr const char* k_elsewhere = "US";      // pays who lives in a country without prices of its own

struct Price {
    std::string currency, price, text;
    FIELDS(currency, price, text)
};

// assets/phone/store/catalogue.json
struct Catalogue {
    struct Product {
        std::string id;
        bool isConsumable = true;
        std::string tier;  // of its price
        std::string title, description;
        std::vector<std::string> titleArguments, descriptionArguments;
        FIELDS(id, isConsumable, tier, title, titleArguments, description, descriptionArguments)
    };
    std::vector<Product> products;
    OrderedMap<std::string, OrderedMap<std::string, Price>> prices;  // by tier and country
    FIELDS(products, prices)

    const Product* Find(const std::string& id) const {
        const auto found = std::ranges::find(products, id, &Product::id);
        return found == products.end() ? nullptr : &*found;
    }
    // Null if the tier is unknown, or has a price neither for this country nor for the fallback.
    // With prices for US and DE, a phone in FR gets the one for US.
    const Price* PriceOf(const Product& product) const {
        const auto* tier = prices.Find(product.tier);
        const Price* price = tier ? tier->Find(TheHost().country) : nullptr;
        return price || !tier ? price : tier->Find(k_elsewhere);
    }
};

// One thing bought, from the player's yes to the end of days.
struct Order {
    // AsksParent turns into Paid or Refused, and Paid into Complete once the game has taken the
    // goods. Refused and Complete are final.
    MEMBER_ENUM(State, AsksParent, Refused, Paid, Complete)
    std::string id = {}, product = {}, price = {}, account = {};
    State state = State::Paid;
    DateTime answersAt = {};  // the parent
    // The parent's answer, settled when the order is made but acted upon only at answersAt.
    bool isAllowed = true;
    FIELDS(id, product, price, account, state, answersAt, isAllowed)
};

// Wraps the list so that it converts to a map, which Keep needs for saving.
struct Orders {
    std::vector<Order> orders;
    FIELDS(orders)
};

// Store and extensions are private bases: outside code gets at them only through the pointers that
// OnInitialized hands over. Those point into this object, so the listener doesn't own them.
class SimulatedPurchaseFramework final : public PurchaseFramework, PurchaseStore, PurchaseExtensions {
public:
    explicit SimulatedPurchaseFramework(Phone& phone) : m_phone(phone) {}

    void Initialize(std::weak_ptr<PurchaseListener> listener, Configuration configuration) override {
        m_listener = std::move(listener);
        m_configuration = std::move(configuration);
        m_phone.Begin(k_connect, [this](const Outcome& outcome) { Connect(outcome); });
    }

    std::vector<StoreItem> Items() const override {
        std::vector<StoreItem> items;
        // Follows the game's list, not the catalogue: a product the catalogue lacks still appears,
        // but as unavailable.
        for (const Product& product : m_configuration.products) items.push_back(ItemOf(product.id));
        return items;
    }

    std::vector<StoreItem> History() const override {
        std::vector<StoreItem> history;
        for (const Order& order : m_orders.orders) {
            if (order.state != Order::State::Complete) continue;
            history.push_back(ItemOf(order.product));
            // ItemOf fills in a transaction only for what is owned, so consumables get theirs
            // here; their receipt stays empty.
            history.back().transactionId = order.id;
            history.back().account = order.account;
        }
        return history;
    }

    void Buy(const std::string& productId, const std::string& account) override {
        StoreItem item = ItemOf(productId);
        item.account = account;
        std::optional<PurchaseFailure> refusal = RefusalOf(item);
        if (!refusal && IsAskingPlayer()) refusal = PurchaseFailure::AlreadyBuying;
        if (!refusal && !IsOnline()) refusal = PurchaseFailure::NetworkUnavailable;
        // Even an immediate refusal goes through After, so the listener isn't called while the
        // game is still inside Buy.
        if (refusal) return m_phone.After(0, [this, item, reason = *refusal] { Fail(item, reason); });

        PhoneQuestion question{.window = "PhoneBuySheet",
                               .texts = {{"titleText", item.words->title}, {"priceText", item.words->priceText}}};
        // Nothing here resets m_sheet; IsAskingPlayer relies on the Ref giving null once the
        // window is gone.
        question.prepare = [this](PhoneWindow& window) { m_sheet = &window; };
        m_phone.Begin(k_buy, std::move(question), [this, item](const Outcome& outcome) {
            const bool isOrdered = outcome.result == PhoneResult::Succeed || outcome.code == "AskParent";
            const auto refusal = RefusalOf(ItemOf(item.id));  // an earlier order may have taken its time
            // The second check matters only if an order would follow. A cancelled or declined
            // purchase keeps its own reason.
            if (isOrdered && refusal)
                Fail(item, *refusal);
            else if (outcome.result == PhoneResult::Succeed)
                Pay(item);
            else if (outcome.code == "AskParent")
                AskParent(item);
            else
                Fail(item,
                     outcome.result == PhoneResult::Cancel
                         ? PurchaseFailure::UserCancelled
                         : EnumFromName<PurchaseFailure>(outcome.code).value_or(PurchaseFailure::PaymentDeclined));
        });
    }

    bool IsAskingPlayer() const override { return m_sheet.Get() != nullptr; }

    bool IsDeferred(const StoreItem& item) const override {
        // Works for items that came through OnPurchase, since Deliver gives them the order's id.
        // What Items returns for a waiting order has no transactionId yet.
        const Order* order = Find(item.transactionId);
        return order && order->state == Order::State::AsksParent;
    }
    void SetAppleDeferredListener(OnDeferred listener) override { m_onAppleDeferred = std::move(listener); }

private:
    bool IsOnline() const { return m_phone.GetWorld().Service<Device>().IsOnline(); }

    std::optional<PurchaseFailure> RefusalOf(const StoreItem& item) const {
        if (!item.isAvailable) return PurchaseFailure::ProductUnavailable;
        if (item.isOwned) return PurchaseFailure::AlreadyOwned;
        // Find can't give null here: ItemOf sets isAwaitingPayment only after it has found the
        // product. Consumables may be ordered again while a parent thinks.
        if (item.isAwaitingPayment && !m_catalogue.Find(item.id)->isConsumable) return PurchaseFailure::AlreadyBuying;
        return std::nullopt;
    }

    // The game may say nothing of a failure, and a parent's yes comes when nobody thinks of it any more.
    void Tell(const StoreItem& item, const std::string& key) {
        // An item without words is unknown to the store or has no price, so there is no title to
        // show.
        if (item.words) ShowToast(m_phone, k_tell, item.words->title, m_phone.Words(key), "");
    }

    void Fail(const StoreItem& item, PurchaseFailure reason) {
        if (reason != PurchaseFailure::UserCancelled) Tell(item, "PHONE_STORE_FAILED");
        if (const auto listener = m_listener.lock()) listener->OnPurchaseFailed(item, reason);
    }

    void Connect(const Outcome& outcome) {
        Load();
        const auto listener = m_listener.lock();
        if (!listener) return;
        if (outcome.result != PhoneResult::Succeed || !IsOnline()) {
            // A code that names a PurchaseFailure wins. Otherwise the reason depends on whether
            // the phone is online.
            listener->OnInitializeFailed(EnumFromName<PurchaseFailure>(outcome.code)
                                             .value_or(IsOnline() ? PurchaseFailure::PurchasingUnavailable
                                                                  : PurchaseFailure::NetworkUnavailable),
                                         "The phone's store can't be reached");
            return;
        }
        listener->OnInitialized(this, this);
        // Loops over a copy, because Deliver calls the game and changes orders on the way. It
        // comes after OnInitialized so that the game has its store before the first OnPurchase.
        for (const Order& order : std::vector(m_orders.orders)) {  // what an earlier run has left open
            if (order.state == Order::State::Paid) Deliver(order.id);
            if (order.state == Order::State::AsksParent) AwaitParent(order);
        }
    }

    // --- Orders. Each step is on the disk before anybody hears of it.

    Order& Add(const StoreItem& item, Order::State state) {
        return m_orders.orders.emplace_back(Order{.id = NewId(),
                                                  .product = item.id,
                                                  .price = item.words->priceText,
                                                  .account = item.account,
                                                  .state = state});
    }

    void Pay(const StoreItem& item) {
        const std::string id = Add(item, Order::State::Paid).id;
        // Saved before the wait: if the game closes before delivery, the order is Paid on disk and
        // Connect delivers it at the next start.
        Keep();
        m_phone.After(k_secondsToDeliver, [this, id] { Deliver(id); });
    }

    void AskParent(const StoreItem& item) {
        // The answer is drawn now and saved with its time, so it holds even if the game is closed
        // meanwhile.
        const Outcome answer = m_phone.Now(k_askParent);
        Order& order = Add(item, Order::State::AsksParent);
        // A negative delay means that none was given, and then the 60 seconds of k_askParent
        // apply.
        order.answersAt = UtcNow() + TimeSpan::FromSeconds(answer.after < 0 ? k_askParent.seconds : answer.after);
        order.isAllowed = answer.result == PhoneResult::Succeed;
        // A copy, since the game's callback below runs arbitrary code, and the reference would
        // dangle if the list grew.
        const Order kept = order;
        Keep();
        const OnDeferred& tell = TheHost().isAndroid ? m_configuration.onAndroidDeferred : m_onAppleDeferred;
        if (tell) tell(item.id);
        Tell(item, "PURCHASE_DEFERRED");
        if (TheHost().isAndroid) Deliver(kept.id);  // which the game must leave open
        AwaitParent(kept);
    }

    void AwaitParent(const Order& order) {
        // An answer that fell due while the game was closed comes at once: 60 seconds set, 300
        // gone by, gives -240, clamped to 0.
        const double seconds = (order.answersAt - UtcNow()).TotalSeconds();
        m_phone.After(std::clamp(seconds, 0.0, 86400.0), [this, id = order.id] {
            Order* asked = Find(id);
            // Looks the order up afresh and acts only if it still waits, so a second timer for the
            // same order, as after another Initialize, does nothing.
            if (!asked || asked->state != Order::State::AsksParent) return;
            asked->state = asked->isAllowed ? Order::State::Paid : Order::State::Refused;
            Keep();
            if (asked->state == Order::State::Paid) return Deliver(id);
            Fail(ItemOf(asked->product), PurchaseFailure::PaymentDeclined);
        });
    }

    void Deliver(const std::string& id) {
        const Order* order = Find(id);
        const auto listener = m_listener.lock();
        // Without a listener the order stays as it is until a later Connect. A completed one isn't
        // delivered twice, though Pay's timer and Connect may both ask for it.
        if (!listener || !order || order->state == Order::State::Complete) return;
        StoreItem item = ItemOf(order->product);
        item.transactionId = id;
        item.receipt = ReceiptOf(*order);
        item.account = order->account;
        const PurchaseAnswer answer = listener->OnPurchase(item);
        // Found again, as the old pointer wouldn't survive a growth of the list during OnPurchase.
        Order* answered = Find(id);
        // An order that still asks the parent stays open even if the game answers Complete. A paid
        // one answered with Pending stays Paid, so the next Connect delivers it again.
        if (answer != PurchaseAnswer::Complete || answered->state != Order::State::Paid) return;
        answered->state = Order::State::Complete;
        Keep();
        Tell(item, "PHONE_STORE_THANKS");
    }

    Order* Find(const std::string& id) {
        const auto found = std::ranges::find(m_orders.orders, id, &Order::id);
        return found == m_orders.orders.end() ? nullptr : &*found;
    }
    // The cast does no harm, since the other Find only searches and the result is const again.
    const Order* Find(const std::string& id) const { return const_cast<SimulatedPurchaseFramework*>(this)->Find(id); }

    // JSON in JSON in JSON, as the shop of this kind of phone writes it.
    static std::string ReceiptOf(const Order& order) {
        const std::string data = ToJson(ValueMap{{"orderId", order.id}, {"productId", order.product}});
        // The signature is just text made from the order: id "a1" gives "signed:a1". A reader has
        // to parse three times: the receipt, its Payload, and the json in that.
        const std::string payload = ToJson(ValueMap{{"json", data}, {"signature", "signed:" + order.id}});
        return ToJson(ValueMap{{"Store", TheHost().isAndroid ? "GooglePlay" : "AppleAppStore"},
                               {"TransactionID", order.id},
                               {"Payload", payload}});
    }

    StoreItem ItemOf(const std::string& productId) const {
        StoreItem item;
        item.id = productId;
        const Catalogue::Product* product = m_catalogue.Find(productId);
        const Price* price = product ? m_catalogue.PriceOf(*product) : nullptr;
        // Without a price the item carries nothing but its id and stays unavailable, which
        // RefusalOf turns into ProductUnavailable.
        if (!price) return item;
        item.words = {m_phone.Words(product->title, product->titleArguments),
                      m_phone.Words(product->description, product->descriptionArguments), price->text, price->currency,
                      price->price};
        item.isAvailable = true;
        for (const Order& order : m_orders.orders) {
            if (order.product != productId) continue;
            if (order.state == Order::State::AsksParent) item.isAwaitingPayment = true;
            const bool isBought = order.state == Order::State::Paid || order.state == Order::State::Complete;
            // Consumables are never owned, however often they were bought, and a refused order
            // leaves no trace on the item.
            if (product->isConsumable || !isBought) continue;
            item.isOwned = true;
            item.transactionId = order.id;
            item.receipt = ReceiptOf(order);
        }
        return item;
    }

    void Load() {
        // Reads once per run, so a second Initialize keeps the orders in memory. Only a catalogue
        // without products is tried again.
        if (!m_catalogue.products.empty()) return;
        Guarded("the phone's store", nullptr, [&] {
            const std::string file = AssetFolder() + "/phone/store/catalogue.json";
            ReadContentJson(TypeOf<Catalogue>(), &m_catalogue, ReadFile(file).value_or("{}"), file);
            FromValue(m_orders, m_phone.Load(k_keptOrders));
        });
    }
    // Writes the whole list each time, so it must follow every change of an order.
    void Keep() { m_phone.Save(k_keptOrders, *ToValue(m_orders).Map()); }

    Phone& m_phone;
    std::weak_ptr<PurchaseListener> m_listener;  // the game's; without it everything waits
    Configuration m_configuration;
    OnDeferred m_onAppleDeferred;
    Ref<PhoneWindow> m_sheet;
    Catalogue m_catalogue;
    Orders m_orders;
};

PHONE_SERVICE(PurchaseFramework, SimulatedPurchaseFramework)

}  // namespace
