// What SDL tells, in the words of Input. Pause, focus and quit go to the world.

#include <SDL.h>

#include <algorithm>
#include <cmath>

#include "engine/input/Input.h"
#include "engine/scene/World.h"

namespace {

constexpr float k_halfPixel = 0.5f;  // a mouse points at the middle of a pixel

// -1 is for buttons without a name here, such as the side ones; Hear drops them before they reach
// the queue.
int MouseButtonOf(uint8_t sdlButton) {
    switch (sdlButton) {
        case SDL_BUTTON_LEFT: return static_cast<int>(MouseButton::Left);
        case SDL_BUTTON_RIGHT: return static_cast<int>(MouseButton::Right);
        case SDL_BUTTON_MIDDLE: return static_cast<int>(MouseButton::Middle);
        default: return -1;
    }
}

// Sticks never rest exactly at 0; below this share of their way they do for us.
constexpr float k_deadZone = 0.15f;

// The lowest value, -32768, falls just below -1 and is clamped. 3000 is a share of 0.09 and rests
// at 0; 16384 gives 0.5.
float StickWay(int16_t value) {
    const float way = static_cast<float>(value) / 32767.0f;
    return std::abs(way) < k_deadZone ? 0 : std::clamp(way, -1.0f, 1.0f);
}

}  // namespace

Vec2 Input::ToScreen(uint32_t windowId, Vec2 inWindow) const {
    if (m_toScreen) return m_toScreen(inWindow);
    int width = 0, height = 0;
    if (SDL_Window* window = SDL_GetWindowFromID(windowId)) SDL_GetWindowSize(window, &width, &height);
    // SDL counts y from the top: in a window 720 high, 100 becomes 620.
    return {inWindow.x, static_cast<float>(height) - inWindow.y};
}

// SDL gives fingers as shares of the window. In one of 1280 by 720, 0.5 and 0.25 become 640 and
// 180, then take the same way as the mouse.
Vec2 Input::FingerToScreen(uint32_t windowId, Vec2 share) const {
    int width = 0, height = 0;
    if (SDL_Window* window = SDL_GetWindowFromID(windowId)) SDL_GetWindowSize(window, &width, &height);
    return ToScreen(windowId, share * Vec2(width, height));
}

