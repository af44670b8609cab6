/*
 * Logs the player into the backend by the method kept in the preferences, falling back step by
 * step to the device ID. Platform start-up ties backend and social events to the handlers here and
 * may begin a Play Games sign-in. DoLogin waits for that, fetches a token if the method needs one
 * and hands over to the backend, whose answer arrives as an event. A failure lowers the stored
 * method and starts again; a success links accounts that are signed in but not yet linked, which
 * can raise the method again. The game's own manager then syncs the cloud profile.
 */
#include "platform/backend/LoginManager.h"

#include "engine/base/Clock.h"
#include "engine/base/TextForms.h"
#include "engine/device/HostInfo.h"
#include "engine/render/Texture.h"
#include "foundation/EventCodes.h"
#include "foundation/EventSubscriptions.h"
#include "platform/backend/ICloudProfileManager.h"
#include "platform/backend/VorlaBackend_RESTAPI.h"
#include "platform/backend/VorlaBackend_SERVERLESS.h"
#include "platform/core/AppSettings.h"
#include "platform/core/VorlaCore.h"
#include "platform/prefs/VorlaPlayerPrefs.h"
#include "platform/save/VorlaSaveManager.h"
#include "platform/social/GPGSProvider.h"
#include "platform/social/VorlaSocial.h"
#include "ui/framework/PopupData.h"
#include "ui/framework/VorlaScreenManager.h"

COMPONENT(Brakkon2LoginManager)

namespace {

using Provider = ESocialProvider;
constexpr auto k_playGames = Provider::k_eGooglePlayGameServices;

// A service that never answers must not keep the player from the next way to log in.
constexpr double k_longestSignIn = 60;  // s
constexpr double k_daysBeforeSunset = 14;

void LogLogin(const std::string& message) { VorlaCore::Log("LoginManager: " + message); }

std::string IdKey(Provider provider) { return EnumName(provider) + "Id"; }

// This server takes and gives whole saves.
void ConnectSave() {
    constexpr const char* k_saveName = "save";
    // The update function ignores its arguments: what goes out is the save manager's whole local
    // copy, and the result goes to that manager's own two handlers, not to callbacks handed in by
    // the caller.
    VorlaSaveManager::SetServer(
        {.load = [](const auto& onSuccess,
                    const auto& onFailure) { VorlaBackend::GetPlayerDataAsText(onSuccess, onFailure); },
         .update =
             [](const Value&, const auto&, const auto&) {
                 VorlaBackend::SetPlayerData(VorlaSaveManager::LocalCopy(k_saveName),
                                             &VorlaSaveManager::OnServerUpdateSuccess,
                                             &VorlaSaveManager::OnServerUpdateFailed);
             }});
}

void ShowDialog(const char* title, const std::string& message, const char* yes, const char* no,
                const std::function<void(bool)>& onClose) {
    // The lambda may outlive this call. It copies the message and the callback, but of title, yes
    // and no only the pointers, so callers must pass literals or text that lives until the dialog
    // is shown.
    VorlaScreenManager::WhenInMenu([=] {
        VorlaCore::ShowSystemDialog(VorlaCore::Localise(title), message, VorlaCore::Localise(yes),
                                    no ? VorlaCore::Localise(no) : "", onClose);
    });
}

}  // namespace

void LoginManager::OnWake() {
    SubscribeTo(*this, BootCodes::BOOT_PlatformInitialized, [this] { OnPlatformInitialized(); });
}

void LoginManager::OnDestroy() { ClearFacebookProfilePicCache(); }

