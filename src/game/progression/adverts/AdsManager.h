#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/base/DateTime.h"
#include "engine/scene/Component.h"
#include "foundation/Multicast.h"

// When an advert is shown, and what it pays: `Game::AdsManager()`. Most are
// videos that the player proposes:
//
//   if (ads->ShowAdIfRequired(AdsManager::ZoneType::GiftDoubler, true)) …
//
// True means that one is on its way, and the game silent until it is over:
// AdClosed or ErrorOccured of VorlaAds will come, and before that
// IncentivePerformed if it was watched to its end. Listen before you ask: a
// developer's editor answers inside the call. If it can't be shown, the player
// is told so here.
//
// ErrorOccured also tells of a video that could not be loaded while another
// advert plays: ask IsAdShowing.
class AdsManager : public Component {
public:
    // Placements of the service's zones have these names, too.
    MEMBER_ENUM(ZoneType, DefaultRewardedVideo, RainbowReward, Checkpoint, GiftDoubler, AfterRace, Upgrade, PVPRetry,
                Quest, RewardPopup, Unknown)
    struct ZoneSettings {
        AdsManager::ZoneType ZoneType = AdsManager::ZoneType::DefaultRewardedVideo;
        bool UseFuse = true;
        int32_t Index = 0;  // place in VorlaAds::m_adZones
        FIELDS(ZoneType, UseFuse, Index)
    };
    std::vector<ZoneSettings> m_zoneSettings;
    FIELDS_AFTER(Component, m_zoneSettings)

    const ZoneSettings* GetZoneSettings(ZoneType zone) const;      // none: the zone has no advert
    const ZoneSettings* GetZoneSettings(int index) const;          // by its place in VorlaAds::m_adZones
    static ZoneType StringToZoneType(std::string_view placement);  // the first one for unknown names
    static bool IsUserInitiatedAd(ZoneType zone);
    static bool HasAdverts();  // none for children, nor on a television
    static bool IsAdShowing();
    static bool IsRewardedAdReadyToPlay();
    static bool IsInterstitialReadyToPlay();
    bool IsAdCached(ZoneType zone) const;
    void CacheAd(ZoneType zone);
    bool ShowAdIfRequired(ZoneType zone, bool shouldDisplayNonFuse);

    // --- The one after a race, which nobody asked for
    bool ShouldShowInterstitial() const;
    void InterstitialViewed();

    // --- Gems for a video: so many in a row, then a pause
    Multicast<int> W2ERewardChanged;
    bool IsW2EAvailable();
    TimeSpan TimeToNextAd();  // not above 0: now
    void SetW2ENextAdAvailableTime(DateTime time);
    void CountW2EView();

    // --- The popup that offers a video after a race
    bool CanShowTimeRewardPopup();  // may begin a new period
    void IncrementRewardPopupsShown() { ++m_numRewardPopupsShownSession; }
    void OnRewardedAdPopupClosed();
    void RewardPopupReset();
    void ClaimRewardPopupOffline(int premiumCurrency, int carCurrency);
    double SecondsUntilNextRewardPopup();

    // --- Who bought something sees fewer
    static bool IsAdZoneSuppressed(ZoneType zone);
    static void SuppressAdZone(ZoneType zone, int suppress);

    // --- What remote values say
    void ParseABTestData();
    void ParseAdsConfig(const Value& config);  // throws TypeError, and then keeps what it had
    void SetAdStateFromServer(const Value& answer);

    // --- What a server hears and tells: see Game::NetworkRequest
    void PostAdShownToServer();
    void GetAdFromServer();
    void PostQuestAdShownToServer();
    void PostRewardPopupShownToServer(int premiumCurrency, int carCurrency);  // it pays the gems, and we the coins
    void PostRewardPopupReset();

    void OnIncentivePerformed(const std::string& placement, int quantity);
    static void DisplayIncentivizedAdRewardDialog(ZoneType zone, int rewardQuantity);

    void OnWake() override;
    void RenderDebug();

    // --- Tuning: remote values replace these
    int32_t m_numSessionsBeforeFirstInterstitial = 2, m_numRacesBetweenInterstitial = 2;
    float m_timeBetweenInterstitial = 120;  // s
    bool m_rewardPopupEnabled = false, m_rewardPopupEnabledSpenders = true;
    int32_t m_minLevelForRewardedPopups = 2;
    int32_t m_w2eReward = 0;                                               // gems; 0: there is no such video
    int32_t m_w2eCooldownTime = 4, m_w2eNumberOfAdsBeforeCooldown = 4;     // hours, videos
    int32_t m_rewardTimeBeforeRefresh = 86400, m_rewardPopupsPerTime = 3;  // s; as many in that time
    int32_t m_numRacesBetweenRewardPopups = 2;
    int32_t m_gemsAwarded = 0;  // by the popup after a race

    // --- State, for the debug panel
    bool m_bForceShowAds = false;
    int32_t m_nCurrentAdZone = -1;  // place of the zone that was asked for last
    int32_t m_w2eCurrentNumberOfAdsWatched = 0;
    int32_t m_numRewardPopupsShown = 0, m_numRewardPopupsShownSession = 0;
    int32_t m_adState = 0, m_totalAdsWatched = 0;  // as a server tells them
    bool m_isBannerShowing = false;

private:
    static void AdsManagerLogWarning(const std::string& text);
    void OnAdError();
    static Routine TellThatThereIsNone();
    const ZoneSettings* NeedZoneSettings(ZoneType zone, const char* caller) const;  // an error without
    void OnPlatformInitialized();
    void RestoreStoredState();
    void PayForView();
    void ParseAdsResponse(const Value& answer);
    void ParseRewardPopupResponse(const Value& answer);
    static void GrantCoins(int quantity);

    DateTime m_timeNextAdAvailable, m_timeSinceLastInterstitial, m_timeForFirstPopup;
    int32_t m_racesSinceLastInterstitial = 0;  // finished in this session when it came
    bool m_isFilmAsked = false;                // by the player, who waits for it
};
