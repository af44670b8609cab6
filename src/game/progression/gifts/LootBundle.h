#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "engine/base/Value.h"

// What one gift holds.
class LootBundle {
public:
    LootBundle() = default;
    explicit LootBundle(const Value& response);  // {"hardCurrency1": 25}, by the server's names; others are ignored

    const OrderedMap<std::string, int32_t>& CurrencyQuantities() const { return m_currencyQuantities; }
    const ValueMap& Customisations() const { return m_customisations; }  // none holds any yet
    int32_t Quantity(std::string_view currency) const {
        const int32_t* quantity = m_currencyQuantities.Find(currency);
        return quantity ? *quantity : 0;
    }
    bool IsValidGift() const;  // one of 0 gems is, too

private:
    OrderedMap<std::string, int32_t> m_currencyQuantities;
    ValueMap m_customisations;
};
