/*
 * Puts one advert provider behind static calls that work with or without a VorlaAds component.
 * Initialize picks the provider, hands it the key, zones and units, then follows the consent
 * switches and the user id. Zones are looked up in m_adZones, and orders go through Provider().
 * Privacy answers are worked out anew from the statuses of all networks, so one refusal outweighs
 * the others' yes. PrivacyConsentComponent counts starts and raises the event that asks for
 * consent.
 */
#include "platform/ads/VorlaAds.h"

#include <algorithm>

#include "engine/device/HostInfo.h"
#include "foundation/PerRun.h"
#include "platform/ads/EditorStrategy.h"
#include "platform/ads/MaxAdsStrategy.h"
#include "platform/ads/NoAdProviderStrategy.h"
#include "platform/consent/DataProcessors.h"
#include "platform/core/AppSettings.h"
#include "platform/core/UserDetails.h"
#include "platform/prefs/VorlaPlayerPrefs.h"

COMPONENT(VorlaAds)
COMPONENT(PrivacyConsentComponent)

namespace {

using Types = PrivacyConsent::ConsentTypes;

// All networks share the one service: it hears a yes only while none of them
// has a switch against it on, or one partner's yes would undo another's no.
bool IsAnyOn(std::initializer_list<Types> kinds) {
    // A status counts when its Allow is set and its Consent is among the kinds; one such status in
    // one network is enough. With no statuses at all the answer is false.
    return std::ranges::any_of(k_dataProcessors, [&](const DataProcessor& network) {
        return std::ranges::any_of(PrivacyConsent::GetStatusesForDps(network.name), [&](const auto& one) {
            return one.Allow && std::ranges::count(kinds, one.Consent) > 0;
        });
    });
}
bool IsTrackingRefused() { return IsAnyOn({Types::GDPR, Types::FullPrivacy, Types::NoTracking}); }

}  // namespace

std::string VorlaAds::ErrorDescription::ToString() const {
    return "Error Code " + std::to_string(ErrorCode) + "\nError Name " + ErrorName + "\nDescription " + Description +
           "\nNetworkName " + NetworkName + "\nNetworkPlacement " + NetworkPlacement + "\nPlacement " + Placement +
           "\nCreativeId " + CreativeId + "\n";
}

// --- Beginning and end

void VorlaAds::Initialize(bool optOutOfPersonalizedAds, bool useDefaultImpl) {
    std::unique_ptr<IAdProviderStrategy> provider;
    // The editor is tested first, so there useDefaultImpl changes nothing.
    if (TheHost().kind == HostKind::Editor)
        provider = std::make_unique<EditorStrategy>();
    else if (useDefaultImpl)
        provider = std::make_unique<NoAdProviderStrategy>();
    else
        provider = std::make_unique<MaxAdsStrategy>();
    Initialize(optOutOfPersonalizedAds, std::move(provider));
}

void VorlaAds::Initialize(bool optOutOfPersonalizedAds, std::unique_ptr<IAdProviderStrategy> provider) {
    // Must not be null, as the next line uses it. It is stored before Follow because
    // OnProcessConsent uses m_adProvider without a check.
    m_adProvider = std::move(provider);
    m_adProvider->Initialize({.ApiKey = m_appKey.empty() ? AppSettings::Get().m_advertKey : m_appKey,
                              .AdZones = m_adZones,
                              .AdUnits = m_adUnits,
                              .PreloadInterstitial = m_manageInterstitialCaching,
                              .VerboseLogging = m_verboseLogging,
                              .OptOutPersonalizedAds = optOutOfPersonalizedAds});
    GetObject().Add<PrivacyConsent>().Follow(
        this, AdsDataProcessors::GetDPSNames(),
        [this](const std::string& network, Types type, bool isOn) { OnProcessConsent(network, type, isOn); });
    auto& user = GetObject().Add<UserDetails>();
    if (UserDetails::HasUserId()) SetUserId(UserDetails::UserId());
    user.OnUserIdUpdated.Add(this, [](const std::string& id) { SetUserId(id); });
}

void VorlaAds::OnPause(bool isPaused) {
    if (m_adProvider) m_adProvider->OnPauseChanged(isPaused);
}

