#pragma once

#include "engine/base/Enum.h"

// What saves, events and screens know of adverts without knowing the service.
ENUM(GDPRConsent, Unknown, NotNeeded, Pending, Given, NotGiven)
ENUM(ShowAdResult, Success = 0, ZoneNotSpecified = 10001, NoCachedAd, ZoneNotCorrect, ZoneNotHandled, UnHandledAdType,
     AdProviderError, UnknownAdUnit, AdPlaybackInProgress)
