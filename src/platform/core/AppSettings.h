#pragma once

#include <string>
#include <vector>

#include "engine/base/Types.h"

// What differs from one release or test server to the next, and what is nobody
// else's business. Read from assets/data/settings.json, then from
// settings.local.json beside it, which stays out of the repository: tokens go there.
struct AppSettings {
    struct TestUser {                      // of the social network, for the developers' panel
        std::string userName, accessCode;  // the latter is a secret
        FIELDS(userName, accessCode)
    };
    std::string m_logHost;   // empty: nothing is sent
    std::string m_logToken;  // of the log service, a secret
    std::string m_sharedServiceUrl;
    std::string m_gameServer;                             // with a slash at the end; empty: the game plays without one
    std::string m_productAnalyticsKey, m_attributionKey;  // by which these services know the game
    std::string m_advertKey, m_billboardKey;              // likewise
    std::string m_campaignServerUrl, m_campaignDevServerUrl;  // messages for the inbox
    std::string m_campaignPassword;                           // a secret, as is the next
    std::string m_serviceCredentials;  // "name:password" for services that have none of their own
    std::string m_localServerUrl = "http://localhost:1114";
    std::string m_storePage;
    std::string m_forumPage;  // of the players
    std::string m_termsPage, m_privacyPage;
    std::string m_accountDeletionPage;  // where players ask to have their data deleted
    std::string m_regionHelpPage;       // for those in whose region the game will end
    std::string m_inviteLink;
    std::string m_testAppIdentifier;
    // The service that asks parents. Its address without a slash at the end; what isn't on this machine must be https.
    std::string m_kwsUrl, m_kwsAppId, m_kwsClientId, m_kwsClientSecret, m_kwsClientName;
    std::vector<TestUser> m_testUsers;
    std::string m_prefsCheckText;  // 8 characters; changing it makes every preference file unreadable
    FIELDS(m_logHost, m_logToken, m_sharedServiceUrl, m_gameServer, m_productAnalyticsKey, m_attributionKey,
           m_advertKey, m_billboardKey, m_campaignServerUrl, m_campaignDevServerUrl, m_campaignPassword,
           m_serviceCredentials, m_localServerUrl, m_storePage, m_forumPage, m_termsPage, m_privacyPage,
           m_accountDeletionPage, m_regionHelpPage, m_inviteLink, m_testAppIdentifier, m_kwsUrl, m_kwsAppId,
           m_kwsClientId, m_kwsClientSecret, m_kwsClientName, m_testUsers, m_prefsCheckText)

    static const AppSettings& Get();
};
