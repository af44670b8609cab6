/*
 * Decides which special offers the player can take and hands over what they hold. Offers and
 * receipts come in through m_playerOfferRequests and are kept by GUID; about once a second outside
 * races, CheckForAvailableOffers brings m_availableOffers up to date with them. A claim, paid with
 * game money or confirmed by the store, normally becomes a receipt that ParseClaimOfferResponse
 * takes, which awards the bundle and tells the listeners. Store payments are first noted in the
 * preferences and given once offers have come or the wait for them is over. Refresh must find the
 * save and the store before availability is judged.
 */
#include "game/progression/offers/PlayerOffers.h"

#include <algorithm>

#include "engine/base/TextForms.h"
#include "engine/scene/World.h"
#include "foundation/EventCodes.h"
#include "foundation/TimeUtils.h"
#include "game/progression/money/Currency.h"
#include "game/progression/offers/OfferRequests.h"
#include "game/shell/AnalyticsCollector.h"
#include "game/shell/Game.h"
#include "game/shell/Save.h"
#include "game/track/Level.h"
#include "game/vehicle/Truck.h"
#include "game/vehicle/TruckLibrary.h"
#include "platform/analytics/VorlaAnalytics.h"
#include "platform/logging/VorlaLoggingController.h"
#include "platform/prefs/VorlaPlayerPrefs.h"
#include "platform/store/VorlaStore.h"
#include "ui/framework/VorlaScreenManager.h"

COMPONENT(PlayerOffers)

namespace {

using Log = VorlaLoggingController;
using OfferType = PlayerOffers::OfferData::Type;

constexpr double k_secondsBetweenChecks = 1;
constexpr double k_longestWaitForOffers = 10;  // s
constexpr int k_runsBeforeStarterOffer = 5;
constexpr double k_daysBeforeNextOffer = 5;
constexpr int32_t k_earlyTankStage = 3, k_lateTankStage = 21;
// Counted from 0, so it is the fifth entry of m_levelOffers. m_30StageTankOffer moves this one
// entry to k_lateTankStage.
constexpr size_t k_lateTankOffer = 4;  // among the level offers

// Products that are paid for, but whose offers weren't known yet.
constexpr const char* k_paidKey = "OffersPaidFor";
// With a product's id: its truck was brought back by the store's books, and its order may still be heard of.
constexpr const char* k_restoredKey = "Restored_";

// m_duration is in minutes: 90 becomes 5400 seconds, an hour and a half.
TimeSpan DurationOf(const PlayerOffers::OfferData& offer) { return TimeSpan::FromSeconds(60.0 * offer.m_duration); }

// Null when there is no library yet or it doesn't know the name. The id is checked first, so
// GetTruck is asked for known names alone.
Truck* FindTruck(const std::string& name) {
    const TruckLibrary* trucks = Game::TruckLibrary();
    return trucks && trucks->GetTruckID(name) >= 0 ? trucks->GetTruck(name) : nullptr;
}

// Listeners get a list of two, the offer and its receipt. The second is an empty value when there
// is no receipt, as after the trigger of a purchasable offer.
void Route(GameEventCode event, const PlayerOffers::Offer& offer, const PlayerOffers::Receipt& receipt) {
    EventRouter::Global().RouteEvent(event,
                                     ValueList{RecordAsValue(offer), receipt ? RecordAsValue(receipt) : Value()});
}

// When a claim is reported, the new receipt has been taken and a used-up offer has left the list,
// so timesClaimed includes this claim and numAvailable no longer counts that offer.
AnalyticsCollector::Offer Report(const PlayerOffers& offers, const PlayerOffers::OfferData& offer) {
    AnalyticsCollector::Offer report;
    report.productId = offer.m_productId;
    report.expiry = offers.GetOfferExpiryDateTime(offer);
    report.numAvailable = static_cast<int>(offers.AvailableOffers().size());
    if (const OfferBundle* bundle = offers.GetOfferBundleByGuid(offer.m_guid)) {
        report.bundle = bundle->m_name;
        report.bonus = bundle->m_bonus;
        for (const auto& item : bundle->m_items)
            report.items.push_back({item.m_name, item.m_quantity, EnumName(item.m_type)});
    }
    if (const auto receipt = offers.GetOfferReceipt(offer.m_guid)) report.timesClaimed = receipt->m_numTimesClaimed;
    return report;
}

}  // namespace

// --- Life

PlayerOffers::PlayerOffers() = default;
// Defined here, where OfferRequests.h has made IPlayerOfferRequests complete, which deleting the
// requests needs.
PlayerOffers::~PlayerOffers() = default;

