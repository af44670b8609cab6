/*
 * Keeps track of the looks that the player owns, tries on and wears. EquipItem shows an item on
 * the plinth as the selected one and, if it is owned, also makes it pending;
 * SendCustomisationChanges then writes the pending items to the previewed truck and saves. A
 * purchase skips the pending step and puts the item on the truck at once. Ownership and the marks
 * for new items lie in the player prefs, while selected and pending items live only in m_worn.
 * Subscribe must come first, since the lookups read the data that it loads.
 */
#include "game/progression/looks/CustomisationManager.h"

#include <algorithm>
#include <stdexcept>

#include "foundation/EventCodes.h"
#include "game/presentation/RenderTextureArea.h"
#include "game/progression/looks/CustomisationData.h"
#include "game/progression/money/Currency.h"
#include "game/shell/AnalyticsCollector.h"
#include "game/shell/Game.h"
#include "game/shell/Player.h"
#include "game/vehicle/Truck.h"
#include "game/vehicle/TruckController.h"
#include "game/vehicle/TruckLibrary.h"
#include "platform/logging/VorlaLoggingController.h"
#include "platform/prefs/VorlaPlayerPrefs.h"
#include "platform/save/VorlaSaveManager.h"

COMPONENT(CustomisationManager)

namespace {

using Category = CustomisationItem::Category;
// None is left out because the helpers that these loops call throw for it.
constexpr Category k_categories[] = {Category::Mascots, Category::Hubs, Category::PaintJobs};

std::string OwnsKey(std::string_view id) { return "OwnsCosmetic_" + std::string(id); }
// The keys share their prefix with those of owned items. They stay apart because an item id has
// dots in it, as in Rex.Flame.Hub, while here the category and the truck's name are simply joined.
std::string NewItemsKey(Category category, std::string_view truck) {
    if (category == Category::None) throw std::out_of_range("category");
    return OwnsKey(EnumName(category) + std::string(truck));
}

// Null without a player as well as without a previewed truck, so callers check the result before
// using it.
Truck* Previewed() { return Game::Player() ? Game::Player()->LastPreviewedTruck() : nullptr; }

// Returns the asset id of a look, not an item id, so it may be compared only with m_assetID.
std::string EquippedID(const Truck& truck, Category category) {
    switch (category) {
        case Category::Mascots: return truck.EquippedMascotID();
        case Category::PaintJobs: return truck.EquippedPaintJobID();
        case Category::Hubs: return truck.EquippedHubID();
        case Category::None: break;
    }
    throw std::out_of_range("category");
}

}  // namespace

CustomisationManager::CustomisationManager() = default;
CustomisationManager::~CustomisationManager() = default;

void CustomisationManager::Subscribe() {
    m_data = std::make_unique<CustomisationData>();
    // If reading fails the data object still exists with no lists in it, and lookups then log and
    // find nothing.
    m_data->Load();
}

const CustomisationData& CustomisationManager::Data() const { return *m_data; }
const CustomisationList* CustomisationManager::ListOf(const Truck& truck) const {
    return m_data->GetList(truck.Name());
}

CustomisationManager::Worn& CustomisationManager::WornIn(Category category) {
    if (category == Category::None) throw std::out_of_range("category");
    // Category values start at 1, so Mascots takes slot 0, PaintJobs slot 1 and Hubs slot 2. None
    // is 4 and would point to slot 3, which belongs to no category, hence the throw above.
    return m_worn[static_cast<size_t>(category) - 1];
}

void CustomisationManager::SetEquippedID(Truck& truck, const CustomisationItem& item) {
    switch (item.m_category) {
        case Category::Mascots: return truck.SetEquippedMascotID(item.m_assetID);
        case Category::PaintJobs: return truck.SetEquippedPaintJobID(item.m_assetID);
        case Category::Hubs: return truck.SetEquippedHubID(item.m_assetID);
        case Category::None: throw std::out_of_range("category");
    }
}

// --- Owning

bool CustomisationManager::IsItemOwnedInPrefs(std::string_view itemGUID) {
    // Only the value 1 means owned; a missing entry or missing prefs mean not owned.
    return VorlaPlayerPrefs::Exists() && VorlaPlayerPrefs::GetInt(OwnsKey(itemGUID), 0) == 1;
}
void CustomisationManager::SaveOwnedItemToPrefs(std::string_view itemGUID, bool owned) {
    VorlaPlayerPrefs::SetInt(OwnsKey(itemGUID), owned ? 1 : 0);
}

