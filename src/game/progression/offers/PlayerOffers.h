#pragma once

#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/DateTime.h"
#include "foundation/EventSubscriptions.h"
#include "foundation/Guid.h"

class IPlayerOfferRequests;

// What the buyer of an offer gets.
struct OfferBundle {
    MEMBER_ENUM(ItemType, Vehicle, Customisation, Currency)
    struct BundleItem {
        ItemType m_type = ItemType::Vehicle;
        std::string m_name;  // of the truck or currency
        int32_t m_quantity = 1;
        FIELDS(m_type, m_name, m_quantity)
    };
    std::string m_name;
    std::vector<BundleItem> m_items;
    std::string m_bonus;  // a line that the screens show
    std::string m_productId;
    GUID m_offerId;  // of the definition that sells it; found when that is read
    FIELDS(m_name, m_items, m_bonus, m_productId)
};

// Offers that are there for a while: `Game::Player()->PlayerOffers()`.
//
// When, for how long and how often is said by the remote value "OffersConfig";
// what is in them, and what leads to them, by economy.json. What this player did
// with each is kept as a receipt in the preference "OfferReceipts". An offer
// without a receipt waits for its trigger: so many runs, a stage, a season.
//
// Screens show AvailableOffers and send Offer_Claim. All times are the server's.
class PlayerOffers : public EventSubscriber {
public:
    struct OfferData {
        MEMBER_ENUM(Type, None = -1, Purchasable, LockBox, TimedOffer)
        GUID m_guid;
        int32_t m_version = 0;
        std::string m_name, m_description;
        Type m_type = Type::None;
        int32_t m_priority = 0;  // the highest comes first
        int32_t m_softCurrency1Cost = 0, m_hardCurrency1Cost = 0;
        int32_t m_duration = 0;  // minutes from its trigger; a lock box opens then, a timed offer ends
        int32_t m_maxClaims = 0;
        DateTime m_startDateTime, m_expiryDateTime;  // the latter only until it is triggered, or for a Purchasable
        std::string m_productId;                     // in the store; empty: costs no real money
        FIELDS(m_guid, m_version, m_name, m_description, m_type, m_priority, m_softCurrency1Cost, m_hardCurrency1Cost,
               m_duration, m_maxClaims, m_startDateTime, m_expiryDateTime, m_productId)
    };
    struct ReceiptData {
        GUID m_offerGuid;
        bool m_isTriggered = false;
        DateTime m_triggeredDateTime;
        int32_t m_numTimesClaimed = 0;
        FIELDS(m_offerGuid, m_isTriggered, m_triggeredDateTime, m_numTimesClaimed)
    };
    struct LevelOffer {
        std::string m_levelOffer;  // the product
        int32_t m_levelid = 0;     // the stage whose first run triggers it
        FIELDS(m_levelOffer, m_levelid)
    };
    using Offer = std::shared_ptr<OfferData>;
    using Receipt = std::shared_ptr<ReceiptData>;
    using Receipts = OrderedMap<GUID, Receipt>;

    static constexpr const char *k_offersJsonKey = "offers", *k_receiptsJsonKey = "offerReceipts",
                                *k_receiptJsonKey = "offerReceipt";

    int32_t m_refreshInterval = 3600;  // s
    std::vector<OfferBundle> m_offerBundles;
    std::vector<std::string> m_starterOffers;  // products, by Save::m_starterPackCohort
    std::vector<LevelOffer> m_levelOffers;
    std::vector<std::string> m_pvpOffers;  // by league
    std::vector<std::string> m_seasonalOffers;
    std::string m_5DayOffer, m_earlyTankOffer;
    FIELDS_AFTER(Component, m_refreshInterval, m_offerBundles, m_starterOffers, m_levelOffers, m_pvpOffers,
                 m_seasonalOffers, m_5DayOffer, m_earlyTankOffer)
    bool m_30StageTankOffer = false;  // a remote value

    PlayerOffers();
    ~PlayerOffers() override;

    // --- What the player sees
    const std::vector<Offer>& AvailableOffers() const { return m_availableOffers; }  // by priority
    bool HasAnyAvailableOffers() const { return !m_availableOffers.empty(); }
    Offer GetAvailableOfferForProductId(std::string_view productId) const;
    Offer MostRecentOffer() const;  // the last one triggered, while it is available
    bool IsAnyOfferTriggered() const { return MostRecentOffer() != nullptr; }
    bool HasShownOfferThisSession() const { return m_hasShownOfferThisSession; }
    void SetHasShownOfferThisSession(bool hasShown) { m_hasShownOfferThisSession = hasShown; }
    const OfferBundle* GetOfferBundleByGuid(const GUID& offerId) const;
    const OfferBundle* GetOfferBundleByProductId(std::string_view productId) const;
    // Never more than the offer's whole duration, wherever the clock stands.
    TimeSpan TimeLeft(const OfferData& offer) const;
    void ReportShown(const OfferData& offer) const;  // to analytics

