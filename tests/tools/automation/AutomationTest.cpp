/*
 * Drives the automation server inside the test's own process and checks its answers against the
 * objects it acts on. The fixture builds a small canvas with one pedal and starts the server in
 * the same world; Post sends a command over local HTTP and runs that world's frames until the
 * answer is there, since client and server both live on them. Some tests go round HTTP and use
 * VorlaAppium or the element lookup directly. The pedal's public fields are the witness for what a
 * touch really did.
 */
#include <gmock/gmock.h>
#include <unistd.h>

#include "engine/base/Json.h"
#include "engine/input/Input.h"
#include "engine/net/Http.h"
#include "engine/scene/World.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/EventSystem.h"
#include "engine/ui/RectTransform.h"
#include "engine/ui/UIControls.h"
#include "engine/ui/UIImage.h"
#include "engine/ui/UIText.h"
#include "tools/automation/Element.h"
#include "tools/automation/Server.h"
#include "tools/automation/VorlaAppium.h"
#include "ui/framework/Sticky.h"

using testing::EndsWith;
using testing::HasSubstr;
using testing::StartsWith;

namespace {

// Lets go when no finger is down, like a pedal.
class Pedal : public Component, public PointerDownHandler, public PointerUpHandler {
public:
    bool m_isHeld = false;
    int m_presses = 0;
    int m_level = 0;
    void SetLevel(int level) { m_level = level; }
    int Level() const { return m_level; }
    // Just these two names are registered as methods, and Level as a property. The held flag is
    // left out, which the test of reflection relies on.
    METHODS(SetLevel, Level)
    PROPERTIES(Level)
    FIELDS_AFTER(Component, m_level)

    void OnPointerDown(PointerEvent&) override { m_presses += !std::exchange(m_isHeld, true); }
    void OnPointerUp(PointerEvent&) override { m_isHeld = false; }
    void OnFrame() override {
        // Looks at the fingers themselves and not at events, so a hold that is only announced by a
        // pointer-down event ends on the next frame. A touch has to keep a finger down in Input to
        // last.
        if (!GetWorld().Service<Input>().IsAnyPointerDown()) m_isHeld = false;
    }
};
COMPONENT(Pedal)

class Automation : public testing::Test {
protected:
    Automation() {
        m_world.Service<Input>();
        Object::Create("EventSystem").Add<EventSystem>();
        Object& canvas = Object::Create("Canvas");
        canvas.Add<Canvas>();
        Object& play = Object::Create("Play (1)", {&canvas});
        RectTransform& rect = RectOf(play);
        // Anchors and pivot all sit in the upper left corner, so the position counts from there,
        // with y negative downwards. The fractions are there on purpose: 100.9 and -40.2 have to
        // appear as 100 and 40 in the page.
        rect.SetAnchors({0, 1}, {0, 1});
        rect.SetPivot({0, 1});
        rect.SetAnchoredPosition({100.9f, -40.2f});
        rect.SetSize({200, 80});
        play.Add<UIImage>();  // something to hit
        m_pedal = &play.Add<Pedal>();
        Object::Create("label", {&play}).Add<UIText>().SetText("ab");
        m_server = &Object::Create("Server").Add<RXW::Server>();
        EXPECT_TRUE(m_server->Start());
    }

    // As a client on another thread does, while the game's frames go on.
    Value Post(const std::string& command, ValueMap data = {}, std::string token = "right") {
        auto& http = m_world.Service<Http>();
        // The word right stands for the running server's own token, which is known only after the
        // start; another text is sent as it is.
        const auto call =
            http.Send({.url = "http://127.0.0.1:" + std::to_string(m_server->Port()) + "/" + command,
                       .method = "POST",
                       .headers = {{"Authorization", "Bearer " + (token == "right" ? m_server->Token() : token)},
                                   {"Connection", "close"}},  // or ending the server waits for it
                       .body = ToJson(std::move(data)),
                       .timeout = 1e6});  // of the world's clock, which runs ahead here
        while (!call->IsDone()) m_world.Frame(1.0 / 30);
        m_status = call->Status();
        // An answer is expected to have a body even when it is a refusal. Without one the test
        // fails with the transport's error, and the caller gets an empty value instead of a parse
        // error.
        EXPECT_FALSE(call->Body().empty()) << call->Error();
        return call->Body().empty() ? Value() : ParseJson(call->Body());
    }
    std::string Find(const std::string& selector, const std::string& strategy = "name") {
        return Post("FindElement", {{"strategy", strategy}, {"selector", selector}})["value"]["ELEMENT"].AsText();
    }