void PlayerOffers::OnWake() {
    // The handlers in Subscribe use the requests without asking whether they exist, so they are
    // made before the base class wakes.
    m_playerOfferRequests = std::make_unique<LocalPlayerOfferRequests>(*this);
    EventSubscriber::OnWake();
}

void PlayerOffers::Subscribe() {
    SubscribeTo(BootCodes::BOOT_PlatformInitialized, [this] {
        // Remote values can arrive after the game has started. Then the stage rule is read again
        // and the offers are fetched again, as the local requests find none before.
        VorlaAnalytics::Get()->ABTestDataReceived.Add(this, [this] {
            m_30StageTankOffer = VorlaAnalytics::GetABTestAttributeBool("TankOfferStage30", false);
            RefreshOffersAndReceipts();
        });
    });
    SubscribeTo(BootCodes::BOOT_GameInitialized, [this] {
        RefreshOffersAndReceipts();
        // The countdown starts together with the first fetch, so payments are given after ten
        // seconds even if remote values stay away.
        StartRoutine(StopWaitingForOffers());
    });
    SubscribeTo(GameEventCode::Products_StorePurchaseConfirmed,
                [this](const EnumValue&, const Value& productId) { OnPurchaseConfirmed(productId.AsText()); });
    SubscribeTo(UIEventCode::Offer_Trigger, [this](const EnumValue&, const Value& parameter) {
        if (const auto offer = parameter.AsRecord<OfferData>())
            m_playerOfferRequests->TriggerOffer(offer);
        else
            Log::LogError("PlayerOffers:OnOfferTrigger expected to receive an OfferData!");
    });
    SubscribeTo(UIEventCode::Offer_Claim, [this](const EnumValue&, const Value& parameter) { OnClaim(parameter); });

    // A server's news
    SubscribeTo(GameEventCode::Network_BootSyncComplete, [this] { m_playerOfferRequests->RequestReceipts(); });
    SubscribeTo(GameEventCode::Network_ReceivedOffers, [this](const EnumValue&, const Value& offers) {
        if (offers.IsList()) return ReceiveOffers(*offers.List());
        Log::LogError("PlayerOffers:OnNetworkReceivedOffers expected to receive a List<object>!");
    });
    SubscribeTo(GameEventCode::Network_ReceivedOfferReceipts, [this](const EnumValue&, const Value& receipts) {
        if (receipts.IsList()) return ReceiveOfferReceipts(*receipts.List());
        Log::LogError("PlayerOffers:OnNetworkReceivedOfferReceipts expected to receive a List<object>!");
    });
}

void PlayerOffers::OnClaim(const Value& parameter) {
    // Expects the offer and the name of a currency; an empty name sends an offer with a product to
    // the store. Other parameters end in OfferClaimFailed, so whoever waits for the claim still
    // gets an answer.
    const Offer offer = parameter.Size() == 2 ? parameter[0].AsRecord<OfferData>() : nullptr;
    if (offer) return m_playerOfferRequests->ClaimOffer(offer, parameter[1].AsText(), false);
    Log::LogError(
        "PlayerOffers:OnOfferClaim expected to receive a two object[] containing a OfferData and a "
        "Currency.Type!");
    EventRouter::Global().RouteEvent(GameEventCode::PlayerOffers_OfferClaimFailed);
}

// Destroys the requests used so far. Call it after OnWake, which would replace the new ones, and
// not with null, since they are used unchecked.
void PlayerOffers::SetRequests(std::unique_ptr<IPlayerOfferRequests> requests) {
    m_playerOfferRequests = std::move(requests);
}

void PlayerOffers::RefreshOffersAndReceipts() { StartRoutine(Refresh()); }

Routine PlayerOffers::Refresh() {
    m_playerOfferRequests->RequestOffers();
    m_playerOfferRequests->RequestReceipts();
    // Zero means that nothing is planned. It keeps OnFrame from starting another refresh or check
    // while this one waits; both times are set again below.
    m_nextOfferRefreshTime = m_nextAvailabiltyCheckTime = 0;
    co_await Until([this] { return !m_networkOffersRequested && !m_networkReceiptsRequested; });
    // FindStarterOffer reads the save without a check, and IsValidOffer asks the store about
    // products, so both must exist before going on.
    co_await Until([] { return VorlaStore::Exists() && SaveManager::Current(); });
    m_canCheckOfferAvailability = true;
    // The starter offer has to be known before the check, because CanOfferBeTriggered compares
    // with its GUID. Paid offers come last, when the list is up to date.
    FindStarterOffer();
    m_nextOfferRefreshTime = GetWorld().Time().real + m_refreshInterval;
    CheckForAvailableOffers();
    GivePaidOffers();
}

