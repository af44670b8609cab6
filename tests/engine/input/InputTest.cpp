/*
 * Drives Input in two ways: through its own methods for touches, keys and sticks, and through SDL
 * events pushed at a real window. Changes made between frames become visible when the world steps
 * a frame, so each test acts, steps, and then looks. The Phone component writes down the pause,
 * focus and quit calls it gets in one global list, which shows their order.
 */
#include <SDL.h>
#include <gmock/gmock.h>

#include <csignal>

#include "engine/input/Input.h"
#include "engine/scene/World.h"

using testing::ElementsAre;

namespace {

// Global because the world creates the Phone; the fixture empties it before each test.
std::vector<std::string> g_story;

class Phone : public Component {
public:
    void OnPause(bool isPaused) override { g_story.push_back(isPaused ? "pause" : "resume"); }
    void OnFocus(bool hasFocus) override { g_story.push_back(hasFocus ? "focus" : "no focus"); }
    void OnQuit() override { g_story.push_back("quit"); }
};
COMPONENT(Phone)

class InputTest : public testing::Test {
protected:
    InputTest() {
        g_story.clear();
        m_world.Frame(0);
        Object::Create("phone").Add<Phone>();
    }
    void Frame() { m_world.Frame(0.02); }

    World m_world;
    // Must stay below m_world, from which it is initialised.
    Input& m_input = m_world.Service<Input>();
};

TEST_F(InputTest, ATapShorterThanAFrameIsStillATap) {
    const int id = m_input.HoldTouch({100, 50});
    m_input.MoveTouch(id, {110, 50});
    m_input.MoveTouch(id, {130, 60});
    m_input.ReleaseTouch(id);
    Frame();
    // Began, two moves and the release all came before this frame. The first frame shows only the
    // start, at the place where the finger came down.
    EXPECT_EQ(m_input.FindTouch(id)->phase, TouchPhase::Began);
    EXPECT_EQ(m_input.FindTouch(id)->position, Vec2(100, 50));
    Frame();
    EXPECT_EQ(m_input.FindTouch(id)->phase, TouchPhase::Ended);
    // Both moves are added up: (130, 60) less (100, 50). The touch is still listed in this frame
    // but no longer counts as a pointer that is down.
    EXPECT_EQ(m_input.FindTouch(id)->delta, Vec2(30, 10));
    EXPECT_FALSE(m_input.IsAnyPointerDown());
    Frame();
    EXPECT_TRUE(m_input.Touches().empty());

    m_input.Press(Key::Space);
    m_input.Release(Key::Space);
    Frame();
    // A key pressed and released between two frames is spread over two frames in the same way, and
    // Jump hears the space key.
    EXPECT_TRUE(m_input.WasPressed(Key::Space) && m_input.WasPressed("Jump"));
    Frame();
    EXPECT_TRUE(m_input.WasReleased(Key::Space) && !m_input.IsDown(Key::Space));
}

TEST_F(InputTest, TwoFingersKeepTheirIdsAndAFreedOneIsTakenAgain) {
    const int gas = m_input.HoldTouch({1000, 100});
    const int brake = m_input.HoldTouch({100, 100});
    Frame();
    m_input.ReleaseTouch(gas);
    Frame();
    // The first frame after the release shows the touch as ended and the second removes it, which
    // frees its id while the other finger stays down.
    Frame();
    EXPECT_EQ(m_input.FindTouch(brake)->phase, TouchPhase::Stationary);
    EXPECT_EQ(m_input.HoldTouch({900, 100}), gas);
}

TEST_F(InputTest, ANamedButtonHearsItsOwnSwitchesOnly) {
    m_input.Press(MouseButton::Left);
    Frame();
    EXPECT_TRUE(m_input.WasPressed("Fire1") && m_input.IsHeld("Fire1"));
    // The left mouse button belongs to Fire1 alone; a switch wired to a wrong name would show
    // here.
    EXPECT_FALSE(m_input.IsHeld("Jump") || m_input.IsHeld("Submit") || m_input.IsHeld("Fire2"));
    m_input.Press(PadButton::A);
    // Neither odd key may switch on a named button. Submit is down because of the pad's A, which
    // Jump and Fire2 don't listen to.
    m_input.Press(static_cast<Key>(290));  // some key of a large keyboard
    m_input.Press(Key::None);              // one that SDL has no name for
    Frame();
    EXPECT_TRUE(m_input.IsHeld("Submit"));
    EXPECT_FALSE(m_input.IsHeld("Jump") || m_input.IsHeld("Fire2"));
}

TEST_F(InputTest, AxesAddKeysAndStickAndStayWithinOne) {
    m_input.Press(Key::D);
    m_input.MoveStick({0.5f, -0.25f});
    Frame();
    // The key gives 1 and the stick 0.5; the sum of 1.5 is cut to 1.
    EXPECT_EQ(m_input.Axis("Horizontal"), 1);
    EXPECT_EQ(m_input.Axis("Vertical"), -0.25f);
    m_input.Press(Key::Left);
    Frame();
    // D and Left cancel out, 1 - 1, and the stick's 0.5 remains. The sum is cut only at the end;
    // cutting after D and the stick would leave 0.
    EXPECT_EQ(m_input.Axis("Horizontal"), 0.5f);
}

class WindowTest : public InputTest {
protected:
    WindowTest() {
        SDL_InitSubSystem(SDL_INIT_VIDEO);
        m_window = SDL_CreateWindow("input", 0, 0, 640, 360, 0);
        // Takes in the events that making the window caused; the story is cleared afterwards so
        // that they don't count in the tests.
        Frame();
        g_story.clear();
    }
    ~WindowTest() override {
        SDL_DestroyWindow(m_window);
        SDL_QuitSubSystem(SDL_INIT_VIDEO);
    }
    void Tell(uint32_t type, const std::function<void(SDL_Event&)>& fill) {
        // Zeroed, so a field that a test doesn't fill is 0, such as the y of the mouse below.
        SDL_Event event{};
        event.type = type;
        fill(event);
        SDL_PushEvent(&event);
        // Events wait in SDL's queue until a frame collects them.
        Frame();
    }
    void TellWindow(uint8_t what) {
        Tell(SDL_WINDOWEVENT, [&](SDL_Event& event) {
            event.window.windowID = SDL_GetWindowID(m_window);
            event.window.event = what;
        });
    }

