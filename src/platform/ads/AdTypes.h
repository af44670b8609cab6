#pragma once

#include "engine/base/Enum.h"

// What saves, events and screens know of adverts without knowing the service.
ENUM(AdType, k_none, k_rewardedVideo, k_interstitial, k_banner, k_offerWall)
ENUM(BannerPosition, TopLeft, TopCenter, TopRight, Centered, CenterLeft, CenterRight, BottomLeft, BottomCenter,
     BottomRight, TopCenterShort, BottomCenterShort)
ENUM(GDPRConsent, Unknown, NotNeeded, Pending, Given, NotGiven)
ENUM(ShowAdResult, Success = 0, ZoneNotSpecified = 10001, NoCachedAd, ZoneNotCorrect, ZoneNotHandled, UnHandledAdType,
     AdProviderError, UnknownAdUnit, AdPlaybackInProgress)
