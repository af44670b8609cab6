#pragma once

#include <array>
#include <bitset>
#include <deque>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/Enum.h"
#include "engine/base/Maths.h"

class World;
union SDL_Event;

ENUM(TouchPhase, Began, Moved, Stationary, Ended, Canceled)

// Places on the keyboard, named as a US keyboard prints them, so that W A S D
// stay where the hand expects them. The numbers are those of USB and SDL.
ENUM(Key, None = 0, A = 4, B, C, D, E, F, G, H, I, J, K, L, M, N, O, P, Q, R, S, T, U, V, W, X, Y, Z, Digit1 = 30,
     Digit2, Digit3, Digit4, Digit5, Digit6, Digit7, Digit8, Digit9, Digit0, Return = 40, Escape, Backspace, Tab, Space,
     Minus, Equals, LeftBracket, RightBracket, Backslash, Semicolon = 51, Apostrophe, Grave, Comma, Period, Slash,
     CapsLock, F1 = 58, F2, F3, F4, F5, F6, F7, F8, F9, F10, F11, F12, PrintScreen, ScrollLock, PauseKey, Insert = 73,
     Home, PageUp, Delete, End, PageDown, Right, Left, Down, Up, LeftCtrl = 224, LeftShift, LeftAlt, LeftGui, RightCtrl,
     RightShift, RightAlt, RightGui)

ENUM(MouseButton, Left, Right, Middle)

// The buttons of a gamepad as an Xbox one labels them; A is "joystick button 0".
ENUM(PadButton, A, B, X, Y, Back, Guide, Start, LeftStick, RightStick, LeftShoulder, RightShoulder, Up, Down, Left,
     Right)

// Positions are pixels from the bottom left of the picture.
struct Touch {
    int id = 0;  // from 0; a new finger gets the lowest free one
    Vec2 position{0};
    Vec2 delta{0};  // since the last frame
    TouchPhase phase = TouchPhase::Began;
    float pressure = 1;
    int tapCount = 1;  // 2 for the second tap of a double tap
};

// What hands do, as of this frame's start: `world.Service<Input>()`.
//
// Everything that happens waits in a queue until the next frame takes it, in
// order. A frame sees at most one change of a key, button or finger; what comes
// after a second one waits. So a tap shorter than a frame is never missed.
//
// Tests and the automation server feed the same queue: with `Press` and its
// kin, as if a hand had done it.
class Input {
public:
    explicit Input(World& world);
    ~Input();
    Input(const Input&) = delete;
    Input& operator=(const Input&) = delete;

    // Window coordinates (y down) to the picture's pixels: `Window::ToScreen`.
    // Without it, picture and window are taken for the same size.
    void SetPointerMap(Vec2 (*toScreen)(Vec2 inWindow)) { m_toScreen = toScreen; }

    // In the background, where a phone runs no frames. The main loop then only
    // polls now and then, to hear that the game is back.
    bool IsPaused() const { return m_isPaused; }
    void Poll();  // every frame begins with it

    // Idle hands for whoever reads from now on: something lies over the game and takes them all.
    void SetCovered(bool isCovered);

    // --- Fingers and mouse
    const std::vector<Touch>& Touches() const { return m_touches; }  // an ended one stays for its last frame
    const Touch* FindTouch(int id) const;
    bool HasTouchPressure() const { return m_hasTouchPressure; }
    Vec2 MousePosition() const { return m_mouse; }
    Vec2 MouseDelta() const { return m_mouse - m_lastMouse; }
    bool IsDown(MouseButton button) const { return m_buttons.IsDown(button); }
    bool WasPressed(MouseButton button) const { return m_buttons.WasPressed(button); }
    bool WasReleased(MouseButton button) const { return m_buttons.WasReleased(button); }
    Vec2 Wheel() const { return m_wheel; }  // notches; y is up, away from the player
    bool IsAnyPointerDown() const;          // a finger or a mouse button
    Vec2 PointerPosition() const;           // of the first finger, else of the mouse

    // --- Keys and gamepads
    bool IsDown(Key key) const { return m_keys.IsDown(key); }
    bool WasPressed(Key key) const { return m_keys.WasPressed(key); }
    bool WasReleased(Key key) const { return m_keys.WasReleased(key); }
    const std::string& TypedText() const { return m_typed; }  // in this frame, as UTF-8
    bool IsDown(PadButton button) const { return m_pad.IsDown(button); }
    bool WasPressed(PadButton button) const { return m_pad.WasPressed(button); }
    const std::vector<std::string>& JoystickNames() const { return m_joysticks; }
    bool WasBackPressed() const;  // Escape, or Android's back button: one and the same