// Remote values may not come at all, but what was paid for does.
Routine PlayerOffers::StopWaitingForOffers() {
    co_await RealSeconds(k_longestWaitForOffers);
    // Stays true from here on. GivePaidOffers then no longer needs received offers, and
    // GivePaidOffer can award from the bundle alone.
    m_hasWaitedForOffers = true;
    GivePaidOffers();
}

void PlayerOffers::FindStarterOffer() {
    // A negative cohort counts as 0. With two starter offers, cohort 1 takes the second and cohort
    // 2 finds none, which resets the GUID, so the starter rule doesn't go on with an earlier one.
    // The bundle's m_offerId is filled by ReceiveOffer, so offers must have come first.
    const auto cohort = static_cast<size_t>(std::max(0, SaveManager::Current()->m_starterPackCohort));
    const OfferBundle* bundle =
        cohort < m_starterOffers.size() ? GetOfferBundleByProductId(m_starterOffers[cohort]) : nullptr;
    m_starterOfferGUID = bundle ? bundle->m_offerId : GUID();
}

void PlayerOffers::OnFrame() {
    if (m_networkOffersRequested || m_networkReceiptsRequested) return;
    if (Game::Level() && Game::Level()->IsInRace()) return;
    const double now = GetWorld().Time().real;
    // A refresh goes before a check, since it ends with a check of its own. During a request or a
    // race neither starts.
    if (m_nextOfferRefreshTime > 0 && now >= m_nextOfferRefreshTime)
        RefreshOffersAndReceipts();
    else if (m_nextAvailabiltyCheckTime > 0 && now >= m_nextAvailabiltyCheckTime)
        CheckForAvailableOffers();
}

// --- What comes in

void PlayerOffers::ReceiveOffers(const ValueList& offers) {
    // Offers are added or updated one by one, so a damaged one costs itself and not the rest.
    // Those that the new list lacks stay in m_offers.
    for (const Value& description : offers) {
        try {
            ReceiveOffer(description);
        } catch (const std::exception&) {
            Log::LogWarning(FormatText("Rejected offer {0} due to an invalid ID {1}", {0, description["id"].AsText()}));
        }
    }
    m_networkOffersReceived = true;
}

void PlayerOffers::ReceiveOffer(const Value& description) {
    const auto text = [&](const char* key) {
        return description[key].IsText() ? description[key].AsText() : std::string();
    };
    const GUID guid(text("id"));
    // The id and both dates are read before m_offers is touched. If one of them throws, no
    // half-filled offer is left in the map.
    const DateTime start = TimeUtils::ParseJavaScriptISODateTimeString(text("startDate"));
    const DateTime expiry = TimeUtils::ParseJavaScriptISODateTimeString(text("expiryDate"));
    if (!guid.IsValid()) throw std::invalid_argument("an offer must have an id");

    // A known offer is updated in place. Other lists hold the same shared object and compare by
    // pointer, so they see the new values and still find it.
    Offer& offer = m_offers[guid];
    if (!offer) offer = std::make_shared<OfferData>();
    offer->m_guid = guid;
    offer->m_version = description["version"].AsInt();
    offer->m_name = text("name");
    offer->m_description = text("description");
    // A missing type becomes -1, and a number outside -1 to 2 is pulled to the nearer end, so 7
    // becomes 2.
    offer->m_type = static_cast<OfferType>(std::clamp(description["type"].AsInt(-1), -1, 2));
    offer->m_priority = description["priority"].AsInt();
    offer->m_softCurrency1Cost = description["softCurrency1Cost"].AsInt();
    offer->m_hardCurrency1Cost = description["hardCurrency1Cost"].AsInt();
    offer->m_duration = description["duration"].AsInt();
    offer->m_maxClaims = description["maxClaims"].AsInt();
    offer->m_startDateTime = start;
    offer->m_expiryDateTime = expiry;
    offer->m_productId = text("iap");
    if (offer->m_productId.empty()) return;

    // An offer received again is the same object, so its entry needs no change. If two offers name
    // one product, the first keeps the entry.
    if (!m_offerProducts.Has(offer->m_productId)) m_offerProducts[offer->m_productId] = offer;
    // The bundle gets the offer's GUID, by which GetOfferBundleByGuid finds the contents later. An
    // offer that no bundle points to is refused by IsValidOffer.
    const auto bundle = std::ranges::find(m_offerBundles, offer->m_productId, &OfferBundle::m_productId);
    if (bundle == m_offerBundles.end())
        Log::LogError("[PlayerOffers] Could not find offer bundle for product: " + offer->m_productId);
    else
        bundle->m_offerId = guid;
}

