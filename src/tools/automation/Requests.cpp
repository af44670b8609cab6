// The commands of the automation server. Events go to the element's own
// handlers, as a test driver expects, and not to whatever lies on top of it.
#include <algorithm>
#include <map>
#include <vector>

#include "engine/base/Codes.h"
#include "engine/base/Random.h"
#include "engine/input/Input.h"
#include "engine/render/Graphics.h"
#include "engine/render/Texture.h"
#include "engine/render/Window.h"
#include "engine/scene/World.h"
#include "engine/ui/EventSystem.h"
#include "engine/ui/UIControls.h"
#include "engine/ui/UIText.h"
#include "game/progression/SetLibrary.h"
#include "game/progression/StageInfo.h"
#include "game/shell/Game.h"
#include "game/shell/Player.h"
#include "game/track/Level.h"
#include "game/track/StageFile.h"
#include "game/vehicle/Truck.h"
#include "game/vehicle/TruckLibrary.h"
#include "tools/automation/Element.h"
#include "tools/automation/Job.h"
#include "tools/automation/Server.h"
#include "ui/framework/VorlaScreenManager.h"

namespace RXW {

namespace {

// Held controls let go as soon as no finger is down at all. So a touch of the
// server also holds a finger, off the screen, where it presses nothing itself.
// It leaves with the object, which nobody could lift it from any more.
class Fingers {
public:
    explicit Fingers(World& world) : m_input(world.Service<Input>()) {
        // The sweep goes by the Ref, which turns false once the object is gone, so objects needn't
        // report their end.
        world.OnPhase(Phase::End, 0, [this] { LiftIf([](const Held& held) { return !held.object; }); });
    }

    // Adds a finger even if the object has one already, and On would still find the older. Touch
    // therefore lifts first.
    int Down(Object& object) { return m_held.emplace_back(&object, m_input.HoldTouch({-10000, -10000})).finger; }
    // Nothing when the server doesn't touch this object; EventAt then falls back on the mouse.
    std::optional<int> On(const Object& object) const {
        const auto held = std::ranges::find(m_held, &object, [](const Held& one) { return one.object.Get(); });
        return held == m_held.end() ? std::nullopt : std::optional(held->finger);
    }
    // Does nothing when the object holds no finger, so a touch up without a touch down is harmless
    // here.
    void Up(const Object& object) {
        LiftIf([&](const Held& held) { return held.object.Get() == &object; });
    }

private:
    struct Held {
        Ref<Object> object;
        int finger;
    };
    // The finger is released within the test that erase_if makes once for each entry, so no record
    // is dropped with its finger still down.
    template <class F>
    void LiftIf(const F& isMeant) {
        std::erase_if(m_held, [&](const Held& held) {
            if (!isMeant(held)) return false;
            m_input.ReleaseTouch(held.finger);
            return true;
        });
    }

    Input& m_input;
    std::vector<Held> m_held;
};

Fingers& TheFingers() { return World::Current().Service<Fingers>(); }

// Without a finger the event counts as one of the left mouse button. Without a press position it
// carries (0, 0), as the plain touch commands send it.
PointerEvent EventAt(Vec2 position, std::optional<Vec2> pressPosition, std::optional<int> finger = {}) {
    PointerEvent event = EventSystem::MakeEvent(position, finger.value_or(PointerEvent::k_mouseLeft));
    event.pressPosition = pressPosition.value_or(Vec2(0));
    return event;
}

// The order counts: the event needs the finger's number while it is still on record, and the
// object gets PointerUp before the finger is released.
void Lift(Object& object, Vec2 position, std::optional<Vec2> pressPosition) {
    PointerEvent event = EventAt(position, pressPosition, TheFingers().On(object));
    EventSystem::Send(object, UIEventKind::PointerUp, event);
    TheFingers().Up(object);
}

void Touch(Object& object, Vec2 position, std::optional<Vec2> pressPosition) {
    if (TheFingers().On(object)) Lift(object, position, pressPosition);  // or a pedal wouldn't feel the second touch
    // The finger is down before the handlers run, so a control that checks for fingers finds one.
    // The event has the place that the client gave, not that of the held finger off the screen.
    PointerEvent event = EventAt(position, pressPosition, TheFingers().Down(object));
    EventSystem::Send(object, UIEventKind::PointerDown, event);
}

// The client sends this id back as "elementId" in its later commands.
Value ReferenceTo(const Element& element) { return ValueMap{{"ELEMENT", ConstructElementId(element)}}; }

// Cuts towards zero: 12.9 gives "12" and -0.5 gives "0".
std::string Whole(float value) { return std::to_string(static_cast<int>(value)); }

class ElementRequest : public JobRequest {
public:
    using JobRequest::JobRequest;

protected:
    // Looked up at each call and not kept. In a command that takes several frames, an element that
    // vanishes in between makes the next lookup throw, and the job ends with an error.
    Element& TheElement() const { return GetElementById(Text("elementId")); }
    Object& TheObject() const { return ObjectOf(TheElement()); }
};

// --- Finding

struct FindElementRequest : JobRequest {
    using JobRequest::JobRequest;

