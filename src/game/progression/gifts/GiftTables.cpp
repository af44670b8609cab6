/*
 * Turns the text of table cells into currency amounts and looks gifts up by place or by currency.
 * Lookups in an item go through Cells(), whose order decides which coins are found first and how
 * the reward text is arranged.
 */
#include "game/progression/gifts/GiftTables.h"

#include <algorithm>
#include <stdexcept>

#include "engine/base/TextForms.h"

void GiftItem::Set(Cell& cell, std::string_view currency, const std::string& text) {
    // Emptied first, so a text that is refused leaves no old amount behind.
    cell.reset();
    if (text.empty()) return;
    const auto quantity = ParseInt64(text);
    // The cast back finds numbers beyond 32 bits: 3000000000 would become -1294967296, which
    // differs, so it is refused.
    if (!quantity || *quantity != static_cast<int32_t>(*quantity))
        throw std::invalid_argument("'" + text + "' is no amount of " + std::string(currency));
    cell = Currency::Amount(currency, static_cast<int32_t>(*quantity));
}

std::vector<const GiftItem::Cell*> GiftItem::Cells() const {
    // The pointers lead into this item and are good only as long as it lives.
    return {&m_microCurrency,   &m_monsterRodCurrency, &m_apcCurrency,         &m_buggyCurrency,  &m_tankCurrency,
            &m_bouncerCurrency, &m_bigRigCurrency,     &m_openClassicCurrency, &m_premiumCurrency};
}

const Currency::Amount* GiftItem::GetCurrency(std::string_view name) const {
    for (const Cell* cell : Cells()) {
        // An amount of 0 is found here, while GetSoftCurrency passes over it.
        if (*cell && (*cell)->Name() == name) return &**cell;
    }
    return nullptr;
}

const Currency::Amount* GiftItem::GetSoftCurrency() const {
    for (const Cell* cell : Cells()) {
        if (*cell && !(*cell)->IsPremium() && (*cell)->Quantity() > 0) return &**cell;
    }
    return nullptr;
}

std::string GiftItem::GetRewardString(bool useFontSymbols) const {
    std::string text;
    for (const Cell* cell : Cells()) {
        if (!*cell || (*cell)->Quantity() <= 0) continue;
        const Currency::Amount& amount = **cell;
        if (!text.empty()) text += ", ";
        text += amount.AsString();
        if (amount.IsPremium()) {
            text += useFontSymbols ? " ]" : " Premium";
        } else {
            // Coin names end in the common suffix, so "MicroCoins" leaves "Micro" for the symbol
            // or the word to follow.
            const std::string truck = amount.Name().substr(0, amount.Name().size() - Currency::k_coins.size());
            text += " " + truck + (useFontSymbols ? "[" : std::string(Currency::k_coins));
        }
    }
    return text;
}

const GiftItem* GiftList::GetItem(int index) const {
    // Raised to 0 before the cast, as a negative index would turn into a huge one.
    const auto place = static_cast<size_t>(std::max(index, GiftItem::k_minimumIndex));
    return place < m_items.size() ? &m_items[place] : nullptr;
}
int32_t GiftList::GetTime(int index) const {
    const GiftItem* item = GetItem(index);
    return item ? item->Time() : 0;
}
const Currency::Amount* GiftList::GetCurrency(int index, std::string_view currencyName) const {
    const GiftItem* item = GetItem(index);
    return item ? item->GetCurrency(currencyName) : nullptr;
}
