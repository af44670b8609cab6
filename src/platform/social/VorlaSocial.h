#pragma once

#include <string>
#include <string_view>

#include "engine/base/Enum.h"
#include "foundation/Multicast.h"
#include "foundation/VorlaSingleton.h"

// Flags: one call may mean several providers.
ENUM(ESocialProvider, k_eNone = 0, k_eFacebook = 2, k_eGameCenter = 8, k_eGooglePlayGameServices = 32, k_eShare = 64,
     k_eApple = 512, k_eAll = 268435455)
ENUM(ESocialUserGender, k_eUnknown, k_eFemale, k_eMale)
ENUM(UserScope, Global, FriendsOnly)
ENUM(TimeScope, Today, Week, AllTime)
ENUM(EScoreFormatType, k_eInteger, k_eElapsedTimeSec, k_eElapsedTimeHun)
ENUM(EScoreSortOrder, k_eHighToLow, k_eLowToHigh)

struct VorlaUser {
    std::string SocialID;
    ESocialUserGender Gender = ESocialUserGender::k_eUnknown;
    std::string Locale;
};

// Social log-in. Without a provider everybody is logged out.
class VorlaSocial : public VorlaSingleton<VorlaSocial> {
public:
    Multicast<ESocialProvider> NetworkLogInSuccess, NetworkLogInFail, NetworkLogOut;

    static bool IsLoggedIn(ESocialProvider) { return false; }
    static void LogIn(ESocialProvider provider) { Get()->NetworkLogInFail(provider); }
    static void LogOut(ESocialProvider) {}
    static const VorlaUser* PlayerUser(ESocialProvider) { return nullptr; }
    static void AddLeaderboard(std::string_view, UserScope, TimeScope, int, int, EScoreFormatType, EScoreSortOrder,
                               ESocialProvider) {}
    static void ReportAchievement(std::string_view, float, ESocialProvider) {}
    static void Post(std::string_view, std::string_view, ESocialProvider) {}
};
