#pragma once

#include <string>
#include <vector>

#include "engine/base/Types.h"
#include "platform/social/SocialTypes.h"

struct GooglePlayGamesAchievement {
    std::string m_sTitle;     // by which the game knows it, "Gotgas"
    std::string m_nUniqueId;  // and the service
    FIELDS(m_sTitle, m_nUniqueId)
};

struct GooglePlayGamesLeaderboard {
    std::string m_sTitle;  // a stage's leaderboard name
    std::string m_nUniqueId;
    EScoreFormatType m_scoreFormatType = EScoreFormatType::k_eInteger;
    FIELDS(m_sTitle, m_nUniqueId, m_scoreFormatType)
};

// Settings of the social services, from assets/data/social.json.
struct SocialConfig {
    bool m_logging = false;
    bool m_bLeaderboardLogging = false;
    bool m_bGooglePlayGameServicesActive = true;
    std::vector<std::string> m_sFacebookBasicPermissions;  // what its test screen lists
    std::string m_sGPGServicesID;                          // empty: leaderboards are only kept here
    bool m_bGPGSDownloadProfilePictures = true;
    bool m_bGPGSLogging = true;
    std::vector<std::string> m_sGPGSAuthScopes{"openid", "profile", "games"};
    std::vector<GooglePlayGamesAchievement> m_GPGAchievementIds;
    std::vector<GooglePlayGamesLeaderboard> m_GPGLeaderboardIds;
    FIELDS(m_logging, m_bLeaderboardLogging, m_bGooglePlayGameServicesActive, m_sFacebookBasicPermissions,
           m_sGPGServicesID, m_bGPGSDownloadProfilePictures, m_bGPGSLogging, m_sGPGSAuthScopes, m_GPGAchievementIds,
           m_GPGLeaderboardIds)
};
