/*
 * Passes the game's social calls on to the providers that OnWake sets up, Play Games first and
 * Facebook second. The static methods reach them through the one instance: Each tells every
 * provider that matches, while First picks a single one to answer a question. Without an instance
 * these do nothing or answer with null, false or an empty text. Posting goes another way, by
 * flags, and its share sheet is followed by a routine that reports later.
 */
#include "platform/social/VorlaSocial.h"

#include "engine/base/Files.h"
#include "engine/base/Json.h"
#include "engine/base/Log.h"
#include "engine/scene/Resources.h"
#include "phone/Phone.h"
#include "phone/PlayGames.h"
#include "phone/ShareSheet.h"
#include "platform/consent/CCPAConsent.h"
#include "platform/core/VorlaCore.h"
#include "platform/social/GPGSProvider.h"
#include "platform/social/SocialConfig.h"

COMPONENT(VorlaSocial)

namespace {

constexpr double k_shareTimeout = 5;  // s

struct SocialSettings {
    SocialConfig m_socialConfig, m_socialConfigDebug;
    FIELDS(m_socialConfig, m_socialConfigDebug)
    explicit SocialSettings(World&) {
        Guarded("the settings of social services", nullptr, [&] {
            const std::string file = AssetFolder() + "/data/social.json";
            // A settings file that can't be read counts as an empty object, so it names no field
            // to change from the defaults.
            ReadContentJson(TypeOf<SocialSettings>(), this, ReadFile(file).value_or("{}"), file);
        });
    }
    SocialSettings() = default;
};

// Tests one flag in a set: Facebook and share together are 2 + 64 = 66, and 66 & 64 is 64, so
// share is in, while 66 & 32 is 0, so Play Games isn't. Each and GetProvider compare for equality
// instead and wouldn't find anything for 66.
bool Has(ESocialProvider providers, ESocialProvider one) {
    return (static_cast<int>(providers) & static_cast<int>(one)) != 0;
}

}  // namespace

VorlaSocial::VorlaSocial() = default;
// Defined here, where the provider types are complete, as deleting the owned providers needs their
// destructors.
VorlaSocial::~VorlaSocial() = default;

const SocialConfig& VorlaSocial::Config() {
    const auto& settings = World::Current().Service<SocialSettings>();
    // The two sections don't complete each other: a value changed in one has to be changed in the
    // other too if both kinds of build should have it.
    return VorlaCore::IsDevelopmentBuild ? settings.m_socialConfigDebug : settings.m_socialConfig;
}

void VorlaSocial::OnWake() {
    SetInstance();  // the providers ask for it already
    // Listed before StartPlayGames, which finds the provider through this list and uses it without
    // a check. It is listed even if switched off in the settings, and is then merely not started.
    m_providers.emplace_back(Provider::k_eGooglePlayGameServices, std::make_unique<GPGSProvider>());
    if (Config().m_bGooglePlayGameServicesActive) StartPlayGames();
    m_providers.emplace_back(Provider::k_eFacebook, std::make_unique<FacebookProvider>());
    Facebook()->Initialise();

    // Looks Facebook up when it is called, so it may run only after that provider is in the list.
    const auto limit = [](CCPAConsent::CCPADecision decision) {
        Facebook()->EnableLDU(decision == CCPAConsent::CCPADecision::LimitedDataUse);
    };
    m_ccpaConsent = &GetObject().Add<CCPAConsent>();
    m_ccpaConsent->CCPAConsentUpdated.Add(this, limit);
    // A decision that was made before the listener was added is applied here at once, without
    // waiting for an update.
    if (m_ccpaConsent->HasCCPADecision()) limit(m_ccpaConsent->UserCCPADecision());
}

void VorlaSocial::StartPlayGames() {
    GPGS()->Awake_Users();
    const std::vector<std::string>& scopes = Config().m_sGPGSAuthScopes;
    for (const std::string& scope : scopes) VorlaCore::Log("VorlaSocial[GPGS] - Adding auth scope: " + scope);
    // Only a warning: the empty list is still handed to the service below.
    if (scopes.empty())
        VorlaCore::LogWarning("VorlaSocial[GPGS] - No auth scopes specified. Will fallback to games_lite.");
    // The service gets its scopes and logging before the provider's own Initialise runs.
    GetWorld().Service<Phone>().Get<PlayGames>().Initialize({.scopes = scopes, .isLogging = Config().m_bGPGSLogging});
    GPGS()->Initialise();
}

