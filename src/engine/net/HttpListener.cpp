#include "engine/net/HttpListener.h"

#include <httplib.h>

#include <thread>

#include "engine/base/Log.h"

namespace {

constexpr const char* k_thisMachine = "127.0.0.1";

// Web pages can make a browser talk to this machine. They give themselves away:
// by the name they think it has, or by saying where they come from.
bool IsFromWebPage(const httplib::Request& request) {
    std::string host = request.get_header_value("Host");
    host.erase(std::min(host.rfind(':'), host.size()));
    return request.has_header("Origin") || (host != k_thisMachine && host != "localhost");
}

}  // namespace

class HttpListener::Server {
public:
    httplib::Server m_http;
    std::thread m_thread;
};

HttpListener::HttpListener(Handler handler) : m_handler(std::move(handler)) {}

HttpListener::~HttpListener() {
    Stop();
}

bool HttpListener::Start(int port) {
    Stop();
    m_server = std::make_unique<Server>();
    httplib::Server& http = m_server->m_http;
    http.new_task_queue = [] { return new httplib::ThreadPool(4); };
    http.set_keep_alive_timeout(1);  // s; stopping waits for it
    http.set_pre_routing_handler([this](const httplib::Request& request, httplib::Response& response) {
        if (IsFromWebPage(request)) {
            response.status = 403;
            return httplib::Server::HandlerResponse::Handled;
        }
        return httplib::Server::HandlerResponse::Unhandled;
    });
    const auto answer = [this](const httplib::Request& request, httplib::Response& response) {
        const size_t question = request.target.find('?');
        const Response ours =
            m_handler({.method = request.method,
                       .path = request.path,
                       .query = question == std::string::npos ? "" : request.target.substr(question + 1),
                       .body = request.body,
                       .header = [&](const std::string& name) { return request.get_header_value(name); }});
        response.status = ours.status;
        response.set_content(ours.body, ours.contentType);
    };
    http.Get(".*", answer);
    http.Post(".*", answer);
    http.Put(".*", answer);
    http.Delete(".*", answer);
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
    m_server->m_http.stop();
    m_server->m_thread.join();
    m_server.reset();
    m_port = 0;
}
