/*
 * Turns a queue of happenings into the hands one frame sees. In the input phase Poll drops touches
 * that ended, clears what lasts a single frame, lets Hear put SDL's events behind whatever already
 * waits, and applies the queue from its front until Take refuses one. That one and all behind it
 * stay for the next frame, so order holds across keys, fingers and text. While covered, the real
 * hands lie in m_hidden and readers find idle ones.
 */
#include "engine/input/Input.h"

#include <SDL.h>

#include <algorithm>
#include <cmath>
#include <csignal>

#include "engine/base/Log.h"
#include "engine/scene/World.h"

namespace {

// Seconds and pixels within which a second touch makes a double tap.
constexpr double k_doubleTapTime = 0.3;
constexpr float k_doubleTapReach = 40;

float Distance(Vec2 a, Vec2 b) { return std::hypot(a.x - b.x, a.y - b.y); }

}  // namespace

Input::Input(World& world) : m_world(world) {
    // The event system alone also turns SIGTERM and SIGINT into quit events, with or without a window.
    if (SDL_InitSubSystem(SDL_INIT_EVENTS) != 0) LogError(std::string("No input: ") + SDL_GetError());
    // So does a terminal that is closed, unless the game was told to outlive it.
    const auto quit = [](int) { std::raise(SIGTERM); };
    // std::signal returns the former handler; SIG_IGN means the game was started to ignore
    // hangups, as nohup does, so that is put back. Otherwise the handler passes SIGHUP on as
    // SIGTERM, which SDL makes a quit event.
    if (std::signal(SIGHUP, quit) == SIG_IGN) std::signal(SIGHUP, SIG_IGN);
    if (SDL_InitSubSystem(SDL_INIT_GAMECONTROLLER) != 0) LogWarning(std::string("No gamepads: ") + SDL_GetError());
    world.OnPhase(Phase::Input, 0, [this] { Poll(); });
}

Input::~Input() {
    for (void* pad : m_pads) SDL_GameControllerClose(static_cast<SDL_GameController*>(pad));
    SDL_QuitSubSystem(SDL_INIT_GAMECONTROLLER);
    SDL_QuitSubSystem(SDL_INIT_EVENTS);
}

// Trades the visible hands for those in m_hidden. A call that changes nothing must return early,
// as a second swap would bring the real hands back. The mouse position is not traded and stays
// readable.
void Input::SetCovered(bool isCovered) {
    if (std::exchange(m_isCovered, isCovered) == isCovered) return;
    std::swap(m_touches, m_hidden.touches);
    std::swap(m_wheel, m_hidden.wheel);
    std::swap(m_stick, m_hidden.stick);
    std::swap(m_buttons, m_hidden.buttons);
    std::swap(m_keys, m_hidden.keys);
    std::swap(m_pad, m_hidden.pad);
    std::swap(m_typed, m_hidden.typed);
}

void Input::Poll() {
    const bool wasCovered = m_isCovered;
    // The queue has to act on the real hands, so the cover is off until the end of Poll.
    SetCovered(false);
    // These had their one frame as ended. Only now may a new finger get their ids.
    std::erase_if(m_touches, [this](const Touch& touch) {
        const bool hasLeft = touch.phase == TouchPhase::Ended || touch.phase == TouchPhase::Canceled;
        if (hasLeft) m_takenIds.reset(static_cast<size_t>(touch.id));
        return hasLeft;
    });
    // A touch that began becomes stationary here, which lets TakeTouch accept the move or lift
    // that waited for it.
    for (Touch& touch : m_touches) {
        touch.phase = TouchPhase::Stationary;
        touch.delta = Vec2(0);
    }
    // Taken before the queue, so MouseDelta spans all moves of this frame. The stick is not reset:
    // it keeps its place until the next event.
    m_lastMouse = m_mouse;
    m_wheel = Vec2(0);
    m_typed.clear();
    m_buttons.StartFrame();
    m_keys.StartFrame();
    m_pad.StartFrame();

    for (SDL_Event event; SDL_PollEvent(&event);) Hear(event);
    while (!m_queue.empty() && Take(m_queue.front())) m_queue.pop_front();
    SetCovered(wasCovered);
}

