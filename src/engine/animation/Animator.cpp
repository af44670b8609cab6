// Each update first takes the ways out of the present state, then moves its
// time on. So a state is shown from its first moment, however long the frame
// that asked for it has taken.

#include "engine/animation/Animator.h"

#include <algorithm>
#include <cmath>

#include "engine/base/Guard.h"
#include "engine/scene/World.h"

COMPONENT(Animator)

namespace {

constexpr int k_mostSteps = 8;  // states in one update; more is a circle in the file

// The machines of one world, in the order in which they were switched on.
class Machines {
public:
    explicit Machines(World& world) {
        // Goes by index and asks for the size each time, since an update may switch other machines
        // on: these join at the end and still get their turn in this pass.
        world.OnPhase(Phase::Machines, 0, [this, &world] {
            for (size_t i = 0; i < m_running.size(); ++i) {
                Animator* animator = m_running[i];
                if (!animator) continue;
                Guarded("Animator", animator, [&] {
                    animator->Update(animator->m_isRealTime ? world.Time().realDelta : world.Time().delta);
                });
            }
            std::erase(m_running, nullptr);
        });
    }
    void Add(Animator& animator) { m_running.push_back(&animator); }
    // Only blanks the entry, and the loop erases the gaps when it is through. Erasing here could
    // shift the next machine into a place already passed, and it would miss its update.
    void Remove(Animator& animator) { std::ranges::replace(m_running, &animator, static_cast<Animator*>(nullptr)); }

private:
    std::vector<Animator*> m_running;
};

const std::string k_none;

}  // namespace

void Animator::OnEnable() { GetWorld().Service<Machines>().Add(*this); }
void Animator::OnDisable() { GetWorld().Service<Machines>().Remove(*this); }

void Animator::SetController(std::shared_ptr<AnimationController> controller) {
    m_controller = std::move(controller);
    Rebind();
}

// State -1 makes the next Update enter state 0. The behaviours of the old state are kept until
// then, so that Enter can still call their OnStateExit.
void Animator::Rebind() {
    m_triggers.clear();
    m_parameters.clear();
    m_state = -1;
    m_time = 0;
    m_isFastForward = false;
}

// --- Parameters

bool Animator::Has(std::string_view trigger) const {
    return std::ranges::find(m_triggers, trigger) != m_triggers.end();
}

void Animator::SetTrigger(std::string_view name) {
    // A trigger set twice before it is used counts once, so it leads on only once.
    if (!Has(name)) m_triggers.emplace_back(name);
}

void Animator::ResetTrigger(std::string_view name) { std::erase(m_triggers, name); }

void Animator::SetFloat(std::string_view name, float value) {
    const auto found = m_parameters.find(name);
    if (found != m_parameters.end())
        found->second = value;
    else
        m_parameters.emplace(name, value);
}

float Animator::GetFloat(std::string_view name) const {
    const auto found = m_parameters.find(name);
    return found == m_parameters.end() ? 0 : found->second;
}

bool Animator::HasWaitingTrigger() const {
    if (!m_controller || m_triggers.empty()) return false;
    // Before the first update the start state stands in for the present one, here and in the
    // questions below.
    const int state = std::max(m_state, 0);
    return std::ranges::any_of(m_controller->Ways(), [&](const AnimationWay& way) {
        // Conditions and `isAtEnd` are not asked: a trigger counts as waiting even while its way
        // is still closed.
        return (way.from < 0 || way.from == state) && !way.trigger.empty() && Has(way.trigger);
    });
}

// --- States

const std::string& Animator::StateName() const {
    return m_controller ? m_controller->States()[static_cast<size_t>(std::max(m_state, 0))].name : k_none;
}

float Animator::NormalizedTime() const {
    if (!m_controller || m_state < 0) return 0;
    const float length = m_controller->States()[static_cast<size_t>(m_state)].length;
    // A state without length counts as played at once, so ways at its end are open from the start.
    return length > 0 ? m_time / length : 1;
}

bool Animator::IsLooping() const {
    return m_controller && m_controller->States()[static_cast<size_t>(std::max(m_state, 0))].isLooping;
}

