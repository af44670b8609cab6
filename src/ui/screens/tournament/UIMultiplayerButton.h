#pragma once

#include "ui/framework/ScreenTransitionListener.h"

// The way into the tournaments, on the main menu: a key, which isn't there as
// long as they are closed. What a press does depends on the season.
class UIMultiplayerButton : public ScreenTransitionListener {
public:
    MEMBER_ENUM(Events, SelectMultiplayerButton)  // as if it were pressed

    void OnWillTransitionIn() override;
    void OnHasTransitionedIn() override;
    void OnWillTransitionOut() override;
    void OnFrame() override;
    void OnPressed();

    Ref<Object> m_key;
    FIELDS_AFTER(ScreenTransitionListener, m_key)
    METHODS(OnPressed)

private:
    void Enter();
    void ShowStatus();
    void TellThatOpen();

    std::vector<RouterSubscription> m_subscriptions;
};
