/*
 * Keeps the player's balances in step between VorlaCurrency, which holds the live numbers, the
 * save, the preferences and the server. Earning and spending go through AddToBalance and
 * RemoveFromBalance into VorlaCurrency, whose events come back here to copy balances into the save
 * and to count gems gained and spent. TellServer reports those counts from the preferences. Gems
 * spent in a run and promised rewards also sit in the preferences, and OnGameInitialized settles
 * them once the currencies are registered.
 */
#include "game/progression/money/Currency.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "engine/base/Log.h"
#include "engine/base/TextForms.h"
#include "engine/render/Sprite.h"
#include "foundation/EventCodes.h"
#include "game/shell/AnalyticsCollector.h"
#include "game/shell/Game.h"
#include "game/shell/Save.h"
#include "platform/backend/VorlaBackend.h"
#include "platform/prefs/VorlaPlayerPrefs.h"

COMPONENT(Currency)

namespace {

// The two counters differ in kind: claimed is a running total that isn't reduced after a report,
// while spent holds only what the server hasn't confirmed yet.
constexpr const char* k_offlineCurrencyClaimedKey = "OfflineCurrencyClaimed";
constexpr const char* k_offlineCurrencySpentKey = "OfflineCurrencySpent";
const std::string k_lifetimeEarningsKey = "LifetimeEarnings";  // asked for with each coin
constexpr const char* k_spentInRunKey = "SpentInRun";

std::string PromisedKey(const std::string& name) { return "Promised" + name; }

// Null means there is no entry, which lets callers tell a missing balance from a stored zero.
const int32_t* FindIn(const std::map<std::string, int32_t>& balances, const std::string& name) {
    const auto found = balances.find(name);
    return found == balances.end() ? nullptr : &found->second;
}

// Yields an empty view for a name that isn't in the table.
std::string_view TextOf(const Currency::NameTable& table, std::string_view name) {
    for (const auto& [currency, text] : table) {
        if (currency == name) return text;
    }
    return {};
}

}  // namespace

std::string_view Currency::ServerName(std::string_view name) { return TextOf(k_currencyServerNames, name); }
std::string_view Currency::LocalisationKey(std::string_view name) { return TextOf(k_localisationKeys, name); }

Currency::Amount Currency::Amount::operator*(int32_t factor) const { return {m_sName, m_nQuantity * factor}; }

Currency::Amount Currency::Amount::operator*(float factor) const {
    return {m_sName, static_cast<int32_t>(std::ceil(static_cast<float>(m_nQuantity) * factor))};
}

std::shared_ptr<Sprite> Currency::GetCurrencyIcon(std::string_view name) {
    return Sprite::Find("Currency" + std::string(name));
}

// --- Life

void Currency::Subscribe() {
    SubscribeTo(BootCodes::BOOT_PlatformInitialized, [this] { OnPlatformInitialized(); });
    SubscribeTo(BootCodes::BOOT_GameInitialized, [this] { OnGameInitialized(); });
}

// VorlaCurrency has to exist by the time this event comes, as it is used without a test.
// Notifications may be absent.
void Currency::OnPlatformInitialized() {
    VorlaCurrency::Get()->CurrencyBalanceChanged.Add(
        this, [this](const std::string& name, int32_t balance, int32_t) { OnCurrencyBalanceChanged(name, balance); });
    VorlaCurrency::Get()->CurrencyEarnedOrSpent.Add(this, [this](const std::string& name, int32_t change) {
        if (name == k_premium) OnGemsEarnedOrSpent(change);
    });
    if (auto* notifications = VorlaNotifications::Get()) {
        notifications->NotificationReceived.Add(
            this, [this](const VorlaNotifications::Parameters& data) { OnNotificationReceived(data); });
    }
}

