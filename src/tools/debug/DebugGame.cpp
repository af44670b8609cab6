// What the panel changes in the running game, and the ways to break it.

#include <algorithm>
#include <csignal>
#include <stdexcept>
#include <thread>

#include "engine/base/Guard.h"
#include "engine/base/TextForms.h"
#include "foundation/EventCodes.h"
#include "foundation/EventRouter.h"
#include "game/shell/Game.h"
#include "game/shell/Player.h"
#include "platform/debug/DebugPanel.h"
#include "platform/notifications/VorlaNotifications.h"
#include "platform/prefs/EnginePrefs.h"
#include "ui/framework/ScreenNames.h"
#include "ui/framework/VorlaScreenManager.h"
#include "ui/screens/race/UIRaceScreen.h"

namespace {

// OnStart reads under this key what RenderInputTest has written, so the ID lasts from one run to
// the next.
constexpr const char* k_testId = "InputTestID";

}  // namespace

class DebugGame : public Component {
public:
    // Goes past SetTestId, so that an ID just read from the prefs doesn't count as changed.
    void OnStart() override { InputRecording::SetTestId(EnginePrefs::Get().GetString(k_testId)); }

    void RenderDebugPanel() {
        auto& gui = GetWorld().Service<DebugGui>();
        if (Game* game = Game::Get()) {
            gui.BeginRow();
            gui.Label("Server Time = " + FormatDate(Game::ServerTime()));
            if (gui.Button("Force Time Sync")) game->SyncServerTime();
            gui.EndRow();
        }
        if (Player* player = Game::Player()) {
            const bool isOn = player->IsTurboEnabled();
            if (gui.Button(std::string("Nitro: <b>") + (isOn ? "<color=#00ff00ff>ON" : "<color=#ff8888ff>OFF") +
                           "</color></b>")) {
                player->SetIsTurboEnabled(!isOn);
                // Sent after the switch, so whoever refreshes on this event finds the new state.
                EventRouter::Global().RouteEvent(VorlaUIEventCode::RefreshContent,
                                                 ValueList{ScreenNames::RaceScreen, Value()});
            }
        }
        RenderInputTest(gui);
        // Exists() stands first: without notifications the button isn't even drawn. The game is
        // asked for in the same way below.
        if (VorlaNotifications::Exists() && gui.Button("Test Notification")) SendTestNotification();
        if (Game* game = Game::Get(); game && gui.Button("Show IDFA and ToS Popups"))
            game->ShowTermsOfServicePopups(true);
        // Stays last, because a throw in there ends the drawing, and whatever followed would be
        // missing from that frame.
        RenderErrorTests(gui);
    }

private:
    void RenderInputTest(DebugGui& gui) {
        gui.Space(10);
        // A copy for the text field to edit. The ID in use changes only through SetTestId, which
        // cleans it first.
        std::string id = InputRecording::TestId();
        gui.BeginRow();
        gui.Label("Test ID: ", 50);
        if (gui.TextField("Test ID", id, 150)) SetTestId(id);
        if (gui.Button("<Reset>", {.width = 75, .isEnabled = !id.empty()})) SetTestId("");
        gui.EndRow();

        gui.Space(5);
        const DebugButton large{.width = 150, .height = 30};
        const bool isRecording = UIRaceScreen::IsRecordingInput(), isPlaying = UIRaceScreen::IsPlayingInput();
        gui.BeginRow();
        // The result is kept until both buttons and the row are finished; acting here would leave
        // the row open if something threw.
        const bool records = gui.Button(isRecording ? "Stop Recording" : "Record Input", large);
        gui.Space(10);
        const bool plays = gui.Button(isPlaying ? "Stop Playback" : "Playback Input", large);
        gui.EndRow();
        if (!records && !plays) return;
        // The prefs are written when either large button is pressed, not at each letter. An ID
        // that was typed but followed by no such press is gone after the run.
        if (m_hasTestIdChanged) {
            EnginePrefs::Get().SetString(k_testId, InputRecording::TestId());
            EnginePrefs::Get().Save();
            m_hasTestIdChanged = false;
        }
        // Each call gets the opposite of the state read above: while a recording runs, RecordInput
        // gets false. The panel closes only if the call returns true, and otherwise stays open.
        if (records ? UIRaceScreen::RecordInput(!isRecording) : UIRaceScreen::PlaybackInput(!isPlaying))
            DebugPanel::Close();
    }

    // Takes out the spaces before comparing: "lap 2" becomes "lap2". If that is the ID already in
    // use, nothing is marked as changed, so typing a lone space leads to no writing of the prefs.
    void SetTestId(std::string id) {
        std::erase(id, ' ');
        if (id == InputRecording::TestId()) return;
        InputRecording::SetTestId(id);
        m_hasTestIdChanged = true;
    }

    // Due ten seconds after the press, which leaves time to put the game into the background.
    static void SendTestNotification() {
        const VorlaNotifications::Parameters icons{{"smallIcon", "small_icon"}, {"largeIcon", "large_icon"}};
        VorlaNotifications::Get()->AddLocalNotification("Test", "Test", "Test", TimeSpan::FromSeconds(10),
                                                        VorlaNotifications::k_defaultNotificationChannelId, &icons, 1);
    }

    // They show whether the makers hear of it. What is thrown while drawing, the panel catches and reports.
    void RenderErrorTests(DebugGui& gui) {
        gui.Space(8);
        // Sends the signal itself, without touching memory. A signal is no C++ exception, so the
        // panel's catch doesn't see this one.
        if (gui.Button("Force Crash - Access Violation")) std::raise(SIGSEGV);
        if (gui.Button("Throw Invalid Operation Exception"))
            throw std::logic_error("Uncaught exception created from Debug Panel.");
        if (gui.Button("Throw Thread Exception")) {
            // The temporary jthread joins at the end of this statement, so the drawing waits for
            // it. The panel can catch only what is thrown on its own thread, and an exception that
            // leaves a thread's function ends the program through std::terminate; hence Guarded
            // stands inside the thread.
            std::jthread([] {
                Guarded("a thread", nullptr,
                        [] { throw std::runtime_error("Exception on a thread created from Debug Panel"); });
            });
        }
        if (gui.Button("Throw Non Fatal Exception"))
            throw std::runtime_error("Test General Non Fatal Exception from Debug Panel");
        if (gui.Button("Throw Null Reference Exception")) {
            const Ref<Object> nothing;
            // The empty reference is tested and never followed, so this takes the way of an
            // exception and not that of a signal.
            if (!nothing) throw std::logic_error("The reference is none");
        }
    }

    bool m_hasTestIdChanged = false;  // and isn't kept yet
};
COMPONENT(DebugGame)
DEBUG_SECTION(DebugGame, "Game", 90, &DebugGame::RenderDebugPanel)

class DebugAgeGate : public Component {
public:
    void RenderDebugPanel() {
        if (!GetWorld().Service<DebugGui>().Button("Open Age Gate Popup")) return;
        VorlaScreenManager::OpenPopup(PopupNames::AgeGatePopup);
    }
};
COMPONENT(DebugAgeGate)
DEBUG_SECTION(DebugAgeGate, "Age Gate", 90, &DebugAgeGate::RenderDebugPanel)
