// The queue of the REST client: one request at a time, and what each status means.

#include <algorithm>
#include <array>

#include "engine/base/Clock.h"
#include "engine/base/Codes.h"
#include "engine/base/Json.h"
#include "engine/base/TextForms.h"
#include "engine/device/Ids.h"
#include "foundation/EventCodes.h"
#include "foundation/EventRouter.h"
#include "platform/backend/VorlaBackend_RESTAPI.h"
#include "platform/core/VorlaCore.h"
#include "platform/logging/VorlaLoggingController.h"
#include "platform/prefs/VorlaPlayerPrefs.h"

namespace {

constexpr const char* k_logSection = "RESTAPI";
constexpr const char* k_nonce = "Vorla-Nonce";  // tells the server two attempts of one request from two requests
constexpr const char* k_refreshEndpoint = "api/refresh";
constexpr int k_conflict = 409;

// Seconds after each request. Success leads back to the first.
constexpr std::array k_backoffStrategy{0.2, 1.0, 2.0, 3.0, 5.0, 10.0, 30.0};
constexpr double k_timeout = 31;          // s
constexpr double k_stableConnection = 5;  // s; a network that has just come often goes again

// Matching "oken" catches both "token" and "accessToken" without regard to the case of the first
// letter. "Authorization" must match whole and in this spelling.
bool IsSecret(std::string_view key) {
    const std::string name(key);
    return name.find("oken") != name.npos || name == "Authorization";
}

// Copies the value from the top down. A secret key is left out with all that hangs below it, while
// lists keep their length and plain values pass unchanged.
Value WithoutSecrets(const Value& value) {
    if (value.IsList()) {
        ValueList list;
        for (const Value& item : *value.List()) list.push_back(WithoutSecrets(item));
        return list;
    }
    if (!value.IsMap()) return value;
    ValueMap map;
    for (const auto& [key, item] : *value.Map()) {
        if (!IsSecret(key)) map[key] = WithoutSecrets(item);
    }
    return map;
}

std::string HeadersAsText(const HttpHeaders& headers) {
    ValueMap map;
    for (const auto& [name, value] : headers) map[name] = value;
    return ToJson(WithoutSecrets(map));
}

std::string UpperHex(std::string_view bytes, const char* between) {
    std::string text;
    for (const char byte : bytes) {
        if (!text.empty()) text += between;
        // The cast to uint8_t must come first: where char is signed, the byte FF would widen to -1
        // instead of 255. With "-" between, the bytes 0A FF give "0A-FF".
        text += FormatNumber(static_cast<int32_t>(static_cast<uint8_t>(byte)), "X2");
    }
    return text;
}

}  // namespace

// What Read makes of a call, for Handle to act on. Status 0 means that no usable status came: a
// timeout, no headers, or a status line that can't be parsed. When bytes is set, json and text
// stay empty.
struct VorlaBackend_RESTAPI::Answer {
    int status = 0;
    Value json;  // none: it was no object
    std::string text;
    std::optional<std::string> bytes;
    std::string error;  // of the connection

    const std::string& ErrorOr(const std::string& other) const { return error.empty() ? other : error; }
};

void VorlaBackend_RESTAPI::Init(VorlaBackend& owner) {
    m_owner = &owner;
    // Starting at the threshold lets a network that is there from the beginning be used at once.
    // The full wait applies only after a loss.
    m_timeConnected = k_stableConnection;
    owner.StartRoutine(ProcessRequests());
}

// No value removes the header, whereas an empty string is kept as a value. Send reads these
// headers at each attempt, so a new value also reaches requests that are already queued.
void VorlaBackend_RESTAPI::SetDefaultHeader(const std::string& header, const std::optional<std::string>& value) {
    if (value)
        m_defaultHeaders[header] = *value;
    else
        m_defaultHeaders.Remove(header);
}

// --- What comes into the queue