void Currency::OnGameInitialized() {
    LogInfo("Currencies to add '" + std::to_string(m_Currencies.size()) + "'");
    // Leaving here also skips the refund and the promised rewards; their records stay in the
    // preferences for a later start.
    if (!VorlaCurrency::Get()) {
        LogError("[Currency] - Trying to add a currency when VorlaCurrency is not initialised!");
        return;
    }
    for (size_t i = 0; i < m_Currencies.size(); ++i) {
        VorlaCurrency::Currency& currency = *m_Currencies[i];
        LogInfo("Add currency '" + currency.m_sName + "'.");
        // The name is already in m_Currencies, so AddCurrency registers it with the service
        // without appending, and the list doesn't grow while this loop walks it.
        AddCurrency(currency.m_sName);
        currency.m_balance = std::max(currency.m_balance, 0);
        // Those of the trucks are kept in the save; it only gets what it lacks.
        if (Save* save = SaveManager::Current(); save && !IsServerControlled(currency.m_sName)) {
            save->m_currencyBalances.emplace(currency.m_sName, currency.m_balance);
        }
    }
    // Both calls pay into balances, so they have to follow the loop that registers the currencies.
    GiveBackSpentInRun();
    HandOverAllPromised();
}

// Currencies controlled by the server are copied too. AddCurrency and TakeBalancesFromSave read
// these copies back.
void Currency::OnCurrencyBalanceChanged(const std::string& name, int32_t balance) {
    if (Save* save = SaveManager::Current()) save->m_currencyBalances[name] = balance;
    VorlaPlayerPrefs::CloudSync();
}

void Currency::AddCurrency(std::string_view name) {
    auto currency = std::make_shared<VorlaCurrency::Currency>();
    currency->m_sName = name;
    // Damaged preferences load empty. The save knows what was in them.
    const Save* save = SaveManager::Current();
    // Only a missing key is repaired, and before the service gets the currency. With 500 in the
    // save and no key, 500 is written; with a key holding 120, the 120 stands. A saved zero needs
    // no repair.
    if (const auto* kept = save ? FindIn(save->m_currencyBalances, currency->m_sName) : nullptr;
        kept && *kept != 0 && !VorlaPlayerPrefs::HasKey(currency->m_sName)) {
        LogWarning("The preferences have lost the balance of '" + currency->m_sName + "'; it comes from the save");
        VorlaPlayerPrefs::SetInt(currency->m_sName, *kept);
    }
    if (auto* service = VorlaCurrency::Get()) service->AddCurrency(currency);
    const bool isListed = std::any_of(m_Currencies.begin(), m_Currencies.end(),
                                      [&](const auto& listed) { return listed->m_sName == name; });
    if (!isListed) m_Currencies.push_back(currency);
}

// The result points into the currency's own product list, so it is valid only as long as that list
// stays unchanged. An unknown currency or product gives null.
const VorlaStore::Product* Currency::GetProductForId(std::string_view name, std::string_view productId) const {
    for (const auto& currency : m_Currencies) {
        if (currency->m_sName != name) continue;
        for (const VorlaStore::Product& product : currency->m_products) {
            if (product.m_sProductIdentifier == productId) return &product;
        }
        return nullptr;
    }
    return nullptr;
}

// --- Balances

int32_t Currency::GetBalance(std::string_view name) const {
    return VorlaCurrency::Exists() ? VorlaCurrency::Get()->GetBalance(name) : 0;
}

bool Currency::SetBalance(std::string_view name, int32_t amount) {
    return PutBack(name, std::min(amount, m_maxCurrency));
}

// Only the lower bound of zero applies here, not m_maxCurrency. A balance from the save or the
// server that is above the limit is thus kept, where SetBalance would cut it.
bool Currency::PutBack(std::string_view name, int32_t amount) {
    auto* service = VorlaCurrency::Get();
    return service && service->SetBalance(name, std::max(amount, 0));
}

void Currency::MaxAllCurrencies() {
    for (const auto& currency : m_Currencies) SetBalance(currency->m_sName, m_maxCurrency);
}

// Needs a current save. A currency the save doesn't mention is set to zero.
void Currency::TakeBalancesFromSave() {
    const Save& save = *SaveManager::Current();
    for (const auto& currency : m_Currencies) {
        const int32_t* kept = FindIn(save.m_currencyBalances, currency->m_sName);
        PutBack(currency->m_sName, kept ? *kept : 0);
    }
}

bool Currency::CanAfford(const Amount& cost) const {
    return cost.Name() == k_free || GetBalance(cost.Name()) >= cost.Quantity();
}

