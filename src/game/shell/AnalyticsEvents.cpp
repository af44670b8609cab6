// What the collector reports of offers, looks, quests, the card road and messages.

#include <cmath>

#include "engine/base/TextForms.h"
#include "game/progression/highway/HighwayManager.h"
#include "game/progression/looks/CustomisationManager.h"
#include "game/progression/money/Currency.h"
#include "game/progression/quests/QuestManager.h"
#include "game/shell/AnalyticsCollector.h"
#include "game/shell/Game.h"
#include "game/shell/Player.h"
#include "platform/logging/VorlaLoggingController.h"
#include "ui/framework/VorlaScreenManager.h"

namespace {

AnalyticsCollector::Payload Age() { return {{"Age", EnumName(Player::AgeLevel())}}; }

// Sent as text, and "0" while there is no Currency object.
std::string WorkshopBalance() {
    return std::to_string(Game::Currency() ? Game::Currency()->GetBalance(Currency::k_workshop) : 0);
}

// Where the player stands as an offer is shown or bought.
std::string OfferPlace() {
    // The store is tested first, so with both popups open the answer is "Store". Without a screen
    // manager it is "Unknown".
    const VorlaScreenManager* screens = Game::ScreenManager();
    if (screens && screens->IsPopupOpen(PopupNames::Store)) return "Store";
    return screens && screens->IsPopupOpen(PopupNames::SpecialOffer_Popup) ? "Popup" : "Unknown";
}

// The kinds that products have by name; the first that fits counts.
std::string KindOfOffer(const std::string& productId) {
    // Order matters: an id that holds both "starter" and "season" is reported as "Starter", since
    // that pair stands first. A new, narrower part must go above a broader one that it may occur
    // with.
    static constexpr std::pair<const char*, const char*> k_types[] = {{"starter", "Starter"},
                                                                      {"season", "Seasonal"},
                                                                      {"pvpleague", "PVP"},
                                                                      {"welcomeback", "Other"},
                                                                      {"tank.early", "Other"}};
    for (const auto& [part, type] : k_types) {
        // The part may stand anywhere in the id, and capitals must match.
        if (productId.find(part) != productId.npos) return type;
    }
    // An id that fits no entry falls here, so a new kind of product goes out as "Level" until it
    // gets a line in the table.
    return "Level";
}

}  // namespace

void AnalyticsCollector::QuestClaimed(const std::string& description) {
    const QuestManager* quests = Game::QuestManager();
    Report("DailyQuest.Claimed", {{"questName", description},
                                  {"questsClaimedToday", std::to_string(quests ? quests->NumQuestsClaimed() : 0)}});
}

void AnalyticsCollector::GiftCollected(int normalCurrencyQuantity, const std::string& currencyVehicle,
                                       int premiumCurrencyQuantity) {
    // Counted before the report is built, so the total includes this gift: with 4 collected
    // before, 5 is sent.
    IncrementIntStat("GiftCollected", 1, true);
    Report("Gift.Collect", {{"TotalGiftsCollected", std::to_string(GetIntStat("GiftCollected"))},
                            {"CurrencyGift", std::to_string(normalCurrencyQuantity)},
                            {"CurrencyVehicle", currencyVehicle},
                            {"PremiumGift", std::to_string(premiumCurrencyQuantity)}});
}

void AnalyticsCollector::VehicleHowToUnlock(const std::string& truckName) {
    Report("VehicleHowToUnlock", {{"Name", truckName}});
}

// --- Friends

void AnalyticsCollector::SocialNotificationsOpened(int count) {
    Report("Social.ViewNotifications", {{"NotificationCount", std::to_string(count)}});
}

void AnalyticsCollector::SocialInvitesSent(const std::string& /*context*/, int count) {
    Report("Social.InviteComplete", {{"InviteCount", std::to_string(count)}});
}

void AnalyticsCollector::InviteFriend(const std::string& context, const std::string& result) {
    // Raised first for the same reason as with gifts: the number sent includes this invitation. It
    // rises whatever the result says.
    IncrementIntStat("NumInvitesSent", 1, true);
    Report(
        "InviteFriend",
        {{"NumInvitesSent", std::to_string(GetIntStat("NumInvitesSent"))}, {"Context", context}, {"Result", result}});
}

