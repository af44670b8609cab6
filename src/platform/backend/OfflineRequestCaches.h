#pragma once

#include <map>

#include "platform/backend/RESTAPIRequest.h"

// Keeps the queue short while the server is out of reach: of all requests of
// one kind only one waits there, and when its turn comes the newest is sent.
class IOfflineRequestCache {
public:
    virtual ~IOfflineRequestCache() = default;
    virtual bool IsOfflineRequest(const RESTAPIRequest& request) const = 0;  // whether it is of this kind
    virtual bool ShouldQueue(const RESTAPIRequestRef& request) = 0;  // false: it replaced one that waits already
    virtual RESTAPIRequestRef GetCurrentRequest(const RESTAPIRequestRef& request) const = 0;  // what to send now
    virtual void RemoveFromCache(const RESTAPIRequestRef& request) = 0;                       // it is over
};

// The newest request whose address contains a text.
class CacheLast_OfflineRequestCache : public IOfflineRequestCache {
public:
    explicit CacheLast_OfflineRequestCache(std::string url) : m_url(std::move(url)) {}
    bool IsOfflineRequest(const RESTAPIRequest& request) const override;
    bool ShouldQueue(const RESTAPIRequestRef& request) override;
    RESTAPIRequestRef GetCurrentRequest(const RESTAPIRequestRef&) const override { return m_currentRequest; }
    void RemoveFromCache(const RESTAPIRequestRef& request) override;

private:
    std::string m_url;
    RESTAPIRequestRef m_currentRequest;
};

class CloudSave_OfflineRequestCache final : public CacheLast_OfflineRequestCache {
public:
    CloudSave_OfflineRequestCache() : CacheLast_OfflineRequestCache("api/cloudsave/save/savegame/mainsave") {}
};

// The newest race of each stage, which its metadata name as "level".
class FinishRace_OfflineRequestCache final : public IOfflineRequestCache {
public:
    bool IsOfflineRequest(const RESTAPIRequest& request) const override;
    bool ShouldQueue(const RESTAPIRequestRef& request) override;
    RESTAPIRequestRef GetCurrentRequest(const RESTAPIRequestRef& request) const override;
    void RemoveFromCache(const RESTAPIRequestRef& request) override;

private:
    std::map<int, RESTAPIRequestRef> m_cachedLevels;
};
