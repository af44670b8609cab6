#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/Types.h"
#include "game/progression/looks/CustomisationItem.h"

// A look: a mascot, a paint job and hubs that belong together. Each is bought
// and worn on its own; who owns all three has the set.
struct CustomisationSet {
    static constexpr std::string_view k_default = "Default";  // what the truck comes with

    std::string m_assetID, m_name;
    int m_multiplier = 0, m_price = 0, m_salePrice = 0;
    bool m_purchasable = true, m_visible = true;
    std::string m_setGUID, m_mascotGUID, m_paintJobGUID, m_hubGUID;
    FIELDS(m_assetID, m_name, m_multiplier, m_price, m_salePrice, m_purchasable, m_visible, m_setGUID, m_mascotGUID,
           m_paintJobGUID, m_hubGUID)

    bool IsDefault() const { return m_assetID == k_default; }
    CustomisationItem GetMascot() const { return GetItem(CustomisationItem::Category::Mascots); }
    CustomisationItem GetPaintJob() const { return GetItem(CustomisationItem::Category::PaintJobs); }
    CustomisationItem GetHub() const { return GetItem(CustomisationItem::Category::Hubs); }
    CustomisationItem GetItem(CustomisationItem::Category category) const;  // throws for None
};

// The looks of one truck, which it is named after.
struct CustomisationList {
    std::string m_truck;
    std::vector<CustomisationSet> m_items;  // in the order of the garage

    const std::vector<CustomisationSet>& Items() const { return m_items; }
    const CustomisationSet* GetSet(std::string_view assetID) const;
    std::optional<CustomisationItem> GetItem(std::string_view itemGUID) const;
    bool ContainsItem(std::string_view itemGUID) const;
};

// assets/data/looks.json: what can be worn, by truck.
class CustomisationData {
public:
    void Load();

    const std::vector<CustomisationList>& CustomisationLists() const { return m_lists; }
    const CustomisationList* GetList(std::string_view truck) const;
    const CustomisationSet* GetSet(std::string_view setGUID) const;
    std::optional<CustomisationItem> GetItem(std::string_view itemGUID) const;
    std::vector<std::string> GetAllItemGUIDs() const;

private:
    std::vector<CustomisationList> m_lists;
};