bool Animator::IsBlending() const {
    return m_controller && m_state >= 0 && m_time < m_controller->States()[static_cast<size_t>(m_state)].blend;
}

bool Animator::IsFinished() const {
    // A blend longer than the state holds this back: with length 0.1 and blend 0.3 it becomes true
    // at 0.3 s.
    return m_state >= 0 && !IsLooping() && !IsBlending() && NormalizedTime() >= 1 && !HasWaitingTrigger();
}

// Enters at once, without waiting for the next update, and leaves waiting triggers alone. Events
// up to the starting point are fired too: at 0.5 of a state of 2 s, those from 0 to 1 s.
void Animator::Play(std::string_view state, float normalizedTime) {
    const int found = m_controller ? m_controller->FindState(state) : -1;
    if (found < 0) {
        LogWarning("'" + GetObject().Path() + "' has no animation state '" + std::string(state) + "'", this);
        return;
    }
    Enter(found, normalizedTime * m_controller->States()[static_cast<size_t>(found)].length);
}

void Animator::FastForward(std::string_view trigger) {
    SetTrigger(trigger);
    m_isFastForward = true;
}

// Any callback in here may enter another state. Each entry takes a new number, and when it is no
// longer the latest after the callbacks, the rest is dropped, for the inner call has already done
// its own.
void Animator::Enter(int state, float time) {
    const int entered = ++m_entered;
    // Walks a copy, because a nested Enter clears m_behaviours in Bind while this loop is still
    // running.
    for (const auto& behaviour : std::vector(m_behaviours)) behaviour->OnStateExit(*this);
    if (entered != m_entered) return;
    m_state = state;
    m_time = time;
    Bind();
    for (const auto& behaviour : std::vector(m_behaviours)) behaviour->OnStateEnter(*this);
    if (entered != m_entered) return;
    // The start is left out of the span, so -1 lets events at time 0 fire.
    FireEvents(-1, time);
}

void Animator::Bind() {
    const AnimationState& state = m_controller->States()[static_cast<size_t>(m_state)];
    m_targets.clear();
    for (const AnimationTrack& track : state.tracks) {
        // Added even when nothing is found, because Write pairs targets with tracks by index.
        Target& target = m_targets.emplace_back();
        target.object = track.target.empty() ? &GetObject() : GetObject().FindInTree(track.target);
        target.property = FindAnimatedProperty(track.property);
        if (!target.object || !target.property) {
            LogWarning(
                "'" + GetObject().Path() + "' has nothing to animate as '" + track.target + "' " + track.property,
                this);
        } else {
            // Read before this state writes anything, so blending starts from whatever the last
            // state or other code has left there.
            target.property->read(*target.object, target.before.data());
        }
    }
    m_behaviours.clear();
    // Fresh copies on each entry: what a behaviour has stored in its fields doesn't last until the
    // next time.
    for (const auto& [type, original] : state.behaviours) m_behaviours.push_back(type->copy(*original));
}

bool Animator::IsOpen(const AnimationWay& way) const {
    if (way.from >= 0 && way.from != m_state) return false;
    if (!way.trigger.empty() && !Has(way.trigger)) return false;
    // Loops pass this too, once their first turn is over.
    if (way.isAtEnd && NormalizedTime() < 1) return false;
    return std::ranges::all_of(way.conditions, [&](const AnimationWay::Condition& condition) {
        const float value = GetFloat(condition.parameter);
        switch (condition.test) {
            case '<': return value < condition.value;
            case '>': return value > condition.value;
            case '=': return value == condition.value;
            default: return value != condition.value;
        }
    });
}

bool Animator::GoOn() {
    const auto& ways = m_controller->Ways();
    // The first open way wins, so their order in the controller decides between several.
    const auto open = std::ranges::find_if(ways, [&](const AnimationWay& way) { return IsOpen(way); });
    if (open == ways.end()) return false;
    // Used up before entering, so that a callback in Enter can set the same trigger again without
    // losing it.
    if (!open->trigger.empty()) ResetTrigger(open->trigger);
    Enter(open->to, 0);
    return true;
}

