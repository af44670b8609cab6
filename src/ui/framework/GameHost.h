#pragma once

#include <memory>

// What the interface asks of the game below it. The game hands in its own at
// start; without one, as in tests and previews, there is just no game.
class IGameHost {
public:
    virtual ~IGameHost() = default;

    // A full screen has opened: either the world is seen and its time runs, or
    // camera and shadow are off and its time stands still.
    virtual void ShowGame(bool /*isShown*/) {}
    virtual bool IsShowingAdvert() const { return false; }
    virtual bool MultitouchGasAndBrake() const { return true; }  // each pedal belongs to the finger that pressed it
    virtual void SetFrameRate(int /*verticalSync*/, int /*framesPerSecond*/) {}
};

IGameHost& TheGameHost();
void SetGameHost(std::shared_ptr<IGameHost> host);
