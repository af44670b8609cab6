#pragma once

#include <deque>

#include "platform/backend/IBackend.h"
#include "platform/backend/OfflineRequestCaches.h"

ENUM(RESTAPIConnectionState, Unknown, Factory, Register, Login, Refresh, Access)

// The game's server over HTTP. The game as it ships doesn't use it: see
// LoginManager, which makes it from an address.
//
// A device first gets a registration token, with that a login token, and with
// that the access token that all other calls carry. Everything goes through one
// queue, one request at a time, and each step of that log-in goes first. What
// fails for reasons that pass is tried again after a pause that grows.
//
// No token is ever logged or handed to the events about log lines.
class VorlaBackend_RESTAPI final : public VorlaBackend::IBackend {
public:
    using HostType = VorlaBackend::HostType;
    using Success = VorlaBackend::Success;
    using Failure = VorlaBackend::Failure;
    using Caches = std::vector<std::shared_ptr<IOfflineRequestCache>>;

    // The host ends with a slash. An empty endpoint for saves is the usual one.
    VorlaBackend_RESTAPI(HostType type, std::string host, Caches offlineRequestCaches = {},
                         std::string saveGameEndpoint = {});
    static void DeleteTokens();  // of all hosts; needs no client

    void Init(VorlaBackend& owner) override;
    void SetDefaultHeader(const std::string& header, const std::optional<std::string>& value) override;

    // --- Logging in. Without an access token social ones are of no use yet: then the device logs in.
    void LogInWithDeviceId(const std::string&, const std::string&) override;
    void LogInWithApple(const std::string& accessToken, bool) override;
    void LogInWithFacebook(const std::string& accessToken, bool) override;
    void LogInWithPlayGameServices(const std::string& accessToken, bool) override;
    void AssociateFacebook(const std::string& accessToken, bool relogin) override;
    void AssociatePlayGameServices(const std::string& accessToken, bool relogin) override;
    void AssociateApple(const std::string& accessToken, bool relogin) override;
    // For answers to a social log-in that came another way.
    void OnSocialLoginSuccess(const Value& response);
    void OnSocialLoginFailed(int code, const std::string& message);

    // --- Calls
    void GetPlayerData(const Success& onSuccess, const Failure& onFailure) override;
    void GetPlayerDataAsText(const VorlaBackend::TextSuccess& onSuccess, const Failure& onFailure) override;
    void SetPlayerData(const Value& data, const Success& onSuccess, const Failure& onFailure) override;
    void Execute(const std::string& name, const Value& data, const Success& onSuccess, const Failure& onFailure,
                 int maxRetries, const HttpHeaders& headers) override;
    void Upload(const std::string& name, const Value& metadata, const std::string& bytes, const Success& onSuccess,
                const Failure& onFailure, int maxRetries) override;
    void Download(const std::string& name, const VorlaBackend::BytesSuccess& onSuccess, const Failure& onFailure,
                  int maxRetries) override;

    // --- Who is logged in, by the token's claims
    std::string UserId() const override;
    std::string Region() const;
    std::string DeviceId() const override;
    bool IsAssociated() const override;
    bool CheckAssociation(ESocialProvider provider) const override;
    std::string UserToken() const override { return m_token; }
    bool IsConnected() const override { return m_isConnected; }
    bool IsLoggedIn() const override { return m_state == RESTAPIConnectionState::Access; }
    std::optional<DateTime> RegionWillSunsetAt() const override { return m_regionWillSunsetAt; }

    // --- Figures of this session
    void SessionStarted();
    void OnPause(bool isPaused);
    int NumRequests() const override { return m_numRequests; }
    int NumSuccessfulRequests() const override { return m_numSuccessfulRequests; }
    int NumFailedRequests() const override { return m_numFailedRequests; }
    double RPS() const override;

    // The status of an answer by its status line, "HTTP/1.1 200 OK"; 0 when there is none.
    int ParseResponseCode(const std::string& statusLine);

