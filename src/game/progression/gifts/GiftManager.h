#pragma once

#include <map>
#include <string>
#include <string_view>

#include "engine/base/DateTime.h"
#include "engine/scene/Component.h"

// What one gift holds, by currency.
struct GiftBundle {
    std::map<std::string, int, std::less<>> m_currencyQuantities;

    int Quantity(std::string_view currency) const {
        const auto found = m_currencyQuantities.find(currency);
        return found == m_currencyQuantities.end() ? 0 : found->second;
    }
};

// The gift that comes back every few hours. There is none yet.
class GiftManager : public Component {
public:
    bool IsGiftAvailable() const { return false; }
    const GiftBundle* CurrentGift() const { return nullptr; }  // the due one
    TimeSpan TimeToNextConsecutiveGift() const { return {}; }
};