bool Currency::Buy(const Amount& cost, PurchaseType purchaseType, const std::string& item,
                   const std::function<void()>& give, bool logAnalytics) {
    if (!CanAfford(cost)) return false;
    // Stays in scope until give has run, so that the payment and the goods belong together. give
    // is called only after the payment has succeeded or when the cost is free.
    const SavedAsOne together;
    if (!cost.IsFree() && !RemoveFromBalance(cost, purchaseType, item, logAnalytics)) return false;
    give();
    return true;
}

bool Currency::AddToBalance(Amount& amount, bool logAnalytics, bool isPurchase) {
    // Clips the amount to what fits and writes the result back for the caller. With a limit of
    // 1000, a balance of 990 and 25 to add, the quantity becomes 10 and m_originalQuantity stays
    // 25. A balance already above the limit makes room negative, which is raised to zero.
    const int64_t room = int64_t(m_maxCurrency) - GetBalance(amount.Name());
    amount.m_originalQuantity = amount.Quantity();
    if (amount.Quantity() > room) amount.SetQuantity(static_cast<int32_t>(std::max<int64_t>(0, room)));
    if (isPurchase) {
        EventRouter::Global().RouteEvent(VorlaAudioEventCode::PlayOneShotSound, SoundClipNames::Purchase);
    }
    return AddWhole(amount, logAnalytics);
}

// Adds without looking at m_maxCurrency; the clipping is done in AddToBalance.
bool Currency::AddWhole(const Amount& amount, bool logAnalytics) {
    if (amount.Name().ends_with(k_coins)) {
        // Coins coming in make the gems spent in the run final, so the record that would refund
        // them at the next start is dropped.
        KeepSpentInRun();
        VorlaPlayerPrefs::SetInt(k_lifetimeEarningsKey,
                                 VorlaPlayerPrefs::GetInt(k_lifetimeEarningsKey) + amount.Quantity());
    }
    auto* service = VorlaCurrency::Get();
    return service && service->CurrencyAddToBalance(amount.Name(), amount.Quantity(), logAnalytics);
}

bool Currency::RemoveFromBalance(const Amount& amount, PurchaseType purchaseType, const std::string& item,
                                 bool logAnalytics) {
    auto* service = VorlaCurrency::Get();
    const bool isPaid = service && service->CurrencySubtractFromBalance(amount.Name(), amount.Quantity(), false);
    // Only a payment that went through is reported. Premium, prestige, workshop and stamina have
    // fields of their own; any other currency is reported as coins together with its name.
    if (isPaid && logAnalytics && AnalyticsCollector::Exists()) {
        AnalyticsCollector::Spend spend;
        spend.purchaseType = EnumName(purchaseType);
        spend.item = item;
        const int quantity = amount.Quantity();
        if (amount.IsPremium()) {
            spend.gems = quantity;
        } else if (amount.IsPrestige()) {
            spend.prestige = quantity;
        } else if (amount.IsWorkshop()) {
            spend.workshop = quantity;
        } else if (amount.IsStamina()) {
            spend.stamina = quantity;
        } else {
            spend.coinCurrency = amount.Name();
            spend.coins = quantity;
        }
        AnalyticsCollector::Get()->CurrencySpent(spend);
    }
    EventRouter::Global().RouteEvent(VorlaAudioEventCode::PlayOneShotSound, SoundClipNames::Purchase);
    EventRouter::Global().RouteEvent(FeedbackEventCode::CurrencySpend);
    return isPaid;
}

// --- What a server hears

int32_t Currency::OfflineCurrencyClaimed() { return VorlaPlayerPrefs::GetInt(k_offlineCurrencyClaimedKey); }
void Currency::SetOfflineCurrencyClaimed(int32_t quantity) {
    VorlaPlayerPrefs::SetInt(k_offlineCurrencyClaimedKey, quantity);
}
int32_t Currency::OfflineCurrencySpent() { return VorlaPlayerPrefs::GetInt(k_offlineCurrencySpentKey); }
void Currency::SetOfflineCurrencySpent(int32_t quantity) {
    VorlaPlayerPrefs::SetInt(k_offlineCurrencySpentKey, quantity);
}

