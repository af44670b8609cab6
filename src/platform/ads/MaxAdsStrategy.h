#pragma once

#include <map>
#include <memory>

#include "engine/base/Ref.h"
#include "engine/scene/Component.h"
#include "phone/AdvertMediation.h"
#include "platform/ads/IAdProviderStrategy.h"

// Runs the waits between two tries to load.
class RetryHelper : public Component {};

// Adverts of the mediation service. Keeps one of each kind loaded: after a
// failure it waits 2, 4 … 64 seconds, after a show it loads again at once.
class MaxAdsStrategy final : public IAdProviderStrategy {
public:
    static constexpr int k_loadRetriesUntilError = 4;

    void Initialize(const Configuration& configuration) override;
    void Shutdown() override {}
    bool IsShowingAd() const override { return m_isShowingAd; }
    ShowAdResult ShowAd(std::string_view placement, AdType type) override;
    bool IsAdTypeAvailable(AdType type) const override;
    bool IsAdZoneAvailable(std::string_view placement) const override;
    void CacheAd(AdType type) override;
    bool HideAd(AdType type) override;
    void CreateBannerAd(const AdZone& zone, bool isAdaptive) override;
    void DestroyBannerAd() override;
    void SetGDPRConsent(GDPRConsent consent) override;
    GDPRConsent GetGDPRConsent() const override;
    void SetDoNotSellData(bool doNotSell) override;
    void SetAgeRestricted(bool) override {}
    void OptOutOfPersonalizedAds(bool optOut) override;
    void SetUserId(const std::string& id) override;
    void OnPauseChanged(bool) override {}

private:
    using Kind = AdvertMediation::Kind;
    static AdvertMediation& Service();

    using Advert = AdvertMediation::Advert;
    using Error = AdvertMediation::Error;

    const std::string* UnitOf(AdType type) const;  // null without one
    // For the service, which calls from threads of its own, and perhaps when this is gone.
    template <class... A>
    std::function<void(A...)> OnMainThread(void (MaxAdsStrategy::*handler)(AdType, A...), AdType type);

    void OnStarted(AdType);
    void Load(AdType type);
    void OnLoaded(AdType type);
    void OnLoadFailed(AdType type, const Error& error);
    void OnHidden(AdType type);
    void OnDisplayFailed(AdType type, const Error& error, const Advert& advert);
    void OnRewarded(AdType type, const Advert& advert, int amount);
    void OnRevenuePaid(AdType type, const Advert& advert);
    void PlaceBanner(const std::string& unit, BannerPosition position) const;

    std::vector<AdZone> m_adZones;
    std::map<AdType, std::string> m_adUnits;
    std::map<AdType, int> m_retryAttempts;  // loads that failed since the last good one
    Ref<RetryHelper> m_retryHelper;         // none until the service has started
    bool m_isShowingAd = false;
    std::shared_ptr<int> m_life = std::make_shared<int>();
};
