/*
 * Passes the game's static calls on to the installed backend, and the backend's events back to the
 * game's listeners. Questions go mostly through Ask and orders through Tell, and both put up with
 * a missing backend: the question gets an empty answer, the order is dropped. A Request object
 * fills in its data, goes out as a plain Execute and takes in the answer before the caller hears
 * of it. Init has to come before any order that is meant to arrive.
 */
#include "platform/backend/VorlaBackend.h"

#include "platform/backend/IBackend.h"

COMPONENT(VorlaBackend)

VorlaBackend::VorlaBackend() = default;
// Defined here because the header only declares IBackend, and the unique_ptr needs the whole type
// to delete it.
VorlaBackend::~VorlaBackend() = default;

// Exists is asked before Get, so that a call made before there is a component ends in null like
// one made before Init.
VorlaBackend::IBackend* VorlaBackend::Installed() { return Exists() ? Get()->m_backend.get() : nullptr; }

// The implementation must not be null. Listeners subscribe to the multicasts of this class and not
// to those of the backend, so they stay subscribed when a later Init puts another backend in its
// place.
void VorlaBackend::Init(std::unique_ptr<IBackend> implementation) {
    m_backend = std::move(implementation);
    m_backend->Init(*this);
    // Both multicasts must have the same argument types, or this doesn't compile. The handler
    // keeps a reference to a member of this object; that holds because m_backend is declared after
    // the multicasts and is therefore destroyed before them.
    const auto pass = []<class... A>(Multicast<A...>& from, Multicast<A...>& to) {
        from.Add([&to](A... arguments) { to(arguments...); });
    };
    pass(m_backend->UpgradeRequired, UpgradeRequired);
    pass(m_backend->RegionUnsupported, RegionUnsupported);
    pass(m_backend->RegionSunsetDateReceived, RegionSunsetDateReceived);
    pass(m_backend->ServerTimeChanged, ServerTimeChanged);
    pass(m_backend->LogInSuccess, ServerLogInSuccess);
    pass(m_backend->LogInFailure, ServerLogInFail);
    pass(m_backend->AssociateSuccess, AssociateSuccess);
    pass(m_backend->AssociateFailure, AssociateFail);
    pass(m_backend->LogWritten, ServerLogWritten);
    pass(m_backend->LogErrorWritten, ServerLogErrorWritten);
    pass(m_backend->LogWarningWritten, ServerLogWarningWritten);
    pass(m_backend->ConnectionStateChanged, ConnectionStateChanged);
    pass(m_backend->UserChanged, UserChanged);
}

// --- Answers, and neutral ones until somebody can give them

namespace {

// The value-initialised R is the neutral answer: false, 0, an empty string or no date. The types
// in P come from the method and those in A from the call, so an argument may still be converted on
// its way.
template <class R, class C, class... P, class... A>
R Ask(const C* backend, R (C::*question)(P...) const, A&&... arguments) {
    return backend ? (backend->*question)(std::forward<A>(arguments)...) : R();
}
template <class C, class... P, class... A>
void Tell(C* backend, void (C::*order)(P...), A&&... arguments) {
    // Without a backend the callbacks among the arguments are dropped too: neither success nor
    // failure is reported.
    if (backend) (backend->*order)(std::forward<A>(arguments)...);
}

}  // namespace

