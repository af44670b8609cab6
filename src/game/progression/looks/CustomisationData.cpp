/*
 * Reads the looks from a JSON file and answers lookups by asset id, set id or item id. Load gives
 * each truck its own copy of the looks and builds their ids from the truck's name and the asset
 * id, so it must run before a lookup can find anything. The lookups go through the lists in order
 * and take the first match, handing out either pointers into the lists or items built on the spot.
 * Such pointers hold only until the next Load that succeeds, which clears the lists.
 */
#include "game/progression/looks/CustomisationData.h"

#include <algorithm>
#include <stdexcept>

#include "engine/base/Json.h"
#include "engine/render/Sprite.h"
#include "engine/scene/Resources.h"
#include "platform/logging/VorlaLoggingController.h"
#include "ui/framework/VorlaText.h"

using Category = CustomisationItem::Category;

// --- An item

std::shared_ptr<Sprite> CustomisationItem::Thumbnail() const {
    switch (m_category) {
        case Category::Mascots: return Sprite::Find("CustIconMascot" + m_assetID);
        case Category::PaintJobs: return Sprite::Find("CustIconPaintJob" + m_assetID);
        case Category::Hubs: return Sprite::Find("CustIconHub" + m_assetID);
        case Category::None: break;
    }
    throw std::out_of_range("category");
}

std::string CustomisationItem::LocalisedName() const {
    // Only spaces are dropped and the rest is put in capitals, so a look named "Red Hot" asks for
    // CUSTOM_ITEM_SET_REDHOT. The cast to unsigned char is needed because toupper is undefined for
    // negative values.
    std::string key = "CUSTOM_ITEM_SET_";
    for (const char letter : m_name) {
        if (letter != ' ') key += static_cast<char>(std::toupper(static_cast<unsigned char>(letter)));
    }
    return VorlaText::Localise(key);
}

// The three items of a set share its price and multiplier and differ only in category and item id.
// The result is a copy that stays valid after the lists change.
CustomisationItem CustomisationSet::GetItem(Category category) const {
    CustomisationItem item;
    item.m_name = m_name;
    item.m_assetID = m_assetID;
    item.m_multiplier = m_multiplier;
    item.m_setGUID = m_setGUID;
    item.m_price = m_price;
    item.m_saleValue = m_salePrice;
    item.m_category = category;
    item.m_purchaseable = m_purchasable;
    item.m_visible = m_visible;
    switch (category) {
        case Category::Mascots: item.m_itemGUID = m_mascotGUID; return item;
        case Category::PaintJobs: item.m_itemGUID = m_paintJobGUID; return item;
        case Category::Hubs: item.m_itemGUID = m_hubGUID; return item;
        case Category::None: break;
    }
    throw std::out_of_range("category");
}

// --- The looks of a truck

namespace {
std::optional<CustomisationItem> ItemOf(const CustomisationSet& set, std::string_view itemGUID) {
    // Turned away first, because an empty id would match a set whose ids are not filled in.
    if (itemGUID.empty()) return {};
    if (set.m_hubGUID == itemGUID) return set.GetHub();
    if (set.m_mascotGUID == itemGUID) return set.GetMascot();
    if (set.m_paintJobGUID == itemGUID) return set.GetPaintJob();
    return {};
}
}  // namespace

// Asset ids repeat from truck to truck, so they identify a set only within one list.
const CustomisationSet* CustomisationList::GetSet(std::string_view assetID) const {
    const auto found = std::ranges::find(m_items, assetID, &CustomisationSet::m_assetID);
    if (found != m_items.end()) return &*found;
    VorlaLoggingController::LogWarning("Couldn't find set '" + std::string(assetID) + "' int the " + m_truck +
                                       " customisation list");
    return nullptr;
}

std::optional<CustomisationItem> CustomisationList::GetItem(std::string_view itemGUID) const {
    for (const CustomisationSet& set : m_items) {
        if (auto item = ItemOf(set, itemGUID)) return item;
    }
    VorlaLoggingController::LogError("Couldn't find a customisation item with the guid '" + std::string(itemGUID) +
                                     "'");
    return {};
}

// Logs nothing on a miss, unlike GetItem, so it can be asked of list after list until one has the
// item.
bool CustomisationList::ContainsItem(std::string_view itemGUID) const {
    return std::ranges::any_of(m_items, [&](const CustomisationSet& set) { return ItemOf(set, itemGUID).has_value(); });
}

// --- All of them

namespace {
struct Looks {
    std::vector<std::string> trucks;
    std::vector<CustomisationSet> sets;
    FIELDS(trucks, sets)
};
}  // namespace

// The file says each look once; every truck that it names has one of its own, with ids made from both names.
void CustomisationData::Load() {
    const std::string file = FindAssetFile("data/looks", ".json");
    Looks looks;
    try {
        ReadContentJson(TypeOf<Looks>(), &looks, ReadText(file), file);
    } catch (const std::exception& error) {
        // The old lists are still whole here, since they are cleared only after the file has been
        // read.
        return VorlaLoggingController::LogError(error.what());
    }
    m_lists.clear();
    for (const std::string& truck : looks.trucks) {
        // The sets are copied for each truck, so the ids written below touch no other list.
        CustomisationList& list = m_lists.emplace_back(truck, looks.sets);
        for (CustomisationSet& set : list.m_items) {
            // For a truck Rex and an asset id Flame the set becomes Rex.Flame and its mascot
            // Rex.Flame.Mascot. Ownership is stored under these item ids, so another format would
            // lose what players have unlocked.
            const std::string look = truck + "." + set.m_assetID;
            set.m_setGUID = look;
            set.m_mascotGUID = look + ".Mascot";
            set.m_paintJobGUID = look + ".PaintJob";
            set.m_hubGUID = look + ".Hub";
        }
    }
}

const CustomisationList* CustomisationData::GetList(std::string_view truck) const {
    const auto found = std::ranges::find(m_lists, truck, &CustomisationList::m_truck);
    if (found != m_lists.end()) return &*found;
    VorlaLoggingController::LogError("Couldn't find the customisation list for truck '" + std::string(truck) + "'");
    return nullptr;
}

const CustomisationSet* CustomisationData::GetSet(std::string_view setGUID) const {
    for (const CustomisationList& list : m_lists) {
        const auto found = std::ranges::find(list.m_items, setGUID, &CustomisationSet::m_setGUID);
        if (found != list.m_items.end()) return &*found;
    }
    VorlaLoggingController::LogError("Failed to find a customisation set with the GUID " + std::string(setGUID));
    return nullptr;
}

std::optional<CustomisationItem> CustomisationData::GetItem(std::string_view itemGUID) const {
    for (const CustomisationList& list : m_lists) {
        for (const CustomisationSet& set : list.m_items) {
            if (auto item = ItemOf(set, itemGUID)) return item;
        }
    }
    VorlaLoggingController::LogError("No customisation item found with guid " + std::string(itemGUID));
    return {};
}

// Gives three ids for each set of each truck, those of the default looks included.
std::vector<std::string> CustomisationData::GetAllItemGUIDs() const {
    std::vector<std::string> ids;
    for (const CustomisationList& list : m_lists) {
        for (const CustomisationSet& set : list.m_items) {
            ids.insert(ids.end(), {set.m_hubGUID, set.m_mascotGUID, set.m_paintJobGUID});
        }
    }
    return ids;
}
