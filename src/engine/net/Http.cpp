/*
 * Sends HTTP requests without holding up a frame. Send returns at once with a call that curl
 * carries out or, when an answer function is set or the game is offline, with a made-up one.
 * Nothing moves until Update runs in the scenes phase: it finishes the made-up calls, drives curl,
 * and then charges the frame's time to the real calls still open. The caller's pointer owns the
 * call, and dropping the last one aborts the transfer.
 */
#include "engine/net/Http.h"

#include <curl/curl.h>

#include <algorithm>
#include <cctype>
#include <chrono>

#include "engine/base/Guard.h"
#include "engine/base/Text.h"
#include "engine/scene/World.h"

namespace {

using Clock = std::chrono::steady_clock;

double SecondsSince(Clock::time_point time) { return std::chrono::duration<double>(Clock::now() - time).count(); }

bool IsSameName(std::string_view a, std::string_view b) {
    return std::ranges::equal(a, b,
                              [](unsigned char x, unsigned char y) { return std::tolower(x) == std::tolower(y); });
}

// HTTP/2 sends names in lower case; ours read "Content-Type" from any server.
std::string CommonCase(std::string_view name) {
    // A letter at the start or after a dash goes up, the rest down: "x-request-ID" becomes
    // "X-Request-Id".
    std::string common(name);
    bool isStart = true;
    for (char& c : common) {
        c = static_cast<char>(isStart ? std::toupper(static_cast<unsigned char>(c))
                                      : std::tolower(static_cast<unsigned char>(c)));
        isStart = c == '-';
    }
    return common;
}

// HTTP/2 sends no words with the number, but readers of the status line expect some.
const char* WordsOf(int status) {
    switch (status) {
        case 200: return "OK";
        case 201: return "Created";
        case 204: return "No Content";
        case 304: return "Not Modified";
        case 400: return "Bad Request";
        case 401: return "Unauthorized";
        case 403: return "Forbidden";
        case 404: return "Not Found";
        case 408: return "Request Timeout";
        case 409: return "Conflict";
        case 426: return "Upgrade Required";
        case 429: return "Too Many Requests";
        case 451: return "Unavailable For Legal Reasons";
        case 500: return "Internal Server Error";
        case 502: return "Bad Gateway";
        case 503: return "Service Unavailable";
        case 504: return "Gateway Timeout";
        default: return "Status";
    }
}

// The version is fixed, whatever the server spoke. A number without words of its own, such as 418,
// reads "HTTP/1.1 418 Status".
std::string StatusLine(int status) { return "HTTP/1.1 " + std::to_string(status) + " " + WordsOf(status); }

}  // namespace

std::string HttpCall::Header(std::string_view name) const {
    for (const auto& [known, value] : m_headers) {
        if (IsSameName(known, name)) return value;
    }
    return {};
}

// Shared by the service and its calls, whichever lives longer.
class Http::Line {
public:
    Line() : m_multi(curl_multi_init()) {}
    // curl wants its transfers removed first. Each call holds a share of this and hangs up before
    // letting go of it, so none is left here.
    ~Line() { curl_multi_cleanup(m_multi); }
    CURLM* Multi() const { return m_multi; }
    std::vector<RealCall*> m_calls;

private:
    CURLM* m_multi;
};

