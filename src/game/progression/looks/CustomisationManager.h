#pragma once

#include <array>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/EventSubscriptions.h"
#include "game/progression/looks/CustomisationItem.h"

class CustomisationData;
class ResponseHelper;
class Truck;
struct CustomisationList;
struct CustomisationSet;

// What trucks wear, and what is bought for them: `Game::CustomisationManager()`.
//
// An item in the garage goes through three states. Selected: the truck on the
// plinth shows it, owned or not. Pending: it is owned as well, and the truck will
// get it when the player leaves it. Equipped: the truck wears it, as its save says.
class CustomisationManager : public EventSubscriber {
public:
    using Category = CustomisationItem::Category;
    using Done = std::function<void(bool success)>;

    CustomisationManager();
    ~CustomisationManager() override;

    const CustomisationData& Data() const;
    const CustomisationList* ListOf(const Truck& truck) const;

    // --- Owning
    static bool IsItemOwnedInPrefs(std::string_view itemGUID);
    static void SaveOwnedItemToPrefs(std::string_view itemGUID, bool owned);
    bool IsItemUnlocked(const CustomisationItem& item) const;
    void UnlockItem(const CustomisationItem& item);
    void SetOwnershipAll(bool owned);
    std::string GetTruckName(std::string_view itemGUID) const;

    // --- Marks on what is new. An item answers false once, then true.
    bool HasItemBeenHighlighted(const CustomisationItem& item) const;
    static bool HasItemBeenHighlightedInPrefs(std::string_view itemGUID);
    void SaveCategoryHasNewItems(Category category, std::string_view truckName, bool newItems);
    void SaveCategoryHasNewItems(const CustomisationItem& item, bool newItems);
    bool CategoryHasNewItems(Category category) const;

    // --- What looks add to a truck's score
    int GetSetMultiplier(std::string_view truckName, std::string_view assetID) const;
    int GetHubMultiplier(const Truck& truck, bool includePendingChanges, bool includePreviewChanges) const;
    int GetMascotMultiplier(const Truck& truck, bool includePendingChanges, bool includePreviewChanges) const;
    int GetPaintJobMultiplier(const Truck& truck, bool includePendingChanges, bool includePreviewChanges) const;
    int GetSetCompletionMultiplier(const Truck& truck, bool includePreviewChanges) const;
    int GetMultiplierTotal() const;  // of the player's truck, with its complete sets
    int GetMultiplierTotal(const Truck& truck, bool includeSetCompletions) const;
    int GetMultiplierTotalPreview(const Truck& truck) const;
    bool IsSetComplete(const CustomisationSet& set, bool includePreviewChanges) const;
    std::vector<std::string> GetCompletedSetGUIDs() const;

    // --- Trying on
    void EquipItem(const CustomisationItem& item);
    const CustomisationItem* GetSelectedItem(Category category) const;
    int GetSelectedItemIndex(Category category) const;  // in the truck's list; 0 for none
    void UpdatedSelectedItem(Category category);
    void SelectEquippedItem(Category category);
    void SelectEquippedItems();
    void ShowSelectedItems() const;  // on the truck on the plinth, which something else has dressed in between
    bool IsSelectedItemUnlocked(Category category) const;
    void RemoveSelectedItems();
    bool HasUnsentCustomisationChanges() const;
    void SendCustomisationChanges(const std::function<void()>& onComplete);

    // --- Buying. What is bought is worn at once.
    void BuyItem(const CustomisationItem& item, const std::string& truckName, const Done& onComplete);

    // --- A server's record of all this: CustomisationServer.cpp
    void LoadCustomizations(const Done& onComplete);
    bool SetCustomisationStateFromServer(const Value& response);  // what it doesn't name is owned no longer
    void SendBuyItemRequest(const CustomisationItem& item, const std::string& truckName, const Done& onComplete);
    void SendEquipItemRequest(const CustomisationItem& item, const Done& onComplete);
    void SendRemoveItemRequest(const CustomisationItem& item, const Done& onComplete);
    void SendRemoveAllItemsRequest(const Done& onComplete);

protected:
    void Subscribe() override;

private:
    struct Worn {  // of one category
        std::optional<CustomisationItem> selected, pending;
        int selectedIndex = 0;
    };
    Worn& WornIn(Category category);  // throws for None
    const Worn& WornIn(Category category) const { return const_cast<CustomisationManager*>(this)->WornIn(category); }
    int GetMultiplier(Category category, const Truck& truck, bool pending, bool preview) const;
    void BuyItemLocal(const CustomisationItem& item, const std::string& truckName);
    void ShowAndSelect(const CustomisationItem& item, int index);
    static void ShowOnPlinth(const CustomisationItem& item);
    static void SetEquippedID(Truck& truck, const CustomisationItem& item);

    void WearWhatServerSays(const ResponseHelper& worn);
    void TakeBoughtItem(const CustomisationItem& item, const std::string& truckName, const ResponseHelper& response);
    void ValidateSetGUIDs(const std::vector<std::string>& setGUIDs) const;
    static void SendItemRequest(const std::string& function, const ValueMap& payload, const std::string& failure,
                                const Done& onComplete);

    std::unique_ptr<CustomisationData> m_data;
    std::array<Worn, 3> m_worn;
};
