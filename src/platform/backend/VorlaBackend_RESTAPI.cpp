// Tokens and the way to them. The queue that carries it all is in VorlaBackend_RESTAPIQueue.cpp.

#include "platform/backend/VorlaBackend_RESTAPI.h"

#include <algorithm>

#include "engine/base/Files.h"
#include "engine/base/Json.h"
#include "engine/base/Log.h"
#include "engine/base/TextForms.h"
#include "platform/backend/BackendTokens.h"
#include "platform/core/VorlaCore.h"
#include "platform/logging/VorlaLoggingController.h"
#include "platform/prefs/VorlaPlayerPrefs.h"
#include "platform/social/VorlaSocial.h"

using HostType = VorlaBackend::HostType;

namespace {

// These paths have no leading slash because QueueLogInRequest and Associate append such paths
// directly to m_host. The log-in path must go on containing "api/game/login", since OnLogInAnswer
// recognises the last step of the log-in by that text.
constexpr const char* k_logInEndpoint = "api/game/login_v2";
constexpr const char* k_loadEndpoint = "api/cloudsave/load/savegame/mainsave";
constexpr const char* k_saveEndpoint = "api/cloudsave/save/savegame/mainsave";
constexpr int k_logInRetries = 10, k_saveRetries = 10;

// Log-ins and associations send the same map, which lets Associate reuse its payload when it logs
// in again afterwards.
Value SocialPayload(const char* socialType, const std::string& accessToken) {
    return ValueMap{{"socialType", socialType}, {"socialAccessToken", accessToken}};
}

}  // namespace

// A stored token puts the client straight into Access without a request. The host type must be set
// before ReadToken, which builds its keys from it.
VorlaBackend_RESTAPI::VorlaBackend_RESTAPI(HostType type, std::string host, Caches offlineRequestCaches,
                                           std::string saveGameEndpoint)
    : m_saveGameEndpoint(saveGameEndpoint.empty() ? k_saveEndpoint : std::move(saveGameEndpoint)),
      m_offlineRequestCaches(std::move(offlineRequestCaches)) {
    m_hostType = type;
    m_host = std::move(host);
    m_allowRequestRequeue = true;
    if (ReadToken()) {
        m_isNewPlayer = false;
        // Works only after ReadToken, because UserId depends on the token type that is read there.
        // Remembering the id keeps TellOfUser silent when a later log-in yields the same user.
        m_previousUserId = UserId();
        m_state = State::Access;
    }
    SessionStarted();
}

// --- Tokens

bool VorlaBackend_RESTAPI::ReadToken() {
    Prefs store(BackendTokens::k_store);
    // Migration is tried only while the token store is empty, so a token written since then is
    // never replaced by an old one.
    if (store.Count() == 0) MigrateTokens(store);
    const std::string token = store.GetString(BackendTokens::Key(m_hostType));
    // SetToken changes the client as well as testing the text. If it refuses, the token, the
    // claims and the type below all stay as they were.
    if (!BackendTokens::IsToken(token) || !SetToken(token)) {
        BackendDebugLog(BackendTokens::IsToken(token) ? "parsetoken FALSE" : "No token read.");
        return false;
    }
    m_tokenType = static_cast<State>(store.GetInt(BackendTokens::TypeKey(m_hostType)));
    BackendDebugLog("The token of an earlier log-in was read.");
    return true;
}

