/*
 * Connects the game to Google Play Games: sign-in, users, leaderboards and achievements.
 * Initialise takes the configuration and builds maps from the game's names to the service's ids,
 * by which scores and achievements are reported later. Sign-in and loaded profiles both end in
 * SetupUser, which copies a profile into a user record, and listeners are told after that. Answers
 * that need the provider look it up again through VorlaSocial, as it may be gone by then.
 */
#include "platform/social/GPGSProvider.h"

#include <algorithm>

#include "engine/base/TextForms.h"
#include "engine/render/Texture.h"
#include "engine/scene/Resources.h"
#include "phone/Phone.h"
#include "phone/PlayGames.h"
#include "platform/core/VorlaCore.h"
#include "platform/prefs/EnginePrefs.h"
#include "platform/social/SocialConfig.h"
#include "platform/social/VorlaSocial.h"

namespace {

constexpr auto k_type = ESocialProvider::k_eGooglePlayGameServices;

SocialUserProfile ProfileOf(const PlayGames::Profile& profile) {
    // Without a picture path the texture stays null, and RequestUserPicture may then mark the user
    // as waiting for one.
    return {profile.id, profile.name, profile.picture.empty() ? nullptr : LoadResource<Texture>(profile.picture)};
}

bool IsTime(EScoreFormatType format) {
    // Relies on the order of the enum: the time formats must stay together, with Min first and Hun
    // last.
    return format >= EScoreFormatType::k_eElapsedTimeMin && format <= EScoreFormatType::k_eElapsedTimeHun;
}

// The service counts times in milliseconds and knows no decimals.
int64_t Convert(int64_t score, EScoreFormatType format) {
    switch (format) {
        // Whole-number division drops the decimals: 1259 with one decimal place, meaning 125.9,
        // becomes 125.
        case EScoreFormatType::k_eFixedPoint1DP: return score / 10;
        case EScoreFormatType::k_eFixedPoint2DP: return score / 100;
        case EScoreFormatType::k_eFixedPoint3DP: return score / 1000;
        case EScoreFormatType::k_eElapsedTimeMin: return score * 60000;
        case EScoreFormatType::k_eElapsedTimeSec: return score * 1000;
        // Hundredths of a second to milliseconds: 1259, or 12.59 seconds, becomes 12590.
        case EScoreFormatType::k_eElapsedTimeHun: return score * 10;
        default: return score;
    }
}

// The service's ids by the game's names; of two alike the first counts.
template <class Entry>
std::map<std::string, std::string> MapOf(const std::vector<Entry>& entries, const std::string& kind) {
    std::map<std::string, std::string> map;
    for (const Entry& entry : entries) {
        if (entry.m_sTitle.empty() || entry.m_nUniqueId.empty())
            VorlaCore::Log("VorlaSocial[GPGS] - Could not add a google play games " + kind +
                           " because either the title or unique ID are empty/null.");
        else if (!map.emplace(entry.m_sTitle, entry.m_nUniqueId).second)
            VorlaCore::Log("VorlaSocial[GPGS] - Could not add a google play games " + kind +
                           " because there is already one with the same key in the " + kind + "s map.");
    }
    return map;
}

}  // namespace

PlayGames& GPGSProvider::Service() { return World::Current().Service<Phone>().Get<PlayGames>(); }

void GPGSProvider::Initialise() {
    // Must come first, since both calls below do nothing while the configuration is null.
    m_config = &VorlaSocial::Config();
    Awake_Leaderboards();
    Awake_Achievements();
}

// --- Signing in

bool GPGSProvider::CanLogIn() const { return VorlaSocial::Config().m_bGooglePlayGameServicesActive; }

void GPGSProvider::LogIn() {
    VorlaCore::Log(IsLoggedIn() ? "VorlaSocial[GPGS]: GPGS logged in, start authentication."
                                : "VorlaSocial[GPGS]: Start GPGS login.");
    // The player asked for this, so the service may show its own sign-in; a silent attempt passes
    // true.
    Login(false);
}

