// The client of the game's server against a real one on this machine, which can also be slow, cut off or gone.
#include <gmock/gmock.h>

#include <atomic>
#include <mutex>
#include <optional>
#include <thread>

#include "engine/base/Codes.h"
#include "engine/base/Json.h"
#include "engine/device/Device.h"
#include "engine/net/LoopbackSocket.h"
#include "engine/scene/World.h"
#include "platform/TestPhone.h"
#include "platform/backend/VorlaBackend_RESTAPI.h"
#include "platform/core/VorlaCore.h"
#include "platform/prefs/VorlaPlayerPrefs.h"

using testing::AllOf;
using testing::ElementsAre;
using testing::Ge;
using testing::HasSubstr;
using testing::Le;
using testing::Not;
using testing::StartsWith;

namespace {

// The path has no slash in front. The head is the request line and the headers, with the line
// break after the last of them.
struct Heard {
    std::string path, head, body;
    // The line break before the name keeps it from matching the end of a longer one. With "\r\n"
    // found at 10 and a name of 5 letters, the value starts at 10 + 5 + 4 = 19, the 4 being "\r\n"
    // and ": ". The search for its end starts at + 2, behind that first break. A missing header
    // gives an empty text.
    std::string Header(const std::string& name) const {
        const size_t at = head.find("\r\n" + name + ": ");
        return at == head.npos ? ""
                               : head.substr(at + name.size() + 4, head.find("\r\n", at + 2) - at - name.size() - 4);
    }
};

// A proper answer in itself, but Serve() knows it by its text and holds it back until the client
// has gone.
const std::string k_late = "HTTP/1.1 200 OK\r\nContent-Length: 2\r\n\r\n{}";

// One request a connection. The answer is sent as it stands, however wrong; an empty one hangs up.
class SmallServer {
public:
    using Answer = std::function<std::string(const Heard&)>;
    explicit SmallServer(Answer answer) : m_answer(std::move(answer)) {
        // Started in the body, when the members that Serve() uses have all been built.
        m_thread = std::thread([this] { Serve(); });
    }
    ~SmallServer() {
        // Stopping the socket has to make Accept() return a negative number, which ends the loop
        // in Serve(); otherwise the join would wait for good.
        m_socket.Stop();
        m_thread.join();
    }
    std::string Url() const { return "http://127.0.0.1:" + std::to_string(m_socket.Port()) + "/"; }
    bool IsSilent() const { return m_isSilent; }
    // Hands out copies in order of arrival, made under the lock because the server's thread may be
    // adding to the list.
    std::vector<Heard> Requests(const std::string& path) {
        const std::lock_guard lock(m_mutex);
        std::vector<Heard> found;
        for (const Heard& one : m_heard) {
            if (one.path == path) found.push_back(one);
        }
        return found;
    }

private:
    void Serve() {
        // The client is closed in the loop's own step, so a continue closes it too. The next
        // connection has to wait until this one is done.
        for (int client; (client = m_socket.Accept()) >= 0; close(client)) {
            std::string text;
            char block[4096];
            size_t end = std::string::npos, size = 0;
            // Reads until the head is complete and as many bytes of body as it announces: with the
            // blank line at 100 and a length of 7, that is 111 bytes. Without a Content-Length
            // before the blank line the size stays 0.
            while (end == text.npos || text.size() < end + 4 + size) {
                const ssize_t count = recv(client, block, sizeof block, 0);
                if (count <= 0) break;
                text.append(block, static_cast<size_t>(count));
                end = text.find("\r\n\r\n");
                const size_t length = text.find("Content-Length: ");
                if (length < end) size = std::stoul(text.substr(length + 16));
            }
            // The client left before its head was complete: nothing is noted and nothing answered.
            if (end == text.npos) continue;
            // From "POST /api/x HTTP/1.1" this takes what lies between the first slash and the
            // next space, "api/x".
            const size_t path = text.find('/') + 1;
            Heard heard{text.substr(path, text.find(' ', path) - path), text.substr(0, end + 2), text.substr(end + 4)};
            std::string answer;
            {
                const std::lock_guard lock(m_mutex);
                // Noted before the answer goes out, so whoever has got an answer finds the request
                // in Requests().
                m_heard.push_back(heard);
                answer = m_answer(heard);
            }
            // Raised before the thread blocks and lowered before it sends; Waits() reads it from
            // the game's thread to tell a slow server from one that says nothing on purpose.
            m_isSilent = answer == k_late;
            if (m_isSilent) recv(client, block, 1, 0);  // until the game has hung up
            m_isSilent = false;
            // After a late answer the other end is closed already, and MSG_NOSIGNAL keeps the
            // write from ending the whole process with SIGPIPE. An empty answer sends no bytes, so
            // the client sees just the close.
            send(client, answer.data(), answer.size(), MSG_NOSIGNAL);
        }
    }
    Answer m_answer;
    LoopbackSocket m_socket{8};
    std::atomic<bool> m_isSilent = false;
    // Guards m_heard and is held while m_answer runs, which therefore must not call Requests().
    std::mutex m_mutex;
    std::vector<Heard> m_heard;
    std::thread m_thread;
};

// The length is counted from the body, and the connection is announced as closing because Serve()
// reads just one request from each.
std::string Reply(int status, const std::string& body, const std::string& type = "application/json") {
    return "HTTP/1.1 " + std::to_string(status) + " Words\r\nContent-Type: " + type +
           "\r\nContent-Length: " + std::to_string(body.size()) + "\r\nConnection: close\r\n\r\n" + body;
}

// Three parts joined by dots, the middle one Base64 of JSON without its padding, as in a JSON Web
// Token. The client reads the user and the linked services from it. The signature contains
// "secret", the word that the test of the logs looks for.
std::string Token(const std::string& user, const std::string& secret = "secretSignature") {
    std::string claims =
        ToBase64(R"({"userId":")" + user + R"(","tokenType":"associate","socialTypes":["googleplay"]})");
    while (claims.ends_with('=')) claims.pop_back();
    return "head." + claims + "." + secret;
}

class GameServer : public testing::Test {
protected:
    TestPhone phone;
    // Optional, so that StartAnew() can end one game and begin another while the phone and the
    // server stay.
    std::optional<World> world{std::in_place};
    std::map<std::string, std::vector<std::string>> answers;  // by path, in turn; the last one stays
    // Runs on the server's thread. Declared after answers, so at the end that thread is joined
    // before the map goes away.
    SmallServer server{[this](const Heard& heard) {
        const auto known = answers.find(heard.path);
        if (known != answers.end()) {
            auto& list = known->second;
            // Copied before the erase, which would otherwise take it away. A list needs at least
            // one entry; with fine behind an error, the first request fails and all later ones
            // succeed.
            const std::string answer = list.front();
            if (list.size() > 1) list.erase(list.begin());
            return answer;
        }
        if (heard.path == "reg/factory") return Reply(200, R"({"registrationToken":")" + Token("new") + "\"}");
        if (heard.path == "api/game/register") return Reply(200, R"({"loginToken":")" + Token("new") + "\"}");
        // Any other path gets an access token for "ada", the last step of the log-in and the
        // refresh included, so a test lists only what should differ.
        return Reply(200, R"({"accessToken":")" + Token("ada") + "\"}");
    }};
    std::vector<std::string> events, told;  // told: all log lines that it hands out

    VorlaBackend& Start(VorlaBackend_RESTAPI::Caches caches = {}) {
        VorlaPlayerPrefs::Create();
        VorlaBackend& backend = *VorlaBackend::Create();
        backend.Init(std::make_unique<VorlaBackend_RESTAPI>(VorlaBackend::HostType::Local, server.Url(), caches));
        backend.ServerLogInSuccess.Add([this](bool isNew, const Value&) { events.push_back(isNew ? "new" : "back"); });
        backend.ServerLogInFail.Add([this](auto, const auto*, const Value&) { events.push_back("refused"); });
        backend.UpgradeRequired.Add([this] { events.push_back("upgrade"); });
        backend.RegionUnsupported.Add([this] { events.push_back("region"); });
        for (auto* log : {&backend.ServerLogWritten, &backend.ServerLogErrorWritten, &backend.ServerLogWarningWritten})
            log->Add([this](const std::string& line) {
                told.push_back(line);
                // The fixture learns from these log lines whether a request is under way. If their
                // wording changes in the client, Waits() takes the wrong pace.
                if (line.find("Sending request headers") != line.npos) isOnItsWay = true;
                if (line.find("Received response headers") != line.npos || line.find("backing off") != line.npos)
                    isOnItsWay = false;
            });
        return backend;
    }
    // The game as a first start finds it.
    void StartAnew(VorlaBackend_RESTAPI::Caches caches = {}) {
        world.reset();
        // Deleted between the two worlds, so that the new backend finds no token to go on with.
        // The server's list of requests isn't cleared, which is why callers count from a number
        // taken before.
        VorlaBackend_RESTAPI::DeleteTokens();
        events.clear();
        world.emplace();
        Start(std::move(caches));
    }
    // Time flies, except for a server that is about to answer.
    bool isOnItsWay = false;
    // Seconds are those of the game. While a real answer is due, frames are 0.0002 s long and each
    // sleeps 100 µs, so that the server's thread can keep up; otherwise they are 0.05 s, and 20 s
    // pass in 400 frames. A condition that is never true makes this a plain wait.
    bool Waits(double seconds, const std::function<bool()>& isOver) {
        for (double time = 0; time < seconds && !isOver();) {
            while (!isOnItsWay && server.IsSilent()) usleep(100);  // it has yet to see that the game has hung up
            const bool isReal = isOnItsWay && !server.IsSilent();
            const double length = isReal ? 0.0002 : 0.05;
            world->Frame(length);
            time += length;
            if (isReal) usleep(100);
        }
        return isOver();
    }
    bool LogsIn() {
        VorlaBackend::LogInWithDeviceId();
        return Waits(20, [&] { return VorlaBackend::IsLoggedIn(); });
    }
    // "ok {…}" or "409 …"
    std::string Call(const std::string& path, int maxRetries = 1) {
        // Added to rather than replaced, so a second callback makes the text longer and the
        // comparison fails.
        std::string result;
        VorlaBackend::Execute(
            path, ValueMap{{"a", 1}}, [&](const Value& response) { result += "ok " + ToJson(response); },
            [&](int status, const std::string& message) { result += std::to_string(status) + " " + message; },
            maxRetries);
        Waits(60, [&] { return !result.empty(); });
        Waits(1, [] { return false; });  // nobody calls twice
        return result;
    }
};