    bool Process(Value& answer) override {
        if (Flag("multiple"))
            answer = FindSeveral();
        else
            answer = FindOne();
        return true;
    }

private:
    // Splits the selector, finds the object by its first part and then picks the component on it:
    // "Play:Button" by name is the Button on the object "Play". An empty first part goes straight
    // to the error.
    Value FindOne() const {
        const std::string selector = Text("selector"), strategy = Text("strategy");
        const std::string part = ObjectPart(selector), component = ComponentPart(selector);
        Element* found = nullptr;
        if (!part.empty()) {
            if (strategy == "class name") {
                RefuseComponentPart(selector);
                found = FirstOfClass(part);
            } else if (Object* object = FindObject(strategy, part)) {
                found = FindOn(*object, component);
            }
        }
        if (!found) throw std::runtime_error("Could not find <" + component + "> on <" + part + ">");
        // Copies of a template can share this id. Registering makes it mean the one just found
        // when the client comes back with it.
        RegisterElement(ConstructElementId(*found), *found);
        return ReferenceTo(*found);
    }

    static Object* FindObject(const std::string& strategy, const std::string& part) {
        // Only the part before the colon is looked up here; FindOne picks the component
        // afterwards.
        if (strategy == "id") return &ObjectOf(GetElementById(part));
        // Here a null goes back to FindOne, which reports it, while a name or tag that isn't found
        // throws below.
        if (strategy == "xpath") return World::Current().FindObject(part);
        const bool byName = strategy == "name";
        if (!byName && strategy != "tag name") throw std::runtime_error("Find strategy type unsupported: " + strategy);
        for (Object* object : AllObjects()) {
            if ((byName ? object->Name() : object->Tag()) == part) return object;
        }
        throw std::runtime_error("There is no object with the " + strategy + " '" + part + "'");
    }

    // Gives the object that carries such a component, not the component. Derived classes count
    // too, as in FindOn.
    static Element* FirstOfClass(const std::string& type) {
        for (Object* object : AllObjects()) {
            if (FindOn(*object, type)) return object;
        }
        return nullptr;
    }

    // With this strategy the selector is itself a type, so any colon is refused, even a leading
    // one.
    static void RefuseComponentPart(const std::string& selector) {
        if (!HasComponentPart(selector)) return;
        throw std::runtime_error("Find strategy type class name cannot have component part: " + selector);
    }

