#pragma once

#include "foundation/NotImplemented.h"
#include "platform/backend/VorlaBackend.h"

// VorlaBackend declares this type by name alone, so code that looks inside it has to include this
// header.
struct VorlaBackend::PublicPlayerData {
    std::string UserId, DisplayName;
    // Unset is a third case beside online and offline: it isn't known.
    std::optional<bool> Online;
    std::vector<std::string> Achievements;
};

struct VorlaBackend::SecurePlayerData {
    std::string UserId;
    int64_t Currency1 = 0, Currency2 = 0, Currency3 = 0, Currency4 = 0;
    Value Inventory;
    std::vector<std::string> Achievements;
    std::string City, Country;
    float Latitude = 0, Longitude = 0;
};

// What stands behind VorlaBackend. This base takes every call and does nothing;
// an implementation overrides what it can do.
class VorlaBackend::IBackend {
public:
    // Virtual, so that deleting an implementation through this base runs its own destructor.
    virtual ~IBackend() = default;

    Multicast<bool, const Value&> LogInSuccess;
    // The player comes as a pointer and may be absent; a listener has to check it before use.
    Multicast<AuthenticationError, const PublicPlayerData*, const Value&> LogInFailure;
    Multicast<ESocialProvider, const Value&> AssociateSuccess;
    Multicast<ESocialProvider, AssociationError> AssociateFailure;
    Multicast<bool> ConnectionStateChanged;
    Multicast<const std::string&> UserChanged;
    Multicast<> UpgradeRequired, RegionUnsupported, RegionSunsetDateReceived;
    Multicast<const std::string&> ServerTimeChanged;
    Multicast<const std::string&> LogWritten, LogErrorWritten, LogWarningWritten;

    // Once, when it is installed. Its routines may run on the owner, which outlives it.
    virtual void Init(VorlaBackend& owner) = 0;
    // From here on the defaults do nothing at all, and they don't report a failure either. A new
    // method added here should get such an empty body too, or existing implementations stop
    // compiling.
    virtual void Connect() {}
    virtual void Disconnect() {}
    virtual void Reconnect() {}
    virtual void SetDefaultHeader(const std::string&, const std::optional<std::string>&) {}

    virtual void LogInWithDeviceId(const std::string& /*deviceId*/, const std::string& /*displayName*/) {}
    virtual void LogInWithApple(const std::string&, bool /*allowSwitch*/) {}
    virtual void LogInWithFacebook(const std::string&, bool) {}
    virtual void LogInWithGameCenter(const GameCenterIdentity&, bool) {}
    virtual void LogInWithPlayGameServices(const std::string&, bool) {}
    virtual void LogInWithCredentials(const std::string& /*username*/, const std::string& /*password*/) {}
    virtual void LogOut() {}
    virtual void AssociateFacebook(const std::string&, bool /*relogin*/) {}
    virtual void AssociateGameCenter(const GameCenterIdentity&, bool) {}
    virtual void AssociatePlayGameServices(const std::string&, bool) {}
    virtual void AssociateApple(const std::string&, bool) {}
    virtual void RegisterAccount(const std::string& /*username*/, const std::string& /*password*/,
                                 const std::string& /*displayName*/, const std::function<void(bool)>&) {}
    virtual void RegisterForPushNotifications(const std::string& /*deviceToken*/, const std::function<void(bool)>&) {}
    virtual void UnregisterForPushNotifications(const std::function<void(bool)>&) {}

    // In the base neither callback is called, success or failure. A caller that waits for one of
    // them goes on waiting, so nothing vital may hang on an answer: a BackendProfile stays in
    // Loading, for example.
    virtual void GetSecurePlayerData(const std::function<void(const SecurePlayerData&)>&) {}
    virtual void GetPlayerData(const Success&, const Failure&) {}
    virtual void GetPlayerDataAsText(const TextSuccess&, const Failure&) {}
    virtual void SetPlayerData(const Value& /*a map, or its JSON text*/, const Success&, const Failure&) {}
    virtual void UpdatePlayerData(const Value&, const std::vector<std::string>&, const std::function<void(bool)>&) {}
    virtual void Execute(const std::string&, const Value&, const Success&, const Failure&, int /*maxRetries*/,
                         const HttpHeaders&) {}
    virtual void Upload(const std::string&, const Value& /*metadata*/, const std::string& /*bytes*/, const Success&,
                        const Failure&, int) {}
    virtual void Download(const std::string&, const BytesSuccess&, const Failure&, int) {}

    // The defaults describe a player who is neither connected nor signed in: empty texts, false
    // and zero. Callers can ask at any time without testing for an implementation first.
    virtual std::string UserId() const { return {}; }
    virtual std::string DeviceId() const { return {}; }
    virtual bool IsAssociated() const { return false; }
    virtual bool CheckAssociation(ESocialProvider) const { return false; }
    virtual std::string UserToken() const { return {}; }
    virtual bool IsConnected() const { return false; }
    virtual bool IsLoggedIn() const { return false; }
    virtual int NumRequests() const { return 0; }
    virtual int NumSuccessfulRequests() const { return 0; }
    virtual int NumFailedRequests() const { return 0; }
    virtual double RPS() const { return 0; }
    // No value means that no end is known for the region, which is different from a date that has
    // passed.
    virtual std::optional<DateTime> RegionWillSunsetAt() const { return std::nullopt; }

    // Development is the starting value, so whoever installs an implementation for another host
    // has to set this.
    HostType m_hostType = HostType::Dev;
    std::string m_host;
    bool m_allowRequestRequeue = false;
};

// A call with an answer of its own, for which a routine can wait:
//
//   VorlaBackend::Execute(request);
//   co_await Until([&] { return request->Complete(); });
class VorlaBackend::Request {
public:
    virtual ~Request() = default;
    virtual std::string Name() const = 0;
    // The map is the caller's own, passed by reference: an override writes its fields into it and
    // returns nothing.
    virtual void Prepare(ValueMap& data) = 0;
    virtual void ParseResponse(const Value& response) = 0;
    // May be left out by requests that need no handling of their own; the code and message can
    // still be read from StatusCode and Error.
    virtual void HandleError(int /*statusCode*/, const std::string& /*error*/) {}

    Multicast<> OnSuccess;
    Multicast<int, const std::string&> OnFail;

    // True before the request is first executed, too, as nothing is in progress then. Wait for it
    // after Execute, as in the example above, or the wait ends at once.
    bool Complete() const { return !m_inProgress; }
    // A fresh request has status 0 and counts as succeeded as well, so this tells something only
    // once it has been sent.
    bool Succeeded() const { return Complete() && m_statusCode == 0; }
    int StatusCode() const { return m_statusCode; }
    const std::string& Error() const { return m_error; }

    void OnExecute(ValueMap& data);
    void OnSucceeded(const Value& response);
    void OnError(int statusCode, const std::string& error);

private:
    bool m_inProgress = false;
    // 0 stands for no error. A failure has to bring another code, or Succeeded would take it for a
    // success.
    int m_statusCode = 0;
    std::string m_error;
};