TEST_F(GameServer, LogsInStepByStepAndKeepsTheTokenForTheNextStart) {
    Start();
    ASSERT_TRUE(LogsIn());
    EXPECT_THAT(events, ElementsAre("new"));
    EXPECT_EQ(VorlaBackend::UserId(), "ada");
    EXPECT_TRUE(VorlaBackend::CheckAssociation(ESocialProvider::k_eGooglePlayGameServices));
    for (const char* step : {"reg/factory", "api/game/register", "api/game/login_v2"})
        EXPECT_EQ(server.Requests(step).size(), 1u) << step;
    // Each step's token opens the next: what the factory gave out must come back as the bearer of
    // the registration.
    EXPECT_EQ(server.Requests("api/game/register")[0].Header("Authorization"), "Bearer " + Token("new"));
    // Another client without any address is logged in at once, so it can only have read the token
    // from the phone.
    EXPECT_TRUE(VorlaBackend_RESTAPI(VorlaBackend::HostType::Local, "").IsLoggedIn());
    VorlaBackend_RESTAPI::DeleteTokens();
    EXPECT_FALSE(VorlaBackend_RESTAPI(VorlaBackend::HostType::Local, "").IsLoggedIn());
}

enum class Then {
    Done,    // the caller gets the answer
    Fail,    // the caller gets number and text; a step of the log-in is tried once more
    Repeat,  // the same request goes again, and the server knows it by its nonce
    Anew,    // it goes again as a new one
    Stop,    // nobody is called, but the whole game is told
};