bool CustomisationManager::IsItemUnlocked(const CustomisationItem& item) const {
    // The default look counts as owned without any entry in the prefs, so every truck has
    // something to wear.
    if (item.m_assetID == CustomisationSet::k_default) return true;
    if (item.m_category == Category::None) throw std::out_of_range("category");
    return IsItemOwnedInPrefs(item.m_itemGUID);
}
void CustomisationManager::UnlockItem(const CustomisationItem& item) {
    if (item.m_category == Category::None) throw std::out_of_range("category");
    SaveOwnedItemToPrefs(item.m_itemGUID, true);
}
void CustomisationManager::SetOwnershipAll(bool owned) {
    // Covers the items of all trucks and can also take ownership away. What trucks wear stays as
    // it is, and entries for default looks have no effect on IsItemUnlocked.
    for (const std::string& id : m_data->GetAllItemGUIDs()) SaveOwnedItemToPrefs(id, owned);
}

std::string CustomisationManager::GetTruckName(std::string_view itemGUID) const {
    for (const CustomisationList& list : m_data->CustomisationLists()) {
        if (list.ContainsItem(itemGUID)) return list.m_truck;
    }
    VorlaLoggingController::LogError("Couldn't find truck name for item " + std::string(itemGUID));
    return {};
}

// --- What is new

bool CustomisationManager::HasItemBeenHighlighted(const CustomisationItem& item) const {
    if (item.m_assetID == CustomisationSet::k_default) return true;
    if (item.m_category == Category::None) throw std::out_of_range("category");
    return HasItemBeenHighlightedInPrefs(item.m_itemGUID);
}
// Asking also marks the item as seen: the first call returns false and stores 1, and later calls
// return true. A caller that needs the answer twice must keep it.
bool CustomisationManager::HasItemBeenHighlightedInPrefs(std::string_view itemGUID) {
    const std::string key = "SelectedCosmetic_" + std::string(itemGUID);
    // Without prefs the item counts as seen, as there is nowhere to store the mark.
    if (!VorlaPlayerPrefs::Exists() || VorlaPlayerPrefs::GetInt(key, 0) != 0) return true;
    VorlaPlayerPrefs::SetInt(key, 1);
    return false;
}

void CustomisationManager::SaveCategoryHasNewItems(Category category, std::string_view truckName, bool newItems) {
    VorlaPlayerPrefs::SetInt(NewItemsKey(category, truckName), newItems ? 1 : 0);
}
void CustomisationManager::SaveCategoryHasNewItems(const CustomisationItem& item, bool newItems) {
    // The truck comes from the item's id rather than from the preview, so the flag lands on the
    // truck that the item belongs to.
    SaveCategoryHasNewItems(item.m_category, GetTruckName(item.m_itemGUID), newItems);
}
bool CustomisationManager::CategoryHasNewItems(Category category) const {
    const Truck* truck = Previewed();
    // The key is made before the truck is checked, so None throws even when no truck is previewed.
    const std::string key = NewItemsKey(category, truck ? truck->Name() : "");
    return truck && VorlaPlayerPrefs::Exists() && VorlaPlayerPrefs::GetInt(key, 0) == 1;
}

// --- Multipliers

int CustomisationManager::GetSetMultiplier(std::string_view truckName, std::string_view assetID) const {
    // The default look adds nothing, whatever multiplier the data gives it. An unknown truck or
    // look also counts as 0.
    if (assetID == CustomisationSet::k_default) return 0;
    const CustomisationList* list = m_data->GetList(truckName);
    const CustomisationSet* set = list ? list->GetSet(assetID) : nullptr;
    return set ? set->m_multiplier : 0;
}

// The item being tried on goes before the pending one, and that before the one worn. With
// multipliers 5, 2 and 1 in that order, both flags give 5, pending alone gives 2 and neither gives
// 1. The truck matters only for the last case, because m_worn is not kept per truck.
int CustomisationManager::GetMultiplier(Category category, const Truck& truck, bool pending, bool preview) const {
    const Worn& worn = WornIn(category);
    if (preview && worn.selected) return worn.selected->m_multiplier;
    if (pending && worn.pending) return worn.pending->m_multiplier;
    return GetSetMultiplier(truck.Name(), EquippedID(truck, category));
}
int CustomisationManager::GetHubMultiplier(const Truck& truck, bool pending, bool preview) const {
    return GetMultiplier(Category::Hubs, truck, pending, preview);
}
int CustomisationManager::GetMascotMultiplier(const Truck& truck, bool pending, bool preview) const {
    return GetMultiplier(Category::Mascots, truck, pending, preview);
}
int CustomisationManager::GetPaintJobMultiplier(const Truck& truck, bool pending, bool preview) const {
    return GetMultiplier(Category::PaintJobs, truck, pending, preview);
}