// Space pressed, released and pressed again within one frame takes three: the first applies the
// press and stops at the release, the second applies that and stops at the next press.
bool Input::Take(const Happening& happening) {
    switch (happening.kind) {
        case Kind::Touch:
        case Kind::Move:
        case Kind::Lift:
        case Kind::Cancel: return TakeTouch(happening);
        case Kind::Mouse: m_mouse = happening.at; return true;
        case Kind::Button: return m_buttons.Set(happening.id, happening.isDown);
        case Kind::Key: return m_keys.Set(happening.id, happening.isDown);
        case Kind::Pad: return m_pad.Set(happening.id, happening.isDown);
        case Kind::Text: m_typed += happening.text; return true;
        case Kind::Wheel: m_wheel += happening.at; return true;
        case Kind::Stick: m_stick = happening.at; return true;
    }
    return true;
}

bool Input::TakeTouch(const Happening& happening) {
    if (happening.kind == Kind::Touch) {
        const double now = m_world.Time().real;
        // Measured from the tap before, by the time of the frame that takes it: taps at 1.0, 1.2
        // and 1.4 s on one spot count 1, 2 and 3.
        const bool isRepeated =
            now - m_lastTap.time < k_doubleTapTime && Distance(happening.at, m_lastTap.at) < k_doubleTapReach;
        m_lastTap = {now, happening.at, isRepeated ? m_lastTap.count + 1 : 1};
        m_touches.push_back({.id = happening.id,
                             .position = happening.at,
                             .pressure = happening.pressure,
                             .tapCount = m_lastTap.count});
        return true;
    }
    const auto touch = std::ranges::find(m_touches, happening.id, &Touch::id);
    // The touch is gone; true drops the happening, where false would block the queue.
    if (touch == m_touches.end()) return true;
    if (touch->phase == TouchPhase::Began) return false;  // or whoever reads phases would miss the start
    if (touch->phase == TouchPhase::Ended || touch->phase == TouchPhase::Canceled) return true;
    if (happening.kind == Kind::Move) {
        // Moves within a frame add up: from 10 to 14 to 20 gives a delta of 10. A lift in the same
        // frame changes the phase alone and keeps it.
        touch->delta += happening.at - touch->position;
        touch->position = happening.at;
        touch->pressure = happening.pressure;
        touch->phase = TouchPhase::Moved;
    } else {
        touch->phase = happening.kind == Kind::Lift ? TouchPhase::Ended : TouchPhase::Canceled;
    }
    return true;
}

// An id is taken when its touch is queued, so two fingers landing in one frame differ. The search
// stops at 63, the last place in the bitset.
int Input::FreeTouchId() {
    size_t id = 0;
    while (id + 1 < m_takenIds.size() && m_takenIds[id]) ++id;
    m_takenIds.set(id);
    return static_cast<int>(id);
}

// --- Reading

const Touch* Input::FindTouch(int id) const {
    const auto touch = std::ranges::find(m_touches, id, &Touch::id);
    return touch == m_touches.end() ? nullptr : &*touch;
}

bool Input::IsAnyPointerDown() const {
    return m_buttons.IsAnyDown() || std::ranges::any_of(m_touches, [](const Touch& touch) {
               return touch.phase != TouchPhase::Ended && touch.phase != TouchPhase::Canceled;
           });
}

Vec2 Input::PointerPosition() const { return m_touches.empty() ? m_mouse : m_touches.front().position; }

bool Input::WasBackPressed() const { return WasPressed(Key::Escape); }

float Input::Axis(std::string_view name) const {
    const auto isAnyDown = [this](Key key, Key other, PadButton button) {
        return IsDown(key) || IsDown(other) || IsDown(button) ? 1.0f : 0.0f;
    };
    // Opposite keys cancel out and the stick is added: Left with the stick at 0.5 gives -0.5,
    // Right with it is cut to 1.
    const auto way = [](float less, float more, float stick) { return std::clamp(more - less + stick, -1.0f, 1.0f); };
    if (name == "Horizontal")
        return way(isAnyDown(Key::Left, Key::A, PadButton::Left), isAnyDown(Key::Right, Key::D, PadButton::Right),
                   m_stick.x);
    if (name == "Vertical")
        return way(isAnyDown(Key::Down, Key::S, PadButton::Down), isAnyDown(Key::Up, Key::W, PadButton::Up), m_stick.y);
    if (name == "Mouse X") return MouseDelta().x;
    if (name == "Mouse Y") return MouseDelta().y;
    if (name == "Mouse ScrollWheel") return m_wheel.y;
    LogError("There is no input axis '" + std::string(name) + "'");
    return 0;
}

