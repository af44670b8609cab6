/*
 * Holds what the social providers have in common: the player's own user, the tables of scores, and
 * the asking of Play Games whether somebody is signed in. Users stand in one list that VorlaSocial
 * keeps for all providers, while each provider has its own m_user and m_leaderboards. A score row
 * carries only a user's number, which is looked up in that shared list when the user is wanted.
 * InsertScore keeps the rows sorted, and the reading methods rely on that order. Tables must exist
 * before scores are put in, since an unknown name is turned away and not added.
 */
#include "platform/social/SocialProvider.h"

#include <algorithm>

#include "engine/base/Clock.h"
#include "engine/base/Guard.h"
#include "engine/base/TextForms.h"
#include "engine/net/Http.h"
#include "engine/render/Texture.h"
#include "foundation/NotImplemented.h"
#include "phone/Phone.h"
#include "phone/PlayGames.h"
#include "platform/core/VorlaCore.h"
#include "platform/prefs/VorlaPlayerPrefs.h"
#include "platform/social/SocialConfig.h"
#include "platform/social/VorlaSocial.h"

namespace {
PlayGames& PlayService() { return World::Current().Service<Phone>().Get<PlayGames>(); }
}  // namespace

void BaseSocialProvider::Initialise() {
    m_config = &VorlaSocial::Config();
    Awake_Users();
}

// Asks Play Games whatever the provider is, so one for another service must override this, as
// FacebookProvider does.
bool BaseSocialProvider::IsLoggedIn() const { return PlayService().IsAuthenticated(); }

// --- Users

void BaseSocialProvider::Update_Users() {
    if (!m_user || !m_user->WWWProfilePicture || !m_user->WWWProfilePicture->IsDone()) return;
    // Taken out before the result is looked at, so that a finished download is handled once, even
    // if it failed or its bytes make no picture.
    const auto download = std::exchange(m_user->WWWProfilePicture, nullptr);
    m_user->IsWaitingForImage = false;
    // A failed download leaves the earlier picture in place and tells nobody.
    if (!download->Error().empty()) return;
    Guarded("a user's picture", nullptr, [&] {
        m_user->ProfilePicture = Texture::FromBytes(m_user->Name, download->Body());
        if (m_config && m_config->m_logging)
            VorlaCore::Log(FormatText("VorlaSocial[{0}]: Profile picture received for user: {1}",
                                      {EnumName(GetProviderType()), m_user->Name}));
        // Comes after the picture is set, so listeners can already read it from the user.
        ProfilePictureLoaded(*m_user);
    });
}

VorlaUserRef BaseSocialProvider::GetUser(int vorlaID) {
    for (const VorlaUserRef& user : VorlaSocial::Users()) {
        if (user->m_nVorlaUserID == vorlaID) return user;
    }
    return nullptr;
}

// Only the first call uses the name. Later ones give the same user back, whatever name they pass.
VorlaUserRef BaseSocialProvider::GetAddUser(const std::string& sUserName) {
    if (m_user) return m_user;
    m_user = std::make_shared<VorlaUser>();
    m_user->Name = sUserName;
    AddUser(m_user);
    return m_user;
}

// The number comes from the counter that all providers share, so it is unique across them and
// GetUser can search by it alone.
int BaseSocialProvider::AddUser(const VorlaUserRef& user) {
    user->m_nVorlaUserID = VorlaSocial::NextVorlaUserID();
    VorlaSocial::Users().push_back(user);
    return user->m_nVorlaUserID;
}

bool BaseSocialProvider::SetupUser(const VorlaUserRef& user, const SocialUserProfile* userProfile) {
    if (!user || !m_user) return false;
    if (userProfile) {
        m_user->SocialID = userProfile->id;
        m_user->Name = userProfile->userName;
    }
    m_user->Provider = GetProviderType();
    ProfilePictureLoaded(*user);
    return true;
}

// --- Leaderboards

void BaseSocialProvider::Awake_Leaderboards() {
    // Drops all tables with their scores, so leaderboards have to be added after this, not before.
    m_leaderboards.clear();
    // Cleared first, or a second call would merge twice for each event. This also removes
    // listeners that others have added.
    NewUserData.Clear();
    NewUserData.Add([this](ESocialProvider providers) { MergeUserScores(providers); });
}

// Checks the name and makes no table. A provider that keeps scores has to override this and fill
// m_leaderboards itself.
void BaseSocialProvider::AddLeaderboard(const std::string& sLeaderboardName, UserScope, TimeScope, int, int,
                                        EScoreFormatType, EScoreSortOrder) {
    if (sLeaderboardName.empty())
        VorlaCore::LogWarning("VorlaSocial.AddLeaderboard: leaderboard has a null or empty name!");
}

const VorlaLeaderboard* BaseSocialProvider::FindLeaderboard(const std::string& name) const {
    const auto found = m_leaderboards.find(name);
    return found == m_leaderboards.end() ? nullptr : &found->second;
}

// An unknown leaderboard or one without a date never counts as expired, and at the very moment of
// the date it is still open.
bool BaseSocialProvider::HasLeaderboardExpired(const std::string& sLeaderboardName) const {
    const VorlaLeaderboard* board = FindLeaderboard(sLeaderboardName);
    return board && board->m_expiryDate && LocalNow() > *board->m_expiryDate;
}