struct Meaning {
    Then then;
    std::vector<int> statuses;
};
const std::vector<Meaning> k_meanings{
    {Then::Done, {200}},
    {Then::Fail,
     {101, 201, 202, 203, 204, 205, 206, 207, 208, 226, 300, 301, 302, 303, 304, 305, 306, 307, 308, 400, 401, 402, 403,
      404, 405, 406, 407, 409, 410, 411, 412, 413, 414, 415, 416, 417, 418, 421, 422, 423, 424, 425, 428, 431, 499}},
    {Then::Repeat, {100, 102, 103, 408, 504}},  // the first three only announce an answer, which then doesn't come
    {Then::Anew, {429, 500, 501, 502, 503, 505, 506, 507, 508, 510, 511, 599}},
    {Then::Stop, {426, 451}}};

TEST_F(GameServer, EveryStatusMeansTheSameToEachKindOfCall) {
    // One of its kind waits at a time, so each end must let the next one in.
    VorlaBackend& backend = Start({std::make_shared<CacheLast_OfflineRequestCache>("api/x")});
    ASSERT_TRUE(LogsIn());
    std::string result;
    const auto fail = [&](int status, const std::string& text) { result += std::to_string(status) + " " + text; };
    const auto done = [&](const Value&) { result += "done"; };
    const std::vector<std::function<void()>> kinds{
        [&] {
            VorlaBackend::Execute("api/x", ValueMap{{"a", 1}}, done, fail, 1);
        },
        [&] { VorlaBackend::Execute("api/x", {}, done, fail, 1); },
        [&] {
            VorlaBackend::Execute("api/x", ValueMap{{"a", 1}}, "ghost", done, fail, 1);
        },
        [&] {
            VorlaBackend::Execute(
                "api/x", [&](const std::string&) { result += "done"; }, fail, 1);
        }};
    // One answer for all four kinds: three take it as a Value although the type isn't JSON, the
    // last one as text.
    const std::string fine = Reply(200, "{}", "application/octet-stream");
    for (const auto& [then, statuses] : k_meanings) {
        for (const int status : statuses) {
            // Each kind is called twice, first with going again allowed and then without: call 5
            // is the third kind, without.
            for (size_t i = 0; i < kinds.size() * 2; ++i) {
                const bool mayGoAgain = i % 2 == 0, isAgain = then == Then::Repeat || then == Then::Anew;
                SCOPED_TRACE(std::to_string(status) + ", call " + std::to_string(i));
                backend.SetAllowRequestRequeue(mayGoAgain);
                answers["api/x"] = {status == 200 ? fine : Reply(status, "why"), fine};
                events.clear();
                result.clear();
                // The server remembers all rounds, so this round's requests begin at this index.
                const size_t before = server.Requests("api/x").size();
                kinds[i / 2]();
                ASSERT_TRUE(Waits(60, [&] { return !result.empty() || !events.empty(); }));
                const auto sent = server.Requests("api/x");
                ASSERT_EQ(sent.size() - before, isAgain && mayGoAgain ? 2u : 1u);
                if (then == Then::Stop) {
                    EXPECT_THAT(events, ElementsAre(status == 426 ? "upgrade" : "region"));
                    EXPECT_EQ(result, "");
                } else if (then == Then::Done || (isAgain && mayGoAgain)) {
                    EXPECT_EQ(result, "done");
                } else {
                    // A status such as 103 only announces an answer that never comes, so the
                    // caller gets 0. A 101 is final and is told as 101.
                    const int told = status < 200 && status != 101 ? 0 : status;
                    EXPECT_THAT(result, StartsWith(std::to_string(told) + " "));
                }
                if (!isAgain || !mayGoAgain) continue;
                const std::string first = sent[before].Header("Vorla-Nonce"),
                                  second = sent[before + 1].Header("Vorla-Nonce");
                EXPECT_EQ(first == second, then == Then::Repeat);
            }
        }
    }
}

