/*
 * Answers each advert request with a refusal and drops each setting it is given. It keeps no
 * state, so one object can serve all callers, as the fallback in VorlaAds::Provider does.
 */
#pragma once

#include "platform/ads/IAdProviderStrategy.h"

// For children: never has an advert, and tells nobody anything.
class NoAdProviderStrategy final : public IAdProviderStrategy {
public:
    void Initialize(const Configuration&) override {}
    void Shutdown() override {}
    bool IsShowingAd() const override { return false; }
    // Not being Success, this makes VorlaAds::ShowAd raise ErrorOccured and return false.
    ShowAdResult ShowAd(std::string_view, AdType) override { return ShowAdResult::NoCachedAd; }
    bool IsAdTypeAvailable(AdType) const override { return false; }
    bool IsAdZoneAvailable(std::string_view) const override { return false; }
    void CacheAd(AdType) override {}
    bool HideAd(AdType) override { return false; }
    void CreateBannerAd(const AdZone&, bool) override {}
    void DestroyBannerAd() override {}
    void SetGDPRConsent(GDPRConsent) override {}
    // Stays Unknown even after SetGDPRConsent, as that keeps nothing.
    GDPRConsent GetGDPRConsent() const override { return GDPRConsent::Unknown; }
    void SetDoNotSellData(bool) override {}
    void SetAgeRestricted(bool) override {}
    void OptOutOfPersonalizedAds(bool) override {}
    void SetUserId(const std::string&) override {}
    void OnPauseChanged(bool) override {}
};
