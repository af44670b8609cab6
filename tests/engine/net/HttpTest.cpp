/*
 * Runs the HTTP client against servers on this machine: the engine's own HttpListener, which
 * echoes what it got, raw sockets that misbehave on purpose, and a TLS server with a certificate
 * nobody vouches for. A call makes progress while the test steps the world's frames, so nothing is
 * done until frames run. The same tests hold the listener to its limits on size, waiting clients
 * and foreign web pages. Much of this is about time: neither a frame nor the listener's end may
 * wait for the other side.
 */
#include <gmock/gmock.h>
#include <httplib.h>
#include <openssl/x509.h>
#include <sys/resource.h>

#include <atomic>
#include <thread>

#include "engine/net/Http.h"
#include "engine/net/HttpListener.h"
#include "engine/net/LoopbackSocket.h"
#include "engine/scene/World.h"

using testing::HasSubstr;

namespace {

class HttpTest : public testing::Test {
protected:
    // The listener has to run before a test asks for its port. EXPECT and not ASSERT, because
    // ASSERT returns a value-less return, which a constructor doesn't allow.
    HttpTest() { EXPECT_TRUE(m_listener.Start()); }

    // Steps frames until the answer is there.
    std::shared_ptr<HttpCall> Finish(std::shared_ptr<HttpCall> call) {
        // Gives up after 5000 rounds of at least 1 ms each. Each round counts as 20 ms for the
        // world, so timeouts pass much faster than on the wall clock.
        for (int i = 0; i < 5000 && !call->IsDone(); ++i) {
            m_world.Frame(0.02);
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
        EXPECT_TRUE(call->IsDone());
        return call;
    }
    std::shared_ptr<HttpCall> Fetch(HttpRequest request) {
        // A bare path goes to the fixture's listener; a full address is left as it is.
        if (!request.url.starts_with("http")) request.url = Address(m_listener.Port()) + request.url;
        return Finish(m_http.Send(std::move(request)));
    }
    static std::string Address(int port) { return "http://127.0.0.1:" + std::to_string(port); }

    // Echoes, but for a few paths.
    HttpListener m_listener{[this](const HttpListener::Request& request) -> HttpListener::Response {
        if (request.path == "/missing") return {.status = 404, .body = "not here"};
        // Longer than the ten frames of the timeout test take, so the answer can't get in before
        // the timeout.
        if (request.path == "/slow") std::this_thread::sleep_for(std::chrono::milliseconds(300));
        return {.body = request.method + " " + request.path + " " + request.query + " " +
                        request.header("Authorization") + " " + request.header("Content-Type") + " " +
                        request.header("X-Empty-Line") + " " + request.body};
    }};
    World m_world;
    // Must stay below m_world, which owns the service.
    Http& m_http = m_world.Service<Http>();
};

TEST_F(HttpTest, AGetIsAnsweredWithHeadersAndAStatusLine) {
    const auto call = Fetch({.url = "/time?zone=utc", .user = "app", .password = "secret"});
    EXPECT_EQ(call->Status(), 200);
    EXPECT_EQ(call->Error(), "");
    // Basic is followed by the base64 form of user, colon and password.
    EXPECT_THAT(call->Body(), HasSubstr("GET /time zone=utc Basic YXBwOnNlY3JldA=="));
    // The status line is kept among the headers under the name STATUS.
    EXPECT_EQ(call->Headers().At("STATUS"), "HTTP/1.1 200 OK");
    EXPECT_EQ(call->Headers().At("Content-Type"), "application/json");
}

TEST_F(HttpTest, ABodyIsPostedAndAnAnswerIsUnpackedWhoeverAskedForGzip) {
    const HttpBody json = JsonBody(ValueMap{{"coins", 5}});
    // The caller asks for gzip itself here, and must still get a readable body. The header that
    // tells of the packing stays, and is found whatever its case.
    const auto call = Fetch({.url = "/save",
                             .headers = {{"Content-Type", json.contentType}, {"Accept-Encoding", "gzip"}},
                             .body = json.bytes});
    EXPECT_THAT(call->Body(),
                testing::AllOf(HasSubstr("POST /save"), HasSubstr("application/json"), HasSubstr("{\"coins\":5}")));
    EXPECT_EQ(call->Header("content-encoding"), "gzip");
}

TEST_F(HttpTest, AFormWithFilesArrivesAsItWasSent) {
    // The length is given because the content starts with a zero byte; without it the text would
    // end up empty.
    const HttpBody form = MultipartBody({{"stage", "1"}}, {{"file", "run", std::string("\0ghost", 6)}});
    const auto call = Fetch({.url = "/replay", .headers = {{"Content-Type", form.contentType}}, .body = form.bytes});
    EXPECT_EQ(call->Status(), 200);
    // The echo puts the body last, so the end of the answer must match byte for byte, zero byte
    // included.
    EXPECT_THAT(call->Body(), testing::EndsWith(form.bytes));
}

// As on the main thread, which comes to it when nobody waits for the answer any more.
TEST_F(HttpTest, ARequestCanStillBeReadWhenItsCallHasEnded) {
    // Declared before the listener, whose handler writes to it, so it outlives the listener.
    HttpListener::Request kept;
    HttpListener listener([&](const HttpListener::Request& request) -> HttpListener::Response {
        kept = request;
        return {};
    });
    ASSERT_TRUE(listener.Start());
    // Too long for a string's built-in buffer, so a copy that merely pointed into the ended call
    // would not go unnoticed easily.
    const std::string longValue(100, 'x');
    Fetch({.url = Address(listener.Port()), .headers = {{"X-Call", longValue}}});
    listener.Stop();
    EXPECT_EQ(kept.header("x-call"), longValue);
    EXPECT_EQ(kept.header("X-Other"), "");
}

TEST_F(HttpTest, AnErrorStatusIsAnErrorText) {
    const auto call = Fetch({.url = "/missing"});
    EXPECT_EQ(call->Status(), 404);
    // An error status fills in the error text but doesn't take the body away.
    EXPECT_EQ(call->Error(), "HTTP/1.1 404 Not Found");
    EXPECT_EQ(call->Body(), "not here");
}

TEST_F(HttpTest, ADeadHostIsAnError) {
    // The port is read before Stop, while the listener still has one. Status 0 then means that no
    // answer came at all.
    const int port = m_listener.Port();
    m_listener.Stop();
    const auto call = Fetch({.url = Address(port)});
    EXPECT_EQ(call->Status(), 0);
    EXPECT_THAT(call->Error(), HasSubstr("connect"));
}

// What a frame costs, on a busy machine too: how often its thread had to wait for something, and its own work.
struct Cost {
    long waits = 0;
    double milliseconds = 0;
    std::chrono::steady_clock::time_point at = std::chrono::steady_clock::now();
    // Counts for the calling thread only, so work done on other threads isn't charged to the
    // frame. ru_nvcsw counts the times the thread gave up the processor to wait, not the times it
    // was pushed off. Two seconds and 500,000 ns become 2000.5 ms.
    static Cost Now() {
        rusage usage{};
        getrusage(RUSAGE_THREAD, &usage);
        timespec time{};
        clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
        return {usage.ru_nvcsw, time.tv_sec * 1e3 + time.tv_nsec * 1e-6};
    }
};

// Accepts, sends the text piece by piece with a pause between, and never hangs up.
class BadServer {
public:
    BadServer(bool accepts, std::string text, size_t piece, std::chrono::milliseconds pause) {
        if (!accepts) {  // whoever comes after these finds no room
            for (int& client : m_clients) {
                // Non-blocking, so connect returns at once even when the queue is full. The
                // connections are never accepted and keep their places until the destructor closes
                // them.
                client = socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK, 0);
                connect(client, m_socket.Address(), sizeof(sockaddr_in));
            }
            return;
        }
        // Copies the arguments, since the thread runs on after the constructor has returned.
        m_thread = std::thread([=, this, text = std::move(text)] {
            const int client = m_socket.Accept();
            for (size_t sent = 0; sent < text.size() && !m_isOver; sent += piece) {
                // MSG_NOSIGNAL turns a client that hung up into an error here; without it SIGPIPE
                // could end the test program.
                if (send(client, text.data() + sent, std::min(piece, text.size() - sent), MSG_NOSIGNAL) < 0) break;
                std::this_thread::sleep_for(pause);
            }
            while (!m_isOver) std::this_thread::sleep_for(std::chrono::milliseconds(1));
            close(client);
        });
    }
    ~BadServer() {
        // The flag goes first so that the loops end, then Stop gets the thread out of Accept. The
        // join must come before the members go, and a std::thread destroyed while joinable ends
        // the program.
        m_isOver = true;
        m_socket.Stop();
        if (m_thread.joinable()) m_thread.join();
        for (const int client : m_clients) {
            // The array starts as zeros, so 0 marks a place that was never used.
            if (client) close(client);
        }
    }
    int Port() const { return m_socket.Port(); }

private:
    LoopbackSocket m_socket{0};
    int m_clients[3] = {};
    std::atomic<bool> m_isOver = false;
    std::thread m_thread;
};

// Puts the client before seven kinds of bad server and measures the frames one by one. A call may
// take long or fail, but sending it, stepping it and dropping it must each stay short for the
// thread that does so.
TEST_F(HttpTest, NoServerHoldsUpAFrame) {
    const std::string head = "HTTP/1.1 200 OK\r\n\r\n",
                      longHead = "HTTP/1.1 200 OK\r\nContent-Length: 100000000\r\n\r\n";
    const std::chrono::milliseconds soon{0}, late{20};
    // With one byte each 20 ms, the 19 bytes of the slow head take about 380 ms. The large server
    // announces 100 MB but stops after the first MiB, and the endless one names no length at all.
    BadServer full(false, "", 1, soon), silent(true, "", 1, soon), slow(true, head, 1, late),
        large(true, longHead + std::string(1 << 20, 'x'), 1 << 20, soon),
        endless(true, head + std::string(100'000'000, 'x'), 1 << 20, soon);
    // Read before Stop: an address on this machine where nobody listens any more.
    const int refusing = m_listener.Port();
    m_listener.Stop();
    Fetch({.url = Address(refusing)});  // the library wakes up
    for (const auto& [name, url] :
         std::vector<std::pair<std::string, std::string>>{{"refuses", Address(refusing)},
                                                          {"has no room", Address(full.Port())},
                                                          {"is silent", Address(silent.Port())},
                                                          {"sends byte by byte", Address(slow.Port())},
                                                          {"threatens with 100 MB", Address(large.Port())},
                                                          {"sends 100 MB", Address(endless.Port())},
                                                          {"has no name", "http://nobody.invalid/"}}) {
        std::chrono::duration<double> longestWait{0};
        double longest = 0;
        // Measures one piece of work. Wall time counts only if the thread waited of its own accord
        // in between, so being pushed aside on a busy machine doesn't fail the test; processor
        // time counts in each case.
        const auto frame = [&](const std::function<void()>& work) {
            const Cost before = Cost::Now();
            work();
            const Cost after = Cost::Now();
            if (after.waits > before.waits)
                longestWait = std::max<decltype(longestWait)>(longestWait, after.at - before.at);
            longest = std::max(longest, after.milliseconds - before.milliseconds);
        };
        std::shared_ptr<HttpCall> call;
        // The timeout of 4 s is used up after 200 frames of 0.02 s, well within the 1000 that the
        // loop allows.
        frame([&] { call = m_http.Send({.url = url, .timeout = 4}); });
        int frames = 0;
        for (; frames < 1000 && !call->IsDone(); ++frames) {
            frame([&] { m_world.Frame(0.02); });
            // Outside the measured frame, so this sleep isn't taken for a wait.
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
        // A second call is dropped after one frame, most likely still under way. Letting go of it
        // must not wait for the server either.
        frame([&] { call = m_http.Send({.url = url}); });
        frame([&] { m_world.Frame(0.02); });
        frame([&] { call = nullptr; });                // nobody wants it any more
        EXPECT_LT(longestWait.count(), 0.25) << name;  // s; a lock shared with the other thread takes none of that
        EXPECT_LT(longest, 50) << name;  // ms of work; the system counts packets that it takes in for others, too
    }
}

TEST_F(HttpTest, ASilentHostTimesOutOnTheGamesRealClock) {
    const auto call = m_http.Send({.url = Address(m_listener.Port()) + "/slow", .timeout = 1});
    // The game stands still, yet the timeout must go on counting.
    m_world.SetTimeScale(0);
    // Nine frames make 0.9 s, below the timeout of 1 s; the next one brings it to 1.1 s.
    for (int i = 0; i < 9; ++i) m_world.Frame(0.1);
    EXPECT_FALSE(call->IsDone());
    m_world.Frame(0.2);
    EXPECT_TRUE(call->IsDone());
    EXPECT_EQ(call->Error(), "Request timeout");
}

TEST_F(HttpTest, AHeaderCantSmuggleInAnother) {
    // The echo includes X-Empty-Line but not X-Name, so a yes in the answer would mean that the
    // line break had started a second header.
    const auto call = Fetch({.url = "/", .headers = {{"X-Name", "a\r\nX-Empty-Line: yes"}}});
    EXPECT_THAT(call->Body(), testing::Not(HasSubstr("yes")));
}

TEST_F(HttpTest, WebPagesCantReachTheListener) {
    // Browsers add an Origin to requests that a page makes to another site, so its presence is
    // enough for a refusal.
    EXPECT_EQ(Fetch({.url = "/", .headers = {{"Origin", "https://example.org"}}})->Status(), 403);
    EXPECT_EQ(Fetch({.url = "/", .headers = {{"Host", "example.org"}}})->Status(), 403);
    EXPECT_EQ(Fetch({.url = "/", .headers = {{"Host", "localhost:80"}}})->Status(), 200);
}

TEST_F(HttpTest, NoClientFillsTheListenersMemoryOrHoldsItsEnd) {
    // The body has 5,242,880 bytes and must be answered with 413, not dropped without a word.
    EXPECT_EQ(Fetch({.url = "/", .method = "POST", .body = std::string(5 << 20, ' ')})->Status(), 413);

    // Opens a plain socket and sends only the start of a request, which the client class would not
    // do. The caller has to close it.
    const auto call = [this](const std::string& start) {
        const int client = socket(AF_INET, SOCK_STREAM, 0);
        sockaddr_in address{.sin_family = AF_INET,
                            .sin_port = htons(static_cast<uint16_t>(m_listener.Port())),
                            .sin_addr = {htonl(INADDR_LOOPBACK)},
                            .sin_zero = {}};
        EXPECT_EQ(connect(client, reinterpret_cast<const sockaddr*>(&address), sizeof address), 0);
        EXPECT_GT(send(client, start.data(), start.size(), 0), 0);
        return client;
    };
    // The empty line that ends the headers never comes.
    const int endless = call("GET / HTTP/1.1\r\n");
    const std::string header = "X-More: " + std::string(4000, 'x') + "\r\n";
    // Each header adds 4010 bytes. The loop ends when the listener hangs up and send fails; the
    // bound of 64 MiB is there so that it ends in any case.
    size_t sent = 0;
    while (sent < (64 << 20) && send(endless, header.data(), header.size(), MSG_NOSIGNAL) > 0) sent += header.size();
    EXPECT_LT(sent, size_t{16} << 20);  // with what lies in the sockets
    close(endless);

    std::vector<int> silent;  // half a request each, and never more
    for (int i = 0; i < 70; ++i) {
        silent.push_back(call("POST /"));
        std::this_thread::sleep_for(std::chrono::milliseconds(1));  // the queue at the door is short
    }
    const auto asked = std::chrono::steady_clock::now();
    // All 70 are still connected at this point, so a proper request must get through beside them,
    // and within 2 s.
    EXPECT_EQ(Fetch({.url = "/"})->Status(), 200);
    EXPECT_LT(std::chrono::steady_clock::now() - asked, std::chrono::seconds(2));
    for (const int one : silent) close(one);

    const int client = call("POST /");
    // Time for the listener to take the connection in, so that Stop meets a client in the middle
    // of its request.
    std::this_thread::sleep_for(std::chrono::milliseconds(50));
    const auto before = std::chrono::steady_clock::now();
    m_listener.Stop();
    // Stop may not wait for the rest of a request that isn't coming.
    EXPECT_LT(std::chrono::steady_clock::now() - before, std::chrono::seconds(2));
    close(client);
}

TEST_F(HttpTest, AnUnknownCertificateIsRefused) {
    EVP_PKEY* key = EVP_EC_gen("P-256");
    X509* certificate = X509_new();
    ASN1_INTEGER_set(X509_get_serialNumber(certificate), 1);
    X509_gmtime_adj(X509_getm_notBefore(certificate), 0);
    // Valid from now on for an hour, so the dates give no cause for refusal.
    X509_gmtime_adj(X509_getm_notAfter(certificate), 3600);
    X509_set_pubkey(certificate, key);
    // The name matches the address asked for below, which leaves the unknown signer as the reason.
    X509_NAME_add_entry_by_txt(X509_get_subject_name(certificate), "CN", MBSTRING_ASC,
                               reinterpret_cast<const unsigned char*>("127.0.0.1"), -1, -1, 0);
    // Issuer and subject are the same: the certificate signs itself. The name must be set before
    // it is copied here.
    X509_set_issuer_name(certificate, X509_get_subject_name(certificate));
    // Comes last, since the signature covers the fields set above.
    X509_sign(certificate, key, EVP_sha256());
    httplib::SSLServer server(certificate, key);
    server.Get(
        "/", [](const httplib::Request&, httplib::Response& response) { response.set_content("hello", "text/plain"); });
    // Binding first makes the port known before the thread starts to listen.
    const int port = server.bind_to_any_port("127.0.0.1");
    std::thread thread([&] { server.listen_after_bind(); });
    while (!server.is_running()) std::this_thread::yield();

    const auto call = Fetch({.url = "https://127.0.0.1:" + std::to_string(port)});
    EXPECT_EQ(call->Status(), 0);
    EXPECT_THAT(call->Error(), HasSubstr("certificate"));

    server.stop();
    // The thread uses the server and must be over before this function leaves.
    thread.join();
    X509_free(certificate);
    EVP_PKEY_free(key);
}

TEST_F(HttpTest, AMadeUpAnswerComesAFrameLater) {
    // Answers from the function and not from the network, so the address is never contacted.
    m_http.AnswerAll([](const HttpRequest& request) { return Http::Answer{.status = 500, .body = request.url}; });
    const auto call = m_http.Send({.url = "https://example.org/api"});
    // Even an answer that is ready at once waits for the next frame, so callers meet the same
    // order as with a real server.
    EXPECT_FALSE(call->IsDone());
    m_world.Frame(0.02);
    // The function gave only the number 500; the words of the status line are added to it.
    EXPECT_EQ(call->Error(), "HTTP/1.1 500 Internal Server Error");
    EXPECT_EQ(call->Body(), "https://example.org/api");
}

TEST(Http, ACallIsAbortedWhenReleasedAndMayOutliveItsWorld) {
    std::shared_ptr<HttpCall> late;
    {
        World world;
        // The result is dropped at once, so nobody holds this call when the frame runs.
        world.Service<Http>().Send({.url = "http://127.0.0.1:9"});
        world.Frame(0.02);
        late = world.Service<Http>().Send({.url = "http://127.0.0.1:9"});
    }
    // The world ended before the call did. The object can still be asked, and says it isn't done.
    EXPECT_FALSE(late->IsDone());
}

TEST(HttpBody, AFormHoldsItsFieldsAndFiles) {
    const HttpBody body =
        MultipartBody({{"hash", "2F-A0"}}, {{"file", "a\"b", std::string("\0\r\nmonster-trucks-form", 22)}});
    // The boundary is read back from the content type, since the test can't know it beforehand.
    const std::string boundary = body.contentType.substr(body.contentType.find('=') + 1);
    // A quote in the file name becomes %22, as a plain one would end the name early. The zero byte
    // and the line break in the content pass unchanged.
    EXPECT_EQ(body.bytes, "--" + boundary + "\r\nContent-Disposition: form-data; name=\"hash\"\r\n\r\n2F-A0\r\n--" +
                              boundary +
                              "\r\nContent-Disposition: form-data; name=\"file\"; filename=\"a%22b\"\r\n"
                              "Content-Type: application/octet-stream\r\n\r\n" +
                              std::string("\0\r\nmonster-trucks-form", 22) + "\r\n--" + boundary + "--\r\n");
    // The file contains monster-trucks-form, so a boundary of just that text could be mistaken for
    // content; more has to follow it.
    EXPECT_GT(boundary.size(), std::string("monster-trucks-form").size());
    // A space becomes %20 and not a plus sign, and ü is escaped as its two UTF-8 bytes.
    EXPECT_EQ(FormBody({{"a b", "1&2"}, {"c", "ü"}}).bytes, "a%20b=1%262&c=%C3%BC");
}

}  // namespace