    // Finding nothing gives an empty list, where FindOne throws.
    ValueList FindSeveral() const {
        const std::string selector = Text("selector"), strategy = Text("strategy");
        const std::string part = ObjectPart(selector);
        ValueList found;
        if (strategy == "name" || strategy == "tag name") {
            for (Object* object : AllObjects()) {
                if ((strategy == "name" ? object->Name() : object->Tag()) != part) continue;
                // An object with the right name but without the wanted component is passed over.
                if (const Element* element = FindOn(*object, ComponentPart(selector)))
                    found.push_back(ReferenceTo(*element));
            }
        } else if (strategy == "class name") {
            RefuseComponentPart(selector);
            // An object with three components is listed four times, each time with the same
            // reference to the object.
            for (Object* object : AllObjects()) {
                if (!FindOn(*object, part)) continue;
                // One for the object itself and one for each of its components.
                found.insert(found.end(), object->Components().size() + 1, ReferenceTo(*object));
            }
        } else if (strategy == "id") {
            throw std::runtime_error("FindElement - You cannot find multiple of the same id");
        } else if (strategy == "xpath") {
            throw std::runtime_error("FindElement - Do not currently support xpath");
        } else {
            throw std::runtime_error("Find strategy type unsupported: " + strategy);
        }
        return found;
    }
};

// --- Reading

struct GetElementAttributeRequest : ElementRequest {
    using ElementRequest::ElementRequest;
    bool Process(Value& answer) override {
        const Element& element = TheElement();
        const std::string attribute = Text("attribute");
        // Clients get the words "true" and "false" as text, not JSON booleans.
        const auto yesOrNo = [](bool yes) { return Value(yes ? "true" : "false"); };
        if (attribute == "name")
            answer = GetName(element);
        else if (attribute == "className")
            answer = GetClassName(element);
        else if (attribute == "displayed")
            answer = yesOrNo(DetermineDisplayed(element));
        else if (attribute == "enabled")
            answer = yesOrNo(GetEnabled(element));
        else if (attribute == "selected")
            answer = yesOrNo(GetSelected(element));
        else
            throw std::runtime_error("Unsupported element request");
        return true;
    }
};

struct GetElementLocationRequest : ElementRequest {
    using ElementRequest::ElementRequest;
    bool Process(Value& answer) override {
        // The top left corner in pixels, with y counted from the top. The numbers go out as text,
        // and z is "0" for every element.
        const Rect rect = ConstructScreenRect(TheElement());
        answer = ValueMap{{"x", Whole(rect.x)}, {"y", Whole(rect.y)}, {"z", "0"}};
        return true;
    }
};

struct GetElementSizeRequest : ElementRequest {
    using ElementRequest::ElementRequest;
    bool Process(Value& answer) override {
        // The same rectangle as for the location, so its fractions are cut off in the same way.
        const Rect rect = ConstructScreenRect(TheElement());
        answer = ValueMap{{"width", Whole(rect.width)}, {"height", Whole(rect.height)}, {"depth", "0"}};
        return true;
    }
};

struct ElementReflectionRequest : ElementRequest {
    // Done once, before the first pass, so that Process sees a single form: type "method1" with
    // its argument in "p0". A missing argument already throws while the request is made.
    explicit ElementReflectionRequest(Value data) : ElementRequest(std::move(data)) {
        // "method1:42" carries the argument within the type.
        const std::string type = Text("type");
        // A type without this beginning stays as it is; Process refuses it if it knows no such
        // type.
        if (!type.starts_with("method1")) return;
        // "method1" has 7 letters and the colon is the 8th, so the argument starts at 8:
        // "method1:42" gives "42". "method1:" passes with an empty argument.
        if (type.size() < 8) throw std::runtime_error("method1 needs its argument, as in \"method1:42\"");
        (*m_data.Map())["p0"] = type.substr(8);
        (*m_data.Map())["type"] = "method1";
    }
    bool Process(Value& answer) override {
        Element& element = TheElement();
        const std::string type = Text("type"), name = Text("name");
        if (type == "property")
            answer = ReflectProperty(element, name);
        else if (type == "method0")
            answer = ReflectMethod(element, name, std::nullopt);
        else if (type == "method1")
            answer = ReflectMethod(element, name, Text("p0"));
        else
            throw std::runtime_error("Unsupported element request");
        if (answer.GetKind() == Value::Kind::Float) answer = answer.AsText();  // "17.83", not 17.829999923706055
        return true;
    }
};

struct PageSourceRequest : JobRequest {
    using JobRequest::JobRequest;
    bool Process(Value& answer) override {
        answer = PageSource();
        return true;
    }
};

// --- Text, in a text component or else in an input field

struct ElementTextRequest : ElementRequest {
    using ElementRequest::ElementRequest;

protected:
    // If an object has both, the UIText is the one read. Write looks in the same order, so adding
    // to a text reads and writes the same component.
    std::string Read() const {
        const Object& object = TheObject();
        if (const auto* text = object.Find<UIText>()) return text->GetText();
        if (const auto* field = object.Find<UIInputField>()) return field->GetText();
        throw std::runtime_error("'" + object.Path() + "' has no text");
    }
    void Write(const std::string& value) const {
        const Object& object = TheObject();
        if (auto* text = object.Find<UIText>())
            text->SetText(value);
        else if (auto* field = object.Find<UIInputField>())
            field->SetText(value);
        else
            throw std::runtime_error("'" + object.Path() + "' has no text");
    }
};

struct GetElementTextRequest : ElementTextRequest {
    using ElementTextRequest::ElementTextRequest;
    bool Process(Value& answer) override {
        answer = Read();
        return true;
    }
};

struct SetElementTextRequest : ElementTextRequest {
    using ElementTextRequest::ElementTextRequest;
    // The answer stays unnamed in the commands that have nothing to tell; the client then gets the
    // empty text that Job::Process put there.
    bool Process(Value&) override {
        // Without "replace" the new text is added at the end: "ab" and "c" give "abc".
        Write(Flag("replace") ? Text("text") : Read() + Text("text"));
        return true;
    }
};

struct ClearElementTextRequest : ElementTextRequest {
    using ElementTextRequest::ElementTextRequest;
    bool Process(Value&) override {
        // Unlike Read and Write this doesn't turn to an input field: only a UIText can be emptied
        // by this command.
        auto* text = TheObject().Find<UIText>();
        if (!text) throw std::runtime_error("'" + TheObject().Path() + "' has no text");
        text->SetText("");
        return true;
    }
};

// --- Pressing

struct ClickElementRequest : ElementRequest {
    using ElementRequest::ElementRequest;
    bool Process(Value&) override {
        // A click alone: neither PointerDown nor PointerUp is sent and no finger is held, so the
        // event counts as one of the left mouse button. It is pressed and released at the same
        // place.
        PointerEvent event = EventAt(Place(), Place());
        EventSystem::Send(TheObject(), UIEventKind::PointerClick, event);
        return true;
    }
};

struct ComplexTapRequest : JobRequest {
    using JobRequest::JobRequest;
    bool Process(Value&) override {
        // The tap names no element, so it goes to the object that carries the server. Its handlers
        // get the place and decide what to do with it.
        const Server* server = World::Current().Find<Server>();
        if (!server) throw std::runtime_error("There is no automation server in the scene");
        PointerEvent event = EventAt(Place(), Place());
        EventSystem::Send(server->GetObject(), UIEventKind::PointerClick, event);
        return true;
    }
};

struct TouchDownElementRequest : ElementRequest {
    using ElementRequest::ElementRequest;
    bool Process(Value&) override {
        // The finger stays down after the answer, until a touch up, a new touch on the same object
        // or the end of the object.
        Touch(TheObject(), Place(), std::nullopt);
        return true;
    }
};

struct TouchMoveElementRequest : ElementRequest {
    using ElementRequest::ElementRequest;
    bool Process(Value&) override {
        // The event carries the number of the finger from the touch down, so that a handler can
        // tell it is the same one. Without a touch down it is the left mouse button.
        PointerEvent event = EventAt(Place(), std::nullopt, TheFingers().On(TheObject()));
        EventSystem::Send(TheObject(), UIEventKind::Drag, event);
        return true;
    }
};

struct TouchUpElementRequest : ElementRequest {
    using ElementRequest::ElementRequest;
    bool Process(Value&) override {
        // Also works without an earlier touch down: PointerUp is then sent as from the mouse, and
        // there is no finger to release.
        Lift(TheObject(), Place(), std::nullopt);
        return true;
    }
};

struct TouchLongClickElementRequest : ElementRequest {
    using ElementRequest::ElementRequest;
    bool Process(Value&) override {
        const double now = World::Current().Time().real;
        // The first pass presses and sets the end, and later ones only wait. With a duration of
        // 1.5 at second 10, the finger goes up in the first pass from 11.5 on.
        if (!m_endTime) {
            m_endTime = now + static_cast<double>(Number("duration"));
            Touch(TheObject(), Place(), Place());
            return false;
        }
        if (now < *m_endTime) return false;
        End();
        return true;
    }
    // Serves both ways out: the end of the wait, and a command given up halfway, which would
    // otherwise leave the finger down. Without a press there is no end time and nothing to lift.
    void End() override {
        if (m_endTime) Lift(TheObject(), Place(), Place());
    }
    bool TakesTime() const override { return true; }

private:
    std::optional<double> m_endTime;  // of the real clock: the game's stands in menus
};

// --- For whole runs

// Answers after so many frames. Without a window they run as fast as they can.
struct RunFramesRequest : JobRequest {
    using JobRequest::JobRequest;
    bool Process(Value&) override {
        const int64_t now = World::Current().Time().frame;
        // Counting starts with the first pass, not when the request arrives. In frame 100 with 3
        // frames the end is 103, so the passes in 100 to 102 give false.
        if (!m_until) {
            const int frames = m_data["frames"].AsInt();
            if (frames <= 0) throw std::runtime_error("\"frames\" must say how many");
            m_until = now + frames;
        }
        return now >= *m_until;
    }
    bool TakesTime() const override { return true; }

private:
    std::optional<int64_t> m_until;
};

// Any stage with any truck, open or not; answers on the start line.
struct StartStageRequest : JobRequest {
    using JobRequest::JobRequest;
    bool Process(Value&) override {
        // Goes through three stages over many frames: Load is tried until it starts the loading,
        // then the level is awaited, then the race screen is opened once and the race awaited.
        // Each stage gives false until it is done.
        if (!m_isLoading) return Load();
        if (!*m_isLoaded) return false;
        // exchange gives the old value, so OpenRace runs in one pass only, however many follow
        // until the race is on.
        if (!std::exchange(m_hasOpened, true)) OpenRace();
        return Game::Level() && Game::Level()->IsInRace();
    }
    bool TakesTime() const override { return true; }

private:
    bool Load() {
        if (!Game::ScreenManager() || !Game::ScreenManager()->CurrentScreen())
            return false;  // the game is still starting
        // All names are checked before anything is touched, so a wrong one leaves popups, truck
        // and level as they were. As long as Load has to wait, it runs through these checks again
        // at each pass.
        const std::string truck = Text("truck");
        // The name of what was found is compared again, so a stage with another name is refused
        // rather than started. The truck below is treated the same way.
        StageInfo* stage = Game::SetLibrary()->FindStageByName(Text("stage"));
        if (!stage || stage->m_name != Text("stage"))
            throw std::runtime_error("There is no stage '" + Text("stage") + "'");
        if (!FindStage(stage->m_levelName)) throw std::runtime_error("Stage '" + Text("stage") + "' isn't built");
        if (!truck.empty()) {
            const Truck* found = Game::TruckLibrary()->GetTruck(truck);
            if (!found || found->Name() != truck) throw std::runtime_error("There is no truck '" + truck + "'");
        }
        ClosePopups();
        // The results of a race that just ended come late, and would cover the next one.
        constexpr double k_longestEnd = 5;  // s
        const double now = World::Current().Time().real;
        // Set once, so that the passes that follow don't push the limit out. First tried at second
        // 20, the loading starts at 25 at the latest, even if the old race is still ending.
        if (!m_firstTry) m_firstTry = now;
        if (IsRaceEnding() && now < *m_firstTry + k_longestEnd) return false;
        // An empty truck keeps the one that the player has loaded.
        if (!truck.empty()) Game::Player()->LoadTruck(truck, false);
        Game::Player()->SetLastPreviewedTruck(Game::Player()->LoadedTruck());  // as on the way through the garage
        m_isLoading = true;
        // Shared with the handler below, which may run after this request is gone; it therefore
        // holds the flag itself and not the request.
        m_isLoaded = std::make_shared<bool>(false);
        // The handler needs its own id to remove itself, but Add gives the id only once the
        // handler exists. The shared number bridges that.
        const auto id = std::make_shared<int>(0);
        *id = Game::OnLevelLoaded().Add([isLoaded = m_isLoaded, id](bool) {
            *isLoaded = true;
            if (Game::Level()) Game::Level()->SetupRace();
            Game::OnLevelLoaded().Remove(*id);
        });
        if (VorlaScreenBase* screen = Game::ScreenManager()->CurrentScreen()) screen->Close();
        // Comes after the handler is added, so that the end of loading can't be missed.
        Game::Get()->LoadStage(stage, false, true);
        return false;
    }

