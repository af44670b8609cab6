// Nothing in the game uses this yet: for films on a screen.
#pragma once

#include <functional>
#include <memory>
#include <string>

#include "engine/ui/EventSystem.h"
#include "engine/ui/UIComponent.h"
#include "foundation/Multicast.h"

class Texture;

// What plays films for VorlaMediaPlayer. It tells through its callbacks.
class IMediaPlayer {
public:
    virtual ~IMediaPlayer() = default;

    Ref<Object> RenderTarget;
    std::function<void()> OnPlaybackComplete, OnPlaybackStopped, OnPlaybackPaused;
    Multicast<int64_t> TimeChanged;  // s
    Multicast<> Error;

    virtual bool IsPlaying() const = 0;
    virtual int64_t LengthInSeconds() const = 0;
    virtual void Play(const std::string& path, bool loop, bool muteAudio) = 0;
    virtual void Resume() = 0;
    virtual void Stop() = 0;
    virtual void Pause() = 0;
    virtual void SetVolume(float volume) = 0;  // 0 to 1
};

// Shows a film in a UIRawImage. Whoever puts it on a screen gives it a player; without one it stays still.
class VorlaMediaPlayer : public UIComponent, public PointerClickHandler {
public:
    std::shared_ptr<IMediaPlayer> mediaPlayer;
    Ref<Object> renderTarget;              // with the image
    std::shared_ptr<Texture> bufferImage;  // that the player draws into
    Multicast<> OnPlaybackRegionClicked;
    FIELDS_AFTER(UIComponent, renderTarget, bufferImage)

    bool IsPlaying() const { return mediaPlayer && mediaPlayer->IsPlaying(); }
    int64_t LengthInSeconds() const { return mediaPlayer ? mediaPlayer->LengthInSeconds() : 0; }
    void Play(const std::string& path, bool loop, bool muteAudio);
    void Resume();
    void Stop();
    void Pause();
    void SetVolume(float volume);

    void OnPointerClick(PointerEvent&) override { OnPlaybackRegionClicked(); }
};