// Older versions kept them among the player's preferences, from where they went
// to the cloud as well. There they are deleted.
void VorlaBackend_RESTAPI::MigrateTokens(Prefs& store) {
    const Prefs* preferences = VorlaPlayerPrefs::LocalPrefs();
    if (!preferences || preferences->Count() == 0) return;
    // Moves one token with its type. A token already in the store wins, but the old keys are
    // deleted either way, even when they held nothing usable.
    const auto take = [&](const std::string& key, const std::string& typeKey, HostType host) {
        const std::string token = VorlaPlayerPrefs::GetString(key);
        if (BackendTokens::IsToken(token) && !store.HasKey(BackendTokens::Key(host))) {
            store.SetString(BackendTokens::Key(host), token);
            store.SetInt(BackendTokens::TypeKey(host), VorlaPlayerPrefs::GetInt(typeKey));
        }
        for (const std::string& old : {key, typeKey}) {
            if (VorlaPlayerPrefs::HasKey(old) || preferences->HasKey(old)) VorlaPlayerPrefs::DeleteKey(old);
        }
    };
    for (const HostType host : {HostType::Dev, HostType::Test, HostType::Prod, HostType::Local}) {
        take(BackendTokens::Key(host), BackendTokens::TypeKey(host), host);
    }
    // This key without a host counts as Prod. It comes after the loop so that a token under Prod's
    // own key takes precedence: with both present, this one is only deleted.
    take("RESTAPIToken", "RESTAPITokenType", HostType::Prod);
    store.Save(true);
}

// The claims are read before anything is assigned, so m_token and m_claims always belong together.
// The token type and the stored copy are left to the caller.
bool VorlaBackend_RESTAPI::SetToken(const std::string& token) {
    auto claims = BackendTokens::ReadClaims(token);
    if (!claims) return false;
    m_token = token;
    m_claims = std::move(*claims);
    return true;
}

// Saves the token under the keys of this host, so those of other hosts stay. m_tokenType must
// already fit the token. Registration and login tokens aren't written when they arrive;
// OnLogInAnswer calls this only on reaching Access.
void VorlaBackend_RESTAPI::WriteToken() const {
    Prefs store(BackendTokens::k_store, false);
    store.SetString(BackendTokens::Key(m_hostType), m_token);
    // The type is stored as a number, so reordering RESTAPIConnectionState would change the
    // meaning of types already on the device.
    store.SetInt(BackendTokens::TypeKey(m_hostType), static_cast<int32_t>(m_tokenType));
    store.Save(true);  // during a race too: the old one may be worth nothing any more
}

// All hosts share one store, so overwriting its file drops all their tokens at once. A client that
// is already running keeps the token it has in memory.
void VorlaBackend_RESTAPI::DeleteTokens() {
    const std::string file = Prefs::BuildPath(BackendTokens::k_store);
    WriteLater(file, [file] {
        if (!WriteFile(file, "0\n", FileAccess::OwnerOnly))
            LogError("Unable to delete backend prefs tokens, '" + file + "' can't be written");
    });
}

// A claim that is missing and one that isn't text both give an empty string, so callers can't tell
// them apart.
std::string VorlaBackend_RESTAPI::Claim(std::string_view name) const {
    const Value* claim = m_claims.Find(name);
    return claim && claim->IsText() ? *claim->Text() : "";
}

// The comparison relies on the order of the enumerators: Unknown and Factory come before Register
// and give an empty id, while Register and all later types read the claim.
std::string VorlaBackend_RESTAPI::UserId() const { return m_tokenType >= State::Register ? Claim("userId") : ""; }
std::string VorlaBackend_RESTAPI::Region() const { return m_tokenType >= State::Register ? Claim("region") : ""; }
std::string VorlaBackend_RESTAPI::DeviceId() const { return Claim("deviceId"); }
bool VorlaBackend_RESTAPI::IsAssociated() const { return Claim("tokenType") == "associate"; }

// Goes by the token's own claims, not by m_tokenType: its "tokenType" claim must be "associate"
// and "socialTypes" must be a list that names the provider.
bool VorlaBackend_RESTAPI::CheckAssociation(ESocialProvider provider) const {
    const Value* types = m_claims.Find("socialTypes");
    if (!IsAssociated() || !types || !types->IsList()) return false;
    const auto has = [&](std::string_view type) {
        for (const Value& known : *types->List()) {
            if (known.IsText() && *known.Text() == type) return true;
        }
        return false;
    };
    switch (provider) {
        case ESocialProvider::k_eApple: return has("applesignin");
        case ESocialProvider::k_eGooglePlayGameServices: return has("googleplay");
        // AssociateFacebook links under either of these names, depending on the kind of Facebook
        // log-in, so both count.
        case ESocialProvider::k_eFacebook: return has("facebook") || has("facebooklimited");
        default: return false;
    }
}