void AnalyticsCollector::AddedFriend() {
    // Expects to be called while the new friend is not yet in the player's count, and adds him
    // here: 4 friends before are reported as 5. Called later, it would report one too many.
    // Without a player the report says 1.
    const int before = Game::Player() ? Game::Player()->NumFriends() : 0;
    Report("AddedFriend", {{"NumberOfFriends", std::to_string(before + 1)}});
}

// --- Adverts

void AnalyticsCollector::AllowAppTracking(AppTrackingAuthorization::Status allowTracking, bool shownPopup,
                                          bool toSfirst) {
    // Authorized alone is an opt-in. Denied, restricted or not yet determined all go out as "opt
    // out"; the exact status can still be told from ATTrackingManagerAuthorization.
    const bool isAllowed = allowTracking == AppTrackingAuthorization::Status::Authorized;
    Report("IDFA.Choice",
           {{"AttPopupShown", YesNo(shownPopup)},
            {"Choice", isAllowed ? "opt in" : "opt out"},
            {"ATTrackingManagerAuthorization", "ATTrackingManagerAuthorizationStatus" + EnumName(allowTracking)},
            {"AttOrder", toSfirst ? "ToSFirst" : "AttFirst"}});
}

void AnalyticsCollector::StartedAdRequest(const std::string& zone, bool adCached) {
    Report("Video.AdRequested", {{"AdZone", zone}, {"AdCached", YesNo(adCached)}});
}

void AnalyticsCollector::ChannelEmpty(const std::string& channelName) {
    // The flag is a lower-case "true" here, unlike the "True" that YesNo gives.
    Report("video.AdvertError", {{"isAnzu", "true"}, {"ErrorMessage", "Empty Channel on " + channelName}});
}

// --- Offers

AnalyticsCollector::Payload AnalyticsCollector::OfferPayload(const Offer& offer, bool isBought) {
    Payload payload;
    // Present in the report of a purchase, absent when the offer is merely shown.
    if (isBought) payload["TimesClaimed"] = std::to_string(offer.timesClaimed);
    payload["OfferName"] = offer.bundle;
    payload["Bonus"] = offer.bonus;
    // The keys count from 1 and stop at three items: Item1Name, Item2Name, Item3Name and so on. A
    // fourth item is left out without notice, and an offer of one item has no Item2 or Item3 keys.
    for (size_t i = 0; i < offer.items.size() && i < 3; ++i) {
        const std::string key = "Item" + std::to_string(i + 1);
        payload[key + "Name"] = offer.items[i].name;
        payload[key + "Quantity"] = std::to_string(offer.items[i].quantity);
        payload[key + "Type"] = offer.items[i].type;
    }
    payload["OfferType"] = KindOfOffer(offer.productId);
    // A product the store does not know gives an empty price, but the report still goes out.
    const VorlaStore::Product* product = VorlaStore::GetProduct(offer.productId);
    payload["Price"] = product ? product->m_sReferencePrice : "";
    // Whole hours, rounded up, by the server's time rather than the device's clock: 90 minutes
    // left are 1.5 hours and count as 2. For an offer well past its expiry the number is negative.
    payload["TimeRemaining"] = FormatDouble(std::ceil((offer.expiry - Game::ServerTime()).TotalHours()));
    payload["NumberShown"] = std::to_string(offer.numAvailable);
    // The same place goes under a key that depends on the event, so that views and purchases can
    // be told apart.
    payload[isBought ? "PurchaseLocation" : "ViewLocation"] = OfferPlace();
    return payload;
}

void AnalyticsCollector::OfferShown(const Offer& offer) {
    // Must come before NumOfferViews is read below, so that this view is part of the number sent.
    IncrementIntStat("NumOfferViews", 1, true);
    Payload payload = OfferPayload(offer, false);
    payload["NumberOfTimesAnyOfferViewed"] = std::to_string(NumOfferViews());
    Report("OfferShown", payload);
}

