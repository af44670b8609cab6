/*
 * Stands in for an advert network by showing a mock view with the type and placement. ShowAd finds
 * a zone, shows the view and reports closing and reward to VorlaAds before it returns, so callers
 * must be ready for those events inside the call. Initialize has to come first, since it fills the
 * zones and makes the view.
 */
#include "platform/ads/EditorStrategy.h"

#include <algorithm>

#include "engine/base/Log.h"
#include "engine/scene/Template.h"
#include "engine/ui/UIText.h"
#include "platform/ads/VorlaAds.h"

COMPONENT(MockAd)

void MockAd::Show(AdType type, std::string_view placement, const std::function<void()>& onClosed) {
    SetAdType(type);
    SetPlacementName(placement);
    GetObject().SetActive(true);
    if (onClosed) onClosed();
}

void MockAd::Hide() { GetObject().SetActive(false); }
void MockAd::SetAdType(AdType type) { m_adType->SetText(EnumName(type)); }
void MockAd::SetPlacementName(std::string_view placement) { m_placementName->SetText(std::string(placement)); }

void EditorStrategy::Initialize(const Configuration& configuration) {
    m_adZones = configuration.AdZones;
    if (m_adZones.empty()) LogError("No Adzones have been setup.");
    // Announced before the template is looked up, so the adverts count as available even where
    // there is no view to show.
    for (const AdType type : {AdType::k_rewardedVideo, AdType::k_interstitial, AdType::k_banner, AdType::k_offerWall})
        VorlaAds::Get()->AdAvailabilityChanged(type, true);

    const Object* view = FindTemplate("MockAd");
    if (!view) return;
    Object& made = Clone(*view);
    // The view is made once, so it has to outlive the scene in which Initialize ran.
    World::Current().KeepAcrossScenes(made);
    // Inactive objects are searched too, as the template may be switched off.
    m_adDialog = made.FindInChildren<MockAd>(Inactive::Include);
    if (m_adDialog) m_adDialog->Hide();
}

void EditorStrategy::Shutdown() {
    if (m_adDialog) Destroy(&m_adDialog->GetObject());
}

ShowAdResult EditorStrategy::ShowAd(std::string_view placement, AdType type) {
    const auto found = std::ranges::find_if(m_adZones, [&](const AdZone& zone) {
        // An empty placement takes the first zone of the type; otherwise both type and placement
        // must match.
        return zone.m_adType == type && (placement.empty() || zone.m_placementName == placement);
    });
    const AdZone* zone = found == m_adZones.end() ? nullptr : &*found;
    const bool isKnown = zone && zone->IsValid();
    if (!isKnown) LogWarning("VorlaAds[Editor] - No ad zones set up for the type or placement.");
    // Captures locals by reference, which holds only because the closure runs before ShowAd
    // returns. A view that kept it for later would need copies.
    const auto close = [&] { OnAdClosed(type, zone); };
    if (m_adDialog)
        m_adDialog->Show(type, isKnown ? zone->m_placementName : "None", close);
    else
        close();
    return ShowAdResult::Success;
}

void EditorStrategy::OnAdClosed(AdType type, const AdZone* zone) const {
    constexpr int k_reward = 100;
    VorlaAds& ads = *VorlaAds::Get();
    ads.AdClosed();
    // Pays a fixed 100 of the zone's currency, after AdClosed. Without a matching zone there is no
    // currency to name, and so no reward.
    if (type == AdType::k_rewardedVideo && zone) ads.IncentivePerformed(zone->m_rewardCurrency, k_reward);
    if (type == AdType::k_interstitial) ads.InterstitialClosed();
}

bool EditorStrategy::HideAd(AdType) {
    if (m_adDialog) m_adDialog->Hide();
    return true;
}

namespace {
std::string AsWord(bool value) { return value ? "True" : "False"; }
}  // namespace

void EditorStrategy::SetDoNotSellData(bool doNotSell) { LogInfo("Do not sell data: " + AsWord(doNotSell)); }
void EditorStrategy::SetAgeRestricted(bool isRestricted) { LogInfo("Age restricted: " + AsWord(isRestricted)); }
void EditorStrategy::OptOutOfPersonalizedAds(bool optOut) {
    LogInfo("Opting out of personalized ads: " + AsWord(optOut));
}