// One transfer. m_easy is set while it runs, and null means done. curl and m_calls hold its plain
// address, so it must stay in place until HangUp.
class Http::RealCall final : public HttpCall {
public:
    RealCall(std::shared_ptr<Line> line, const HttpRequest& request, bool isToOwnServer)
        : m_line(std::move(line)),
          m_easy(curl_easy_init()),
          m_secondsLeft(request.timeout),
          m_largestAnswer(request.largestAnswer),
          m_isToOwnServer(isToOwnServer),
          m_sent(request.body.value_or("")) {
        for (const auto& [name, value] : request.headers) {
            if (IsSameName(name, "Accept-Encoding")) continue;  // below, or nothing would be decoded
            // An empty value needs a semicolon, or the header is left out. A line break would start another header.
            std::string header = name + (value.empty() ? ";" : ": " + value);
            std::erase_if(header, [](char c) { return c == '\r' || c == '\n'; });
            m_sentHeaders = curl_slist_append(m_sentHeaders, header.c_str());
        }
        // Without this curl would call the body a web form.
        if (request.body && !std::ranges::any_of(request.headers, [](const auto& header) {
                return IsSameName(header.first, "Content-Type");
            })) {
            m_sentHeaders = curl_slist_append(m_sentHeaders, "Content-Type: application/octet-stream");
        }
        m_sentHeaders = curl_slist_append(m_sentHeaders, "Expect:");  // or large bodies wait a second for a go-ahead

        curl_easy_setopt(m_easy, CURLOPT_URL, request.url.c_str());
        curl_easy_setopt(m_easy, CURLOPT_PROTOCOLS_STR, "http,https");
        curl_easy_setopt(m_easy, CURLOPT_REDIR_PROTOCOLS_STR, "http,https");
        curl_easy_setopt(m_easy, CURLOPT_FOLLOWLOCATION, 1L);
        curl_easy_setopt(m_easy, CURLOPT_MAXREDIRS, 8L);
        curl_easy_setopt(m_easy, CURLOPT_HTTPHEADER, m_sentHeaders);
        // curl asks for gzip and also unpacks it, so the limit in the write function counts
        // unpacked bytes.
        curl_easy_setopt(m_easy, CURLOPT_ACCEPT_ENCODING, "gzip");
        curl_easy_setopt(m_easy, CURLOPT_NOSIGNAL, 1L);
        curl_easy_setopt(m_easy, CURLOPT_QUICK_EXIT, 1L);  // or aborting waits for a slow name server
        curl_easy_setopt(m_easy, CURLOPT_MAXFILESIZE_LARGE, static_cast<curl_off_t>(m_largestAnswer));
        curl_easy_setopt(m_easy, CURLOPT_ERRORBUFFER, m_curlError);
        curl_easy_setopt(m_easy, CURLOPT_PRIVATE, this);
        curl_easy_setopt(m_easy, CURLOPT_WRITEDATA, this);
        curl_easy_setopt(
            m_easy, CURLOPT_WRITEFUNCTION, +[](char* bytes, size_t one, size_t count, RealCall* call) {
                // Taking fewer bytes than offered makes curl end the transfer with an error.
                // MAXFILESIZE alone is not enough, as a server need not announce the size.
                if (call->m_body.size() + one * count > call->m_largestAnswer) return size_t(0);  // ends the call
                call->m_body.append(bytes, one * count);
                return one * count;
            });
        curl_easy_setopt(m_easy, CURLOPT_HEADERDATA, this);
        curl_easy_setopt(
            m_easy, CURLOPT_HEADERFUNCTION, +[](char* bytes, size_t one, size_t count, RealCall* call) {
                call->HearHeader({bytes, one * count});
                return one * count;
            });
        if (request.body) {
            // curl keeps only the pointer, so the body lives in m_sent as long as the call. The
            // size is given apart, since a body may hold zero bytes.
            curl_easy_setopt(m_easy, CURLOPT_POSTFIELDS, m_sent.c_str());
            curl_easy_setopt(m_easy, CURLOPT_POSTFIELDSIZE_LARGE, static_cast<curl_off_t>(m_sent.size()));
        }
        // An empty method leaves the choice to curl: POST with a body, even an empty one, else
        // GET.
        if (!request.method.empty()) curl_easy_setopt(m_easy, CURLOPT_CUSTOMREQUEST, request.method.c_str());
        if (!request.user.empty()) {
            curl_easy_setopt(m_easy, CURLOPT_USERNAME, request.user.c_str());
            curl_easy_setopt(m_easy, CURLOPT_PASSWORD, request.password.c_str());
        }
        m_line->m_calls.push_back(this);
        curl_multi_add_handle(m_line->Multi(), m_easy);
    }
    ~RealCall() override { HangUp(); }

    bool IsDone() const override { return !m_easy; }

    void Finish(CURLcode result) {
        long status = 0;
        curl_easy_getinfo(m_easy, CURLINFO_RESPONSE_CODE, &status);
        // A transfer that broke off counts as no answer, even if a status had arrived.
        m_status = result == CURLE_OK ? static_cast<int>(status) : 0;
        if (result != CURLE_OK)
            m_error = *m_curlError ? m_curlError : curl_easy_strerror(result);
        else if (m_status >= 400)
            m_error = StatusLine(m_status);
        if (m_status) m_headers["STATUS"] = StatusLine(m_status);
        HangUp();
    }

    // Own servers are charged the smaller of the frame's time and the clock's: a frame that claims
    // 0.02 s but took 0.001 s costs 0.001 s.
    void Wait(double seconds) {
        // Where frames run faster than time does, no server could answer soon enough.
        if (m_isToOwnServer) seconds = std::min(seconds, SecondsSince(std::exchange(m_lastWait, Clock::now())));
        if (IsDone() || (m_secondsLeft -= seconds) > 0) return;
        m_error = "Request timeout";
        HangUp();
    }

private:
    // Finish, Wait and the destructor all end here; a second visit does nothing. curl wants the
    // handle out of the multi handle before it is freed, and the header list must outlive the
    // handle that reads it.
    void HangUp() {
        if (!m_easy) return;
        curl_multi_remove_handle(m_line->Multi(), m_easy);
        curl_easy_cleanup(m_easy);
        curl_slist_free_all(m_sentHeaders);
        m_easy = nullptr;
        std::erase(m_line->m_calls, this);
    }