// The claimed total isn't raised here. That is left to OnGemsEarnedOrSpent, which listens for
// changes of the premium currency; counting here as well would double it.
void Currency::ClaimOfflineCurrency(int32_t quantity) { AddToBalance({k_premium, quantity}, false); }

void Currency::SpendOfflineCurrency(const Amount& amount, PurchaseType purchaseType, const std::string& item,
                                    bool logAnalytics) {
    if (RemoveFromBalance(amount, purchaseType, item, logAnalytics)) VorlaSaveManager::SaveLocal();
}

void Currency::OnGemsEarnedOrSpent(int32_t change) {
    if (change > 0) SetOfflineCurrencyClaimed(OfflineCurrencyClaimed() + change);
    // The change is negative, so subtracting it raises the count: -30 turns 10 into 40.
    if (change < 0) SetOfflineCurrencySpent(OfflineCurrencySpent() - change);
    TellServer();
}

// The server counts all gems ever claimed, but only adds up what it is told of spent ones. So the next of those wait
// until it has answered.
void Currency::TellServer() {
    if (!VorlaBackend::IsLoggedIn()) return;  // the log-in brings us back here
    const int32_t claimed = OfflineCurrencyClaimed(), spent = OfflineCurrencySpent();
    // The total is noted before sending, so later calls don't repeat it while the request is under
    // way. A rise from 50 to 80 sends 80, not 30. A failure sets the note to -1, and the next call
    // sends again.
    if (std::exchange(m_claimTold, claimed) != claimed) {
        Game::NetworkRequest(
            "api/user/claimofflinecurrency", ValueMap{{"currency", claimed}}, {},
            [this](int, const std::string&) { m_claimTold = -1; }, true, VorlaBackend::k_maxRetries);
    }
    // One report of spent gems at a time: a second one would include the unconfirmed first amount,
    // and the server would add it twice.
    if (spent == 0 || m_isTellingSpent) return;
    const auto succeed = [this, spent](const Value&) {
        m_isTellingSpent = false;
        // Only the reported part is taken off. If 30 were sent and 10 more were spent meanwhile,
        // 40 minus 30 leaves 10, which the next call reports. Setting zero would lose them.
        SetOfflineCurrencySpent(OfflineCurrencySpent() - spent);
        TellServer();
    };
    m_isTellingSpent = Game::NetworkRequest(
        "api/user/spendofflinecurrency", ValueMap{{"currency", spent}}, succeed,
        [this](int, const std::string&) { m_isTellingSpent = false; }, false, VorlaBackend::k_maxRetries);
}

void Currency::TakeGemsFromServer(int32_t balance, int32_t claimed) {
    // The server's balance lacks what it hasn't heard of yet. With a balance of 100 and 50 claimed
    // there, against 70 claimed and 5 unreported spent here, 20 minus 5 is added and gives 115. If
    // the server knows of more claims, the difference counts as zero.
    const int64_t unheard = std::max(0, OfflineCurrencyClaimed() - claimed) - int64_t{OfflineCurrencySpent()};
    constexpr int64_t k_most = std::numeric_limits<int32_t>::max();
    // The sum is made in 64 bits and clamped before the cast, so it can't overflow or go below
    // zero.
    PutBack(k_premium, static_cast<int32_t>(std::clamp<int64_t>(balance + unheard, 0, k_most)));
    // Must follow the calculation above, which needs the old local total. The local count is only
    // ever raised to the server's.
    if (claimed > OfflineCurrencyClaimed()) SetOfflineCurrencyClaimed(claimed);
    TellServer();
}

void Currency::DebugNetworkChangeCurrency(std::string_view name, int32_t delta,
                                          const std::function<void(bool)>& completion) {
    bool& isRequested = m_debugNetworkCurrencyChangeRequested[std::string(name)];
    // One request per currency at a time, and only for currencies the server controls; otherwise
    // the call ends without running completion.
    if (isRequested || !IsServerControlled(name)) return;
    // A reduction stops at the balance: with 40 left, a delta of -100 is sent as -40.
    const ValueMap payload{{"stats", ValueList{std::string(ServerName(name))}},
                           {"deltas", ValueList{std::max(delta, -GetBalance(name))}}};
    const auto end = [&isRequested, completion](bool isDone) {
        isRequested = false;
        if (completion) completion(isDone);
    };
    const auto fail = [end](int statusCode, const std::string& message) {
        end(false);
        LogError(FormatText("Currency:DebugNetworkChangeCurrency - Status Code: {0} - Error Message: {1}",
                            {statusCode, message}));
    };
    isRequested = true;  // the answer may come inside the call
    if (!Game::NetworkRequest(
            "debug/api/user/forceupgrade", payload, [end](const Value&) { end(true); }, fail, true))
        isRequested = false;
}