RESTAPIRequest VorlaBackend_RESTAPI::NewRequest(const std::string& name, const Success& onSuccess,
                                                const Failure& onFailure, int maxRetries) {
    RESTAPIRequest request;
    request.Url = m_host + name;
    request.MaxRetries = maxRetries;
    request.SuccessCallback = onSuccess;
    // Set even when the caller gave no onFailure, so the failure is logged either way. The lambda
    // keeps this object's address, which must stay valid as long as the request can be called
    // back.
    request.FailureCallback = [=, this](int status, const std::string& message) {
        const std::string told = Loggable(message);
        BackendDebugLogError("Received status code: " + std::to_string(status) + " - " + told);
        // A conflict brings the server's copy, of which each digit counts. All else is words, which callers log.
        if (onFailure) onFailure(status, status == k_conflict ? message : told);
    };
    return request;
}

void VorlaBackend_RESTAPI::Execute(const std::string& name, const Value& data, const Success& onSuccess,
                                   const Failure& onFailure, int maxRetries, const HttpHeaders& headers) {
    RESTAPIRequest request = NewRequest(name, onSuccess, onFailure, maxRetries);
    request.Headers = headers;
    // No data means no payload and no content type set here, and Send then goes without a body
    // unless the caller's headers name another type. With data, the content type replaces one from
    // the caller, because Send chooses the body by it.
    if (!data.IsNone()) {
        request.Headers["Content-Type"] = "application/json";
        request.Payload = ToJson(data);
    }
    AddRequestToQueue(std::move(request));
}

void VorlaBackend_RESTAPI::Upload(const std::string& name, const Value& metadata, const std::string& bytes,
                                  const Success& onSuccess, const Failure& onFailure, int maxRetries) {
    RESTAPIRequest request = NewRequest(name, onSuccess, onFailure, maxRetries);
    request.RawData = bytes;
    // A map of metadata makes this a form with the bytes as its file and their SHA-1 as the field
    // "hash". Without one the bytes are the whole body and no hash is sent.
    if (metadata.IsMap()) {
        request.Headers["Content-Type"] = "multipart/form-data";
        request.Metadata = *metadata.Map();
        const std::string hash = UpperHex(Sha1(bytes), "-");
        (*request.Metadata)["hash"] = hash;
        BackendDebugLog(hash);
    } else {
        request.Headers["Content-Type"] = "application/octet-stream";
    }
    AddRequestToQueue(std::move(request));
}

void VorlaBackend_RESTAPI::Download(const std::string& name, const VorlaBackend::BytesSuccess& onSuccess,
                                    const Failure& onFailure, int maxRetries) {
    RESTAPIRequest request = NewRequest(name, {}, onFailure, maxRetries);
    // Only the raw callback is set, so Handle reports a success here when Read has filled in
    // bytes, that is for a 200 with an octet-stream.
    request.RawDataSuccessCallback = onSuccess;
    AddRequestToQueue(std::move(request));
}

void VorlaBackend_RESTAPI::AddRequestToQueue(RESTAPIRequest newRequest) {
    const auto request = std::make_shared<RESTAPIRequest>(std::move(newRequest));
    for (const auto& cache : m_offlineRequestCaches) {
        // The first cache that claims the request is the one it belongs to; later caches aren't
        // asked.
        if (!cache->IsOfflineRequest(*request)) continue;
        request->OfflineRequestCache = cache;
        // The cache may hold the request back. It then isn't in m_requests, and Release can queue
        // it later, when the one before it is done and the cache names it as current.
        if (!cache->ShouldQueue(request)) return;
        break;
    }
    m_requests.push_back(request);
}

// --- One after the other

