#include "engine/net/HttpListener.h"

#include <httplib.h>
#include <poll.h>
#include <sys/socket.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <mutex>
#include <set>
#include <thread>

#include "engine/base/Log.h"

namespace {

using Clock = std::chrono::steady_clock;

constexpr const char* k_thisMachine = "127.0.0.1";
constexpr auto k_patience = std::chrono::seconds(5);  // for a whole request to come in, and for its answer to leave
constexpr auto k_crowdedPatience = std::chrono::milliseconds(100);  // for the request, while others wait for a thread
constexpr size_t k_largestBody = 4 << 20, k_largestHead = 64 << 10;

// Web pages can make a browser talk to this machine. They give themselves away:
// by the name they think it has, or by saying where they come from.
bool IsFromWebPage(const httplib::Request& request) {
    std::string host = request.get_header_value("Host");
    host.erase(std::min(host.rfind(':'), host.size()));
    return request.has_header("Origin") || (host != k_thisMachine && host != "localhost");
}

// The library's own connections grant every single byte some seconds, so that a
// slow client could hold a thread, and with it the game's end, for ever. Nor do
// they mind headers without an end.
class Connection : public httplib::Stream {
public:
    Connection(int socket, const std::atomic<int>& waiting) : m_socket(socket), m_waiting(waiting) {}

    bool is_readable() const override { return WaitFor(POLLIN); }
    bool is_writable() const override { return WaitFor(POLLOUT); }
    ssize_t read(char* to, size_t size) override {
        if (m_next == m_end) {
            if (!is_readable()) return -1;
            const ssize_t count = recv(m_socket, m_block, sizeof m_block, 0);
            if (count <= 0) return count;
            for (ssize_t i = 0; m_endOfHead < k_endOfHead.size() && i < count; ++i) {
                m_endOfHead = m_block[i] == k_endOfHead[m_endOfHead] ? m_endOfHead + 1 : m_block[i] == '\r' ? 1 : 0;
                if (++m_headSize > k_largestHead) return -1;
            }
            m_next = m_block, m_end = m_block + count;
        }
        size = std::min(size, static_cast<size_t>(m_end - m_next));
        std::copy_n(m_next, size, to);
        m_next += size;
        return static_cast<ssize_t>(size);
    }
    ssize_t write(const char* from, size_t size) override {
        if (!std::exchange(m_isAnswering, true)) m_due = Clock::now() + k_patience;
        return is_writable() ? send(m_socket, from, size, MSG_NOSIGNAL | MSG_DONTWAIT) : -1;
    }
    void get_remote_ip_and_port(std::string& ip, int&) const override { ip = k_thisMachine; }
    void get_local_ip_and_port(std::string& ip, int&) const override { ip = k_thisMachine; }
    socket_t socket() const override { return m_socket; }

    bool IsClientThere() const {
        pollfd one{m_socket, POLLRDHUP, 0};
        return poll(&one, 1, 0) == 0;
    }

private:
    bool WaitFor(short event) const {
        while (true) {
            const auto now = Clock::now();
            const bool isInTheWay = !m_isAnswering && m_waiting > 0 && now > m_start + k_crowdedPatience;
            if (now >= m_due || isInTheWay) return false;
            const auto left = std::chrono::ceil<std::chrono::milliseconds>(m_due - now);
            pollfd one{m_socket, event, 0};
            if (poll(&one, 1, static_cast<int>(std::min(left, k_crowdedPatience).count())) > 0) return true;
        }
    }

    int m_socket;
    const std::atomic<int>& m_waiting;  // connections without a thread
    Clock::time_point m_start = Clock::now(), m_due = m_start + k_patience;
    static constexpr std::string_view k_endOfHead = "\r\n\r\n";
    size_t m_headSize = 0, m_endOfHead = 0;  // bytes so far, and how many of those that end it were the last ones
    bool m_isAnswering = false;
    char m_block[4096];
    const char *m_next = m_block, *m_end = m_block;  // what is left of the block
};

// The library would take a form with files apart instead of handing it over as
// it came. It knows one by small letters only, which no reader of the type minds.
void KeepWhole(httplib::Request& request) {
    const auto type = request.headers.find("Content-Type");
    if (type != request.headers.end() && type->second.starts_with("multipart/")) type->second.front() = 'M';
}

thread_local const Connection* g_connection = nullptr;  // that this thread serves

// Knows how many connections wait for one.
class Threads : public httplib::ThreadPool {
public:
    Threads(size_t count, std::atomic<int>& waiting) : ThreadPool(count), m_waiting(waiting) {}
    void enqueue(std::function<void()> serve) override {
        ++m_waiting;
        ThreadPool::enqueue([&waiting = m_waiting, serve = std::move(serve)] {
            --waiting;
            serve();
        });
    }

private:
    std::atomic<int>& m_waiting;
};

}  // namespace

