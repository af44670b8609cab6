#include "phone/Phone.h"

#include <algorithm>

#include "engine/base/Files.h"
#include "engine/base/Guard.h"
#include "engine/base/Json.h"
#include "engine/device/HostInfo.h"
#include "engine/scene/World.h"
#include "phone/AppPlatform.h"

namespace {

Outcome ParseOutcome(std::string_view text) {
    const size_t space = std::min(text.find(' '), text.size());
    const std::string_view word = text.substr(0, space);
    const std::string code(text.substr(std::min(space + 1, text.size())));
    if (word == "succeed") return {PhoneResult::Succeed, code};
    if (word == "fail") return {PhoneResult::Fail, code};
    if (word == "cancel") return {PhoneResult::Cancel, code};
    if (word == "silent") return {PhoneResult::Silent, code};
    throw std::runtime_error("'" + std::string(text) + "' is no outcome: succeed, fail CODE, cancel or silent");
}

}  // namespace

Phone::Phone(World& world) : m_world(world), m_appPlatform(std::make_unique<SimulatedAppPlatform>(*this)) {
    Guarded("the phone's script", nullptr, [this] { ReadScript(); });
    world.OnPhase(Phase::Scenes, 0, [this] { Update(); });
}

Phone::~Phone() = default;

void Phone::ReadScript() {
    std::string file = TheHost().phoneFolder + "/outcomes.json";
    for (const std::string& argument : TheHost().arguments) {
        constexpr std::string_view k_switch = "--phone=";
        if (argument.starts_with(k_switch)) file = argument.substr(k_switch.size());
    }
    const auto text = ReadFile(file);
    if (!text) return;
    const Value script = ParseContentJson(*text, file);
    if (!script.IsMap()) throw std::runtime_error("'" + file + "' must name operations with their outcomes");
    for (const auto& [operation, outcomes] : *script.Map()) {
        Plan& plan = m_plans[operation];
        if (!outcomes.IsList()) plan.usual = ParseOutcome(outcomes.AsText());
        for (size_t i = 0; i < outcomes.Size(); ++i) plan.next.push_back(ParseOutcome(outcomes[i].AsText()));
    }
}

void Phone::SetNext(const std::string& operation, std::string_view outcome) {
    m_plans[operation].next.push_back(ParseOutcome(outcome));
}

void Phone::Begin(const std::string& operation, double seconds, std::function<void(const Outcome&)> onAnswer) {
    Plan& plan = m_plans[operation];
    Outcome outcome = plan.usual;
    if (!plan.next.empty()) {
        outcome = std::move(plan.next.front());
        plan.next.pop_front();
    }
    if (outcome.result == PhoneResult::Silent) return;
    After(seconds, [outcome = std::move(outcome), onAnswer = std::move(onAnswer)] { onAnswer(outcome); });
}

void Phone::After(double seconds, std::function<void()> action) {
    m_due.push_back({m_world.Time().real + seconds, std::move(action)});
}

void Phone::Update() {
    const double now = m_world.Time().real;
    const auto firstDue =
        std::stable_partition(m_due.begin(), m_due.end(), [&](const Due& due) { return due.time > now; });
    std::vector<Due> ready(std::make_move_iterator(firstDue), std::make_move_iterator(m_due.end()));
    m_due.erase(firstDue, m_due.end());
    std::ranges::stable_sort(ready, {}, &Due::time);
    for (const Due& due : ready) Guarded("an answer of the phone", nullptr, due.action);
}

ValueMap Phone::Load(const std::string& service) const {
    const std::string file = TheHost().phoneFolder + "/" + service + ".json";
    ValueMap state;
    Guarded("'" + file + "'", nullptr, [&] {
        const auto text = ReadFile(file);
        if (!text) return;
        const Value value = ParseJson(*text);
        if (value.IsMap()) state = *value.Map();
    });
    return state;
}

bool Phone::Save(const std::string& service, const ValueMap& state) const {
    return WriteFile(TheHost().phoneFolder + "/" + service + ".json", ToJson(state));
}