    void HearHeader(std::string_view line) {
        if (line.starts_with("HTTP/")) m_headers.Clear();  // of the page that sent us on
        const size_t colon = line.find(':');
        if (colon == line.npos) return;
        const std::string value(Trim(line.substr(colon + 1)));
        std::string& known = m_headers[CommonCase(line.substr(0, colon))];
        // A header sent twice is joined: "a" and "b" become "a,b".
        known += known.empty() ? value : "," + value;
    }

    std::shared_ptr<Line> m_line;
    CURL* m_easy;
    curl_slist* m_sentHeaders = nullptr;
    double m_secondsLeft;
    size_t m_largestAnswer;
    bool m_isToOwnServer;
    Clock::time_point m_lastWait = Clock::now();
    std::string m_sent;
    char m_curlError[CURL_ERROR_SIZE] = "";
};

// Stays open until the next Update, so the caller meets the same order as with a real call: first
// sent, later done.
class Http::MadeUpCall final : public HttpCall {
public:
    explicit MadeUpCall(HttpRequest request) : m_request(std::move(request)) {}
    bool IsDone() const override { return m_isDone; }
    void Finish(const Answer& answer) {
        m_isDone = true;
        m_status = answer.status;
        m_body = answer.body;
        m_headers = answer.headers;
        if (m_status) m_headers["STATUS"] = StatusLine(m_status);
        if (!m_status)
            m_error = "Cannot connect to destination host";
        else if (m_status >= 400)
            m_error = StatusLine(m_status);
    }
    HttpRequest m_request;

private:
    bool m_isDone = false;
};

Http::Http(World& world) : m_world(world), m_line(std::make_shared<Line>()) {
    world.OnPhase(Phase::Scenes, 0, [this] { Update(); });
}

Http::~Http() = default;

std::shared_ptr<HttpCall> Http::Send(HttpRequest request) {
    if (!m_answer && m_isOnline) {
        bool isToOwnServer = false;
        // Own servers go by name: the start of the url, up to the slash after the name, gives way
        // to the address, and the path stays. A name without an address function is skipped.
        for (const auto& [name, address] : m_servers) {
            const std::string named = "http://" + name + "/";
            if (!address || !request.url.starts_with(named)) continue;
            request.url.replace(0, named.size(), address() + "/");
            isToOwnServer = true;
        }
        return std::make_shared<RealCall>(m_line, request, isToOwnServer);
    }
    auto call = std::make_shared<MadeUpCall>(std::move(request));
    m_madeUp.push_back(call);
    return call;
}

// True for https, and for plain http to this machine or an own server. The scheme must be in lower
// case to match.
bool Http::IsPrivate(std::string_view url) const {
    if (url.starts_with("https://")) return true;
    constexpr std::string_view k_plain = "http://";
    if (!url.starts_with(k_plain)) return false;
    url.remove_prefix(k_plain.size());
    const std::string_view server = url.substr(0, url.find_first_of("/?#"));
    if (server.find('@') != server.npos) return false;  // what stands before it is no server
    // "localhost:8080" is cut to "localhost"; without a colon rfind gives npos and the whole
    // stays.
    const std::string_view name = server.substr(0, server.rfind(':'));
    return name == "localhost" || name == "127.0.0.1" || m_servers.Has(name);
}

void Http::Update() {
    // The list is emptied first, so a request sent from within an answer waits for the next
    // Update.
    for (const auto& waiting : std::exchange(m_madeUp, {})) {
        const auto call = waiting.lock();
        // Asked now and not in Send: going offline in between makes the call fail.
        const auto answer = [&] { return m_answer && m_isOnline ? m_answer(call->m_request) : Answer{.status = 0}; };
        if (call) Guarded("a made-up answer", nullptr, [&] { call->Finish(answer()); });
    }
    if (m_line->m_calls.empty()) return;
    int running = 0, left = 0;
    curl_multi_perform(m_line->Multi(), &running);
    while (const CURLMsg* message = curl_multi_info_read(m_line->Multi(), &left)) {
        if (message->msg != CURLMSG_DONE) continue;
        RealCall* call = nullptr;
        // Read before Finish, as the message is void once its handle leaves curl.
        const CURLcode result = message->data.result;
        curl_easy_getinfo(message->easy_handle, CURLINFO_PRIVATE, &call);
        call->Finish(result);
    }
    // A copy, since a call that times out removes itself from m_calls. Calls that finished above
    // are gone already and cannot time out.
    for (RealCall* call : std::vector<RealCall*>(m_line->m_calls)) call->Wait(m_world.Time().realDelta);
}
