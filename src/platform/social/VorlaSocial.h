#pragma once

#include <string>
#include <string_view>

#include "foundation/Multicast.h"
#include "foundation/VorlaSingleton.h"
#include "platform/social/SocialTypes.h"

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