std::string VorlaBackend::UserId() { return Ask(Installed(), &IBackend::UserId); }
std::string VorlaBackend::DeviceId() { return Ask(Installed(), &IBackend::DeviceId); }
bool VorlaBackend::IsConnected() { return Ask(Installed(), &IBackend::IsConnected); }
bool VorlaBackend::IsLoggedIn() { return Ask(Installed(), &IBackend::IsLoggedIn); }
bool VorlaBackend::IsAssociated() { return Ask(Installed(), &IBackend::IsAssociated); }
bool VorlaBackend::CheckAssociation(ESocialProvider provider) {
    return Ask(Installed(), &IBackend::CheckAssociation, provider);
}
int VorlaBackend::NumRequests() { return Ask(Installed(), &IBackend::NumRequests); }
int VorlaBackend::NumSuccessfulRequests() { return Ask(Installed(), &IBackend::NumSuccessfulRequests); }
int VorlaBackend::NumFailedRequests() { return Ask(Installed(), &IBackend::NumFailedRequests); }
double VorlaBackend::RPS() { return Ask(Installed(), &IBackend::RPS); }
std::optional<DateTime> VorlaBackend::RegionWillSunsetAt() { return Ask(Installed(), &IBackend::RegionWillSunsetAt); }

bool VorlaBackend::AllowRequestRequeue() { return Installed() && Installed()->m_allowRequestRequeue; }
void VorlaBackend::SetAllowRequestRequeue(bool isAllowed) {
    // Not remembered for later: set before Init, the value is lost. The same goes for the type and
    // the host below.
    if (IBackend* backend = Installed()) backend->m_allowRequestRequeue = isAllowed;
}
// Dev is also the answer while nothing is installed, so it doesn't prove that there is a backend.
VorlaBackend::HostType VorlaBackend::Type() { return Installed() ? Installed()->m_hostType : HostType::Dev; }
void VorlaBackend::SetType(HostType type) {
    if (IBackend* backend = Installed()) backend->m_hostType = type;
}
std::string VorlaBackend::Host() { return Installed() ? Installed()->m_host : ""; }
void VorlaBackend::SetHost(const std::string& host) {
    if (IBackend* backend = Installed()) backend->m_host = host;
}

// --- Orders

void VorlaBackend::SetDefaultHeader(const std::string& header, const std::optional<std::string>& value) {
    Tell(Installed(), &IBackend::SetDefaultHeader, header, value);
}
void VorlaBackend::LogOut() { Tell(Installed(), &IBackend::LogOut); }
void VorlaBackend::LogInWithDeviceId(const std::string& deviceId, const std::string& displayName) {
    Tell(Installed(), &IBackend::LogInWithDeviceId, deviceId, displayName);
}
void VorlaBackend::LogInWithApple(const std::string& accessToken, bool allowSwitch) {
    Tell(Installed(), &IBackend::LogInWithApple, accessToken, allowSwitch);
}
void VorlaBackend::LogInWithFacebook(const std::string& accessToken, bool allowSwitch) {
    Tell(Installed(), &IBackend::LogInWithFacebook, accessToken, allowSwitch);
}
void VorlaBackend::LogInWithPlayGameServices(const std::string& accessToken, bool allowSwitch) {
    Tell(Installed(), &IBackend::LogInWithPlayGameServices, accessToken, allowSwitch);
}
void VorlaBackend::LogInWithGameCenter(const GameCenterIdentity& identity, bool allowSwitch) {
    Tell(Installed(), &IBackend::LogInWithGameCenter, identity, allowSwitch);
}
void VorlaBackend::LogInWithCredentials(const std::string& username, const std::string& password) {
    Tell(Installed(), &IBackend::LogInWithCredentials, username, password);
}
void VorlaBackend::AssociateApple(const std::string& accessToken, bool relogin) {
    Tell(Installed(), &IBackend::AssociateApple, accessToken, relogin);
}
void VorlaBackend::AssociateFacebook(const std::string& accessToken, bool relogin) {
    Tell(Installed(), &IBackend::AssociateFacebook, accessToken, relogin);
}
void VorlaBackend::AssociatePlayGameServices(const std::string& accessToken, bool relogin) {
    Tell(Installed(), &IBackend::AssociatePlayGameServices, accessToken, relogin);
}
void VorlaBackend::AssociateGameCenter(const GameCenterIdentity& identity, bool relogin) {
    Tell(Installed(), &IBackend::AssociateGameCenter, identity, relogin);
}

