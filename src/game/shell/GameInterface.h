#pragma once

#include "ui/framework/GameHost.h"

// What the screens may ask of the game.
class GameInterface : public IGameHost {
public:
    void ShowGame(bool isShown) override;
    bool IsShowingAdvert() const override;
    bool MultitouchGasAndBrake() const override;
    void SetFrameRate(int verticalSync, int framesPerSecond) override;
};
