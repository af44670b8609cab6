#pragma once

#include <condition_variable>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "engine/net/HttpListener.h"

class Phone;

// The servers that the game talks to, played by this machine over real HTTP:
// http://phone/… leads here, for addresses in assets/data/settings.json. Other
// programs on this machine don't know the key that each real address begins with.
//
// What no service answers is a file: GET http://phone/api/x reads server/api/x.json
// in the phone's folder, else in assets/phone. "Server.Answer" of the phone's
// script makes it slow, silent or broken ("fail 503").
class PhoneServer {
public:
    using Request = HttpListener::Request;
    using Response = HttpListener::Response;
    using Handler = std::function<Response(const Request&)>;

    explicit PhoneServer(Phone& phone);
    ~PhoneServer();
    // Called on the main thread. A path that ends in "/" answers for all below it; the longest one counts.
    void Answer(const std::string& path, Handler handler) { m_handlers[path] = std::move(handler); }
    std::string Address();  // starts listening
    void Update();

private:
    struct Call {
        explicit Call(const Request& itsRequest) : request(itsRequest) {}
        Request request;
        Response response;
        bool isAnswered = false;
    };
    Response Wait(const Request& request);  // on a thread of the listener
    Response Respond(const Request& request);

    Phone& m_phone;
    std::map<std::string, Handler> m_handlers;
    std::mutex m_mutex;
    std::condition_variable m_answered;
    std::vector<std::shared_ptr<Call>> m_calls;  // not yet seen by the main thread
    bool m_isClosing = false;
    const std::string m_key;
    std::unique_ptr<HttpListener> m_listener;
};