void GPGSProvider::Login(bool bSilentLogInOnly) {
    // Who is signed in already goes through the same steps as after a new sign-in, so the profile
    // is read again and listeners get their event.
    if (IsLoggedIn()) return OnAuthenticate(true);
    // When switched off this ends without any event, neither success nor failure.
    if (!VorlaSocial::Config().m_bGooglePlayGameServicesActive) return;
    VorlaCore::Log(std::string("VorlaSocial[GPGS] - Logging in ") + (bSilentLogInOnly ? "(silently)" : "") + "...");
    // The callback captures nothing and finds the provider anew, because VorlaSocial may have been
    // taken down before the service answers.
    Service().Authenticate(bSilentLogInOnly, [](PlayGames::SignIn answer) {
        if (!VorlaSocial::Exists()) return;
        GPGSProvider& provider = *VorlaSocial::GPGS();
        // Set before OnAuthenticate, whose failure event may lead a listener to ask whether the
        // player refused.
        provider.m_wasLogInRefused = answer == PlayGames::SignIn::Refused;
        provider.OnAuthenticate(answer == PlayGames::SignIn::Done);
    });
}

void GPGSProvider::OnAuthenticate(bool isAuthenticated) {
    VorlaCore::Log(std::string("VorlaSocial[GPGS] - auth callback, user logged in = ") +
                   (isAuthenticated ? "True" : "False"));
    EnginePrefs::Get().SetInt("AuthenticatedGPGS", isAuthenticated ? 1 : -1);
    // A failure leaves user and code as they were; only the preference above and the event show
    // it.
    if (!isAuthenticated) return VorlaSocial::Get()->NetworkLogInFail(k_type);

    const SocialUserProfile profile = ProfileOf(Service().LocalUser());
    SetupUser(m_user, &profile);
    VorlaCore::Log("VorlaSocial[GPGS]: Local user set up " + m_user->Name);
    NewUserData(k_type);
    VorlaCore::Log("[GPGS] VorlaUser Id: " + m_user->SocialID);
    SetGPGSAuthCode(Service().ServerAuthCode());
    // Told last, so that listeners find name, id and server code in place.
    VorlaSocial::Get()->NetworkLogInSuccess(k_type);
}

void GPGSProvider::Logout() {
    VorlaCore::Log("VorlaSocial[GPGS] - Logging out...");
    // Asks nothing of the service; the log-out is an event for the game's listeners.
    VorlaSocial::Get()->NetworkLogOut(k_type);
}

void GPGSProvider::SetGPGSAuthCode(const std::string& authCode) {
    // Stored even when empty, so a code from an earlier sign-in doesn't live on. A missing code is
    // logged, but the sign-in still counts as a success.
    m_authCode = authCode;
    if (m_authCode.empty()) return VorlaCore::LogError("[GPGS] No GPGSAuthCode received!");
    VorlaCore::Log("[GPGS] GPGSAuthCode received");
}

// The server code serves as the access token. It is copied on each call, so m_authToken follows
// the latest sign-in.
std::string GPGSProvider::AccessToken() { return m_authToken = m_authCode; }

// --- Users

void GPGSProvider::Awake_Users() {
    // Needed before GetAddUser, because RequestUserPicture reads the configuration and gives up
    // without it.
    m_config = &VorlaSocial::Config();
    GetAddUser("GPGSPlayer");
}

VorlaUserRef GPGSProvider::GetAddUser(const std::string& sUserName) {
    // The player's record is made once; later calls return it and ignore the name.
    if (m_user) return m_user;
    BaseSocialProvider::GetAddUser(sUserName);
    m_user->Provider = k_type;
    RequestUserPicture(*m_user);
    return m_user;
}

bool GPGSProvider::SetupUser(const VorlaUserRef& user, const SocialUserProfile* userProfile) {
    // Without a profile nothing is changed, and the caller learns it from the false.
    if (!user || !userProfile) return false;
    user->Provider = k_type;
    user->Name = userProfile->userName;
    user->SocialID = userProfile->id;
    user->ProfilePicture = userProfile->picture;
    // Has to follow the picture's assignment, as a user who has one isn't marked as waiting.
    RequestUserPicture(*user);
    return true;
}

