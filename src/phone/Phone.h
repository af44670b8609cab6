#pragma once

#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/Value.h"

class AppPlatform;
class World;

ENUM(PhoneResult, Succeed, Fail, Cancel, Silent)

// What somebody asked of the phone comes to. Silent ones never answer.
struct Outcome {
    PhoneResult result = PhoneResult::Succeed;
    std::string code = {};  // of a failure, in the words of the service
};

// The services that a phone brings along, played by this machine:
// `world.Service<Phone>()`. Each has an interface of its own and answers as on
// a phone: late, on the main thread, and not always well.
//
// How, says a script. `--phone=FILE` names one, else it is outcomes.json in the
// phone's folder:
//
//   { "AppPlatform.CheckDependencies": "fail Missing",     // every time
//     "Store.Buy": ["succeed", "cancel", "silent"] }       // in turn, then as usual
class Phone {
public:
    explicit Phone(World& world);
    ~Phone();
    Phone(const Phone&) = delete;
    Phone& operator=(const Phone&) = delete;

    // --- For the game
    AppPlatform& GetAppPlatform() { return *m_appPlatform; }

    // --- For the services
    // Answers once that much real time has passed, at the earliest in the next frame.
    void Begin(const std::string& operation, double seconds, std::function<void(const Outcome&)> onAnswer);
    void After(double seconds, std::function<void()> action);
    // What a service remembers from run to run, also when the game is reset.
    ValueMap Load(const std::string& service) const;
    bool Save(const std::string& service, const ValueMap& state) const;

    // --- For tests and the automation server: "succeed", "fail CODE", "cancel", "silent"
    void SetNext(const std::string& operation, std::string_view outcome);

private:
    struct Plan {
        std::deque<Outcome> next;
        Outcome usual;
    };
    struct Due {
        double time;
        std::function<void()> action;
    };
    void ReadScript();
    void Update();

    World& m_world;
    std::map<std::string, Plan> m_plans;
    std::vector<Due> m_due;  // in the order they were asked for
    std::unique_ptr<AppPlatform> m_appPlatform;
};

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