void PlayerOffers::ReceiveOfferReceipts(const ValueList& receipts) {
    for (const Value& receipt : receipts) {
        try {
            TakeReceipt(receipt);
        } catch (const std::exception& error) {
            Log::LogWarning(std::string("A damaged receipt of an offer is left out: ") + error.what());
        }
    }
    // Saved once after the loop rather than for each receipt; that is why TakeReceipt itself
    // doesn't save.
    m_playerOfferRequests->SaveReceipts(m_receipts);
    m_networkReceiptsReceived = true;
}

PlayerOffers::Receipt PlayerOffers::ReceiveOfferReceipt(const Value& receipt) {
    const Receipt taken = TakeReceipt(receipt);
    m_playerOfferRequests->SaveReceipts(m_receipts);
    return taken;
}

PlayerOffers::Receipt PlayerOffers::TakeReceipt(const Value& value) {
    const GUID guid(value["offerId"].AsText());
    // Checked before the map is asked, as m_receipts[guid] would otherwise create an entry for a
    // receipt that names no offer.
    if (!guid.IsValid()) throw std::invalid_argument("it names no offer");
    const std::string date = value["triggeredDate"].AsText();
    Receipt& kept = m_receipts[guid];
    if (!kept) kept = std::make_shared<ReceiptData>();
    // A second owner of the same object. The fields written here are at once visible to the
    // lookups through m_receipts further down.
    const Receipt receipt = kept;
    receipt->m_offerGuid = guid;
    receipt->m_isTriggered = !date.empty();
    DateTime& triggered = receipt->m_triggeredDateTime = ParseDate(date).value_or(DateTime());
    Game::EndOfPause(triggered, Game::ServerTime(), [&](DateTime now) { triggered = now; });  // it can't be later
    receipt->m_numTimesClaimed = value["numTimesClaimed"].AsInt();

    const Offer offer = GetOffer(guid);
    // Without the offer its duration is unknown. The receipt is kept, but the notes about the last
    // trigger and the last end are left alone.
    if (!offer) return receipt;
    const DateTime start = receipt->m_triggeredDateTime, end = start + DurationOf(*offer);
    // The newest trigger that is still open wins, and with equal times the earlier one stays. Both
    // checks look the receipt up by GUID, so its date and claims must be filled in by now.
    if (start > m_lastOfferTriggerTime && !HasOfferExpired(*offer) && !HasOfferBeenMaxClaimed(*offer)) {
        m_lastOfferTriggerTime = start;
        m_lastOfferTriggered = offer;
    }
    // Offers that are over count as well: one triggered at 12:00 for 90 minutes ends at 13:30. The
    // latest end feeds the five-day rule in TriggerAnyNewOffers.
    m_lastOfferEndTime = std::max(m_lastOfferEndTime, end);
    return receipt;
}

// Writes the same keys that TakeReceipt reads, so claims made on this device take the same way as
// a server's answers.
Value PlayerOffers::MakeReceipt(const GUID& offerId, DateTime triggered, int32_t numTimesClaimed) const {
    return ValueMap{{"offerId", offerId.ToString()},
                    {"triggeredDate", FormatDate(triggered)},
                    {"numTimesClaimed", numTimesClaimed}};
}

// --- What is there

PlayerOffers::Offer PlayerOffers::GetOffer(const GUID& guid) const {
    const Offer* offer = m_offers.Find(guid);
    return offer ? *offer : nullptr;
}
PlayerOffers::Receipt PlayerOffers::GetOfferReceipt(const GUID& guid) const {
    const Receipt* receipt = m_receipts.Find(guid);
    return receipt ? *receipt : nullptr;
}
PlayerOffers::Offer PlayerOffers::OfferForProduct(std::string_view productId) const {
    const Offer* offer = m_offerProducts.Find(productId);
    return offer ? *offer : nullptr;
}

const OfferBundle* PlayerOffers::GetOfferBundleByGuid(const GUID& offerId) const {
    const auto found = std::ranges::find(m_offerBundles, offerId, &OfferBundle::m_offerId);
    // An id that isn't valid finds nothing, or it could match a bundle that no offer has been
    // linked to yet.
    return found == m_offerBundles.end() || !offerId.IsValid() ? nullptr : &*found;
}
const OfferBundle* PlayerOffers::GetOfferBundleByProductId(std::string_view productId) const {
    const auto found = std::ranges::find(m_offerBundles, productId, &OfferBundle::m_productId);
    return found == m_offerBundles.end() ? nullptr : &*found;
}

