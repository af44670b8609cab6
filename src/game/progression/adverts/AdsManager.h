#pragma once

#include <string_view>

#include "engine/base/DateTime.h"
#include "engine/scene/Component.h"
#include "foundation/Multicast.h"

// When an advert is shown, and what it pays. There are none yet.
class AdsManager : public Component {
public:
    MEMBER_ENUM(ZoneType, DefaultRewardedVideo, RainbowReward, Checkpoint, GiftDoubler, AfterRace, Upgrade, PVPRetry,
                Quest, RewardPopup, Unknown)
    int m_numSessionsBeforeFirstInterstitial = 0, m_numRacesBetweenInterstitial = 0;
    float m_timeBetweenInterstitial = 0;
    int m_gemsAwarded = 0, m_w2eReward = 0;
    bool m_rewardPopupEnabled = false;
    Multicast<int> W2ERewardChanged;

    static ZoneType StringToZoneType(std::string_view name) {  // the first one for unknown names
        return EnumFromName<ZoneType>(name).value_or(ZoneType::DefaultRewardedVideo);
    }
    static void SuppressAdZone(ZoneType, int /*suppress*/) {}
    bool ShowAdIfRequired(ZoneType, bool /*show*/) { return false; }
    bool ShouldShowInterstitial() const { return false; }
    bool IsInterstitialReadyToPlay() const { return false; }
    bool IsRewardedAdReadyToPlay() const { return false; }
    bool IsAdCached(ZoneType) const { return false; }
    bool CanShowTimeRewardPopup() const { return false; }
    bool IsW2EAvailable() const { return false; }
    TimeSpan TimeToNextAd() const { return {}; }
};
