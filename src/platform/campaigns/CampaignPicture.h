#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "engine/base/Ref.h"
#include "engine/scene/Routine.h"

class Component;
class HttpCall;
class Texture;

// A picture of a campaign, which is downloaded when somebody first asks for it:
// once, however many ask. A held one is handed out inside the call.
class CampaignPicture {
public:
    using Callback = std::function<void(const std::shared_ptr<Texture>& picture)>;  // none: it couldn't be had
    struct Source {
        std::string url;  // empty: there is none
        std::string name;
        int largestSide = 2048;  // pixels; a larger one isn't taken
        std::function<void(const std::string& error)> onError = {};
    };

    // Whoever asks is known by itself, and forgotten when it is destroyed.
    void Get(Component& owner, Source source, const Tracked& receiver, Callback onComplete);
    void RemoveCallback(const Tracked& receiver);  // the first of its callbacks
    // Who still waits is answered by the next download.
    void Unload(Component& owner);

    bool IsLoaded() const { return m_texture != nullptr; }
    const std::shared_ptr<Texture>& GetTexture() const { return m_texture; }
    void SetTexture(std::shared_ptr<Texture> texture) { m_texture = std::move(texture); }

private:
    struct Waiting {
        Tracked::Handle receiver;
        Callback onComplete;
    };
    Routine Load(Source source);

    std::shared_ptr<Texture> m_texture;
    std::shared_ptr<HttpCall> m_request;  // while it is on its way
    std::vector<Waiting> m_waiting;
    bool m_isRunning = false;
    RoutineId m_routine = 0;
};
