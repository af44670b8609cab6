#pragma once

#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/Multicast.h"
#include "foundation/VorlaSingleton.h"
#include "platform/store/VorlaStore.h"

// Balances by name, each kept as a preference of that name. It knows no limits
// and none of the game's currencies: see Currency for those.
//
// Names that were never added answer -1 or false, and change nothing.
class VorlaCurrency : public VorlaSingleton<VorlaCurrency> {
public:
    struct Currency {
        std::string m_sName;
        std::vector<VorlaStore::Product> m_products;  // that sell it
        int32_t m_balance = 0;
        FIELDS(m_sName, m_products, m_balance)

        int32_t Balance() const { return m_balance; }
        void SetBalance(int32_t balance) { m_balance = balance; }
    };

    // Inside the changing call, when the new balance is stored already.
    Multicast<const std::string& /*name*/, int32_t /*balance*/, int32_t /*change*/> CurrencyBalanceChanged;
    Multicast<const std::string& /*name*/, int32_t /*change*/> CurrencyEarnedOrSpent;  // but not set as a whole

    bool AddCurrency(const std::shared_ptr<Currency>& currency);  // with the balance that was stored
    int32_t GetBalance(std::string_view name) const;
    bool SetBalance(std::string_view name, int32_t amount);
    void StoreBalance(const Currency& currency) const;
    bool CurrencyAddToBalance(std::string_view name, int32_t amount, bool logAnalytics);
    bool CurrencySubtractFromBalance(std::string_view name, int32_t amount, bool logAnalytics);

    // Why the next reported grant or spend happens.
    void SetCurrencyGiveContext(std::string rewardType, float bonus);
    void SetCurrencySpendContext(std::string itemType, std::string item, float discount);

    void OnWake() override;
    void OnDestroy() override;

private:
    Currency* Find(std::string_view name) const;
    void Change(Currency& currency, int32_t balance);
    void CurrencyPurchaseComplete(const std::string& productId);
    void CurrencyLoadBalances();

    std::map<std::string, std::shared_ptr<Currency>, std::less<>> m_currencies;
    std::string m_rewardType;
    float m_bonus = 1;
    std::string m_itemType, m_item;
    float m_discount = 1;
};
