#pragma once

#include <string>
#include <vector>

#include "foundation/VorlaSingleton.h"
#include "ui/framework/VorlaText.h"

// The screens on which developers try the phone's services by hand, one for each:
//
//   ./play --test-screens
//
// They run without the game, on a phone of their own. The first screen chooses which services
// start (Boot.cpp), then the scene VorlaPlatform lists all templates in assets/testscreens/screens that
// have a TestAppScreen. The results of some presses stand in the console below, all others in the log.
namespace VorlaPlatform::Testing {

// Marks the root of a test screen.
class TestAppScreen : public Component {
public:
    const std::string& GetScreenName() const { return m_testScreenName; }
    FIELDS_AFTER(Component, m_testScreenName)

private:
    std::string m_testScreenName;  // as its key in the menu says
};

class TestAppScreenRegister : public Component {
public:
    static std::vector<Object*>& TestScreenTemplates();
    void OnWake() override;
};

class MainMenuButton;

// Opens one screen at a time. Closed ones keep their state.
class MainMenu : public Component {
public:
    void SetupMenu();
    void ButtonPressed(Object* screen);
    void OnStart() override { SetupMenu(); }

    Ref<MainMenuButton> m_buttonTemplate;
    Ref<Object> m_buttonList, m_screenViewport;
    FIELDS_AFTER(Component, m_buttonTemplate, m_buttonList, m_screenViewport)
};

class MainMenuButton : public Component {
public:
    void Initialize(MainMenu* menu, Object* testScreen, const std::string& label);
    void OnClick();

    Ref<MainMenu> m_parent;
    Ref<Object> m_testScreen;
    FIELDS_AFTER(Component, m_parent, m_testScreen)
    METHODS(OnClick)
};

// Words in which <color=green> or <color=#ff0000ff> holds until </color>, and a tab is wide.
class TaggedText : public VorlaText {
public:
    void SetText(std::string text) override;
    FIELDS_AFTER(VorlaText)

protected:
    void BuildMesh(UIMesh& mesh) override;

private:
    struct Span {
        size_t start, end;  // bytes of the text without its tags
        Colour colour;
    };
    std::vector<Span> m_spans;
};

// The panel of the console.
class DebugControl : public Component {
public:
    void OpenDebug() { m_debugPanel->SetActive(true); }
    void CloseDebug() { m_debugPanel->SetActive(false); }
    void ClearDebug() { m_debugPanelText->SetText(""); }

    Ref<Object> m_debugPanel;
    Ref<TaggedText> m_debugPanelText;
    FIELDS_AFTER(Component, m_debugPanel, m_debugPanelText)
    METHODS(OpenDebug, CloseDebug, ClearDebug)
};

// What the last press came to.
class DebugMessaging : public VorlaSingleton<DebugMessaging> {
public:
    MEMBER_ENUM(TestResult, Pass, RequiresAction, Fail)

    static void Log(const std::string& message, TestResult result);
    static void LogPass(const std::string& message);
    static void LogExternal(const std::string& message);  // somebody must look elsewhere
    static void LogFail(const std::string& message);

    Ref<TaggedText> m_debugText;
    FIELDS_AFTER(Component, m_debugText)
};

template <NamedEnum E>
std::vector<std::string> NamesOf() {  // to choose from, in the order of their values
    std::vector<std::string> names;
    for (const auto& [name, number] : EnumTypeOf(E{}).Members()) names.push_back(name);
    return names;
}

}  // namespace VorlaPlatform::Testing
