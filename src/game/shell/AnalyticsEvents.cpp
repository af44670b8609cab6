// What the collector reports of offers, looks, quests, the card road and messages.

#include <cmath>

#include "engine/base/TextForms.h"
#include "game/progression/highway/HighwayManager.h"
#include "game/progression/looks/CustomisationManager.h"
#include "game/progression/money/Currency.h"
#include "game/progression/quests/QuestManager.h"
#include "game/shell/AnalyticsCollector.h"
#include "game/shell/Game.h"
#include "platform/consent/ConsentManager.h"
#include "platform/logging/VorlaLoggingController.h"
#include "ui/framework/VorlaScreenManager.h"

namespace {

AnalyticsCollector::Payload Age() { return {{"Age", EnumName(ConsentManager::Get()->Age().GetAgeGroup())}}; }

std::string WorkshopBalance() {
    return std::to_string(Game::Currency() ? Game::Currency()->GetBalance(Currency::k_workshop) : 0);
}

// Where the player stands as an offer is shown or bought.
std::string OfferPlace() {
    const VorlaScreenManager* screens = Game::ScreenManager();
    if (screens && screens->IsPopupOpen(PopupNames::Store)) return "Store";
    return screens && screens->IsPopupOpen(PopupNames::SpecialOffer_Popup) ? "Popup" : "Unknown";
}

// The kinds that bundles have by name; the first that fits counts.
std::string OfferType(const std::string& bundle) {
    static constexpr std::pair<const char*, const char*> k_types[] = {
        {"Starter", "Starter"}, {"Seasonal", "Seasonal"}, {"League", "PVP"}, {"5d", "Other"}, {"TankEarly", "Other"}};
    for (const auto& [part, type] : k_types) {
        if (bundle.find(part) != bundle.npos) return type;
    }
    return "Level";
}

}  // namespace

void AnalyticsCollector::QuestClaimed(const std::string& description) {
    const QuestManager* quests = Game::QuestManager();
    Report("DailyQuest.Claimed", {{"questName", description},
                                  {"questsClaimedToday", std::to_string(quests ? quests->NumQuestsClaimed() : 0)}});
}

// --- Offers

AnalyticsCollector::Payload AnalyticsCollector::OfferPayload(const Offer& offer, bool isBought) {
    Payload payload;
    if (isBought) payload["TimesClaimed"] = std::to_string(offer.timesClaimed);
    payload["OfferName"] = offer.bundle;
    payload["Bonus"] = offer.bonus;
    for (size_t i = 0; i < offer.items.size() && i < 3; ++i) {
        const std::string key = "Item" + std::to_string(i + 1);
        payload[key + "Name"] = offer.items[i].name;
        payload[key + "Quantity"] = std::to_string(offer.items[i].quantity);
        payload[key + "Type"] = offer.items[i].type;
    }
    payload["OfferType"] = OfferType(offer.bundle);
    const VorlaStore::Product* product = VorlaStore::GetProduct(offer.productId);
    payload["Price"] = product ? product->m_sReferencePrice : "";
    payload["TimeRemaining"] = FormatDouble(std::ceil((offer.expiry - Game::ServerTime()).TotalHours()));
    payload["NumberShown"] = std::to_string(offer.numAvailable);
    payload[isBought ? "PurchaseLocation" : "ViewLocation"] = OfferPlace();
    return payload;
}

void AnalyticsCollector::OfferShown(const Offer& offer) {
    IncrementIntStat("NumOfferViews", 1, true);
    Payload payload = OfferPayload(offer, false);
    payload["NumberOfTimesAnyOfferViewed"] = std::to_string(NumOfferViews());
    Report("OfferShown", payload);
}

void AnalyticsCollector::OfferBought(const Offer& offer) {
    Report("OfferBought", OfferPayload(offer, true));
    IncrementIntStat("NumOfferPurchases", 1, true);
}

// --- Looks

AnalyticsCollector::Payload AnalyticsCollector::CustomisationPayload(const std::string& truckName, const Items& items) {
    std::string types, parts;
    for (const CustomisationItem* item : items) {
        const std::string category = item->m_category == CustomisationItem::Category::Mascots     ? "Mascot"
                                     : item->m_category == CustomisationItem::Category::PaintJobs ? "Paint"
                                                                                                  : "Wheels";
        types += (types.empty() ? "" : ",") + category;
        parts += (parts.empty() ? "" : ",") + truckName + "." + item->m_name + "." + category;
    }
    const CustomisationManager* looks = Game::CustomisationManager();
    return {{"Vehicle", truckName},
            {"PartTypesChanged", types},
            {"PartsApplied", parts},
            {"ScoreMultiplier", "x" + std::to_string(looks ? looks->GetMultiplierTotal() : 0)},
            {"WorkshopCurrency", WorkshopBalance()}};
}