void VorlaSocial::OnFrame() {
    Each(k_all, [](ISocialProvider& one) { one.Update_Users(); });
}

// --- Who is asked

ISocialProvider* VorlaSocial::GetProvider(Provider provider) {
    // Null before the instance exists, and also for k_all, for several flags at once or for a
    // service that isn't listed, such as k_eShare.
    if (!Exists()) return nullptr;
    for (const auto& [type, known] : Get()->m_providers) {
        if (type == provider) return known.get();
    }
    return nullptr;
}
GPGSProvider* VorlaSocial::GPGS() {
    // The cast holds because OnWake puts a GPGSProvider, and nothing else, under this type. Null
    // stays null.
    return static_cast<GPGSProvider*>(GetProvider(Provider::k_eGooglePlayGameServices));
}
FacebookProvider* VorlaSocial::Facebook() { return static_cast<FacebookProvider*>(GetProvider(Provider::k_eFacebook)); }

GameCenterProvider* VorlaSocial::GameCenter() {
    VorlaCore::LogError("VorlaSocial - GameCenter is not available on this platform.");
    return nullptr;
}
AppleSignInProvider* VorlaSocial::AppleSignIn() {
    VorlaCore::LogError("VorlaSocial - AppleSignIn is not available on this platform.");
    return nullptr;
}

// For k_all this is the provider added first, Play Games. IsLoggedIn and PlayerUser therefore
// speak of Play Games alone then, not of any provider that happens to be signed in.
ISocialProvider* VorlaSocial::First(Provider provider) {
    if (provider != k_all) return GetProvider(provider);
    return Exists() && !Get()->m_providers.empty() ? Get()->m_providers.front().second.get() : nullptr;
}

// An exception from one provider isn't caught here, so those after it in the list aren't told.
// That counts for calls which a provider leaves to the base, as many of those throw
// NotImplemented.
template <class F>
void VorlaSocial::Each(Provider provider, const F& tell) {
    if (!Exists()) return;
    for (const auto& [type, known] : Get()->m_providers) {
        if (provider == k_all || provider == type) tell(*known);
    }
}

// Runs the provider's Initialise and no more; the scopes are handed to Play Games in
// StartPlayGames alone.
void VorlaSocial::EnableProvider(Provider provider) {
    Each(provider, [](ISocialProvider& one) { one.Initialise(); });
}

// --- The player

bool VorlaSocial::IsLoggedIn(Provider provider) {
    const ISocialProvider* first = First(provider);
    return first && first->IsLoggedIn();
}
std::string VorlaSocial::AccessToken(Provider provider) {
    // A token belongs to one service, so k_all gets none, though IsLoggedIn would ask the first
    // provider.
    ISocialProvider* known = provider == k_all ? nullptr : GetProvider(provider);
    return known ? known->AccessToken() : "";
}
const VorlaUser* VorlaSocial::PlayerUser(Provider provider) {
    const ISocialProvider* first = First(provider);
    // The pointer is only lent. It lives as long as somebody holds a VorlaUserRef to the user, so
    // read it at once and don't store it.
    return first ? first->GetUser().get() : nullptr;
}
void VorlaSocial::LogIn(Provider provider) {
    Each(provider, [](ISocialProvider& one) { one.LogIn(); });
}
void VorlaSocial::LogOut(Provider provider) {
    Each(provider, [](ISocialProvider& one) { one.Logout(); });
}

// --- Leaderboards

