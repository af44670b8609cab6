/*
 * Answers for the phone's services as a script tells it to. Operations, events and service makers
 * register themselves before a Phone exists; its constructor then makes the services, reads the
 * script and lets the immediate events happen. Begin takes the next outcome of an operation and
 * turns it into an answer or a window, and After queues either in m_due. Update, run in each
 * Scenes phase, is the one place where queued actions are called, so answers come on the world's
 * thread and not from within Begin.
 */
#include "phone/Phone.h"

#include <algorithm>
#include <cassert>
#include <thread>

#include "engine/base/Files.h"
#include "engine/base/Guard.h"
#include "engine/base/Json.h"
#include "engine/base/Text.h"
#include "engine/base/TextForms.h"
#include "engine/device/Device.h"
#include "engine/scene/World.h"
#include "phone/PhoneLog.h"
#include "phone/PhoneServer.h"
#include "phone/PhoneWindow.h"

namespace {

template <class T>
std::map<std::string, const T*, std::less<>>& All() {  // by name
    // Being local to the function, the map is made at its first use. The constants of other .cpp
    // files register while static objects are set up, in no fixed order between files, and may
    // well come first.
    static std::map<std::string, const T*, std::less<>> all;
    return all;
}

template <class T>
const T* FindByName(std::string_view name) {
    const auto found = All<T>().find(name);
    return found == All<T>().end() ? nullptr : found->second;
}

auto& Makers() {
    static std::map<std::type_index, std::function<std::shared_ptr<void>(Phone&)>> makers;
    return makers;
}

// Cuts the first word off `text`: "fail Missing" returns "fail" and leaves "Missing". Without a
// space it takes everything and leaves an empty text.
std::string TakeWord(std::string_view& text) {
    const size_t space = std::min(text.find(' '), text.size());
    const std::string word(text.substr(0, space));
    text.remove_prefix(std::min(space + 1, text.size()));
    return word;
}

Outcome ReadEntry(const Value& value) {
    if (!value.IsMap()) return ReadOutcome(value.AsText());
    for (const auto& [key, unused] : *value.Map()) {
        // A misspelt key would otherwise go unnoticed and the outcome would run with its defaults.
        if (key != "after" && key != "outcome" && key != "data")
            throw std::runtime_error("'" + key + "' is none of after, outcome and data");
    }
    Outcome outcome = ReadOutcome(value["outcome"].AsText());
    // Goes before an "after" that stands in the outcome's own text.
    if (value["after"].IsNumber()) outcome.after = value["after"].AsDouble();
    outcome.data = value["data"];
    return outcome;
}

}  // namespace

// Takes the text apart from both ends. With "after 5 fail Missing {"id": 3}", `after` becomes 5,
// the braces become the data, and of the remaining "fail Missing" the first word is the result and
// the rest the code. An empty text means success after the usual time.
Outcome ReadOutcome(std::string_view text) {
    Outcome outcome;
    std::string_view rest = text;
    if (rest.starts_with("after ")) {
        TakeWord(rest);
        const auto seconds = ParseDouble(TakeWord(rest));
        if (!seconds) throw std::runtime_error("'" + std::string(text) + "' must say after how many seconds");
        outcome.after = *seconds;
    }
    // The data goes first, as its JSON may hold spaces; a code therefore can't contain an opening
    // brace.
    if (const size_t brace = rest.find('{'); brace != rest.npos) {
        outcome.data = ParseJson(rest.substr(brace));
        rest = Trim(rest.substr(0, brace));
    }
    static const std::map<std::string, PhoneResult> results = {
        {"", PhoneResult::Succeed},      {"succeed", PhoneResult::Succeed}, {"fail", PhoneResult::Fail},
        {"cancel", PhoneResult::Cancel}, {"silent", PhoneResult::Silent},   {"ask", PhoneResult::Ask}};
    const std::string word = TakeWord(rest);
    const auto result = results.find(word);
    if (result == results.end())
        throw std::runtime_error("'" + word + "' is no outcome: succeed, fail CODE, cancel, silent or ask");
    outcome.result = result->second;
    outcome.code = rest;
    return outcome;
}

PhoneOperation::PhoneOperation(std::string itsName, double usualSeconds)
    : name(std::move(itsName)), seconds(usualSeconds) {
    // The map keeps this address, so an operation must live as long as scripts may name it, as a
    // constant of a .cpp does.
    All<PhoneOperation>()[name] = this;
}

PhoneEvent::PhoneEvent(std::string itsName) : name(std::move(itsName)) { All<PhoneEvent>()[name] = this; }

// --- Services

void Phone::Register(std::type_index type, std::function<std::shared_ptr<void>(Phone&)> make) {
    Makers()[type] = std::move(make);
}

