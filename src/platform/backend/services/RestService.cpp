/*
 * Sends single GET and POST requests to JSON services and hands the answer's text to a callback.
 * The typed templates in the header wrap these untyped routines, and Habits carries what differs
 * between the two services: where to log and how much. A routine sends first, then waits frame by
 * frame until the call is done, and calls back once.
 */
#include "platform/backend/services/RestService.h"

#include <algorithm>

#include "engine/base/Codes.h"
#include "engine/base/Log.h"
#include "engine/base/TextForms.h"
#include "platform/core/VorlaCore.h"

COMPONENT(RestService)
namespace Code::Vorla {
COMPONENT(LogWrapper)
}

namespace {

constexpr const char* k_json = "application/json";

bool HasNothingToAdd(const RestHeaders& headers, std::string_view value) {
    return !headers || std::ranges::any_of(*headers, [&](const auto& header) { return header.second == value; });
}

HttpHeaders WithContentType(const RestHeaders& headers) {
    HttpHeaders all = headers.value_or(HttpHeaders());
    // Headers with just an Authorization gain the JSON type. Missing headers stay missing, and a
    // content type set by the caller is kept.
    if (!HasNothingToAdd(headers, k_json) && !all.Find("Content-Type")) all["Content-Type"] = k_json;
    return all;
}

std::string ToLogText(const HttpHeaders& headers) {
    ValueMap shown;
    for (const auto& [name, value] : headers) {
        if (name != "Authorization") shown[name] = value;
    }
    return ToJson(shown);
}

}  // namespace

template <class Self>
bool RestRoutines<Self>::IsNullOrEmpty(const RestHeaders& dictionary, std::string_view value) {
    return HasNothingToAdd(dictionary, value);
}

template <class Self>
std::string RestRoutines<Self>::FormatQueryParametersString(const ValueMap& parameters) {
    std::string query;
    for (const auto& [key, value] : parameters) {
        // The first pair gets "?", later ones "&". Key and value are both escaped, so an "&"
        // inside a value can't start a new pair.
        query += (query.empty() ? "?" : "&") + ToUrl(key) + "=" + ToUrl(value.AsText());
    }
    return query;
}

// The member bodies above are visible only here, so both classes must be instantiated here to
// link; another Self would need its own line.
template class RestRoutines<RestService>;
template class RestRoutines<Code::Vorla::RestService>;

void rest::LogRequestDetails(Habits habits, const std::string& path, const Value& payLoad, const RestHeaders& headers) {
    habits.log("Post URL", path);
    if (!payLoad.IsNone()) habits.log("Post Body", ToJson(payLoad));
    habits.log("Post Header", ToLogText(headers.value_or(HttpHeaders())));
}

void rest::ReadAnswer(const Type& type, void* answer, const std::string& text) {
    try {
        ReadJson(type, answer, text);
    } catch (const std::exception& error) {
        LogError(std::string("A service's answer can't be read: ") + error.what());
        // Reading may stop halfway, so the answer is overwritten with an empty value rather than
        // left partly filled.
        WriteValue(type, answer, {});
    }
}

// Parameters are taken by value because the routine outlives the caller's statement; references
// could dangle after the first wait.
Routine rest::Get(Habits habits, std::string uri, RestHeaders headers, OnText onEnd) {
    const auto call = World::Current().Service<Http>().Send({.url = uri, .headers = WithContentType(headers)});
    if (habits.logsGets) LogRequestDetails(habits, uri, {}, headers);
    co_await Until([&] { return call->IsDone(); });
    const bool isDone = call->Error().empty();
    if (!isDone) habits.log("Request failed! Error: ", call->Error());
    // After an error the body is passed on only if the habits ask for it.
    onEnd(isDone, isDone || habits.readsErrorBodies ? call->Body() : "");
}

Routine rest::Post(Habits habits, std::string path, Value payLoad, RestHeaders headers, OnText onEnd) {
    // Ends before anything is sent, so onEnd is never called.
    if (payLoad.IsNone()) co_return;
    const HttpHeaders all = WithContentType(headers);
    const auto call = World::Current().Service<Http>().Send({.url = path, .headers = all, .body = ToJson(payLoad)});
    LogRequestDetails(habits, path, payLoad, all);
    co_await Until([&] { return call->IsDone(); });
    habits.log("Post Response", ToLogText(call->Headers()));
    const bool isDone = call->Error().empty();
    if (!isDone) VorlaCore::LogError("Request failed! Error: " + call->Error());
    onEnd(isDone, isDone ? call->Body() : "");
}

void Code::Vorla::LogWrapper::Log(const std::string& component, const std::string& message) {
    if (Get()->m_enableDebugPrints)
        VorlaCore::Log(FormatText("<color=cyan>[Vorla | {0}]</color> {1}", {component, message}));
}