void LoginManager::OnPlatformInitialized() {
    // All listeners are added before Init and before the first sign-in starts, so that even an
    // answer that comes at once finds its handler.
    VorlaBackend& backend = *VorlaBackend::Create();
    backend.ServerLogInSuccess.Add(this,
                                   [this](bool isNew, const Value& answer) { OnServerLoginSuccess(isNew, answer); });
    backend.ServerLogInFail.Add(this, [this](auto error, const auto*, const Value&) { OnServerLoginFail(error); });
    backend.UpgradeRequired.Add(this, [this] { OnUpgradeRequired(); });
    backend.RegionUnsupported.Add(this, [this] { OnRegionUnsupported(); });
    backend.RegionSunsetDateReceived.Add(this, [this] { OnRegionSunsetDateReceived(); });
    backend.AssociateSuccess.Add(
        this, [this](Provider provider, const Value& answer) { OnAssociateSuccess(provider, answer); });
    backend.AssociateFail.Add(this, [this](Provider provider, AssociationError error) {
        LogLogin("Associate failed: " + EnumName(error));
        AssociateFail(provider, error);
    });
    VorlaSocial& social = *VorlaSocial::Create();
    social.NetworkLogInSuccess.Add(this, [this](Provider provider) { OnSocialLoginSuccess(provider); });
    social.NetworkLogInFail.Add(this, [this](Provider provider) { OnSocialLoginFail(provider); });
    // Logging out of any service but Facebook is stored as a refusal, so the next start doesn't
    // sign the player in again by itself. Facebook has no part in this preference.
    social.NetworkLogOut.Add(this, [](Provider provider) {
        if (provider != Provider::k_eFacebook) SetIsSocialEnabled(false);
    });

    // The configured address decides the kind of backend: without one the serverless backend is
    // made, with one the REST backend, and only then is the save manager connected to a server.
    const std::string& server = AppSettings::Get().m_gameServer;
    backend.Init(server.empty() ? CreateVorlaBackend() : CreateVorlaBackend(server));
    if (!server.empty()) ConnectSave();
    // A player who hasn't decided yet counts as willing here; only a stored refusal prevents the
    // attempt.
    if (IsSocialEnabled().value_or(true)) StartRoutine(SocialLogin(k_playGames));
    VorlaBackend::SetDefaultHeader("Vorla-App-Version", VorlaBackend_RESTAPI_Helpers::GetSafeAppVersion());
    VorlaBackend::SetDefaultHeader("Vorla-Data-Version", std::to_string(m_dataVersion));
}

std::unique_ptr<VorlaBackend::IBackend> LoginManager::CreateVorlaBackend() {
    return std::make_unique<VorlaBackend_SERVERLESS>(HostType::Prod);
}
std::unique_ptr<VorlaBackend::IBackend> LoginManager::CreateVorlaBackend(const std::string& hostUrl) {
    return std::make_unique<VorlaBackend_RESTAPI>(HostType::Prod, hostUrl);
}

// --- What the player has chosen

LoginManager::LoginMethod LoginManager::ServerLoginMethod() {
    return static_cast<LoginMethod>(VorlaPlayerPrefs::GetInt("LoginMethod"));
}
void LoginManager::SetServerLoginMethod(LoginMethod method) {
    LogLogin("Setting login method to " + EnumName(method));
    VorlaPlayerPrefs::SetInt("LoginMethod", static_cast<int>(method));
}

// The preference holds three states in one number: 0 is undecided, 1 is yes and everything else is
// no. SetIsSocialEnabled writes -1 for no, so a stored -1 comes back as an optional that has a
// value, and that value is false.
std::optional<bool> LoginManager::IsSocialEnabled() {
    const int stored = VorlaPlayerPrefs::GetInt("SocialEnabled");
    return stored == 0 ? std::nullopt : std::optional(stored == 1);
}
void LoginManager::SetIsSocialEnabled(std::optional<bool> isEnabled) {
    VorlaPlayerPrefs::SetInt("SocialEnabled", !isEnabled ? 0 : *isEnabled ? 1 : -1);
}

// --- Signing in to a social service

Routine LoginManager::SocialLogin(ESocialProvider provider) {
    // No event is raised for a provider that is already signed in. The end of this routine doesn't
    // mean success either, as it also ends on failure and timeout, so callers must ask IsLoggedIn
    // afterwards.
    if (VorlaSocial::IsLoggedIn(provider)) co_return;
    const ISocialProvider* service = VorlaSocial::GetProvider(provider);
    if (!service || !service->CanLogIn()) {
        LogLogin("Nobody can log into " + EnumName(provider) + " here");
        OnSocialLoginFail(provider);
        co_return;
    }
    // Must be set before the service is called: an answer given within the call clears the flag,
    // and setting it afterwards would leave the routine waiting for the whole time limit.
    m_waitingForSocialLogin = true;
    LogLogin("Logging into social provider " + EnumName(provider));
    if (provider == k_playGames)
        VorlaSocial::GPGS()->Login(true);  // the player hasn't asked for it, so nobody asks who he is
    else
        VorlaSocial::LogIn(provider);
    // Counted from now in real time: a sign-in begun at second 100 is given up once the clock has
    // passed 160.
    const double deadline = GetWorld().Time().real + k_longestSignIn;
    co_await Until([&] { return !m_waitingForSocialLogin || GetWorld().Time().real > deadline; });
    // After a timeout no handler has cleared the flag. DoLogin waits for it too, and would hang if
    // it stayed set.
    m_waitingForSocialLogin = false;
}

void LoginManager::OnSocialLoginSuccess(ESocialProvider provider) {
    m_waitingForSocialLogin = false;
    if (provider != Provider::k_eFacebook) SetIsSocialEnabled(true);
}

