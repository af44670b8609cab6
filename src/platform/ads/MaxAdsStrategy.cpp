/*
 * Connects VorlaAds to the phone's advert mediation. Initialize stores zones and units and starts
 * the service; OnStarted then sets up listeners and first loads for the kinds that have a unit.
 * From there the service's events drive the cycle: a loaded advert is announced, a failed load is
 * tried again after a wait, and a hidden or undisplayable one is replaced by a new load. Handlers
 * go through OnMainThread, so the state here is touched on the main thread, and not after the
 * strategy is gone.
 */
#include "platform/ads/MaxAdsStrategy.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "engine/base/TextForms.h"
#include "engine/device/Device.h"
#include "engine/ui/UISystem.h"
#include "phone/Phone.h"
#include "platform/ads/VorlaAds.h"
#include "platform/core/VorlaCore.h"

COMPONENT(RetryHelper)

namespace {

Phone& ThePhone() { return World::Current().Service<Phone>(); }

// Serves failed loads as well as failed displays. A load has no advert yet and passes an empty
// one, which leaves the network fields blank.
void ReportError(const AdvertMediation::Error& error, const AdvertMediation::Advert& advert) {
    LogError("VorlaAds :: Failed to show an Ad. Error " + error.message);
    VorlaAds::Get()->ErrorOccured(ShowAdResult::AdProviderError, {.ErrorCode = error.code,
                                                                  .ErrorName = error.name,
                                                                  .Description = error.message,
                                                                  .NetworkName = advert.network,
                                                                  .NetworkPlacement = advert.networkPlacement,
                                                                  .Placement = advert.placement,
                                                                  .CreativeId = advert.creative});
}

// In the order in which they are set up.
constexpr std::array<std::pair<AdType, AdvertMediation::Kind>, 3> k_kinds{
    {{AdType::k_interstitial, AdvertMediation::Kind::Interstitial},
     {AdType::k_rewardedVideo, AdvertMediation::Kind::Rewarded},
     {AdType::k_banner, AdvertMediation::Kind::Banner}}};

// The type must be one of k_kinds, because the result of the search is used without a check for
// its end. An offer wall has no kind here.
AdvertMediation::Kind KindOf(AdType type) {
    return std::ranges::find(k_kinds, type, &decltype(k_kinds)::value_type::first)->second;
}

}  // namespace

AdvertMediation& MaxAdsStrategy::Service() { return ThePhone().Get<AdvertMediation>(); }

// The pointer leads into the map and stays good until that entry is removed; setting up other
// types doesn't move it.
const std::string* MaxAdsStrategy::UnitOf(AdType type) const {
    const auto unit = m_adUnits.find(type);
    return unit == m_adUnits.end() ? nullptr : &unit->second;
}

void MaxAdsStrategy::Initialize(const Configuration& configuration) {
    m_adZones = configuration.AdZones;
    // One unit per type: a later one of the same type replaces the earlier.
    for (const AdUnit& unit : configuration.AdUnits) m_adUnits[unit.m_adType] = unit.m_unitId;
    if (m_adUnits.empty())
        LogError("There are no AdUnits set up. You'll need to set up Ad Units for VorlaAds to work correctly.");
    // Consent and key are set before Start, so the service has both when it begins.
    Service().SetUserConsent(!configuration.OptOutPersonalizedAds);
    Service().SetKey(configuration.ApiKey);
    Service().Start(OnMainThread(&MaxAdsStrategy::OnStarted, AdType::k_none));
    Service().SetParameter("pisw", "true");
}

template <class... A>
std::function<void(A...)> MaxAdsStrategy::OnMainThread(void (MaxAdsStrategy::*handler)(AdType, A...), AdType type) {
    // Holds the strategy's life only weakly, so a waiting call doesn't keep it alive. The expiry
    // is tested inside the queued function, since the strategy may go between the service's call
    // and its turn on the main thread. The inner lambda copies the arguments, as the service's
    // errors and adverts may be gone by then.
    return [this, life = std::weak_ptr(m_life), handler, type](A... arguments) {
        VorlaCore::ExecuteOnMainThread([=, this] {
            if (!life.expired()) (this->*handler)(type, arguments...);
        });
    };
}