PlayerOffers::Offer PlayerOffers::GetAvailableOfferForProductId(std::string_view productId) const {
    const auto found =
        std::ranges::find_if(m_availableOffers, [&](const Offer& offer) { return offer->m_productId == productId; });
    return found == m_availableOffers.end() ? nullptr : *found;
}

PlayerOffers::Offer PlayerOffers::MostRecentOffer() const {
    // Null once the last triggered offer has left the available ones, even though
    // m_lastOfferTriggered still holds it.
    return std::ranges::count(m_availableOffers, m_lastOfferTriggered) > 0 ? m_lastOfferTriggered : nullptr;
}

bool PlayerOffers::StarterOfferAvailable() const {
    const Offer starter = StarterOffer();
    return starter && std::ranges::count(m_availableOffers, starter) > 0;
}

void PlayerOffers::AddAvailableOffer(const Offer& offer) {
    if (std::ranges::count(m_availableOffers, offer) == 0) m_availableOffers.push_back(offer);
    // Sorted even when the offer was already there, because an update may have changed priorities.
    // Higher ones come first and equals keep their order: 1, 5, 5 becomes 5, 5, 1.
    std::ranges::stable_sort(m_availableOffers, std::greater(), [](const Offer& each) { return each->m_priority; });
}

void PlayerOffers::SetCanCheckOfferAvailability(bool canCheck) {
    m_canCheckOfferAvailability = canCheck;
    // Catches up at once if no check has been made yet; later checks wait for OnFrame.
    if (canCheck && !m_hasCheckedAvailability) CheckForAvailableOffers();
}

void PlayerOffers::CheckForAvailableOffers() {
    if (m_canCheckOfferAvailability) {
        m_hasCheckedAvailability = true;
        const DateTime now = Game::ServerTime();
        // Goes backwards, since erasing shifts what lies behind: with three offers i runs 2, 1, 0.
        // The offer is copied and erased before the event, so listeners get a living object and
        // see a list without it.
        for (size_t i = m_availableOffers.size(); i-- > 0;) {
            if (i >= m_availableOffers.size()) continue;  // whoever heard of the last one has removed more
            const Offer offer = m_availableOffers[i];
            if (IsAvailableAt(*offer, now)) continue;
            m_availableOffers.erase(m_availableOffers.begin() + static_cast<std::ptrdiff_t>(i));
            EventRouter::Global().RouteEvent(GameEventCode::PlayerOffers_OfferExpired, RecordAsValue(offer));
        }
        for (const auto& [guid, offer] : m_offers) {
            if (std::ranges::count(m_availableOffers, offer) == 0 && IsAvailableAt(*offer, now))
                AddAvailableOffer(offer);
        }
    }
    // Planned also when checking is switched off, so OnFrame keeps asking and checks begin again
    // within about a second.
    m_nextAvailabiltyCheckTime = GetWorld().Time().real + k_secondsBetweenChecks;
}

// --- Rules

bool PlayerOffers::IsValidOffer(const OfferData& offer) const {
    const OfferBundle* bundle = GetOfferBundleByGuid(offer.m_guid);
    if (!bundle) return false;
    bool hasTruck = false;
    // One truck that is unknown or already owned makes the whole bundle invalid, whatever else it
    // holds.
    for (const OfferBundle::BundleItem& item : bundle->m_items) {
        if (item.m_type != OfferBundle::ItemType::Vehicle) continue;
        hasTruck = true;
        const Truck* truck = FindTruck(item.m_name);
        if (!truck || truck->IsUnlocked()) return false;
    }
    const VorlaStore::Product* product = VorlaStore::GetProduct(offer.m_productId);
    // A product that the store doesn't know passes. A pending payment blocks the offer; an earlier
    // purchase blocks it if a truck is inside, so a bundle of gems can be bought again.
    return !product || (!product->m_bIsPaymentPending && !(hasTruck && product->m_bHasBeenPurchased));
}

bool PlayerOffers::HasOfferStarted(const OfferData& offer) const { return offer.m_startDateTime <= Game::ServerTime(); }

DateTime PlayerOffers::GetOfferExpiryDateTime(const OfferData& offer) const {
    const Receipt receipt = GetOfferReceipt(offer.m_guid);
    const bool isTimed = offer.m_type == OfferType::LockBox || offer.m_type == OfferType::TimedOffer;
    // Lock boxes and timed offers run from their trigger: at 12:00 with 90 minutes they end at
    // 13:30. Before a receipt, and for other types, the fixed expiry date counts.
    return isTimed && receipt ? receipt->m_triggeredDateTime + DurationOf(offer) : offer.m_expiryDateTime;
}

