// Nothing in the game uses this yet: for importing gifts from a spreadsheet.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "game/progression/money/Currency.h"

// Gifts as a spreadsheet lists them, a row each: after how long which coins and
// gems. The gifts of the game come from GiftManager.
class GiftItem {
public:
    static constexpr int32_t k_minimumIndex = 0, k_minimumTime = 0, k_minimumCurrency = 0;
    using Cell = std::optional<Currency::Amount>;

    int32_t m_time = k_minimumTime;
    Cell m_microCurrency, m_monsterRodCurrency, m_apcCurrency, m_buggyCurrency, m_tankCurrency, m_bouncerCurrency,
        m_bigRigCurrency, m_openClassicCurrency, m_premiumCurrency;
    FIELDS(m_time, m_microCurrency, m_monsterRodCurrency, m_apcCurrency, m_buggyCurrency, m_tankCurrency,
           m_bouncerCurrency, m_bigRigCurrency, m_openClassicCurrency, m_premiumCurrency)

    int32_t Time() const { return m_time; }
    // From the text of a cell; an empty one holds nothing.
    void SetMicroCurrency(const std::string& cell) { Set(m_microCurrency, "MicroCoins", cell); }
    void SetMonsterRodCurrency(const std::string& cell) { Set(m_monsterRodCurrency, "MonsterRodCoins", cell); }
    void SetAPCCurrency(const std::string& cell) { Set(m_apcCurrency, "APCCoins", cell); }
    void SetBuggyCurrency(const std::string& cell) { Set(m_buggyCurrency, "BuggyCoins", cell); }
    void SetTankCurrency(const std::string& cell) { Set(m_tankCurrency, "TankCoins", cell); }
    void SetBouncerCurrency(const std::string& cell) { Set(m_bouncerCurrency, "BouncerCoins", cell); }
    void SetBigRigCurrency(const std::string& cell) { Set(m_bigRigCurrency, "BigRigCoins", cell); }
    void SetOpenClassicCurrency(const std::string& cell) { Set(m_openClassicCurrency, "OpenClassicCoins", cell); }
    void SetPremiumCurrency(const std::string& cell) { Set(m_premiumCurrency, Currency::k_premium, cell); }

    const Currency::Amount* GetCurrency(std::string_view name) const;
    const Currency::Amount* GetSoftCurrency() const;  // the first coins that there are any of
    const Currency::Amount* GetPremiumCurrency() const { return GetCurrency(Currency::k_premium); }
    std::string GetRewardString(bool useFontSymbols) const;  // "40 MicroCoins, 5 Premium"

private:
    static void Set(Cell& cell, std::string_view currency, const std::string& text);
    std::vector<const Cell*> Cells() const;  // in the order of the columns
};

struct GiftList {  // one worksheet
    std::vector<GiftItem> m_items;
    FIELDS(m_items)

    void SetEntries(std::vector<GiftItem> entries) { m_items = std::move(entries); }
    int GiftCount() const { return static_cast<int>(m_items.size()); }
    const GiftItem* GetItem(int index) const;  // the first one for negative ones, none behind the end
    int32_t GetTime(int index) const;
    const Currency::Amount* GetCurrency(int index, std::string_view currencyName) const;
    int GetNextIndex(int index) const { return index < GiftCount() - 1 ? index + 1 : index; }
    int GetPreviousIndex(int index) const { return index > 0 ? index - 1 : index; }
};

struct GiftData {
    std::vector<GiftList> m_giftLists;
    FIELDS(m_giftLists)

    void SetWorkSheets(std::vector<GiftList> worksheets) { m_giftLists = std::move(worksheets); }
    // From the first worksheet.
    const GiftItem* GetItem(int index) const { return First() ? First()->GetItem(index) : nullptr; }
    int32_t GetTime(int index) const { return First() ? First()->GetTime(index) : 0; }
    const Currency::Amount* GetCurrency(int index, std::string_view currencyName) const {
        return First() ? First()->GetCurrency(index, currencyName) : nullptr;
    }
    int GetNextIndex(int index) const { return First() ? First()->GetNextIndex(index) : index; }

private:
    const GiftList* First() const { return m_giftLists.empty() ? nullptr : &m_giftLists.front(); }
};
