#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "engine/base/Json.h"
#include "engine/net/Http.h"
#include "foundation/VorlaSingleton.h"
#include "platform/core/LogWrapper.h"

// Requests to JSON services outside the game's own backend, as routines that
// the caller starts on a component of its own: one request, one answer.
//
//   StartRoutine(RestService::Post<Ranks>(address, ToValue(question), [this](const auto& response) {
//       if (response.Success) Show(response.ResultObject);
//   }));
//
// Whatever doesn't decode is noted in the log and counts as no answer.

using RestHeaders = std::optional<HttpHeaders>;  // none: none at all, not even the content type

namespace rest {

struct Habits {
    void (*log)(const std::string& component, const std::string& message);
    bool logsGets, readsErrorBodies;
};
using OnText = std::function<void(bool isDone, const std::string& text)>;

Routine Get(Habits habits, std::string uri, RestHeaders headers, OnText onEnd);
Routine Post(Habits habits, std::string path, Value payLoad, RestHeaders headers, OnText onEnd);
void LogRequestDetails(Habits habits, const std::string& path, const Value& payLoad, const RestHeaders& headers);
void ReadAnswer(const Type& type, void* answer, const std::string& text);

}  // namespace rest

template <class Self>
class RestRoutines : public VorlaSingleton<Self> {
public:
    template <class T>
    struct ServerResponse {
        bool Success = false;  // the transport had no error
        T ResultObject{};
    };

    // Whether there is nothing to add: no headers, or one of them has that value.
    static bool IsNullOrEmpty(const RestHeaders& dictionary, std::string_view value);
    static std::string FormatQueryParametersString(const ValueMap& parameters);  // "?a=1&b=", or nothing

    template <class T>
    static Routine GetRequest(const std::string& uri, const ValueMap& parameters,
                              std::function<void(const T&)> complete, RestHeaders authHeader = {}) {
        return rest::Get(Self::k_habits, uri + FormatQueryParametersString(parameters), std::move(authHeader),
                         [complete = std::move(complete)](bool, const std::string& text) {
                             if (complete) complete(Decode<T>(text));
                         });
    }
    // Without a payload nothing is sent, and nobody called.
    template <class T>
    static Routine Post(const std::string& path, const Value& payLoad,
                        std::function<void(const ServerResponse<T>&)> onComplete, RestHeaders authHeader = {}) {
        return rest::Post(Self::k_habits, path, payLoad, std::move(authHeader),
                          [onComplete = std::move(onComplete)](bool isDone, const std::string& text) {
                              if (onComplete) onComplete({isDone, Decode<T>(text)});
                          });
    }

private:
    template <class T>
    static T Decode(const std::string& text) {
        T answer{};
        if (!text.empty()) rest::ReadAnswer(TypeOf<T>(), &answer, text);
        return answer;
    }
};

class RestService : public RestRoutines<RestService> {
public:
    static constexpr rest::Habits k_habits{&LogWrapper::Log, false, false};
    FIELDS_AFTER(Component)
};

// The same for services that are still being connected: it says what it sends, and shows what a refusal says.
namespace Code::Vorla {

class LogWrapper : public VorlaSingleton<LogWrapper> {
public:
    bool m_enableDebugPrints = false;
    FIELDS_AFTER(Component, m_enableDebugPrints)

    static void Log(const std::string& component, const std::string& message);
};

class RestService : public RestRoutines<RestService> {
public:
    static constexpr rest::Habits k_habits{&LogWrapper::Log, true, true};
    FIELDS_AFTER(Component)

    static void LogRequestDetails(const std::string& path, const Value& payLoad, const RestHeaders& authHeader) {
        rest::LogRequestDetails(k_habits, path, payLoad, authHeader);
    }
};

}  // namespace Code::Vorla