TimeSpan PlayerOffers::TimeLeft(const OfferData& offer) const {
    const TimeSpan left = std::max(GetOfferExpiryDateTime(offer) - Game::ServerTime(), TimeSpan());
    const bool isTimed = offer.m_type == OfferType::LockBox || offer.m_type == OfferType::TimedOffer;
    // A clock that was set back would promise weeks.
    return isTimed && GetOfferReceipt(offer.m_guid) ? std::min(left, DurationOf(offer)) : left;
}

bool PlayerOffers::HasExpiredAt(const OfferData& offer, DateTime now) const {
    return offer.m_type != OfferType::None && GetOfferExpiryDateTime(offer) <= now;
}
bool PlayerOffers::HasOfferExpired(const OfferData& offer) const { return HasExpiredAt(offer, Game::ServerTime()); }

bool PlayerOffers::HasOfferBeenMaxClaimed(const OfferData& offer) const {
    const Receipt receipt = GetOfferReceipt(offer.m_guid);
    return receipt && receipt->m_numTimesClaimed >= offer.m_maxClaims;
}

bool PlayerOffers::CanOfferBeClaimed(const OfferData& offer) const {
    const Receipt receipt = GetOfferReceipt(offer.m_guid);
    // For a lock box this turns expiry round: it can't be claimed until its time is over.
    if (!receipt || (offer.m_type == OfferType::LockBox && !HasOfferExpired(offer))) return false;
    return receipt->m_numTimesClaimed < offer.m_maxClaims;
}

bool PlayerOffers::HasRunOnStage(int32_t stageId) const {
    return SaveManager::Current() && SaveManager::Current()->GetDataForStage(stageId)->m_totalRuns > 0;
}

bool PlayerOffers::IsSeasonalOffer(const OfferData& offer) const {
    return std::ranges::count(m_seasonalOffers, offer.m_productId) > 0;
}

bool PlayerOffers::CanOfferBeTriggered(const OfferData& offer) const {
    const Save* save = SaveManager::Current();
    // The rules for offers that have no receipt yet. The lists for levels, leagues and the
    // five-day offer aren't asked here; IsAvailableAt accepts those on account of the receipt that
    // a trigger gives them.
    return offer.m_guid == m_starterOfferGUID ||
           (IsSeasonalOffer(offer) && save && save->m_onboardingStep == OnBoardingStep::Complete) ||
           (IsEarlyTankOffer(offer) && HasRunOnStage(k_earlyTankStage));
}

bool PlayerOffers::IsAvailableAt(const OfferData& offer, DateTime now) const {
    if (offer.m_type == OfferType::None || offer.m_startDateTime > now || !IsValidOffer(offer)) return false;
    const Receipt receipt = GetOfferReceipt(offer.m_guid);
    // A lock box opens when its time is over, and then waits.
    const bool mayHaveExpired = offer.m_type == OfferType::LockBox && receipt;
    if (!mayHaveExpired && HasExpiredAt(offer, now)) return false;
    // With a receipt the claims left decide, and the trigger rules no longer matter. Without one
    // the offer must still be allowed to start.
    return receipt ? receipt->m_numTimesClaimed < offer.m_maxClaims : CanOfferBeTriggered(offer);
}
bool PlayerOffers::IsOfferAvailable(const OfferData& offer) const { return IsAvailableAt(offer, Game::ServerTime()); }

// --- Triggers

bool PlayerOffers::TriggerOfferIfNew(const Offer& offer) {
    // The order matters: a null offer stops at the first test. A receipt means that the offer was
    // triggered before, so it isn't started twice; a purchasable one gets no receipt and can come
    // through again.
    return offer && !GetOfferReceipt(offer->m_guid) && IsValidOffer(*offer) &&
           m_playerOfferRequests->TriggerOffer(offer);
}

void PlayerOffers::OfferTriggered(const Offer& offer, const Value& receiptValue) {
    // Put on the list at once, so listeners to the event below find it there without waiting for
    // the next check.
    AddAvailableOffer(offer);
    Receipt receipt;
    if (!receiptValue.IsNone()) {
        m_hasShownOfferThisSession = false;
        receipt = ReceiveOfferReceipt(receiptValue);
    }
    Route(GameEventCode::PlayerOffers_OfferTriggered, offer, receipt);
}

