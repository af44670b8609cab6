#pragma once

#include "platform/social/SocialProvider.h"

class PlayGames;

// Play Games: the one service that the game really signs in to.
class GPGSProvider final : public BaseSocialProvider {
public:
    ESocialProvider GetProviderType() const override { return ESocialProvider::k_eGooglePlayGameServices; }
    void Initialise() override;
    bool CanLogIn() const override;
    void LogIn() override;
    // Ends with NetworkLogInSuccess or NetworkLogInFail, unless the service is switched off: then it tells nothing.
    void Login(bool bSilentLogInOnly);
    void Logout() override;  // only here; at the service the player stays signed in
    std::string AccessToken() override;
    void SetGPGSAuthCode(const std::string& authCode);  // with which our server signs in as the player

    void Awake_Users() override;
    VorlaUserRef GetAddUser(const std::string& sUserName) override;
    bool SetupUser(const VorlaUserRef& user, const SocialUserProfile* userProfile = nullptr) override;
    bool RequestUserPicture(VorlaUser& user);
    bool RequestUserData(const std::vector<std::string>& uniqueUserIDs) override;
    VorlaUserRef FindUser(const std::string& socialID) const;  // one whose data came; none if it didn't
    void FindOrAskForUser(const std::string& socialID, std::function<void(const VorlaUserRef&)> onAnswer);

    void Awake_Leaderboards() override;
    void ShowNativeLeaderboardUI(const std::string& sLeaderboardName = {}) override;
    void AddLeaderboard(const std::string& sLeaderboardName, UserScope userScope, TimeScope timeScope, int nFrom,
                        int nTo, EScoreFormatType eScoreFormat, EScoreSortOrder eScoreOrder) override;
    void ReportScore(const std::string& sLeaderboardName, int64_t nScore) override;
    void MergeUserScores(ESocialProvider = ESocialProvider::k_eAll) override { NewLeaderboardData(GetProviderType()); }

    void Awake_Achievements() override;
    bool ShowNativeAchievementsUI() override;
    void ReportAchievement(const std::string& sAchievementName, float fPercentComplete) override;

private:
    static PlayGames& Service();
    void LoadUsers(const std::vector<std::string>& socialIDs, std::function<void()> onAnswer);
    void OnAuthenticate(bool isAuthenticated);

    std::map<std::string, std::string> m_achievementIds, m_leaderboardIds;  // of the service, by the game's names
};
