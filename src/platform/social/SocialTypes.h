#pragma once

#include "engine/base/Enum.h"

// Flags: one call may mean several providers.
ENUM(ESocialProvider, k_eNone = 0, k_eFacebook = 2, k_eGameCenter = 8, k_eGooglePlayGameServices = 32, k_eShare = 64,
     k_eApple = 512, k_eAll = 268435455)
ENUM(ESocialUserGender, k_eUnknown, k_eFemale, k_eMale)
ENUM(UserScope, Global, FriendsOnly)
ENUM(TimeScope, Today, Week, AllTime)
ENUM(EScoreFormatType, k_eInteger, k_eElapsedTimeSec, k_eElapsedTimeHun)
ENUM(EScoreSortOrder, k_eHighToLow, k_eLowToHigh)
