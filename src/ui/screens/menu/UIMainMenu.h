#pragma once

#include "ui/framework/VorlaScreenBase.h"

// The home of the game. The stage stays loaded and waits behind it; the first
// press of a pedal (UIQuickStartOverlay) leads into the race.
class UIMainMenu : public VorlaScreenBase {
public:
    void OnWillTransitionIn() override;
    void OnHasTransitionedIn() override;
    void OnBackButton() override;

    FIELDS_AFTER(VorlaScreenBase)
};
