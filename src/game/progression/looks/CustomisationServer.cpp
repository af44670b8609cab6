// What a server keeps of the looks. With the offline backend nobody is ever logged
// in, so all that is asked here fails at once, and the phone's own record holds.
#include <algorithm>
#include <stdexcept>

#include "foundation/ResponseHelper.h"
#include "game/progression/looks/CustomisationData.h"
#include "game/progression/looks/CustomisationManager.h"
#include "game/progression/money/Currency.h"
#include "game/shell/AnalyticsCollector.h"
#include "game/shell/Game.h"
#include "game/shell/Player.h"
#include "game/vehicle/Truck.h"
#include "game/vehicle/TruckLibrary.h"
#include "platform/backend/LoginManager.h"
#include "platform/logging/VorlaLoggingController.h"

namespace {

// Stricter than the test in the debug panel: the backend must be logged in, and the game's own
// login manager must exist and have succeeded too. Each request in this file passes this test
// first.
bool IsLoggedIn() {
    const LoginManager* login = Game::LoginManager();
    return VorlaBackend::IsLoggedIn() && login && login->m_loginSucceeded;
}

// The same three field names are read from the full state and from the answer to a purchase. None
// has no field and throws, so callers must pass a real category.
const char* FieldOf(CustomisationItem::Category category) {
    switch (category) {
        case CustomisationItem::Category::Mascots: return "customisationType1";
        case CustomisationItem::Category::PaintJobs: return "customisationType2";
        case CustomisationItem::Category::Hubs: return "customisationType3";
        case CustomisationItem::Category::None: break;
    }
    throw std::out_of_range("category");
}

void LogFailure(const std::string& what, int code, const std::string& message) {
    VorlaLoggingController::LogError(what + " " + std::to_string(code) + ": " + message);
}

}  // namespace

// --- The whole state

void CustomisationManager::LoadCustomizations(const Done& onComplete) {
    // The failure is reported inside the call, so onComplete can run before LoadCustomizations
    // returns.
    if (!IsLoggedIn()) return onComplete(false);
    // The answer may arrive after the manager is gone. The callbacks test self before using it,
    // and the caller then hears false.
    const Ref<CustomisationManager> self(this);
    VorlaBackend::Execute(
        "api/game/customisations/", Value(),
        [=](const Value& response) { onComplete(self && self->SetCustomisationStateFromServer(response)); },
        [=](int code, const std::string& message) {
            LogFailure("Error loading customisations from server", code, message);
            onComplete(false);
        },
        VorlaBackend::k_maxRetries);
}

bool CustomisationManager::SetCustomisationStateFromServer(const Value& response) {
    const ResponseHelper state(response);
    // An empty list passes this test and counts as a real answer: the second loop then marks each
    // known item as not owned.
    if (!response["customisationIds"].IsList()) {  // a broken answer must not take away what was bought
        VorlaLoggingController::LogError("The server's answer doesn't say which looks are owned; keeping them");
        return false;
    }
    const auto owned = state.GetList<std::string>("customisationIds");
    // With A, B and C known here and A and D in the answer, A and D are stored as owned, then B
    // and C as not owned. D keeps its mark although the data here doesn't know it.
    for (const std::string& id : owned) SaveOwnedItemToPrefs(id, true);
    for (const std::string& id : m_data->GetAllItemGUIDs()) {
        if (std::ranges::find(owned, id) == owned.end()) SaveOwnedItemToPrefs(id, false);
    }
    ValidateSetGUIDs(state.GetList<std::string>("completeSetIds"));
    for (const ValueMap& worn : state.GetList<ValueMap>("equipped")) WearWhatServerSays(ResponseHelper(worn));
    return true;
}

// Handles one entry of the answer, which dresses one truck. A truck that the library or the data
// doesn't know is skipped whole and keeps what it wears.
void CustomisationManager::WearWhatServerSays(const ResponseHelper& worn) {
    const std::string name = worn.GetString("vehicleId", "");
    Truck* truck = Game::TruckLibrary()->GetTruck(name);
    const CustomisationList* list = truck ? m_data->GetList(name) : nullptr;
    if (!list) return;
    // A missing field or an id outside the truck's list becomes the default look, not the one worn
    // so far. An entry that names just a mascot therefore resets the paint job and the hub.
    const auto lookIn = [&](Category category) {
        const std::string id = worn.GetString(FieldOf(category), "");
        const auto item = id.empty() ? std::nullopt : list->GetItem(id);
        return item ? item->m_assetID : std::string(CustomisationSet::k_default);
    };
    truck->SetEquippedMascotID(lookIn(Category::Mascots));
    truck->SetEquippedPaintJobID(lookIn(Category::PaintJobs));
    truck->SetEquippedHubID(lookIn(Category::Hubs));
    RemoveSelectedItems();
    // Other trucks only get their new ids stored; the loaded one must also be redrawn now.
    if (truck == Game::Player()->LoadedTruck()) truck->ApplyCustomizations();
}

// Tells the server of sets that were completed without it.
void CustomisationManager::ValidateSetGUIDs(const std::vector<std::string>& setGUIDs) const {
    if (!IsLoggedIn()) return;
    for (const std::string& id : GetCompletedSetGUIDs()) {
        // If S1 and S2 are complete here and the server lists S1, only S2 is sent. A failure is
        // just logged, since the next full state from the server brings the same comparison and
        // sends S2 again.
        if (std::ranges::find(setGUIDs, id) != setGUIDs.end()) continue;
        VorlaBackend::Execute(
            "api/game/customisations/completeset_v2", ValueMap{{"completeSetId", id}}, [](const Value&) {},
            [id](int, const std::string&) {
                VorlaLoggingController::LogError("Completing a set remotely failed " + id);
            },
            VorlaBackend::k_maxRetries);
    }
}