// Only marks the user as waiting for a picture; no loading starts here. It returns false when
// downloads are switched off, a picture is there already, or no address is known.
bool GPGSProvider::RequestUserPicture(VorlaUser& user) {
    if (!m_config || !m_config->m_bGPGSDownloadProfilePictures || user.ProfilePicture || user.ImageURL.empty())
        return false;
    if (m_config->m_bGPGSLogging)
        VorlaCore::Log("VorlaSocial[GPGS]: Requesting profile picture data for user:" + user.Name +
                       " at url:" + user.ImageURL);
    user.IsWaitingForImage = true;
    return true;
}

VorlaUserRef GPGSProvider::FindUser(const std::string& socialID) const {
    for (const VorlaUserRef& user : VorlaSocial::Users()) {
        // The provider is compared, too, since the list is shared and another network could use
        // the same id.
        if (user->Provider == k_type && user->SocialID == socialID) return user;
    }
    return nullptr;
}

// Everybody gets a record of his own, and the player keeps his.
bool GPGSProvider::RequestUserData(const std::vector<std::string>& uniqueUserIDs) {
    if (uniqueUserIDs.empty()) return false;
    // No callback is needed: LoadUsers tells the listeners itself through NewUserData.
    LoadUsers(uniqueUserIDs, [] {});
    return true;
}

void GPGSProvider::FindOrAskForUser(const std::string& socialID, std::function<void(const VorlaUserRef&)> onAnswer) {
    // A known user is answered at once, inside this call, an unknown one only after the service
    // has replied. Callers must be ready for both.
    if (const VorlaUserRef known = FindUser(socialID)) return onAnswer(known);
    // The answer is null if the service sent no profile for this id.
    LoadUsers({socialID}, [=] { onAnswer(VorlaSocial::GPGS()->FindUser(socialID)); });
}

void GPGSProvider::LoadUsers(const std::vector<std::string>& socialIDs, std::function<void()> onAnswer) {
    Service().LoadUsers(socialIDs, [onAnswer = std::move(onAnswer)](const std::vector<PlayGames::Profile>& profiles) {
        // If VorlaSocial is gone, onAnswer isn't called at all.
        if (!VorlaSocial::Exists()) return;
        GPGSProvider& self = *VorlaSocial::GPGS();
        VorlaCore::Log("VorlaSocial[GPGS]: VorlaUser data received for " + std::to_string(profiles.size()) + " users.");
        for (const PlayGames::Profile& one : profiles) {
            VorlaUserRef user = self.FindUser(one.id);
            // A user who is known already keeps his record, and SetupUser refreshes it in place,
            // so references held elsewhere stay good.
            if (!user) self.AddUser(user = std::make_shared<VorlaUser>());
            const SocialUserProfile profile = ProfileOf(one);
            self.SetupUser(user, &profile);
        }
        self.NewUserData(k_type);
        onAnswer();
    });
}

// --- Leaderboards

void GPGSProvider::Awake_Leaderboards() {
    if (!m_config) return;  // switched off
    BaseSocialProvider::Awake_Leaderboards();
    // Filled before the loop, because AddLeaderboard looks here to decide whether a board is on
    // the service.
    m_leaderboardIds = MapOf(m_config->m_GPGLeaderboardIds, "leaderboard");
    for (const GooglePlayGamesLeaderboard& entry : m_config->m_GPGLeaderboardIds) {
        const auto known = m_leaderboardIds.find(entry.m_sTitle);
        // Leaves out what MapOf didn't take. If "Sprint" is listed with id "a" and again with id
        // "b", the second is skipped and its format can't reach the board.
        if (known == m_leaderboardIds.end() || known->second != entry.m_nUniqueId) continue;
        // The fastest lead; whoever declares the same again doesn't change that.
        const auto order =
            IsTime(entry.m_scoreFormatType) ? EScoreSortOrder::k_eLowToHigh : EScoreSortOrder::k_eHighToLow;
        AddLeaderboard(entry.m_sTitle, UserScope::FriendsOnly, TimeScope::AllTime, 1, 1, entry.m_scoreFormatType,
                       order);
        VorlaCore::Log(FormatText("VorlaSocial[GPGS] - Add [{0}, {1}, {2}] into m_GPGLeaderboardMap.",
                                  {entry.m_sTitle, entry.m_nUniqueId, EnumName(entry.m_scoreFormatType)}));
    }
}