    SDL_Window* m_window;
};

TEST_F(WindowTest, PositionsCountFromTheBottomLeft) {
    Tell(SDL_MOUSEMOTION, [&](SDL_Event& event) {
        event.motion.windowID = SDL_GetWindowID(m_window);
        event.motion.x = 10;
    });
    // SDL counts from the top left, and a mouse position means the middle of its pixel: 10 + 0.5,
    // and 360 - 0 - 0.5.
    EXPECT_EQ(m_input.MousePosition(), Vec2(10.5f, 359.5f));

    Tell(SDL_FINGERDOWN, [&](SDL_Event& event) {
        event.tfinger.windowID = SDL_GetWindowID(m_window);
        event.tfinger.x = 0.5f;
        event.tfinger.y = 0.25f;
    });
    ASSERT_EQ(m_input.Touches().size(), 1u);
    // SDL gives fingers as fractions of the window: 0.5 * 640 is 320, and (1 - 0.25) * 360 is 270.
    EXPECT_EQ(m_input.Touches()[0].position, Vec2(320, 270));
}

TEST_F(WindowTest, AndroidsBackButtonIsEscape) {
    Tell(SDL_KEYDOWN, [](SDL_Event& event) { event.key.keysym.scancode = SDL_SCANCODE_AC_BACK; });
    EXPECT_TRUE(m_input.WasBackPressed());
}

TEST_F(WindowTest, AMinimisedWindowIsAPausedPhone) {
    TellWindow(SDL_WINDOWEVENT_FOCUS_LOST);
    TellWindow(SDL_WINDOWEVENT_MINIMIZED);
    TellWindow(SDL_WINDOWEVENT_RESTORED);
    TellWindow(SDL_WINDOWEVENT_FOCUS_GAINED);
    // Losing the focus alone doesn't pause; minimising does.
    EXPECT_THAT(g_story, ElementsAre("no focus", "pause", "resume", "focus"));
    EXPECT_FALSE(m_world.IsQuitAsked());
}

TEST_F(WindowTest, ClosingTheWindowPausesBeforeItQuits) {
    TellWindow(SDL_WINDOWEVENT_CLOSE);
    // Closing only asks for the end. The loop that runs the world has to call Quit, as the next
    // line does.
    EXPECT_TRUE(m_world.IsQuitAsked());
    m_world.Quit();
    EXPECT_THAT(g_story, ElementsAre("pause", "quit"));
}

TEST_F(InputTest, AGameThatEndsItselfPausesBeforeItQuits) {
    // No frame runs between the two calls, so Quit itself must see to it that the pause comes
    // first.
    m_world.AskToQuit();
    m_world.Quit();
    EXPECT_THAT(g_story, ElementsAre("pause", "quit"));
}

class Signals : public InputTest, public testing::WithParamInterface<int> {};

TEST_P(Signals, PauseBeforeTheyQuit) {
    // The handler has run by the time raise returns, and the next frame must turn the signal into
    // a request to quit.
    std::raise(GetParam());
    Frame();
    EXPECT_TRUE(m_world.IsQuitAsked());
    m_world.Quit();
    EXPECT_THAT(g_story, ElementsAre("pause", "quit"));
}
INSTANTIATE_TEST_SUITE_P(TermAndHangUp, Signals, testing::Values(SIGTERM, SIGHUP));

}  // namespace