void Animator::Update(double seconds) {
    if (!m_controller) return;
    const auto controller = m_controller;  // a callback may replace it
    const int before = m_entered;
    if (m_state < 0) Enter(0, 0);
    // Several ways may be taken in one update, so a state can be entered and left without ever
    // being written.
    for (int i = 0; i < k_mostSteps && m_controller == controller && GoOn(); ++i) {
    }
    if (m_controller != controller || m_state < 0) return;

    const AnimationState& state = controller->States()[static_cast<size_t>(m_state)];
    const int entered = m_entered;
    float step = static_cast<float>(seconds) * m_speed * state.speed;
    if (m_isFastForward)
        step = std::max(state.length, state.blend) - m_time;
    else if (entered != before)
        step = 0;
    else if (!std::isfinite(step))
        step = state.length;  // a speed beyond measure: to the end
    m_isFastForward = false;

    const float from = m_time;
    // Negative speeds run back as far as 0 and fire no events.
    m_time = std::max(0.0f, m_time + step);
    if (m_time > from) FireEvents(from, m_time);
    // When an event has led to another state, that one is first written by the next update.
    if (entered != m_entered || m_controller != controller) return;
    Write();
    for (const auto& behaviour : std::vector(m_behaviours)) {
        if (entered == m_entered) behaviour->OnStateUpdate(*this, NormalizedTime());
    }
}

void Animator::FireEvents(float from, float to) {
    const auto controller = m_controller;
    const AnimationState& state = controller->States()[static_cast<size_t>(m_state)];
    const int entered = m_entered;
    const auto fire = [&](float after, float until) {
        for (const AnimationEvent& event : state.events) {
            // The start is left out and the end counted in, so an event on the border of two
            // frames fires once. After a change of state the remaining ones are dropped.
            if (event.time <= after || event.time > until || entered != m_entered) continue;
            if (!GetObject().Send(event.call, Value(event.text))) {
                LogWarning("'" + GetObject().Path() + "' has no method '" + event.call + "' for its animation", this);
            }
        }
    };
    if (!state.isLooping || state.length <= 0) return fire(from, to);
    // Each whole turn once, but after a very long frame only the last one.
    const float turn = std::floor(std::max(0.0f, from) / state.length), lastTurn = std::floor(to / state.length);
    if (turn == lastTurn) return fire(from < 0 ? from : from - turn * state.length, to - turn * state.length);
    // With a length of 2, going from 1.9 to 2.6 fires what lies after 1.9 up to 2, then from 0 up
    // to 0.6. Going from 1 to 7 fires after 1 up to 2, then from 0 up to 1; the turns between are
    // left out.
    fire(from < 0 ? from : from - turn * state.length, state.length);
    fire(-1, to - lastTurn * state.length);
}

void Animator::Write() {
    const AnimationState& state = m_controller->States()[static_cast<size_t>(m_state)];
    float time = m_time;
    if (!state.by.empty())
        time = GetFloat(state.by);
    else if (state.isLooping && state.length > 0)
        time = std::fmod(m_time, state.length);
    // Runs on the state's own time even when the tracks follow a parameter. With a blend of 0.2 at
    // 0.05 s the share is 0.25, so a value going from 0 to 0.8 is written as 0.2.
    const float share = state.blend > 0 ? std::min(1.0f, m_time / state.blend) : 1;
    const int entered = m_entered;
    for (size_t i = 0; i < state.tracks.size(); ++i) {
        // A copy, since writing may lead to Enter, which clears m_targets.
        const Target target = m_targets[i];
        if (!target.object || !target.property) continue;
        const AnimationTrack& track = state.tracks[i];
        std::array<float, 4> values = track.At(time);
        if (share < 1) {
            for (size_t n = 0; n < 4; ++n) values[n] = target.before[n] + (values[n] - target.before[n]) * share;
        }
        target.property->write(*target.object, values.data(), track.count);
        if (entered != m_entered || !IsRunning()) return;  // it has switched itself off, or on to another state
    }
}