Routine VorlaBackend_RESTAPI::ProcessRequests() {
    // Sole consumer of the queue, which is why one request at most is on its way. Every pass has
    // to suspend somewhere, or the loop would never give the frame back.
    while (true) {
        if (!IsOnlineForLong()) {
            co_await FrameEnd();
            continue;
        }
        // Comes before TakeRequest so that whatever it queues can be taken in the same pass.
        QueueNextLogInStep();
        m_activeRequest = TakeRequest();
        if (!m_activeRequest) {
            co_await FrameEnd();
            continue;
        }
        // TryAgain raises the number when it puts the request back. Comparing the two after Handle
        // therefore tells a finished request from one that is queued again.
        const int attempt = m_activeRequest->AttemptNumber;
        std::shared_ptr<HttpCall> call = Send(*m_activeRequest);
        // Polls once a frame and gives up when more than 31 s have been added up. Read then finds
        // a call that isn't done and leaves the status at 0.
        for (double waited = 0; !call->IsDone() && waited <= k_timeout;) {
            waited += m_owner->GetWorld().Time().realDelta;
            co_await NextFrame();
        }
        const Answer answer = Read(*m_activeRequest, *call);
        call = nullptr;
        // Done before Handle, so the new server time is announced before the request's own
        // callbacks run.
        if (answer.json["serverTime"].IsText()) ServerTimeChanged(*answer.json["serverTime"].Text());
        Handle(*m_activeRequest, answer);

        // Can't be emptied before Handle, because TryAgain puts m_activeRequest itself back into
        // the queue. The local reference keeps the request alive for Release.
        const RESTAPIRequestRef request = std::exchange(m_activeRequest, nullptr);
        if (request->AttemptNumber == attempt) Release(request);  // else it waits for its next one
        // Counts attempts, not requests: a 504 followed by a 200 adds two, one failed and one
        // successful. Status 0 counts as failed.
        ++m_numRequests;
        ++(answer.status >= 1 && answer.status <= 399 ? m_numSuccessfulRequests : m_numFailedRequests);
        // Handle has already set the index, so this pause reflects the answer just received: 0.2 s
        // after a 200, longer after a retry.
        co_await RealSeconds(k_backoffStrategy[m_backoffIndex]);
    }
}

// Meant to be called once per pass, as it adds the current frame's time. With frames of 0.1 s, a
// network that returns has to last about 50 passes before requests go out again.
bool VorlaBackend_RESTAPI::IsOnlineForLong() {
    m_isConnected = VorlaCore::IsInternetAvailable();
    if (!m_isConnected) {
        m_timeConnected = 0;
        // The exchange reports a loss once, not every frame. A network that goes again before its
        // 5 s are up is not reported, since its return wasn't either.
        if (std::exchange(m_wasConnected, false)) ConnectionStateChanged(false);
        return false;
    }
    m_timeConnected += m_owner->GetWorld().Time().realDelta;
    if (m_timeConnected < k_stableConnection) return false;
    if (!std::exchange(m_wasConnected, true)) ConnectionStateChanged(true);
    return true;
}

// The next that may still be sent; the others hear that they have failed.
RESTAPIRequestRef VorlaBackend_RESTAPI::TakeRequest() {
    while (!m_requests.empty()) {
        RESTAPIRequestRef request = m_requests.front();
        m_requests.pop_front();
        // The cache may name a newer request in place of the queued one. The swap comes before the
        // check below, so it is the newer one's attempts that count.
        if (request->OfflineRequestCache) {
            if (const auto newest = request->OfflineRequestCache->GetCurrentRequest(request)) request = newest;
        }
        // The first attempt isn't a retry, hence the + 1: with MaxRetries 2, attempts 1, 2 and 3
        // are sent, and 4 fails with status 0 and an empty message.
        if (request->AttemptNumber <= request->MaxRetries + 1) return request;
        if (request->FailureCallback) Guarded("a server's answer", m_owner, [&] { request->FailureCallback(0, ""); });
        // This may append a newer cached request to the queue, which the loop can then still take
        // in this same call.
        Release(request);
    }
    return nullptr;
}

// What came while this one was on its way now gets its turn.
void VorlaBackend_RESTAPI::Release(const RESTAPIRequestRef& request) {
    const auto cache = request->OfflineRequestCache;
    if (!cache) return;
    // Must come before the question for the current request, or the cache could answer with the
    // one just finished.
    cache->RemoveFromCache(request);
    const RESTAPIRequestRef newer = cache->GetCurrentRequest(request);
    if (!newer || newer == request) return;
    // The newer request gets its full number of attempts, and waits at the back of the queue.
    newer->AttemptNumber = 1;
    m_requests.push_back(newer);
}

