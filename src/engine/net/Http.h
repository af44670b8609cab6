#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/OrderedMap.h"
#include "engine/base/Value.h"

class World;

using HttpHeaders = OrderedMap<std::string, std::string>;

struct HttpRequest {
    std::string url;
    std::string method = {};  // GET without a body, POST with one
    HttpHeaders headers = {};
    std::optional<std::string> body = {};
    std::string user = {}, password = {};  // Basic authorisation
    double timeout = 30;                   // s of real time, for the whole answer
    size_t largestAnswer = 512 << 10;      // bytes; a longer one is an error, for it is read within a frame
};

// Bodies with the content type that belongs to them.
struct HttpBody {
    std::string contentType, bytes;
};
struct HttpFile {
    std::string field, fileName, bytes;
};
HttpBody JsonBody(const Value& value);
HttpBody FormBody(const OrderedMap<std::string, std::string>& fields);
HttpBody MultipartBody(const OrderedMap<std::string, std::string>& fields, const std::vector<HttpFile>& files);

// A request on its way. It is aborted when the last reference to it goes.
class HttpCall {
public:
    virtual ~HttpCall() = default;
    virtual bool IsDone() const = 0;

    // Once it is done:
    int Status() const { return m_status; }                   // 0 when nobody answered
    const std::string& Error() const { return m_error; }      // also of answers from 400 on; empty is success
    const HttpHeaders& Headers() const { return m_headers; }  // "Content-Type", and "HTTP/1.1 200 OK" under "STATUS"
    std::string Header(std::string_view name) const;          // in any case; empty when there is none
    const std::string& Body() const { return m_body; }        // text or bytes; Texture::LoadImage takes a picture

protected:
    friend class Http;
    int m_status = 0;
    std::string m_error, m_body;
    HttpHeaders m_headers;
};

// Sends requests and never holds up a frame: `world.Service<Http>()`.
//
//   const auto call = http.Send({.url = address});
//   co_await Until([&] { return call->IsDone(); });
class Http {
public:
    explicit Http(World& world);
    ~Http();
    Http(const Http&) = delete;
    Http& operator=(const Http&) = delete;

    std::shared_ptr<HttpCall> Send(HttpRequest request);

    // What a test answers in place of the network, one frame later. An answer
    // with status 0 is a lost connection.
    struct Answer {
        int status = 200;
        std::string body = {};
        HttpHeaders headers = {};
    };
    void AnswerAll(std::function<Answer(const HttpRequest&)> answer) { m_answer = std::move(answer); }

    // Without a network nobody can be reached.
    void SetOnline(bool isOnline) { m_isOnline = isOnline; }
    // "http://NAME/…" leads to a server on this machine. Its address is asked for with each request.
    void NameServer(const std::string& name, std::function<std::string()> address) {
        m_servers[name] = std::move(address);
    }
    // Whether nobody on the way can read along: encrypted, or on this machine.
    bool IsPrivate(std::string_view url) const;

private:
    class Line;  // curl's side
    class RealCall;
    class MadeUpCall;
    void Update();

    World& m_world;
    std::shared_ptr<Line> m_line;
    std::function<Answer(const HttpRequest&)> m_answer;
    std::vector<std::weak_ptr<MadeUpCall>> m_madeUp;
    OrderedMap<std::string, std::function<std::string()>> m_servers;
    bool m_isOnline = true;
};