void AnalyticsCollector::OfferBought(const Offer& offer) {
    // TimesClaimed comes from the offer as the caller filled it in, not from the statistic raised
    // on the next line.
    Report("OfferBought", OfferPayload(offer, true));
    IncrementIntStat("NumOfferPurchases", 1, true);
}

AnalyticsCollector::Payload AnalyticsCollector::UpsellPayload(const Upsell& upsell) {
    // Whether there was a purchase before is read from the statistics at the time of the call, and
    // goes out as "Yes" or "No", not as the "True" and "False" of YesNo.
    return {{"MadePurchaseBefore", NumPurchases() != 0 ? "Yes" : "No"},
            {"OfferTypeShown", upsell.type},
            {"VehicleType", upsell.carType},
            {"UpsellPrice", upsell.price},
            {"NumberShown", std::to_string(GetIntStat("UpsellShown_" + upsell.type))},
            {"TimeRemaining", FormatDouble(upsell.timeRemaining)},
            {"PurchaseLocation", upsell.purchaseLocation}};
}

void AnalyticsCollector::UpsellShown(const Upsell& upsell, bool wasPurchased) {
    // One count for upsells of all types together; it is raised first so that NumberOfTimesViewed
    // includes this view.
    IncrementIntStat("UpsellViews", 1, true);
    Payload payload = UpsellPayload(upsell);
    payload["Purchased"] = YesNo(wasPurchased);
    payload["NumberOfTimesViewed"] = std::to_string(GetIntStat("UpsellViews"));
    Report("UpsellShown", payload);
}

void AnalyticsCollector::UpsellBought(const Upsell& upsell) {
    // Each type has a counter of its own, as the type is part of the key: type "A" counts under
    // "UpsellBought_A". Renaming a type therefore starts a new count.
    IncrementIntStat("UpsellBought_" + upsell.type, 1, true);
    Report("Upsell.Bought", UpsellPayload(upsell));
}

// --- Looks

AnalyticsCollector::Payload AnalyticsCollector::CustomisationPayload(const std::string& truckName, const Items& items) {
    // Two lists in step, the nth entry of both being the nth item. For a truck "Tank" with the
    // paint "Red" and the wheels "Big" they read "Paint,Wheels" and
    // "Tank.Red.Paint,Tank.Big.Wheels". No entries give two empty texts. The pointers are used
    // unchecked, so none may be null.
    std::string types, parts;
    for (const CustomisationItem* item : items) {
        // A category that is neither mascot nor paint job is taken for wheels, so a new category
        // needs its own case here.
        const std::string category = item->m_category == CustomisationItem::Category::Mascots     ? "Mascot"
                                     : item->m_category == CustomisationItem::Category::PaintJobs ? "Paint"
                                                                                                  : "Wheels";
        types += (types.empty() ? "" : ",") + category;
        parts += (parts.empty() ? "" : ",") + truckName + "." + item->m_name + "." + category;
    }
    const CustomisationManager* looks = Game::CustomisationManager();
    // Without a CustomisationManager the multiplier is sent as "x0".
    return {{"Vehicle", truckName},
            {"PartTypesChanged", types},
            {"PartsApplied", parts},
            {"ScoreMultiplier", "x" + std::to_string(looks ? looks->GetMultiplierTotal() : 0)},
            {"WorkshopCurrency", WorkshopBalance()}};
}

void AnalyticsCollector::UnlockedItems(const std::string& truckName, const Items& items) {
    Report("Part.Unlocked", CustomisationPayload(truckName, items));
}
void AnalyticsCollector::ExchangedItems(const std::string& truckName, const Items& items) {
    Report("Part.Exchanged", CustomisationPayload(truckName, items));
}

void AnalyticsCollector::CustomisedVehicle(const std::string& truckName, bool autoEquip, const Items& items) {
    // More than three items are logged as an error, but the report still goes out with the full
    // list.
    if (items.size() > 3)
        VorlaLoggingController::LogError("Game is logging too many equipped items (" + std::to_string(items.size()) +
                                         "/3) for " + truckName);
    Payload payload = CustomisationPayload(truckName, items);
    payload["AutoEquipped"] = YesNo(autoEquip);
    Report("Vehicle.Customised", payload);
}