TEST_F(GameServer, WhateverAStepOfTheLogInIsAnsweredItGoesOn) {
    const std::vector<std::pair<std::string, std::string>> steps{{"reg/factory", "registrationToken"},
                                                                 {"api/game/register", "loginToken"},
                                                                 {"api/game/login_v2", "accessToken"}};
    for (const auto& [then, statuses] : k_meanings) {
        for (const int status : statuses) {
            for (size_t i = 0; i < steps.size(); ++i) {
                // Each of these is tried at one step only: 402 % 3 is 0 and goes to the factory,
                // 400 % 3 is 1 to the registration, 401 % 3 is 2 to the log-in.
                if (then == Then::Fail && static_cast<size_t>(status) % 3 != i) continue;  // or it takes seconds
                const auto& [step, token] = steps[i];
                SCOPED_TRACE(std::to_string(status) + " to " + step);
                const std::string fine = Reply(200, "{\"" + token + "\":\"" + Token("ada") + "\"}");
                // Replaces the whole map, so the other two steps fall back to the server's usual
                // answers.
                answers = {{step, {status == 200 ? fine : Reply(status, "why"), fine}}};
                StartAnew();
                const size_t before = server.Requests(step).size();
                const bool isIn = LogsIn();
                size_t requests = then == Then::Done ? 1 : 2;
                if (then == Then::Stop) {  // until somebody asks again
                    // After a stop the game doesn't get in by itself within the 20 s; only the
                    // second LogsIn() meets the good answer.
                    EXPECT_FALSE(isIn);
                    EXPECT_TRUE(LogsIn());
                    if (step == "reg/factory") ++requests;  // which any game may ask
                }
                EXPECT_EQ(server.Requests(step).size() - before, requests);
                EXPECT_EQ(VorlaBackend::UserId(), "ada");
                std::vector<std::string> heard{"new"};
                if (then == Then::Fail) heard.insert(heard.begin(), "refused");
                if (then == Then::Stop) heard.insert(heard.begin(), status == 426 ? "upgrade" : "region");
                EXPECT_EQ(events, heard);
            }
        }
    }
}