void VorlaSocial::Awake_Leaderboards(Provider provider) {
    Each(provider, [](ISocialProvider& one) { one.Awake_Leaderboards(); });
}
void VorlaSocial::AddLeaderboard(std::string_view name, UserScope userScope, TimeScope timeScope, int from, int to,
                                 EScoreFormatType format, EScoreSortOrder order, Provider provider) {
    Each(provider, [&](ISocialProvider& one) {
        one.AddLeaderboard(std::string(name), userScope, timeScope, from, to, format, order);
    });
}
VorlaLeaderboard* VorlaSocial::GetLeaderboard(Provider provider, const std::string& name) {
    // Null tells that no provider was found. What happens with an unknown name is up to the
    // provider's own method.
    if (ISocialProvider* first = First(provider)) return first->GetLeaderboard(name);
    LogInfo("Leaderboard [" + name + "] does not exist, please add the leaderboard first.");
    return nullptr;
}
void VorlaSocial::ShowNativeLeaderboardUI(Provider provider) {
    Each(provider, [](ISocialProvider& one) { one.ShowNativeLeaderboardUI(); });
}
void VorlaSocial::ReportScore(const std::string& leaderboard, int64_t score, Provider provider) {
    Each(provider, [&](ISocialProvider& one) { one.ReportScore(leaderboard, score); });
}
void VorlaSocial::RequestScores(Provider provider) {
    Each(provider, [](ISocialProvider& one) { one.RequestScores(); });
}
void VorlaSocial::RequestScores(const std::string& leaderboard, Provider provider) {
    Each(provider, [&](ISocialProvider& one) { one.RequestScores(leaderboard); });
}
void VorlaSocial::SyncScore(const std::string& leaderboard, Provider provider) {
    // Ends at once for Facebook, whose AddLeaderboard keeps no table. A provider goes on only with
    // a leaderboard that it knows and that hasn't expired.
    Each(provider, [&](ISocialProvider& one) { one.SyncScore(leaderboard); });
}

// --- Achievements

void VorlaSocial::Awake_Achievements(Provider provider) {
    Each(provider, [](ISocialProvider& one) { one.Awake_Achievements(); });
}
void VorlaSocial::ShowNativeAchievementUI(Provider provider) {
    Each(provider, [](ISocialProvider& one) { one.ShowNativeAchievementsUI(); });
}
void VorlaSocial::ReportAchievement(std::string_view achievement, float percent, Provider provider) {
    Each(provider, [&](ISocialProvider& one) { one.ReportAchievement(std::string(achievement), percent); });
}
void VorlaSocial::ResetAllAchievements(Provider provider) {
    Each(provider, [](ISocialProvider& one) { one.ResetAllAchievements(); });
}
void VorlaSocial::SyncAchievement(Provider provider, const std::string& achievement) {
    Each(provider, [&](ISocialProvider& one) { one.SyncAchievement(achievement); });
}

// --- Telling others

bool VorlaSocial::Post(std::string_view status, std::string_view pathToImage, Provider providers) {
    VorlaCore::Log("VorlaSocial.Post...");
    const std::string text(status), image(pathToImage);
    // The result speaks of Facebook alone. A post that only opens the share sheet returns false,
    // and its outcome comes later through PostSuccess or PostFail.
    const bool isPosted = Has(providers, Provider::k_eFacebook) && Facebook() && Facebook()->FBPost(text, image);
    if (Has(providers, Provider::k_eShare) && Get()) {
        Get()->GetWorld().Service<Phone>().Get<ShareSheet>().Share(text, image);
        // Started after Share, as the routine only watches for the sheet and doesn't open it.
        Get()->StartRoutine(Get()->WaitForShareDialog());
    }
    VorlaCore::Log(std::string("VorlaSocial.Post bDialog = ") + (isPosted ? "True" : "False"));
    return isPosted;
}

Routine VorlaSocial::WaitForShareDialog() {
    const ShareSheet& sheet = GetWorld().Service<Phone>().Get<ShareSheet>();
    // Begun at 100 s, the wait goes on up to and including 105 s and fails in the first frame
    // after that. Visibility is checked first, so a sheet that shows in that very frame still
    // counts.
    const double deadline = GetWorld().Time().real + k_shareTimeout;
    while (!sheet.IsVisible()) {
        if (GetWorld().Time().real > deadline) {
            VorlaCore::Log("VorlaSocial_Posting.WaitForShareDialog: Timed out waiting for share dialog to appear.");
            PostFail(Provider::k_eShare);
            // Leaves here so that a failure is told once and no success follows it.
            co_return;
        }
        // Lets a frame pass between two looks. Without it the loop would hold up the game, and the
        // sheet might never get to show.
        co_await NextFrame();
    }
    // Success means that the sheet appeared, not that the player sent anything with it.
    PostSuccess(Provider::k_eShare);
}