Phone::Phone(World& world)
    : m_world(world), m_log(std::make_unique<PhoneLog>()), m_server(std::make_unique<PhoneServer>(*this)) {
    // The services come first because their constructors call On: an event that happened before
    // would find no hearer and be lost.
    for (const auto& [type, make] : Makers()) Find(type);
    ReadScript();
    // Waits until the whole script has been read, so that a hearer which begins an operation
    // already meets its plan, wherever that stands in the file.
    for (const auto& [event, outcome] : std::exchange(m_atOnce, {})) Happen(*event, outcome);
    world.OnPhase(Phase::Scenes, 0, [this] { Update(); });
}

Phone::~Phone() = default;

void* Phone::Find(std::type_index type) {
    // The reference stays valid while the maker runs, even if that one gets further services,
    // because a std::map doesn't move its elements. Two services that get each other in their
    // constructors would never come to an end.
    std::shared_ptr<void>& service = m_services[type];
    if (!service) {
        const auto make = Makers().find(type);
        assert(make != Makers().end() && "its .cpp needs a PHONE_SERVICE");
        service = make->second(*this);
    }
    return service.get();
}

// --- The script

void Phone::ReadScript() {
    std::string file = TheHost().phoneFolder + "/outcomes.json";
    bool isWanted = false;
    for (const std::string& argument : TheHost().arguments) {
        constexpr std::string_view k_switch = "--phone=";
        if (!argument.starts_with(k_switch)) continue;
        file = argument.substr(k_switch.size());
        isWanted = true;
    }
    const auto text = ReadFile(file);
    // Only a script that was asked for is missed; without outcomes.json the phone simply goes by
    // its defaults.
    if (!text && isWanted) LogError("The phone's script '" + file + "' isn't there");
    if (!text) return;
    Guarded("the phone's script", nullptr, [&] {
        const Value script = ParseContentJson(*text, file);
        if (!script.IsMap()) throw std::runtime_error("'" + file + "' must name operations with their outcomes");
        for (const auto& [name, outcomes] : *script.Map()) {
            // Caught for each name, so that one wrong entry costs only itself and the rest of the
            // script still counts.
            try {
                Follow(name, outcomes);
            } catch (const std::exception& error) {
                const auto at =
                    text->begin() + static_cast<std::ptrdiff_t>(std::min(text->find('"' + name + '"'), text->size()));
                const auto line = 1 + std::count(text->begin(), at, '\n');
                LogError(file + ":" + std::to_string(line) + ": " + error.what());
            }
        }
    });
}

void Phone::Follow(const std::string& name, const Value& outcomes) {
    const std::vector<Value> each = outcomes.IsList() ? *outcomes.List() : std::vector{outcomes};
    if (const auto* event = FindByName<PhoneEvent>(name)) {
        for (const Value& one : each) {
            const Outcome outcome = ReadEntry(one);
            // Without "after" the value is -1, so the event belongs to those that happen as soon
            // as the phone is made.
            if (outcome.after > 0)
                After(outcome.after, [this, event, outcome] { Happen(*event, outcome); });
            else
                m_atOnce.emplace_back(event, outcome);
        }
        return;
    }
    const auto* operation = FindByName<PhoneOperation>(name);
    if (!operation) throw std::runtime_error("no service of the phone has '" + name + "'");
    Plan& plan = m_plans[operation];
    for (const Value& one : each) {
        // A list is used up one by one, while a single outcome holds every time.
        if (outcomes.IsList())
            plan.next.push_back(ReadEntry(one));
        else
            plan.usual = ReadEntry(one);
    }
}

void Phone::SetNext(std::string_view name, std::string_view text) {
    if (const auto* event = FindByName<PhoneEvent>(name)) {
        const Outcome outcome = ReadOutcome(text);
        // Without "after" this is -1 s, which is already past, so the event happens in the next
        // Update.
        After(outcome.after, [this, event, outcome] { Happen(*event, outcome); });
        return;
    }
    const auto* operation = FindByName<PhoneOperation>(name);
    if (!operation) throw std::runtime_error("no service of the phone has '" + std::string(name) + "'");
    // Joins the end of the queue: outcomes that are still waiting there come first.
    m_plans[operation].next.push_back(ReadOutcome(text));
}

void Phone::Happen(const PhoneEvent& event, const Outcome& outcome) {
    const auto hearer = m_hearers.find(&event);
    if (hearer != m_hearers.end()) Guarded(event.name, nullptr, [&] { hearer->second(outcome); });
}

// --- Answers

std::optional<Outcome> Phone::Next(const PhoneOperation& operation) {
    Plan& plan = m_plans[&operation];
    // Once the queue is empty the usual outcome holds; if that is missing too, the caller chooses
    // its own default.
    if (plan.next.empty()) return plan.usual;
    Outcome outcome = std::move(plan.next.front());
    plan.next.pop_front();
    return outcome;
}

Outcome Phone::Now(const PhoneOperation& operation) {
    Outcome outcome = Next(operation).value_or(Outcome());
    // The caller gets its answer at once, so there is no time for a window, and silence has to
    // become a failure. The outcome's `after` has no effect here.
    if (outcome.result == PhoneResult::Ask) outcome.result = PhoneResult::Succeed;
    if (outcome.result == PhoneResult::Silent) outcome.result = PhoneResult::Fail;
    return outcome;
}

