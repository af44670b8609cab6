#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "foundation/Multicast.h"
#include "foundation/VorlaSingleton.h"
#include "platform/ads/AdTypes.h"

// Adverts. None is ever loaded yet, but the service knows already what the
// player allows it. Children have no service at all.
class VorlaAds : public VorlaSingleton<VorlaAds> {
public:
    using GDPRConsent = ::GDPRConsent;
    using ShowAdResult = ::ShowAdResult;
    MEMBER_ENUM(AdType, k_none, k_rewardedVideo, k_interstitial, k_banner, k_offerWall)
    struct AdZone {
        std::string m_placementName;
        AdType m_adType = AdType::k_none;
    };
    struct ErrorDescription {
        int ErrorCode = 0;
        std::string ErrorName, NetworkName, NetworkPlacement, Placement, CreativeId, Description;
    };
    struct RevenueInfo {
        double Revenue = 0;
        std::string NetworkName, Placement, CountryCode;
    };

    Multicast<const std::string& /*reward*/, int /*quantity*/> IncentivePerformed;
    Multicast<> AdClosed;
    Multicast<ShowAdResult, const ErrorDescription&> ErrorOccured;
    Multicast<const RevenueInfo&> RevenuePaid;

    std::vector<AdZone> m_adZones;

    void Initialize(bool optOutOfPersonalizedAds, bool useDefaultImpl);
    static void SetGDPRConsent(GDPRConsent) {}
    static void CreateBanner(const AdZone&, bool /*isAdaptive*/) {}
    static void ShowBanner(std::string_view /*placement*/) {}
    static void HideBanner() {}

private:
    void TellWhatIsAllowed();
};

class VorlaBillboards : public VorlaSingleton<VorlaBillboards> {
public:
    Multicast<> ImpressionReceived, PlaybackComplete;
    void Initialize(bool /*hasConsent*/) {}
};
