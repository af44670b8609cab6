#pragma once

#include "engine/net/Http.h"
#include "platform/backend/VorlaBackend.h"

class IOfflineRequestCache;

// One call on its way to the server, for as long as it waits, runs or is tried again.
struct RESTAPIRequest {
    std::string Url;                     // host and function
    std::optional<std::string> Payload;  // the JSON body
    std::optional<ValueMap> Metadata;    // the text fields of an upload
    std::optional<std::string> RawData;  // what is uploaded
    HttpHeaders Headers;                 // a retry still has those of the first attempt
    VorlaBackend::Success SuccessCallback;
    VorlaBackend::BytesSuccess RawDataSuccessCallback;
    VorlaBackend::Failure FailureCallback;
    int AttemptNumber = 1;
    int MaxRetries = 0;  // sent once more than that at most
    std::shared_ptr<IOfflineRequestCache> OfflineRequestCache;
    bool m_isLogIn = false;  // a step of the log-in, of which one waits or runs at a time
};
using RESTAPIRequestRef = std::shared_ptr<RESTAPIRequest>;
