/*
 * Keeps one record per currency name and brings each change of a balance through Change, which
 * updates the record, writes the preference and then tells the listeners. On waking it subscribes
 * to two sources: the preferences, after whose update the balances are read again, and the store,
 * whose completed purchases are turned into grants. Currencies have to be added after waking, and
 * their products go on to the store then. The give and spend contexts are shared state: set before
 * a grant or spend, used up by the next one that is logged.
 */
#include "platform/store/VorlaCurrency.h"

#include <algorithm>
#include <limits>

#include "engine/base/TextForms.h"
#include "platform/analytics/VorlaAnalytics.h"
#include "platform/prefs/VorlaPlayerPrefs.h"

COMPONENT(VorlaCurrency)

void VorlaCurrency::OnWake() {
    if (auto* prefs = VorlaPlayerPrefs::Get()) prefs->PrefsUpdatedEvent.Add(this, [this] { CurrencyLoadBalances(); });
    if (auto* store = VorlaStore::Get()) {
        // Restored purchases grant as well.
        store->PurchaseComplete.Add(this, [this](const std::string& id, bool) { CurrencyPurchaseComplete(id); });
    }
}

void VorlaCurrency::OnDestroy() { m_currencies.clear(); }

VorlaCurrency::Currency* VorlaCurrency::Find(std::string_view name) const {
    const auto found = m_currencies.find(name);
    return found == m_currencies.end() ? nullptr : found->second.get();
}

// Refuses before waking and for a name that is taken. The record's own balance serves as the
// fallback for a name with no stored preference, which makes it the starting amount of a new
// player.
bool VorlaCurrency::AddCurrency(const std::shared_ptr<Currency>& currency) {
    if (!HasWoken()) return false;
    currency->m_balance = VorlaPlayerPrefs::GetInt(currency->m_sName, currency->m_balance);
    if (!m_currencies.emplace(currency->m_sName, currency).second) return false;

    // The store gets a copy of each product, so it must be complete here. The game item is what
    // CurrencyPurchaseComplete later uses to find the way back from product to currency.
    for (VorlaStore::Product& product : currency->m_products) {
        product.m_sGameItem = currency->m_sName;
        product.m_bIsConsumable = true;
        if (auto* store = VorlaStore::Get()) store->AddProduct(product);
    }
    return true;
}

int32_t VorlaCurrency::GetBalance(std::string_view name) const {
    const Currency* currency = Find(name);
    return currency ? currency->m_balance : -1;
}

void VorlaCurrency::StoreBalance(const Currency& currency) const {
    VorlaPlayerPrefs::SetInt(currency.m_sName, currency.m_balance);
}

void VorlaCurrency::Change(Currency& currency, int32_t balance) {
    // The difference has to be taken before the old balance is overwritten.
    const int32_t change = balance - currency.m_balance;
    currency.m_balance = balance;
    StoreBalance(currency);
    CurrencyBalanceChanged(currency.m_sName, balance, change);
}

bool VorlaCurrency::SetBalance(std::string_view name, int32_t amount) {
    Currency* currency = Find(name);
    if (currency) Change(*currency, amount);
    return currency != nullptr;
}

void VorlaCurrency::SetCurrencyGiveContext(std::string rewardType, float bonus) {
    m_rewardType = std::move(rewardType);
    m_bonus = bonus;
}

void VorlaCurrency::SetCurrencySpendContext(std::string itemType, std::string item, float discount) {
    m_itemType = std::move(itemType);
    m_item = std::move(item);
    m_discount = discount;
}

bool VorlaCurrency::CurrencyAddToBalance(std::string_view name, int32_t amount, bool logAnalytics) {
    Currency* currency = Find(name);
    if (!currency) return false;
    constexpr int64_t k_most = std::numeric_limits<int32_t>::max();
    // Added in 64 bits so that the sum can't wrap: 2147483600 + 100 stops at 2147483647.
    // CurrencyBalanceChanged then tells a change of 47, CurrencyEarnedOrSpent the full 100.
    Change(*currency, static_cast<int32_t>(std::min(int64_t{currency->m_balance} + amount, k_most)));
    CurrencyEarnedOrSpent(currency->m_sName, amount);

    if (logAnalytics) {
        VorlaAnalytics::LogCurrencyGiven(std::string(name), amount, m_rewardType, m_bonus);
        // Back to neutral, or the next logged grant would carry this one's reason. A grant that
        // isn't logged leaves the context standing.
        SetCurrencyGiveContext({}, 1);
        VorlaAnalytics::LogCurrencyBalance(std::string(name), currency->m_balance);
    }
    return true;
}

bool VorlaCurrency::CurrencySubtractFromBalance(std::string_view name, int32_t amount, bool logAnalytics) {
    Currency* currency = Find(name);
    // Spending the whole balance is allowed: 50 of 50 leaves 0, while 51 of 50 is refused without
    // any event.
    if (!currency || currency->m_balance < amount) return false;
    Change(*currency, currency->m_balance - amount);
    CurrencyEarnedOrSpent(currency->m_sName, -amount);

    if (logAnalytics) {
        VorlaAnalytics::LogCurrencySpent(std::string(name), amount, m_itemType, m_item, m_discount);
        SetCurrencySpendContext({}, {}, 1);
        VorlaAnalytics::LogCurrencyBalance(std::string(name), currency->m_balance);
    }
    return true;
}

void VorlaCurrency::CurrencyPurchaseComplete(const std::string& productId) {
    const VorlaStore::Product* product = VorlaStore::GetProduct(productId);
    // Products that sell something other than a currency end here; bundles are handed out by
    // VorlaStore's own listener.
    if (!product || !Find(product->m_sGameItem)) return;
    SetCurrencyGiveContext(FormatText("IAP_{0}_{1}", {product->m_sGameItem, product->m_nQuantity}), 1);
    CurrencyAddToBalance(product->m_sGameItem, product->m_nQuantity, true);
}

void VorlaCurrency::CurrencyLoadBalances() {
    for (const auto& [name, currency] : m_currencies) {
        const int32_t stored = VorlaPlayerPrefs::GetInt(name);  // what isn't there any more is gone
        // Equal balances are passed over, so listeners hear just of those that differ.
        if (stored != currency->m_balance) Change(*currency, stored);
    }
}
