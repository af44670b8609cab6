#include "tools/testapp/TestApp.h"

#include <algorithm>
#include <map>

#include "engine/base/Log.h"
#include "engine/base/Text.h"
#include "engine/scene/Resources.h"
#include "engine/scene/Template.h"
#include "foundation/PerRun.h"

namespace VorlaPlatform::Testing {

COMPONENT(TestAppScreen)
COMPONENT(TestAppScreenRegister)
COMPONENT(MainMenu)
COMPONENT(MainMenuButton)
COMPONENT(TaggedText)
COMPONENT(DebugMessaging)
COMPONENT(DebugControl)

// --- Which screens there are

std::vector<Object*>& TestAppScreenRegister::TestScreenTemplates() {
    static constexpr PerRun<std::vector<Object*>, TestAppScreenRegister> templates{};
    return *templates;
}

void TestAppScreenRegister::OnWake() {
    LogInfo("TestAppScreenRegister: Registering Screens Started");
    std::vector<Object*>& templates = TestScreenTemplates();
    templates.clear();
    for (const std::string& file : AllAssetFiles(".xml", "testscreens/screens/")) {
        Object* screen = FindTemplate(AssetName(file));
        if (screen && screen->Find<TestAppScreen>()) templates.push_back(screen);
    }
    std::ranges::sort(templates, PeoplesOrder(), &Object::Name);
    LogInfo("TestAppScreenRegister: Registered " + std::to_string(templates.size()) + " test screens");
}

// --- The menu

void MainMenu::SetupMenu() {
    for (const Object* screen : TestAppScreenRegister::TestScreenTemplates()) {
        Object& copy = Clone(*screen, {.parent = m_screenViewport.Get(), .name = screen->Name()});
        copy.SetActive(false);
        Object& button = Clone(m_buttonTemplate->GetObject(), {.parent = m_buttonList.Get()});
        button.SetName(screen->Name() + "Button");
        button.SetActive(true);
        button.Find<MainMenuButton>()->Initialize(this, &copy, copy.Find<TestAppScreen>()->GetScreenName());
    }
}

void MainMenu::ButtonPressed(Object* screen) {
    for (Object* child : m_screenViewport->Children()) child->SetActive(false);
    if (screen) screen->SetActive(true);
    constexpr Colour k_open{1, 0.82f, 0.29f, 1}, k_closed{1, 1, 1, 1};
    for (Object* key : m_buttonList->Children()) {
        const bool isOpen = screen && key->Find<MainMenuButton>()->m_testScreen == screen;
        if (auto* label = key->FindInChildren<VorlaText>()) label->SetColour(isOpen ? k_open : k_closed);
    }
}

void MainMenuButton::Initialize(MainMenu* menu, Object* testScreen, const std::string& label) {
    m_parent = menu;
    m_testScreen = testScreen;
    GetObject().FindInChildren<VorlaText>()->SetText(label);
}

void MainMenuButton::OnClick() { m_parent->ButtonPressed(m_testScreen.Get()); }

// --- Coloured words

namespace {

// Bright ones, for a dark ground.
Colour ReadColour(std::string_view name) {
    static const std::map<std::string_view, std::string_view> named = {
        {"green", "#8FD13F"}, {"orange", "#FFA630"}, {"red", "#FF6A55"}};
    const auto known = named.find(name);
    Colour colour;
    ParseValue(TypeOf<Colour>(), &colour, known == named.end() ? name : known->second);
    return colour;
}

}  // namespace

void TaggedText::SetText(std::string text) {
    constexpr std::string_view start = "<color=", end = "</color>";
    for (size_t at = text.find('\t'); at != text.npos; at = text.find('\t', at)) text.replace(at, 1, "    ");
    m_spans.clear();
    for (size_t at = text.find(start); at != text.npos; at = text.find(start, at)) {
        const size_t close = text.find('>', at), last = text.find(end, at);
        if (close == text.npos || last == text.npos || close > last) break;
        const Colour colour = ReadColour(std::string_view(text).substr(at + start.size(), close - at - start.size()));
        text.erase(last, end.size());
        text.erase(at, close + 1 - at);
        m_spans.push_back({at, last - (close + 1 - at), colour});
    }
    VorlaText::SetText(std::move(text));
    MarkDirty();
}

void TaggedText::BuildMesh(UIMesh& mesh) {
    VorlaText::BuildMesh(mesh);
    size_t vertex = 0;
    for (const Line& line : Lines()) {
        size_t byte = line.start;
        for (size_t letter = 0; letter < line.letterCount && vertex + 4 <= mesh.vertices.size();
             ++letter, vertex += 4) {
            for (const Span& span : m_spans) {
                if (byte < span.start || byte >= span.end) continue;
                for (size_t i = 0; i < 4; ++i) mesh.vertices[vertex + i].colour = span.colour;
            }
            if (byte < line.end) NextCharacter(GetText(), byte);
        }
    }
}

// --- Results

void DebugMessaging::Log(const std::string& message, TestResult result) {
    switch (result) {
        case TestResult::Pass: return LogPass(message);
        case TestResult::RequiresAction: return LogExternal(message);
        case TestResult::Fail: return LogFail(message);
    }
}

namespace {

void Show(const char* colour, DebugMessaging::TestResult result, const std::string& message) {
    DebugMessaging* console = DebugMessaging::Get();
    if (!console || !console->m_debugText) return;
    console->m_debugText->SetText(std::string("Result: <color=") + colour + ">" + EnumName(result) + "</color>" +
                                  message);
    if (auto* panel = console->Find<DebugControl>()) panel->OpenDebug();
}

}  // namespace

void DebugMessaging::LogPass(const std::string& message) { Show("green", TestResult::Pass, message); }
void DebugMessaging::LogExternal(const std::string& message) { Show("orange", TestResult::RequiresAction, message); }
void DebugMessaging::LogFail(const std::string& message) { Show("red", TestResult::Fail, message); }

}  // namespace VorlaPlatform::Testing
