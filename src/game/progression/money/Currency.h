#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "engine/base/Maths.h"
#include "engine/scene/Component.h"
#include "foundation/EventSubscriptions.h"
#include "platform/notifications/VorlaNotifications.h"
#include "platform/store/VorlaCurrency.h"

struct Sprite;

// The game's money: gems ("Premium"), and the coins of each truck ("MicroCoins").
// Adds to VorlaCurrency the limit of a balance, the sounds, and what analytics
// and the save hear of it.
class Currency : public EventSubscriber {
public:
    // What a spend paid for.
    MEMBER_ENUM(PurchaseType, GachaRetry, HotState, Prestige, PVPLife, Track, Upgrade, Vehicle, PVPOpponent, Respawn,
                VehicleCooldown, Workshop, HtWRetry, Debug)

    static constexpr std::string_view k_free = "Free";    // a cost that nobody pays
    static constexpr std::string_view k_coins = "Coins";  // ends the name of a truck's currency
    static constexpr std::string_view k_premium = "Premium", k_workshop = "Workshop", k_prestige = "Prestige",
                                      k_stamina = "Stamina";

    // Names under which the server keeps them, and text keys, in order.
    using NameTable = std::array<std::pair<std::string_view, std::string_view>, 4>;
    static constexpr NameTable k_currencyServerNames{{{k_premium, "hardCurrency1"},
                                                      {k_workshop, "hardCurrency2"},
                                                      {k_prestige, "hardCurrency3"},
                                                      {k_stamina, "hardCurrency4"}}};
    static constexpr NameTable k_localisationKeys{{{k_premium, "CURRENCY_GEMS"},
                                                   {k_workshop, "CURRENCY_WORKSHOP"},
                                                   {k_prestige, "CURRENCY_PRESTIGE"},
                                                   {k_stamina, "CURRENCY_FUEL"}}};
    static std::string_view ServerName(std::string_view name);       // empty for others
    static std::string_view LocalisationKey(std::string_view name);  // likewise

    struct Amount : VorlaStore::CurrencyAmount {
        Amount() = default;
        Amount(std::string_view name, int32_t quantity) : CurrencyAmount{std::string(name), quantity} {}
        static Amount Zero() { return {k_free, 0}; }

        const std::string& Name() const { return m_sName; }
        int32_t Quantity() const { return m_nQuantity; }
        void SetQuantity(int32_t quantity) { m_nQuantity = quantity; }
        int32_t OriginalQuantity() const {
            return m_originalQuantity;
        }  // asked for, before the limit cut it; -1 before

        bool IsPremium() const { return m_sName == k_premium; }
        bool IsPrestige() const { return m_sName == k_prestige; }
        bool IsWorkshop() const { return m_sName == k_workshop; }
        bool IsStamina() const { return m_sName == k_stamina; }
        bool IsFree() const { return m_sName == k_free || m_nQuantity == 0; }
        Colour Color() const { return {1, 1, 1, 1}; }
        std::string AsString() const { return std::to_string(m_nQuantity); }

        Amount operator*(int32_t factor) const;
        Amount operator*(float factor) const;  // rounds up

        int32_t m_originalQuantity = -1;
        FIELDS_AFTER(VorlaStore::CurrencyAmount, m_originalQuantity)
    };

    // Carried by events.
    struct CurrencyChangeEventData {
        std::string currencyName;
        int32_t newBalance = 0;
        int32_t balanceChange = 0;
        FIELDS(currencyName, newBalance, balanceChange)
    };

    std::vector<std::shared_ptr<VorlaCurrency::Currency>> m_Currencies;
    int32_t m_maxCurrency = 10'000'000;  // where earning ends; what was bought comes and stays above it, too
    FIELDS_AFTER(Component, m_Currencies, m_maxCurrency)

    static std::shared_ptr<Sprite> GetCurrencyIcon(std::string_view name);
    static bool IsServerControlled(std::string_view name) { return !ServerName(name).empty(); }

    void AddCurrency(std::string_view name);
    const VorlaStore::Product* GetProductForId(std::string_view name, std::string_view productId) const;
    const std::vector<std::shared_ptr<VorlaCurrency::Currency>>& Currencies() const { return m_Currencies; }

    int32_t GetBalance(std::string_view name) const;  // -1 for a currency that isn't there
    bool SetBalance(std::string_view name, int32_t amount);
    bool SetBalance(const Amount& amount) { return SetBalance(amount.Name(), amount.Quantity()); }
    void ResetBalance(std::string_view name) { SetBalance(name, 0); }
    void MaxAllCurrencies();
    void TakeBalancesFromSave();  // when another save has come, from the cloud; what it doesn't hold is 0
    bool CanAfford(const Amount& cost) const;

    // The one way to buy: takes the money, then `give` hands over the thing, and both
    // are written as one. False when the player can't pay: then nothing has happened.
    bool Buy(const Amount& cost, PurchaseType purchaseType, const std::string& item, const std::function<void()>& give,
             bool logAnalytics = true);

    // Cuts the amount to what fits under the limit, for the caller to show.
    bool AddToBalance(Amount& amount, bool logAnalytics = true, bool isPurchase = false);
    bool AddToBalance(Amount&& amount, bool logAnalytics = true, bool isPurchase = false) {
        return AddToBalance(amount, logAnalytics, isPurchase);
    }
    bool AddWhole(const Amount& amount, bool logAnalytics);  // of what was bought with real money
    bool RemoveFromBalance(const Amount& amount, PurchaseType purchaseType, const std::string& item,
                           bool logAnalytics = true);

    // Gems are earned and spent here. A server is told how many; until it knows, its balance is behind ours.
    void ClaimOfflineCurrency(int32_t quantity);
    void SpendOfflineCurrency(const Amount& amount, PurchaseType purchaseType, const std::string& item,
                              bool logAnalytics = true);
    // Of a respawn just bought, which is worth what the rest of the run brings. If the program ends before there was
    // anything, the gems come back at the next start.
    static void SpentInRun(const Amount& amount);
    static void KeepSpentInRun();  // the run has brought something, or the player has ended it
    // For what is earned now and handed over later, where the player sees it come. If the program ends in between,
    // the next start hands it over. Nothing is handed over that wasn't promised.
    static void Promise(const Amount& reward);
    void HandOver(const Amount& reward);
    static int32_t OfflineCurrencyClaimed();
    static void SetOfflineCurrencyClaimed(int32_t quantity);
    static int32_t OfflineCurrencySpent();
    static void SetOfflineCurrencySpent(int32_t quantity);
    void TakeGemsFromServer(int32_t balance, int32_t claimed);
    // Asks the server for more or fewer, never for less than nothing. One at a time for each currency.
    void DebugNetworkChangeCurrency(std::string_view name, int32_t delta, const std::function<void(bool)>& completion);

    void RenderDebug();

protected:
    void Subscribe() override;

private:
    void OnPlatformInitialized();
    void OnGameInitialized();
    void OnCurrencyBalanceChanged(const std::string& name, int32_t balance);
    void OnNotificationReceived(const VorlaNotifications::Parameters& data);
    bool PutBack(std::string_view name, int32_t amount);  // that was the player's before
    void GiveBackSpentInRun();
    void HandOverAllPromised();
    void OnGemsEarnedOrSpent(int32_t change);
    void TellServer();

    int32_t m_claimTold = -1;  // the server has heard of it, or is about to
    bool m_isTellingSpent = false;
    std::map<std::string, bool, std::less<>> m_debugNetworkCurrencyChangeRequested;
};