// --- Logging in

void VorlaBackend_RESTAPI::LogIn(const Value& payload) {
    // While either flag is set, QueueNextLogInStep won't queue the register and login steps;
    // clearing them lets a new attempt run to its end.
    m_upgradeRequired = m_regionUnsupported = false;
    // Only in Access is the payload sent. In other states it is dropped, and Factory makes
    // QueueNextLogInStep begin the device's log-in from its first step.
    if (m_state == State::Access)
        QueueLogInRequest(k_logInEndpoint, State::Access, "accessToken", payload);
    else
        m_state = State::Factory;
}
void VorlaBackend_RESTAPI::LogIn(const char* socialType, const std::string& accessToken) {
    LogIn(SocialPayload(socialType, accessToken));
}

// Both arguments are ignored: the factory step takes the device id from VorlaCore itself.
void VorlaBackend_RESTAPI::LogInWithDeviceId(const std::string&, const std::string&) { LogIn(ValueMap()); }
void VorlaBackend_RESTAPI::LogInWithApple(const std::string& accessToken, bool) { LogIn("applesignin", accessToken); }
void VorlaBackend_RESTAPI::LogInWithFacebook(const std::string& accessToken, bool) { LogIn("facebook", accessToken); }
void VorlaBackend_RESTAPI::LogInWithPlayGameServices(const std::string& accessToken, bool) {
    LogIn("googleplay", accessToken);
}

// Queues at most one step per call, chosen by m_state; the answer moves the state on for the next
// call. From Factory, the registration token leads to Register, the login token from there to
// Login, and the access token to Access, where nothing more is queued. Unknown queues nothing
// either, until LogIn sets a state.
void VorlaBackend_RESTAPI::QueueNextLogInStep() {
    const auto isForLogIn = [](const RESTAPIRequestRef& request) { return request && request->m_isLogIn; };
    // The active request is checked apart from the queue and may be null. Without this test,
    // repeated calls would queue the same step again while its answer is pending.
    if (isForLogIn(m_activeRequest) || std::ranges::any_of(m_requests, isForLogIn)) return;

    // A step needs the token of the one before. If the state is Register but the token held is of
    // type Access, for example, the chain restarts at Factory. The login step accepts an access
    // token as well as a login token.
    if (m_state == State::Register && m_tokenType != State::Register) m_state = State::Factory;
    if (m_state == State::Login && m_tokenType != State::Login && m_tokenType != State::Access)
        m_state = State::Factory;
    if (m_state == State::Factory) {
        const ValueMap device{{"appId", VorlaCore::GetBundleIdentifier()},
                              {"appVersion", VorlaBackend_RESTAPI_Helpers::GetSafeAppVersion()},
                              {"deviceId", VorlaCore::DeviceIdentifier()}};
        QueueLogInRequest("reg/factory", State::Register, "registrationToken", device);
    }
    if (m_upgradeRequired || m_regionUnsupported) return;
    if (m_state == State::Register) QueueLogInRequest("api/game/register", State::Login, "loginToken", ValueMap());
    if (m_state == State::Login) QueueLogInRequest(k_logInEndpoint, State::Access, "accessToken", ValueMap());
}

// nextState is both the state to enter on success and the type of the token found under tokenKey.
void VorlaBackend_RESTAPI::QueueLogInRequest(const std::string& endpoint, State nextState, const std::string& tokenKey,
                                             const Value& payload) {
    auto request = std::make_shared<RESTAPIRequest>();
    request->Url = m_host + endpoint;
    request->Payload = ToJson(payload);
    request->Headers["Content-Type"] = "application/json";
    request->MaxRetries = k_logInRetries;
    // This mark is what QueueNextLogInStep looks for to avoid queuing a second step.
    request->m_isLogIn = true;
    // The strings are captured by copy because the answer comes after this method has returned.
    // The client itself is captured as a bare pointer and must outlive the request.
    request->SuccessCallback = [=, this](const Value& response) {
        OnLogInAnswer(endpoint, nextState, tokenKey, response);
    };
    request->FailureCallback = [this](int code, const std::string& message) { OnLogInFailure(code, message); };
    m_requests.push_front(std::move(request));
}

