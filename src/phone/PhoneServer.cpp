/*
 * Serves HTTP on this machine's loopback address, with answers made on the main thread. A thread
 * of the listener sits in Wait with its Call until Update has passed it through Phone::Begin and
 * Respond; m_mutex guards m_calls, m_isClosing and each call's answer, and m_answered wakes the
 * threads. Handlers therefore need no lock.
 */
#include "phone/PhoneServer.h"

#include <chrono>
#include <filesystem>

#include "engine/base/Clock.h"
#include "engine/base/Files.h"
#include "engine/base/Guard.h"
#include "engine/base/Json.h"
#include "engine/base/TextForms.h"
#include "engine/device/HostInfo.h"
#include "engine/device/Ids.h"
#include "engine/net/Http.h"
#include "engine/scene/Resources.h"
#include "engine/scene/World.h"
#include "phone/Phone.h"

namespace {

const PhoneOperation k_answer{"Server.Answer", 0};

// A call that is never answered holds a thread until the caller has long gone.
constexpr int k_threads = 16;
constexpr std::chrono::seconds k_longestSilence{30};

const std::map<std::string, std::string> k_contentTypes = {
    {".json", "application/json"}, {".png", "image/png"}, {".jpg", "image/jpeg"}};

std::optional<PhoneServer::Response> ReadAnswer(std::string path) {
    // Such a path could lead out of the server folder.
    if (path.find("..") != path.npos) return std::nullopt;
    if (std::filesystem::path(path).extension().empty()) path += ".json";
    const auto type = k_contentTypes.find(std::filesystem::path(path).extension());
    // The phone's own folder comes first, so a file there takes the place of the game's: "/api/x"
    // reads server/api/x.json.
    for (const std::string& folder : {TheHost().phoneFolder, AssetFolder() + "/phone"}) {
        auto content = ReadFile(folder + "/server" + path);
        if (!content) continue;
        if (path.ends_with(".json")) content = ToJson(ParseContentJson(*content, path));  // without its comments
        return PhoneServer::Response{200, std::move(*content),
                                     type == k_contentTypes.end() ? "application/octet-stream" : type->second};
    }
    return std::nullopt;
}

}  // namespace

PhoneServer::PhoneServer(Phone& phone) : m_phone(phone), m_key("/" + NewId()) {
    phone.GetWorld().Service<Http>().NameServer("phone", [this] { return Address(); });
    Answer("/api/cmp/time", [](const Request&) {
        return Response{200, R"({"serverTime": ")" + FormatServerDate(UtcNow()) + "\"}"};
    });
}

PhoneServer::~PhoneServer() {
    m_phone.GetWorld().Service<Http>().NameServer("phone", {});
    {
        // Set under the lock, so no thread can miss it between its check and its sleep; without it
        // a thread could sit in Wait for up to 30 s more.
        const std::lock_guard lock(m_mutex);
        m_isClosing = true;
    }
    m_answered.notify_all();
    m_listener.reset();  // its threads use the rest
}

std::string PhoneServer::Address() {
    if (!m_listener) {
        m_listener = std::make_unique<HttpListener>(
            [this](Request request) {
                if (!request.path.starts_with(m_key + "/")) return Response{403};
                // The slash after the key stays, so paths begin with "/" as they do in Answer.
                request.path.erase(0, m_key.size());
                return Wait(request);
            },
            k_threads);
        m_listener->Start();
    }
    return "http://127.0.0.1:" + std::to_string(m_listener->Port()) + m_key;
}

PhoneServer::Response PhoneServer::Wait(const Request& request) {
    // Shared, since a wait may give up while Update still holds the call; the late answer then
    // goes unread.
    const auto call = std::make_shared<Call>(request);
    std::unique_lock lock(m_mutex);
    m_calls.push_back(call);
    m_answered.wait_for(lock, k_longestSilence, [&] { return call->isAnswered || m_isClosing; });
    return call->isAnswered ? call->response : Response{503};
}

void PhoneServer::Update() {
    if (!m_listener) return;
    std::vector<std::shared_ptr<Call>> calls;
    {
        const std::lock_guard lock(m_mutex);
        // Swapped out so that the lock is free below: the callback takes it again, which would
        // hang if Begin answered at once.
        calls.swap(m_calls);
    }
    for (const auto& call : calls) {
        m_phone.Begin(k_answer, [this, call](const Outcome& outcome) {
            Response response{500};
            // "fail 503" gives 503; a code that is no number gives 500.
            if (outcome.result != PhoneResult::Succeed)
                response.status = static_cast<int>(ParseInt64(outcome.code).value_or(500));
            else
                Guarded(call->request.path, nullptr, [&] { response = Respond(call->request); });
            {
                const std::lock_guard lock(m_mutex);
                call->response = std::move(response);
                call->isAnswered = true;
            }
            m_answered.notify_all();
        });
    }
}

PhoneServer::Response PhoneServer::Respond(const Request& request) {
    // "/api/cmp/time" is tried whole, then as "/api/cmp/", "/api/" and "/", so the longest path
    // wins. After that rfind finds nothing, and npos + 1 is 0, so the path is empty and the loop
    // ends.
    for (std::string path = request.path; !path.empty();) {
        const auto handler = m_handlers.find(path);
        if (handler != m_handlers.end()) return handler->second(request);
        if (path.back() == '/') path.pop_back();
        path.erase(path.rfind('/') + 1);
    }
    if (auto answer = ReadAnswer(request.path)) return std::move(*answer);
    LogWarning("The phone's server has nothing for " + request.path);
    return {404};
}
