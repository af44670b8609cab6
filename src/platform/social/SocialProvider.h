#pragma once

#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "engine/base/DateTime.h"
#include "foundation/Multicast.h"
#include "platform/social/SocialTypes.h"

class HttpCall;
class Texture;
struct SocialConfig;

// Somebody whom a social service knows.
struct VorlaUser {
    ESocialProvider Provider = ESocialProvider::k_eNone;
    int m_nVorlaUserID = 0;  // a running number, from 1
    std::string Name;
    std::string SocialID;  // at the service
    ESocialUserGender Gender = ESocialUserGender::k_eUnknown;
    std::string Locale;
    std::string ImageURL;
    bool IsWaitingForImage = false;
    std::shared_ptr<Texture> ProfilePicture;
    std::shared_ptr<HttpCall> WWWProfilePicture;  // on its way; Update_Users takes it in
};
using VorlaUserRef = std::shared_ptr<VorlaUser>;

// What a service tells of one.
struct SocialUserProfile {
    std::string id, userName;
    std::shared_ptr<Texture> picture;
};

struct VorlaScore {
    int64_t m_nValue = 0;
    int m_nVorlaUserID = 0;
};

// A leaderboard as it is kept here, the best row first.
struct VorlaLeaderboard {
    bool m_isOnService = false;  // else scores stay here
    EScoreFormatType m_eScoreFormat = EScoreFormatType::k_eInteger;
    EScoreSortOrder m_eScoreOrder = EScoreSortOrder::k_eHighToLow;
    UserScope m_userScope = UserScope::FriendsOnly;
    TimeScope m_timeScope = TimeScope::AllTime;
    int m_nFrom = 1, m_nTo = 1;            // the ranks wanted
    std::optional<DateTime> m_expiryDate;  // local time
    std::vector<VorlaScore> m_scores;
};

// One social service. VorlaSocial holds several and passes on what it is asked.
// This base knows users and keeps score tables; what it can't do without a
// service throws NotImplemented.
class BaseSocialProvider {
public:
    BaseSocialProvider() = default;
    virtual ~BaseSocialProvider() = default;
    BaseSocialProvider(const BaseSocialProvider&) = delete;
    BaseSocialProvider& operator=(const BaseSocialProvider&) = delete;

    Multicast<ESocialProvider> NewUserData, NewLeaderboardData;
    Multicast<const VorlaUser&> ProfilePictureLoaded;

    virtual ESocialProvider GetProviderType() const { return ESocialProvider::k_eNone; }
    virtual void Initialise();
    virtual bool IsLoggedIn() const;
    virtual bool CanLogIn() const { return true; }  // else a log-in is never answered
    virtual void LogIn() {}
    bool WasLogInRefused() const { return m_wasLogInRefused; }  // by the player, the last time
    virtual void Logout() {}
    virtual std::string AccessToken() { return {}; }  // a secret, as all tokens here

    // --- Users
    virtual void Awake_Users() {}
    virtual void Update_Users();                             // each frame
    virtual VorlaUserRef GetUser() const { return m_user; }  // the player, once known
    static VorlaUserRef GetUser(int vorlaID);
    virtual VorlaUserRef GetAddUser(const std::string& sUserName);
    virtual int AddUser(const VorlaUserRef& user);  // gives it its number
    virtual bool SetupUser(const VorlaUserRef& user, const SocialUserProfile* userProfile = nullptr);
    virtual bool RequestUserData(const std::vector<std::string>& uniqueUserIDs);

    // --- Leaderboards
    virtual void Awake_Leaderboards();
    virtual void ShowNativeLeaderboardUI(const std::string& sLeaderboardName = {});
    virtual void AddLeaderboard(const std::string& sLeaderboardName, UserScope userScope = UserScope::FriendsOnly,
                                TimeScope timeScope = TimeScope::AllTime, int nFrom = 1, int nTo = 1,
                                EScoreFormatType eScoreFormat = EScoreFormatType::k_eInteger,
                                EScoreSortOrder eScoreOrder = EScoreSortOrder::k_eHighToLow);
    virtual VorlaLeaderboard* GetLeaderboard(const std::string& sLeaderboard);
    bool HasLeaderboardExpired(const std::string& sLeaderboardName) const;
    void SyncScore(const std::string& sLeaderboardName);  // hands in the best that the preferences know
    virtual void ReportScore(const std::string& sLeaderboardName, int64_t nScore);
    virtual void RequestScores();
    virtual void RequestScores(const std::string& sLeaderboardName);
    virtual void RetrieveScoresDidLoad(const std::string& sLeaderboardName);
    virtual void RequestLeaderboardUserData();
    virtual void MergeUserScores(ESocialProvider = ESocialProvider::k_eAll) {}

    // The tables kept here. Ranks count from 0; -1 or none: there is no such row.
    int64_t GetScore(const std::string& sLeaderboardName, int nIndex) const;
    VorlaUserRef GetScoreUser(const std::string& sLeaderboardName, int nIndex) const;
    virtual int GetUserScoreIndex(const std::string& sLeaderboardName, int nVorlaUserID) const;
    // Behind all rows that are as good. Gives the rank of the row that counts now, -1 without such a leaderboard.
    int InsertScore(const std::string& sLeaderboardName, int64_t nValue, int nVorlaUserID,
                    bool bKeepOnlyUsersBestScore = true);

    // --- Achievements
    virtual void Awake_Achievements() {}
    virtual bool ShowNativeAchievementsUI();
    virtual void EnableAchievementBanners(bool);
    virtual void ReportAchievement(const std::string& sAchievementName, float fPercentComplete);
    virtual void ResetAllAchievements();
    virtual void SyncAchievement(const std::string& sAchievementName);

protected:
    const VorlaLeaderboard* FindLeaderboard(const std::string& name) const;

    VorlaUserRef m_user;
    bool m_wasLogInRefused = false;
    std::string m_authToken, m_authCode;
    const SocialConfig* m_config = nullptr;  // none until it is initialised
    std::map<std::string, VorlaLeaderboard> m_leaderboards;
};
using ISocialProvider = BaseSocialProvider;

// Nobody can sign in with Facebook on this platform. Whoever asks learns that
// the player isn't signed in, and a log-in is never answered.
class FacebookProvider final : public BaseSocialProvider {
public:
    // Without tracking. The platform has neither, so it stays off.
    bool m_isLimitedLogIn = false;

    ESocialProvider GetProviderType() const override { return ESocialProvider::k_eFacebook; }
    void Initialise() override {}
    void Update_Users() override {}
    bool IsLoggedIn() const override { return false; }
    bool CanLogIn() const override { return false; }
    VorlaUserRef GetAddUser(const std::string&) override { return nullptr; }
    int AddUser(const VorlaUserRef&) override { return -1; }
    void AddLeaderboard(const std::string&, UserScope, TimeScope, int, int, EScoreFormatType,
                        EScoreSortOrder) override {}
    int GetUserScoreIndex(const std::string&, int) const override { return -1; }
    void EnableLDU(bool) {}  // limited data use, for its adverts
    bool FBPost(const std::string&, const std::string&) { return false; }
};

class GameCenterProvider final : public BaseSocialProvider {};
