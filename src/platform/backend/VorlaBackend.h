#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/net/Http.h"
#include "foundation/Multicast.h"
#include "foundation/VorlaSingleton.h"
#include "platform/social/SocialTypes.h"

// The game's server. One implementation stands behind it (IBackend.h); until
// it is installed nobody is logged in, and what is asked for goes nowhere.
//
// The one that the game starts with is an offline one: always connected, never
// logged in, and it never calls back. So whoever needs an answer asks
// IsLoggedIn first.
class VorlaBackend : public VorlaSingleton<VorlaBackend> {
public:
    MEMBER_ENUM(HostType, Dev, Test, Prod, Local)
    MEMBER_ENUM(AuthenticationError, Unknown, NoResponse, SwitchDisallowed)
    MEMBER_ENUM(AssociationError, Unknown, NoResponse, SameAccount, AlreadyAssociated)

    class IBackend;
    class Request;  // IBackend.h
    struct PublicPlayerData;
    struct SecurePlayerData;

    // Of one call at most one of the two comes, on the main thread. Answers are maps.
    using Success = std::function<void(const Value& response)>;
    using TextSuccess = std::function<void(const std::string& text)>;
    using BytesSuccess = std::function<void(const std::string& bytes)>;
    using Failure = std::function<void(int code, const std::string& message)>;

    Multicast<bool, const Value&> ServerLogInSuccess;  // whether the player is new
    Multicast<AuthenticationError, const PublicPlayerData*, const Value&> ServerLogInFail;
    Multicast<ESocialProvider, const Value&> AssociateSuccess;
    Multicast<ESocialProvider, AssociationError> AssociateFail;
    Multicast<const std::string&> UserChanged;
    Multicast<> UpgradeRequired, RegionUnsupported, RegionSunsetDateReceived;
    Multicast<const std::string&> ServerTimeChanged;
    Multicast<const std::string&> ServerLogWritten, ServerLogErrorWritten, ServerLogWarningWritten;
    Multicast<bool> ConnectionStateChanged;

    void Init(std::unique_ptr<IBackend> implementation);

    static std::string UserId();
    static std::string DeviceId();
    static bool IsConnected();
    static bool IsLoggedIn();
    static bool IsAssociated();
    static bool CheckAssociation(ESocialProvider provider);
    static bool AllowRequestRequeue();
    static void SetAllowRequestRequeue(bool isAllowed);
    static int NumRequests();
    static int NumSuccessfulRequests();
    static int NumFailedRequests();
    static double RPS();
    static std::optional<DateTime> RegionWillSunsetAt();
    static HostType Type();
    static void SetType(HostType type);
    static std::string Host();
    static void SetHost(const std::string& host);

    static void SetDefaultHeader(const std::string& header, const std::optional<std::string>& value);
    static void LogOut();
    static void LogInWithDeviceId(const std::string& deviceId = {}, const std::string& displayName = {});
    static void LogInWithApple(const std::string& accessToken, bool allowSwitch);
    static void LogInWithFacebook(const std::string& accessToken, bool allowSwitch);
    static void LogInWithPlayGameServices(const std::string& accessToken, bool allowSwitch);
    static void LogInWithGameCenter(const GameCenterIdentity& identity, bool allowSwitch);
    static void LogInWithCredentials(const std::string& username, const std::string& password);
    static void AssociateApple(const std::string& accessToken, bool relogin);
    static void AssociateFacebook(const std::string& accessToken, bool relogin);
    static void AssociatePlayGameServices(const std::string& accessToken, bool relogin);
    static void AssociateGameCenter(const GameCenterIdentity& identity, bool relogin);

    static void GetSecurePlayerData(const std::function<void(const SecurePlayerData&)>& onComplete);
    static void GetPlayerData(const Success& onSuccess, const Failure& onFailure);
    static void GetPlayerDataAsText(const TextSuccess& onSuccess, const Failure& onFailure);
    static void SetPlayerData(const Value& data, const Success& onSuccess, const Failure& onFailure);
    static void UpdatePlayerData(const Value& changes, const std::vector<std::string>& removals,
                                 const std::function<void(bool)>& onComplete);

    // A function of the server, such as "api/game/finishrace": with data, with
    // an upload, or for the bytes that it answers.
    static constexpr int k_maxRetries = 10;  // for what no bad connection may lose
    static void Execute(std::string_view name, const Value& data, const Success& onSuccess, const Failure& onFailure,
                        int maxRetries = 0, const HttpHeaders& headers = {});
    static void Execute(std::string_view name, const Value& metadata, const std::string& rawBytes,
                        const Success& onSuccess, const Failure& onFailure, int maxRetries = 0);
    static void Execute(std::string_view name, const BytesSuccess& onSuccess, const Failure& onFailure,
                        int maxRetries = 0);
    static void Execute(const std::shared_ptr<Request>& request,
                        const std::function<void(const Request&)>& onComplete = {}, int maxRetries = 0);

    VorlaBackend();
    ~VorlaBackend() override;

private:
    static IBackend* Installed();  // null until then

    std::unique_ptr<IBackend> m_backend;
};