bool CustomisationManager::IsSetComplete(const CustomisationSet& set, bool includePreviewChanges) const {
    return std::ranges::all_of(k_categories, [&](Category category) {
        const CustomisationItem item = set.GetItem(category);
        const auto& selected = WornIn(category).selected;
        // A part counts if it is owned or, in a preview, if it is the very item now selected. Item
        // ids are compared because the same look on another truck has the same asset id.
        return IsItemUnlocked(item) || (includePreviewChanges && selected && selected->m_itemGUID == item.m_itemGUID);
    });
}
int CustomisationManager::GetSetCompletionMultiplier(const Truck& truck, bool includePreviewChanges) const {
    const CustomisationList* list = m_data->GetList(EnumName(truck.Type()));
    if (!list) return 0;
    // Each complete set adds 1, not its own multiplier. The default set is left out, since its
    // parts are always unlocked and it would give every truck a point for nothing.
    return static_cast<int>(std::ranges::count_if(list->m_items, [&](const CustomisationSet& set) {
        return !set.IsDefault() && IsSetComplete(set, includePreviewChanges);
    }));
}
std::vector<std::string> CustomisationManager::GetCompletedSetGUIDs() const {
    std::vector<std::string> complete;
    for (const CustomisationList& list : m_data->CustomisationLists()) {
        for (const CustomisationSet& set : list.m_items) {
            // Default sets are in this list, as their parts always count as unlocked.
            if (IsSetComplete(set, false)) complete.push_back(set.m_setGUID);
        }
    }
    return complete;
}

int CustomisationManager::GetMultiplierTotal() const {
    const Truck* truck = Game::Player() ? Game::Player()->LastValidSelectedTruck() : nullptr;
    return truck ? GetMultiplierTotal(*truck, true) : 0;
}
// Counts only what is worn and owned. Items with 2, 3 and 0 and one complete set give 6 with set
// completions and 5 without.
int CustomisationManager::GetMultiplierTotal(const Truck& truck, bool includeSetCompletions) const {
    int total = includeSetCompletions ? GetSetCompletionMultiplier(truck, false) : 0;
    for (const Category category : k_categories) total += GetMultiplier(category, truck, false, false);
    return total;
}
// The total as if the selected items were bought and worn. A set with two parts owned and the
// third selected already counts as complete here.
int CustomisationManager::GetMultiplierTotalPreview(const Truck& truck) const {
    int total = GetSetCompletionMultiplier(truck, true);
    for (const Category category : k_categories) total += GetMultiplier(category, truck, true, true);
    return total;
}

// --- Trying on

void CustomisationManager::ShowAndSelect(const CustomisationItem& item, int index) {
    // Changes the selection only. The pending item stays, so looking at something does not yet
    // mean wearing it.
    Worn& worn = WornIn(item.m_category);
    worn.selected = item;
    worn.selectedIndex = index;
    ShowOnPlinth(item);
}

void CustomisationManager::ShowOnPlinth(const CustomisationItem& item) {
    const RenderTextureArea* area = Game::RenderTextureArea();
    TruckController* shown = area ? area->VehicleTruckController() : nullptr;
    // Without a plinth truck or a previewed truck nothing is shown, but the selection made by the
    // caller stands.
    if (shown && Previewed()) shown->EquipItem(Previewed()->Type(), item);
}

void CustomisationManager::ShowSelectedItems() const {
    for (const Worn& worn : m_worn) {
        if (worn.selected) ShowOnPlinth(*worn.selected);
    }
}

void CustomisationManager::EquipItem(const CustomisationItem& item) {
    const Truck* truck = Previewed();
    const CustomisationList* list = truck ? ListOf(*truck) : nullptr;
    if (!list) return;
    // The index is the place of the item's set in the truck's list, so all three parts of a look
    // have the same one.
    const auto found = std::ranges::find(list->m_items, item.m_setGUID, &CustomisationSet::m_setGUID);
    const bool isThere = found != list->m_items.end();
    if (!isThere) {
        VorlaLoggingController::LogError("Couldn't find index of item " + item.m_assetID + " " + truck->Name() + " " +
                                         item.m_setGUID);
    }
    // An item whose set is not in the list is still shown and selected, with index 0.
    ShowAndSelect(item, isThere ? static_cast<int>(found - list->m_items.begin()) : 0);
    EventRouter::Global().RouteEvent(VorlaAudioEventCode::PlayOneShotSound, SoundClipNames::EquipCustomisation);
    // A locked item is only tried on. The earlier pending choice stays, and that is what gets sent
    // if the player leaves without buying.
    if (IsItemUnlocked(item)) WornIn(item.m_category).pending = item;
}

// The pointer leads into m_worn, so it must not be kept past the next change of selection. None
// gives null here instead of throwing.
const CustomisationItem* CustomisationManager::GetSelectedItem(Category category) const {
    if (category == Category::None) return nullptr;
    const auto& selected = WornIn(category).selected;
    return selected ? &*selected : nullptr;
}
int CustomisationManager::GetSelectedItemIndex(Category category) const {
    // 0 stands for the first set and also for no selection; GetSelectedItem tells the two apart.
    return category == Category::None ? 0 : WornIn(category).selectedIndex;
}