void BaseSocialProvider::SyncScore(const std::string& sLeaderboardName) {
    if (!FindLeaderboard(sLeaderboardName) || HasLeaderboardExpired(sLeaderboardName)) return;
    // The best score is stored as text under the leaderboard's own name; -1 there means that none
    // has been made yet.
    const auto best = ParseInt64(VorlaPlayerPrefs::GetString(sLeaderboardName));
    if (!best || *best == -1) return;
    // Without a known player the local table is left alone, but the score is still reported.
    if (m_user) InsertScore(sLeaderboardName, *best, m_user->m_nVorlaUserID);
    ReportScore(sLeaderboardName, *best);
}

int64_t BaseSocialProvider::GetScore(const std::string& sLeaderboardName, int nIndex) const {
    const VorlaLeaderboard* board = FindLeaderboard(sLeaderboardName);
    if (!board || nIndex < 0 || nIndex >= static_cast<int>(board->m_scores.size())) return -1;
    return board->m_scores[static_cast<size_t>(nIndex)].m_nValue;
}

// None also when the row exists but its user's number isn't in the shared list.
VorlaUserRef BaseSocialProvider::GetScoreUser(const std::string& sLeaderboardName, int nIndex) const {
    const VorlaLeaderboard* board = FindLeaderboard(sLeaderboardName);
    if (!board || nIndex < 0 || nIndex >= static_cast<int>(board->m_scores.size())) return nullptr;
    return GetUser(board->m_scores[static_cast<size_t>(nIndex)].m_nVorlaUserID);
}

int BaseSocialProvider::GetUserScoreIndex(const std::string& sLeaderboardName, int nVorlaUserID) const {
    const VorlaLeaderboard* board = FindLeaderboard(sLeaderboardName);
    if (!board) return -1;
    // Finds the user's first row. As the best stand first, that is the best one even if several
    // were kept.
    const auto row = std::ranges::find(board->m_scores, nVorlaUserID, &VorlaScore::m_nVorlaUserID);
    return row == board->m_scores.end() ? -1 : static_cast<int>(row - board->m_scores.begin());
}

// With rows 900, 700, 700, best high, a new user's 700 passes all three and gets rank 3. If the
// owner of the last row then makes 800 instead, that row goes, 800 stops before the remaining 700,
// and the rank is 1.
int BaseSocialProvider::InsertScore(const std::string& sLeaderboardName, int64_t nValue, int nVorlaUserID,
                                    bool bKeepOnlyUsersBestScore) {
    const auto found = m_leaderboards.find(sLeaderboardName);
    if (found == m_leaderboards.end()) return -1;
    const bool isLowBetter = found->second.m_eScoreOrder == EScoreSortOrder::k_eLowToHigh;
    const auto isBetter = [&](int64_t a, int64_t b) { return isLowBetter ? a < b : a > b; };

    auto& rows = found->second.m_scores;
    if (const int own = bKeepOnlyUsersBestScore ? GetUserScoreIndex(sLeaderboardName, nVorlaUserID) : -1; own >= 0) {
        // An equal score doesn't replace the old row, so the user keeps the place ahead of those
        // who reached it later.
        if (!isBetter(nValue, rows[static_cast<size_t>(own)].m_nValue)) return own;
        rows.erase(rows.begin() + own);
    }
    // Taken only after the erase, which would have made an earlier iterator invalid.
    auto place = rows.begin();
    for (; place != rows.end() && !isBetter(nValue, place->m_nValue); ++place) {
        // Matters when all of a user's scores are kept: the same value by the same user isn't
        // entered twice.
        if (place->m_nValue == nValue && place->m_nVorlaUserID == nVorlaUserID)
            return static_cast<int>(place - rows.begin());
    }
    if (m_config && m_config->m_bLeaderboardLogging) {
        const VorlaUserRef user = GetUser(nVorlaUserID);
        VorlaCore::Log("VorlaSocial[Leaderboards]: Inserting score " + std::to_string(nValue) + " by user " +
                       (user ? user->Name : ""));
    }
    return static_cast<int>(rows.insert(place, {nValue, nVorlaUserID}) - rows.begin());
}

// --- Achievements

bool BaseSocialProvider::ShowNativeAchievementsUI() {
    const bool isAuthenticated = PlayService().IsAuthenticated();
    if (isAuthenticated) PlayService().ShowAchievements();
    return isAuthenticated;
}

// --- What needs a service

bool BaseSocialProvider::RequestUserData(const std::vector<std::string>&) { throw NotImplemented("RequestUserData"); }
void BaseSocialProvider::ShowNativeLeaderboardUI(const std::string&) {
    throw NotImplemented("ShowNativeLeaderboardUI");
}
VorlaLeaderboard* BaseSocialProvider::GetLeaderboard(const std::string&) { throw NotImplemented("GetLeaderboard"); }
// SyncScore ends here for a provider without its own version, after the local table has been
// changed.
void BaseSocialProvider::ReportScore(const std::string&, int64_t) { throw NotImplemented("ReportScore"); }
void BaseSocialProvider::RequestScores() { throw NotImplemented("RequestScores"); }
void BaseSocialProvider::RequestScores(const std::string&) { throw NotImplemented("RequestScores"); }
void BaseSocialProvider::RetrieveScoresDidLoad(const std::string&) { throw NotImplemented("RetrieveScoresDidLoad"); }
void BaseSocialProvider::RequestLeaderboardUserData() { throw NotImplemented("RequestLeaderboardUserData"); }
void BaseSocialProvider::EnableAchievementBanners(bool) { throw NotImplemented("EnableAchievementBanners"); }
void BaseSocialProvider::ReportAchievement(const std::string&, float) { throw NotImplemented("ReportAchievement"); }
void BaseSocialProvider::ResetAllAchievements() { throw NotImplemented("ResetAllAchievements"); }
void BaseSocialProvider::SyncAchievement(const std::string&) { throw NotImplemented("SyncAchievement"); }