void AnalyticsCollector::CustomisationPurchaseFailed(const CustomisationItem& item) {
    // Balance and cost go out together, so the reports show how much the player was short of. The
    // category comes from EnumName here, not from the short names that CustomisationPayload uses.
    Report("CustomisationPurchaseFailed", {{"CurrencyBalance", WorkshopBalance()},
                                           {"CustomisationCost", std::to_string(item.m_price)},
                                           {"CustomisationItem", EnumName(item.m_category) + " " + item.m_name}});
}

// --- The card road. The services know these names, whatever their capitals.

void AnalyticsCollector::HighwayStart() { Report("Highway.Start", Age()); }
void AnalyticsCollector::HighwayPermissionRequired() { Report("Highway.PermissionNeeded", Age()); }
// The age is the text that the caller hands over; the other permission reports read the level from
// Player instead.
void AnalyticsCollector::HighwayPermissionRequested(const std::string& age) {
    Report("HighWay.PermissionRequested", {{"Age", age}});
}
void AnalyticsCollector::HighwayPermissionGranted() { Report("HighWay.PermissionGranted", Age()); }

void AnalyticsCollector::PurchaseHighwayContinue(int cost, const HighwayRun& run) {
    // ContinueNumber belongs to this run, TotalContinues to all runs so far. The count is raised
    // first, so the total includes the continue just bought.
    IncrementIntStat("NumHtwContinues", 1, true);
    Report("HighwayContinue.Purchased", {{"Round", std::to_string(run.round)},
                                         {"ContinueNumber", std::to_string(run.continues)},
                                         {"TotalContinues", std::to_string(NumHtwContinues())},
                                         {"Price", std::to_string(cost)}});
}

void AnalyticsCollector::ClaimHighwayPrize(bool success, const HighwayRun& run) {
    // Kept before the next line sets the statistic back to 0; read afterwards, the time of this
    // run would be lost. The reset lets the next run start from zero.
    const float time = GetHtwTime();
    SetFloatStat("HtwTime", 0, true);
    if (HighwayManager* highway = Game::HighwayManager()) highway->m_isPlayingHtw = false;
    // Counts both endings, a prize claimed and a prize left behind; ClaimedPrize in the payload
    // tells them apart.
    IncrementIntStat("HtwTotalPrizes", 1, true);

    std::string looks;
    const CustomisationManager* manager = Game::CustomisationManager();
    // Prizes may belong to different trucks, so the truck's name is looked up for each item. Here
    // a comma follows each entry, the last one included, unlike in CustomisationPayload. Without a
    // manager the entry begins with the dot.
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
    // Hours, minutes and seconds: 3725 s give "01:02:05". The format has no place for days, so a
    // time past 24 hours would start again at "00". When no time was counted the key is left out
    // rather than sent as zero.
    if (time != 0) payload["TimeElapsed"] = MakeTimeString(time, "{1:00}:{2:00}:{3:00}");
    Report("HighwayPrize.Claimed", payload);
}

// --- Messages

namespace {
AnalyticsCollector::Payload CampaignPayload(const AnalyticsCollector::Campaign& campaign) {
    // The asset type is the same for all campaigns; what differs is taken from the campaign as the
    // caller gives it.
    return {{"Title", campaign.name}, {"Intent", campaign.intent}, {"AssetType", "Image"}, {"Id", campaign.id}};
}
}  // namespace

void AnalyticsCollector::SetCampaignImpression(const Campaign& campaign) {
    Report("campaign.ButtonClickthrough", CampaignPayload(campaign));
}
void AnalyticsCollector::SetCampaignClicked(const Campaign& campaign) {
    Report("campaign.ButtonPushed", CampaignPayload(campaign));
}
void AnalyticsCollector::SetCampaignSent(const Campaign& campaign) {
    Report("campaign.CampaignSent", CampaignPayload(campaign));
}