void VorlaBackend_RESTAPI::OnLogInAnswer(const std::string& endpoint, State nextState, const std::string& tokenKey,
                                         const Value& response) {
    // An answer without a token that can be read leaves everything as it was.
    if (!SetToken(response[tokenKey].AsText())) return OnLogInFailure(200, "The answer holds no token.");
    // Must come before WriteToken and TellOfUser, as both depend on m_tokenType.
    m_tokenType = m_state = nextState;
    if (m_state == State::Access) {
        WriteToken();
        TellOfUser();
    }
    // The factory and register steps end here; only "api/game/login_v2" contains this text and
    // goes on to report success.
    if (endpoint.find("api/game/login") == std::string::npos) return;
    const Value& sunset = response["regionWillSunsetAt"];
    // An answer without a date also clears one received earlier.
    m_regionWillSunsetAt = sunset.IsText() ? ParseServerDate(*sunset.Text()) : std::nullopt;
    if (m_regionWillSunsetAt) RegionSunsetDateReceived();
    // The exchange reports a new player at most once per client, and not at all if a stored token
    // was read at the start.
    LogInSuccess(std::exchange(m_isNewPlayer, false), response);
}

// The new id is remembered before UserChanged is called, so a listener that leads back here
// doesn't cause a second report.
void VorlaBackend_RESTAPI::TellOfUser() {
    if (UserId() == m_previousUserId) return;
    m_previousUserId = UserId();
    UserChanged(m_previousUserId);
}

// Also called with code 200 when an answer holds no readable token. Most failures leave the state
// alone, so QueueNextLogInStep can queue the same step of the device's log-in again.
void VorlaBackend_RESTAPI::OnLogInFailure(int code, const std::string& message) {
    BackendDebugLogError("Received status code: " + std::to_string(code) + " - " + Loggable(message));
    // The server refused the kind of token that was sent. The stored token replaces the one in
    // memory if it can be read; otherwise the device starts over at Factory.
    if (code == 401 && message.find("Incorrect scope") != std::string::npos) {
        if (ReadToken())
            m_state = State::Access;
        else
            m_state = m_tokenType = State::Factory;
    }
    IncrementBackoffIndex();
    LogInFailure(VorlaBackend::AuthenticationError::Unknown, nullptr, {});
}

// Ends like OnLogInAnswer, but for a token that didn't come through QueueLogInRequest, and without
// reading a sunset date.
void VorlaBackend_RESTAPI::OnSocialLoginSuccess(const Value& response) {
    if (!SetToken(response["accessToken"].AsText())) return OnSocialLoginFailed(200, "The answer holds no token.");
    WriteToken();
    TellOfUser();
    LogInSuccess(std::exchange(m_isNewPlayer, false), response);
}

void VorlaBackend_RESTAPI::OnSocialLoginFailed(int code, const std::string& message) {
    BackendDebugLogError("Received status code: " + std::to_string(code) + " - " + Loggable(message));
    IncrementBackoffIndex();
    LogInFailure(VorlaBackend::AuthenticationError::Unknown, nullptr, {});
}

// --- Linking accounts

void VorlaBackend_RESTAPI::AssociateFacebook(const std::string& accessToken, bool relogin) {
    // Without a VorlaSocial instance the plain "facebook" type is used.
    const bool isLimited = VorlaSocial::Exists() && VorlaSocial::IsFacebookLimited();
    Associate(ESocialProvider::k_eFacebook, isLimited ? "facebooklimited" : "facebook", accessToken, relogin);
}
void VorlaBackend_RESTAPI::AssociatePlayGameServices(const std::string& accessToken, bool relogin) {
    Associate(ESocialProvider::k_eGooglePlayGameServices, "googleplay", accessToken, relogin);
}
void VorlaBackend_RESTAPI::AssociateApple(const std::string& accessToken, bool relogin) {
    Associate(ESocialProvider::k_eApple, "applesignin", accessToken, relogin);
}