void MaxAdsStrategy::OnStarted(AdType) {
    LogInfo("MAX SDK Initialized");
    // Has to exist before the first Load below, because a failure starts its wait on this helper.
    m_retryHelper = &Object::Create("RetryHelper", {.parent = &VorlaAds::Get()->GetObject()}).Add<RetryHelper>();
    for (const auto& [type, kind] : k_kinds) {
        // A type without a unit gets neither listeners nor a load.
        if (!UnitOf(type)) continue;
        using Self = MaxAdsStrategy;
        Service().Listen(kind, {.loaded = OnMainThread(&Self::OnLoaded, type),
                                .loadFailed = OnMainThread(&Self::OnLoadFailed, type),
                                .displayFailed = OnMainThread(&Self::OnDisplayFailed, type),
                                .hidden = OnMainThread(&Self::OnHidden, type),
                                .rewarded = OnMainThread(&Self::OnRewarded, type),
                                .revenuePaid = OnMainThread(&Self::OnRevenuePaid, type)});
        if (type != AdType::k_banner) Load(type);  // those come with CreateBannerAd
    }
}

// --- Loading

void MaxAdsStrategy::Load(AdType type) {
    // The retry and reload paths all end here, and a missing unit is only logged, without another
    // try.
    if (const std::string* unit = UnitOf(type)) return Service().Load(KindOf(type), *unit);
    LogError(type == AdType::k_rewardedVideo ? "Failed to load an Rewarded Video ad. The Ad unit hasn't been set."
                                             : "Failed to load an interstitial. The Ad unit hasn't been set.");
}

void MaxAdsStrategy::OnLoaded(AdType type) {
    // Ends the row of failures, so the next one waits 2 s again.
    m_retryAttempts[type] = 0;
    VorlaAds::Get()->AdAvailabilityChanged(type, true);
}

void MaxAdsStrategy::OnLoadFailed(AdType type, const Error& error) {
    if (type == AdType::k_banner) return;  // the service goes on by itself
    constexpr int k_longest = 6;           // as a power of two: 64 s
    const int attempt = ++m_retryAttempts[type];
    // Takes what it needs as parameters, which live in the coroutine's own frame. Captures would
    // belong to the lambda object, which is gone once OnLoadFailed returns while the routine still
    // waits.
    const auto retry = [](MaxAdsStrategy& self, AdType what, double seconds) -> Routine {
        World& world = World::Current();
        const Device& device = world.Service<Device>();
        const double end = world.Time().real + seconds;
        // Read once at the start of the wait. A phone that was offline then loads as soon as it is
        // online; one that was online waits the full time, even if the network drops and returns.
        const bool wasOnline = device.IsOnline();  // nobody who has a network at last waits for a minute
        co_await Until([&] { return world.Time().real >= end || (!wasOnline && device.IsOnline()); });
        self.Load(what);
    };
    // The first failure waits 2 s, the fourth 16 s, the sixth 64 s; the ninth is still held to 2^6
    // = 64 s.
    m_retryHelper->StartRoutine(retry(*this, type, std::pow(2.0, std::min(k_longest, attempt))));
    if (type != AdType::k_rewardedVideo) return;
    LogInfo("Rewarded ad failed to load with error code: " + error.name);
    // Equality rather than "at least" reports a row of failures once, at the fourth, and not again
    // with each later try.
    if (attempt == k_loadRetriesUntilError) ReportError(error, {});
    // Only rewarded videos are announced as unavailable; interstitials have left above and just
    // try again.
    VorlaAds::Get()->AdAvailabilityChanged(type, false);
}

void MaxAdsStrategy::CacheAd(AdType type) {
    if (type == AdType::k_rewardedVideo)
        Load(type);
    else if (type != AdType::k_interstitial)  // those reload by themselves
        LogError("Unhandled ad type $" + EnumName(type));
}

bool MaxAdsStrategy::IsAdTypeAvailable(AdType type) const {
    const std::string* unit = UnitOf(type);
    if (!unit) {
        LogError("Unable to get AdUnit for ad type " + EnumName(type));
        return false;
    }
    // A banner counts as available as soon as it has a unit, while the other types need one that
    // is loaded and ready.
    return type == AdType::k_banner || Service().IsReady(*unit);
}

bool MaxAdsStrategy::IsAdZoneAvailable(std::string_view placement) const {
    // The first zone with this placement decides. If it is not valid, a later one of the same name
    // isn't tried.
    const auto zone = std::ranges::find(m_adZones, placement, &AdZone::m_placementName);
    return zone != m_adZones.end() && zone->IsValid() && IsAdTypeAvailable(zone->m_adType);
}

// --- Showing

ShowAdResult MaxAdsStrategy::ShowAd(std::string_view placement, AdType type) {
    const std::string* unit = UnitOf(type);
    if (!unit) return ShowAdResult::UnknownAdUnit;
    Service().Show(KindOf(type), *unit, std::string(placement));
    // Set for each type that has a unit, banners included. OnHidden, OnDisplayFailed and HideAd
    // clear it.
    m_isShowingAd = true;
    return ShowAdResult::Success;
}