void CustomisationManager::UpdatedSelectedItem(Category category) {
    // Leaves an existing selection alone, whereas SelectEquippedItem replaces it.
    if (!WornIn(category).selected) SelectEquippedItem(category);
}

// What the truck on the plinth wears, or will wear once its changes are sent.
void CustomisationManager::SelectEquippedItem(Category category) {
    const Truck* truck = Previewed();
    const Worn& worn = WornIn(category);
    if (!truck) return;
    // The pending item goes first, so a choice not yet sent is not replaced on the plinth by the
    // one still worn. The id is an asset id and is looked for in the previewed truck's list; if it
    // is not there, the selection stays as it was.
    const std::string id = worn.pending ? worn.pending->m_assetID : EquippedID(*truck, category);
    const CustomisationList* list = ListOf(*truck);
    for (size_t i = 0; list && i < list->m_items.size(); ++i) {
        if (list->m_items[i].m_assetID == id) ShowAndSelect(list->m_items[i].GetItem(category), static_cast<int>(i));
    }
}
void CustomisationManager::SelectEquippedItems() {
    for (const Category category : k_categories) SelectEquippedItem(category);
}

bool CustomisationManager::IsSelectedItemUnlocked(Category category) const {
    const auto& selected = WornIn(category).selected;
    return selected && IsItemUnlocked(*selected);
}
void CustomisationManager::RemoveSelectedItems() {
    // Pending items are kept, so unsent changes outlive the selection and can still be sent.
    for (Worn& worn : m_worn) {
        worn.selected.reset();
        worn.selectedIndex = 0;
    }
}
bool CustomisationManager::HasUnsentCustomisationChanges() const {
    // A pending item that equals the worn one counts too, though sending drops it without a save.
    return std::ranges::any_of(m_worn, [](const Worn& worn) { return worn.pending.has_value(); });
}

void CustomisationManager::SendCustomisationChanges(const std::function<void()>& onComplete) {
    Truck* truck = Previewed();
    std::vector<CustomisationItem> changes;
    for (const Category category : {Category::Hubs, Category::Mascots, Category::PaintJobs}) {
        auto& pending = WornIn(category).pending;
        // Items that the truck already wears are left out, so choosing the same look again causes
        // neither a save nor a report.
        if (truck && pending && pending->m_assetID != EquippedID(*truck, category)) changes.push_back(*pending);
        // Cleared in every case, even without a truck, so no old choice carries over to the next
        // truck.
        pending.reset();
    }
    // Something is added to the changes only when there is a previewed truck, and that comes from
    // the player, so both exist in this block.
    if (!changes.empty()) {
        Truck* loaded = Game::Player()->LoadedTruck();
        AnalyticsCollector::Items reported;
        for (const CustomisationItem& item : changes) {
            // The loaded truck is matched by name, so the change shows on its controller even if
            // it is another object than the previewed one.
            if (loaded && loaded->Name() == truck->Name()) loaded->ApplyItemToController(item);
            SetEquippedID(*truck, item);
            // These pointers lead into changes, which must not grow or go away before the report
            // below is made.
            reported.push_back(&item);
        }
        // One save after the loop covers all the changes.
        VorlaSaveManager::SaveLocal();
        if (auto* collector = AnalyticsCollector::Existing())
            collector->CustomisedVehicle(truck->Name(), false, reported);
    }
    // Called even when nothing has changed, so a caller can rely on it to go on. It must hold a
    // function, as calling an empty one throws.
    onComplete();
}

// --- Buying

void CustomisationManager::BuyItem(const CustomisationItem& item, const std::string& truckName,
                                   const Done& onComplete) {
    const Currency::Amount cost(Currency::k_workshop, item.m_price);
    // The callback borrows the item and the truck's name by reference, so it is valid only while
    // this call lasts. Without a Currency the result is false and nothing is unlocked.
    const bool isPaid = Game::Currency() && Game::Currency()->Buy(cost, Currency::PurchaseType::Workshop, truckName,
                                                                  [&] { BuyItemLocal(item, truckName); });
    // Reports failure as well as success, and may be left empty.
    if (onComplete) onComplete(isPaid);
}

void CustomisationManager::BuyItemLocal(const CustomisationItem& item, const std::string& truckName) {
    UnlockItem(item);
    if (auto* collector = AnalyticsCollector::Existing()) collector->UnlockedItems(truckName, {&item});
    Truck* truck = Game::TruckLibrary()->GetTruck(truckName);
    // The new item is worn at once, without waiting for SendCustomisationChanges.
    SetEquippedID(*truck, item);
    WornIn(item.m_category).pending.reset();  // an older choice must not take its place
    // Only the loaded truck has its looks applied now; for another one just the equipped id is
    // set.
    if (truck == Game::Player()->LoadedTruck()) truck->ApplyCustomizations();
}
