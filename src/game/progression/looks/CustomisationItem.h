#pragma once

#include <memory>
#include <string>

#include "engine/base/Enum.h"

struct Sprite;

// One thing that a truck can wear. Owned by its own id, worn by its look's id.
class CustomisationItem {
public:
    MEMBER_ENUM(Category, Mascots = 1, PaintJobs = 2, Hubs = 3, None = 4)

    std::string m_name, m_assetID;
    int m_multiplier = 0;
    std::string m_setGUID, m_itemGUID;
    int m_price = 0, m_saleValue = 0;  // nuts
    Category m_category = Category::None;
    bool m_purchaseable = true, m_visible = true;

    std::shared_ptr<Sprite> Thumbnail() const;
    std::string LocalisedName() const;
};
