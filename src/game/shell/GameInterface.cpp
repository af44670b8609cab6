/*
 * Carries requests made through the host interface, which Game installs when it wakes, to the
 * camera, shadow, clock, window and adverts.
 */
#include "game/shell/GameInterface.h"

#include "engine/render/Window.h"
#include "engine/scene/World.h"
#include "game/presentation/GameCamera.h"
#include "game/presentation/ProjectedShadow.h"
#include "game/shell/Game.h"
#include "platform/ads/VorlaAds.h"

void GameInterface::ShowGame(bool isShown) {
    // Between stages there may be no camera or shadow; each is then skipped, while time and sound
    // below still change.
    if (GameCamera* camera = Game::GameCamera()) {
        if (isShown)
            camera->EnableCamera();
        else
            camera->DisableCamera();
    }
    if (ProjectedShadow* shadow = Game::ProjectedShadow()) {
        if (isShown)
            shadow->EnableShadow();
        else
            shadow->DisableShadow();
    }
    if (isShown)
        Game::Unpause();
    else
        Game::Pause();
}

bool GameInterface::IsShowingAdvert() const { return VorlaAds::IsShowingAd(); }

bool GameInterface::MultitouchGasAndBrake() const { return Game::MultitouchGasAndBrake(); }

void GameInterface::SetFrameRate(int verticalSync, int framesPerSecond) {
    Window::SetVerticalSync(verticalSync);
    World::Current().SetFrameRate(framesPerSecond);
}
