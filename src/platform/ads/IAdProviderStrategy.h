#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/base/Types.h"
#include "platform/ads/AdTypes.h"

// A place in the game where an advert may appear.
struct AdZone {
    std::string m_name;
    AdType m_adType = AdType::k_none;
    std::string m_placementName;  // by which the networks know it, and what a watched video pays for
    std::string m_rewardMessage, m_rewardCurrency, m_rewardConfirm;  // nothing reads the first and the last yet
    std::string m_unitId;
    BannerPosition m_bannerPosition = BannerPosition::BottomCenter;
    FIELDS(m_name, m_adType, m_placementName, m_rewardMessage, m_rewardCurrency, m_rewardConfirm, m_unitId,
           m_bannerPosition)

    bool IsValid() const { return !m_name.empty() && !m_placementName.empty() && m_adType != AdType::k_none; }
};

// What the networks fill: one for each type.
struct AdUnit {
    std::string m_unitId;
    AdType m_adType = AdType::k_none;
    FIELDS(m_unitId, m_adType)
};

// Where adverts come from. VorlaAds has one for the whole run, and hears from
// it by its own events, never inside ShowAd unless it says so.
class IAdProviderStrategy {
public:
    struct Configuration {
        std::string ApiKey;
        std::vector<AdZone> AdZones;
        std::vector<AdUnit> AdUnits;
        bool PreloadInterstitial = true, VerboseLogging = false;
        bool OptOutPersonalizedAds = false;
    };

    virtual ~IAdProviderStrategy() = default;
    virtual void Initialize(const Configuration& configuration) = 0;  // before all else
    virtual void Shutdown() = 0;

    virtual bool IsShowingAd() const = 0;
    virtual ShowAdResult ShowAd(std::string_view placement, AdType type) = 0;  // starts it; an empty placement is none
    virtual bool IsAdTypeAvailable(AdType type) const = 0;
    virtual bool IsAdZoneAvailable(std::string_view placement) const = 0;
    virtual void CacheAd(AdType type) = 0;
    virtual bool HideAd(AdType type) = 0;
    virtual void CreateBannerAd(const AdZone& zone, bool isAdaptive) = 0;
    virtual void DestroyBannerAd() = 0;

    virtual void SetGDPRConsent(GDPRConsent consent) = 0;
    virtual GDPRConsent GetGDPRConsent() const = 0;
    virtual void SetDoNotSellData(bool doNotSell) = 0;
    virtual void SetAgeRestricted(bool isRestricted) = 0;
    virtual void OptOutOfPersonalizedAds(bool optOut) = 0;
    virtual void SetUserId(const std::string& id) = 0;
    virtual void OnPauseChanged(bool isPaused) = 0;
};