void VorlaAds::OnDestroy() {
    if (m_adProvider) m_adProvider->Shutdown();
}

IAdProviderStrategy& VorlaAds::Provider() {
    // Stands in while there is no component or no provider yet. What it is told is lost: a consent
    // set before Initialize isn't repeated to the real provider.
    static NoAdProviderStrategy none;
    VorlaAds* ads = Existing();
    return ads && ads->m_adProvider ? *ads->m_adProvider : none;
}

// --- What the player allows

void VorlaAds::OnProcessConsent(const std::string& network, Types type, bool isOn) {
    const auto isNetwork = [&](const DataProcessor& one) { return one.name == network; };
    if (std::ranges::none_of(k_dataProcessors, isNetwork)) return;
    LogInfo("VorlaAds Privacy settings: Service " + network + " // " + EnumName(type) + " // Enabled " +
            (isOn ? "True" : "False"));
    // isOn is only logged. The answer is read from all networks again, so turning a switch off
    // lifts the limit only when no other network still holds it.
    const auto tellAge = [&] { m_adProvider->SetAgeRestricted(IsAnyOn({Types::COPPA, Types::FullPrivacy})); };
    const auto tellSelling = [&] {
        m_adProvider->SetDoNotSellData(IsAnyOn({Types::CCPA, Types::FullPrivacy, Types::NoTracking}));
    };
    // Given is only an offer, made whether the switch went on or off: SetGDPRConsent turns it into
    // NotGiven while a refusal stands. Say two networks have GDPR on and one turns it off: the
    // other still counts, so the provider hears NotGiven.
    const auto tellConsent = [&] { SetGDPRConsent(GDPRConsent::Given); };
    const auto tellPersonal = [&] { OptOutOfPersonalizedAds(false); };
    switch (type) {
        case Types::GDPR: tellConsent(); break;
        case Types::COPPA: tellAge(); break;
        case Types::CCPA: tellSelling(); break;
        case Types::FullPrivacy:
            tellAge();
            tellPersonal();
            tellSelling();
            tellConsent();
            break;
        case Types::NoTracking:
            tellConsent();
            tellSelling();
            tellPersonal();
            break;
    }
}

void VorlaAds::SetGDPRConsent(GDPRConsent consent) {
    // Only a yes can be overruled; NotGiven and Unknown pass as they are.
    const bool isOverruled = consent == GDPRConsent::Given && IsTrackingRefused();
    Provider().SetGDPRConsent(isOverruled ? GDPRConsent::NotGiven : consent);
}

void VorlaAds::OptOutOfPersonalizedAds(bool optOut) {
    // An opt-out passes as it is; false gets through only when no network refuses tracking.
    Provider().OptOutOfPersonalizedAds(optOut || IsTrackingRefused());
}

// --- Zones

const AdZone* VorlaAds::ZoneAt(int index) {
    const VorlaAds* ads = Existing();
    if (!ads) return nullptr;
    // Both special indexes become 0 before the range check, so with an empty list they give null,
    // too. Other negative numbers, such as -3, give null.
    if (index == k_nDefaultAdZone || index == k_nCurrentAdZone) index = 0;
    if (index < 0 || index >= static_cast<int>(ads->m_adZones.size())) return nullptr;
    const AdZone& zone = ads->m_adZones[static_cast<size_t>(index)];
    return zone.IsValid() ? &zone : nullptr;
}

const AdZone* VorlaAds::GetAdInfo(std::string_view placementName) {
    const AdZone* found = nullptr;
    if (const VorlaAds* ads = Exists() && !placementName.empty() ? Get() : nullptr) {
        const auto zone = std::ranges::find(ads->m_adZones, placementName, &AdZone::m_placementName);
        if (zone != ads->m_adZones.end()) found = &*zone;
    }
    // A zone that exists but isn't valid is still returned, along with the warning; CachePlacement
    // therefore checks IsValid again.
    if (!found || !found->IsValid())
        LogWarning("Unable to get info for adzone " + std::string(placementName) + ". Ensure that the adzone exists.");
    return found;
}

bool VorlaAds::IsAdCached(int adZoneIndex) {
    const AdZone* zone = ZoneAt(adZoneIndex);
    // The provider is asked about the zone's type, not its placement, so zones of one type aren't
    // told apart.
    return zone && IsAdTypeAvailable(zone->m_adType);
}

