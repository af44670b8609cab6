/*
 * Holds the newest request of a kind behind one place in the queue: one class keeps a single
 * request, the other keeps one for each level. ShouldQueue has to come first, as GetCurrentRequest
 * and RemoveFromCache go by what it stored.
 */
#include "platform/backend/OfflineRequestCaches.h"

#include <utility>

bool CacheLast_OfflineRequestCache::IsOfflineRequest(const RESTAPIRequest& request) const {
    return request.Url.find(m_url) != std::string::npos;
}

bool CacheLast_OfflineRequestCache::ShouldQueue(const RESTAPIRequestRef& request) {
    const RESTAPIRequestRef before = std::exchange(m_currentRequest, request);
    // The newer request goes on counting where the older one stood, so replacing a request wins no
    // extra attempts.
    if (before) request->AttemptNumber = before->AttemptNumber;
    return !before;
}

void CacheLast_OfflineRequestCache::RemoveFromCache(const RESTAPIRequestRef& request) {
    // An older request that ends late must not drop the newer one that took its place.
    if (request == m_currentRequest) m_currentRequest = nullptr;
}

namespace {
int StageOf(const RESTAPIRequest& request) {
    const Value* level = request.Metadata ? request.Metadata->Find("level") : nullptr;
    // Requests without a level share the entry -1, and so replace one another.
    return level ? level->AsInt(-1) : -1;
}
}  // namespace

bool FinishRace_OfflineRequestCache::IsOfflineRequest(const RESTAPIRequest& request) const {
    return request.Url.find("api/game/finishrace") != std::string::npos;
}

bool FinishRace_OfflineRequestCache::ShouldQueue(const RESTAPIRequestRef& request) {
    const RESTAPIRequestRef before = std::exchange(m_cachedLevels[StageOf(*request)], request);
    if (before) request->AttemptNumber = before->AttemptNumber;
    return !before;
}

RESTAPIRequestRef FinishRace_OfflineRequestCache::GetCurrentRequest(const RESTAPIRequestRef& request) const {
    const auto found = m_cachedLevels.find(StageOf(*request));
    return found == m_cachedLevels.end() ? request : found->second;
}

void FinishRace_OfflineRequestCache::RemoveFromCache(const RESTAPIRequestRef& request) {
    const auto found = m_cachedLevels.find(StageOf(*request));
    if (found != m_cachedLevels.end() && found->second == request) m_cachedLevels.erase(found);
}