bool PlayerOffers::TriggerAnyNewOffers() {
    bool hasTriggered = false;  // by the last rule that tried
    for (size_t i = 0; i < m_levelOffers.size(); ++i) {
        const int32_t stage = m_30StageTankOffer && i == k_lateTankOffer ? k_lateTankStage : m_levelOffers[i].m_levelid;
        const Offer offer = OfferForProduct(m_levelOffers[i].m_levelOffer);
        if (offer && HasRunOnStage(stage)) hasTriggered = TriggerOfferIfNew(offer);
    }

    const VorlaScreenManager* screens = Game::ScreenManager();
    const bool isInStore = screens && screens->IsPopupOpen(PopupNames::Store);
    // The starter offer is due from the sixth completed run on, or earlier if the store is open.
    if (AnalyticsCollector::RunsComplete() > k_runsBeforeStarterOffer || isInStore)
        hasTriggered = TriggerOfferIfNew(StarterOffer());

    const Offer tank = OfferForProduct(m_earlyTankOffer);
    if (tank && HasRunOnStage(k_earlyTankStage) && IsOfferAvailable(*tank)) hasTriggered = TriggerOfferIfNew(tank);

    const Offer fiveDays = OfferForProduct(m_5DayOffer);
    // Needs an earlier offer to count from: if the last ended on the 1st at noon, this one starts
    // after noon on the 6th. An end that still lies ahead gives a negative span and waits.
    if (fiveDays && m_lastOfferEndTime.IsSet() &&
        (Game::ServerTime() - m_lastOfferEndTime).TotalDays() > k_daysBeforeNextOffer)
        hasTriggered = TriggerOfferIfNew(fiveDays);

    const Save* save = SaveManager::Current();
    for (const std::string& product : m_seasonalOffers) {
        const Offer offer = OfferForProduct(product);
        if (offer && IsOfferAvailable(*offer) && save && save->m_onboardingStep == OnBoardingStep::Complete)
            hasTriggered = TriggerOfferIfNew(offer);
    }
    return hasTriggered;
}

void PlayerOffers::TriggerLeagueOffer(int league) {
    // Leagues count from 1, so league 1 takes the first entry. Numbers outside the list do
    // nothing.
    if (league < 1 || league > static_cast<int>(m_pvpOffers.size())) return;
    TriggerOfferIfNew(OfferForProduct(m_pvpOffers[static_cast<size_t>(league - 1)]));
}

// --- Giving

void PlayerOffers::ParseClaimOfferResponse(const Value& answer) {
    const Value& claimed = answer[k_receiptJsonKey];
    if (!claimed.IsMap()) {
        Log::LogError("PlayerOffers:NetworkClaimOffer - did not receive the response key: offerReceipt");
        EventRouter::Global().RouteEvent(GameEventCode::PlayerOffers_OfferClaimFailed);
        return;
    }
    const SavedAsOne together;  // that it was taken, and what was in it
    const Receipt receipt = ReceiveOfferReceipt(claimed);
    const Offer offer = GetOffer(receipt->m_offerGuid);
    // The bundle is awarded even if the offer itself isn't known; the report and the events need
    // the offer and are left out then.
    if (const OfferBundle* bundle = GetOfferBundleByGuid(receipt->m_offerGuid)) AwardOffer(*bundle);
    if (!offer) return;
    // The erase runs once the claims are used up, and its result tells whether the offer was still
    // listed. So OfferExpired isn't sent for one that had already gone.
    const bool isGone = receipt->m_numTimesClaimed >= offer->m_maxClaims && std::erase(m_availableOffers, offer) > 0;
    // While the popup is still open: the report tells where it was bought.
    if (AnalyticsCollector::Exists()) AnalyticsCollector::Get()->OfferBought(Report(*this, *offer));
    if (isGone) EventRouter::Global().RouteEvent(GameEventCode::PlayerOffers_OfferExpired, RecordAsValue(offer));
    Route(GameEventCode::PlayerOffers_OfferClaimed, offer, receipt);
}

void PlayerOffers::ReportShown(const OfferData& offer) const {
    if (AnalyticsCollector::Exists()) AnalyticsCollector::Get()->OfferShown(Report(*this, offer));
}