void LoginManager::OnSocialLoginFail(ESocialProvider provider) {
    m_waitingForSocialLogin = false;
    const ISocialProvider* service = VorlaSocial::GetProvider(provider);
    const bool isRefusal = service && service->WasLogInRefused();  // else it may go well the next time
    // The negation asks whether a choice is stored at all, not whether it is yes. So a refusal
    // turns 0 into -1, but an earlier 1 stays, and a failure that isn't a refusal changes nothing.
    if (provider != Provider::k_eFacebook && isRefusal && !IsSocialEnabled()) SetIsSocialEnabled(false);
}

// --- Logging in

void LoginManager::StartLogin() { StartRoutine(DoLogin()); }

Routine LoginManager::DoLogin() {
    LogLogin("DoLogin...");
    // A sign-in begun at start-up is allowed to finish first, so that its result can be used below
    // instead of starting a second one.
    co_await Until([this] { return VorlaBackend::IsConnected() && !m_waitingForSocialLogin; });
    m_loginFailed = m_loginSucceeded = m_upgradeRequired = m_regionUnsupported = false;
    LogLogin("Starting login...");

    // Each pass reads the stored method anew, and each failed pass lowers it, so the loop ends
    // with the device ID at the latest. On Android a stored Facebook login can take three passes:
    // Facebook, Google Play, device ID. Elsewhere it takes two.
    while (true) {
        const LoginMethod method = ServerLoginMethod();
        LogLogin("Attempting login via " + EnumName(method));
        const Provider provider = method == LoginMethod::GooglePlay ? k_playGames
                                  : method == LoginMethod::Facebook ? Provider::k_eFacebook
                                  : method == LoginMethod::Apple    ? Provider::k_eApple
                                                                    : Provider::k_eNone;
        if (provider == Provider::k_eNone) {
            LogLogin("Logging in with device ID");
            VorlaBackend::LogInWithDeviceId();
            co_return;
        }
        // Only Play Games heeds the stored refusal, as the other two methods are reached only when
        // they are the stored method. Without the sign-in the check below still accepts a session
        // that is already open.
        const bool isWanted = provider != k_playGames || IsSocialEnabled().value_or(true);
        if (isWanted) co_await SocialLogin(provider);
        if (VorlaSocial::IsLoggedIn(provider)) {
            const std::string token = VorlaSocial::AccessToken(provider);
            if (method == LoginMethod::GooglePlay) {
                LogLogin("Logged into GPGS, attempting backend login");
                VorlaBackend::LogInWithPlayGameServices(token, true);
            } else if (method == LoginMethod::Facebook) {
                LogLogin("Logged into FB, attempting backend FB login");
                VorlaBackend::LogInWithFacebook(token, true);
            } else {
                LogLogin("Logged into Apple, attempting backend Apple login");
                VorlaBackend::LogInWithApple(token, true);
            }
            // The routine ends once the token is handed over. Whether the server accepts it is
            // heard in OnServerLoginSuccess or OnServerLoginFail.
            co_return;
        }
        LogLogin(method == LoginMethod::GooglePlay ? "Failed GPGS login, retrying with device ID"
                 : method == LoginMethod::Facebook ? "Failed FB login, retrying with new method"
                                                   : "Failed Apple login, retrying with new method");
        const bool hasPlayGames = method == LoginMethod::Facebook && TheHost().isAndroid;
        // This is written to the preferences, so later log-ins start from the lower method too,
        // until a successful link raises it in OnAssociateSuccess.
        SetServerLoginMethod(hasPlayGames ? LoginMethod::GooglePlay : LoginMethod::DeviceId);
    }
}

void LoginManager::OnServerLoginSuccess(bool isNewUser, const Value& response) {
    LogLogin(std::string("OnServerLoginSuccess, newUser=") + (isNewUser ? "True" : "False"));
    m_loginSucceeded = true;
    m_loginFailed = m_upgradeRequired = m_regionUnsupported = false;
    if (ServerLoginMethod() == LoginMethod::DeviceId && VorlaBackend::CheckAssociation(Provider::k_eFacebook))
        VorlaSocial::LogIn(Provider::k_eFacebook);
    for (const Provider provider : {k_playGames, Provider::k_eApple}) {
        const bool isToLink = VorlaSocial::IsLoggedIn(provider) && !IsAssociated(provider);
        // Once, for each link ends in another log-in.
        if (isToLink && m_linked.insert(provider).second) Associate(provider, "");
    }
    ServerLoginSuccess(response);
}