// --- Single items

void CustomisationManager::SendBuyItemRequest(const CustomisationItem& item, const std::string& truckName,
                                              const Done& onComplete) {
    if (!IsLoggedIn()) {
        VorlaLoggingController::LogError(
            "not logged in - you shouldn't be able to see the customisation menu right now");
        return onComplete(false);
    }
    ValueMap payload{{"customisationId", item.m_itemGUID}};
    const CustomisationSet* set = m_data->GetSet(item.m_setGUID);
    // The item is unlocked only when the answer arrives, so previewed items have to count here.
    // Otherwise the purchase that completes a set could not report the set along with it.
    if (set && IsSetComplete(*set, true)) payload["completeSetId"] = item.m_setGUID;
    const Ref<CustomisationManager> self(this);
    VorlaBackend::Execute(
        "api/game/customisations/buy_v2", payload,
        [=](const Value& response) {
            // TakeBoughtItem reports nothing back, so success means that the server accepted the
            // purchase and the manager still exists, not that a truck was dressed.
            if (self) self->TakeBoughtItem(item, truckName, ResponseHelper(response));
            onComplete(static_cast<bool>(self));
        },
        [=](int code, const std::string& message) {
            if (AnalyticsCollector::Exists()) AnalyticsCollector::Get()->CustomisationPurchaseFailed(item);
            LogFailure("Error buying customisation item from server", code, message);
            onComplete(false);
        },
        VorlaBackend::k_maxRetries);
}

// Applies a purchase the server has confirmed: ownership first, then the price, the analytics and
// the look. The wearer comes from the answer, while truckName comes from the caller and is used
// only for the unlock report.
void CustomisationManager::TakeBoughtItem(const CustomisationItem& item, const std::string& truckName,
                                          const ResponseHelper& response) {
    const ResponseHelper worn(response.GetDictionary("equipped"));
    const std::string wearer = worn.GetString("vehicleId", "");
    UnlockItem(item);
    // Analytics are switched off for this payment because the spend is reported just below, with
    // the wearer as its item. Passing true would report it twice.
    Game::Currency()->RemoveFromBalance({Currency::k_workshop, item.m_price}, Currency::PurchaseType::Debug,
                                        item.m_itemGUID, false);
    if (AnalyticsCollector::Exists()) {
        AnalyticsCollector::Get()->UnlockedItems(truckName, {&item});
        AnalyticsCollector::Get()->CurrencySpent({.purchaseType = EnumName(Currency::PurchaseType::Workshop),
                                                  .item = wearer,
                                                  .coinCurrency = {},
                                                  .workshop = item.m_price});
    }
    Truck* truck = Game::TruckLibrary()->GetTruck(wearer);
    const CustomisationList* list = truck ? m_data->GetList(wearer) : nullptr;
    const std::string id = worn.GetString(FieldOf(item.m_category), "");
    // Unlike WearWhatServerSays, an empty or unknown id changes nothing here, so the truck keeps
    // its look instead of falling back to the default.
    const auto equipped = list && !id.empty() ? list->GetItem(id) : std::nullopt;
    if (equipped) SetEquippedID(*truck, *equipped);
    if (truck && truck == Game::Player()->LoadedTruck()) truck->ApplyCustomizations();
}

// Without a login these end in silence.
void CustomisationManager::SendItemRequest(const std::string& function, const ValueMap& payload,
                                           const std::string& failure, const Done& onComplete) {
    // onComplete isn't called at all in this case, whereas LoadCustomizations and
    // SendBuyItemRequest answer false. A caller must not wait for it.
    if (!IsLoggedIn()) return;
    // The content of the answer is ignored and no local state changes, so the caller has to update
    // ownership or looks itself.
    VorlaBackend::Execute(
        function, payload, [=](const Value&) { onComplete(true); },
        [=](int code, const std::string& message) {
            LogFailure(failure, code, message);
            onComplete(false);
        },
        VorlaBackend::k_maxRetries);
}
void CustomisationManager::SendEquipItemRequest(const CustomisationItem& item, const Done& onComplete) {
    SendItemRequest("api/game/customisations/equip", {{"customisationId", item.m_itemGUID}},
                    "Error equipping customisation item on server", onComplete);
}
void CustomisationManager::SendRemoveItemRequest(const CustomisationItem& item, const Done& onComplete) {
    SendItemRequest("debug/api/game/customisations/remove", {{"customisationId", item.m_itemGUID}},
                    "Error removing customisation item on server", onComplete);
}
void CustomisationManager::SendRemoveAllItemsRequest(const Done& onComplete) {
    if (!IsLoggedIn()) return;
    const Ref<CustomisationManager> self(this);
    VorlaBackend::Execute(
        "debug/api/game/customisations/removeall", ValueMap(),
        [=](const Value& response) { onComplete(self && self->SetCustomisationStateFromServer(response)); },
        [=](int code, const std::string& message) {
            LogFailure("Error removing all customisation items on server", code, message);
            onComplete(false);
        },
        VorlaBackend::k_maxRetries);
}
