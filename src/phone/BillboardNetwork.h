#pragma once

#include <functional>
#include <string>
#include <vector>

#include "engine/render/TextRenderer.h"
#include "engine/scene/Component.h"

// The library that hangs posters on the boards of a stage. What it is told
// stands in its log.
//
// It runs from Start until its player is destroyed. Every BillboardPicture then
// shows what assets/phone/billboards has for its channel, one poster after the other.
class BillboardNetwork {
public:
    struct Settings {
        std::string appKey, appId;
    };
    struct Callbacks {                                       // each may be none; the text is the channel
        std::function<void(const std::string&)> impression;  // seen for a second
        std::function<void(const std::string&)> channelEmpty;
        std::function<void(const std::string&)> playbackStarted, playbackComplete;
        std::function<void()> ready;
        std::function<void(const std::string& message)> configurationError;
    };

    virtual ~BillboardNetwork() = default;
    virtual void Listen(Callbacks callbacks) = 0;
    virtual void SetConsent(bool isGiven) = 0;  // to posters picked for the player
    virtual void Start(const Settings& settings) = 0;
    virtual bool IsRunning() const = 0;
    virtual void SetMenuMode(bool isOn) = 0;  // nobody plays: what hangs, stays
    virtual bool MenuMode() const = 0;
};

// The library's own heart, which the game adds to an object of its choice.
class BillboardPlayer : public Component {
public:
    FIELDS_AFTER(Component)
    void OnDestroy() override;
};

// A board's face, for a SpriteRenderer on the same object.
class BillboardPicture : public Component {
public:
    std::string m_channel, m_tags;  // tags: the environments it stands in, with spaces between
    bool m_isStatic = false, m_allowsImages = true, m_allowsVideos = true, m_allowsLogos = true, m_mayShrink = true;
    bool m_isInteractive = false;
    float m_fallbackTimeout = 5;  // s without a poster until the fallback hangs
    std::string m_fallbackMedia;  // a picture's name; none: the board keeps its own face
    FIELDS_AFTER(Component, m_channel, m_tags, m_isStatic, m_allowsImages, m_allowsVideos, m_allowsLogos, m_mayShrink,
                 m_isInteractive, m_fallbackTimeout, m_fallbackMedia)

    void OnFrame() override;

    const std::string& Poster() const { return m_poster; }
    int Impressions() const { return m_impressions; }

private:
    void Hang(const std::string& picture);

    std::string m_poster;
    double m_length = 0, m_shown = 0, m_seen = 0;  // s
    double m_waited = 0;
    bool m_isEmpty = false, m_isCounted = false;
    int m_impressions = 0;
};

// What a board shows and how often it was seen, written below it.
class BillboardStatistics : public Component {
public:
    FIELDS_AFTER(Component)
    void OnFrame() override;
    void OnDisable() override;

private:
    Ref<TextRenderer> m_text;
};