// Joins the back of the queue, behind pending calls, and isn't marked as a log-in, so it doesn't
// hold up QueueNextLogInStep.
void VorlaBackend_RESTAPI::Associate(ESocialProvider provider, const char* socialType, const std::string& accessToken,
                                     bool relogin) {
    const Value payload = SocialPayload(socialType, accessToken);
    auto request = std::make_shared<RESTAPIRequest>();
    request->Url = m_host + "api/game/associate";
    request->Payload = ToJson(payload);
    request->Headers["Content-Type"] = "application/json";
    request->MaxRetries = k_logInRetries;
    request->SuccessCallback = [=, this](const Value& response) {
        if (!SetToken(response["accessToken"].AsText()))
            return AssociateFailure(provider, VorlaBackend::AssociationError::Unknown);
        // The answer brings a new access token whose claims include the link, so it has to replace
        // the stored one.
        WriteToken();
        AssociateSuccess(provider, response);
        if (!relogin) return;
        m_upgradeRequired = m_regionUnsupported = false;
        // Logs in with the same social payload, now carrying the token just received. It goes to
        // the front of the queue.
        QueueLogInRequest(k_logInEndpoint, State::Access, "accessToken", payload);
    };
    request->FailureCallback = [=, this](int code, const std::string& message) {
        // Both the code and the text must match; a 400 with another message is reported as
        // Unknown.
        const bool isKnown = code == 400 && message.find("Social mapping already exists") != std::string::npos;
        AssociateFailure(
            provider, isKnown ? VorlaBackend::AssociationError::SameAccount : VorlaBackend::AssociationError::Unknown);
    };
    m_requests.push_back(std::move(request));
}

// --- The save on the server

void VorlaBackend_RESTAPI::GetPlayerData(const Success& onSuccess, const Failure& onFailure) {
    Execute(k_loadEndpoint, {}, onSuccess, onFailure, k_saveRetries, {});
}

void VorlaBackend_RESTAPI::GetPlayerDataAsText(const VorlaBackend::TextSuccess& onSuccess, const Failure& onFailure) {
    // Callers get text whichever way the server sends the save: a map is turned into JSON, and
    // text is passed on as it is. If "data" is none, onSuccess isn't called.
    const auto passText = [onSuccess](const Value& response) {
        const Value& data = response["data"];
        if (onSuccess && !data.IsNone()) onSuccess(data.IsMap() ? ToJson(data) : data.AsText());
    };
    Execute(k_loadEndpoint, {}, passText, onFailure, k_saveRetries, {});
}

void VorlaBackend_RESTAPI::SetPlayerData(const Value& data, const Success& onSuccess, const Failure& onFailure) {
    RESTAPIRequest request = NewRequest(m_saveGameEndpoint, onSuccess, onFailure, k_saveRetries);
    request.Headers["Content-Type"] = "application/json";
    // Text is taken to be finished JSON and sent unchanged; encoding it again would turn it into a
    // quoted string.
    request.Payload = data.IsText() ? *data.Text() : ToJson(data);
    AddRequestToQueue(std::move(request));
}

// ---

std::string VorlaBackend_RESTAPI_Helpers::GetSafeAppVersion() {
    std::vector<std::string> parts;
    const std::string version = VorlaCore::GetBundleVersion();
    for (size_t start = 0; start <= version.size();) {
        // The last part has no dot after it, so its end is the length of the text. For "2.13.5"
        // the ends are 1, 4 and 6; start then becomes 7, beyond the length of 6, and the loop
        // stops.
        const size_t end = std::min(version.find('.', start), version.size());
        // Empty parts are skipped, so "2..13" gives "2" and "13".
        if (end > start) parts.push_back(version.substr(start, end - start));
        start = end + 1;
    }
    // An empty version or one such as "2" ends here, and the exception passes through
    // QueueNextLogInStep, which doesn't catch it.
    if (parts.size() < 2) {
        throw std::runtime_error(
            "Invalid App Version set! VorlaCore.GetBundleVersion() is expected to return at least a two-part "
            "identifier (eg Major.Minor)");
    }
    return parts[0] + "." + parts[1] + ".00";
}