void MaxAdsStrategy::OnHidden(AdType type) {
    // Cleared before the events, so a listener that asks IsShowingAd is told no. The replacement
    // is loaded after the listeners have run.
    m_isShowingAd = false;
    VorlaAds::Get()->AdClosed();
    if (type == AdType::k_interstitial) VorlaAds::Get()->InterstitialClosed();
    Load(type);
}

void MaxAdsStrategy::OnRewarded(AdType, const Advert& advert, int amount) {
    // Names the reward by the advert's placement and takes the amount from the service, where
    // EditorStrategy names the zone's currency.
    VorlaAds::Get()->IncentivePerformed(advert.placement, amount);
}

void MaxAdsStrategy::OnRevenuePaid(AdType type, const Advert& advert) {
    if (type == AdType::k_banner) LogInfo("Banner ad revenue paid");
    VorlaAds::Get()->RevenuePaid({.AdType = type,
                                  .Revenue = advert.revenue,
                                  .CountryCode = Service().CountryCode(),
                                  .NetworkName = advert.network,
                                  .AdUnitIdentifier = advert.unit,
                                  .Placement = advert.placement});
}

// Neither AdClosed nor InterstitialClosed follows a failed display, so whoever waits for the end
// of an advert has to listen for ErrorOccured as well.
void MaxAdsStrategy::OnDisplayFailed(AdType type, const Error& error, const Advert& advert) {
    m_isShowingAd = false;
    ReportError(error, advert);
    Load(type);
}

bool MaxAdsStrategy::HideAd(AdType type) {
    // Only a banner can be hidden from here. For other types the answer is false and m_isShowingAd
    // stays as it was.
    const std::string* unit = type == AdType::k_banner ? UnitOf(type) : nullptr;
    if (!unit) return false;
    Service().HideBanner(*unit);
    m_isShowingAd = false;
    return true;
}

// --- The banner

void MaxAdsStrategy::CreateBannerAd(const AdZone& zone, bool isAdaptive) {
    const std::string* unit = UnitOf(AdType::k_banner);
    // Tablets get no banner at all, and the caller isn't told.
    if (!unit || Service().IsTablet()) return;
    PlaceBanner(*unit, zone.m_bannerPosition);
    Service().SetParameter("adaptive_banner", isAdaptive ? "true" : "false");
    Service().SetBannerColour(*unit, Colour(0, 0, 0, 1));
}

// The two short positions are in the middle, as wide as the strip itself.
void MaxAdsStrategy::PlaceBanner(const std::string& unit, BannerPosition position) const {
    // Relies on the order of BannerPosition: TopLeft to BottomRight are 0 to 8 and go to the
    // service as numbers, and the two short ones must stay last. A new position placed among them
    // would shift the numbers.
    if (position < BannerPosition::TopCenterShort) return Service().CreateBanner(unit, static_cast<int>(position));
    // Dividing by the density turns pixels into the service's units. A screen of 1080 x 1920 at
    // density 3 becomes 360 x 640, so the strip starts at x = 180 - 160 = 20, and the bottom one
    // at y = 640 - 50 = 590.
    const Vec2 screen = World::Current().Service<UISystem>().ScreenSize() / Service().ScreenDensity();
    const Vec2 place(screen.x * 0.5f - 160, position == BannerPosition::TopCenterShort ? 0 : screen.y - 50);
    LogInfo("Banner Height Pos" + FormatFloat(place.y));
    LogInfo("Banner Width Pos" + FormatFloat(place.x));
    Service().CreateBanner(unit, place);
}

void MaxAdsStrategy::DestroyBannerAd() {
    if (const std::string* unit = UnitOf(AdType::k_banner)) Service().DestroyBanner(*unit);
}

// --- What the player allows

void MaxAdsStrategy::SetGDPRConsent(GDPRConsent consent) { Service().SetUserConsent(consent == GDPRConsent::Given); }
// The service keeps just a yes or no, so NotGiven, Pending and NotNeeded all read back as Unknown.
GDPRConsent MaxAdsStrategy::GetGDPRConsent() const {
    return Service().HasUserConsent() ? GDPRConsent::Given : GDPRConsent::Unknown;
}
// Writes the same consent as SetGDPRConsent and Initialize, so the last of these calls wins.
void MaxAdsStrategy::OptOutOfPersonalizedAds(bool optOut) { Service().SetUserConsent(!optOut); }
void MaxAdsStrategy::SetUserId(const std::string& id) { Service().SetUserId(id); }

void MaxAdsStrategy::SetDoNotSellData(bool doNotSell) {
    Service().SetDoNotSell(doNotSell);
    std::vector<std::string> options;
    if (doNotSell) options.emplace_back("LDU");  // limited data use
    // Sent even when the list is empty, so that allowing sale again replaces an earlier LDU.
    ThePhone().Get<SocialAdverts>().SetDataProcessingOptions(options);
}