    // --- What this server doesn't offer
    void Connect() override { throw NotImplemented("Connect"); }
    void Disconnect() override { throw NotImplemented("Disconnect"); }
    void Reconnect() override { throw NotImplemented("Reconnect"); }
    void LogInWithGameCenter(const GameCenterIdentity&, bool) override { throw NotImplemented("LogInWithGameCenter"); }
    void LogInWithCredentials(const std::string&, const std::string&) override {
        throw NotImplemented("LogInWithCredentials");
    }
    void AssociateGameCenter(const GameCenterIdentity&, bool) override { throw NotImplemented("AssociateGameCenter"); }
    void RegisterAccount(const std::string&, const std::string&, const std::string&,
                         const std::function<void(bool)>&) override {
        throw NotImplemented("RegisterAccount");
    }
    void RegisterForPushNotifications(const std::string&, const std::function<void(bool)>&) override {
        throw NotImplemented("RegisterForPushNotifications");
    }
    void UnregisterForPushNotifications(const std::function<void(bool)>&) override {
        throw NotImplemented("UnregisterForPushNotifications");
    }
    void GetSecurePlayerData(const std::function<void(const VorlaBackend::SecurePlayerData&)>&) override {
        throw NotImplemented("GetSecurePlayerData");
    }
    void UpdatePlayerData(const Value&, const std::vector<std::string>&, const std::function<void(bool)>&) override {
        throw NotImplemented("UpdatePlayerData");
    }

private:
    using State = RESTAPIConnectionState;
    struct Answer;

    // --- Tokens
    bool ReadToken();
    static void MigrateTokens(class Prefs& store);
    bool SetToken(const std::string& token);  // false: it is none, and nothing has changed
    void WriteToken() const;
    std::string Claim(std::string_view name) const;
    void TellOfUser();

    // --- The log-in
    void LogIn(const Value& payload);
    void LogIn(const char* socialType, const std::string& accessToken);
    void QueueNextLogInStep();
    void QueueLogInRequest(const std::string& endpoint, State nextState, const std::string& tokenKey,
                           const Value& payload);
    void OnLogInAnswer(const std::string& endpoint, State nextState, const std::string& tokenKey,
                       const Value& response);
    void OnLogInFailure(int code, const std::string& message);
    void Associate(ESocialProvider provider, const char* socialType, const std::string& accessToken, bool relogin);

    // --- The queue
    RESTAPIRequest NewRequest(const std::string& name, const Success& onSuccess, const Failure& onFailure,
                              int maxRetries);
    void AddRequestToQueue(RESTAPIRequest request);
    Routine ProcessRequests();
    bool IsOnlineForLong();
    RESTAPIRequestRef TakeRequest();
    std::shared_ptr<HttpCall> Send(RESTAPIRequest& request);
    Answer Read(const RESTAPIRequest& request, const HttpCall& call);
    void Handle(RESTAPIRequest& request, const Answer& answer);
    void HandleUnauthorised(RESTAPIRequest& request, const Answer& answer);
    void TryAgain(RESTAPIRequest& request, int status, const std::string& message, bool clearNonce);
    void Release(const RESTAPIRequestRef& request);
    void IncrementBackoffIndex();

    // --- What it tells of its work
    std::string Loggable(const std::string& text) const;
    void BackendDebugLog(const std::string& text) { LogWritten(text); }
    void BackendDebugLogError(const std::string& text);
    void BackendDebugLogWarning(const std::string& text);

    VorlaBackend* m_owner = nullptr;
    State m_state = State::Unknown, m_tokenType = State::Unknown;
    std::string m_token;
    ValueMap m_claims;
    bool m_upgradeRequired = false, m_regionUnsupported = false;  // until the next log-in none is tried
    bool m_isNewPlayer = true;
    std::string m_previousUserId;
    std::string m_saveGameEndpoint;
    std::optional<DateTime> m_regionWillSunsetAt;

    Caches m_offlineRequestCaches;
    HttpHeaders m_defaultHeaders;
    std::deque<RESTAPIRequestRef> m_requests;
    RESTAPIRequestRef m_activeRequest;
    bool m_isConnected = false, m_wasConnected = false;
    double m_timeConnected = 0;  // s
    size_t m_backoffIndex = 0;

    DateTime m_sessionStart;
    int m_numRequests = 0, m_numSuccessfulRequests = 0, m_numFailedRequests = 0;
};

struct VorlaBackend_RESTAPI_Helpers {
    // "2.13.5" as the server knows it: "2.13.00". Throws when the version has but one part.
    static std::string GetSafeAppVersion();
};
