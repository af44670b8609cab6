#pragma once

#include "ui/framework/VorlaScreenBase.h"

// The home of the game. The stage stays loaded and waits behind it; the first
// press of a pedal (UIQuickStartOverlay) leads into the race.
class UIMainMenu : public VorlaScreenBase {
public:
    bool IsStartLine() const { return m_isStartLine; }  // and not a place to look around

    void RefreshContent(const Value& payload) override;
    void OnWillTransitionIn() override;
    void OnHasTransitionedIn() override;
    void OnBackButton() override;

    FIELDS_AFTER(VorlaScreenBase)

private:
    bool m_isStartLine = false;
};