void LoginManager::OnServerLoginFail(VorlaBackend::AuthenticationError error) {
    LogLogin("Server login fail, error=" + EnumName(error));
    // Relies on DeviceId being the lowest real value of LoginMethod. Below it there is nothing to
    // fall back to, so the failure is final and is reported; from any higher method the log-in
    // starts over one step down.
    if (ServerLoginMethod() <= LoginMethod::DeviceId) {
        m_loginFailed = true;
        m_loginSucceeded = false;
        return ServerLoginFail();
    }
    StepDown();
    StartLogin();
}

void LoginManager::StepDown() {
    const LoginMethod method = ServerLoginMethod();
    // Without Android there is no Google Play step between Facebook and the device ID; DoLogin
    // makes the same choice.
    if (method == LoginMethod::Facebook && !TheHost().isAndroid) return SetServerLoginMethod(LoginMethod::DeviceId);
    // The fallback is the value just below in LoginMethod, so reordering that enum or inserting a
    // value changes where players land.
    SetServerLoginMethod(static_cast<LoginMethod>(static_cast<int>(method) - 1));
}

// --- Linking accounts

void LoginManager::Associate(ESocialProvider provider, const std::string& accessToken) {
    StartRoutine(DoAssociate(provider, accessToken));
}

bool LoginManager::IsAssociated(ESocialProvider provider) const {
    // Both are needed: the backend must report an association, and the provider's ID must have
    // been stored by OnAssociateSuccess.
    return VorlaBackend::IsAssociated() && !VorlaPlayerPrefs::GetString(IdKey(provider)).empty();
}

// The token is taken by value because the routine goes on after Associate has returned, when a
// reference to the caller's string could be dangling.
Routine LoginManager::DoAssociate(ESocialProvider provider, std::string accessToken) {
    if (accessToken.empty()) {
        const ISocialProvider* service = VorlaSocial::GetProvider(provider);
        const bool willHear = service && service->CanLogIn();  // then the service itself tells of a failure
        co_await SocialLogin(provider);
        if (!VorlaSocial::IsLoggedIn(provider)) {
            if (!willHear) AssociateFail(provider, AssociationError::NoResponse);
            co_return;
        }
        accessToken = VorlaSocial::AccessToken(provider);
    }
    LogLogin("Associating " + EnumName(provider));
    if (provider == Provider::k_eApple) VorlaBackend::AssociateApple(accessToken, true);
    if (provider == k_playGames) VorlaBackend::AssociatePlayGameServices(accessToken, true);
    if (provider == Provider::k_eFacebook) VorlaBackend::AssociateFacebook(accessToken, true);
}

void LoginManager::OnAssociateSuccess(ESocialProvider provider, const Value& response) {
    LogLogin("Associate succeeded");
    const VorlaUser* user = VorlaSocial::PlayerUser(provider);
    // An empty ID isn't stored, as IsAssociated reads an empty entry as not linked.
    if (user && !user->SocialID.empty()) VorlaPlayerPrefs::SetString(IdKey(provider), user->SocialID);
    if (provider == Provider::k_eApple) SetServerLoginMethod(LoginMethod::Apple);
    if (provider == Provider::k_eFacebook) SetServerLoginMethod(LoginMethod::Facebook);
    // Google Play replaces only the device ID. A player who logs in by Apple or Facebook keeps
    // that method, whereas linking either of those two takes over whatever was set.
    if (provider == k_playGames && ServerLoginMethod() == LoginMethod::DeviceId)
        SetServerLoginMethod(LoginMethod::GooglePlay);
    AssociateSuccess(provider, response);
}

// --- What the server refuses. Nobody plays past the first two: their dialogs come back.

void LoginManager::AskForUpgrade() {
    UIConfirmPopupData data(LocalisationKeys::SYSTEM_APP_UPGRADE_REQUIRED_TITLE,
                            LocalisationKeys::SYSTEM_APP_UPGRADE_REQUIRED_MESSAGE, [] {
                                VorlaCore::ShowWebPage(AppSettings::Get().m_storePage);
                                AskForUpgrade();
                            });
    data.m_confirmButtonText = LocalisationKeys::BUTTON_GO_TO_PLAY_STORE;
    ShowMessage(std::move(data));
}

void LoginManager::OnUpgradeRequired() {
    m_upgradeRequired = true;
    VorlaScreenManager::WhenInMenu(&AskForUpgrade);
}