    // --- Triggers. They answer whether the last one that was tried has worked.
    bool TriggerAnyNewOffers();
    void TriggerLeagueOffer(int league);  // from 1
    bool TriggerOfferIfNew(const Offer& offer);

    // --- Rules
    bool IsOfferAvailable(const OfferData& offer) const;
    bool IsValidOffer(const OfferData& offer) const;  // holds nothing that the player has, or a parent is asked for
    bool HasOfferStarted(const OfferData& offer) const;
    bool HasOfferExpired(const OfferData& offer) const;
    DateTime GetOfferExpiryDateTime(const OfferData& offer) const;
    bool CanOfferBeClaimed(const OfferData& offer) const;
    bool HasOfferBeenMaxClaimed(const OfferData& offer) const;
    bool CanOfferBeTriggered(const OfferData& offer) const;  // shows without a trigger
    bool IsSeasonalOffer(const OfferData& offer) const;
    bool IsEarlyTankOffer(const OfferData& offer) const { return offer.m_productId == m_earlyTankOffer; }
    Offer GetOffer(const GUID& guid) const;
    Receipt GetOfferReceipt(const GUID& guid) const;
    Offer StarterOffer() const { return GetOffer(m_starterOfferGUID); }
    bool HasTriggeredStarterOffer() const { return GetOfferReceipt(m_starterOfferGUID) != nullptr; }
    bool StarterOfferAvailable() const;
    const std::string& FiveDayOfferId() const { return m_5DayOffer; }

    // --- Giving
    void AwardOffer(const OfferBundle& bundle) const;  // for a truck that is there by now its price in gems
    void RestorePurchasedOffers() const;               // trucks that were paid for

    // --- For whoever delivers offers and receipts
    void SetRequests(std::unique_ptr<IPlayerOfferRequests> requests);
    void RefreshOffersAndReceipts();
    void CheckForAvailableOffers();
    void AddAvailableOffer(const Offer& offer);
    void SetCanCheckOfferAvailability(bool canCheck);
    void ReceiveOffers(const ValueList& offers);
    void ReceiveOfferReceipts(const ValueList& receipts);
    Receipt ReceiveOfferReceipt(const Value& receipt);
    void OfferTriggered(const Offer& offer, const Value& receipt);
    void ParseClaimOfferResponse(const Value& answer);
    Value MakeReceipt(const GUID& offerId, DateTime triggered, int32_t numTimesClaimed) const;
    std::vector<Offer> m_offersTriggering;  // until a server has answered
    bool m_networkOffersRequested = false, m_networkReceiptsRequested = false;
    bool m_networkOffersReceived = false, m_networkReceiptsReceived = false;

    void RenderDebug();
    void OnWake() override;
    void OnFrame() override;

protected:
    void Subscribe() override;

private:
    Routine Refresh();
    Routine StopWaitingForOffers();
    void ReceiveOffer(const Value& description);
    Receipt TakeReceipt(const Value& receipt);
    void FindStarterOffer();
    Offer OfferForProduct(std::string_view productId) const;
    bool HasRunOnStage(int32_t stageId) const;
    bool IsAvailableAt(const OfferData& offer, DateTime now) const;
    bool HasExpiredAt(const OfferData& offer, DateTime now) const;
    void OnClaim(const Value& parameter);
    void OnPurchaseConfirmed(const std::string& productId);
    void GivePaidOffers();
    void GivePaidOffer(const std::string& productId);

    std::unique_ptr<IPlayerOfferRequests> m_playerOfferRequests;
    OrderedMap<GUID, Offer> m_offers;                // all that were ever read
    OrderedMap<std::string, Offer> m_offerProducts;  // the first for each product
    Receipts m_receipts;
    std::vector<Offer> m_availableOffers;
    std::map<GUID, bool> m_expandDebug;
    bool m_hasCheckedAvailability = false, m_canCheckOfferAvailability = false, m_hasShownOfferThisSession = false;
    bool m_hasWaitedForOffers = false;
    double m_nextOfferRefreshTime = 0, m_nextAvailabiltyCheckTime = 0;  // real s; 0: none is due
    GUID m_starterOfferGUID;
    Offer m_lastOfferTriggered;
    DateTime m_lastOfferTriggerTime, m_lastOfferEndTime;
};