    // Goes through all names and closes the open ones by the event, as the rest of the interface
    // gets its orders, not by a call on the popup.
    static void ClosePopups() {
        for (const auto& [name, number] : EnumTypeOf(PopupNames{}).Members()) {
            const auto popup = static_cast<PopupNames>(number);
            if (!Game::ScreenManager()->IsPopupOpen(popup)) continue;
            EventRouter::Global().RouteEvent(VorlaUIEventCode::ClosePopup, popup);
        }
    }

    // True while the race is over but its screen is still up, which means that the results are yet
    // to come. Needs a current screen: Load has checked for one before.
    static bool IsRaceEnding() {
        const Level* level = Game::Level();
        const bool isOver = level && (level->PlayerHasFinished() || level->PlayerIsDead());
        return isOver && Game::ScreenManager()->CurrentScreen()->ScreenName() == ScreenNames::RaceScreen;
    }

    // Nobody goes to the screen that he is on: it only opens anew, for the new stage.
    static void OpenRace() {
        TheRandom().Seed(1);  // what breaks in this race flies apart as it did in the last
        ClosePopups();        // those that came meanwhile, such as the terms at a first start
        // Asked again, since the current screen may have changed while the level was loading.
        VorlaScreenBase* screen = Game::ScreenManager()->CurrentScreen();
        if (screen && screen->ScreenName() == ScreenNames::RaceScreen) {
            screen->RefreshContent({});
            screen->Open();
        } else {
            EventRouter::Global().RouteEvent(VorlaUIEventCode::GoToScreen, ScreenNames::RaceScreen);
        }
    }

