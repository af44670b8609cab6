/*
 * Shows how the billboards stand and lets a tester switch their debugger, their menu mode and the
 * billboards themselves. The states are read once at the start of a drawing, and labels, captions
 * and the values handed to the setters all follow from that reading, so a press asks for the
 * opposite of what was shown. The component keeps nothing itself, and the labels catch up at the
 * next drawing.
 */
#include "engine/base/Log.h"
#include "engine/base/TextForms.h"
#include "platform/ads/VorlaBillboards.h"
#include "platform/debug/DebugPanel.h"

// The posters beside the tracks.
class DebugAnzu : public Component {
public:
    void RenderDebugPanel() {
        // Has to come before Get(), whose result is dereferenced at once.
        if (!VorlaBillboards::Exists()) return;
        VorlaBillboards& billboards = *VorlaBillboards::Get();
        auto& gui = GetWorld().Service<DebugGui>();
        const auto told = [](bool value) { return Value(value).AsText(); };
        const bool isOn = billboards.AnzuIsInitialized(), isMenu = billboards.GetMenuMode(),
                   isDebugged = billboards.GetAnzuDebuggerState();

        gui.Label(std::string("HAS ANZU INITIALIZED? <b>") +
                  (isOn ? "<color=#00ff00ff>TRUE" : "<color=#ff8888ff>FALSE") + "</color></b>");
        gui.Space(10);
        gui.Label("Is Anzu Debugger Enabled? " + told(isDebugged));
        gui.Space(5);
        if (gui.Button(isDebugged ? "Disable Anzu Debug?" : "Enable Anzu Debug?")) {
            billboards.SetAnzuDebuggerState(!isDebugged);
            // Asks the billboards again instead of using isDebugged, so the log tells what the
            // setter left behind.
            LogInfo("Anzu debugger: " + told(billboards.GetAnzuDebuggerState()));
        }
        gui.Space(10);
        gui.Label("Is Menu Mode Active? " + told(isMenu));
        gui.Space(5);
        if (gui.Button(isMenu ? "Disable Menu Mode?" : "Enable Menu Mode?")) {
            billboards.SetMenuMode(!isMenu);
            LogInfo("Anzu menu mode: " + told(billboards.GetMenuMode()));
        }
        gui.Space(10);
        gui.Label("Is Anzu Active? " + told(isOn));
        gui.Space(5);
        if (gui.Button(isOn ? "Disable Anzu Billboards?" : "Enable Anzu Billboards?")) {
            billboards.SetAnzuState(!isOn);
            LogInfo("Changing Anzu State to : " + told(!isOn));
        }
        gui.Space(10);
    }
};
COMPONENT(DebugAnzu)
DEBUG_SECTION(DebugAnzu, "Anzu", 90, &DebugAnzu::RenderDebugPanel)