void VorlaBackend::GetSecurePlayerData(const std::function<void(const SecurePlayerData&)>& onComplete) {
    Tell(Installed(), &IBackend::GetSecurePlayerData, onComplete);
}
void VorlaBackend::GetPlayerData(const Success& onSuccess, const Failure& onFailure) {
    Tell(Installed(), &IBackend::GetPlayerData, onSuccess, onFailure);
}
void VorlaBackend::GetPlayerDataAsText(const TextSuccess& onSuccess, const Failure& onFailure) {
    Tell(Installed(), &IBackend::GetPlayerDataAsText, onSuccess, onFailure);
}
void VorlaBackend::SetPlayerData(const Value& data, const Success& onSuccess, const Failure& onFailure) {
    Tell(Installed(), &IBackend::SetPlayerData, data, onSuccess, onFailure);
}
void VorlaBackend::UpdatePlayerData(const Value& changes, const std::vector<std::string>& removals,
                                    const std::function<void(bool)>& onComplete) {
    Tell(Installed(), &IBackend::UpdatePlayerData, changes, removals, onComplete);
}

void VorlaBackend::Execute(std::string_view name, const Value& data, const Success& onSuccess, const Failure& onFailure,
                           int maxRetries, const HttpHeaders& headers) {
    Tell(Installed(), &IBackend::Execute, std::string(name), data, onSuccess, onFailure, maxRetries, headers);
}
void VorlaBackend::Execute(std::string_view name, const Value& metadata, const std::string& rawBytes,
                           const Success& onSuccess, const Failure& onFailure, int maxRetries) {
    // The overload decides the backend's method: raw bytes make it an Upload, a callback for bytes
    // a Download.
    Tell(Installed(), &IBackend::Upload, std::string(name), metadata, rawBytes, onSuccess, onFailure, maxRetries);
}
void VorlaBackend::Execute(std::string_view name, const BytesSuccess& onSuccess, const Failure& onFailure,
                           int maxRetries) {
    Tell(Installed(), &IBackend::Download, std::string(name), onSuccess, onFailure, maxRetries);
}

// --- Requests with an answer of their own

void VorlaBackend::Execute(const std::shared_ptr<Request>& request,
                           const std::function<void(const Request&)>& onComplete, int maxRetries) {
    ValueMap data;
    // Builds the body and marks the request as under way before anything is sent, so that an
    // answer can't be overwritten by this reset.
    request->OnExecute(data);
    // Copies the shared pointer, as both callbacks below do, so the request lives on until its
    // answer even if the caller lets go of it. It runs after the request has taken in the result,
    // which onComplete can then read.
    const auto finish = [=] {
        if (onComplete) onComplete(*request);
    };
    Execute(
        request->Name(), data,
        [=](const Value& response) {
            request->OnSucceeded(response);
            finish();
        },
        [=](int statusCode, const std::string& error) {
            request->OnError(statusCode, error);
            finish();
        },
        maxRetries);
}

void VorlaBackend::Request::OnExecute(ValueMap& data) {
    Prepare(data);
    // The status is 0 while the request runs and again after a success; m_inProgress tells the two
    // apart.
    m_statusCode = 0;
    m_inProgress = true;
}

void VorlaBackend::Request::OnSucceeded(const Value& response) {
    // Parsing comes first, so that OnSuccess finds the parsed answer. The request is marked as
    // finished before OnSuccess as well; if that sends the same request again, the new run's mark
    // isn't wiped out.
    ParseResponse(response);
    m_statusCode = 0;
    m_inProgress = false;
    OnSuccess();
}

void VorlaBackend::Request::OnError(int statusCode, const std::string& error) {
    m_inProgress = false;
    m_statusCode = statusCode;
    m_error = error;
    // The status and the text are stored by now, so both handlers can read them from the request.
    // HandleError runs before OnFail, and the caller's onComplete after both.
    HandleError(statusCode, error);
    OnFail(statusCode, error);
}