    // Time of the first pass in which the names were right, on the real clock.
    std::optional<double> m_firstTry;
    bool m_isLoading = false, m_hasOpened = false;
    // Null until Load sets it together with m_isLoading, which Process tests first.
    std::shared_ptr<bool> m_isLoaded;
};

// A run without a window draws nothing of its own accord.
struct TakePictureRequest : JobRequest {
    using JobRequest::JobRequest;
    bool Process(Value& answer) override {
        if (!Window::IsOpen()) throw std::runtime_error("Nothing is drawn in this run");
        Graphics& graphics = World::Current().Service<Graphics>();
        // The first pass only orders the drawing and gives false; the picture is taken in the next
        // one, when there is something to capture.
        if (!std::exchange(m_isReady, true)) {
            graphics.DrawNextFrame();
            return false;
        }
        const auto screen = graphics.Capture();
        const std::vector<std::byte> png = screen->ToPng();
        // The PNG is binary and the answer travels as JSON text, hence Base64.
        answer = ToBase64({reinterpret_cast<const char*>(png.data()), png.size()});
        return true;
    }

private:
    bool m_isReady = false;
};

// Gives every request class a maker of one and the same function type, so that they fit into one
// table. What a constructor throws on bad parameters passes through.
template <class T>
std::unique_ptr<JobRequest> Make(Value data) {
    return std::make_unique<T>(std::move(data));
}

}  // namespace

std::unique_ptr<JobRequest> MakeRequest(const std::string& command, Value data) {
    // Built at the first call and kept. A new command can be reached only once it is listed here,
    // and names must match letter by letter: "findelement" gives null.
    static const std::map<std::string, std::unique_ptr<JobRequest> (*)(Value)> k_requestCommands = {
        {"ClearElementText", &Make<ClearElementTextRequest>},
        {"ClickElement", &Make<ClickElementRequest>},
        {"ComplexTap", &Make<ComplexTapRequest>},
        {"ElementReflection", &Make<ElementReflectionRequest>},
        {"FindElement", &Make<FindElementRequest>},
        {"GetElementAttribute", &Make<GetElementAttributeRequest>},
        {"GetElementLocation", &Make<GetElementLocationRequest>},
        {"GetElementSize", &Make<GetElementSizeRequest>},
        {"GetElementText", &Make<GetElementTextRequest>},
        {"PageSource", &Make<PageSourceRequest>},
        {"RunFrames", &Make<RunFramesRequest>},
        {"SetElementText", &Make<SetElementTextRequest>},
        {"StartStage", &Make<StartStageRequest>},
        {"TakePicture", &Make<TakePictureRequest>},
        {"TouchDownElement", &Make<TouchDownElementRequest>},
        {"TouchLongClickElement", &Make<TouchLongClickElementRequest>},
        {"TouchMoveElement", &Make<TouchMoveElementRequest>},
        {"TouchUpElement", &Make<TouchUpElementRequest>},
    };
    const auto request = k_requestCommands.find(command);
    return request == k_requestCommands.end() ? nullptr : request->second(std::move(data));
}

}  // namespace RXW