void Phone::Begin(const PhoneOperation& operation, std::function<void(const Outcome&)> onAnswer) {
    Answer(operation, Next(operation).value_or(Outcome()), std::move(onAnswer));
}

void Phone::Begin(const PhoneOperation& operation, PhoneQuestion question,
                  std::function<void(const Outcome&)> onAnswer) {
    const bool isSomebodyThere = m_world.Service<Device>().HasDisplay();
    // The screen only decides when the script says nothing; a scripted "ask" opens the window in
    // either case.
    const Outcome outcome =
        Next(operation).value_or(Outcome{.result = isSomebodyThere ? PhoneResult::Ask : PhoneResult::Succeed});
    if (outcome.result == PhoneResult::Ask)
        Open(std::move(question), std::move(onAnswer));
    else
        Answer(operation, outcome, std::move(onAnswer));
}

void Phone::Answer(const PhoneOperation& operation, Outcome outcome, std::function<void(const Outcome&)> onAnswer) {
    // onAnswer is dropped without a call. Who must go on regardless wraps it in WithTimeout.
    if (outcome.result == PhoneResult::Silent) return;
    if (outcome.result == PhoneResult::Ask) outcome.result = PhoneResult::Succeed;  // it has no window
    // A negative `after` means the operation's own time, 0.3 s unless it names another; 0 means
    // the next Update.
    After(outcome.after < 0 ? operation.seconds : outcome.after,
          [outcome, onAnswer = std::move(onAnswer)] { onAnswer(outcome); });
}

void Phone::Open(PhoneQuestion question, std::function<void(const Outcome&)> onAnswer) {
    After(0,
          [question = std::move(question), onAnswer = std::move(onAnswer)] { PhoneWindow::Open(question, onAnswer); });
}

void Phone::After(double seconds, std::function<void()> action) {
    // Counts in the world's real time: 0.3 s asked for at 10.0 falls due at 10.3.
    m_due.push_back({m_world.Time().real + seconds, std::move(action)});
}

void Phone::OnOtherThread(const std::function<void()>& action) {
    // Capturing by reference is sound because join keeps this call waiting until the thread is
    // done. For the same reason the action must not wait for the calling thread, or both would
    // stand still.
    std::thread([&] { Guarded("a call of the phone", nullptr, action); }).join();
}

void Phone::Update() {
    const double now = m_world.Time().real;
    m_server->Update();
    m_log->Update(now);
    // Moves what isn't due yet to the front and keeps the order within both groups.
    const auto firstDue =
        std::stable_partition(m_due.begin(), m_due.end(), [&](const Due& due) { return due.time > now; });
    // Taken out of m_due before any of it runs: an action may call After, which adds to m_due and
    // could invalidate the iterators. What is added that way waits for the next Update, even with
    // 0 seconds.
    std::vector<Due> ready(std::make_move_iterator(firstDue), std::make_move_iterator(m_due.end()));
    m_due.erase(firstDue, m_due.end());
    // After a long frame several may be due: at 10.4, one for 10.1 runs before one for 10.3, and
    // equal times keep the order of asking.
    std::ranges::stable_sort(ready, {}, &Due::time);
    for (const Due& due : ready) Guarded("an answer of the phone", nullptr, due.action);
}

std::string Phone::Words(const std::string& key, const std::vector<std::string>& arguments) const {
    const auto words = [this](const std::string& text) { return m_words ? m_words(text) : text; };
    std::vector<Value> parameters;
    // With the arguments "@x" and "5", x is looked up as a key of its own and 5 is put in as it
    // is.
    for (const std::string& argument : arguments)
        parameters.emplace_back(argument.starts_with('@') ? words(argument.substr(1)) : argument);
    return FormatText(words(key), parameters);
}

// --- What it keeps

ValueMap Phone::Load(const std::string& service) const {
    const std::string file = TheHost().phoneFolder + "/" + service + ".json";
    ValueMap state;
    Guarded("'" + file + "'", nullptr, [&] {
        const auto text = ReadFile(file);
        if (!text) return;
        const Value value = ParseJson(*text);
        // A file that is missing, can't be parsed or holds no map gives an empty state, as in a
        // first run.
        if (value.IsMap()) state = *value.Map();
    });
    return state;
}

void Phone::Save(const std::string& service, const ValueMap& state) const {
    const std::string file = TheHost().phoneFolder + "/" + service + ".json";
    // The state becomes text before this returns, so the service may change it at once without
    // touching what is written.
    WriteLater(file, [file, text = ToJson(state)] { WriteFile(file, text); });
}

void Phone::Log(const std::string& service, ValueMap record) { m_log->Add(service, std::move(record)); }
void Phone::HoldLogs(bool areHeld) { m_log->Hold(areHeld); }
std::vector<Value> Phone::Logged(const std::string& service) { return m_log->Read(service); }