    World m_world;
    // Both pointers refer to components that belong to objects of the world above. After a test
    // destroys the pedal's object it must not use m_pedal again.
    RXW::Server* m_server;
    Pedal* m_pedal;
    long m_status = 0;
};

TEST_F(Automation, OnlyThisRunsTokenOpensTheDoor) {
    Post("PageSource", {}, "guessed");
    EXPECT_EQ(m_status, 401);
    Post("Nonsense");
    // With the right token the unknown command gets as far as the lookup and is not found, while
    // the known one above was already turned away for its token.
    EXPECT_EQ(m_status, 404);
}

TEST_F(Automation, ThePageShowsWhatCanBePressed) {
    const std::string page = Post("PageSource")["value"].AsText();
    // The blank and the brackets can't stand in an XML tag, so each becomes a dot: Play (1) turns
    // into Play..1. while the path keeps the real name.
    EXPECT_THAT(page, HasSubstr("<Play..1. class="));
    EXPECT_THAT(page, HasSubstr("xpath=\"/Canvas/Play (1)\" index=\"0\" resource-id=\"\""));
    // The second pair is width and height, not the opposite corner, which would be 300,120.
    EXPECT_THAT(page, HasSubstr("bounds=\"[100,40][200,80]\" clickable=\"true\" checkable=\"false\""));
}

TEST_F(Automation, ATouchHoldsAPedalUntilItIsLifted) {
    const std::string pedal = Find("Play (1)");
    Post("TouchDownElement", {{"elementId", pedal}});
    // One second of frames, in each of which the pedal would let go by itself if no finger were
    // down.
    for (int i = 0; i < 30; ++i) m_world.Frame(1.0 / 30);
    EXPECT_TRUE(m_pedal->m_isHeld);
    Post("TouchDownElement", {{"elementId", pedal}});
    // The pedal counts a press only when it was not held before, so 2 proves that the second touch
    // lifted the first finger before it came down again.
    EXPECT_EQ(m_pedal->m_presses, 2) << "as after a race that ended with the gas held";
    Post("TouchUpElement", {{"elementId", pedal}});
    EXPECT_FALSE(m_pedal->m_isHeld);
}

TEST_F(Automation, NoFingerStaysOnWhatIsGone) {
    Post("TouchDownElement", {{"elementId", Find("Play (1)")}});
    Destroy(&m_pedal->GetObject());
    for (int i = 0; i < 3; ++i) m_world.Frame(1.0 / 30);
    EXPECT_FALSE(m_world.Service<Input>().IsAnyPointerDown());
}

TEST_F(Automation, ALongClickAnswersAfterItsTimeAlsoWhereTheGameStands) {
    m_world.SetTimeScale(0);
    const double before = m_world.Time().real;
    EXPECT_EQ(Post("TouchLongClickElement", {{"elementId", Find("Play (1)")}, {"duration", 1.5}})["status"].AsText(),
              "0");
    // Measured on the real clock, because the scaled one stands still here. The answer may come
    // only after the whole 1.5 seconds, and the finger must be up by then.
    EXPECT_GE(m_world.Time().real, before + 1.5);
    EXPECT_FALSE(m_pedal->m_isHeld);
    EXPECT_EQ(VorlaAppium::Create()->FrameRate(), 30);
}

TEST_F(Automation, AClientThatHangsUpTakesItsFingerAlong) {
    const std::string pedal = Find("Play (1)");
    auto& http = m_world.Service<Http>();
    auto call = http.Send({.url = "http://127.0.0.1:" + std::to_string(m_server->Port()) + "/TouchLongClickElement",
                           .method = "POST",
                           .headers = {{"Authorization", "Bearer " + m_server->Token()}},
                           .body = ToJson(ValueMap{{"elementId", pedal}, {"duration", 1e6}})});
    // Each round gives the world 0.01 s and the server's thread a real millisecond. All 5000
    // rounds make 50 s of world time, far below the 1e6 s of the click, so a release can't come
    // from the click running out.
    const auto wait = [&](bool isHeld) {
        for (int i = 0; i < 5000 && m_pedal->m_isHeld != isHeld; ++i) {
            m_world.Frame(0.01);
            usleep(1000);
        }
        return m_pedal->m_isHeld == isHeld;
    };
    ASSERT_TRUE(wait(true));
    // Giving up the call ends the request from the client's side while the finger is still down.
    call.reset();
    EXPECT_TRUE(wait(false));
}

TEST_F(Automation, MembersAreReachedByNameAndOnlyRegisteredOnes) {
    const std::string pedal = Find("Play (1):Pedal");
    const auto reflect = [&](const char* type, const char* name) {
        return Post("ElementReflection", {{"elementId", pedal}, {"type", type}, {"name", name}})["value"].AsText();
    };
    // The argument travels in the type, behind the colon, and the name says which method gets it.
    reflect("method1:42", "SetLevel");
    EXPECT_EQ(m_pedal->m_level, 42);
    EXPECT_EQ(reflect("property", "Level"), "42");
    EXPECT_THAT(reflect("property", "m_isHeld"), StartsWith("Error: "));
}

TEST_F(Automation, AHoldLastsAsLongAsAsked) {
    m_world.SetTimeScale(0);
    VorlaAppium* hands = VorlaAppium::Create();
    // The text is a name, a comma and the seconds. Without seconds, or with a name that no object
    // has, nothing is held and the answer is false.
    EXPECT_FALSE(hands->PerformHold("Play (1)"));
    EXPECT_FALSE(hands->PerformHold("Nobody,2"));
    EXPECT_TRUE(hands->PerformHold("Play (1),2"));
    // 58 frames are 1.93 s, just short of the two asked for; the six below make it 2.13 s. The
    // time scale is 0, so the hold can't be counting scaled time.
    for (int i = 0; i < 58; ++i) m_world.Frame(1.0 / 30);
    EXPECT_TRUE(m_pedal->m_isHeld);
    for (int i = 0; i < 6; ++i) m_world.Frame(1.0 / 30);
    EXPECT_FALSE(m_pedal->m_isHeld);
}

TEST_F(Automation, ARecorderWritesWhatIsPressedAndHowLongOneWaited) {
    VorlaAppium::Create();
    VorlaAppium::StartRecording();
    Input& hands = m_world.Service<Input>();
    // The pause after a press is written on that press's own line: 3.2 s after the second is
    // rounded up to 4, while 1 s after the first and none after the third leave no trace.
    for (const double gap : {1.0, 3.2, 0.0}) {
        // The button reaches from 40 to 120 below the top edge, so this y counts from the bottom.
        const int finger = hands.HoldTouch({150, 650});
        // Lets the press be seen before the release without adding to the time waited.
        m_world.Frame(0);
        hands.ReleaseTouch(finger);
        m_world.Frame(gap);
    }
    VorlaAppium::AddComment("MainScreen screen");
    const std::string press = "\tWhen I press the button with path \"/Canvas/Play (1)\"";
    EXPECT_THAT(VorlaAppium::TestScript(), EndsWith("-reset\n" + press + "\n" + press + " and wait 4 seconds\n" +
                                                    press + "\n\t# MainScreen screen\n"));
}

TEST_F(Automation, TextsAreReadAndAppended) {
    const std::string label = Find("label");
    Post("SetElementText", {{"elementId", label}, {"text", "c"}});
    EXPECT_EQ(Post("GetElementText", {{"elementId", label}})["value"].AsText(), "abc");
}

TEST_F(Automation, AStickyIdOutlivesItsObject) {
    m_pedal->GetObject().Add<RXW::Sticky>([](RXW::Sticky& sticky) { sticky.m_sUniqueGuid = "1234"; });
    EXPECT_EQ(&RXW::GetElementById("RXW-1234"), &m_pedal->GetObject());

    // Of two with the same id, it means the one that was found last.
    Object& copy = Clone(m_pedal->GetObject());
    // The clone carries the same sticky id, so only a new name lets Find pick it. That find is
    // what turns the id towards the copy; once the copy is destroyed, the id leads back to the
    // first object.
    copy.SetName("Copy");
    EXPECT_EQ(Find("Copy:Pedal"), "RXW-1234:Pedal");
    EXPECT_EQ(&RXW::GetElementById("RXW-1234:Pedal"), copy.Find<Pedal>());
    DestroyNow(&copy);
    EXPECT_EQ(&RXW::GetElementById("RXW-1234:Pedal"), m_pedal);
}

struct Mistake {
    const char* name;
    const char* command;
    ValueMap data;
    const char* error;
};
class AutomationRefuses : public Automation, public testing::WithParamInterface<Mistake> {};

TEST_P(AutomationRefuses, WithTheReason) {
    const Value answer = Post(GetParam().command, GetParam().data);
    // These mistakes are told in the body: status 13, with the reason as the value where a result
    // would be.
    EXPECT_EQ(answer["status"].AsText(), "13");
    EXPECT_THAT(answer["value"].AsText(), HasSubstr(GetParam().error));
}

INSTANTIATE_TEST_SUITE_P(
    Automation, AutomationRefuses,
    testing::Values(Mistake{"MissingComponent",
                            "FindElement",
                            {{"strategy", "name"}, {"selector", "Play (1):UIText"}},
                            "Could not find <UIText> on <Play (1)>"},
                    Mistake{"SeveralByPath",
                            "FindElement",
                            {{"strategy", "xpath"}, {"selector", "a"}, {"multiple", true}},
                            "FindElement - Do not currently support xpath"},
                    Mistake{"UnknownId", "ClickElement", {{"elementId", "999999"}}, "There is no element"},
                    Mistake{"NoId", "ClickElement", {{"elementId", "x"}}, "is no element id"}),
    [](const auto& row) { return std::string(row.param.name); });

}  // namespace
