/*
 * Keeps a panel registered with the screen above it, from Join until it is destroyed, and moves
 * that registration when the panel gets another parent.
 */
#include "ui/framework/ScreenTransitionListener.h"

COMPONENT(ScreenTransitionListener)

void ScreenTransitionListener::Join() {
    if (m_hasJoined) return;
    m_hasJoined = true;
    if (!m_parentScreen) FindParentScreen();
    Register();
}

void ScreenTransitionListener::OnParentChanged() {
    if (!m_hasJoined) return;
    FindParentScreen();
    Register();
}

void ScreenTransitionListener::FindParentScreen() {
    auto* screen = GetObject().FindInParents<VorlaScreenBase>();
    if (screen == m_parentScreen.Get()) return;
    // Needs the old m_parentScreen, so it comes before the change; it also clears m_isRegistered,
    // or Register would refuse the new screen.
    Deregister();
    m_parentScreen = screen;
}

void ScreenTransitionListener::Register() {
    if (!m_parentScreen || m_isRegistered) return;
    m_parentScreen->Register(this);
    m_isRegistered = true;
}

void ScreenTransitionListener::Deregister() {
    if (m_parentScreen && m_isRegistered) m_parentScreen->Deregister(this);
    m_isRegistered = false;
}
