#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "engine/scene/Component.h"

class Truck;

class CustomisationItem {
public:
    MEMBER_ENUM(Category, Mascots = 1, PaintJobs = 2, Hubs = 3, None = 4)
    std::string m_name, m_itemGUID, m_assetID;
    Category m_category = Category::None;
    int m_price = 0;
    int m_multiplier = 0;
};

// What trucks wear, and what can be bought for them. The shop is still closed: nobody owns anything.
class CustomisationManager : public Component {
public:
    int GetMultiplierTotal() const { return 0; }
    int GetMultiplierTotal(const Truck&, bool /*includeSetCompletions*/) const { return 0; }
    std::string GetTruckName(std::string_view /*itemGUID*/) const { return {}; }
    bool HasUnsentCustomisationChanges() const { return false; }
    void SendCustomisationChanges(const std::function<void()>& onComplete) { onComplete(); }
};
