#pragma once

#include "engine/base/Log.h"
#include "platform/backend/services/RestService.h"

// Bases for the client of a JSON service, which says where it is and who asks:
//
//   class NewsClient : public VorlaServer<NewsClient> {
//       std::string GetProductionServerBaseAddress() override { return AppSettings::Get().m_newsUrl; }
//       std::string GetAuthUser() override { return "user:" + AppSettings::Get().m_newsPassword; }
//   };
//   Post<News>(ToValue(question), "news/v1/latest", [this](bool isDone, const News& news) { … });
//
// Both calls throw when the credentials are missing, or would travel for everybody to read.

ENUM(ServerEnvironments, Dev, Local, Production)

namespace rest {
std::string LocalServerUrl();      // a server that somebody develops on this machine
std::string ServiceCredentials();  // "name:password"
// One header, "Authorization", made of "name:password".
HttpHeaders BasicAuthorisation(const std::string& user);
// Throws what is wrong with sending them there.
void CheckCredentials(const std::string& url, const std::string& user);
}  // namespace rest

template <class T>
class RestClient : public VorlaSingleton<T> {
public:
    HttpHeaders FormatAuthHeader() { return rest::BasicAuthorisation(GetAuthUser()); }

    template <class Answer>
    void Post(const Value& request, const std::string& endpoint,
              std::function<void(bool isDone, const Answer& answer)> onComplete) {
        Start(T::k_postProblem, endpoint, [&](const std::string& url) {
            return RestService::Post<Answer>(
                url, request,
                [onComplete = std::move(onComplete)](const RestService::ServerResponse<Answer>& response) {
                    onComplete(response.Success, response.ResultObject);
                },
                FormatAuthHeader());
        });
    }
    template <class Answer>
    void GetRequest(const ValueMap& parms, const std::string& endpoint,
                    std::function<void(const Answer& answer)> onComplete) {
        Start(T::k_getProblem, endpoint, [&](const std::string& url) {
            return RestService::GetRequest<Answer>(url, parms, std::move(onComplete), FormatAuthHeader());
        });
    }

protected:
    virtual std::string GetLocalServerBaseAddress() { return rest::LocalServerUrl(); }
    virtual std::string GetDevServerBaseAddress() { return {}; }
    virtual std::string GetProductionServerBaseAddress() { return {}; }  // the one that is asked
    virtual std::string GetAuthUser() { return rest::ServiceCredentials(); }

private:
    template <class Make>
    void Start(const char* problem, const std::string& endpoint, const Make& make) {
        try {
            const std::string url = static_cast<T*>(this)->GetEndpointServerUrl(endpoint);
            rest::CheckCredentials(url, GetAuthUser());
            this->StartRoutine(make(url));
        } catch (const std::exception& error) {
            LogError(std::string(problem) + error.what());
            throw;
        }
    }
};

template <class T>
class VorlaServer : public RestClient<T> {
public:
    static constexpr const char* k_postProblem = "Problem performing Post Request. Reason: ";
    static constexpr const char* k_getProblem = "Problem performing Get Request. Reason: ";

    ServerEnvironments SelectedServer() const { return m_selectedServer; }
    void SetSelectedServer(ServerEnvironments server) { m_selectedServer = server; }
    std::string GetEndpointServerUrl(const std::string& endpoint) {
        return GetEndpointUrl(this->GetProductionServerBaseAddress(), endpoint);
    }
    static std::string GetEndpointUrl(const std::string& server, const std::string& endpoint) {
        const std::string url = server + "/" + endpoint;
        LogInfo("Server Url: " + url);
        return url;
    }

private:
    ServerEnvironments m_selectedServer = ServerEnvironments::Dev;  // told to whoever asks; it leads nowhere else
};

template <class T>
class VorlaCloudServices : public RestClient<T> {
public:
    static constexpr const char* k_postProblem = "Problem posting for Date Rates. Reason: ";
    static constexpr const char* k_getProblem = "Problem doing a get request for Data Rates. Reason: ";

    std::string GetEndpointServerUrl(const std::string& endpoint) {
        return this->GetProductionServerBaseAddress() + "/" + endpoint;
    }
};