// Chooses the body by the content type and writes the headers into the request itself, so that
// they are still there for its next attempt.
std::shared_ptr<HttpCall> VorlaBackend_RESTAPI::Send(RESTAPIRequest& request) {
    HttpHeaders& headers = request.Headers;
    const std::string* known = headers.Find("Content-Type");
    const std::string type = known ? *known : "";
    std::optional<std::string> body;
    if (type == "application/json" && request.Payload && !request.Payload->empty()) {
        body = request.Payload;
        BackendDebugLog("[" + request.Url + "]: Posting " + Loggable(*body) + "...");
    } else if (type == "application/octet-stream") {
        body = request.RawData;
    } else if (type.starts_with("multipart/form-data")) {
        // After a first attempt the header holds the form's own type, set below, so only its
        // beginning can be relied on here. The form is built anew for each attempt.
        OrderedMap<std::string, std::string> fields;
        for (const auto& [name, value] : *request.Metadata) fields[name] = value.AsText();
        HttpBody form = MultipartBody(fields, {{"file", "file", *request.RawData}});
        // A multipart type has to name the boundary used in the body, so the plain type gives way
        // to the one that belongs to this form.
        headers["Content-Type"] = form.contentType;
        body = std::move(form.bytes);
    } else {
        BackendDebugLog("[" + request.Url + "]: Getting...");
    }

    // Written at each attempt, so a request that waited for a refresh goes out with the new token.
    // In the Factory state there is none to send.
    if (m_state != State::Factory) headers["Authorization"] = "Bearer " + m_token;
    headers["Accept-Encoding"] = "gzip";
    // A nonce that is still there is kept, which marks this as another attempt of the same
    // request. TryAgain removes it where the next attempt should count as a new one.
    if (!headers.Has(k_nonce)) headers[k_nonce] = NewId();
    // Applied last, so a default header wins over one of the same name in the request.
    for (const auto& [name, value] : m_defaultHeaders) headers[name] = value;
    BackendDebugLog("[" + request.Url + "]: Sending request headers " + HeadersAsText(headers));
    // The transport gets 62 s, twice what ProcessRequests waits, so that the queue's own limit of
    // 31 s is the one that takes effect.
    return m_owner->GetWorld().Service<Http>().Send(
        {.url = request.Url, .headers = headers, .body = body, .timeout = 2 * k_timeout});
}

VorlaBackend_RESTAPI::Answer VorlaBackend_RESTAPI::Read(const RESTAPIRequest& request, const HttpCall& call) {
    const std::string place = "[" + request.Url + "]: ";
    Answer answer;
    if (!call.IsDone()) {
        answer.text = "Aborted request - client site timeout";
        return answer;
    }
    answer.error = call.Error();
    BackendDebugLog(place + "Received response headers " + HeadersAsText(call.Headers()));
    // The status comes from the header entry "STATUS", which holds the whole status line. Without
    // it the status stays 0, and Handle treats the answer as an unreachable network.
    if (call.Headers().IsEmpty())
        BackendDebugLogError("no response headers.");
    else if (const std::string line = call.Header("STATUS"); line.empty())
        BackendDebugLogError("response headers has no STATUS.");
    else
        answer.status = ParseResponseCode(line);

    // Only a 200 is taken as raw bytes. An error sent with the same type is read as text below, so
    // that its message reaches the failure callback.
    if (answer.status == 200 && call.Header("Content-Type").find("application/octet-stream") != std::string::npos) {
        answer.bytes = call.Body();
        BackendDebugLog(place + "Received raw response " + UpperHex(*answer.bytes, "") +
                        " (Length: " + std::to_string(answer.bytes->size()) + ")");
        return answer;
    }
    answer.text = call.Body();
    BackendDebugLog(place + "Received raw response " + Loggable(answer.text));
    try {
        Value json = ParseJson(answer.text);
        // A list or a bare number is valid JSON but leaves json at none, just as a parse failure
        // does.
        if (json.IsMap()) answer.json = std::move(json);
    } catch (const std::exception&) {
        // Its message would quote the answer.
    }
    if (answer.json.IsNone() && answer.status != 0)
        BackendDebugLogError(place + "Failed to deserialize raw response " + Loggable(answer.text));
    if (answer.error.empty()) return answer;
    // A 401 with a readable body is treated more mildly: an expired token is a warning, as it can
    // be refreshed, and HandleUnauthorised logs the others itself.
    if (answer.status != 401 || answer.json.IsNone())
        BackendDebugLogError(place + answer.error);
    else if (answer.json["message"].AsText() == "Expired token")
        BackendDebugLogWarning(place + answer.error);
    return answer;
}

