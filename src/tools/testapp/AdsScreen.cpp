// Adverts of every kind, by zone.
#include <algorithm>

#include "engine/base/Log.h"
#include "engine/base/TextForms.h"
#include "engine/ui/UIControls.h"
#include "platform/ads/VorlaAds.h"
#include "platform/core/VorlaCore.h"
#include "tools/testapp/TestApp.h"

namespace VorlaPlatform::Testing {

// Drives a test panel for adverts: it brings up the core and the advert service, fills the zone
// dropdowns from the service's own list and turns button presses into calls on that service. What
// comes back takes two ways: changes of availability rewrite two labels, while the other events go
// to the log. The methods that read m_vorlaAds don't test it, so OnWake must have obtained the
// service first. The banner buttons share one flag for whether a banner is showing, which the
// panel keeps itself and doesn't ask of the service.
class Ads : public Component {
public:
    void OnWake() override {
        VorlaCore::Create();
        // Asked before Create, since afterwards the answer would no longer tell a new service from
        // an old one. A service that was already there isn't initialised a second time.
        const bool isNew = !VorlaAds::Exists();
        m_vorlaAds = VorlaAds::Create();
        if (!m_vorlaAds) return;
        if (isNew) m_vorlaAds->Initialize(m_optOutPersonalized, false);
        // Listening starts before the state is read. The two ShowAvailable calls below then fill
        // in what was already available, for which no change would be reported.
        Listen();
        // Creates the banner without showing it, so m_isShowingBannerAds rightly starts as false.
        if (const VorlaAds::AdZone* zone = FirstBanner()) VorlaAds::CreateBanner(*zone, false);
        ShowAvailable(m_interstitialAvailable, VorlaAds::IsInterstitialAvailable());
        ShowAvailable(m_rewardedVideoAvailable, VorlaAds::IsRewardedVideoAvailable());
        m_rewardedVideoZone->SetOptions(ZonesOf(AdType::k_rewardedVideo));
        m_interstitialZone->SetOptions(ZonesOf(AdType::k_interstitial));
        m_gdprConsent->SetOptions(NamesOf<GDPRConsent>());
        // The option's index is cast straight to the enum, so the values of GDPRConsent must run
        // from 0 without gaps, in the order in which NamesOf lists them.
        m_gdprConsent->m_onValueChanged.Add(
            [this](const Value& index) { SetGDPRConsent(static_cast<GDPRConsent>(index.AsInt())); });
    }

    // --- Videos and those between two screens
    void ShowRewardedVideoForPlacement() {
        LogInfo("Attempting to show an ad");
        m_vorlaAds->ShowAd(
            Chosen(*m_rewardedVideoZone), 10, [] { LogInfo("Ad Shown!"); }, [] { LogInfo("Ad Complete!"); },
            [] { LogError("Error"); });
    }
    void ShowRewardedVideo() { VorlaAds::ShowRewardedVideo(""); }
    void ShowInterstitialForPlacement() { VorlaAds::ShowInterstitial(Chosen(*m_interstitialZone)); }
    void ShowInterstitial() { VorlaAds::ShowInterstitial(""); }
    void CacheInterstitial() { VorlaAds::CacheInterstitial(); }

    void OpenDebugger() {
        LogInfo(
            "The simulated advert service has no debugger. What it is told stands in log/AdvertMediation.log of the "
            "phone's folder.");
    }

    // --- The banner
    void ShowBannerAd() {
        // The flag records what was last asked for, not what can be seen: it flips whatever the
        // service makes of the call. ShowBannerAt uses this method too, to toggle a banner that is
        // already in the right place.
        if (m_isShowingBannerAds)
            VorlaAds::HideBanner();
        else
            VorlaAds::ShowBanner("");
        m_isShowingBannerAds = !m_isShowingBannerAds;
    }
    void ShowBannerTop() {
        ShowBannerAt(BannerPosition::TopCenterShort, [](const char* line) { LogInfo(line); });
    }
    // Takes the same steps as the top button, but passes a function that does nothing, so it
    // leaves no lines in the log.
    void ShowBannerBottom() {
        ShowBannerAt(BannerPosition::BottomCenterShort, [](const char*) {});
    }

    // --- What the player allows
    void SetGDPRConsent(GDPRConsent consent) { VorlaAds::SetGDPRConsent(consent); }
    void OnTrackingButtonPressed() {
        // Flipped first, as the label and the service both need the new value. The label names
        // what the next press will do: after the first press the flag is true and the text offers
        // to opt in.
        m_optOutPersonalized = !m_optOutPersonalized;
        m_trackingLabel->SetText(m_optOutPersonalized ? "Opt In Personalized Ads" : "Opt Out Personalized Ads");
        VorlaAds::OptOutOfPersonalizedAds(m_optOutPersonalized);
    }

