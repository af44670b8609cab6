#pragma once

#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/Multicast.h"
#include "foundation/VorlaSingleton.h"
#include "platform/social/SocialProvider.h"

class AppleSignInProvider;
class CCPAConsent;
class GPGSProvider;

// Friends, leaderboards and badges: one entry to all social services. An order
// for k_eAll goes to each of them, in the order in which they were registered;
// a question for k_eAll is answered by the first, Play Games. What a service
// can't do throws NotImplemented, and then those behind it hear nothing.
class VorlaSocial : public VorlaSingleton<VorlaSocial> {
public:
    using Provider = ESocialProvider;
    static constexpr Provider k_all = Provider::k_eAll;

    Multicast<Provider> NetworkLogInSuccess, NetworkLogInFail, NetworkLogOut;
    Multicast<Provider> PostSuccess, PostFail;  // whether the phone's sheet was seen

    static const SocialConfig& Config();
    static std::vector<VorlaUserRef>& Users() { return Get()->m_users; }
    static int NextVorlaUserID() { return ++Get()->m_nextVorlaUserID; }

    static GPGSProvider* GPGS();
    static FacebookProvider* Facebook();
    static ISocialProvider* GetProvider(Provider provider);  // null for those that this platform never has
    static GameCenterProvider* GameCenter();                 // it has neither of these two: null, and an error
    static AppleSignInProvider* AppleSignIn();
    static void EnableProvider(Provider provider = k_all);  // sets it up anew

    static bool IsLoggedIn(Provider provider);
    static std::string AccessToken(Provider provider);  // a secret
    static const VorlaUser* PlayerUser(Provider provider = k_all);
    static bool IsFacebookLimited() { return Facebook() && Facebook()->m_isLimitedLogIn; }
    static void LogIn(Provider provider = k_all);
    static void LogOut(Provider provider = k_all);

    static void Awake_Leaderboards(Provider provider = k_all);  // empties those kept here
    static void AddLeaderboard(std::string_view name, UserScope userScope, TimeScope timeScope, int from, int to,
                               EScoreFormatType format, EScoreSortOrder order, Provider provider = k_all);
    static VorlaLeaderboard* GetLeaderboard(Provider provider, const std::string& name);
    static void ShowNativeLeaderboardUI(Provider provider = k_all);
    static void ReportScore(const std::string& leaderboard, int64_t score, Provider provider);
    static void RequestScores(Provider provider);
    static void RequestScores(const std::string& leaderboard, Provider provider);
    static void SyncScore(const std::string& leaderboard, Provider provider);

    static void Awake_Achievements(Provider provider = k_all);
    static void ShowNativeAchievementUI(Provider provider);
    static void ReportAchievement(std::string_view achievement, float percent = 100, Provider provider = k_all);
    static void ResetAllAchievements(Provider provider);
    static void SyncAchievement(Provider provider, const std::string& achievement);

    // Opens the phone's sheet when k_eShare is among the providers. Gives whether Facebook took it, which is never.
    static bool Post(std::string_view status, std::string_view pathToImage = {}, Provider providers = k_all);

    VorlaSocial();
    ~VorlaSocial() override;
    void OnWake() override;
    void OnFrame() override;

private:
    template <class F>
    static void Each(Provider provider, const F& tell);
    static ISocialProvider* First(Provider provider);
    void StartPlayGames();
    Routine WaitForShareDialog();

    std::vector<std::pair<Provider, std::unique_ptr<ISocialProvider>>> m_providers;
    std::vector<VorlaUserRef> m_users;
    int m_nextVorlaUserID = 0;
    Ref<CCPAConsent> m_ccpaConsent;
};