int VorlaBackend_RESTAPI::ParseResponseCode(const std::string& statusLine) {
    // In "HTTP/1.1 404 Not Found" the first space is at 8, so start is 9, end is 12 and the code
    // is "404". Without a space, npos + 1 wraps round to 0, which the next line takes as not
    // found.
    const size_t start = statusLine.find(' ') + 1;
    const size_t end = start ? statusLine.find(' ', start) : statusLine.npos;
    if (end == statusLine.npos) {
        BackendDebugLogError("invalid response status: " + statusLine);
        return 0;
    }
    const std::string code = statusLine.substr(start, end - start);
    const auto number = ParseInt64(code);
    if (!number) BackendDebugLogError("invalid response code: " + code);
    return static_cast<int>(number.value_or(0));
}

// --- What each status means

void VorlaBackend_RESTAPI::Handle(RESTAPIRequest& request, const Answer& answer) {
    const std::string place = "[" + request.Url + "]: ";
    const std::string received = place + "Received raw response " + Loggable(answer.text);
    const int status = answer.status;
    const auto fail = [&](const std::string& message) {
        if (!request.FailureCallback) return;
        Guarded("a server's answer", m_owner, [&] { request.FailureCallback(status, message); });
    };
    // Once more, or where nobody wants that: a failure.
    const auto retry = [&](const std::string& message, bool clearNonce) {
        // The nonce is kept for 0, 408 and 504, where the server may have seen the request
        // although no proper answer came back. It is cleared for 429 and for the other statuses
        // from 500 up.
        if (m_allowRequestRequeue)
            TryAgain(request, status, answer.ErrorOr(message), clearNonce);
        else
            fail(status == 429 ? answer.text : answer.ErrorOr(answer.text));
    };

    switch (status) {
        case 200:
            m_backoffIndex = 0;
            Guarded("a server's answer", m_owner, [&] {
                // Bytes go to the raw callback if there is one. Otherwise the ordinary callback
                // runs, and gets an empty map where no JSON object was read, so it needn't deal
                // with none.
                if (answer.bytes && request.RawDataSuccessCallback)
                    request.RawDataSuccessCallback(*answer.bytes);
                else if (request.SuccessCallback)
                    request.SuccessCallback(answer.json.IsNone() ? Value(ValueMap()) : answer.json);
            });
            return;
        case 0:
            BackendDebugLogWarning(place + "Internet is unreachable - backing off...");
            return retry("Internet is unreachable - backing off...", false);
        case 401: return HandleUnauthorised(request, answer);
        case 408:
            BackendDebugLogWarning(received + " - backing off...");
            return retry("Received raw response " + answer.text + " - backing off...", false);
        case k_conflict:
            BackendDebugLogWarning(place + "Received conflict response! Conflict data:");
            return fail(answer.json["conflict"].IsText() ? *answer.json["conflict"].Text() : "");
        case 426:
            BackendDebugLogWarning(received + " - upgrade required...");
            m_upgradeRequired = true;
            if (request.m_isLogIn) IncrementBackoffIndex();  // or the factory would be asked five times a second
            return UpgradeRequired();
        case 429:
            BackendDebugLogWarning(received + " - backing off...");
            return retry("Received raw response " + answer.text + " - backing off...", true);
        case 451:
            BackendDebugLogWarning(received + " - region unsupported...");
            m_regionUnsupported = true;
            if (request.m_isLogIn) IncrementBackoffIndex();
            return RegionUnsupported();
        case 504:
            BackendDebugLogWarning(place + "Received 504 response - backing off and retrying...");
            return retry("Received 504 response " + answer.text + " - backing off and retrying...", false);
        default:
            BackendDebugLogError(place + "Received status code " + std::to_string(status));
            BackendDebugLogError(received);
            // A 404, for example, fails at once, since sending it again is not expected to help; a
            // 500 or 503 goes on to the retry.
            if (status < 500) return fail(answer.text);
            BackendDebugLogError(place + "Retrying server request...");
            return retry("Retrying server request...", true);
    }
}