    Ref<UIDropdown> m_interstitialZone, m_rewardedVideoZone, m_gdprConsent;
    Ref<UIText> m_interstitialAvailable, m_rewardedVideoAvailable, m_trackingLabel;
    bool m_optOutPersonalized = false;
    FIELDS_AFTER(Component, m_interstitialZone, m_rewardedVideoZone, m_gdprConsent, m_interstitialAvailable,
                 m_rewardedVideoAvailable, m_trackingLabel, m_optOutPersonalized)
    METHODS(ShowRewardedVideoForPlacement, ShowRewardedVideo, ShowInterstitialForPlacement, ShowInterstitial,
            CacheInterstitial, OpenDebugger, ShowBannerAd, ShowBannerTop, ShowBannerBottom, OnTrackingButtonPressed)

private:
    void Listen() {
        m_vorlaAds->AdClosed.Add(this, [] { LogInfo("Ads: Ad closed."); });
        m_vorlaAds->ErrorOccured.Add(this, [](ShowAdResult result, const VorlaAds::ErrorDescription& description) {
            LogError("[QNTestApp::Ads] Error: Show Result " + EnumName(result) + "\n" + description.ToString());
        });
        m_vorlaAds->AdAvailabilityChanged.Add(this, [this](AdType type, bool isAvailable) {
            // An event for another type, such as a banner, passes both tests and changes no label.
            if (type == AdType::k_rewardedVideo) ShowAvailable(m_rewardedVideoAvailable, isAvailable);
            if (type == AdType::k_interstitial) ShowAvailable(m_interstitialAvailable, isAvailable);
        });
        m_vorlaAds->IncentivePerformed.Add(this, [](const std::string& reward, int amount) {
            LogInfo("Ads: Incentive performed. Rewarded: " + std::to_string(amount) + " " + reward);
        });
        m_vorlaAds->InterstitialClosed.Add(this, [] { LogInfo("Ads: Interstitial ad closed."); });
        m_vorlaAds->RevenuePaid.Add(this, [](const VorlaAds::RevenueInfo& info) {
            LogInfo("Revenue received. Placement: $" + info.Placement + ", network $" + info.NetworkName +
                    ", revenue $" + FormatDouble(info.Revenue));
        });
    }

    template <class F>
    void ShowBannerAt(BannerPosition position, const F& log) {
        // Taken by reference because the new position is written back into the service's list.
        // Take a banner at the bottom: the first press of Top moves and shows it, the second finds
        // the positions equal and hides it.
        for (VorlaAds::AdZone& zone : m_vorlaAds->m_adZones) {
            if (zone.m_adType != AdType::k_banner) continue;
            if (zone.m_bannerPosition == position) {
                // Logged before ShowBannerAd flips the flag, so the lines give the state before
                // the press and then the action that follows.
                log(m_isShowingBannerAds ? "Banner showing? : True" : "Banner showing? : False");
                log(m_isShowingBannerAds ? "Hide Banner" : "Show Banner");
                ShowBannerAd();
                continue;
            }
            if (m_isShowingBannerAds) VorlaAds::HideBanner();
            // CreateBanner is handed the zone with its position, so a move means destroying the
            // banner, changing the zone and creating it again, in that order.
            VorlaAds::DestroyBanner();
            zone.m_bannerPosition = position;
            VorlaAds::CreateBanner(zone, false);
            log("Show Banner on Create");
            VorlaAds::ShowBanner("");
            // Set by hand, because ShowBanner was called directly and not through ShowBannerAd,
            // which would have toggled.
            m_isShowingBannerAds = true;
        }
    }

    // Null when there is no banner zone. The pointer leads into m_adZones, so it is good only
    // until that list changes; OnWake uses it at once.
    const VorlaAds::AdZone* FirstBanner() const {
        const auto zone = std::ranges::find(m_vorlaAds->m_adZones, AdType::k_banner, &VorlaAds::AdZone::m_adType);
        return zone == m_vorlaAds->m_adZones.end() ? nullptr : &*zone;
    }
    std::vector<std::string> ZonesOf(AdType type) const {
        std::vector<std::string> names;
        for (const VorlaAds::AdZone& zone : m_vorlaAds->m_adZones) {
            if (zone.m_adType == type) names.push_back(zone.m_name);
        }
        return names;
    }
    static std::string Chosen(const UIDropdown& dropdown) {
        // A negative value becomes a huge size_t, so the single comparison below catches it as
        // well as an index past the end. With no options, index 0 isn't below size 0 and the
        // result is empty.
        const auto index = static_cast<size_t>(dropdown.GetValue());
        return index < dropdown.Options().size() ? dropdown.Options()[index] : "";
    }
    static void ShowAvailable(const Ref<UIText>& text, bool isAvailable) { text->SetText(Value(isAvailable).AsText()); }

    Ref<VorlaAds> m_vorlaAds;
    bool m_isShowingBannerAds = false;
};

COMPONENT(Ads)

}  // namespace VorlaPlatform::Testing
