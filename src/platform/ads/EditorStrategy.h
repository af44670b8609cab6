#pragma once

#include "engine/base/Ref.h"
#include "engine/scene/Component.h"
#include "platform/ads/IAdProviderStrategy.h"

class UIText;

// What a developer's editor shows in place of an advert: which one it would be.
class MockAd : public Component {
public:
    void Show(AdType type, std::string_view placement, const std::function<void()>& onClosed);  // calls it at once
    void Hide();
    void SetAdType(AdType type);
    void SetPlacementName(std::string_view placement);

    Ref<UIText> m_adType, m_placementName;
    FIELDS_AFTER(Component, m_adType, m_placementName)
};

// Always has every advert, pays for a video inside the call, and leaves the mock
// view standing until HideAd.
class EditorStrategy final : public IAdProviderStrategy {
public:
    void Initialize(const Configuration& configuration) override;
    void Shutdown() override;
    bool IsShowingAd() const override { return false; }
    ShowAdResult ShowAd(std::string_view placement, AdType type) override;
    bool IsAdTypeAvailable(AdType) const override { return true; }
    bool IsAdZoneAvailable(std::string_view) const override { return true; }
    void CacheAd(AdType) override {}
    bool HideAd(AdType type) override;
    void CreateBannerAd(const AdZone&, bool) override {}
    void DestroyBannerAd() override {}
    void SetGDPRConsent(GDPRConsent consent) override { m_gdprDecision = consent; }
    GDPRConsent GetGDPRConsent() const override { return m_gdprDecision; }
    void SetDoNotSellData(bool doNotSell) override;
    void SetAgeRestricted(bool isRestricted) override;
    void OptOutOfPersonalizedAds(bool optOut) override;
    void SetUserId(const std::string&) override {}
    void OnPauseChanged(bool) override {}

private:
    void OnAdClosed(AdType type, const AdZone* zone) const;

    Ref<MockAd> m_adDialog;
    std::vector<AdZone> m_adZones;
    GDPRConsent m_gdprDecision = GDPRConsent::Unknown;
};
