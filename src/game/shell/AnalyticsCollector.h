#pragma once

#include <memory>
#include <string>
#include <vector>

#include "engine/base/DateTime.h"
#include "foundation/VorlaSingleton.h"
#include "game/shell/CauseOfDeath.h"
#include "platform/ads/VorlaAds.h"
#include "platform/consent/AppTrackingAuthorization.h"
#include "platform/prefs/Prefs.h"
#include "platform/social/VorlaSocial.h"
#include "platform/store/VorlaStore.h"

class CustomisationItem;

// Counts what the player does and reports it. The counts outlive the run, in
// "stats.dat"; money spent also stands in the ledger "ledger.dat", one line a
// purchase, the newest first.
//
// It is more than a reporter: adverts, offers and hints in the garage are paced
// by its counts of runs, sessions and purchases, so these go on where nothing is
// reported.
class AnalyticsCollector : public VorlaSingleton<AnalyticsCollector> {
public:
    using Payload = OrderedMap<std::string, std::string>;

    // --- Statistics
    static int32_t GetIntStat(const std::string& key, int32_t def = 0);
    static float GetFloatStat(const std::string& key, float def = 0);
    static std::string GetStringStat(const std::string& key, const std::string& def = {});
    static void SetIntStat(const std::string& key, int32_t value, bool bSave);
    static void SetFloatStat(const std::string& key, float value, bool bSave);
    static void SetStringStat(const std::string& key, const std::string& value, bool bSave);
    static void IncrementIntStat(const std::string& key, int32_t increment, bool bSave);
    static void IncrementFloatStat(const std::string& key, float increment, bool bSave);
    static void AppendStringStat(const std::string& key, const std::string& text, bool bSave);
    // By how much the statistic changes goes into the payload.
    static Payload& AddChangeInIntStat(Payload& payload, const std::string& key, int32_t newValue);
    static Payload& AddChangeInFloatStat(Payload& payload, const std::string& key, float newValue);
    static void ClearStats();

    static int NumSessions() { return GetIntStat("NumSessions"); }
    static int NumStoreViews() { return GetIntStat("NumStoreViews"); }
    static int NumOfferViews() { return GetIntStat("NumOfferViews"); }
    static int NumOfferPurchases() { return GetIntStat("NumOfferPurchases"); }
    static int NumPurchasesStarted() { return GetIntStat("NumPurchasesStarted"); }
    static int NumPurchases() { return GetIntStat("NumPurchases"); }
    static int RunsComplete() { return GetIntStat("RunsComplete"); }
    static int RunsToday() { return GetIntStat("RunsToday"); }
    static int NumInterstitialsSeen() { return GetIntStat("InterstitialsSeen"); }
    static int NumW2ESeen() { return GetIntStat("W2ESeen"); }
    static int NumHtwContinues() { return GetIntStat("NumHtwContinues"); }
    static int NumHtwPrizes() { return GetIntStat("HtwTotalPrizes"); }
    static int NumDaysActive() { return GetIntStat("DaysBooted"); }
    static float CashSpent() { return GetFloatStat("CashSpentTotal"); }  // US dollars
    static float TotalGameTime() { return GetFloatStat("GameTime"); }    // s
    static float GetHtwTime() { return GetFloatStat("HtwTime"); }        // s
    static int NumStagesUnlocked() { return GetIntStat("StagesUnlocked"); }
    static int WorkshopCurrencyEarnt() { return GetIntStat("WorkshopCurrencyEarnt"); }
    int RunsThisSession() const { return m_runsThisSession; }
    float SecondsSinceLevelStart() const;
    static float DaysSinceFirstBoot();
    void SetBootTracking(bool isOn);  // reports every half second how long the start takes

    // --- The ledger
    struct LedgerSums {
        int purchases = 0;              // of the last 7 days
        float spend7 = 0, spend30 = 0;  // of the last 7 and 30 days
    };
    void AddPurchaseToLedger(float price);
    LedgerSums SumLedgerPurchases() const;

    // --- What the game reports
    void RaceStarted();
    void TrackFiveSeconds();  // once, when the race clock passes 5 s
    void RaceFinished(::CauseOfDeath causeOfDeath);
    struct Spend {
        std::string purchaseType;  // Currency::PurchaseType by name
        std::string item;
        std::string coinCurrency;  // "MicroCoins"
        int coins = 0, gems = 0, prestige = 0, workshop = 0, stamina = 0;
        std::string upgradePart = "None";  // Truck::UpgradePart by name
    };
    void CurrencySpent(const Spend& spend);
    void StageUnlock(int stageId, bool purchase);
    void FtueUpgrade(bool isForced);  // the first lesson in the garage
    struct UnlockedTruck {
        std::string name;  // with the suffix of its prestige level
        bool prestiged = false, purchased = false;
        int premiumSpent = 0;
        std::string purchaseLocation = "None";  // Truck::TruckPurchaseLocation by name
        int numberPrestiges = 0, currencyCollected = 0;
    };
    void TruckUnlock(const UnlockedTruck& truck);
    void GameLoaded(float bootTime);
    float LoadTime() const { return m_loadTime; }  // s, from the splash screen to the first one of the game
    void AgeGateStart();
    void AgeGateComplete(const std::string& age);
    void ControlsInverted(bool isInverted);
    void GameExitedAbnormally();
    void AcceptTermsOfService(int version, bool termsOfServiceURLClicked, bool privacyPolicyURLClicked, bool toSfirst,
                              const std::string& termsOfServiceText);
    void InterstitialShown();
    void QuestClaimed(const std::string& description);
    void GiftCollected(int normalCurrencyQuantity, const std::string& currencyVehicle, int premiumCurrencyQuantity);
    void VehicleHowToUnlock(const std::string& truckName);
    void AllowAppTracking(AppTrackingAuthorization::Status allowTracking, bool shownPopup, bool toSfirst);
    void StartedAdRequest(const std::string& zone, bool adCached);
    void ChannelEmpty(const std::string& channelName);  // of the billboards
    static void ViewStore() { IncrementIntStat("NumStoreViews", 1, true); }

