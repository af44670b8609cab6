#pragma once

// The gate that every press asks first. It refuses while input is off, while
// screens that must open are still loading and a moment after, and it keeps
// presses apart, or a double tap would start two races.
class GestureController {
public:
    static constexpr double k_buttonPressDeltaTime = 0.25;  // s between two accepted presses
    static constexpr double k_nextFrameTime = 0.06;         // s after the last awaited screen has come

    static bool AcceptsPresses(bool allowMultitouch = false);
    // The pressed thing acts after `delay` seconds and wants no other press until then.
    static bool CanPressButton(float delay, bool allowMultitouch);

    static void EnableInput(bool isEnabled);
    static void EnableDrag(bool isEnabled);
    static bool CanDrag();
    static bool WaitingForScreens();
    static void SetWaitingForScreens(bool isWaiting);
};