class HttpListener::Server : public httplib::Server {
public:
    std::thread m_thread;
    std::atomic<int> m_waiting = 0;

    // Answers still leave, but nobody is heard any more.
    void HangUp() {
        stop();
        const std::lock_guard lock(m_mutex);
        m_hasHungUp = true;
        for (const int socket : m_open) shutdown(socket, SHUT_RD);
    }

private:
    bool process_and_close_socket(socket_t socket) override {
        {
            const std::lock_guard lock(m_mutex);
            m_open.insert(socket);
            if (m_hasHungUp) shutdown(socket, SHUT_RD);
        }
        Connection connection(socket, m_waiting);
        g_connection = &connection;
        bool isClosed = false;
        const bool isAnswered = process_request(connection, true, isClosed, KeepWhole);
        const std::lock_guard lock(m_mutex);
        m_open.erase(socket);
        close(socket);
        return isAnswered;
    }

    std::mutex m_mutex;
    std::set<int> m_open;
    bool m_hasHungUp = false;
};

HttpListener::HttpListener(Handler handler, size_t threads) : m_handler(std::move(handler)), m_threads(threads) {}

HttpListener::~HttpListener() { Stop(); }

bool HttpListener::Start(int port) {
    Stop();
    m_server = std::make_unique<Server>();
    Server& http = *m_server;
    http.new_task_queue = [this, &http] { return new Threads(m_threads, http.m_waiting); };
    http.set_pre_routing_handler([](const httplib::Request& request, httplib::Response& response) {
        if (!IsFromWebPage(request)) return httplib::Server::HandlerResponse::Unhandled;
        response.status = 403;
        return httplib::Server::HandlerResponse::Handled;
    });
    const auto answer = [this](const httplib::Request& request, httplib::Response& response, std::string body) {
        const size_t question = request.target.find('?');
        const Response ours =
            m_handler({.method = request.method,
                       .path = request.path,
                       .query = question == std::string::npos ? "" : request.target.substr(question + 1),
                       .body = std::move(body),
                       .header =
                           [headers = request.headers](const std::string& name) {
                               const auto header = headers.find(name);
                               return header == headers.end() ? "" : header->second;
                           },
                       .isClientThere = [connection = g_connection] { return connection->IsClientThere(); }});
        response.status = ours.status;
        response.set_content(ours.body, ours.contentType);
    };
    // The library's own limit lets packed bodies pass, and those that don't tell their length.
    const auto readAndAnswer = [answer](const httplib::Request& request, httplib::Response& response,
                                        const httplib::ContentReader& read) {
        std::string body;
        const bool isRead = read([&](const char* data, size_t size) {
            if (body.size() + size > k_largestBody) return false;
            body.append(data, size);
            return true;
        });
        if (isRead)
            answer(request, response, std::move(body));
        else
            response.status = 413;
    };
    http.Get(".*",
             [answer](const httplib::Request& request, httplib::Response& response) { answer(request, response, {}); });
    http.Post(".*", readAndAnswer);
    http.Put(".*", readAndAnswer);
    http.Delete(".*", readAndAnswer);
    m_port = port ? (http.bind_to_port(k_thisMachine, port) ? port : -1) : http.bind_to_any_port(k_thisMachine);
    if (m_port <= 0) {
        LogError("Port " + std::to_string(port) + " is taken; nobody can listen there");
        m_server.reset();
        m_port = 0;
        return false;
    }
    m_server->m_thread = std::thread([&http] { http.listen_after_bind(); });
    while (!http.is_running()) std::this_thread::yield();  // stopping one that hasn't started would wait for ever
    return true;
}

void HttpListener::Stop() {
    if (!m_server) return;
    m_server->HangUp();
    m_server->m_thread.join();
    m_server.reset();
    m_port = 0;
}
