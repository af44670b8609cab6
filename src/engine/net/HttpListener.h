#pragma once

#include <functional>
#include <memory>
#include <string>

// Answers HTTP requests of programs on this very machine: the automation
// server, the servers that the phone plays, and what tests need on the other end of a wire.
class HttpListener {
public:
    struct Request {
        std::string method, path;  // "/session", without what follows a "?"
        std::string query, body;
        std::function<std::string(const std::string& name)> header;
        std::function<bool()> isClientThere;  // for answers that take long; only while the handler runs
    };
    struct Response {
        int status = 200;
        std::string body = {};
        std::string contentType = "application/json";
    };
    // Called on threads of the listener's own, several at a time; it may wait
    // there for the main thread.
    using Handler = std::function<Response(const Request&)>;

    // Each client that waits for its answer holds a thread; starting and ending them takes time.
    explicit HttpListener(Handler handler, size_t threads = 32);
    ~HttpListener();  // waits for requests that are being answered

    // 0 takes any free port. False, with the reason in the log, when it can't.
    bool Start(int port = 0);
    void Stop();
    int Port() const { return m_port; }

private:
    class Server;
    Handler m_handler;
    size_t m_threads;
    std::unique_ptr<Server> m_server;
    int m_port = 0;
};