void VorlaBackend_RESTAPI::HandleUnauthorised(RESTAPIRequest& request, const Answer& answer) {
    const std::string received = "[" + request.Url + "]: Received raw response " + Loggable(answer.text);
    // Only this exact message leads to a refresh. Any other 401 is final and goes to the failure
    // callback.
    if (answer.json["message"].AsText() != "Expired token") {
        BackendDebugLogError(received);
        if (request.FailureCallback)
            Guarded("a server's answer", m_owner, [&] { request.FailureCallback(401, answer.text); });
        return;
    }
    // What can't be refreshed any more starts anew.
    const bool isRefresh = request.m_isLogIn && request.Url.ends_with(k_refreshEndpoint);
    if (isRefresh || m_state == State::Register || m_state == State::Login) {
        // From here on Send leaves out the Authorization header, until the state changes again.
        m_state = State::Factory;
        return;
    }
    BackendDebugLogWarning(received + " - will refresh token...");
    // The 200 goes into the event and is not what the server said; being other than 0, it also
    // moves the pause up one step. The attempt counts towards MaxRetries like any other.
    TryAgain(request, 200, "Refreshing access token...", true);
    QueueLogInRequest(k_refreshEndpoint, State::Access, "accessToken", ValueMap());  // before it
}

// The request must be the active one, since it is m_activeRequest that goes back into the queue.
// It goes to the front, so later requests don't overtake it.
void VorlaBackend_RESTAPI::TryAgain(RESTAPIRequest& request, int status, const std::string& message, bool clearNonce) {
    // Points into the headers, so the event has to be sent before the nonce is removed. It also
    // reports the number of the attempt that failed, before that is raised.
    const std::string* nonce = request.Headers.Find(k_nonce);
    EventRouter::Global().RouteEvent(GameEventCode::Network_RequestRetried,
                                     ValueList{request.AttemptNumber, status, request.Url, message,
                                               nonce ? *nonce : "00000000-0000-0000-0000-000000000000", clearNonce});
    if (clearNonce) request.Headers.Remove(k_nonce);
    ++request.AttemptNumber;
    m_requests.push_front(m_activeRequest);
    // An unreachable network gives a fixed pause of 1 s however often it happens. Other statuses
    // climb through the table: 1, 2, 3, 5, 10, then 30 s.
    if (status == 0)
        m_backoffIndex = 1;
    else
        IncrementBackoffIndex();
}

void VorlaBackend_RESTAPI::IncrementBackoffIndex() {
    // Stops at the last entry: from index 6 the next would be 7, and the minimum keeps it at 6.
    m_backoffIndex = std::min(m_backoffIndex + 1, k_backoffStrategy.size() - 1);
}

// --- Figures and lines

void VorlaBackend_RESTAPI::SessionStarted() {
    m_sessionStart = UtcNow();
    m_numRequests = m_numSuccessfulRequests = m_numFailedRequests = 0;
    VorlaPlayerPrefs::SetFloat("ClientRPS", 0);
}

void VorlaBackend_RESTAPI::OnPause(bool isPaused) {
    if (!isPaused)
        SessionStarted();
    else if (VorlaPlayerPrefs::Exists())
        VorlaPlayerPrefs::SetFloat("ClientRPS", 0);
}

double VorlaBackend_RESTAPI::RPS() const {
    const double seconds = (UtcNow() - m_sessionStart).TotalSeconds();
    // An average since the session began: 30 attempts in 60 s give 0.5. No time passed, or a clock
    // set back, gives 0.
    return seconds > 0 ? m_numRequests / seconds : 0;
}

// What others may read of a body: without tokens, and not at all where one may hide.
std::string VorlaBackend_RESTAPI::Loggable(const std::string& text) const {
    try {
        const Value json = ParseJson(text);
        if (json.IsMap() || json.IsList()) return ToJson(WithoutSecrets(json));
    } catch (const std::exception&) {
    }
    // Text that is no JSON object or list can't be cleaned key by key, so it is replaced by its
    // size, such as "(120 bytes)". An empty token must be skipped, as it would be found in any
    // text.
    const bool mayHideOne = text.find("oken") != text.npos || (!m_token.empty() && text.find(m_token) != text.npos);
    return mayHideOne ? "(" + std::to_string(text.size()) + " bytes)" : text;
}

void VorlaBackend_RESTAPI::BackendDebugLogError(const std::string& text) {
    VorlaLoggingController::LogError(k_logSection, text);
    LogErrorWritten(text);
}

void VorlaBackend_RESTAPI::BackendDebugLogWarning(const std::string& text) {
    VorlaLoggingController::LogWarning(k_logSection, text);
    LogWarningWritten(text);
}
