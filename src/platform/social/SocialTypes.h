#pragma once

#include <cstdint>
#include <string>

#include "engine/base/Enum.h"

// Flags: one call may mean several providers.
ENUM(ESocialProvider, k_eNone = 0, k_eUnassigned = 1, k_eFacebook = 2, k_eTwitter = 4, k_eGameCenter = 8,
     k_eGameCircle = 16, k_eGooglePlayGameServices = 32, k_eShare = 64, k_eGetSocial = 128, k_eAmazon = 256,
     k_eApple = 512, k_eAll = 268435455)
ENUM(ESocialUserGender, k_eUnknown, k_eFemale, k_eMale)
ENUM(UserScope, Global, FriendsOnly)
ENUM(TimeScope, Today, Week, AllTime)
// How a leaderboard's whole numbers read; k_eElapsedTimeHun are hundredths of a second.
ENUM(EScoreFormatType, k_eInteger, k_eFixedPoint1DP, k_eFixedPoint2DP, k_eFixedPoint3DP, k_eElapsedTimeMin,
     k_eElapsedTimeSec, k_eElapsedTimeHun, k_eMoneyWhole, k_eMoney2DP)
ENUM(EScoreSortOrder, k_eLowToHigh, k_eHighToLow)  // which end is the better one: the first

// By which Game Center proves who plays.
struct GameCenterIdentity {
    std::string playerId, playerName, publicKeyUrl, signature;
    int64_t timestamp = 0;
    std::string salt;
};
