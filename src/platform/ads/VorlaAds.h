#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/Multicast.h"
#include "foundation/VorlaSingleton.h"
#include "platform/ads/IAdProviderStrategy.h"
#include "platform/consent/PrivacyConsent.h"

// Adverts: videos that pay, others that come by themselves, and banners. Zones
// and units stand in assets/services/VorlaAds.xml.
//
// Rewards, closing and errors come as events in a later frame than the call that
// shows an advert. Whatever happens, one of AdClosed and ErrorOccured comes for
// each full-screen advert that was shown.
//
// All that asks or orders something may be called where there is no service, as
// on a television: then there are no adverts either.
class VorlaAds : public VorlaSingleton<VorlaAds> {
public:
    using AdType = ::AdType;
    using AdZone = ::AdZone;
    using AdUnit = ::AdUnit;
    using BannerPosition = ::BannerPosition;
    using GDPRConsent = ::GDPRConsent;
    using ShowAdResult = ::ShowAdResult;
    using Configuration = IAdProviderStrategy::Configuration;

    struct ErrorDescription {
        int32_t ErrorCode = 0;
        std::string ErrorName, Description;
        std::string NetworkName = {}, NetworkPlacement = {}, Placement = {}, CreativeId = {};
        std::string ToString() const;  // a line each
    };
    struct RevenueInfo {
        ::AdType AdType = ::AdType::k_none;
        double Revenue = 0;  // US dollars
        std::string CountryCode, NetworkName, AdUnitIdentifier, Placement;
    };

    // The placement that was asked for. The amount is the network's own idea.
    Multicast<const std::string& /*reward*/, int /*quantity*/> IncentivePerformed;
    Multicast<> InterstitialClosed;
    Multicast<> AdClosed;  // any that filled the screen
    Multicast<AdType, bool /*isAvailable*/> AdAvailabilityChanged;
    Multicast<ShowAdResult, const ErrorDescription&> ErrorOccured;
    Multicast<> UpdateVideoDetails;
    Multicast<const RevenueInfo&> RevenuePaid;

    // Places in m_adZones that stand for the first one.
    static constexpr int k_nDefaultAdZone = -1, k_nCurrentAdZone = -2;

    std::vector<AdZone> m_adZones;
    std::vector<AdUnit> m_adUnits;
    std::string m_appKey;  // empty: the one of settings.json
    bool m_verboseLogging = false, m_manageInterstitialCaching = true;
    FIELDS_AFTER(Component, m_adZones, m_adUnits, m_appKey, m_verboseLogging, m_manageInterstitialCaching)

    // Once a run. `useDefaultImpl`: for children, who see no adverts at all.
    void Initialize(bool optOutOfPersonalizedAds, bool useDefaultImpl);
    void Initialize(bool optOutOfPersonalizedAds, std::unique_ptr<IAdProviderStrategy> provider);

    // --- Showing. False: it can't be, and ErrorOccured has told why.
    static bool IsShowingAd() { return Provider().IsShowingAd(); }
    static bool ShowAd(AdType type, std::string_view placement);  // an empty placement: any of the type
    static bool ShowAd(int adZoneIndex);
    static bool ShowRewardedVideo(std::string_view placement) { return ShowAd(AdType::k_rewardedVideo, placement); }
    static bool ShowInterstitial(std::string_view placement) { return ShowAd(AdType::k_interstitial, placement); }
    static bool ShowBanner(std::string_view placement) { return ShowAd(AdType::k_banner, placement); }
    static bool ShowOfferWall(std::string_view placement) { return ShowAd(AdType::k_offerWall, placement); }
    // A video as soon as there is one, waiting so long at most. Each callback may be none.
    void ShowAd(std::string placement, double timeoutSeconds, std::function<void()> adDisplayed,
                std::function<void()> complete, std::function<void()> error);

    // --- Loading
    static void CacheAd(int adZoneIndex);
    static void CachePlacement(std::string_view placement);
    static void TryCacheAd(AdType type) { Provider().CacheAd(type); }
    static void CacheRewardedVideo() { TryCacheAd(AdType::k_rewardedVideo); }
    static void CacheInterstitial() { TryCacheAd(AdType::k_interstitial); }
    static void CacheBanner() { TryCacheAd(AdType::k_banner); }
    static void CacheOfferWall() { TryCacheAd(AdType::k_offerWall); }
    static const AdZone* GetAdInfo(std::string_view placementName);  // null, with a warning, when there is none

    static bool IsAdTypeAvailable(AdType type) { return Provider().IsAdTypeAvailable(type); }
    static bool IsRewardedVideoAvailable() { return IsAdTypeAvailable(AdType::k_rewardedVideo); }
    static bool IsInterstitialAvailable() { return IsAdTypeAvailable(AdType::k_interstitial); }
    static bool IsBannerAvailable() { return IsAdTypeAvailable(AdType::k_banner); }
    static bool IsOfferWallAvailable() { return IsAdTypeAvailable(AdType::k_offerWall); }
    static bool IsVideoIncentiveAvailable(int /*adZoneIndex*/) { return IsRewardedVideoAvailable(); }
    static bool OfferWallAvailable(int /*adZoneIndex*/) { return IsOfferWallAvailable(); }
    static bool IsAdZoneAvailable(std::string_view placement) { return Provider().IsAdZoneAvailable(placement); }
    static bool IsAdCached(int adZoneIndex);

    // --- The one banner. ShowBanner shows it once it was made.
    static void CreateBanner(const AdZone& zone, bool isAdaptive) { Provider().CreateBannerAd(zone, isAdaptive); }
    static void HideBanner() { Provider().HideAd(AdType::k_banner); }
    static void DestroyBanner() { Provider().DestroyBannerAd(); }

    // --- What the player allows. A yes counts only while no network has a switch against it on.
    static void SetGDPRConsent(GDPRConsent consent);
    static GDPRConsent GetGDPRConsent() { return Provider().GetGDPRConsent(); }
    static void OptOutOfPersonalizedAds(bool optOut);
    static void ShowMediationDebugger();
    static void SetUserId(const std::string& id) { Provider().SetUserId(id); }

    void OnPause(bool isPaused) override;
    void OnDestroy() override;

private:
    static IAdProviderStrategy& Provider();
    static const AdZone* ZoneAt(int index);  // null when there is none, or it isn't valid
    void OnProcessConsent(const std::string& network, PrivacyConsent::ConsentTypes type, bool isOn);
    Routine ShowAdAsync(std::string placement, double timeoutSeconds, std::function<void()> adDisplayed,
                        std::function<void()> complete, std::function<void()> error);

    std::unique_ptr<IAdProviderStrategy> m_adProvider;
};

// Counts the starts of the game, and asks for consent from the second one on.
class PrivacyConsentComponent : public Component {
public:
    static constexpr const char* k_numSessionsKey = "AdSessions";
    static Multicast<>& AskForConsent();
    static void HasGivenConsent() { VorlaAds::SetGDPRConsent(GDPRConsent::Given); }
    static void HasNotGivenConsent() { VorlaAds::SetGDPRConsent(GDPRConsent::NotGiven); }
    bool CanAskForConsent() const { return m_currentSession >= m_sessionUntilConsentPrompt; }
    void OnWake() override;

    int32_t m_sessionUntilConsentPrompt = 2;
    FIELDS_AFTER(Component, m_sessionUntilConsentPrompt)

private:
    int32_t m_currentSession = 0;
};