TEST_F(GameServer, AGameThatIsTooOldAsksEverMoreSeldom) {
    answers["reg/factory"] = {Reply(426, "")};
    Start();
    VorlaBackend::LogInWithDeviceId();
    Waits(120, [] { return false; });
    // At least three shows that it doesn't give up, at most ten that it leaves 12 s or more
    // between requests on average.
    EXPECT_THAT(server.Requests("reg/factory").size(), AllOf(Ge(3u), Le(10u)));
}

struct OddAnswer {
    const char* name;
    std::vector<std::string> answers;
    std::string result;  // as Call tells it
    size_t requests;
};

TEST_F(GameServer, OddAnswersAreNoSurprise) {
    Start();
    ASSERT_TRUE(LogsIn());
    // Promises 900 bytes, of which the row that uses it sends five before the connection closes.
    const std::string fine = Reply(200, R"({"b":2})"), head = "HTTP/1.1 200 OK\r\nContent-Length: 900\r\n\r\n";
    // The text under "conflict" must come out untouched: 1.50 would lose its zero if it were
    // parsed and written again. A 500 that stays costs two requests, the first and its one retry,
    // and then the caller gets 0 instead of the status.
    for (const OddAnswer& c : std::vector<OddAnswer>{
             {"success", {fine}, R"(ok {"b":2})", 1},
             {"success without JSON", {Reply(200, "hello")}, "ok {}", 1},
             {"success after an announcement", {"HTTP/1.1 103 Early Hints\r\n\r\n" + fine}, R"(ok {"b":2})", 1},
             {"unauthorised", {Reply(401, R"({"message":"no"})")}, R"(401 {"message":"no"})", 1},
             {"conflict", {Reply(409, R"({"conflict":"{\"token\": 1.50}"})")}, R"(409 {"token": 1.50})", 1},
             {"conflict without words", {Reply(409, "")}, "409 ", 1},
             {"hung up", {"", fine}, R"(ok {"b":2})", 2},
             {"too late", {k_late, fine}, R"(ok {"b":2})", 2},
             {"cut off", {head + R"({"b":)", fine}, R"(ok {"b":2})", 2},
             {"no HTTP", {"hello", fine}, R"(ok {"b":2})", 2},
             {"no words behind the number", {"HTTP/1.1 200\r\nContent-Length: 2\r\n\r\n{}"}, "ok {}", 1},
             {"broken for good", {Reply(500, "")}, "0 ", 2}}) {
        answers["api/x"] = c.answers;
        const size_t before = server.Requests("api/x").size();
        EXPECT_EQ(Call("api/x"), c.result) << c.name;
        EXPECT_EQ(server.Requests("api/x").size() - before, c.requests) << c.name;
    }
}

TEST_F(GameServer, AnExpiredTokenIsRefreshedBeforeTheRequestGoesAgain) {
    Start();
    ASSERT_TRUE(LogsIn());
    // The message makes the difference: a 401 that says "no" goes straight to the caller, as among
    // the odd answers above.
    answers["api/x"] = {Reply(401, R"({"message":"Expired token"})"), Reply(200, "{}")};
    answers["api/refresh"] = {Reply(200, R"({"accessToken":")" + Token("ada", "fresh") + "\"}")};
    EXPECT_EQ(Call("api/x"), "ok {}");
    // Index 1 is the repeated request. The other signature proves that it carries the refreshed
    // token and not the old one.
    EXPECT_EQ(server.Requests("api/x")[1].Header("Authorization"), "Bearer " + Token("ada", "fresh"));

    // One that can't be refreshed any more: the device logs in anew.
    answers["api/x"] = {Reply(401, R"({"message":"Expired token"})"), Reply(200, "{}")};
    answers["api/refresh"] = {Reply(401, R"({"message":"Expired token"})")};
    EXPECT_EQ(Call("api/x"), "ok {}");
    // One from the first log-in and one from now, after which the waiting request still gets its
    // answer.
    EXPECT_EQ(server.Requests("reg/factory").size(), 2u);

    // Nor is there anything to refresh on the way in.
    for (const char* step : {"api/game/register", "api/game/login_v2"}) {
        answers = {{step, {Reply(401, R"({"message":"Expired token"})"), Reply(401, "no")}}};
        StartAnew();
        const size_t factory = server.Requests("reg/factory").size(), refresh = server.Requests("api/refresh").size();
        EXPECT_FALSE(LogsIn());
        // The expired token sends the log-in back to the factory once; the plain "no" that follows
        // ends it.
        EXPECT_EQ(server.Requests("reg/factory").size() - factory, 2u) << step;
        EXPECT_EQ(server.Requests("api/refresh").size(), refresh) << step;
    }
}

TEST_F(GameServer, AnAnswerWithoutATokenIsAFailedLogIn) {
    // Only two parts and no claims to read, so a 200 counts as refused. The retry of the step then
    // gets a proper token.
    answers["api/game/login_v2"] = {Reply(200, R"({"accessToken":"a.b"})"),
                                    Reply(200, R"({"accessToken":")" + Token("ada") + "\"}")};
    Start();
    ASSERT_TRUE(LogsIn());
    EXPECT_THAT(events, ElementsAre("refused", "new"));
}

