#pragma once

#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <typeindex>
#include <vector>

#include "engine/base/Value.h"

class PhoneLog;
class PhoneServer;
class PhoneWindow;
class World;

ENUM(PhoneResult, Succeed, Fail, Cancel, Silent, Ask)

// What something asked of the phone comes to. Services never see the last two:
// silent ones don't answer, and "ask" leaves it to whoever sits at the screen.
struct Outcome {
    PhoneResult result = PhoneResult::Succeed;
    std::string code = {};  // in the words of the service: why it failed, what happened
    Value data = {};        // what else the answer holds
    double after = -1;      // s; below 0: as long as usual
};

// "after 5 fail Missing {"id": 3}", each part of which may be left out. Throws what is wrong with it.
Outcome ReadOutcome(std::string_view text);

// What a script may name. Constants of the service's .cpp, so that a misspelt
// name is found when the script is read.
struct PhoneOperation {
    explicit PhoneOperation(std::string itsName, double usualSeconds = 0.3);
    std::string name;
    double seconds;  // until the answer
};
struct PhoneEvent {
    explicit PhoneEvent(std::string itsName);
    std::string name;
};

// One of the phone's own windows: PhoneWindow.h
struct PhoneQuestion {
    std::string window;                               // its file
    OrderedMap<std::string, std::string> texts = {};  // by the element's name
    std::function<void(PhoneWindow&)> prepare = {};   // whatever else is to be set before it is seen
};

// The services that a phone brings along, played by this machine:
// `world.Service<Phone>()`. Each has an interface of its own and answers as on
// a phone: late, on the main thread, and not always well.
//
// How, says a script. `--phone=FILE` names one, else it is outcomes.json in the
// phone's folder:
//
//   { "AppPlatform.CheckDependencies": "fail Missing",       // every time
//     "Store.Buy": ["after 5 succeed", "cancel", "silent"],  // in turn, then as usual
//     "Network.Connect": ["fail", "after 60 succeed"],       // happens by itself, each of them
//     "Push.Arrive": {"after": 30, "outcome": "succeed", "data": {"title": "Hello"}} }
//
// Without a word for it, an operation succeeds; one with a window is answered
// by whoever sits at the screen, and succeeds where nobody does.
class Phone {
public:
    explicit Phone(World& world);
    ~Phone();
    Phone(const Phone&) = delete;
    Phone& operator=(const Phone&) = delete;

    // --- For the game: phone.Get<AppPlatform>()
    template <class T>
    T& Get() {
        return *static_cast<T*>(Find(typeid(T)));
    }

    // --- For the services
    World& GetWorld() const { return m_world; }
    // Answers when its time has passed, at the earliest in the next frame.
    void Begin(const PhoneOperation& operation, std::function<void(const Outcome&)> onAnswer);
    // The same, but the script may leave the answer to the window.
    void Begin(const PhoneOperation& operation, PhoneQuestion question, std::function<void(const Outcome&)> onAnswer);
    Outcome Now(const PhoneOperation& operation);  // for what can't wait; never silent
    void Open(PhoneQuestion question, std::function<void(const Outcome&)> onAnswer);  // in the next frame
    void After(double seconds, std::function<void()> action);
    // For callbacks that a real phone makes from a thread of its own. This one waits meanwhile.
    static void OnOtherThread(const std::function<void()>& action);
    // Who hears it keeps it until the game wants it, as a phone does. What the script lets happen at once has
    // happened when the phone is made.
    void On(const PhoneEvent& event, std::function<void(const Outcome&)> hear) { m_hearers[&event] = std::move(hear); }
    PhoneServer& Server() { return *m_server; }
    // Its files name texts by key, and so do arguments that begin with @. Whoever knows the languages says what
    // they mean; before that, and without one, a key stays as it is.
    std::string Words(const std::string& key, const std::vector<std::string>& arguments = {}) const;
    void SetWords(std::function<std::string(const std::string& key)> words) { m_words = std::move(words); }
    // What a service remembers from run to run, also when the game is reset.
    ValueMap Load(const std::string& service) const;
    void Save(const std::string& service, const ValueMap& state) const;
    // What it was told, a line each in log/SERVICE.log of the phone's folder. From any thread; never holds up a frame.
    void Log(const std::string& service, ValueMap record);
    std::vector<Value> Logged(const std::string& service);  // all lines, in the order they came
    void HoldLogs(bool areHeld);                            // during a race nothing is written

    // --- For tests and the automation server
    // How an operation ends the next time, or an event that happens: "fail CODE", "after 5 succeed {"id": 3}".
    // Throws when there is none of that name.
    void SetNext(std::string_view operationOrEvent, std::string_view outcome);

    static void Register(std::type_index type, std::function<std::shared_ptr<void>(Phone&)> make);

private:
    struct Plan {
        std::deque<Outcome> next;
        std::optional<Outcome> usual;  // none: all goes well
    };
    struct Due {
        double time;
        std::function<void()> action;
    };
    void* Find(std::type_index type);
    void ReadScript();
    void Follow(const std::string& name, const Value& outcomes);
    void Happen(const PhoneEvent& event, const Outcome& outcome);
    std::optional<Outcome> Next(const PhoneOperation& operation);  // none: the script doesn't say
    void Answer(const PhoneOperation& operation, Outcome outcome, std::function<void(const Outcome&)> onAnswer);
    void Update();

    World& m_world;
    std::function<std::string(const std::string&)> m_words;
    std::map<const PhoneOperation*, Plan> m_plans;
    std::map<const PhoneEvent*, std::function<void(const Outcome&)>> m_hearers;
    std::vector<Due> m_due;  // in the order they were asked for
    std::vector<std::pair<const PhoneEvent*, Outcome>> m_atOnce;
    std::unique_ptr<PhoneLog> m_log;
    std::unique_ptr<PhoneServer> m_server;
    std::map<std::type_index, std::shared_ptr<void>> m_services;
};

// In the .cpp of a simulated service, which is made with the phone: what costs time belongs into its first use.
#define PHONE_SERVICE(Interface, Simulated)                                                         \
    [[maybe_unused]] static const bool g_registered##Simulated =                                    \
        (Phone::Register(typeid(Interface),                                                         \
                         [](Phone& phone) -> std::shared_ptr<void> {                                \
                             return std::shared_ptr<Interface>(std::make_shared<Simulated>(phone)); \
                         }),                                                                        \
         true);

// For those who can't go on without an answer: passes the first one on, and
// `failure` when none came in that many real seconds.
template <class T>
std::function<void(const T&)> WithTimeout(Phone& phone, double seconds, T failure,
                                          std::function<void(const T&)> onAnswer) {
    auto once = [onAnswer = std::move(onAnswer), isAnswered = std::make_shared<bool>(false)](const T& answer) {
        if (!std::exchange(*isAnswered, true)) onAnswer(answer);
    };
    phone.After(seconds, [once, failure = std::move(failure)] { once(failure); });
    return once;
}