    // "Horizontal", "Vertical" (arrows, W A S D, a gamepad's cross and left stick), "Mouse X", "Mouse Y"
    // (pixels), "Mouse ScrollWheel" (notches). Unknown names are an error in the log and 0.
    float Axis(std::string_view name) const;
    // "Fire1" to "Fire3" (left, right, middle mouse button), "Jump", "Submit", "Cancel".
    bool IsHeld(std::string_view name) const;
    bool WasPressed(std::string_view name) const;

    Vec3 Acceleration() const { return m_acceleration; }  // in g; a phone held upright reads 0 -1 0
    std::string Clipboard() const;
    void SetClipboard(const std::string& text);

    // --- Hands of tests and of the automation server. Seen by the next frame.
    int HoldTouch(Vec2 position, float pressure = 1);  // its id; held until it is released
    void MoveTouch(int id, Vec2 position, float pressure = 1);
    void ReleaseTouch(int id);
    void MoveMouse(Vec2 position);
    void Press(MouseButton button);
    void Release(MouseButton button);
    void Press(Key key);
    void Release(Key key);
    void Press(PadButton button);
    void Release(PadButton button);
    void Type(std::string text);
    void TurnWheel(float notches);
    void MoveStick(Vec2 position);  // the left one, each way -1 to 1

private:
    enum class Kind : uint8_t { Touch, Move, Lift, Cancel, Mouse, Button, Key, Pad, Text, Wheel, Stick };
    struct Happening {
        Kind kind;
        int id = 0;  // of the finger, key or button
        bool isDown = false;
        Vec2 at{0};
        float pressure = 1;
        std::string text = {};
    };

    // What SDL knows and we have no name for is never down.
    template <class E, size_t N>
    class Switches {
    public:
        bool IsDown(E which) const { return IsKnown(which) && m_down[Index(which)]; }
        bool WasPressed(E which) const { return IsDown(which) && m_changed[Index(which)]; }
        bool WasReleased(E which) const { return IsKnown(which) && m_changed[Index(which)] && !IsDown(which); }
        bool IsAnyDown() const { return m_down.any(); }
        void StartFrame() { m_changed.reset(); }
        bool Set(int number, bool isDown) {  // false when it changed in this frame already
            const E which = static_cast<E>(number);
            if (!IsKnown(which) || IsDown(which) == isDown) return true;
            if (m_changed[Index(which)]) return false;
            m_down[Index(which)] = isDown;
            m_changed[Index(which)] = true;
            return true;
        }

    private:
        static size_t Index(E which) { return static_cast<size_t>(which); }
        static bool IsKnown(E which) { return Index(which) < N; }
        std::bitset<N> m_down, m_changed;
    };

    void Hear(const SDL_Event& event);  // in SdlEvents.cpp, as the next two
    void HearWindow(int event);
    Vec2 ToScreen(uint32_t windowId, Vec2 inWindow) const;
    Vec2 FingerToScreen(uint32_t windowId, Vec2 share) const;
    void OpenPads();
    void Pause(bool isPaused);
    void AskToQuit();
    bool Take(const Happening& happening);  // false: not in this frame
    bool TakeTouch(const Happening& happening);
    int FreeTouchId();

    World& m_world;
    Vec2 (*m_toScreen)(Vec2) = nullptr;
    std::deque<Happening> m_queue;

    std::vector<Touch> m_touches;
    std::vector<std::pair<int64_t, int>> m_fingers;  // the system's ids and ours
    std::bitset<64> m_takenIds;
    struct Tap {
        double time = -10;
        Vec2 at{0};
        int count = 0;
    } m_lastTap;
    bool m_hasTouchPressure = false;

    Vec2 m_mouse{0}, m_lastMouse{0}, m_wheel{0}, m_stick{0};
    Switches<MouseButton, 3> m_buttons;
    Switches<Key, 256> m_keys;
    Switches<PadButton, 15> m_pad;
    std::string m_typed, m_clipboard;
    struct Hands {
        std::vector<Touch> touches;
        Vec2 wheel{0}, stick{0};
        Switches<MouseButton, 3> buttons;
        Switches<Key, 256> keys;
        Switches<PadButton, 15> pad;
        std::string typed;
    } m_hidden;  // while covered, what the hands do; else idle ones
    bool m_isCovered = false;
    std::vector<std::string> m_joysticks;
    std::vector<void*> m_pads;  // SDL's handles
    Vec3 m_acceleration{0, -1, 0};
    bool m_isPaused = false;
};