void AnalyticsCollector::UnlockedItems(const std::string& truckName, const Items& items) {
    Report("Part.Unlocked", CustomisationPayload(truckName, items));
}

void AnalyticsCollector::CustomisedVehicle(const std::string& truckName, bool autoEquip, const Items& items) {
    if (items.size() > 3)
        VorlaLoggingController::LogError("Game is logging too many equipped items (" + std::to_string(items.size()) +
                                         "/3) for " + truckName);
    Payload payload = CustomisationPayload(truckName, items);
    payload["AutoEquipped"] = YesNo(autoEquip);
    Report("Vehicle.Customised", payload);
}

void AnalyticsCollector::CustomisationPurchaseFailed(const CustomisationItem& item) {
    Report("CustomisationPurchaseFailed", {{"CurrencyBalance", WorkshopBalance()},
                                           {"CustomisationCost", std::to_string(item.m_price)},
                                           {"CustomisationItem", EnumName(item.m_category) + " " + item.m_name}});
}

// --- The card road. The services know these names, whatever their capitals.

void AnalyticsCollector::HighwayStart() { Report("Highway.Start", Age()); }
void AnalyticsCollector::HighwayPermissionRequired() { Report("Highway.PermissionNeeded", Age()); }
void AnalyticsCollector::HighwayPermissionRequested(const std::string& age) {
    Report("HighWay.PermissionRequested", {{"Age", age}});
}
void AnalyticsCollector::HighwayPermissionGranted() { Report("HighWay.PermissionGranted", Age()); }

void AnalyticsCollector::PurchaseHighwayContinue(int cost, const HighwayRun& run) {
    IncrementIntStat("NumHtwContinues", 1, true);
    Report("HighwayContinue.Purchased", {{"Round", std::to_string(run.round)},
                                         {"ContinueNumber", std::to_string(run.continues)},
                                         {"TotalContinues", std::to_string(NumHtwContinues())},
                                         {"Price", std::to_string(cost)}});
}

void AnalyticsCollector::ClaimHighwayPrize(bool success, const HighwayRun& run) {
    const float time = GetHtwTime();
    SetFloatStat("HtwTime", 0, true);
    if (HighwayManager* highway = Game::HighwayManager()) highway->m_isPlayingHtw = false;
    IncrementIntStat("HtwTotalPrizes", 1, true);

    std::string looks;
    const CustomisationManager* manager = Game::CustomisationManager();
    for (const CustomisationItem* item : run.customisations) {
        looks += (manager ? manager->GetTruckName(item->m_itemGUID) : "") + "." + item->m_name + "." +
                 EnumName(item->m_category) + ",";
    }
    Payload payload{{"ClaimedPrize", YesNo(success)},
                    {"Round", std::to_string(run.round)},
                    {"Continues", std::to_string(run.continues)},
                    {"PrizePremium", std::to_string(run.premium)},
                    {"PrizeWorkshop", std::to_string(run.workshop)},
                    {"PrizePrestige", std::to_string(run.prestige)},
                    {"PrizeStamina", std::to_string(run.stamina)},
                    {"PrizeCustomisation", looks}};
    if (time != 0) payload["TimeElapsed"] = MakeTimeString(time, "{1:00}:{2:00}:{3:00}");
    Report("HighwayPrize.Claimed", payload);
}

// --- Messages

namespace {
AnalyticsCollector::Payload CampaignPayload(const AnalyticsCollector::Campaign& campaign) {
    return {{"Title", campaign.name}, {"Intent", campaign.intent}, {"AssetType", "Image"}, {"Id", campaign.id}};
}
}  // namespace

void AnalyticsCollector::SetCampaignImpression(const Campaign& campaign) {
    Report("campaign.ButtonClickthrough", CampaignPayload(campaign));
}
void AnalyticsCollector::SetCampaignClicked(const Campaign& campaign) {
    Report("campaign.ButtonPushed", CampaignPayload(campaign));
}