void LoginManager::OnRegionUnsupported() {
    ShowDialog("SYSTEM_REGION_UNSUPPORTED_TITLE", VorlaCore::Localise("SYSTEM_REGION_UNSUPPORTED_MESSAGE"), "BUTTON_OK",
               nullptr, [self = Ref<LoginManager>(this)](bool) {
                   // The dialog can outlast this component, so the callback holds a checked
                   // reference and asks again only while the component exists.
                   if (self) self->OnRegionUnsupported();
               });
    m_regionUnsupported = true;
}

void LoginManager::OnRegionSunsetDateReceived() {
    m_regionUnsupported = true;
    const auto sunset = VorlaBackend::RegionWillSunsetAt();
    // The server's time is preferred where there is a source for it, since the phone's clock may
    // be set wrong.
    const DateTime now = m_serverTime ? m_serverTime() : UtcNow();
    // With 20 days left nothing is shown; with exactly 14 or fewer the warning appears, and also
    // after the date has passed, when the difference is negative.
    if (!sunset || (*sunset - now).TotalDays() > k_daysBeforeSunset) return;
    const std::string date = FormatDate(*sunset);
    ShowDialog("REGION_UNSUPPORTED_WARNING_TITLE",
               VorlaCore::LocaliseFormat("REGION_UNSUPPORTED_WARNING_MESSAGE", {date.substr(0, date.find(' '))}),
               "BUTTON_FIND_OUT_MORE", "BUTTON_OK", [](bool wantsToKnow) {
                   if (wantsToKnow) VorlaCore::ShowWebPage(AppSettings::Get().m_regionHelpPage);
               });
}

// --- Pictures and names

void LoginManager::FetchFacebookProfilePicture(const std::string& id,
                                               const std::function<void(std::shared_ptr<Texture>)>& onComplete) {
    // onComplete is called on every path here, at once for a cached picture and with null when
    // there is nobody to ask, so callers must cope with being called back before this returns.
    if (const auto* known = m_profilePicCache.TryGetValue(id)) return onComplete(*known);
    GPGSProvider* service = id.empty() ? nullptr : VorlaSocial::GPGS();
    if (!service) return onComplete(nullptr);
    service->FindOrAskForUser(id, [self = Ref<LoginManager>(this), id, onComplete](const VorlaUserRef& user) {
        const auto picture = user ? user->ProfilePicture : nullptr;
        // Only real pictures are cached, so a failed request is made again next time. The caller
        // gets his answer even when this component is gone.
        if (self && picture) self->m_profilePicCache.Add(id, picture);
        onComplete(picture);
    });
}

std::string LoginManager::GetUserIdString() const {
    const auto orNone = [](const std::string& text) { return text.empty() ? "N/A" : text; };
    std::string text = orNone(UserId()) + " (" + Host() + ")";
    // Only linked providers are added. User 42 on host srv with Google Play ID g7 gives "42 (srv)
    // (GP: g7)"; a linked provider whose user isn't known shows N/A instead.
    for (const auto& [provider, label] : {std::pair(Provider::k_eFacebook, " (FB: "), {k_playGames, " (GP: "}}) {
        const VorlaUser* user = VorlaSocial::PlayerUser(provider);
        if (IsAssociated(provider)) text += label + orNone(user ? user->SocialID : "") + ")";
    }
    return text;
}

// --- The game's own

void Brakkon2LoginManager::OnServerLoginSuccess(bool isNewUser, const Value& response) {
    // The base goes first, so the flags are set and any links are begun before the sync.
    LoginManager::OnServerLoginSuccess(isNewUser, response);
    SyncServer();
}

void Brakkon2LoginManager::SyncServer() {
    // The exchange must stay last: it sets the flag only when the other checks have passed, so a
    // call during a save conflict doesn't use up the sync. While the flag is set, further calls
    // return at once.
    if (VorlaSaveManager::IsInConflict() || !ICloudProfileManager::Exists() || std::exchange(m_isSyncing, true)) return;
    ICloudProfileManager::Get()->Sync();
}

std::unique_ptr<VorlaBackend::IBackend> Brakkon2LoginManager::CreateVorlaBackend(const std::string& hostUrl) {
    // Taken when the settings name a server. Unlike the base's version it gives the backend
    // offline caches, three of them tied to one route each, and the route for saves.
    const VorlaBackend_RESTAPI::Caches caches{
        std::make_shared<CacheLast_OfflineRequestCache>("api/user/claimofflinecurrency"),
        std::make_shared<CacheLast_OfflineRequestCache>("api/user/spendofflinecurrency"),
        std::make_shared<CacheLast_OfflineRequestCache>("api/game/save"),
        std::make_shared<FinishRace_OfflineRequestCache>()};
    return std::make_unique<VorlaBackend_RESTAPI>(HostType::Local, hostUrl, caches, "api/game/save");
}