// Only the quantity is stored, not the currency, and GiveBackSpentInRun returns it as gems.
// Callers must therefore pass gem amounts.
void Currency::SpentInRun(const Amount& amount) {
    VorlaPlayerPrefs::SetInt(k_spentInRunKey, VorlaPlayerPrefs::GetInt(k_spentInRunKey) + amount.Quantity());
}

void Currency::KeepSpentInRun() {
    if (VorlaPlayerPrefs::HasKey(k_spentInRunKey)) VorlaPlayerPrefs::DeleteKey(k_spentInRunKey);
}

// A record still present at the start belongs to a run that brought in no coins after the
// spending. Amounts of 20 and 10 come back as one claim of 30.
void Currency::GiveBackSpentInRun() {
    const int32_t spent = VorlaPlayerPrefs::GetInt(k_spentInRunKey);
    if (spent == 0) return;
    const SavedAsOne together;
    // The record is removed before the gems are paid, so the same spending can't be refunded
    // again.
    KeepSpentInRun();
    ClaimOfflineCurrency(spent);
}

// Promises of the same currency add up under one key and stay there until HandOver pays them.
void Currency::Promise(const Amount& reward) {
    const std::string key = PromisedKey(reward.Name());
    VorlaPlayerPrefs::SetInt(key, VorlaPlayerPrefs::GetInt(key) + reward.Quantity());
}

void Currency::HandOver(const Amount& reward) {
    const std::string key = PromisedKey(reward.Name());
    const int32_t promised = VorlaPlayerPrefs::GetInt(key);
    // Never pays more than was promised. With 50 promised, handing over 30 leaves 20; another 30
    // pays the 20 and deletes the key, and a third call pays nothing.
    const int32_t quantity = std::min(promised, reward.Quantity());
    if (quantity <= 0) return;
    const SavedAsOne together;
    if (quantity == promised)
        VorlaPlayerPrefs::DeleteKey(key);
    else
        VorlaPlayerPrefs::SetInt(key, promised - quantity);
    if (reward.IsPremium())
        ClaimOfflineCurrency(quantity);
    else
        AddToBalance({reward.Name(), quantity}, false);
}

void Currency::HandOverAllPromised() {
    for (const auto& currency : m_Currencies) {
        // Asks for the full promised quantity, so the key is deleted. Without a promise this is
        // zero and HandOver returns at once.
        HandOver({currency->m_sName, VorlaPlayerPrefs::GetInt(PromisedKey(currency->m_sName))});
    }
}

void Currency::OnNotificationReceived(const VorlaNotifications::Parameters& data) {
    // Each parameter whose key is a listed currency is a gift, with the value as its quantity;
    // other parameters are only logged.
    for (const auto& [key, value] : data) {
        LogInfo("Notification parameter received: Key: " + key + " - Value: " + value);
        const auto quantity = ParseInt64(value);
        const bool isListed = std::any_of(m_Currencies.begin(), m_Currencies.end(),
                                          [&name = key](const auto& listed) { return listed->m_sName == name; });
        if (!quantity || *quantity <= 0 || !isListed) continue;  // a message gives, and never takes
        VorlaCurrency::Get()->SetCurrencyGiveContext("Notification_" + key + "_" + value, 1);
        // Capped in 64 bits before the cast, since a value such as 5000000000 doesn't fit into 32
        // bits. AddToBalance may then clip the gift to the room left, so the log line below shows
        // what was really added.
        Amount gift(key, static_cast<int32_t>(std::min<int64_t>(*quantity, m_maxCurrency)));
        AddToBalance(gift, false);
        LogInfo("  " + gift.AsString() + " " + key + " added.");
    }
}