void VorlaAds::CacheAd(int adZoneIndex) {
    if (const AdZone* zone = ZoneAt(adZoneIndex)) TryCacheAd(zone->m_adType);
}

void VorlaAds::ShowMediationDebugger() {
    LogInfo(
        "The simulated advert service has no debugger; what it is told stands in log/AdvertMediation.log of the "
        "phone's folder");
}

void VorlaAds::CachePlacement(std::string_view placement) {
    const AdZone* zone = GetAdInfo(placement);
    if (zone && zone->IsValid()) TryCacheAd(zone->m_adType);
}

// --- Showing

bool VorlaAds::ShowAd(int adZoneIndex) {
    const AdZone* zone = ZoneAt(adZoneIndex);
    return zone && ShowAd(zone->m_adType, zone->m_placementName);
}

bool VorlaAds::ShowAd(AdType type, std::string_view placement) {
    VorlaAds* ads = Existing();
    if (!ads) return false;
    // Stays so when a named placement has no zone, an invalid one or one of another type; the
    // provider isn't asked then. An empty placement skips the check. When a name occurs twice,
    // only the first zone counts.
    auto result = ShowAdResult::ZoneNotCorrect;
    const auto zone = std::ranges::find(ads->m_adZones, placement, &AdZone::m_placementName);
    if (placement.empty() || (zone != ads->m_adZones.end() && zone->IsValid() && zone->m_adType == type))
        result = Provider().ShowAd(placement, type);
    if (result == ShowAdResult::Success) return true;
    ads->ErrorOccured(result, {.ErrorCode = static_cast<int32_t>(result),
                               .ErrorName = EnumName(result),
                               .Description = "VorlaAds encountered an error while attempting to show an ad. Check the "
                                              "placement (" +
                                              std::string(placement) + ") and type (" + EnumName(type) +
                                              ") are configured correctly."});
    return false;
}

void VorlaAds::ShowAd(std::string placement, double timeoutSeconds, std::function<void()> adDisplayed,
                      std::function<void()> complete, std::function<void()> error) {
    // The routine takes its arguments by value, so they live on over the frames after this call
    // has returned.
    StartRoutine(ShowAdAsync(std::move(placement), timeoutSeconds, std::move(adDisplayed), std::move(complete),
                             std::move(error)));
}

Routine VorlaAds::ShowAdAsync(std::string placement, double timeoutSeconds, std::function<void()> adDisplayed,
                              std::function<void()> complete, std::function<void()> error) {
    const auto call = [](const std::function<void()>& callback) {
        if (callback) callback();
    };
    double waited = 0;
    // Availability is tested before the clock, so an advert that is ready is shown even with a
    // timeout of 0. With a timeout of 1 and frames of 0.4, the checks see 0, 0.4, 0.8 and 1.2
    // waited, and the last one calls error.
    while (!IsAdZoneAvailable(placement)) {
        if (waited >= timeoutSeconds) {
            call(error);
            co_return;
        }
        co_await NextFrame();
        waited += GetWorld().Time().realDelta;
    }
    // This can fail for an available placement, when its zone isn't for rewarded videos.
    // ErrorOccured then comes besides the error callback; a timeout calls the callback alone.
    if (!ShowAd(AdType::k_rewardedVideo, placement)) {
        call(error);
        co_return;
    }
    call(adDisplayed);
    while (IsShowingAd()) co_await NextFrame();
    // Says that the advert is gone, not that a reward was earned; IncentivePerformed is the event
    // for that.
    call(complete);
}

// --- Asking for consent

Multicast<>& PrivacyConsentComponent::AskForConsent() {
    static constexpr PerRun<Multicast<>, PrivacyConsentComponent> ask{};
    return *ask;
}

void PrivacyConsentComponent::OnWake() {
    // With 0 stored, the first start counts 1, below the default of 2. The second counts 2 and
    // asks, and so do later ones, as no earlier answer is looked at here.
    m_currentSession = VorlaPlayerPrefs::GetInt(k_numSessionsKey) + 1;
    VorlaPlayerPrefs::SetInt(k_numSessionsKey, m_currentSession);
    if (CanAskForConsent()) AskForConsent()();
}
