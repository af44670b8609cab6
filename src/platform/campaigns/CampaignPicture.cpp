/*
 * Fetches a picture once for everybody who waits for it. Get queues the callback and starts Load
 * unless one runs; Load downloads, decodes, and then calls the queue with the texture or with
 * null. m_isRunning stays set until the queue is cleared, which keeps it to one request at a time.
 * Load is a routine of the owner, so Unload needs the same owner as Get.
 */
#include "platform/campaigns/CampaignPicture.h"

#include <algorithm>

#include "engine/net/Http.h"
#include "engine/render/Texture.h"
#include "engine/scene/Component.h"
#include "engine/scene/World.h"

namespace {

// What a server may make us keep. Ours are 1280 x 560 and below 200 KB, their thumbnails a fifth as wide.
constexpr size_t k_largestFile = 2 << 20;

}  // namespace

void CampaignPicture::Get(Component& owner, Source source, const Tracked& receiver, Callback onComplete) {
    m_waiting.push_back({receiver.GetHandle(), std::move(onComplete)});
    // The source of a Get during a load is dropped; its callback waits for the load under way.
    if (std::exchange(m_isRunning, true)) return;
    m_routine = owner.StartRoutine(Load(std::move(source)));
}

void CampaignPicture::RemoveCallback(const Tracked& receiver) {
    const auto found = std::ranges::find(m_waiting, receiver.GetHandle(), &Waiting::receiver);
    if (found != m_waiting.end()) m_waiting.erase(found);
}

void CampaignPicture::Unload(Component& owner) {
    // m_request is set through download and decoding, so either can be stopped here. Those who
    // wait stay queued for the next Get.
    if (m_request) {
        owner.StopRoutine(m_routine);
        m_request.reset();
        m_isRunning = false;
    }
    m_texture.reset();
}

Routine CampaignPicture::Load(Source source) {
    // A picture that is already there goes straight to the callbacks. So does an empty url, with
    // null and without onError.
    if (!m_texture && !source.url.empty()) {
        m_request = World::Current().Service<Http>().Send({.url = source.url, .largestAnswer = k_largestFile});
        co_await Until([&] { return m_request->IsDone(); });
        std::string error = m_request->Error();
        if (error.empty()) {
            std::shared_ptr<Texture> texture;
            try {
                texture = Texture::FromBytes(source.name, m_request->Body(), source.largestSide);
                texture->SetName(source.name);
                texture->Prepare();
            } catch (const std::exception& problem) {
                error = problem.what();
            }
            // Or whoever draws it first would wait for it, and the player with him.
            if (texture) co_await Until([&] { return texture->IsDecoded(); });
            m_texture = texture;
        }
        m_request.reset();
        if (!error.empty() && source.onError) source.onError(error);
    }
    // By index, with the size read anew: a Get from a callback only adds to m_waiting, which may
    // move its contents, and is served in this same round. The copy keeps the running callback
    // intact.
    for (size_t i = 0; i < m_waiting.size(); ++i) {  // callbacks may ask again
        const Waiting waiting = m_waiting[i];
        if (Tracked::IsAlive(waiting.receiver)) waiting.onComplete(m_texture);
    }
    m_waiting.clear();
    m_isRunning = false;
}
