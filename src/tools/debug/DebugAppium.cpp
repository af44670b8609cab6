/*
 * Records a tester's presses into a script, guided by the visibility of the debug panel. The
 * button in the section only sets a flag; the handler made in OnStart reads it when the panel
 * closes and starts the recorder, and stops it when the panel opens. Opened screens add a comment
 * with their name, and the section shows, clears or mails the text gathered so far.
 */
#include "foundation/EventCodes.h"
#include "foundation/EventSubscriptions.h"
#include "platform/core/VorlaEmail.h"
#include "platform/debug/DebugPanel.h"
#include "tools/automation/VorlaAppium.h"
#include "ui/framework/VorlaScreenBase.h"

// Writes down what a tester presses while the panel is closed, as a script.
class DebugAppium : public Component {
public:
    void OnStart() override {
        DebugPanel::VisibilityChanged().Add(this, [this](bool isVisible) {
            if (!isVisible && m_recordWhenDebugPanelClosed)
                VorlaAppium::StartRecording();
            else
                VorlaAppium::StopRecording();
        });
        SubscribeTo(*this, VorlaUIEventCode::ScreenOpened, [](const EnumValue&, const Value& parameter) {
            if (const auto* screen = parameter.AsObject<VorlaScreenBase>())
                VorlaAppium::AddComment(EnumName(screen->ScreenName()) + " screen");
        });
    }

    void RenderDebugPanel() {
        auto& gui = GetWorld().Service<DebugGui>();
        gui.BeginRow();
        // Nothing starts yet at the press. The flag outlives an opening of the panel, so each
        // later closing starts the recorder again until the flag is taken back.
        if (gui.Button(m_recordWhenDebugPanelClosed ? "Stop Recording" : "Start Recording"))
            m_recordWhenDebugPanelClosed = !m_recordWhenDebugPanelClosed;
        if (gui.Button("Clear")) VorlaAppium::Clear();
        if (gui.Button("Save")) VorlaEmail::Send("", "SmokeTest.feature", VorlaAppium::TestScript(), false);
        gui.EndRow();
        gui.BeginScroll("script", 250);
        gui.TextArea(VorlaAppium::TestScript());
        gui.End();
    }

private:
    bool m_recordWhenDebugPanelClosed = false;
};
COMPONENT(DebugAppium)
DEBUG_SECTION(DebugAppium, "Appium", 90, &DebugAppium::RenderDebugPanel)
