#pragma once

#include "ui/framework/VorlaScreenBase.h"

// Base of panels inside a screen: hears the screen's payload and when it opens
// and closes, and has its frames only while the screen is shown. Overrides call
// the base first.
class ScreenTransitionListener : public UIComponent, public IScreenTransitionListener {
public:
    VorlaScreenBase* ParentScreen() const { return m_parentScreen.Get(); }

    void OnStart() override { Join(); }
    void OnDestroy() override { Deregister(); }
    void OnParentChanged() override;

    void RefreshContent(const Value&) override {}
    void OnWillTransitionIn() override { SetEnabled(true); }
    void OnHasTransitionedIn() override {}
    void OnWillTransitionOut() override {}
    void OnHasTransitionedOut() override { SetEnabled(false); }

    // Before its first frame. The screen manager does it earlier, or a panel
    // would miss the payload with which its screen opens for the first time.
    void Join();

    FIELDS_AFTER(UIComponent, m_parentScreen)

private:
    void FindParentScreen();
    void Register();
    void Deregister();

    Ref<VorlaScreenBase> m_parentScreen;
    bool m_isRegistered = false, m_hasJoined = false;
};