namespace {

// A member left at -1 is no real button and reads as not down, so callers ask all three without
// checks.
struct NamedButton {
    std::string_view name;
    MouseButton mouse = static_cast<MouseButton>(-1);
    Key key = static_cast<Key>(-1);
    PadButton pad = static_cast<PadButton>(-1);
};

const NamedButton& FindButton(std::string_view name) {
    static const NamedButton buttons[] = {
        {.name = "Fire1", .mouse = MouseButton::Left},
        {.name = "Fire2", .mouse = MouseButton::Right},
        {.name = "Fire3", .mouse = MouseButton::Middle},
        {.name = "Jump", .key = Key::Space, .pad = PadButton::Y},
        {.name = "Submit", .key = Key::Return, .pad = PadButton::A},
        {.name = "Cancel", .key = Key::Escape, .pad = PadButton::B},
    };
    for (const NamedButton& button : buttons) {
        if (button.name == name) return button;
    }
    LogError("There is no input button '" + std::string(name) + "'");
    static const NamedButton none;
    return none;
}

}  // namespace

bool Input::IsHeld(std::string_view name) const {
    const NamedButton& button = FindButton(name);
    return IsDown(button.mouse) || IsDown(button.key) || IsDown(button.pad);
}

bool Input::WasPressed(std::string_view name) const {
    const NamedButton& button = FindButton(name);
    return WasPressed(button.mouse) || WasPressed(button.key) || WasPressed(button.pad);
}

std::string Input::Clipboard() const {
    // SDL's clipboard needs its video part; without it the game's own copy answers, which
    // SetClipboard fills in either case.
    if (!SDL_WasInit(SDL_INIT_VIDEO)) return m_clipboard;
    char* text = SDL_GetClipboardText();
    const std::string copy = text ? text : "";
    SDL_free(text);
    return copy;
}

void Input::SetClipboard(const std::string& text) {
    m_clipboard = text;
    if (SDL_WasInit(SDL_INIT_VIDEO)) SDL_SetClipboardText(text.c_str());
}

// --- Hands of tests and of the automation server

int Input::HoldTouch(Vec2 position, float pressure) {
    // Reserved at once, so the caller can queue moves and the release before any frame has seen
    // the touch.
    const int id = FreeTouchId();
    m_queue.push_back({.kind = Kind::Touch, .id = id, .at = position, .pressure = pressure});
    return id;
}
void Input::MoveTouch(int id, Vec2 position, float pressure) {
    m_queue.push_back({.kind = Kind::Move, .id = id, .at = position, .pressure = pressure});
}
void Input::ReleaseTouch(int id) { m_queue.push_back({.kind = Kind::Lift, .id = id}); }
void Input::MoveMouse(Vec2 position) { m_queue.push_back({.kind = Kind::Mouse, .at = position}); }
void Input::Press(MouseButton button) {
    m_queue.push_back({.kind = Kind::Button, .id = static_cast<int>(button), .isDown = true});
}
// isDown stays at its default, false, which makes this a release.
void Input::Release(MouseButton button) { m_queue.push_back({.kind = Kind::Button, .id = static_cast<int>(button)}); }
void Input::Press(Key key) { m_queue.push_back({.kind = Kind::Key, .id = static_cast<int>(key), .isDown = true}); }
void Input::Release(Key key) { m_queue.push_back({.kind = Kind::Key, .id = static_cast<int>(key)}); }
void Input::Press(PadButton button) {
    m_queue.push_back({.kind = Kind::Pad, .id = static_cast<int>(button), .isDown = true});
}
void Input::Release(PadButton button) { m_queue.push_back({.kind = Kind::Pad, .id = static_cast<int>(button)}); }
void Input::Type(std::string text) { m_queue.push_back({.kind = Kind::Text, .text = std::move(text)}); }
void Input::TurnWheel(float notches) { m_queue.push_back({.kind = Kind::Wheel, .at = {0, notches}}); }
void Input::MoveStick(Vec2 position) { m_queue.push_back({.kind = Kind::Stick, .at = position}); }