// Hands are only queued here and change when Take applies them. Pause, focus, quit and the list of
// gamepads act at once.
void Input::Hear(const SDL_Event& event) {
    switch (event.type) {
        case SDL_FINGERDOWN: {
            const int id = FreeTouchId();
            m_fingers.emplace_back(event.tfinger.fingerId, id);
            // A value strictly between 0 and 1 is taken as proof that the screen measures
            // pressure; until one shows up, moves carry 1.
            if (event.tfinger.pressure > 0 && event.tfinger.pressure < 1) m_hasTouchPressure = true;
            m_queue.push_back({.kind = Kind::Touch,
                               .id = id,
                               .at = FingerToScreen(event.tfinger.windowID, {event.tfinger.x, event.tfinger.y})});
            break;
        }
        case SDL_FINGERMOTION:
        case SDL_FINGERUP: {
            const auto finger = std::ranges::find(m_fingers, event.tfinger.fingerId, &std::pair<int64_t, int>::first);
            // Pause forgets the fingers it cancels, so what they still do is ignored.
            if (finger == m_fingers.end()) break;
            const bool isUp = event.type == SDL_FINGERUP;
            m_queue.push_back({.kind = isUp ? Kind::Lift : Kind::Move,
                               .id = finger->second,
                               .at = FingerToScreen(event.tfinger.windowID, {event.tfinger.x, event.tfinger.y}),
                               .pressure = m_hasTouchPressure ? event.tfinger.pressure : 1});
            if (isUp) m_fingers.erase(finger);
            break;
        }
        // A touch also comes as a mouse; we heard it already.
        case SDL_MOUSEMOTION:
            if (event.motion.which == SDL_TOUCH_MOUSEID) break;
            MoveMouse(ToScreen(event.motion.windowID, Vec2(event.motion.x, event.motion.y) + k_halfPixel));
            break;
        case SDL_MOUSEBUTTONDOWN:
        case SDL_MOUSEBUTTONUP:
            if (event.button.which == SDL_TOUCH_MOUSEID || MouseButtonOf(event.button.button) < 0) break;
            m_queue.push_back({.kind = Kind::Button,
                               .id = MouseButtonOf(event.button.button),
                               .isDown = event.type == SDL_MOUSEBUTTONDOWN});
            break;
        case SDL_MOUSEWHEEL:
            m_queue.push_back({.kind = Kind::Wheel, .at = {event.wheel.preciseX, event.wheel.preciseY}});
            break;
        case SDL_KEYDOWN:
        case SDL_KEYUP: {
            // A held key counts as one press. Repeated letters still arrive as text input.
            if (event.key.repeat) break;
            // SDL's numbers are those of Key and pass unchanged. Back lies beyond the 256 that
            // m_keys holds and would be ignored without this.
            const bool isBack = event.key.keysym.scancode == SDL_SCANCODE_AC_BACK;
            m_queue.push_back({.kind = Kind::Key,
                               .id = isBack ? static_cast<int>(Key::Escape) : event.key.keysym.scancode,
                               .isDown = event.type == SDL_KEYDOWN});
            break;
        }
        case SDL_TEXTINPUT: Type(event.text.text); break;
        // SDL also reports the gamepads present at the start this way, so the constructor need not
        // open them.
        case SDL_CONTROLLERDEVICEADDED:
        case SDL_CONTROLLERDEVICEREMOVED: OpenPads(); break;
        case SDL_CONTROLLERBUTTONDOWN:
        case SDL_CONTROLLERBUTTONUP:
            m_queue.push_back(
                {.kind = Kind::Pad, .id = event.cbutton.button, .isDown = event.type == SDL_CONTROLLERBUTTONDOWN});
            break;
        case SDL_CONTROLLERAXISMOTION: {
            // The event carries one axis, but a happening needs both, so they are read afresh.
            // SDL's y points down and is turned around.
            SDL_GameController* pad = SDL_GameControllerFromInstanceID(event.caxis.which);
            MoveStick({StickWay(SDL_GameControllerGetAxis(pad, SDL_CONTROLLER_AXIS_LEFTX)),
                       -StickWay(SDL_GameControllerGetAxis(pad, SDL_CONTROLLER_AXIS_LEFTY))});
            break;
        }
        case SDL_WINDOWEVENT: HearWindow(event.window.event); break;
        case SDL_APP_WILLENTERBACKGROUND: Pause(true); break;
        case SDL_APP_DIDENTERFOREGROUND: Pause(false); break;
        case SDL_APP_TERMINATING:
        case SDL_QUIT: AskToQuit(); break;
        default: break;
    }
}

void Input::HearWindow(int event) {
    switch (event) {
        case SDL_WINDOWEVENT_MINIMIZED: Pause(true); break;
        case SDL_WINDOWEVENT_RESTORED: Pause(false); break;
        case SDL_WINDOWEVENT_FOCUS_GAINED: m_world.Focus(true); break;
        case SDL_WINDOWEVENT_FOCUS_LOST: m_world.Focus(false); break;
        case SDL_WINDOWEVENT_CLOSE: AskToQuit(); break;
        default: break;
    }
}

void Input::Pause(bool isPaused) {
    // Being minimized, sent to the background and asked to quit can follow each other; the world
    // hears of each change once.
    if (m_isPaused == isPaused) return;
    m_isPaused = isPaused;
    if (isPaused) {
        // No touch of a real finger stays held through a pause, even if its lift is never
        // reported. Touches from HoldTouch are not in m_fingers and stay.
        for (const auto& [finger, id] : m_fingers) m_queue.push_back({.kind = Kind::Cancel, .id = id});
        m_fingers.clear();
    }
    m_world.Pause(isPaused);
}

// A phone pauses an app before it ends it, and everything is saved then. So
// whoever saves on a pause has saved before the game ends, also on SIGTERM.
void Input::AskToQuit() {
    Pause(true);
    m_world.AskToQuit();
}

// Reopens everything on any change. Joysticks that SDL cannot open as a gamepad are left out, so
// m_pads and m_joysticks keep the same length and order.
void Input::OpenPads() {
    for (void* pad : m_pads) SDL_GameControllerClose(static_cast<SDL_GameController*>(pad));
    m_pads.clear();
    m_joysticks.clear();
    for (int i = 0; i < SDL_NumJoysticks(); ++i) {
        SDL_GameController* pad = SDL_IsGameController(i) ? SDL_GameControllerOpen(i) : nullptr;
        if (!pad) continue;
        m_pads.push_back(pad);
        const char* name = SDL_GameControllerName(pad);
        m_joysticks.emplace_back(name ? name : "Gamepad");
    }
}