void GPGSProvider::AddLeaderboard(const std::string& sLeaderboardName, UserScope userScope, TimeScope timeScope,
                                  int nFrom, int nTo, EScoreFormatType eScoreFormat, EScoreSortOrder eScoreOrder) {
    if (!m_config) return;  // switched off
    BaseSocialProvider::AddLeaderboard(sLeaderboardName, userScope, timeScope, nFrom, nTo, eScoreFormat, eScoreOrder);
    const auto [entry, isNew] = m_leaderboards.try_emplace(sLeaderboardName);
    // The first declaration fixes format, order and range; a repeated one leaves them and doesn't
    // sync the score again.
    if (!isNew) return;
    VorlaLeaderboard& board = entry->second;
    board.m_eScoreFormat = eScoreFormat;
    board.m_eScoreOrder = eScoreOrder;
    board.m_userScope = userScope;
    board.m_timeScope = timeScope;
    board.m_nFrom = nFrom;
    board.m_nTo = nTo;
    // Takes both a configured id for this name and a services id for the game.
    board.m_isOnService = m_leaderboardIds.contains(sLeaderboardName) && !m_config->m_sGPGServicesID.empty();
    if (!m_leaderboardIds.contains(sLeaderboardName)) {
        VorlaCore::Log("VorlaSocial[GPGS]: Leaderboard name to add: " + sLeaderboardName + "]");
        for (const auto& [title, id] : m_leaderboardIds)
            VorlaCore::Log("VorlaSocial[GPGS]: GPGLeaderboard [" + title + ", " + id + "]");
        VorlaCore::LogWarning("VorlaSocial[GPGS]: '" + sLeaderboardName +
                              "' is not in the configured list of leaderboards, so its scores stay here");
    }
    // Done last, when the board has its format and order.
    SyncScore(sLeaderboardName);
}

void GPGSProvider::ReportScore(const std::string& sLeaderboardName, int64_t nScore) {
    const VorlaLeaderboard* board = FindLeaderboard(sLeaderboardName);
    // A score reported while signed out isn't sent, and this method doesn't keep it for later.
    if (!IsLoggedIn()) return;
    const auto id = m_leaderboardIds.find(sLeaderboardName);
    if (id == m_leaderboardIds.end() || !board)
        return VorlaCore::Log("VorlaSocial[GPGS] -  Unable to find leaderboard " + sLeaderboardName);
    // The format comes from the board as it was first declared, so the caller passes the score in
    // the game's own units.
    const int64_t converted = Convert(nScore, board->m_eScoreFormat);
    if (m_config->m_bLeaderboardLogging)
        VorlaCore::Log("VorlaSocial[GPGS] - posting converted score " + std::to_string(converted) + " to " +
                       id->second);
    // Number and id are copied into the callback, which may run long after this call and its
    // iterator have ended.
    Service().ReportScore(converted, id->second, [converted, id = id->second](bool isTaken) {
        if (isTaken)
            VorlaCore::Log(FormatText("VorlaSocial[GPGS] - Report Score {0} to {1}", {converted, id}));
        else
            VorlaCore::LogError("VorlaSocial[GPGS] - Report Score Failed");
    });
}

void GPGSProvider::ShowNativeLeaderboardUI(const std::string& sLeaderboardName) {
    Service().ShowLeaderboards(sLeaderboardName);
}

// --- Achievements

void GPGSProvider::Awake_Achievements() {
    // Without a configuration the map is left as it is.
    if (m_config) m_achievementIds = MapOf(m_config->m_GPGAchievementIds, "achievement");
}

bool GPGSProvider::ShowNativeAchievementsUI() {
    Service().ShowAchievements();
    // Says that the display was asked for, not that the player saw it.
    return true;
}

void GPGSProvider::ReportAchievement(const std::string& sAchievementName, float fPercentComplete) {
    // As with scores, progress made while signed out is dropped here, so a caller who needs it
    // must report again after signing in.
    if (!IsLoggedIn()) return;
    const auto id = m_achievementIds.find(sAchievementName);
    Service().ReportProgress(id == m_achievementIds.end() ? "" : id->second, fPercentComplete);
}