TEST_F(GameServer, SilenceAndLostNetworksAreWaitedOut) {
    Start();
    ASSERT_TRUE(LogsIn());
    world->Service<Device>().SetReachability(Reachability::None);
    std::string result;
    VorlaBackend::Execute(
        "api/x", ValueMap(), [&](const Value&) { result = "ok"; }, {}, 1);
    Waits(10, [] { return false; });
    EXPECT_TRUE(server.Requests("api/x").empty());
    EXPECT_FALSE(VorlaBackend::IsConnected());
    // Counted from here, the request has to leave after more than 4 s and be answered within 14.
    world->Service<Device>().SetReachability(Reachability::Wifi);
    Waits(4, [] { return false; });
    EXPECT_TRUE(server.Requests("api/x").empty()) << "a network that has just come often goes again";
    EXPECT_TRUE(Waits(10, [&] { return result == "ok"; }));
}

TEST_F(GameServer, OfSavesMadeMeanwhileTheNewestArrives) {
    Start({std::make_shared<CacheLast_OfflineRequestCache>("api/game/save"),
           std::make_shared<FinishRace_OfflineRequestCache>()});
    ASSERT_TRUE(LogsIn());
    const auto save = [](int number) { VorlaBackend::Execute("api/game/save", ValueMap{{"n", number}}, {}, {}, 1); };
    const auto bodies = [&] {
        std::vector<std::string> all;
        for (const Heard& one : server.Requests("api/game/save")) all.push_back(one.body);
        return all;
    };
    // Both are made before a frame runs, so the second takes the place of the first, which is
    // never sent.
    save(1), save(2);
    ASSERT_TRUE(Waits(10, [&] { return bodies().size() == 1; }));
    save(3);  // while the second is on its way
    // Replaces 3, which is still waiting, but can't touch 2, which the server already has.
    save(4);
    EXPECT_TRUE(Waits(10, [&] { return bodies().size() == 2; }));
    EXPECT_THAT(bodies(), ElementsAre(R"({"n":2})", R"({"n":4})"));

    // Here a newer request replaces only one of the same level: the two for "4" become one, and
    // "7" goes separately.
    for (const char* level : {"4", "4", "7"})
        VorlaBackend::Execute("api/game/finishrace", ValueMap{{"level", level}}, "ghost", {}, {}, 1);
    Waits(10, [] { return false; });
    EXPECT_EQ(server.Requests("api/game/finishrace").size(), 2u);
}

TEST_F(GameServer, TokensAppearInNoLog) {
    Start();
    ASSERT_TRUE(LogsIn());
    VorlaBackend::AssociateFacebook("secretOfFacebook", true);
    Waits(5, [] { return false; });
    // The 500 is tried again, so one call meets both answers: a token amid plain words, and one in
    // JSON that breaks off before the closing quote, where no parser would find it.
    answers["api/x"] = {Reply(500, "the token " + Token("ada") + " is odd"),
                        Reply(400, R"({"accessToken":"secretCut)")};
    EXPECT_THAT(Call("api/x"), Not(HasSubstr(Token("ada"))));  // callers write it into the log
    for (const auto& lines : {told, phone.Logged()}) {
        for (const std::string& line : lines) EXPECT_THAT(line, Not(HasSubstr("secret")));
    }
    // Without lines to look through, the checks above would pass for nothing.
    EXPECT_GT(told.size(), 20u);
}

}  // namespace