    // --- Friends
    void SocialFeedOpened(const std::string& feed) { Report("Social.ViewFeed", {{"SocialThread", feed}}); }
    void SocialNotificationsOpened(int count);
    void SocialInviteOpened(const std::string& context) { Report("Social.InviteStart", {{"InviteLocation", context}}); }
    void SocialInvitesSent(const std::string& context, int count);
    void InviteFriend(const std::string& context, const std::string& result);
    void AddedFriend();

    // --- Offers
    struct Upsell {
        std::string type, carType, price;
        double timeRemaining = 0;
        std::string purchaseLocation;
    };
    void UpsellShown(const Upsell& upsell, bool wasPurchased);
    void UpsellBought(const Upsell& upsell);

    struct Offer {
        std::string productId;
        DateTime expiry;
        std::string bundle, bonus;
        struct Item {
            std::string name;
            int quantity = 1;
            std::string type;  // "Vehicle", "Customisation", "Currency"
        };
        std::vector<Item> items;
        int numAvailable = 0;  // offers that this player has
        int timesClaimed = 0;
    };
    void OfferShown(const Offer& offer);
    void OfferBought(const Offer& offer);

    using Items = std::vector<const CustomisationItem*>;
    void UnlockedItems(const std::string& truckName, const Items& items);
    void ExchangedItems(const std::string& truckName, const Items& items);
    void CustomisedVehicle(const std::string& truckName, bool autoEquip, const Items& items);
    void CustomisationPurchaseFailed(const CustomisationItem& item);

    void HighwayStart();
    void HighwayPermissionRequired();
    void HighwayPermissionRequested(const std::string& age);
    void HighwayPermissionGranted();
    struct HighwayRun {
        int round = 0, continues = 0;
        int premium = 0, workshop = 0, prestige = 0, stamina = 0;  // won so far
        Items customisations;
    };
    void PurchaseHighwayContinue(int cost, const HighwayRun& run);
    void ClaimHighwayPrize(bool success, const HighwayRun& run);  // without success it was left behind

    struct Campaign {
        std::string id, name, intent;  // Campaign::IntentType by name
    };
    void SetCampaignImpression(const Campaign& campaign);
    void SetCampaignClicked(const Campaign& campaign);
    void SetCampaignSent(const Campaign& campaign);

    void UserUpdateEvent();
    void GetSupportUserProperties(ValueMap& map) const;
    // An event without parameters of its own: "Flow.GasTip".
    void Report(const std::string& event, const Payload& more = {});

    void RenderDebug();
    void OnWake() override;
    void OnFrame() override;
    void OnPause(bool isPaused) override;
    void OnQuit() override;

    static Payload StandardPayload();                            // what every report begins with
    static Payload& AddPVPRaceStartedPayload(Payload& payload);  // where the player stands in his tournament
    static void Add(const Payload& more, Payload& to);
    // The format takes days, hours, minutes, seconds and hundredths.
    static std::string MakeTimeString(float seconds, std::string_view format);

private:
    void OnPlatformInitialized();
    void VideoWatched(const std::string& reward, int quantity);
    void OnAdErrorOccured(VorlaAds::ShowAdResult result, const VorlaAds::ErrorDescription& error);
    void OnRevenuePaid(const VorlaAds::RevenueInfo& revenue);
    void OnSocialNetworkLogInSuccess(ESocialProvider provider);
    void OnPurchaseStart(const std::string& productId);
    void OnPurchaseComplete(const std::string& productId, bool isActualSale);
    static void OnCurrencyBalanceChanged(const std::string& currencyName, int change);
    static std::string YesNo(bool value) { return value ? "True" : "False"; }
    static Payload PurchasePayload(const VorlaStore::Product& product);
    void AddRaceFinishedPayload(Payload& payload, ::CauseOfDeath causeOfDeath);
    static Payload OfferPayload(const Offer& offer, bool isBought);
    static Payload UpsellPayload(const Upsell& upsell);
    static Payload CustomisationPayload(const std::string& truckName, const Items& items);
    float FrameRateSinceLevelStart() const;

    static constexpr PerRun<std::unique_ptr<Prefs>, AnalyticsCollector> m_stats{};
    static constexpr PerRun<bool, AnalyticsCollector> m_isSaveDue{};
    double m_lastFrameRealTime = 0;
    int64_t m_trackStartFrameCount = 0;
    DateTime m_trackStartTime;
    float m_frameRateFirst5Seconds = 0;  // 0 until measured
    bool m_bootTracking = false;
    float m_bootTime = 0, m_bootEventTimer = 0, m_loadTime = 0;
    int m_runsThisSession = 0, m_w2eAdsThisSession = 0, m_nonrewardedAdsThisSession = 0;
    int m_anzuImpressionsThisSession = 0, m_anzuPlackbackDoneThisSession = 0;
    std::string m_ledgerPath;
};