void PlayerOffers::AwardOffer(const OfferBundle& bundle) const {
    const std::string restored = k_restoredKey + bundle.m_productId;
    // The note is used up here: RestorePurchasedOffers has unlocked the truck for this same
    // purchase, so finding it unlocked must not pay its price in gems as well.
    const bool isTruckRestored = VorlaPlayerPrefs::HasKey(restored);
    if (isTruckRestored) VorlaPlayerPrefs::DeleteKey(restored);
    for (const OfferBundle::BundleItem& item : bundle.m_items) {
        if (item.m_type == OfferBundle::ItemType::Currency)
            Game::Currency()->AddWhole({item.m_name, item.m_quantity}, false);
        if (item.m_type != OfferBundle::ItemType::Vehicle) continue;
        Truck* truck = FindTruck(item.m_name);
        if (!truck) continue;
        // A truck that the player got in the meantime is made good with its m_cost in gems: one
        // that costs 300 brings 300.
        if (truck->IsUnlocked()) {  // won while a parent was thinking
            if (!isTruckRestored) Game::Currency()->AddWhole({Currency::k_premium, truck->m_cost}, false);
            continue;
        }
        truck->Unlock();
        if (!AnalyticsCollector::Exists()) continue;
        AnalyticsCollector::Get()->TruckUnlock({.name = truck->NameForPrestigeLevel(truck->UnlockedPrestigeLevel()),
                                                .purchaseLocation = EnumName(Truck::TruckPurchaseLocation::Offer)});
    }
}

// A payment may be heard of at the start, before anybody knows the offers. Then it is noted, and the note is
// saved with the purchase.
void PlayerOffers::OnPurchaseConfirmed(const std::string& productId) {
    if (!GetOfferBundleByProductId(productId)) return;  // gems and the like
    const std::string waiting = VorlaPlayerPrefs::GetString(k_paidKey);
    // Each id ends with a space, so two payments read as "a b ". A product confirmed twice stands
    // there twice and is given twice.
    VorlaPlayerPrefs::SetString(k_paidKey, waiting + productId + " ");
    if (m_canCheckOfferAvailability) GivePaidOffers();
}

void PlayerOffers::GivePaidOffers() {
    if (!m_networkOffersReceived && !m_hasWaitedForOffers) return;
    // Read anew in each round, since giving may add or take notes. From "a b " the first round
    // stores "b " and gives a; the next stores an empty text, which ends the loop. The id is cut
    // off before giving, so a nested call can't give it again.
    for (std::string waiting = VorlaPlayerPrefs::GetString(k_paidKey); waiting.find(' ') != waiting.npos;
         waiting = VorlaPlayerPrefs::GetString(k_paidKey)) {
        const SavedAsOne together;
        VorlaPlayerPrefs::SetString(k_paidKey, waiting.substr(waiting.find(' ') + 1));
        GivePaidOffer(waiting.substr(0, waiting.find(' ')));
    }
}

// It was paid for, so it is given, also when the offer is over by now.
void PlayerOffers::GivePaidOffer(const std::string& productId) {
    const OfferBundle* bundle = GetOfferBundleByProductId(productId);
    Offer offer = GetAvailableOfferForProductId(productId);
    if (!offer && bundle) offer = GetOffer(bundle->m_offerId);
    if (!offer) {
        Log::LogError("Offer Data does not exist for product id " + productId + ".");
        // The player still gets the contents, but without an offer there is no receipt to write
        // and no event to send.
        if (bundle) AwardOffer(*bundle);
        return;
    }
    const Receipt receipt = GetOfferReceipt(offer->m_guid);
    // A payment without a receipt counts as triggered now and claimed once; one with 1 claim goes
    // to 2. The limit of claims isn't asked, as the money has been taken.
    const Value claimed = MakeReceipt(offer->m_guid, receipt ? receipt->m_triggeredDateTime : Game::ServerTime(),
                                      receipt ? receipt->m_numTimesClaimed + 1 : 1);
    ParseClaimOfferResponse(ValueMap{{k_receiptJsonKey, claimed}});
}

void PlayerOffers::RestorePurchasedOffers() const {
    // What is paid for, but not given yet, comes by itself.
    const std::string waiting = " " + VorlaPlayerPrefs::GetString(k_paidKey);
    for (const OfferBundle& bundle : m_offerBundles) {
        const VorlaStore::Product* product = VorlaStore::GetProduct(bundle.m_productId);
        if (!product || !product->m_bHasBeenPurchased || !SaveManager::Current()) continue;
        // The spaces on both sides make whole ids match: "tank" isn't found in " tank_big ".
        if (waiting.find(" " + bundle.m_productId + " ") != waiting.npos) continue;
        for (const OfferBundle::BundleItem& item : bundle.m_items) {
            // Trucks alone are brought back. Currency in the bundle isn't given again, and a truck
            // that is already unlocked leaves no note for AwardOffer.
            const Truck* truck = item.m_type == OfferBundle::ItemType::Vehicle ? FindTruck(item.m_name) : nullptr;
            if (!truck || truck->IsUnlocked()) continue;
            SaveManager::Current()->GetDataForTruck(truck->Type())->m_isUnlocked = true;
            VorlaPlayerPrefs::SetBool(k_restoredKey + bundle.m_productId, true);
        }
    }
}
